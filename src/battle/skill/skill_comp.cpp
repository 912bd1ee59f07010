#include "battle/skill/skill_comp.h"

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

Player& SkillComp::GetPlayer() const { return dynamic_cast<Player&>(*mEntity); }

void SkillComp::CallStart() {
  if (SkillList.empty()) InitSkills();  // not empty: his strength has given him another skill before this call
}

void SkillComp::CallDestroy() {
  for (const auto& skill : std::exchange(SkillList, {})) skill->CallDestroy();
}

void SkillComp::InitSkills() {
  Player& player = GetPlayer();
  const auto& active = player.SkillAgent->ActiveSkillList;
  if (active.empty()) return;
  for (const auto& cfg : ConfigMgr::Get().GetSkillCfg()) {
    if (cfg->Id != active[0]) continue;
    const auto skill = Make<Skill>();
    skill->InitByCfg(player, cfg);
    SkillList.push_back(skill);
    if (player.IsSelf) X2MBridge::Post(LMEvent_ChangeActiveSkill{.skillID = cfg->Id});
  }
}

void SkillComp::ChangeActiveSkill(int id) {
  for (const auto& skill : std::vector(SkillList)) skill->StopSkill();
  CallDestroy();
  auto& active = GetPlayer().SkillAgent->ActiveSkillList;
  if (active.empty()) active.push_back(0);
  active[0] = id;
  InitSkills();
}

void SkillComp::FrameTick() {
  const auto skills = SkillList;  // a copy: the skill may give the hero another one
  for (const auto& skill : skills) skill->FrameTick();
}

void SkillComp::AddSkillCD(FP time) {
  if (SkillList.empty()) return;
  Diagnostic::Log("增加主动技能cd => {0} / 增加前 => {1}", time, SkillList[0]->CDTimer);
  SkillList[0]->ChangeCDTimer(time);
}

void SkillComp::TriggerSkill(int idx) {
  Player& player = GetPlayer();
  switch (idx) {
    case Interaction: return OnContextButton(player);
    case Weapon: return player.WeaponComp->ChangeWeapon();
    case Synthesis: return player.WeaponComp->OnSythesisWeapon();
    case TransformWeapon: return player.WeaponComp->ChangeTransforWeaponNext();
    default: break;
  }
  player.ResumeVisible();  // also if the skill can't start now
  if (SkillList.empty()) return;
  const auto skill = SkillList[0];
  if (const auto row = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(skill->Cfg().Id)) {
    CSoundMgr::LPlaySound(row->iSkillSoundID);
  }
  skill->TriggerSkill();
}
