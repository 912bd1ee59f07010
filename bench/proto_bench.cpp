// Writing and reading a typical record of ten fields, and what the official protocol-buffers library takes for the
// same.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <memory>

#include "proto/account.h"
#include "proto/role.h"
#include "record.pb.h"

namespace {

// Nanoseconds for one call: the best of many short runs, so that other work on the machine doesn't count.
template <class Function>
double Measure(Function function) {
  constexpr int calls = 5'000;
  double best = 1e9;
  for (int run = 0; run < 300; ++run) {
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < calls; ++i) function();
    best = std::min(best,
                    std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - start).count() / calls);
  }
  return best;
}

template <class Profile, class Prop>
void Fill(Profile&& set, Prop&& prop) {
  set("勇敢的冒险者", 1, "portrait/1002", 123456, 880, 880, 37, 98765, 12);
  prop(12, 3);
}

bool Report(const char* what, double ours, double official) {
  const bool met = ours <= 150 && ours <= official;
  std::printf("%-8s %6.0f ns, official library %6.0f ns, target <= 150 ns and no slower: %s\n", what, ours, official,
              met ? "met" : "MISSED");
  return met;
}

}  // namespace

int main() {
  const auto record = Make<TBasic>();
  Fill(
      [&](const char* name, int gender, const char* url, int64_t coins, int64_t diamonds, int64_t amount, int level,
          int64_t experience, int64_t bean) {
        record->sName = name, record->Geneder = uint8_t(gender), record->sHeadUrl = url, record->uCoins = coins;
        record->uDiamonds = diamonds, record->uDiamonAmt = amount, record->nLevel = int16_t(level);
        record->nExperince = experience, record->uBean = bean;
      },
      [&](int64_t id, int64_t number) {
        record->vecBasicProp = {Make<TBasicProp>()};
        record->vecBasicProp[0]->iID = id, record->vecBasicProp[0]->iNum = number;
      });
  official::TBasic official;
  Fill(
      [&](const char* name, int gender, const char* url, int64_t coins, int64_t diamonds, int64_t amount, int level,
          int64_t experience, int64_t bean) {
        official.set_sname(name), official.set_geneder(gender), official.set_sheadurl(url), official.set_ucoins(coins);
        official.set_udiamonds(diamonds), official.set_udiamonamt(amount), official.set_nlevel(level);
        official.set_nexperince(experience), official.set_ubean(bean);
      },
      [&](int64_t id, int64_t number) {
        auto& prop = *official.add_vecbasicprop();
        prop.set_iid(id), prop.set_inum(number);
      });

  const std::string bytes = record->Encoded(), officialBytes = official.SerializeAsString();
  std::size_t sum = 0;
  bool met = Report("writing", Measure([&] { sum += record->Encoded().size(); }),
                    Measure([&] { sum += official.SerializeAsString().size(); }));
  met &= Report("reading", Measure([&] {
                  const auto back = Make<TBasic>();
                  back->ReadFrom(bytes);
                  sum += std::size_t(back->uBean);
                }),
                Measure([&] {
                  const auto back = std::make_unique<official::TBasic>();  // kept by whoever asked, like ours
                  if (back->ParseFromString(officialBytes)) sum += std::size_t(back->ubean());
                }));
  return met && sum ? 0 : 1;
}
