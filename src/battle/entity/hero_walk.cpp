#include "battle/entity/hero_walk.h"

#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/entity/wall_sliding.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "shell/app/layers.h"
#include "shell/events/views.h"
#include "shell/nodes/bridges.h"

Player& MoveComp::GetPlayer() const { return static_cast<Player&>(*mEntity); }  // only heroes have one

void MoveComp::CallAwake() {
  if (const auto bridge = X2LBridge::Instance()) bridge->AttachListener(EventId::M2L_PlayerPosDelta, this);
}

void MoveComp::CallDestroy() {
  ActionPlayerMoveCallBack.Clear();
  if (const auto bridge = X2LBridge::Instance()) bridge->DetachListener(EventId::M2L_PlayerPosDelta, this);
}

// Saves where the hero is, so that RollbackTo() can put him back. The battles of this client never go back.
void MoveComp::TakeSnapShot(int frame) {
  const auto [snapshot, isNew] = snapshots.try_emplace(frame);
  if (!isNew) return;
  snapshot->second = {GetPlayer().Input.inputDir, Make<CustomTSTransform>()};
  snapshot->second.transform->CopyFrom(*transform);
}

void MoveComp::RollbackTo(int frame) {
  const auto snapshot = snapshots.find(frame);
  if (snapshot == snapshots.end()) throw Failure(Format("no step was saved for frame {0}", frame));
  GetPlayer().Input.inputDir = snapshot->second.inputDir;
  transform->CopyFrom(*snapshot->second.transform);
}

void MoveComp::InvokePlayerMove() { ActionPlayerMoveCallBack(GetPlayer()); }

void MoveComp::SetSpdAndDirTemporarily(TSVector2 velocity) {
  quicksandVelocity = velocity;
  isInQuicksand = true;
}

TSVector MoveComp::AllowedStep(TSVector from, TSVector step) const {
  Player& player = GetPlayer();
  const uint32_t obstacles = LayerMask(CLayerMgr::Player, CLayerMgr::MapOutWall, CLayerMgr::Stone, CLayerMgr::Monster);
  return MoveUtil::GetMoveDelta(player, from, step, obstacles, player.ableToMoveVertical, player.CanSlipping);
}

void MoveComp::FrameTick() {
  Player& player = GetPlayer();
  if (WorldMgr::Get()->PauseAction() || !player.AnimComp->AniFSMMachine || !player.AllowMove()) return;
  if (player.IsDead()) return;  // walls don't stop a dead hero, and he might get up inside of one
  const bool usesStick = player.Input.inputDir.Length() > 0 && !player.IsDizzy();
  if (usesStick || isInQuicksand) return Walk();
  ChooseStandingState();
  if (!player.IsDizzy()) player.StartWaitingStroke();
}

void MoveComp::Walk() {
  Player& player = GetPlayer();
  WorldMgr& world = *WorldMgr::Get();

  // --- the step. The hero walks at full speed, however far the stick is pushed
  const TSVector2 stickDir = isInQuicksand ? TSVector2() : player.Input.inputDir.Normalized();
  const TSVector2 step =
      isInQuicksand ? quicksandVelocity * LogicFrameDeltaFP : stickDir * player.MoveSpd * LogicFrameDeltaFP;
  const TSVector moved = AllowedStep(transform->Position(), {step.x, 0, step.y});
  if (moved != TSVector::zero) {  // at a wall, the hero keeps his target
    player.SetAttackTarget(world.FindTargetInRange(player, player.WeaponComp->GetAttackRangeByCurWeapon()));
  }
  if (player.Body()) {
    transform->SetPosition(transform->Position() + moved);
    if (moved != TSVector::zero) player.DispatchEvent(EntityEvent::PosBy, 0, {moved, player.Position()});

    // --- he faces his target, or else the way that he walks
    TSVector facing = {stickDir.x, 0, stickDir.y};
    if (const Entity* const target = player.AttackTarget()) {
      facing = target->Position() - player.Position();
      facing.y = 0;
    }
    transform->SetRotation(Rotation::Facing(facing, transform->GetRotation()));
  }
  InvokePlayerMove();
  if (world.PauseAction()) return;  // he has met a boss: everybody stands still
  ChooseWalkingState(moved);
}

// --- animation states

void MoveComp::ForceState(std::string_view name) { GetPlayer().AnimComp->AniFSMMachine->ForceState(name); }

// "Idle" or "Run". It comes back after an attack.
void MoveComp::SetStance(std::string_view name) {
  AniFSMMachine_entity& machine = *GetPlayer().AnimComp->AniFSMMachine;
  if (machine.CurStateName() == name) return;
  machine.ForceState(name);
  machine.SetHistoryState(name);
}

// step: the step that the hero has made. 0: he pushes his stick, but a wall stops him.
void MoveComp::ChooseWalkingState(TSVector step) {
  const bool moved = step != TSVector::zero;
  Player& player = GetPlayer();
  AnimatorComp& animator = *player.AnimComp;
  const std::string state(animator.AniFSMMachine->CurStateName());
  TurnLegs(state, step);

  // --- he doesn't attack
  if (!animator.IsAttacking()) {
    if (moved) return SetStance(showsRun ? "Run" : "Idle");
    if (!player.IsContinusAttackState) SetStance("Idle");  // with a laser, he keeps his state
    return;
  }

  // --- an attack that he has begun while he stood goes on in the state for his direction
  if (state == "Prepare" || state == "Cumulate") {
    const MoveDirType dir = player.GetMoveDir();
    if (dir == MoveDirType::Back) ForceState("Back" + state);
    if (dir == MoveDirType::Foward) ForceState("Foward" + state);
  } else if (state == "AttackPrev" && moved && player.Input.IsMove()) {
    // At a wall, or while only quicksand moves him, he keeps "AttackPrev", and shoots on as if he stood.
    const std::string next = player.GetMoveAttackStateName();
    if (!AniFSMMachine_entity::IsCumulating(next)) ForceState(next);  // a charged shot goes on in "AttackPrev"
  }
}

// A hero who shoots or charges while he walks keeps his state when he changes his direction, since a new state would
// begin the shots or the charge anew. Only the view changes to the clip of the other direction. The change takes a few
// frames, so that his legs don't tremble while his stick wavers.
void MoveComp::TurnLegs(std::string_view state, TSVector step) {
  constexpr int framesToChange = 3;
  constexpr FP sideways = 0.3_fp;  // up to 17 degrees from straight sideways, the clip stays
  const FP ahead = step.Normalized().Dot(transform->Forward());  // 1: straight ahead, -1: straight back
  const MoveDirType dir = Abs(ahead) < sideways ? MoveDirType::None
                          : ahead < 0           ? MoveDirType::Back
                                                : MoveDirType::Foward;
  legsDirFrames = std::exchange(legsDir, dir) == dir ? legsDirFrames + 1 : 1;
  if (legsDirFrames < framesToChange || dir == MoveDirType::None) return;
  constexpr std::string_view pairs[][2] = {{"FowardAttackPrev", "BackAttackPrev"}, {"FowardCumulate", "BackCumulate"}};
  const AniFSMMachine_entity& machine = *GetPlayer().AnimComp->AniFSMMachine;
  for (const auto& [aheadState, backState] : pairs) {
    if (state != aheadState && state != backState) continue;
    machine.GetState(state)->ShowClipOf(*machine.GetState(dir == MoveDirType::Back ? backState : aheadState));
  }
}

// Ends the states in which the hero walks.
void MoveComp::ChooseStandingState() {
  Player& player = GetPlayer();
  const std::string state(player.AnimComp->AniFSMMachine->CurStateName());
  const bool isGesture = state.starts_with("Skill0");  // for his active skill: "Skill01" to "Skill06"
  const bool endsByItself = isGesture || state == "Hitted" || state == "SkillEnd";
  if (endsByItself) {  // it goes on, and then he stands
    player.AnimComp->AniFSMMachine->SetHistoryState("Idle");
    return;
  }
  const bool wasCharging = state == "FowardCumulate" || state == "BackCumulate";
  const bool wasShooting = state == "FowardAttackPrev" || state == "BackAttackPrev";
  const bool wasStriking = state == "FowardSkill" || state == "BackSkill";
  if (player.IsContinusAttackState) {  // his laser goes on
    if (wasCharging) ForceState("Cumulate");
    if (wasShooting) ForceState("Idle");
    return;
  }
  // A queued shot leaves in this frame, but after this function. Another state would drop it. So he stands a frame
  // later.
  const auto weapon = player.WeaponComp->GetCurWeaponData();
  if (wasShooting && weapon && player.WeaponComp->IsShotDue(*weapon)) return;
  const bool canBeInterrupted = !player.AnimComp->IsAttacking() && state != "Fell" && state != "Victory" &&
                                state != "Defeat" && state != "Dizzy" && state != "Dead";
  if (canBeInterrupted || wasShooting || wasStriking) return SetStance("Idle");
  // The charge goes on. If fire was released in this frame, too, the tick of "Cumulate" sees it, and the hero attacks.
  if (wasCharging) ForceState("Cumulate");
}

// --- the view asks how far the own hero can go

bool MoveComp::HandleEvent(BaseEvent& inEvent) {
  if (inEvent.EventKey() != M2L_PlayerPosDelta::Key) return false;
  const auto* const request = &inEvent.As<M2L_PlayerPosDelta>();
  Player& player = GetPlayer();
  if (request->entityID != player.ID) return false;  // the component of that hero answers
  if (!player.IsDead()) {
    X2MBridge::Send_L2M_PlayerPosDelta(player.ID, AllowedStep(request->pos, request->posDelta), request->bPlayAnim);
  }
  return true;
}
