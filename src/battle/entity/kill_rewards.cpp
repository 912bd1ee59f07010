// What a hero gets for his hits and kills: HP, energy, progress of tasks, achievements.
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

// A monster was hit. args: the monster, and the ID of the entity that has hit.
void Player::OnMonsterBeHitBeHit(const std::string&, int, const EventArgs& args) {
  const bool isOwnHit = args.size() >= 2 && args[1].As<int>() == ID;
  if (!isOwnHit) return;
  const CAttributeBase& attribute = *DataEntity->attribute;
  if (!IsDead() && attribute.HitVampireResult > 0) ChangeHP(-attribute.HitVampireResult);  // heals
  // The chance is in ten-thousandths. With 0, there is no random draw.
  const int64_t chance = attribute.HitRecoverMPPercent.ValueLong();
  if (chance <= 0 || RandomMgr::Get().Range(0, 10000) >= chance) return;
  const int64_t energy = attribute.HitRecoverMPPercent_RecoverMP.Value();
  if (energy > 0) DataEntity->ExcuteAttributes("MPRecover", energy);
}

// Somebody was killed. args: the victim, and the ID of the killer.
void Player::OnBeKill(const std::string&, int, const EventArgs& args) {
  if (IsDead() || args.size() < 2) return;
  const auto* const victim = args[0].Entity<BaseEntity>();
  const bool isOwnKill = args[1].As<int>() == ID;

  // --- energy and HP
  const int64_t energy = DataEntity->attribute->KillRecoverMP.ValueCount();
  if (isOwnKill && energy > 0) DataEntity->ChangeMPValue(-energy);  // gives energy
  const int64_t healing = DataEntity->attribute->KillVampireResult;
  if (isOwnKill && healing > 0) ChangeHP(-healing);

  // --- tasks. In a team, the captain's device reports all kills for his tasks, whoever the killer is, as long as his
  // hero lives. For a player alone, the kills of his hero and of its helpers count, and also those without a killer:
  // the glove that strikes the whole room and the bombs of a talent name none, and the buffs of a burning area name the
  // victim itself
  const auto* const killer = dynamic_cast<const Entity*>(mWorldMgr->GetEntityByID(args[1].As<int>()));
  const bool isKillOfOthers = killer && killer != victim && !killer->IsOnHeroesSide();  // such as a trap
  const BattleContext& context = BattleContext::Get();
  const int victimID = victim ? victim->IDType : 0;
  if (context.InBattle() && context.isTeamBattle) {
    const auto captain = IsSelf ? context.CaptainProfile() : nullptr;
    if (captain && captain->uUin == PlayerUinID) CheckReportKillTask(captain->vecTaskData, victimID);
  } else if (context.InBattle() && !isKillOfOthers) {
    CheckReportKillTask(context.tasks, victimID);
  }

  // --- achievements for two weapons. The one in his hand counts
  if (!isOwnKill || mWorldMgr->EntHost() != this) return;
  constexpr int keyboardWeapon = 83022, bombWeapon = 80021;
  const int weapon = WeaponComp->GetMainWeaponID();
  if (weapon == keyboardWeapon) X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE_KEYBOARD_KILL, 1);
  if (weapon == bombWeapon) X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE_BOOM_KILL, 1);
}

// Reports the victim, with all goals of running tasks that want kills. deadID: the victim's config id.
void Player::CheckReportKillTask(const std::vector<Ref<TUserTaskInfo>>& tasks, int deadID) {
  std::vector<int> desireIDs;  // a task's desires are its goals
  for (const auto& task : tasks) {
    if (task->bTaskState != E_TASK_STATE_PROGRESS) continue;
    for (const auto& desire : task->vecDesire) {
      if (desire->iCommonId == E_TASK_TARGET_KILL) desireIDs.push_back(desire->iDesireId);
    }
  }
  X2MBridge::Post(LMEvent_ReportKill{.desires = std::move(desireIDs), .victim = deadID});
}
