#include "battle/creatures/boss_150012.h"

#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/random_mgr.h"

using enum EAIBehaviorState;

void AIBehavior_move15001201::Initialize() {
  AIBehavior_move::Initialize();
  markedCount = mCurAtkCnt = 0;
  AtEnd("marks", [this] {
    for (auto& data : mAtkDatas) data.warnEff.Hide();
  });
}

EAIBehaviorState AIBehavior_move15001201::FrameTick(FP) {
  if (markedCount < mAtkDatas.size() &&
      (markedCount == 0 || IsExpire(mAtkDatas[markedCount - 1].activeTime, mAtkInterval))) {
    AtkData15001201& next = mAtkDatas[markedCount++];
    next.atkPos = RandomPos();
    next.activeTime = Now();
    next.warnEff.Show(next.atkPos + TSVector{0, 0.25_fp, 0});
  }
  for (; mCurAtkCnt < markedCount && IsExpire(mAtkDatas[mCurAtkCnt].activeTime, mWarnDuration); ++mCurAtkCnt) {
    AtkData15001201& due = mAtkDatas[mCurAtkCnt];
    due.warnEff.Hide();
    ShootFrom(due.atkPos, Rotation::identity);
  }
  return mCurAtkCnt < mAtkDatas.size() ? RUNNING : SUCCESS;
}

TSVector AIBehavior_move15001201::RandomPos() const {
  constexpr int redraws = 16;  // while the place is outside the room or near its edge. The last draw holds in any case
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  TSVector place;
  for (int i = 0; i <= redraws; ++i) {
    const FP x = RandomMgr::Get().Range(-mRange, mRange);
    const FP z = RandomMgr::Get().Range(-mRange, mRange);
    place = Entity->Position() + TSVector{x, 0, z};
    if (!room || room->IsPosInRoom(place, {3, 0, 3})) break;
  }
  return place;
}

bool AIBehavior_move15001205::CanContinue() { return !IsDeadOrRemoved(mTarget.Get()); }

Routine AIBehavior_move15001205::Run() {
  EquipWeapon(15000305);
  mTarget = Target();
  if (!mTarget) co_return;
  TSVector mAtkPos = mTarget->Position();
  for (int i = 0; i < mTotalAtkCnt; ++i) {
    co_await For(mAtkDelay);
    ShootFrom(mAtkPos + TSVector{0, 0.25_fp, 0}, Rotation::identity);
    mAtkPos = mTarget->Position();
  }
  co_await NextFrame();
}
