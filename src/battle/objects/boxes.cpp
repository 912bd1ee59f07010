#include "battle/objects/boxes.h"

#include <algorithm>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/entity/ai_entity.h"
#include "battle/level/drop_spread.h"
#include "battle/level/room_fight.h"
#include "battle/level/room_instance.h"
#include "battle/skill/area_effects.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/goods.h"
#include "shell/app/layers.h"
#include "shell/app/sound_mgr.h"

void BreakableBox::CallAwake() {
  BreakableObject::CallAwake();
  if (good_cfg) blood = std::max(good_cfg->iBlood, 1);
}

void BreakableBox::OnBindPhysics(int id) {
  BreakableObject::OnBindPhysics(id);
  CreateKinematicBox(id, {1, DefaultHeight, 1});
  Body()->SetLayer(CLayerMgr::Stone);
}

bool BreakableBox::TakeHits(int amount) {
  constexpr int breakSound = 20021;
  if (isBroken) return false;
  blood -= amount;
  if (blood > 0) return false;
  isBroken = true;
  CSoundMgr::LPlaySound(breakSound);
  return true;
}

void BreakableBox::OnCustomCollisionEnter(const CustomTSCollision& col) {
  BaseEntity* const other = col.Entity();
  const auto* const area = dynamic_cast<EffectEntity*>(other);
  const bool isHit = (area && area->EnableHurt) || dynamic_cast<BulletBaseEntity*>(other);
  if (!isHit) return;
  if (!TakeHits(1)) return;
  RemoveFromWorld();
  DropItems();
  if (DropMonster()) OnDropMonster();
}

void BreakableBox::BeHitted(int amount) {
  constexpr FP removeDelay = LogicFrameDeltaFP * 3;
  if (!TakeHits(amount)) return;
  DropItems();
  TimerSystem::Get()->AddDelayToTrrgger(
      [self = Ref(this)](FP) {
        self->SetIsDead(true);
        self->RemoveFromWorld();
      },
      removeDelay);
}

void BreakableBox::DropItems() {
  if (!good_cfg || good_cfg->sDropItemMid.empty()) return;
  const auto goods =
      BattleDropObject::CreateDropObjs(CDTMgr::SpliteStrToString(good_cfg->sDropItemMid, '|'), DropRule::AtMostOne);
  constexpr int radius = 2;
  if (!goods.empty()) WorldMgr::Get()->BattleDrop(Position(), goods, radius);
}

// Reads entries such as "100101;1;6000|101104;1;2000": monster, count, weight out of 10,000. At most one monster comes
// out, whatever the count says.
bool BreakableBox::DropMonster() {
  if (!good_cfg || good_cfg->sDropMonster.empty()) return false;
  const int roll = RandomMgr::Get().Range(0, 10000);
  int lowest = 0;  // of the rolls for which the next entry is chosen
  for (const auto& fields : CellEntries(good_cfg->sDropMonster, 3, 3)) {
    const int highest = lowest + fields[2];
    if (roll < lowest || roll > highest) {
      lowest = highest;
      continue;
    }
    // The monster appears beside the box, in the room of the box: the heroes may fight in another room by now.
    CMapMgr& map = *CMapMgr::Get();
    const CRoomInstance* const room = map.GetEntityRoomInstance(this);
    const TSVector place = room ? room->RandomItemSide(*this) : Position();
    const auto monster = WorldMgr::Get()->CreateEntity<MonsterEntity>(fields[0], place, Rotation::identity);
    map.PutOnFreeCell(*monster);
    if (room && room->Hidden) map.GetRoomFight().SetHidden(*monster, true);
    return true;
  }
  return false;
}

void BreakableBox::OnDropMonster() {
  CMapMgr& map = *CMapMgr::Get();
  if (CRoomInstance* const room = map.GetEntityRoomInstance(this)) map.GetRoomFight().BeginAgain(*room, Position());
}
