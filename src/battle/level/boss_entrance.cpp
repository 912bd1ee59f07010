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

void CRoomInstance::OnEnterBossRoom() {
  const Ref<MonsterEntity> boss(GetBossEntity());
  if (!boss) return Diagnostic::Error("[CRoomInstance] 进入boss房间,找不到boss");
  WorldMgr& world = *WorldMgr::Get();
  world.Pause(PauseReason::BossEntrance, boss.Get());
  for (Player* const player : world.GetPlayers()) {
    if (!player->GetIsDead()) player->AnimComp->ForceState("Idle");
  }
  SendCamFocusTarget(*boss);
  TimerSystem& timers = *TimerSystem::Get();
  timers.AddDelayToTrrgger([room = Ref(this)](FP) { room->SendCamFocusHost(); }, 4);
  timers.AddDelayToTrrgger(
      [boss](FP) {
        WorldMgr::Get()->Resume(PauseReason::BossEntrance, boss.Get());
        if (IsDeadOrRemoved(boss.Get())) return;
        boss->InitBossHP();
        boss->AnimComp->CrossFade("Idle");  // ends his pose. His first attack may have no clip that would do it
      },
      5);
}

static void FocusCamera(Entity& target) {
  X2MBridge::Post(LMEvent_CamFocusEntity{.Target = Ref<BaseEntity>(&target), .SpeedFactor = 0.5_fp});
}

// Plays the clip of an entrance, and turns to the enemy.
static void Pose(Entity& target) {
  if (target.AnimComp && target.AnimComp->AniFSMMachine)
    target.AnimComp->AniFSMMachine->PlayAni({.aniClipName = "Skill06", .canAbort = true});
  if (target.AttackCtrl) target.AttackCtrl->RotateHero(target.AttackTarget());
}

void CRoomInstance::SendCamFocusTarget(Entity& target) {
  FocusCamera(target);
  Pose(target);
}

// The camera of each device goes back to its own hero, but all devices let all heroes do the same.
void CRoomInstance::SendCamFocusHost() {
  for (Player* const player : WorldMgr::Get()->GetPlayers()) {
    if (player->IsSelf) FocusCamera(*player);
    if (!player->IsDead()) Pose(*player);
  }
}
