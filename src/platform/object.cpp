#include "platform/object.h"

#include <mutex>
#include <vector>

#include "platform/failure.h"

namespace {

// Each object with a Weak has a counter. Its ticket is the counter's index (lower half) and value (upper half). When
// the object ends, the counter is raised, so the ticket is no longer valid, and another object can take the counter.
// Counters are never freed: a Weak may test its ticket at any time.
class Counters {
 public:
  uint64_t AcquireTicket() {
    std::lock_guard lock(mutex);
    if (unused.empty()) AddPage();
    const uint32_t index = unused.back();
    unused.pop_back();
    return uint64_t(At(index)) << 32 | index;
  }
  // Not inlined, so that End() stays fast for the many objects without a ticket.
  [[gnu::noinline]] void ReleaseTicket(uint64_t ticket) {
    const uint32_t index = uint32_t(ticket);
    std::lock_guard lock(mutex);
    if (++At(index) == 0) ++At(index);  // never 0, so that no ticket is 0 or Object::noTicketYet
    unused.push_back(index);
  }
  bool IsValid(uint64_t ticket) { return At(uint32_t(ticket)) == ticket >> 32; }

 private:
  static constexpr uint32_t pageSize = 4096;
  std::atomic<uint32_t>& At(uint32_t index) { return pages[index / pageSize].load()[index % pageSize]; }
  void AddPage() {
    auto* page = new std::atomic<uint32_t>[pageSize];
    for (uint32_t i = pageSize; i-- > 0;) page[i] = 1, unused.push_back(pageCount * pageSize + i);
    pages[pageCount++] = page;
  }

  std::atomic<std::atomic<uint32_t>*> pages[4096] = {};  // pages never move, so IsValid() needs no lock
  uint32_t pageCount = 0;
  std::vector<uint32_t> unused;  // indices of counters
  std::mutex mutex;
};
Counters& counters = *new Counters;  // never deleted: globals use it while the process ends

}  // namespace

void DeletionList::DeleteAll() {
  while (Object* pending = newest.exchange(nullptr)) {  // repeated, since a destructor may release other objects
    while (pending) {
      Object* const object = std::exchange(pending, pending->next);
      // If there are Refs to the object again, it only leaves the list. The last of these Refs will put it back.
      uint32_t references = object->references;
      while (references != Object::pendingDeletionFlag &&
             !object->references.compare_exchange_weak(references, references & ~Object::pendingDeletionFlag)) {}
      if (references == Object::pendingDeletionFlag) delete object;
    }
  }
}

Object::Object(DeletionList* deletionList) : deletionList(deletionList) {}

// An object that was deleted by its last Ref has ended before. A local variable hasn't, and neither has an object whose
// constructor has thrown.
Object::~Object() {
  if (ticket.load(std::memory_order_relaxed) != 0) End();
}

void Object::End() {
  if (const uint64_t old = ticket.exchange(0); old > noTicketYet) counters.ReleaseTicket(old);
}

uint64_t Object::GetTicket() {
  uint64_t current = ticket;
  if (current != noTicketYet) return current;
  const uint64_t fresh = counters.AcquireTicket();
  if (ticket.compare_exchange_strong(current, fresh)) return fresh;
  counters.ReleaseTicket(fresh);  // another thread was faster, or the object has ended
  return current;
}

void Object::Release() {
  if (deletionList) return ReleaseToDeletionList();
  // If this is the only Ref, no other thread can touch the object: it needs no atomic subtraction, which is slow.
  if (references.load(std::memory_order_acquire) != 1 && references.fetch_sub(1, std::memory_order_acq_rel) > 1) return;
  if (ticket.load(std::memory_order_relaxed) == noTicketYet)
    ticket.store(0, std::memory_order_relaxed);  // the same as End(), but faster
  else
    End();
  delete this;
}

// A member function of the object may still be running on another thread, and make new Refs. So the last Ref goes and
// the flag is set in one atomic step. Only the thread that did this puts the object into the list.
void Object::ReleaseToDeletionList() {
  uint32_t before = references.load(std::memory_order_relaxed);
  while (!references.compare_exchange_weak(before, before == 1 ? pendingDeletionFlag : before - 1,
                                           std::memory_order_acq_rel)) {}
  const bool wasLast = before == 1;
  if (!wasLast) return;
  End();
  next = deletionList->newest;
  while (!deletionList->newest.compare_exchange_weak(next, this)) {}
}

bool IsValid(uint64_t ticket) { return ticket != 0 && counters.IsValid(ticket); }

void ThrowMissing(const std::type_info& type) { throw MissingObject("missing object: " + ClassName(type)); }
