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

void CHeroSkillRandom::Init(Player& player) {
  const std::lock_guard hold(lock);
  _EntityHero = Ref<Player>(&player);
  InitSkillList();
}

void CHeroSkillRandom::DeInit(const Player& player) {
  const std::lock_guard hold(lock);
  if (_EntityHero.Get() != &player) return;
  _EntityHero = nullptr;
  mCurPlayerLev = mNewbiePlayerLev = WeightAll = 0;
  _SkillRandomList.clear();
}

void CHeroSkillRandom::InitSkillList() {
  constexpr int newbieLevel = 213;  // id of a global setting
  const auto& tables = CDTMgr::Instance();
  mNewbiePlayerLev = tables.DT_Global.Number(newbieLevel).value_or(0);
  mCurPlayerLev = _EntityHero->DataEntity->GetLevel();
  WeightAll = 0;
  _SkillRandomList.clear();
  const int heroID = _EntityHero->DataEntity->EntityID;
  const auto hasSkill = [&](int skillID) { return _EntityHero->SkillAgent->GetSkillByID(skillID) != nullptr; };
  for (const auto& row : DataTableMgr::Instance().GetAllSkill_slotin()) {
    const bool isForAllHeroes = row.iCharID == 0, needsOtherSkill = row.iPrevSkillID != 0;
    if (!isForAllHeroes && row.iCharID != heroID) continue;
    if (needsOtherSkill && !hasSkill(row.iPrevSkillID)) continue;
    if (hasSkill(row.iSkillID)) continue;
    int weight = row.iWeight;  // only decides whether the skill is in the list. The draw uses GetNewbieWeight()
    for (const auto& entry : Split(row.sSpecialWeight, ':')) {  // "5|0:6|100": 0 at level 5, and 100 at level 6
      if (ParseInt(CSkillUtil::PartOf(entry, 0)) != mCurPlayerLev) continue;
      weight = ParseInt(CSkillUtil::PartOf(entry, 1)).value_or(0);
      break;
    }
    if (mNewbiePlayerLev >= mCurPlayerLev) weight = row.iNewbieWeight;
    if (weight < 1) continue;
    _SkillRandomList.push_back({row.iSkillID, row.iWeight, row.iNewbieWeight});
    WeightAll += GetNewbieWeight(_SkillRandomList.back());
  }
}

void CHeroSkillRandom::ExcludeSkillInRandList(int skillid) {
  const std::lock_guard hold(lock);
  const auto found = std::ranges::find(_SkillRandomList, skillid, &CSkillRandomData::SkillID);
  if (found == _SkillRandomList.end()) return;
  WeightAll -= GetNewbieWeight(*found);
  _SkillRandomList.erase(found);
}

std::vector<int> CHeroSkillRandom::GetSkill9() {
  const std::lock_guard hold(lock);
  std::vector<CSkillRandomData> picked;  // not in _SkillRandomList during the draw, so that no skill comes twice
  std::vector<int> result;
  int weightLeft = WeightAll;
  for (int i = 0; i < 9 && weightLeft >= 0; ++i) {
    int ticket = LocalRandom::Next(0, weightLeft);  // not from RandomMgr: only this device draws
    int weight = 0;                                 // of the skill that the ticket belongs to
    for (auto data = _SkillRandomList.begin(); data != _SkillRandomList.end(); ++data) {
      weight = GetNewbieWeight(*data);
      if (ticket < weight) {
        picked.push_back(*data);
        result.push_back(data->SkillID);
        _SkillRandomList.erase(data);
        break;
      }
      ticket -= weight;
    }
    weightLeft -= weight;
  }
  ReorderSkillList(result);
  _SkillRandomList.insert(_SkillRandomList.end(), picked.begin(), picked.end());
  return result;
}

// Each wheel stops at one of its three skills: at the places 0, 4 and 8. The first three that were drawn come there.
void CHeroSkillRandom::ReorderSkillList(std::vector<int>& list) {
  if (list.size() < 9) {
    return Diagnostic::Error("[CHeroSkillRandom] ReorderSkillList skillList cnt < 9, cnt = {0}", list.size());
  }
  std::swap(list[1], list[4]);
  std::swap(list[2], list[8]);
}
