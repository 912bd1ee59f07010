// What a hero gets for hits and kills: HP, energy, progress of tasks, achievements.
#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_context.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "proto/battle_room.h"
#include "proto/enums.h"
#include "proto/task.h"
#include "shell/events/reports.h"
#include "shell/post.h"

void Player::OnMonsterBeHitBeHit(const std::string&, int, const EventArgs& args) {
  if (args.size() < 2 || args[1].As<int>() != ID) return;
  const CAttributeBase& attribute = *DataEntity->attribute;
  if (!IsDead() && attribute.HitVampireResult > 0) ChangeHP(-attribute.HitVampireResult);  // heals
  const FP percent = attribute.HitRecoverMPPercent.Value() * 100;
  // 0 % draws nothing. Otherwise the chance is a little higher: with 30 %, 31 of the 100 numbers give energy.
  if (percent <= 0 || RandomMgr::Get().Range(0, 100) > percent) return;
  const int64_t amount = attribute.HitRecoverMPPercent_RecoverMP.Value();
  if (amount > 0) DataEntity->ExcuteAttributes("MPRecover", amount);
}

void Player::OnBeKill(const std::string&, int, const EventArgs& args) {
  if (IsDead() || args.size() < 2) return;
  const auto* const victim = args[0].Entity<BaseEntity>();
  const bool own = args[1].As<int>() == ID;
  const int64_t energy = DataEntity->attribute->KillRecoverMP.ValueCount();
  if (own && energy > 0) DataEntity->ChangeMPValue(-energy);  // gives energy
  const int64_t life = DataEntity->attribute->KillVampireResult;
  if (own && life > 0) ChangeHP(-life);  // heals

  const int deadID = victim ? victim->IDType : 0;
  // In a team, the captain's device reports the kills of all heroes for the captain's tasks.
  if (BattleContext::Get().InBattle() && BattleContext::Get().isTeamBattle) {
    const auto leader = IsSelf ? BattleContext::Get().CaptainProfile() : nullptr;
    if (leader && leader->uUin == PlayerUinID) CheckReportKillTask(leader->vecTaskData, deadID);
  } else if (BattleContext::Get().InBattle() && own) {
    CheckReportKillTask(BattleContext::Get().tasks, deadID);
  }

  constexpr int keyboard = 83022, bomb = 80021;  // weapons. The first one that he carries counts
  if (!own || mWorldMgr->EntHost() != this || WeaponComp->WeaponList().empty() || !WeaponComp->WeaponList()[0]) return;
  const int weapon = WeaponComp->WeaponList()[0]->ID;
  if (weapon == keyboard) X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE_KEYBOARD_KILL, 1);
  if (weapon == bomb) X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE_BOOM_KILL, 1);
}

// Reports the victim for each task that runs and wants kills.
void Player::CheckReportKillTask(const std::vector<Ref<TUserTaskInfo>>& tasks, int deadID) {
  std::vector<int> reported;
  for (const auto& task : tasks) {
    if (!task || task->bTaskState != E_TASK_STATE_PROGRESS || task->vecDesire.empty()) continue;
    const auto& desire = task->vecDesire[0];
    if (!desire || desire->iCommonId != E_TASK_TARGET_KILL) continue;
    reported.push_back(desire->iDesireId);
  }
  X2MBridge::Post(LMEvent_ReportKill{.desires = std::move(reported), .victim = deadID});
}
