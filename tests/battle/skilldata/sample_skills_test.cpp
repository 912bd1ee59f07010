#include <gtest/gtest.h>

#include "battle/skilldata/record_json.h"
#include "battle/skilldata/skill_records.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "config/tables/characters.h"
#include "config/tables/effects.h"
#include "platform/engine/assets.h"
#include "platform/failure.h"
#include "platform/formats/json.h"
#include "platform/text.h"
#include "support/config.h"

namespace {

using QVSkillEditor::Skill;

// The active skills of heroes: each has a file that names effects and bullets by their ids.
TEST(SampleSkills, NameOnlyEffectsAndBulletsThatExist) {
  LoadSampleGame();
  const CDTMgr& tables = CDTMgr::Instance();
  std::set<int> skills;
  for (const TCharacter_Char& row : tables.DT_Character_Char.GetAllItems()) {
    constexpr int hero = 1;
    if (row.iTypeID != hero) continue;
    for (const int skill : CDTMgr::SpliteStrToInt(row.sSkills, '|')) skills.insert(skill);
  }
  EXPECT_GT(skills.size(), 1u);
  int skillsWithParticles = 0;
  for (const int id : skills) {
    SCOPED_TRACE(id);
    const Ref<Skill> skill = Skill::Deserialize(Assets::ReadBytes("skillCfg/Skill_" + std::to_string(id)));
    EXPECT_GT(skill->SkillCD, skill->SkillTime);  // otherwise the player could start it again while it runs
    std::size_t particles = 0;
    for (const auto& emitter : skill->Emitters) {
      for (const auto& particle : emitter->Particles) {
        ++particles;
        const int effect = ParseInt(*particle->Effect).value();
        EXPECT_TRUE(particle->IsBullet ? bool(tables.DT_Weapon_Weapon.GetItemByID(effect))  // the table of bullets
                                       : bool(tables.DT_Fx_Fx.GetItemByID(effect)));
        EXPECT_TRUE(particle->Path);
      }
    }
    EXPECT_GT(particles + skill->Actions.size(), 0u);  // otherwise the skill does nothing
    skillsWithParticles += particles > 0;
  }
  EXPECT_GT(skillsWithParticles, 0);  // otherwise no effect or bullet was checked
}

// Designers write a skill as JSON, and a tool turns it into a file. The name "//" is for remarks.
TEST(SkillAsJson, HasNoUnknownFieldsAndWrongTypes) {
  Skill skill;
  QVSkillEditor::ReadJson(Json::Parse(R"({"//": "a remark", "SkillCD": 5, "Actions": [{"Duration": 7}]})"), skill);
  EXPECT_EQ(skill.Actions.at(0)->Duration, 7);
  for (const char* const wrong : {
           R"({"Actions": [{"duration": 7}]})",  // the name is Duration
           R"({"SkillCD": "5"})", R"({"SkillCD": true})",
           R"({"Actions": [{"Duration": 5000000000}]})",               // too large
           R"({"Emitters": [{"Particles": [{"Effect": 4000214}]}]})",  // a number in place of a text
       }) {
    EXPECT_THROW(QVSkillEditor::ReadJson(Json::Parse(wrong), skill), Failure) << wrong;
  }
}

}  // namespace
