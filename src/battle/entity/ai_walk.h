// Walks the entities that a behaviour tree controls. The tree's moves send the same records as a stick on the screen
// (JoyData), and this class turns them into steps, the clips "Run" and "Idle", and the event "Moving".
#pragma once

#include "battle/forward.h"
#include "shell/events/player_input.h"

class CWalkCtrl : public Object {
 public:
  void Init(Entity& entity);

  // --- for behaviour trees. The first does nothing while the entity walks, the others do nothing while it stands
  void AIMoveStart(const JoyData& data, bool playRunAnim = true);
  void AIMoving(const JoyData& data, bool rotate);  // each frame. rotate: the entity also turns to data.angle
  void AIMoveEnd(const JoyData& data);

  // --- the same without these conditions
  void OnMoveStart(const JoyData& data);
  void OnMoving(const JoyData& data, bool rotate);
  void OnMoveEnd(const JoyData& data);

  void SetMoving(bool moving);  // pauses or continues a walk whose end hasn't come, as for an attack
  bool GetMoving() const { return bMoveing; }
  const ::JoyData& JoyData() const { return m_JoyData; }

  void OnMoveSpeedUpdate();  // the entity's speed or the stick has changed
  void UpdateProgress();     // one step, each logic frame

  // --- nothing here calls these
  void OnMoveEnd() { OnMoveEnd(m_JoyData); }
  void SetMovingInternal(bool value) { bMoveing = value; }
  TSVector GetMoveDirection() const { return MoveDirection; }

 private:
  void MoveStart();
  void MoveEnd();

  Entity* m_Entity = nullptr;  // owns this
  bool bMoveing = false;       // the entity walks
  bool bTouchMove = false;     // the stick is held: true also while SetMoving() pauses the walk
  bool PlayRunAnim = true;     // false: the moves play a clip of their own
  ::JoyData m_JoyData;         // the last record
  TSVector MoveDirection;      // units a second
};
