/*
 * Changes are made on a copy, then swapped in as a new constant snapshot, so readers never see one
 * half done.
 */
#include "battle/town/town_run.h"

#include "platform/shared_ref.h"

namespace {

struct Published : Object {
  explicit Published(TownRun town) : town(std::move(town)) {}
  const TownRun town;
};
AtomicRef<Published> newest;

}  // namespace

void TownRun::Publish(const std::function<void(TownRun& town)>& change) {
  TownRun next = Get();
  change(next);
  newest.Set(Make<Published>(std::move(next)));
}

const TownRun& TownRun::Get() {
  static const auto untold = Make<Published>(TownRun());
  thread_local Ref<Published> read;
  // The thread's own reference keeps this snapshot alive after a newer one replaces it.
  read = newest.Get();
  if (!read) read = untold;
  return read->town;
}
