/*
 * Runs the hero's active skill and passes his button presses on. The skill is built from the first
 * id in the SkillAgent's ActiveSkillList and the configuration with that id, then ticked each
 * frame until it is destroyed or replaced. Without an id or a configuration, no skill is made.
 */
#include "battle/skill/skill_comp.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/skill/skill_agent.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/config_mgr.h"
#include "config/tables.h"
#include "config/tables/skills.h"
#include "core/log/diagnostic.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/hud.h"
#include "shell/post.h"

// The cast is to a reference, so it throws std::bad_cast if the entity isn't a Player.
Player& SkillComp::GetPlayer() const { return dynamic_cast<Player&>(*mEntity); }

void SkillComp::CallStart() {
  if (SkillList.empty()) InitSkills();  // not empty: hero_strength.cpp has given the hero a better skill
}

void SkillComp::CallDestroy() {
  const auto skill = GetSkill();
  // The list is emptied first, so it no longer holds the skill while that is being destroyed.
  SkillList.clear();
  if (skill) skill->CallDestroy();
}

void SkillComp::InitSkills() {
  Player& player = GetPlayer();
  const auto& ids = player.SkillAgent->ActiveSkillList;
  if (ids.empty()) return;
  const auto& files = ConfigMgr::Get().GetSkillCfg();
  const auto file = std::ranges::find(files, ids[0], [](const auto& cfg) { return cfg->Id; });
  if (file == files.end()) return;
  const auto skill = Make<Skill>();
  skill->InitByCfg(player, *file);
  // This appends, so a former skill must have left the list before.
  SkillList.push_back(skill);
  if (player.IsSelf) X2MBridge::Post(LMEvent_ChangeActiveSkill{.skillID = ids[0]});
}

void SkillComp::ChangeActiveSkill(int id) {
  if (const auto skill = GetSkill()) skill->StopSkill();
  CallDestroy();
  auto& ids = GetPlayer().SkillAgent->ActiveSkillList;
  if (ids.empty()) ids.resize(1);
  // InitSkills() reads ids[0], so the new id has to be stored before that call.
  ids[0] = id;
  InitSkills();
}

void SkillComp::FrameTick() {
  if (const auto skill = GetSkill()) skill->FrameTick();
}

void SkillComp::AddSkillCD(FP time) {
  const auto skill = GetSkill();
  if (!skill) return;
  // Logged before the change, since the second value is the timer as it was.
  Diagnostic::Log("增加主动技能cd => {0} / 增加前 => {1}", time, skill->CDTimer);
  skill->ChangeCDTimer(time);
}

void SkillComp::TriggerSkill(int idx) {
  Player& player = GetPlayer();
  switch (idx) {
    case Interaction: return OnContextButton(player);
    case Weapon: return player.WeaponComp->ChangeWeapon();
    case Synthesis: return player.WeaponComp->OnSythesisWeapon();
    case TransformWeapon: return player.WeaponComp->ChangeTransforWeaponNext();
    // Any other index counts as the active skill's button.
    default: return TriggerActiveSkill(player);
  }
}

// During the cooldown, the press has no effect, but the player hears the sound.
void SkillComp::TriggerActiveSkill(Player& player) {
  const auto skill = GetSkill();
  if (!skill) return;
  const auto row = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(skill->Cfg().Id);
  // Another player's press is only heard if his skill can begin.
  if (row && (player.IsSelf || skill->CanBegin())) CSoundMgr::LPlaySound(row->iSkillSoundID);
  if (!skill->CanBegin()) return;
  player.ResumeVisible();
  skill->TriggerSkill();
}
