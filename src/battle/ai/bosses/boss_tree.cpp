/*
 * Turns a boss's table rows into a behaviour tree: phases by the share of HP left, and in each a
 * weighted choice between strings of skills. Read() parses the rows, CreateAIBehaviorTree() makes
 * a branch for each phase, and BuildString() one for each string. The branches share `radio`, the
 * number drawn for the current cycle; 0 means that none is drawn yet, and a finished string sets
 * it back to that.
 */
#include "battle/ai/bosses/boss_tree.h"

#include <algorithm>

#include "battle/ai/engine/grid_walk.h"
#include "battle/entity/entity.h"
#include "battle/world/random_mgr.h"
#include "config/tables.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"

namespace {

// "a;1" with a number behind the separator.
std::optional<std::pair<std::string_view, int>> ReadPair(std::string_view text, char separator) {
  const auto pieces = Split(text, separator);
  const auto number = pieces.size() == 2 ? ParseInt(pieces[1]) : std::nullopt;
  if (!number) return {};
  return std::pair{pieces[0], *number};
}

// Reads "3;2!5;1/40" as the steps (3, 2) and (5, 1) with weight 40. A step "0;0" ends the list,
// and a damaged step before it spoils the whole string.
std::optional<BossPhase::SkillString> ReadString(std::string_view text) {
  const auto parts = ReadPair(text, '/');
  if (!parts) return {};
  BossPhase::SkillString string{{}, parts->second};
  for (const std::string_view step : Split(parts->first, '!')) {
    if (step == "0;0") break;
    const auto pair = ReadPair(step, ';');
    if (!pair) return {};
    string.steps.push_back(*pair);
  }
  return string;
}

}  // namespace

std::vector<BossPhase> BossPhase::Read(int characterId) {
  std::vector<BossPhase> phases;
  const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(characterId);
  if (!row) return phases;
  for (const std::string_view entry : Split(row->STRINGBossSkill, '|')) {
    const auto cell = ReadPair(entry, ';');
    const auto threshold = cell ? ParseInt(cell->first) : std::nullopt;
    const auto group = cell ? CDTMgr::Instance().DT_Skill_Monster.GetSkillByID(cell->second) : nullptr;
    if (!threshold || !group) {
      Diagnostic::Error("boss {0} has a damaged phase: {1}", characterId, entry);
      // The phase is left out, and the one before it then reaches down to the next that remains:
      // with 100, 60 and 30, losing 60 stretches the first down to 30.
      continue;
    }
    BossPhase& phase = phases.emplace_back(BossPhase{*threshold, group->iCanWalk, {}});
    for (const std::string_view text : Split(group->sSkillgroup, '|')) {
      if (auto string = ReadString(text)) {
        phase.strings.push_back(std::move(*string));
      } else {
        Diagnostic::Error("skill group {0} has a damaged entry: {1}", cell->second, text);
      }
    }
  }
  return phases;
}

// Every cycle chooses the phase and the string anew. HP that change meanwhile do not interrupt it.
BehaviorNode AIBehaviorTree_150008::CreateAIBehaviorTree() {
  const Skills skills = CreateAIRoot();
  const auto phases = BossPhase::Read(Entity->IDType);
  if (phases.empty()) return Leaf<AIBehavior_keepRotateToEntity>(1);
  const auto root = Make<AIBehavior_selector>();
  for (std::size_t i = 0; i < phases.size(); ++i) {
    const BossPhase& phase = phases[i];
    // Needs thresholds in falling order. With 100 and 50, the first phase covers HP above 50 up to
    // 100 percent, the second above 0 up to 50.
    const int next = i + 1 < phases.size() ? phases[i + 1].threshold : 0;
    int sum = 0;
    for (const auto& string : phase.strings) sum += string.weight * 10000;
    const auto group = Make<AIBehavior_selector>();
    for (std::size_t j = 0; j < phase.strings.size(); ++j) group->AddChild(BuildString(phase, j, skills));
    // The condition copies its numbers, since `phases` is gone by the time the tree runs.
    root->AddChild(CondiSequence{{Condi([this, threshold = phase.threshold, next, sum] {
                                   if (!InPhase(threshold, next)) return false;
                                   if (radio >= sum) radio = 0;  // of another phase, when a cycle was cut short
                                   return true;
                                 })},
                                 {group, Callback([this] { radio = 0; })}});
  }
  return root;
}

bool AIBehaviorTree_150008::InPhase(int threshold, int next) const {
  const float percent = float(Entity->HPValue()) / float(Entity->HPMaxValue()) * 100;
  return percent <= float(threshold) && percent > float(next);
}

BehaviorNode AIBehaviorTree_150008::BuildString(const BossPhase& phase, std::size_t place, const Skills& skills) {
  // Weights 30 and 70 give ranges from 0 to 300000 and from there to 1000000, so a draw of 450000
  // takes the second string.
  int sum = 0, lower = 0;
  for (std::size_t i = 0; i < phase.strings.size(); ++i) {
    if (i == place) lower = sum;
    sum += phase.strings[i].weight * 10000;
  }
  const int upper = lower + phase.strings[place].weight * 10000;
  const auto branch = Make<AIBehavior_condiSequence>();
  branch->AddCondi(Condi([this, sum, lower, upper] {
    // The condition that is asked first draws for the cycle, and the others compare the same
    // number with their own ranges.
    if (radio == 0) radio = RandomMgr::Get().Range(0, sum);
    return lower <= radio && radio < upper;
  }));
  for (const auto& [id, seconds] : phase.strings[place].steps) {
    const auto skill = std::ranges::find(skills, id, &Skills::value_type::first);
    // An id without a skill is passed over, but its seconds of moving or turning still follow if
    // iCanWalk is 1 or 0.
    if (skill != skills.end()) branch->AddChild(skill->second);
    if (phase.iCanWalk == 1) branch->AddChild(Leaf<AIBehavior_randomMove>(seconds));
    if (phase.iCanWalk == 0) branch->AddChild(Leaf<AIBehavior_keepRotateToEntity>(seconds));
  }
  return branch;
}
