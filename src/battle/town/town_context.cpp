/*
 * Keeps the state in immutable snapshots: Publish() swaps in a changed copy, while a reading
 * thread holds on to the one it got last.
 */
#include "battle/town/town_context.h"

#include "platform/atomic_ref.h"

namespace {

struct Published : Object {
  explicit Published(TownContext town) : town(std::move(town)) {}
  const TownContext town;
};
AtomicRef<Published> newest;

}  // namespace

void TownContext::Publish(const std::function<void(TownContext& town)>& change) {
  // Copying, changing and setting aren't one atomic step, so two simultaneous writers could lose a
  // change.
  TownContext next = Get();
  change(next);
  newest.Set(Make<Published>(std::move(next)));
}

const TownContext& TownContext::Get() {
  static const auto initial = Make<Published>(TownContext());  // before the first Publish()
  thread_local Ref<Published> lastRead;                        // keeps the result valid
  lastRead = newest.Get();
  if (!lastRead) lastRead = initial;
  return lastRead->town;
}
