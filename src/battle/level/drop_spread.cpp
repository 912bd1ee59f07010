#include "battle/level/drop_spread.h"

#include <algorithm>

#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/objects/pickups.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"
#include "shell/app/sound_mgr.h"

Ref<BaseEntity> CDropBaseManager::CreateGood(const BattleDropObject& good, TSVector pos) {
  const Ref<BaseEntity> entity = WorldMgr::Get()->CreateEntityByTypeID(int(good.DropType), ETypeEntity::Foods, pos,
                                                                       Rotation::identity, {.content = good.DropData});
  if (const auto* const pickup = dynamic_cast<const PickupBase*>(entity.Get())) {
    if (const int sound = pickup->DropSound()) CSoundMgr::LPlaySound(sound);
    std::erase_if(listDropFoods, [](const auto& food) { return food->IsDisposed(); });  // picked up
    listDropFoods.push_back(entity);
  }
  return entity;
}

Pickups CDropBaseManager::PlaceGoods(TSVector pos, const DropList& goodslist) {
  Pickups pickups;
  for (const auto& good : goodslist) {
    if (!good) continue;
    const Ref<BaseEntity> entity = CreateGood(*good, pos);
    if (auto* const pickup = dynamic_cast<PickupBase*>(entity.Get())) pickup->stage = PickupBase::Stage::Placed;
    if (auto* const item = dynamic_cast<ItemPickup*>(entity.Get())) item->CanOperate = good->ItemCanOperate;
    pickups.push_back(entity);
  }
  return pickups;
}

// --- in a battle

void CMonsterDropManager::StartDrop(TSVector pos, const DropList& goodslist, int radius) {
  const auto drop = Make<SpreadingDrop>();
  DropList weapons;
  for (const auto& good : goodslist) {
    if (!good) continue;
    const bool isWeapon = good->DropType == EGameObjFoodType::eWeapon;
    (isWeapon ? weapons : drop->goods).push_back(good);
  }
  drop->pos = pos;
  drop->freeCells = CMapMgr::Get()->GetNearEmptyList(pos, drop->centerCell, radius);
  std::ranges::reverse(weapons);  // the last one of the list is created first
  PlaceGoods(pos, weapons);
  if (!drop->goods.empty()) mList.push_back(drop);
}

void CMonsterDropManager::FrameTick() {
  constexpr int framesPerGood = 4;
  for (std::size_t i = 0; i < mList.size(); ++i) {
    const Ref<SpreadingDrop> drop = mList[i];
    const bool isTimeForNext = drop->frame % framesPerGood == 0;
    if (isTimeForNext && drop->createdCount == drop->goods.size()) {
      // This drop is over. The drop behind it moves up in the list, and so misses this frame. Changing that would
      // change battles.
      mList.erase(mList.begin() + std::ptrdiff_t(i));
      continue;
    }
    if (isTimeForNext) {
      const Ref<BaseEntity> entity = CreateGood(*drop->goods[drop->createdCount++], drop->pos);
      if (auto* const pickup = dynamic_cast<PickupBase*>(entity.Get()))
        pickup->SetEndPosition(drop->DrawLandingPlace());
    }
    ++drop->frame;
  }
}

// Up to 2 m beside one of the free cells. If no cell is free, the good stays where it drops.
TSVector CMonsterDropManager::SpreadingDrop::DrawLandingPlace() const {
  const CMapMgr& map = *CMapMgr::Get();
  const CRoomInstance* const currentRoom = map.GetCurRoomInstance();
  if (freeCells.empty() || !currentRoom) return pos;
  // On a side where the room ends within 3 m of the drop, goods don't land beside their cell.
  const TSVector center = map.GetWorldPosition(centerCell);
  const auto reach = [&](TSVector side) { return currentRoom->IsPosInRoom(center + side * 3) ? FP(2) : FP(0); };
  const FP left = -reach({-1, 0, 0}), low = -reach({0, 0, -1});
  FP right = reach({1, 0, 0}), high = reach({0, 0, 1});
  if (left == right) right = 1;  // a random draw needs a range
  if (low == high) high = 1;
  RandomMgr& random = RandomMgr::Get();
  const int index = random.Range(0, int(freeCells.size()));
  const TSVector cell = map.GetWorldPosition(freeCells[std::size_t(index)]);
  const FP x = random.Range(left, right);
  const FP z = random.Range(low, high);
  const TSVector end{cell.x + x, 0, cell.z + z};
  const CRoomInstance* const roomOfDrop = map.GetRoomInstByPos(pos);
  return roomOfDrop ? roomOfDrop->NearestFree(end) : end;
}

void CMonsterDropManager::Dispose() {
  for (const auto& food : std::exchange(listDropFoods, {})) food->DisposeAll();
  mList.clear();
}

// --- in the town

Pickups CLobbyDropManager::StartDrop(TSVector pos, const DropList& goodslist) {
  // The radius and bTween in this old text are always the same, and have no effect.
  Diagnostic::Log("[CLobbyDropManager] StartDrop cout:{0},radius:1,bTween:True", goodslist.size());
  return PlaceGoods(pos, goodslist);
}
