// Patterns that mark on the floor where a strike will come. Monsters only use MarkStripAhead.
#pragma once

#include "battle/ai/patterns/timed_move.h"

// Opens or closes markers on the floor, and waits so that the players see them.
class OpenOrCloseMarkers : public ActAndWait {
 public:
  OpenOrCloseMarkers(::Entity& entity, std::vector<Ref<EffectEntity>> markers, bool open, FP seconds = 0.3_fp)
      : ActAndWait(entity, seconds), AWarning(std::move(markers)), isTrue(open) {}

 protected:
  void Initialize() override;

  const std::vector<Ref<EffectEntity>> AWarning;  // the markers

 private:
  const bool isTrue;  // opens the markers. False: closes them
};
using AIBehavior_EarlyWarning = OpenOrCloseMarkers;    // its name in the game
class OpenOrCloseMarker : public OpenOrCloseMarkers {  // the same for one marker. This is no tree
 public:
  OpenOrCloseMarker(::Entity& entity, Ref<EffectEntity> marker, bool open, float seconds)
      : OpenOrCloseMarkers(entity, {std::move(marker)}, open, FP::FromFloat(seconds)) {}
};
using AIBehaviorTree_warning = OpenOrCloseMarker;  // its name in the game

// Puts three markers where the monster could strike. The first marker is at its target, or as far on the way there as
// the attack reaches. The others are at the target's distance, 20 degrees to the left and to the right.
class MarkThreePlaces : public OpenOrCloseMarkers {
 public:
  MarkThreePlaces(::Entity& entity, std::vector<Ref<EffectEntity>> markers)
      : OpenOrCloseMarkers(entity, std::move(markers), true) {}

 protected:
  void Initialize() override;
};
using AIBehavior_move130005 = MarkThreePlaces;  // its name in the game
class MarkOnePlace : public MarkThreePlaces {   // only the first of these markers
 public:
  MarkOnePlace(::Entity& entity, Ref<EffectEntity> marker) : MarkThreePlaces(entity, {std::move(marker)}) {}
};
using AIBehavior_move110002 = MarkOnePlace;  // its name in the game

struct StripMark {
  FP seconds;
  FP length, width;
  FP ahead;            // units from the monster to where the strip begins
  bool grows = false;  // the strip only reaches its length at the end
};
// Marks a strip on the floor in front of the monster, where it is about to strike. If the run is cut short, the mark
// stays until the next warning.
class MarkStripAhead : public MonsterRoutine {
 public:
  MarkStripAhead(::Entity& entity, StripMark mark)
      : MonsterRoutine(entity), mark(mark), warningEff(entity, "Prefab/Monster/Pev/Line_Pev") {}

 protected:
  Routine Run() override;
  Wait ShowWarning();  // shows the mark, and waits for its time. Then the caller has to hide warningEff

  const StripMark mark;
  ReusableEffect warningEff;
};
using AIBehavior_move110010Warning = MarkStripAhead;  // its name in the game
