// Draws the passive skills that a hero is offered when he reaches a new level. The window shows nine skills on three
// wheels. When the wheels stop, the player chooses one of three.
#include "battle/skill/skill_offers.h"

#include <algorithm>

#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/skill/skill_agent.h"
#include "battle/skill/skill_util.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "config/tables/skills.h"
#include "core/log/diagnostic.h"
#include "platform/local_random.h"
#include "platform/text.h"

CHeroSkillRandom& CHeroSkillRandom::Instance() {
  static CHeroSkillRandom instance;
  return instance;
}

// The weight for the hero's level. A cell such as "5|0:6|100" means 0 at level 5, and 100 at level 6.
static int WeightAtLevel(const TSkill_slotin& row, int level) {
  for (const auto& entry : Split(row.sSpecialWeight, ':')) {
    if (ParseInt(CSkillUtil::PartOf(entry, 0)) == level) return ParseInt(CSkillUtil::PartOf(entry, 1)).value_or(0);
  }
  return row.iWeight;
}

void CHeroSkillRandom::Init(Player& player) {
  const std::lock_guard hold(lock);
  if (hero.Get() != &player) {  // another hero than before
    hero = Ref<Player>(&player);
    const auto& skills = player.SkillAgent->GetSkillList();
    excluded = {skills.begin(), skills.end()};
  }
  candidates.clear();
  totalWeight = 0;

  const CEntityData& heroData = *player.DataEntity;
  constexpr int lastBeginnerLevel = 213;  // id of a global setting
  const bool isBeginner = heroData.GetLevel() <= CDTMgr::Instance().DT_Global.Number(lastBeginnerLevel).value_or(0);
  for (const auto& row : DataTableMgr::Instance().GetAllSkill_slotin()) {
    const bool isForAllHeroes = row.iCharID == 0, needsOtherSkill = row.iPrevSkillID != 0;
    if (!isForAllHeroes && row.iCharID != heroData.EntityID) continue;
    if (needsOtherSkill && !player.SkillAgent->GetSkillByID(row.iPrevSkillID)) continue;
    if (excluded.contains(row.iSkillID)) continue;
    const int weight = isBeginner ? row.iNewbieWeight : WeightAtLevel(row, heroData.GetLevel());
    if (weight < 1) continue;
    candidates.push_back({row.iSkillID, weight});
    totalWeight += weight;
  }
}

void CHeroSkillRandom::DeInit(const Player& player) {
  const std::lock_guard hold(lock);
  if (hero.Get() != &player) return;
  hero = nullptr;
  totalWeight = 0;
  candidates.clear();
  excluded.clear();
}

void CHeroSkillRandom::ExcludeSkillInRandList(int skillid) {
  const std::lock_guard hold(lock);
  excluded.insert(skillid);
  const auto found = std::ranges::find(candidates, skillid, &Candidate::skill);
  if (found == candidates.end()) return;
  totalWeight -= found->weight;
  candidates.erase(found);
}

// Each wheel stops at one of its three skills: at the places 0, 4 and 8. The first three that were drawn come there.
static void SpreadOverWheels(std::vector<int>& skills) {
  if (skills.size() < 9) {
    return Diagnostic::Error("[CHeroSkillRandom] ReorderSkillList skillList cnt < 9, cnt = {0}", skills.size());
  }
  std::swap(skills[1], skills[4]);
  std::swap(skills[2], skills[8]);
}

// Draws nine skills: three for each wheel of the window that offers skills after a new level.
std::vector<int> CHeroSkillRandom::GetSkill9() {
  const std::lock_guard hold(lock);
  std::vector<Candidate> drawn;  // not among the candidates during the draw, so that no skill comes twice
  int weightLeft = totalWeight;
  for (int i = 0; i < 9; ++i) {
    int ticket = LocalRandom::Next(0, weightLeft);  // not from RandomMgr: only this device draws
    int weight = 0;                                 // of the skill that the ticket belongs to
    for (auto candidate = candidates.begin(); candidate != candidates.end(); ++candidate) {
      weight = candidate->weight;
      if (ticket < weight) {
        drawn.push_back(*candidate);
        candidates.erase(candidate);
        break;
      }
      ticket -= weight;
    }
    weightLeft -= weight;
  }
  candidates.insert(candidates.end(), drawn.begin(), drawn.end());

  std::vector<int> skills;
  for (const Candidate& candidate : drawn) skills.push_back(candidate.skill);
  SpreadOverWheels(skills);
  return skills;
}
