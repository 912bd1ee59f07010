#include "battle/objects/boxes.h"

#include <algorithm>
#include <optional>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/entity/ai_entity.h"
#include "battle/level/drop_spread.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_fight.h"
#include "battle/level/room_instance.h"
#include "battle/objects/weighted_choice.h"
#include "battle/skill/area_effects.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/goods.h"
#include "shell/app/sound_mgr.h"

bool BreakableBox::TakeHits(int hits) {
  constexpr int breakSound = 20021;
  if (hitsLeft == 0) return false;
  hitsLeft = std::max(hitsLeft - hits, 0);
  if (hitsLeft > 0) return false;
  CSoundMgr::LPlaySound(breakSound);
  return true;
}

void BreakableBox::OnCustomCollisionEnter(const CustomTSCollision& col) {
  BaseEntity* const other = col.Entity();
  const auto* const area = dynamic_cast<EffectEntity*>(other);
  const bool isHit = (area && area->EnableHurt) || dynamic_cast<BulletBaseEntity*>(other);
  if (!isHit) return;
  const bool isBroken = TakeHits(1);
  if (!isBroken) return;
  RemoveFromWorld();
  DropGoods();
  ReleaseMonster();
}

void BreakableBox::BeHitted(int hits) {
  const bool isBroken = TakeHits(hits);
  if (!isBroken) return;
  DropGoods();
  constexpr FP removeDelay = LogicFrameDeltaFP * 3;
  TimerSystem::Get()->AddDelayToTrrgger(
      [self = Ref(this)](FP) {
        if (self->IsDisposed()) return;  // the heroes have gone on to the next map
        self->SetIsDead(true);
        self->RemoveFromWorld();
        self->ReleaseMonster();
      },
      removeDelay);
}

void BreakableBox::DropGoods() {
  if (!good_cfg || good_cfg->sDropItemMid.empty()) return;
  const auto goods =
      BattleDropObject::CreateDropObjs(CDTMgr::SpliteStrToString(good_cfg->sDropItemMid, '|'), DropRule::AtMostOne);
  constexpr int radius = 2;  // cells
  if (!goods.empty()) WorldMgr::Get()->BattleDrop(Position(), goods, radius);
}

// Reads entries such as "100101;1;6000|101104;1;2000": monster, count, weight out of 10,000. The count has no effect:
// at most one monster comes out. Empty: none does.
static std::optional<int> DrawMonster(std::string_view cell) {
  if (cell.empty()) return {};
  struct Entry {
    int monster, weight;
  };
  std::vector<Entry> entries;
  for (const auto& fields : CellEntriesOfSize(cell, 3)) entries.push_back({.monster = fields[0], .weight = fields[2]});
  const Entry* const drawn = ChooseByWeight(entries, &Entry::weight, RandomMgr::Get().Range(0, 10000));
  return drawn ? std::optional(drawn->monster) : std::nullopt;
}

void BreakableBox::ReleaseMonster() {
  const auto id = DrawMonster(good_cfg ? good_cfg->sDropMonster : "");
  if (!id) return;

  // The monster belongs to the room of the box. The heroes may fight in another room by now, and then it is hidden. Out
  // of a box in a corridor, it comes into the current room.
  CMapMgr& map = *CMapMgr::Get();
  CRoomInstance* room = map.GetEntityRoomInstance(this);
  if (!room) room = map.GetCurRoomInstance();
  if (!room) return;
  const TSVector place = room->NearestFree(room->RandomItemSide(*this));
  const auto monster = WorldMgr::Get()->CreateEntity<MonsterEntity>(*id, place, Rotation::identity);
  if (room->Hidden) map.GetRoomFight().SetHidden(*monster, true);
  map.GetRoomFight().BeginAgain(*room, Position());  // if there is no fight in the room, its doors close
}
