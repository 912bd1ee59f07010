// The action of an active skill that calls helpers. They leave when the action ends.
#pragma once

#include "battle/level/vector2_int.h"
#include "battle/skill/skill_action.h"

class AssistCalledEntity;
class CMapMgr;
class CRoomInstance;

// Each helper appears next to a monster of the room, the first one next to the nearest monster. If there are more
// helpers than monsters, the others appear around the hero. So do all of them if he isn't in the current room.
class SummonedAssistAction : public SkillAction {
 public:
  explicit SummonedAssistAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  void OnStop(Entity& caller, Skill* skill, FP time) override;

 private:
  TSVector GetOffset(Entity& caller, int curIdx, FP range) const;
  void SummonToMonsters(Entity& caller, CRoomInstance& room);
  void CallAssistByDir(Entity& caller, TSVector dir);  // for a hero outside of the room, for example in a passage
  void SummonAssistRound(Entity& caller, CRoomInstance& room);  // in a random cell around the hero
  void SummonAssist(Entity& caller, CRoomInstance& room, Vector2Int cell);
  void AddAssist(Ref<AssistCalledEntity> assist);

  int AssistID = 0, SummonCnt = 0;
  int SummonRadius = 0;                     // around the hero: in units, or in cells if he is in a room
  std::vector<Vector2Int> SummonedPosList;  // cells in which a helper has appeared
  std::vector<Ref<EffectEntity>> mAppearEffList;
  std::vector<Ref<AssistCalledEntity>> mAssistEntList;
};
