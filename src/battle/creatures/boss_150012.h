// Two skills of boss 150012. The boss has no behaviour tree, so it only stands there, and nothing but tests uses
// these.
#pragma once

#include <vector>

#include "battle/ai/engine/pattern.h"

struct MarkedStrikes {
  int count;
  FP range;          // of the places, along x and z
  FP secondsApart;   // between two marks
  FP secondsMarked;  // from a mark to its strike
};
// Marks random places around the boss, one after the other, and strikes each a moment later with the weapon in its
// hand.
class StrikeRandomPlaces : public MonsterPattern {
 public:
  StrikeRandomPlaces(::Entity& entity, MarkedStrikes strikes)
      : MonsterPattern(entity),
        strikes(strikes),
        places(std::size_t(strikes.count), MarkedPlace{ReusableEffect(entity, strikeMarkEffect), {}, {}}) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  struct MarkedPlace {  // old name: AtkData15001201
    ReusableEffect mark;
    TSVector position;
    FP markTime;  // the world time at which the mark appeared
  };
  TSVector DrawPosition() const;

  const MarkedStrikes strikes;
  std::vector<MarkedPlace> places;
  std::size_t markedCount = 0, struckCount = 0;  // places of this run so far
};
using AIBehavior_move15001201 = StrikeRandomPlaces;  // old name

struct FollowingStrikes {
  int count;
  FP secondsApart;  // also before the first strike
};
// Strikes several times, each time at the place where its target stood at the strike before.
class StrikeWhereTargetWas : public MonsterRoutine {
 public:
  StrikeWhereTargetWas(::Entity& entity, FollowingStrikes strikes) : MonsterRoutine(entity), strikes(strikes) {}

 protected:
  bool CanContinue() override;
  Routine Run() override;

 private:
  const FollowingStrikes strikes;
  Weak<::Entity> target;  // chosen at the start
};
using AIBehavior_move15001205 = StrikeWhereTargetWas;  // old name
