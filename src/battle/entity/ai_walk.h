// Walks the entities that a behaviour tree controls. The tree acts like a player with a stick: it sends records
// (JoyData) at the start of a walk, in each frame of it, and at its end. Their name is "MoveJoy". This class turns them
// into steps, the states "Run" and "Idle", and the event "Moving".
#pragma once

#include "battle/forward.h"
#include "shell/events/player_input.h"

class CWalkCtrl : public Object {
 public:
  void Init(Entity& entity);

  // --- for behaviour trees
  // Does nothing if the entity walks already. playRunAnim false: the tree plays another clip.
  void AIMoveStart(const JoyData& data, bool playRunAnim = true);
  // In each frame of the walk. rotate: the entity also turns to data.angle. Does nothing if the entity doesn't walk.
  void AIMoving(const JoyData& data, bool rotate);
  void AIMoveEnd(const JoyData& data);  // does nothing if the entity doesn't walk

  // --- the same, whether the entity walks or not
  void OnMoveStart(const JoyData& data);
  void OnMoving(const JoyData& data, bool rotate);
  void OnMoveEnd(const JoyData& data);

  void SetMoving(bool moving);  // false: pauses the walk, as for an attack. true: continues a paused walk
  bool GetMoving() const { return phase == Phase::Walks; }

  void OnMoveSpeedUpdate();  // to be called when the entity's speed has changed
  void UpdateProgress();     // makes one step. To be called in each logic frame

  // --- nothing here calls these
  const ::JoyData& JoyData() const { return m_JoyData; }
  void OnMoveEnd() { OnMoveEnd(m_JoyData); }
  TSVector GetMoveDirection() const { return velocity; }

 private:
  void BeginWalk();

  Entity* m_Entity = nullptr;  // owns this
  enum class Phase { Stands, Walks, Paused } phase = Phase::Stands;
  bool playsRun = true;  // false: the behaviour tree plays another clip
  ::JoyData m_JoyData;   // the last record
  TSVector velocity;     // m a second
};
