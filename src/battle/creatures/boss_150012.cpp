#include "battle/creatures/boss_150012.h"

#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/random_mgr.h"

using enum EAIBehaviorState;

void StrikeRandomPlaces::Initialize() {
  MonsterPattern::Initialize();
  markedCount = mCurAtkCnt = 0;
  AtEnd("marks", [this] {
    for (auto& data : mAtkDatas) data.warnEff.Hide();
  });
}

EAIBehaviorState StrikeRandomPlaces::FrameTick(FP) {
  const bool isMarkDue = markedCount == 0 || IsExpire(mAtkDatas[markedCount - 1].activeTime, strikes.secondsApart);
  if (markedCount < mAtkDatas.size() && isMarkDue) {
    MarkedPlace& next = mAtkDatas[markedCount++];
    next.atkPos = RandomPos();
    next.activeTime = Now();
    next.warnEff.Show(next.atkPos + TSVector{0, 0.25_fp, 0});
  }
  for (; mCurAtkCnt < markedCount && IsExpire(mAtkDatas[mCurAtkCnt].activeTime, strikes.secondsMarked); ++mCurAtkCnt) {
    MarkedPlace& due = mAtkDatas[mCurAtkCnt];
    due.warnEff.Hide();
    ShootFrom(due.atkPos, Rotation::identity);
  }
  return mCurAtkCnt < mAtkDatas.size() ? RUNNING : SUCCESS;
}

TSVector StrikeRandomPlaces::RandomPos() const {
  constexpr int redraws = 16;  // while the place is outside the room or near its edge. The last draw holds in any case
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  TSVector place;
  for (int i = 0; i <= redraws; ++i) {
    const FP x = RandomMgr::Get().Range(-strikes.range, strikes.range);
    const FP z = RandomMgr::Get().Range(-strikes.range, strikes.range);
    place = Entity->Position() + TSVector{x, 0, z};
    if (!room || room->IsPosInRoom(place, {3, 0, 3})) break;
  }
  return place;
}

bool StrikeWhereTargetWas::CanContinue() { return !IsDeadOrRemoved(mTarget.Get()); }

Routine StrikeWhereTargetWas::Run() {
  constexpr int strikeWeapon = 15000305;  // of boss 150003, too
  EquipWeapon(strikeWeapon);
  mTarget = Target();
  if (!mTarget) co_return;
  TSVector place = mTarget->Position();
  for (int i = 0; i < strikes.count; ++i) {
    co_await For(strikes.secondsApart);
    ShootFrom(place + TSVector{0, 0.25_fp, 0}, Rotation::identity);
    place = mTarget->Position();
  }
  co_await NextFrame();
}
