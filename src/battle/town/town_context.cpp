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
  TownContext next = Get();
  change(next);
  newest.Set(Make<Published>(std::move(next)));
}

const TownContext& TownContext::Get() {
  static const auto untold = Make<Published>(TownContext());
  thread_local Ref<Published> read;
  read = newest.Get();
  if (!read) read = untold;
  return read->town;
}
