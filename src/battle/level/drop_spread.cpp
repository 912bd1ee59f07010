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

// Creates a good in every fourth frame.
void GoodBaseCtrl::FrameTick() {
  if (!bStart) return;
  if (currentFrame % 4 == 0) {
    if (currentindex >= goodslist.size()) {
      if (callback) callback();
      bStart = false;
      return;
    }
    const auto good = goodslist[currentindex++];
    CreateGood(*good, pos, true);
  }
  ++currentFrame;
}

Ref<BaseEntity> GoodBaseCtrl::CreateGood(const BattleDropObject& dropObj, TSVector dropPos, bool fliesOut) {
  Ref<BaseEntity> made = WorldMgr::Get()->CreateEntityByTypeID(int(dropObj.DropType), ETypeEntity::Foods, dropPos,
                                                               Rotation::identity, {.content = dropObj.DropData});
  auto* const pickup = dynamic_cast<CGameObjFoodBaseEntity*>(made.Get());
  if (!pickup) return made;
  if (const int sound = pickup->DropSound()) CSoundMgr::LPlaySound(sound);
  if (fliesOut) {
    pickup->SetEndPosition(GetRandomEndPosition());
  } else {
    pickup->stage = CGameObjFoodBaseEntity::Stage::Placed;
  }
  if (auto* const item = dynamic_cast<CGameObjFoodEntity4001*>(pickup)) {
    item->CanOperate = fliesOut || dropObj.ItemCanOperate;
  }
  if (CDropBaseManager* const manager = DropBaseManager()) manager->AddDropEntity(made);
  return made;
}

namespace {

// Drops in a battle.
class DeadGoodCtrl : public GoodBaseCtrl {
  std::vector<Vector2Int> GetGoldsList(TSVector center, int radius, Vector2Int& cell) override {
    return CMapMgr::Get()->GetNearEmptyList(center, cell, radius);
  }
  CDropBaseManager* DropBaseManager() override { return WorldMgr::Get()->MonsterDropMgr(); }

  // Near one of the free cells: up to 2 m to each side, if the room goes on for 3 m there. If no cell is free, the good
  // stays where it fell.
  TSVector GetRandomEndPosition() override {
    const CMapMgr& map = *CMapMgr::Get();
    const CRoomInstance* const room = map.GetCurRoomInstance();
    if (Goldslist.empty() || !room) return pos;
    const TSVector c = map.GetWorldPosition(GoldsCenter);
    const auto limit = [&](TSVector offset, FP value) { return room->IsPosInRoom(c + offset) ? value : FP(0); };
    FP left = limit({-3, 0, 0}, -3), right = limit({3, 0, 0}, 3);
    FP low = limit({0, 0, -3}, -3), high = limit({0, 0, 3}, 3);
    if (low == high) high += 1;  // a draw needs a range
    if (left == right) right += 1;
    for (FP* const value : {&left, &low}) *value = Max(*value, -2);
    for (FP* const value : {&right, &high}) *value = Min(*value, 2);
    RandomMgr& random = RandomMgr::Get();
    const int index = random.Range(0, int(Goldslist.size()));
    const TSVector cell = map.GetWorldPosition(Goldslist[std::size_t(index)]);
    const FP x = right > left ? random.Range(left, right) : left;
    const FP z = high > low ? random.Range(low, high) : low;
    const TSVector end{cell.x + x, 0, cell.z + z};
    const CRoomInstance* const around = map.GetRoomInstByPos(pos);
    return around ? around->NearestFree(end) : end;
  }
};

class CLobbyDropGoodCtrl : public GoodBaseCtrl {  // drops in the town, which lie where they are put
  CDropBaseManager* DropBaseManager() override { return WorldMgr::Get()->LobbyDropMgr(); }
};

}  // namespace

static Pickups PlaceAllGoods(GoodBaseCtrl& ctrl, TSVector pos, const DropList& goods) {
  Pickups made;
  for (const auto& good : goods) {
    if (good) made.push_back(ctrl.CreateGood(*good, pos, false));
  }
  return made;
}

void CDropBaseManager::StartDrop(Ref<GoodBaseCtrl> ctrl, TSVector pos, DropList goodslist, int radius) {
  DropList weapons;  // they don't fly out, but lie at the place at once. The last one is created first
  for (std::size_t i = goodslist.size(); i-- > 0;) {
    if (goodslist[i] && goodslist[i]->DropType != EGameObjFoodType::eWeapon) continue;
    if (goodslist[i]) weapons.push_back(goodslist[i]);
    goodslist.erase(goodslist.begin() + std::ptrdiff_t(i));
  }
  const bool staged = !goodslist.empty();
  ctrl->StartDrop(pos, std::move(goodslist), radius, [this, ended = Weak<GoodBaseCtrl>(ctrl.Get())] {
    ended->Dispose();
    std::erase(mList, Ref<GoodBaseCtrl>(ended.Get()));
  });
  PlaceAllGoods(*ctrl, pos, weapons);
  if (staged) mList.push_back(ctrl);
}

void CDropBaseManager::AddDropEntity(Ref<BaseEntity> ent) {
  std::erase_if(listDropFoods, [](const auto& food) { return food->IsDisposed(); });  // picked up
  listDropFoods.push_back(std::move(ent));
}

// A drop that ends leaves the list, so the next one misses this frame. Changing that would change battles.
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
