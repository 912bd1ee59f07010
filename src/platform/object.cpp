#include "platform/object.h"

#include <mutex>
#include <vector>

#include "platform/failure.h"

namespace {

// A ticket is the place of a counter and what it showed. The counter goes on when the object ends, and old tickets fit
// no more. Counters are never freed, so that a ticket can be tested at any time.
class Counters {
 public:
  uint64_t Take() {
    std::lock_guard lock(mutex);
    if (unused.empty()) AddPage();
    const uint32_t place = unused.back();
    unused.pop_back();
    return uint64_t(At(place)) << 32 | place;
  }
  [[gnu::noinline]] void GiveBack(uint64_t ticket) {
    const uint32_t place = uint32_t(ticket);
    std::lock_guard lock(mutex);
    if (++At(place) == 0) ++At(place);
    unused.push_back(place);
  }
  bool Fits(uint64_t ticket) { return At(uint32_t(ticket)) == ticket >> 32; }

 private:
  static constexpr uint32_t pageSize = 4096;
  std::atomic<uint32_t>& At(uint32_t place) { return pages[place / pageSize].load()[place % pageSize]; }
  void AddPage() {
    auto* page = new std::atomic<uint32_t>[pageSize];
    for (uint32_t i = pageSize; i-- > 0;) page[i] = 1, unused.push_back(used * pageSize + i);
    pages[used++] = page;
  }

  std::atomic<std::atomic<uint32_t>*> pages[pageSize] = {};
  uint32_t used = 0;
  std::vector<uint32_t> unused;
  std::mutex mutex;
};
Counters& counters = *new Counters;  // outlives every other global

}  // namespace

void Leftovers::Free() {
  while (Object* object = last.exchange(nullptr)) {  // again: the freed ones may have held others
    while (object) {
      Object* const one = std::exchange(object, object->next);
      uint32_t held = one->references;
      while (held != Object::leftOver && !one->references.compare_exchange_weak(held, held & ~Object::leftOver)) {
      }  // its last holder brings it back
      if (held == Object::leftOver) delete one;
    }
  }
}

Object::Object(Leftovers* leftovers) : leftovers(leftovers) {}

Object::~Object() {
  if (ticket.load(std::memory_order_relaxed) != 0) End();
}

void Object::End() {
  if (const uint64_t old = ticket.exchange(0); old > noTicketYet) counters.GiveBack(old);
}

uint64_t Object::Ticket() {
  uint64_t current = ticket;
  if (current != noTicketYet) return current;
  const uint64_t fresh = counters.Take();
  if (ticket.compare_exchange_strong(current, fresh)) return fresh;
  counters.GiveBack(fresh);  // another thread was faster, or the object has ended
  return current;
}

void Object::Release() {
  if (leftovers) return ReleaseLater();
  // The last holder is alone with the object, and needs no atomic steps.
  if (references.load(std::memory_order_acquire) != 1 && references.fetch_sub(1, std::memory_order_acq_rel) > 1) return;
  if (ticket.load(std::memory_order_relaxed) == noTicketYet)
    ticket.store(0, std::memory_order_relaxed);
  else
    End();
  delete this;
}

// A call may still run in the object and make references of its own. Who takes the last one away and marks the place
// in the same step is the only one to put it there, and nobody else touches the object after his own step.
void Object::ReleaseLater() {
  uint32_t held = references.load(std::memory_order_relaxed);
  while (!references.compare_exchange_weak(held, held == 1 ? leftOver : held - 1, std::memory_order_acq_rel)) {}
  if (held != 1) return;
  End();
  next = leftovers->last;
  while (!leftovers->last.compare_exchange_weak(next, this)) {}
}

bool IsValid(uint64_t ticket) { return ticket != 0 && counters.Fits(ticket); }

void ThrowMissing(const std::type_info& type) { throw MissingObject("missing object: " + ClassName(type)); }
