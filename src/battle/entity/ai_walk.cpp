// Walks the entities that a behaviour tree controls. The tree acts like a player with a stick: its records (JoyData)
// have the name "MoveJoy".
#include "battle/entity/ai_walk.h"

#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/entity/entity.h"
#include "battle/entity/facing.h"
#include "battle/world/frame_time.h"
#include "battle/world/world_mgr.h"

void CWalkCtrl::Init(Entity& entity) { m_Entity = &entity; }

void CWalkCtrl::AIMoveStart(const ::JoyData& data, bool playRunAnim) {
  // A walk under way keeps its playsRun and velocity. The value set here also holds for a later
  // walk that OnMoveStart() or OnMoving() begins without this call.
  if (GetMoving()) return;
  playsRun = playRunAnim;
  OnMoveStart(data);
}
void CWalkCtrl::AIMoving(const ::JoyData& data, bool rotate) {
  if (GetMoving()) OnMoving(data, rotate);
}
void CWalkCtrl::AIMoveEnd(const ::JoyData& data) {
  if (GetMoving()) OnMoveEnd(data);
}

void CWalkCtrl::OnMoveStart(const ::JoyData& data) {
  if (m_Entity->IsDead() || data.name != "MoveJoy") return;
  velocity = {};  // the next record sets it
  BeginWalk();
  m_Entity->MoveStart();
}

void CWalkCtrl::OnMoving(const ::JoyData& data, bool rotate) {
  if (m_Entity->IsDead() || data.name != "MoveJoy") return;
  if (!GetMoving()) OnMoveStart(data);
  if (!GetMoving()) return;  // an event of the start has ended the walk
  m_JoyData = data;
  if (rotate) m_Entity->AttackCtrl->RotateHero(data.angle);
  OnMoveSpeedUpdate();
}

void CWalkCtrl::OnMoveEnd(const ::JoyData& data) {
  if (m_Entity->IsDead() || data.name != "MoveJoy") return;
  // A paused walk has had its "Idle" from SetMoving(false), so it isn't played again over a clip
  // that has begun since. The event and the history state follow in both cases.
  const bool walked = std::exchange(phase, Phase::Stands) == Phase::Walks;
  m_Entity->DispatchEvent(EntityEvent::Move, 0, {false});
  if (walked) m_Entity->AnimComp->Play("Idle");
  if (m_Entity->AnimComp->AniFSMMachine) m_Entity->AnimComp->AniFSMMachine->SetHistoryState("Idle");
}

void CWalkCtrl::BeginWalk() {
  phase = Phase::Walks;
  m_Entity->DispatchEvent(EntityEvent::Move, 0, {true});
  if (!playsRun) return;
  m_Entity->AnimComp->Play("Run");
  if (m_Entity->AnimComp->AniFSMMachine) m_Entity->AnimComp->AniFSMMachine->SetHistoryState("Run");
}

// A pause sends no event and leaves velocity and the history state alone, so after an attack the
// animation can return to "Run". Going on sends the Move event again. For an entity that stands,
// both values do nothing.
void CWalkCtrl::SetMoving(bool moving) {
  if (moving && phase == Phase::Paused) BeginWalk();
  if (!moving && phase == Phase::Walks) {
    phase = Phase::Paused;
    m_Entity->AnimComp->Play("Idle");
  }
}

void CWalkCtrl::OnMoveSpeedUpdate() {
  const FP speed = m_Entity->DataEntity->GetSpeed();
  if (phase == Phase::Stands) {
    velocity = {};
  } else if (m_JoyData._moveDirection == TSVector::zero) {  // without a direction, the entity walks where it faces
    const FP angle = m_Entity->AttackCtrl->GetCurrentAngle();
    // At angle 0, Sin gives 0 and Cos 1, so the entity walks along z. The record supplies only a
    // length here: speed 4 and length 0.5 make 2 m a second.
    velocity = TSVector{Sin(angle), 0, Cos(angle)} * speed * m_JoyData.MoveDirection().Length();
  } else {
    velocity = m_JoyData._moveDirection * speed;
  }
}

void CWalkCtrl::UpdateProgress() {
  if (m_Entity->IsDead() || !GetMoving() || velocity == TSVector::zero) return;
  if (WorldMgr::Get()->PauseAction()) return;
  // velocity counts per second: 3 m a second makes a step of 0.15 m if a logic frame lasts 0.05 s.
  m_Entity->SelfMoveBy(velocity * LogicFrameDeltaFP);
}
