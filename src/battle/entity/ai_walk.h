// Walks whoever thinks for himself the way a stick walks the hero: the behaviour trees hold the stick.
#pragma once

#include "battle/forward.h"
#include "shell/events/player_input.h"

class CWalkCtrl : public Object {
 public:
  void Init(Entity& entity);

  void AIMoveStart(const JoyData& data, bool playRunAnim = true);
  void AIMoving(const JoyData& data, bool rotate);
  void AIMoveEnd(const JoyData& data);
  void OnMoveStart(const JoyData& data);
  void OnMoving(const JoyData& data, bool rotate);
  void OnMoveEnd(const JoyData& data);
  void OnMoveEnd() { OnMoveEnd(m_JoyData); }
  void SetMoving(bool moving);  // while the stick is held
  bool GetMoving() const { return bMoveing; }
  const ::JoyData& JoyData() const { return m_JoyData; }

  void OnMoveSpeedUpdate();
  void UpdateProgress();  // once a logic frame

  // --- nothing here calls these
  void SetMovingInternal(bool value) { bMoveing = value; }
  TSVector GetMoveDirection() const { return MoveDirection; }  // units a second

 private:
  void MoveStart();
  void MoveEnd();

  Entity* m_Entity = nullptr;  // owns this
  bool bMoveing = false, bTouchMove = false, PlayRunAnim = true;
  ::JoyData m_JoyData;
  TSVector MoveDirection;
};
