// What shows everybody on the floor where a blow is about to come.
#pragma once

#include "battle/ai/patterns/timed_move.h"

// Opens or closes markers on the floor and gives everybody a moment to see them.
class AIBehavior_EarlyWarning : public TimedMove {
 public:
  AIBehavior_EarlyWarning(::Entity& entity, std::vector<Ref<EffectEntity>> Warning, bool IsTrue, FP timeMax = 0.3_fp)
      : TimedMove(entity, timeMax), AWarning(std::move(Warning)), isTrue(IsTrue) {}

 protected:
  void Initialize() override;

  const std::vector<Ref<EffectEntity>> AWarning;

 private:
  const bool isTrue;
};
class AIBehaviorTree_warning : public AIBehavior_EarlyWarning {  // of a single marker
 public:
  AIBehaviorTree_warning(::Entity& entity, Ref<EffectEntity> Warning, bool IsTrue, float timeMax)
      : AIBehavior_EarlyWarning(entity, {std::move(Warning)}, IsTrue, FP::FromFloat(timeMax)) {}
};

// Puts three markers where it would strike: at its target, or as far towards it as it reaches, and to both sides.
class AIBehavior_move130005 : public AIBehavior_EarlyWarning {
 public:
  AIBehavior_move130005(::Entity& entity, std::vector<Ref<EffectEntity>> effs)
      : AIBehavior_EarlyWarning(entity, std::move(effs), true) {}

 protected:
  void Initialize() override;
};
class AIBehavior_move110002 : public AIBehavior_move130005 {  // only the first of them
 public:
  AIBehavior_move110002(::Entity& entity, Ref<EffectEntity> Warning)
      : AIBehavior_move130005(entity, {std::move(Warning)}) {}
};

inline constexpr bool LineGrows = true;  // to its length, while it is shown

// A line on the floor ahead of it, where it is about to strike. Who is cut short leaves it there until the next one.
class AIBehavior_move110010Warning : public AIBehavior_told {
 public:
  AIBehavior_move110010Warning(::Entity& entity, FP dura, TSVector2 warnize, FP offsetz, bool grows = false)
      : AIBehavior_told(entity),
        duration(dura),
        offsetZ(offsetz),
        warningSize(warnize),
        grows(grows),
        warningEff(entity, "Prefab/Monster/Pev/Line_Pev") {}

 protected:
  Routine Run() override;
  Wait Warned();  // shows the line, which has to be hidden afterwards

  const FP duration, offsetZ;  // s, units
  const TSVector2 warningSize;
  const bool grows;
  Mark warningEff;
};
