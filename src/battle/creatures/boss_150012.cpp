/*
 * Two attacks that fire from the struck place itself, not from the boss. The first advances two
 * counters on each FrameTick(), and uses the weapon already equipped. The second is a coroutine
 * that equips its own weapon and waits between strikes.
 */
#include "battle/creatures/boss_150012.h"

#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/random_mgr.h"

using enum EAIBehaviorState;

void StrikeRandomPlaces::Initialize() {
  MonsterPattern::Initialize();
  markedCount = struckCount = 0;
  // Needed when the pattern ends before some marked places were struck.
  AtEnd("marks", [this] {
    for (MarkedPlace& place : places) place.mark.Hide();
  });
}

EAIBehaviorState StrikeRandomPlaces::FrameTick(FP) {
  // The first mark has no predecessor to wait for, so it is due at once.
  const bool isMarkDue = markedCount == 0 || IsExpire(places[markedCount - 1].markTime, strikes.secondsApart);
  if (markedCount < places.size() && isMarkDue) {
    MarkedPlace& next = places[markedCount++];
    next.position = DrawPosition();
    next.markTime = Now();
    next.mark.Show(next.position + TSVector{0, 0.25_fp, 0});
  }
  // Marks are in time order, so the first one not yet due ends the loop. With marks 1 s apart and
  // shown for 2 s, place 0 is struck about when place 2 is marked.
  for (; struckCount < markedCount && IsExpire(places[struckCount].markTime, strikes.secondsMarked); ++struckCount) {
    MarkedPlace& due = places[struckCount];
    due.mark.Hide();
    ShootFrom(due.position, Rotation::identity);
  }
  return struckCount < places.size() ? RUNNING : SUCCESS;
}

TSVector StrikeRandomPlaces::DrawPosition() const {
  constexpr int redraws = 16;  // while the place is outside the room or near its edge. The last draw holds in any case
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  TSVector position;
  // At most 17 draws.
  for (int i = 0; i <= redraws; ++i) {
    const FP x = RandomMgr::Get().Range(-strikes.range, strikes.range);
    const FP z = RandomMgr::Get().Range(-strikes.range, strikes.range);
    position = Entity->Position() + TSVector{x, 0, z};
    if (!room || room->IsPosInRoom(position, {3, 0, 3})) break;
  }
  return position;
}

bool StrikeWhereTargetWas::CanContinue() { return !IsDeadOrRemoved(target.Get()); }

Routine StrikeWhereTargetWas::Run() {
  constexpr int strikeWeapon = 15000305;  // boss 150003 has it, too
  EquipWeapon(strikeWeapon);
  target = Target();
  if (!target) co_return;
  TSVector place = target->Position();
  for (int i = 0; i < strikes.count; ++i) {
    co_await For(strikes.secondsApart);
    ShootFrom(place + TSVector{0, 0.25_fp, 0}, Rotation::identity);
    // Read after the shot, so each strike trails the target by one interval.
    place = target->Position();
  }
  co_await NextFrame();  // part of the boss's timing
}
