/*
 * Places a row of booths and lays goods on them. Build comes first: the index of a place in its
 * list is then the booth's index for LayGoods and IsForAd, and must be below Count().
 */
#include "battle/objects/booths.h"

#include <algorithm>

#include "battle/level/object_ids.h"
#include "battle/world/battle_context.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"

void SalesBooth::OnBindPhysics(int id) {
  OnCreatePhxBox(id, {0.8_fp, 3, 0.8_fp});
  Body()->SetLayer(CLayerMgr::Stone);
}

// A place of 0 is in the middle, and 1 is one `distance` to its right.
void BoothRow::Build(const BaseEntity& seller, const std::vector<FP>& places) {
  constexpr FP distance = 2.5_fp, inFront = 2;  // m
  for (const FP place : places) {
    // Along the world's axes, whichever way the seller faces: place -1 gives x - 2.5 and z - 2.
    const TSVector position = seller.Position() + TSVector{place * distance, 0, -inFront};
    booths.push_back(
        WorldMgr::Get()->CreateEntityByTypeID(ObjectIds::booth, ETypeEntity::Goods, position, Rotation::identity));
  }
}

void BoothRow::Remove() {
  // The list is empty before the first booth goes, so a second call does nothing.
  for (const auto& booth : std::exchange(booths, {})) booth->DisposeAll();
}

Ref<BaseEntity> BoothRow::LayGoods(std::size_t booth, const DropList& goods) const {
  if (goods.empty()) return nullptr;
  constexpr FP height = 0.4_fp;
  const auto pickups = WorldMgr::Get()->PlaceGoods(booths[booth]->Position() + TSVector{0, height, 0}, goods);
  return pickups.empty() ? nullptr : pickups[0];
}

bool BoothRow::IsForAd(std::size_t booth) const {
  const auto x = [](const auto& each) { return each->Position().x; };
  // Positions decide, not indices: for places 1, -1, 0 it is booth 1.
  const bool isLeftmost = x(booths[booth]) == x(*std::ranges::min_element(booths, {}, x));
  return isLeftmost && !BattleContext::Get().isTeamBattle;
}
