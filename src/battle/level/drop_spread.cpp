#include "battle/level/drop_spread.h"

#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/objects/pickups.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"
#include "shell/app/sound_mgr.h"

void GoodBaseCtrl::StartDrop(TSVector dropPos, DropList goods, int radius, std::function<void()> atEnd) {
  callback = std::move(atEnd);
  goodslist = std::move(goods);
  pos = dropPos;
  Goldslist = GetGoldsList(pos, radius, GoldsCenter);
  bStart = !goodslist.empty();
  currentFrame = 0;
  currentindex = 0;
}

void GoodBaseCtrl::FrameTick() {
  constexpr int framesPerGood = 4;
  if (!bStart) return;
  if (currentFrame % framesPerGood == 0) {
    if (currentindex >= goodslist.size()) {
      if (callback) callback();
      bStart = false;
      return;
    }
    const auto good = goodslist[currentindex++];
    CreateGood(*good, pos, Landing::FliesOut);
  }
  ++currentFrame;
}

Ref<BaseEntity> GoodBaseCtrl::CreateGood(const BattleDropObject& dropObj, TSVector dropPos, Landing landing) {
  const Ref<BaseEntity> entity = WorldMgr::Get()->CreateEntityByTypeID(
      int(dropObj.DropType), ETypeEntity::Foods, dropPos, Rotation::identity, {.content = dropObj.DropData});
  auto* const pickup = dynamic_cast<PickupBase*>(entity.Get());
  if (!pickup) return entity;
  if (const int sound = pickup->DropSound()) CSoundMgr::LPlaySound(sound);
  const bool fliesOut = landing == Landing::FliesOut;
  if (fliesOut) {
    pickup->SetEndPosition(GetRandomEndPosition());
  } else {
    pickup->stage = PickupBase::Stage::Placed;
  }
  if (auto* const item = dynamic_cast<ItemPickup*>(pickup)) { item->CanOperate = fliesOut || dropObj.ItemCanOperate; }
  if (CDropBaseManager* const manager = DropBaseManager()) manager->AddDropEntity(entity);
  return entity;
}

namespace {

// Drops in a battle.
class DeadGoodCtrl : public GoodBaseCtrl {
  std::vector<Vector2Int> GetGoldsList(TSVector center, int radius, Vector2Int& cell) override {
    return CMapMgr::Get()->GetNearEmptyList(center, cell, radius);
  }
  CDropBaseManager* DropBaseManager() override { return WorldMgr::Get()->MonsterDropMgr(); }

  // Up to 2 m beside one of the free cells. If no cell is free, the good stays where it drops.
  TSVector GetRandomEndPosition() override {
    const CMapMgr& map = *CMapMgr::Get();
    const CRoomInstance* const currentRoom = map.GetCurRoomInstance();
    if (Goldslist.empty() || !currentRoom) return pos;
    // On a side where the room ends within 3 m of the drop, goods don't land beside their cell.
    const TSVector center = map.GetWorldPosition(GoldsCenter);
    const auto reach = [&](TSVector side) { return currentRoom->IsPosInRoom(center + side * 3) ? FP(2) : FP(0); };
    const FP left = -reach({-1, 0, 0}), low = -reach({0, 0, -1});
    FP right = reach({1, 0, 0}), high = reach({0, 0, 1});
    if (left == right) right = 1;  // a draw needs a range
    if (low == high) high = 1;
    RandomMgr& random = RandomMgr::Get();
    const int index = random.Range(0, int(Goldslist.size()));
    const TSVector cell = map.GetWorldPosition(Goldslist[std::size_t(index)]);
    const FP x = random.Range(left, right);
    const FP z = random.Range(low, high);
    const TSVector end{cell.x + x, 0, cell.z + z};
    const CRoomInstance* const roomOfDrop = map.GetRoomInstByPos(pos);
    return roomOfDrop ? roomOfDrop->NearestFree(end) : end;
  }
};

class CLobbyDropGoodCtrl : public GoodBaseCtrl {  // drops in the town, which lie where they are put
  CDropBaseManager* DropBaseManager() override { return WorldMgr::Get()->LobbyDropMgr(); }
};

}  // namespace

static Pickups PlaceAllGoods(GoodBaseCtrl& ctrl, TSVector pos, const DropList& goods) {
  Pickups pickups;
  for (const auto& good : goods) {
    if (good) pickups.push_back(ctrl.CreateGood(*good, pos, GoodBaseCtrl::Landing::StaysHere));
  }
  return pickups;
}

void CDropBaseManager::StartDrop(Ref<GoodBaseCtrl> ctrl, TSVector pos, DropList goodslist, int radius) {
  // Weapons don't fly out, but lie here at once. The last one of the list is created first.
  DropList weapons;
  for (std::size_t i = goodslist.size(); i-- > 0;) {
    const auto good = goodslist[i];
    const bool isWeapon = good && good->DropType == EGameObjFoodType::eWeapon;
    if (good && !isWeapon) continue;
    if (isWeapon) weapons.push_back(good);
    goodslist.erase(goodslist.begin() + std::ptrdiff_t(i));  // also a null, which can't drop
  }
  const bool areGoodsLeft = !goodslist.empty();
  ctrl->StartDrop(pos, std::move(goodslist), radius, [this, ended = Weak<GoodBaseCtrl>(ctrl.Get())] {
    ended->Dispose();
    std::erase(mList, Ref<GoodBaseCtrl>(ended.Get()));
  });
  PlaceAllGoods(*ctrl, pos, weapons);
  if (areGoodsLeft) mList.push_back(ctrl);
}

void CDropBaseManager::AddDropEntity(Ref<BaseEntity> ent) {
  std::erase_if(listDropFoods, [](const auto& food) { return food->IsDisposed(); });  // picked up
  listDropFoods.push_back(std::move(ent));
}

// A drop that ends leaves the list, so the drop behind it misses this frame. Changing that would change battles.
void CDropBaseManager::FrameTick() {
  for (std::size_t i = 0; i < mList.size(); ++i) Ref(mList[i])->FrameTick();
}

void CDropBaseManager::Dispose() {
  for (const auto& food : std::exchange(listDropFoods, {})) {
    if (food) food->DisposeAll();
  }
  for (const auto& ctrl : std::exchange(mList, {})) ctrl->Dispose();
}

void CMonsterDropManager::StartDrop(TSVector pos, const DropList& goodslist, int radius) {
  CDropBaseManager::StartDrop(Make<DeadGoodCtrl>(), pos, goodslist, radius);
}
Pickups CMonsterDropManager::PlaceGoods(TSVector pos, const DropList& goodslist) {
  return PlaceAllGoods(*Make<DeadGoodCtrl>(), pos, goodslist);
}

Pickups CLobbyDropManager::StartDrop(TSVector pos, const DropList& goodslist) {
  Diagnostic::Log("[CLobbyDropManager] StartDrop cout:{0},radius:1,bTween:True", goodslist.size());
  return PlaceAllGoods(*Make<CLobbyDropGoodCtrl>(), pos, goodslist);
}
