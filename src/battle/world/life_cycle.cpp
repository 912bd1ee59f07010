/*
 * Keeps one manager of each exact class: a second one takes the first one's place with bOverride,
 * otherwise it's dropped.
 */
#include "battle/world/life_cycle.h"

#include <algorithm>

void BaseMgrContainer::RegisterMgr(Ref<IMgr> mgr, bool bOverride) {
  const auto known =
      std::ranges::find_if(mMgrs, [&](const auto& other) { return typeid(*other.Get()) == typeid(*mgr.Get()); });
  if (known == mMgrs.end()) {
    mMgrs.push_back(std::move(mgr));
  } else if (bOverride) {
    *known = std::move(mgr);
  }
}
