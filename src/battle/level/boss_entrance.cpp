// The entrance of a boss: when the heroes come into his room, everybody stands still for 5 s, and the camera looks at
// him.
#include "battle/entity/ai_entity.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/entity/player.h"
#include "battle/level/room_instance.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"
#include "shell/events/effects.h"
#include "shell/post.h"

// s after the heroes have come in
static constexpr FP cameraReturnTime = 4, fightBeginTime = 5;
static constexpr const char* entrancePose = "Skill06";  // a clip

void CRoomInstance::OnEnterBossRoom() {
  const Ref<MonsterEntity> boss(GetBossEntity());
  if (!boss) return Diagnostic::Error("[CRoomInstance] 进入boss房间,找不到boss");  // there is no boss
  WorldMgr& world = *WorldMgr::Get();
  world.Pause(PauseReason::BossEntrance, boss.Get());
  for (Player* const player : world.GetPlayers()) {  // otherwise they would run on the spot
    if (!player->GetIsDead()) player->AnimComp->ForceState("Idle");
  }
  SendCamFocusTarget(*boss);
  TimerSystem& timers = *TimerSystem::Get();
  timers.AddDelayToTrrgger([room = Ref(this)](FP) { room->SendCamFocusHost(); }, cameraReturnTime);
  timers.AddDelayToTrrgger(
      [boss](FP) {
        WorldMgr::Get()->Resume(PauseReason::BossEntrance, boss.Get());
        if (IsDeadOrRemoved(boss.Get())) return;
        boss->InitBossHP();
        boss->AnimComp->CrossFade("Idle");  // ends his pose. Not every attack has a clip that would do it
      },
      fightBeginTime);
}

static void FocusCamera(Entity& target) {
  X2MBridge::Post(LMEvent_CamFocusEntity{.Target = Ref<BaseEntity>(&target), .SpeedFactor = 0.5_fp});
}

// Takes the pose, and turns to the enemy.
static void Pose(Entity& fighter) {
  if (fighter.AnimComp && fighter.AnimComp->AniFSMMachine)
    fighter.AnimComp->AniFSMMachine->PlayAni({.aniClipName = entrancePose, .canAbort = true});
  if (fighter.AttackCtrl) fighter.AttackCtrl->RotateHero(fighter.AttackTarget());
}

void CRoomInstance::SendCamFocusTarget(Entity& target) {
  FocusCamera(target);
  Pose(target);
}

// The camera of each device returns to its own hero. But poses are part of the battle, so each device has to let all
// heroes pose.
void CRoomInstance::SendCamFocusHost() {
  for (Player* const player : WorldMgr::Get()->GetPlayers()) {
    if (player->IsSelf) FocusCamera(*player);
    if (!player->IsDead()) Pose(*player);
  }
}
