#include "battle/ai/trees/boss_phases.h"

#include <algorithm>
#include <climits>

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

// Reads "a;1", with a number behind the separator. Blanks around "a" don't count. Null: the text is damaged.
std::optional<std::pair<std::string_view, int>> ReadPair(std::string_view text, char separator) {
  const auto pieces = Split(text, separator);
  const auto number = pieces.size() >= 2 ? ParseInt(pieces[1]) : std::nullopt;
  if (!number) return {};
  return std::pair{Trim(pieces[0]), *number};
}

// Reads "15000601;3!15000603;2/40". Null: the text is damaged.
std::optional<BossPhase::SkillSequence> ReadSequence(std::string_view text) {
  const auto parts = ReadPair(text, '/');
  if (!parts) return {};
  BossPhase::SkillSequence sequence{.steps = {}, .weight = parts->second};
  for (const std::string_view step : SplitEntries(parts->first, '!')) {
    const auto skillAndSeconds = ReadPair(step, ';');
    if (!skillAndSeconds) return {};
    sequence.steps.push_back(*skillAndSeconds);
  }
  return sequence;
}

}  // namespace

std::vector<BossPhase> BossPhase::Read(int characterId) {
  const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(characterId);
  return row ? Read(characterId, row->STRINGBossSkill) : std::vector<BossPhase>();
}

std::vector<BossPhase> BossPhase::Read(int characterId, std::string_view cell) {
  std::vector<BossPhase> phases;
  for (const std::string_view entry : SplitEntries(cell, '|')) {
    const auto thresholdAndGroup = ReadPair(entry, ';');
    const auto threshold = thresholdAndGroup ? ParseInt(thresholdAndGroup->first) : std::nullopt;
    const int groupId = thresholdAndGroup ? thresholdAndGroup->second : 0;
    const auto group = thresholdAndGroup ? CDTMgr::Instance().DT_Skill_Monster.GetSkillByID(groupId) : nullptr;
    if (!threshold || !group) {
      Diagnostic::Error("boss {0} has a damaged phase: {1}", characterId, entry);
      continue;
    }
    BossPhase& phase =
        phases.emplace_back(BossPhase{.thresholdPercent = *threshold, .iCanWalk = group->iCanWalk, .sequences = {}});
    for (const std::string_view text : SplitEntries(group->sSkillgroup, '|')) {
      if (auto sequence = ReadSequence(text)) {
        phase.sequences.push_back(std::move(*sequence));
      } else {
        Diagnostic::Error("skill group {0} has a damaged entry: {1}", groupId, text);
      }
    }
  }
  return phases;
}

// Draws one of the sequences of skills that the boss has at this share of its HP. hp: percent.
BossPhase::Steps BossSkillDraw::DrawSequence(int64_t hp, const std::vector<BossPhase>& phases) {
  const BossPhase* phase = phases.empty() ? nullptr : &phases[0];
  for (const BossPhase& later : phases) {
    if (later.thresholdPercent >= hp) phase = &later;
  }
  if (!phase || phase->sequences.empty()) {
    Diagnostic::Error("a boss has no skills at {0} percent", hp);
    return {};
  }
  const int drawn = RandomMgr::Get().Range(1, 101);
  int64_t sum = 0;
  for (const auto& sequence : phase->sequences) {
    sum += sequence.weight;
    if (drawn <= sum) return sequence.steps;
  }
  return phase->sequences[0].steps;
}

int64_t BossSkillDraw::HpPercent(const ::Entity& boss) {
  return boss.HPValue() * 100 / std::max<int64_t>(boss.HPMaxValue(), 1);
}

// --- the skills of a boss

BehaviorNode BossTree::Build() {
  skills = CreateAIRoot();
  phases = BossPhase::Read(Entity->IDType);
  return nullptr;
}

BehaviorNode BossTree::GetBossSkill(std::string_view id) {
  for (const auto& [skillId, node] : skills) {
    if (skillId == id) return node;
  }
  if (id != endOfSequence.first) LogErrorOnce(id, Format("boss {0} has no skill {1}", Entity->IDType, id).c_str());
  return nullptr;
}

void BossTree::AddStep(AIBehavior_sequence& cycle, std::string_view id, int seconds) {
  cycle.AddChild(Wander(seconds));
  if (auto skill = GetBossSkill(id)) cycle.AddChild(std::move(skill));
}

// --- one tree for all phases

BehaviorNode PhasedBossTree::Build() {
  BossTree::Build();
  if (phases.empty()) return KeepFacingTarget(1);
  const auto root = Make<AIBehavior_selector>();
  for (std::size_t i = 0; i < phases.size(); ++i) {
    const int threshold = phases[i].thresholdPercent;
    const int nextThreshold = i + 1 < phases.size() ? phases[i + 1].thresholdPercent : 0;
    root->AddChild(ConditionalSequence{{[=, this] { return IsHpBetween(nextThreshold, threshold); }},
                                       {PlaySequenceOf(phases[i]), Callback([this] { drawnNumber = notDrawn; })}});
  }
  return root;
}

bool PhasedBossTree::IsHpBetween(int above, int upTo) const {
  const int64_t hp100 = int64_t(Entity->HPValue()) * 100, maxHp = Entity->HPMaxValue();
  return hp100 > above * maxHp && hp100 <= upTo * maxHp;
}

BehaviorNode PhasedBossTree::PlaySequenceOf(const BossPhase& phase) {
  if (phase.sequences.empty()) return KeepFacingTarget(1);
  // Each sequence gets a range of numbers as long as its weight. The factor makes it unlikely to draw 0, which counts
  // as not drawn.
  const auto rangeLength = [](const BossPhase::SkillSequence& sequence) { return int64_t(sequence.weight) * 10000; };
  int64_t sum = 0;
  for (const auto& sequence : phase.sequences) sum += rangeLength(sequence);

  const auto node = Make<AIBehavior_selector>();
  int64_t begin = 0;
  for (const auto& sequence : phase.sequences) {
    const int64_t end = begin + rangeLength(sequence);
    const auto branch = Make<AIBehavior_condiSequence>();
    branch->AddCondi(Condi([=, this] {
      // The first branch draws, and the next ones test the same number. A number beyond the sum is left over from
      // another phase, whose sequence was cut short.
      if (drawnNumber == notDrawn || drawnNumber >= sum) {
        drawnNumber = RandomMgr::Get().Range(0, int(std::min<int64_t>(sum, INT_MAX)));
      }
      return begin <= drawnNumber && drawnNumber < end;
    }));
    for (const auto& step : sequence.steps) {
      if (step == endOfSequence) break;
      const auto& [skillId, pauseSeconds] = step;
      if (auto skill = GetBossSkill(skillId)) branch->AddChild(std::move(skill));
      if (auto pause = PauseAfterSkill(phase, pauseSeconds)) branch->AddChild(std::move(pause));
    }
    node->AddChild(branch);
    begin = end;
  }
  return node;
}

BehaviorNode PhasedBossTree::PauseAfterSkill(const BossPhase& phase, int seconds) {
  switch (phase.iCanWalk) {
    case 0: return KeepFacingTarget(seconds);
    case 1: return Wander(seconds);
    default: return nullptr;
  }
}

// --- a new node for each cycle

BehaviorNode CyclingBossTree::Build() {
  BossTree::Build();
  rootSequence = Make<AIBehavior_sequence>(
      BehaviorNodes{WanderStraightMs(800, 1000), cycle = JudgeBoosSkill(), Callback([this] { ReplaceCycle(); })});
  return ConditionalSequence{{Provoked()}, {rootSequence}};
}

BehaviorNode CyclingBossTree::JudgeBoosSkill() {
  Diagnostic::Trace("当前方法执行次数  JudgeBoosSkill.count +  1 :");
  const auto newCycle = Make<AIBehavior_sequence>();
  const int64_t hp = BossSkillDraw::HpPercent(*Entity);
  for (const auto& [id, seconds] : BossSkillDraw::DrawSequence(hp, phases)) AddStep(*newCycle, id, seconds);
  return newCycle;
}

void CyclingBossTree::AddStep(AIBehavior_sequence& steps, std::string_view id, int seconds) {
  if (GetBossSkill(id)) {
    BossTree::AddStep(steps, id, seconds);
  } else {
    steps.AddChild(PauseMs(500));
  }
}

// In its first run, the root plays the wander, the cycle and this callback. The callback removes the old cycle, adds a
// new one behind itself, and the run ends. In later runs, the root plays the wander, this callback, and then the new
// cycle.
void CyclingBossTree::ReplaceCycle() {
  rootSequence->RemoveChild(cycle);
  cycle = JudgeBoosSkill();
  rootSequence->AddChild(cycle);
}

// --- a node that no boss uses

DrawBossSkills::DrawBossSkills(::Entity& entity, std::string_view cell)
    : ActAndWait(entity, 0.3_fp), phases(BossPhase::Read(entity.IDType, cell)), hp(BossSkillDraw::HpPercent(entity)) {}

void DrawBossSkills::Initialize() {
  ActAndWait::Initialize();
  steps = BossSkillDraw::DrawSequence(hp, phases);
}
