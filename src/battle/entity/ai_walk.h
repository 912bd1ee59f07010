// Walks the entities that a behaviour tree controls. The tree sends the same records (JoyData) as a stick on the screen
// does: its start, its moves and its end. This class turns them into steps, the clips "Run" and "Idle", and the event
// "Moving".
#pragma once

#include "battle/forward.h"
#include "shell/events/player_input.h"

class CWalkCtrl : public Object {
 public:
  void Init(Entity& entity);

  // --- for behaviour trees
  void AIMoveStart(const JoyData& data, bool playRunAnim = true);  // does nothing if the entity walks already
  // In each frame of the walk. rotate: the entity also turns to data.angle. Does nothing if the entity doesn't walk.
  void AIMoving(const JoyData& data, bool rotate);
  void AIMoveEnd(const JoyData& data);  // does nothing if the entity doesn't walk

  // --- the same, whether the entity walks or not
  void OnMoveStart(const JoyData& data);
  void OnMoving(const JoyData& data, bool rotate);
  void OnMoveEnd(const JoyData& data);

  void SetMoving(bool moving);  // false: pauses the walk, as for an attack. true: continues it. Not after its end
  bool GetMoving() const { return bMoveing; }

  void OnMoveSpeedUpdate();  // to be called when the entity's speed has changed
  void UpdateProgress();     // makes one step. To be called in each logic frame

  // --- nothing here calls these
  const ::JoyData& JoyData() const { return m_JoyData; }
  void OnMoveEnd() { OnMoveEnd(m_JoyData); }
  void SetMovingInternal(bool value) { bMoveing = value; }
  TSVector GetMoveDirection() const { return MoveDirection; }

 private:
  void MoveStart();
  void MoveEnd();

  Entity* m_Entity = nullptr;  // owns this
  bool bMoveing = false;       // the entity walks
  bool bTouchMove = false;     // the stick is held. Also true while SetMoving() pauses the walk
  bool PlayRunAnim = true;     // false: the behaviour tree plays another clip
  ::JoyData m_JoyData;         // the last record
  TSVector MoveDirection;      // its length is the speed in units a second
};
