/*
 * Calls one chosen hook on all registered objects for a given frame, and derives hash values from
 * a table of primes.
 */
#include "battle/sync/rollback.h"

#include <array>

void RollbackMgr::Register(const Ref<IRollbackAble>& rollback) {
  // ForAll() calls the entries without a null check, so null is kept out here.
  if (rollback && rollback.Get() != this) RollbackList.push_back(rollback);
}

const std::vector<Ref<IRollbackAble>>& RollbackMgr::GetAll() {
  // Copied only while empty: objects must be registered before the first ForAll() to be in it.
  if (RollbackArr.empty()) RollbackArr = RollbackList;
  return RollbackArr;
}

void RollbackMgr::ForAll(int frame, void (IRollbackAble::*hook)(int)) {
  CurFrame = frame;
  for (const auto& rollback : GetAll()) (*rollback.*hook)(frame);
}

namespace {

constexpr auto primers = [] {  // all below 10 000
  std::array<int, 1229> primes{};
  std::size_t count = 0;
  for (int number = 2; count < primes.size(); ++number) {
    bool prime = true;
    // Divides by the primes found so far, up to the root: 11 is tried with 2 and 3, then 5 * 5 >
    // 11 ends it.
    for (std::size_t i = 0; prime && i < count && primes[i] * primes[i] <= number; ++i) prime = number % primes[i] != 0;
    if (prime) primes[count++] = number;
  }
  return primes;
}();
static_assert(primers.back() == 9973);

// Wraps, as on all devices.
int Weighed(uint32_t a, uint32_t weightA, uint32_t b, uint32_t weightB, uint32_t more) {
  return int(a * weightA + b * weightB + more);
}

}  // namespace

int PrimerLUT::GetPrimer(int idx) {
  // The remainder of a negative index is negative: -1 becomes 1228, the last prime.
  const int place = idx % int(primers.size());
  return primers[std::size_t(place < 0 ? place + int(primers.size()) : place)];
}

int WorldState::GetHash(int& idx) const {
  // Moves idx on by two. From 0 the primes are 2 and 3: 5 entities in frame 10 give 5 * 3 + 10 * 2
  // + 1 = 36.
  const int first = PrimerLUT::GetPrimer(idx++), second = PrimerLUT::GetPrimer(idx++);
  return Weighed(uint32_t(EntityCnt), uint32_t(second), uint32_t(CurFrame), uint32_t(first), 1);
}

int HashCodeExtension::GetHash(TSVector2 val) { return PrimerLUT::GetPrimer(val.x) + 17 * PrimerLUT::GetPrimer(val.y); }

int HashCodeExtension::GetHash(TSVector val) {
  return PrimerLUT::GetPrimer(val.x) + 31 * PrimerLUT::GetPrimer(val.y) + 37 * PrimerLUT::GetPrimer(val.z);
}
