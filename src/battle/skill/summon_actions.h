// The action of an active skill that calls helpers. They leave when the action ends.
#pragma once

#include "battle/level/vector2_int.h"
#include "battle/skill/skill_action.h"

class AssistCalledEntity;
class CMapMgr;
class CRoomInstance;

// In a fight, each helper appears next to a monster of the room, the first one next to the nearest monster. If there
// are more helpers than monsters, the others appear around the hero. So do all of them if he is in a passage or in the
// town.
class SummonedAssistAction : public SkillAction {
 public:
  explicit SummonedAssistAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller) override;
  void OnStop(Entity& caller) override;

 private:
  // --- in a room
  void SummonToMonsters(Entity& caller, CRoomInstance& room);
  void SummonAroundHero(Entity& caller, CRoomInstance& room);  // one helper, in a random cell
  void SummonToCell(Entity& caller, CRoomInstance& room, Vector2Int cell);

  // --- elsewhere
  TSVector GetOffset(Entity& caller, int helper, FP distance) const;  // of a helper from the hero. helper: from 0 on
  void SummonInPassage(Entity& caller, TSVector offset);

  void AddHelper(Ref<AssistCalledEntity> helper);  // with the effect of its arrival

  int helperID = 0, helperCount = 0;
  int radius = 0;                      // around the hero: in cells if he is in a room, in metres if he is in the town
  std::vector<Vector2Int> takenCells;  // in which a helper has appeared
  std::vector<Ref<EffectEntity>> arrivalEffects;
  std::vector<Ref<AssistCalledEntity>> helpers;
};
