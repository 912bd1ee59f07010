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

TEST(SampleSkills, NamesOnlyEffectsAndBulletsThatExist) {
  LoadSampleGame();
  const CDTMgr& tables = CDTMgr::Instance();
  for (const int hero : {1001, 1101}) {
    const int skillID = CDTMgr::SpliteStrToInt(tables.DT_Character_Char.GetItemByID(hero)->sSkills, '|').at(0);
    SCOPED_TRACE(skillID);
    const Ref<Skill> skill = Skill::Deserialize(Assets::ReadBytes("skillCfg/Skill_" + std::to_string(skillID)));
    EXPECT_GT(skill->SkillCD, skill->SkillTime);
    ASSERT_FALSE(skill->Emitters.empty());
    for (const auto& particle : skill->Emitters[0]->Particles) {
      const int id = ParseInt(*particle->Effect).value();
      EXPECT_TRUE(particle->IsBullet ? bool(tables.DT_Weapon_Weapon.GetItemByID(id))
                                     : bool(tables.DT_Fx_Fx.GetItemByID(id)));
      EXPECT_TRUE(particle->Path);
    }
  }
}

TEST(SkillText, RefusesUnknownFieldsAndWrongTypes) {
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
