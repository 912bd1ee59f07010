#include "battle/entity/ai_walk.h"

#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/entity/entity.h"
#include "battle/entity/facing.h"
#include "battle/world/frame_time.h"
#include "battle/world/world_mgr.h"

void CWalkCtrl::Init(Entity& entity) { m_Entity = &entity; }

void CWalkCtrl::AIMoveStart(const ::JoyData& data, bool playRunAnim) {
  if (bMoveing) return;
  PlayRunAnim = playRunAnim;
  OnMoveStart(data);
}
void CWalkCtrl::AIMoving(const ::JoyData& data, bool rotate) {
  if (bMoveing) OnMoving(data, rotate);
}
void CWalkCtrl::AIMoveEnd(const ::JoyData& data) {
  if (bMoveing) OnMoveEnd(data);
}

void CWalkCtrl::OnMoveStart(const ::JoyData& data) {
  if (m_Entity->IsDead() || data.name != "MoveJoy") return;
  MoveDirection = {};  // forgets the last walk. The next record sets it
  MoveStart();
  m_Entity->MoveStart();
}

void CWalkCtrl::OnMoving(const ::JoyData& data, bool rotate) {
  if (m_Entity->IsDead() || data.name != "MoveJoy") return;
  if (!bMoveing) OnMoveStart(data);
  if (!bMoveing) return;
  m_JoyData = data;
  if (rotate) m_Entity->AttackCtrl->RotateHero(data.angle);
  OnMoveSpeedUpdate();
}

void CWalkCtrl::OnMoveEnd(const ::JoyData& data) {
  if (m_Entity->IsDead() || data.name != "MoveJoy") return;
  bTouchMove = false;
  m_Entity->DispatchEvent(EntityEvent::Move, 0, {false});
  MoveEnd();
  if (m_Entity->AnimComp->AniFSMMachine) m_Entity->AnimComp->AniFSMMachine->SetHistoryState("Idle");
}

void CWalkCtrl::MoveStart() {
  bMoveing = bTouchMove = true;
  m_Entity->DispatchEvent(EntityEvent::Move, 0, {true});
  if (!PlayRunAnim) return;
  m_Entity->AnimComp->Play("Run");
  if (m_Entity->AnimComp->AniFSMMachine) m_Entity->AnimComp->AniFSMMachine->SetHistoryState("Run");
}

void CWalkCtrl::MoveEnd() {
  if (!std::exchange(bMoveing, false)) return;
  m_Entity->AnimComp->Play("Idle");
}

void CWalkCtrl::SetMoving(bool moving) {
  if (!bTouchMove || moving == bMoveing) return;
  moving ? MoveStart() : MoveEnd();
}

void CWalkCtrl::OnMoveSpeedUpdate() {
  const FP speed = m_Entity->DataEntity->GetSpeed();
  if (!bTouchMove) {
    MoveDirection = {};
  } else if (m_JoyData._moveDirection == TSVector::zero) {  // without a direction, the entity walks where it faces
    const FP angle = m_Entity->AttackCtrl->GetCurrentAngle();
    MoveDirection = TSVector{Sin(angle), 0, Cos(angle)} * speed * m_JoyData.MoveDirection().Length();
  } else {
    MoveDirection = m_JoyData._moveDirection * speed;
  }
}

void CWalkCtrl::UpdateProgress() {
  if (m_Entity->IsDead() || !bMoveing || MoveDirection == TSVector::zero) return;
  if (WorldMgr::Get()->PauseAction()) return;
  m_Entity->SelfMoveBy(MoveDirection * LogicFrameDeltaFP);
}
