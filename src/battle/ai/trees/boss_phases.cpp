#include "battle/ai/trees/boss_phases.h"

#include <algorithm>
#include <climits>

#include "battle/ai/patterns/shared_moves.h"
#include "battle/entity/entity.h"
#include "battle/world/random_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/skills.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"

namespace {

const std::pair<std::string_view, int> endOfSequence{"0", 0};  // the step "0;0"

// Empty for an empty cell, for which Split returns one empty piece.
std::vector<std::string_view> SplitEntries(std::string_view cell, char separator) {
  return cell.empty() ? std::vector<std::string_view>() : Split(cell, separator);
}

// Reads "a;1", with a number behind the separator. Null: the text is damaged.
std::optional<std::pair<std::string_view, int>> ReadPair(std::string_view text, char separator) {
  const auto pieces = Split(text, separator);
  const auto number = pieces.size() >= 2 ? ParseInt(pieces[1]) : std::nullopt;
  if (!number) return {};
  return std::pair{pieces[0], *number};
}

// Reads "15000601;3!15000603;2/40". Null: the text is damaged.
std::optional<BossPhase::SkillSequence> ReadSequence(std::string_view text) {
  const auto parts = ReadPair(text, '/');
  if (!parts) return {};
  BossPhase::SkillSequence string{{}, parts->second};
  for (const std::string_view step : SplitEntries(parts->first, '!')) {
    const auto pair = ReadPair(step, ';');
    if (!pair) return {};
    string.steps.push_back(*pair);
  }
  return string;
}

}  // namespace

std::vector<BossPhase> BossPhase::Read(int characterId) {
  const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(characterId);
  return row ? Read(characterId, row->STRINGBossSkill) : std::vector<BossPhase>();
}

std::vector<BossPhase> BossPhase::Read(int characterId, std::string_view cell) {
  std::vector<BossPhase> phases;
  for (const std::string_view entry : SplitEntries(cell, '|')) {
    const auto pair = ReadPair(entry, ';');
    const auto threshold = pair ? ParseInt(pair->first) : std::nullopt;
    const auto group = pair ? CDTMgr::Instance().DT_Skill_Monster.GetSkillByID(pair->second) : nullptr;
    if (!threshold || !group) {
      Diagnostic::Error("boss {0} has a damaged phase: {1}", characterId, entry);
      continue;
    }
    BossPhase& phase = phases.emplace_back(BossPhase{*threshold, group->iCanWalk, {}});
    for (const std::string_view text : SplitEntries(group->sSkillgroup, '|')) {
      if (auto string = ReadSequence(text)) {
        phase.sequences.push_back(std::move(*string));
      } else {
        Diagnostic::Error("skill group {0} has a damaged entry: {1}", pair->second, text);
      }
    }
  }
  return phases;
}

BossPhase::Steps AIebehavior_BoosSkill::BoosSkillStatus(int64_t hp, const std::vector<BossPhase>& phases) {
  // The last phase that begins at these HP or above. With more HP than any threshold, the first one.
  const auto last =
      std::ranges::find_if(phases.rbegin(), phases.rend(), [&](auto& phase) { return phase.thresholdPercent >= hp; });
  const BossPhase* const phase = phases.empty() ? nullptr : last == phases.rend() ? &phases[0] : &*last;
  if (!phase || phase->sequences.empty()) {
    Diagnostic::Error("a boss has no skills at {0} percent", hp);
    return {};
  }
  const int drawn = RandomMgr::Get().Range(1, 101);
  int64_t sum = 0;
  for (const auto& string : phase->sequences) {
    if ((sum += string.weight) >= drawn) return string.steps;
  }
  return phase->sequences[0].steps;
}

int64_t AIebehavior_BoosSkill::Percent(const ::Entity& boss) {
  return boss.HPValue() * 100 / std::max<int64_t>(boss.HPMaxValue(), 1);
}

AIbehavior_BoosStatus::AIbehavior_BoosStatus(::Entity& entity, std::string_view boosSkill)
    : TimedMove(entity, 0.3_fp),
      phases(BossPhase::Read(entity.IDType, boosSkill)),
      hp(AIebehavior_BoosSkill::Percent(entity)) {}

void AIbehavior_BoosStatus::Initialize() {
  TimedMove::Initialize();
  _SkillList = AIebehavior_BoosSkill::BoosSkillStatus(hp, phases);
}

BehaviorNode AIBehaviorTree_boss::Build() {
  behaviorsDict = CreateAIRoot();
  phases = BossPhase::Read(Entity->IDType);
  return nullptr;
}

BehaviorNode AIBehaviorTree_boss::GetBossSkill(std::string_view id) {
  const auto skill = std::ranges::find(behaviorsDict, id, &Skills::value_type::first);
  if (skill != behaviorsDict.end()) return skill->second;
  if (id != endOfSequence.first) LogErrorOnce(id, Format("boss {0} has no skill {1}", Entity->IDType, id).c_str());
  return nullptr;
}

// --- all phases

BehaviorNode AIBehaviorTree_boss::CreateBossAIBehaviorTree() {
  if (phases.empty()) return Leaf<AIBehavior_keepRotateToEntity>(1);
  const auto root = Make<AIBehavior_selector>();
  for (std::size_t i = 0; i < phases.size(); ++i) {
    const int threshold = phases[i].thresholdPercent, next = i + 1 < phases.size() ? phases[i + 1].thresholdPercent : 0;
    root->AddChild(CondiSequence{{[=, this] { return IsInPhase(threshold, next); }},
                                 {BuildGroup(phases[i]), Callback([this] { radio = 0; })}});
  }
  return root;
}

bool AIBehaviorTree_boss::IsInPhase(int threshold, int next) const {
  const int64_t left = int64_t(Entity->HPValue()) * 100, whole = Entity->HPMaxValue();
  return left <= threshold * whole && left > next * whole;
}

BehaviorNode AIBehaviorTree_boss::BuildGroup(const BossPhase& phase) {
  if (phase.sequences.empty()) return Leaf<AIBehavior_keepRotateToEntity>(1);
  // Each string has a share of the numbers from 0 to the sum of the weights. The factor makes a draw of 0 rare, which
  // counts as not drawn.
  const auto share = [](const BossPhase::SkillSequence& string) { return int64_t(string.weight) * 10000; };
  int64_t sum = 0, lower = 0;
  for (const auto& string : phase.sequences) sum += share(string);
  const auto group = Make<AIBehavior_selector>();
  for (const auto& string : phase.sequences) {
    const int64_t upper = lower + share(string);
    const auto branch = Make<AIBehavior_condiSequence>();
    branch->AddCondi(Condi([=, this] {
      // The first string of a cycle draws, and the next ones compare the same number. A number beyond the sum is left
      // over from another phase, whose cycle was cut short.
      if (radio == 0 || radio >= sum) radio = RandomMgr::Get().Range(0, int(std::min<int64_t>(sum, INT_MAX)));
      return lower <= radio && radio < upper;
    }));
    for (const auto& step : string.steps) {
      if (step == endOfSequence) break;
      if (auto skill = GetBossSkill(step.first)) branch->AddChild(std::move(skill));
      if (auto pause = PauseAfterSkill(phase, step.second)) branch->AddChild(std::move(pause));
    }
    group->AddChild(branch);
    lower = upper;
  }
  return group;
}

BehaviorNode AIBehaviorTree_boss::PauseAfterSkill(const BossPhase&, int seconds) {
  return Leaf<AIBehavior_keepRotateToEntity>(seconds);
}

// --- one cycle

BehaviorNode AIBehaviorTree_boss::JudgeBoosSkill() {
  Diagnostic::Error("当前方法执行次数  JudgeBoosSkill.count +  1 :");
  const auto cycle = Make<AIBehavior_sequence>();
  const int64_t hp = AIebehavior_BoosSkill::Percent(*Entity);
  for (const auto& [id, seconds] : AIebehavior_BoosSkill::BoosSkillStatus(hp, phases)) AddStep(*cycle, id, seconds);
  return cycle;
}

void AIBehaviorTree_boss::AddStep(AIBehavior_sequence& cycle, std::string_view id, int seconds) {
  cycle.AddChild(Leaf<AIBehavior_randomMove>(seconds));
  if (auto skill = GetBossSkill(id)) cycle.AddChild(std::move(skill));
}

BehaviorNode AIBehaviorTree_cycleBoss::Build() {
  AIBehaviorTree_boss::Build();
  rootSequence =
      Make<AIBehavior_sequence>(BehaviorNodes{AIBehaviorUtility::GetMove100102(*Entity, 800, 1000),
                                              cycle = JudgeBoosSkill(), Callback([this] { RebuildCycle(); })});
  return CondiSequence{{[this] { return ChangeToAttackState(); }}, {rootSequence}};
}

void AIBehaviorTree_cycleBoss::AddStep(AIBehavior_sequence& steps, std::string_view id, int seconds) {
  if (GetBossSkill(id)) return AIBehaviorTree_boss::AddStep(steps, id, seconds);
  steps.AddChild(PauseMs(500));
}

// The first run is: wander, cycle, this call. It removes the cycle before it and adds a new one behind it, and the run
// ends here. Each later run is: wander, this call, and the cycle that it has just made.
void AIBehaviorTree_cycleBoss::RebuildCycle() {
  rootSequence->RemoveChild(cycle);
  cycle = JudgeBoosSkill();
  rootSequence->AddChild(cycle);
}

// --- a fixed set of skills

BehaviorNode AIBehaviorTree_phaseBoss::Build() {
  AIBehaviorTree_boss::Build();
  return CreateBossAIBehaviorTree();
}

BehaviorNode AIBehaviorTree_phaseBoss::PauseAfterSkill(const BossPhase& phase, int seconds) {
  if (phase.iCanWalk == 1) return Leaf<AIBehavior_randomMove>(seconds);
  return phase.iCanWalk == 0 ? AIBehaviorTree_boss::PauseAfterSkill(phase, seconds) : nullptr;
}
