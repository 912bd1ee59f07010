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

void MoveComp::SetSpdAndDirTemporarily(TSVector2 newdir) {
  tempDir = newdir;
  bIsSetTemporarily = true;
}

TSVector MoveComp::AllowedStep(TSVector from, TSVector step) const {
  Player& player = GetPlayer();
  return MoveUtil::GetMoveDelta(
      player, from, step, LayerMask(CLayerMgr::Player, CLayerMgr::MapOutWall, CLayerMgr::Stone, CLayerMgr::Monster),
      player.ableToMoveVertical, player.CanSlipping);
}

void MoveComp::FrameTick() {
  Player& player = GetPlayer();
  WorldMgr& world = *WorldMgr::Get();
  if (world.PauseAction() || !player.AnimComp->AniFSMMachine || !player.AllowMove()) return;
  if (player.IsDead()) return;  // walls don't stop a dead hero, and he might get up inside of one
  const TSVector2 stick = player.Input.inputDir;
  CWeaponComp& weapons = *player.WeaponComp;

  // --- he stands
  if (!bIsSetTemporarily && (stick.Length() <= 0 || player.IsDizzy())) {
    const std::string_view state = player.AnimComp->AniFSMMachine->CurStateName();
    const auto weapon = weapons.GetCurWeaponData();
    const bool releasesSwing = !player.IsContinusAttackState &&
                               (state == "FowardCumulate" || state == "BackCumulate") && !player.IsTriggerFire() &&
                               weapon && weapon->WpType == WeaponType::Sword;
    if (releasesSwing) weapons.AttackSword(weapon.Get());  // if this starts no swing, UpdateAnimOnStand() tries again
    UpdateAnimOnStand();
    return;
  }

  // --- he walks, and at full speed however far the stick is pushed
  const TSVector2 facing = bIsSetTemporarily ? TSVector2() : stick.Normalized();
  const TSVector2 step = bIsSetTemporarily ? tempDir * LogicFrameDeltaFP : facing * player.MoveSpd * LogicFrameDeltaFP;
  const TSVector moved = AllowedStep(transform->Position(), {step.x, 0, step.y});
  if (moved != TSVector::zero) {  // at a wall he keeps his target
    player.SetAttackTarget(world.FindTargetInRange(player, weapons.GetAttackRangeByCurWeapon()));
  }
  if (player.GoLogic) {
    transform->SetPosition(transform->Position() + moved);
    if (moved != TSVector::zero) player.DispatchEvent(EntityEvent::PosBy, 0, {moved, player.Position()});
    TSVector direction = {facing.x, 0, facing.y};
    if (const Entity* const target = player.AttackTarget()) {
      direction = target->Position() - player.Position();
      direction.y = 0;
    }
    transform->SetRotation(Rotation::Facing(direction, transform->GetRotation()));
  }
  InvokePlayerMove();
  if (world.PauseAction()) return;  // he has met a boss: everybody stands still
  UpdateAnimOnRun(moved);
}

// --- animations

// history: the state also comes back after an attack.
void MoveComp::ForceState(std::string_view name, bool history) {
  AniFSMMachine_entity& machine = *GetPlayer().AnimComp->AniFSMMachine;
  machine.ForceState(name);
  if (history) machine.SetHistoryState(name);
}

void MoveComp::ChangeAni(std::string_view name) {
  if (GetPlayer().AnimComp->AniFSMMachine->CurStateName() != name) ForceState(name, true);
}

// step: what obstacles have left of it. 0: he pushes his stick, but a wall stops him.
void MoveComp::UpdateAnimOnRun(TSVector step) {
  const bool moved = step != TSVector::zero;
  Player& player = GetPlayer();
  AnimatorComp& animator = *player.AnimComp;
  const std::string state(animator.AniFSMMachine->CurStateName());
  TurnLegs(state, step);
  if (animator.IsAttacking()) {
    const MoveDirType dir = player.GetMoveDir();
    if (state == "Prepare" || state == "Cumulate") {
      if (dir == MoveDirType::Back) ForceState("Back" + state);
      if (dir == MoveDirType::Foward) ForceState("Foward" + state);
      return;
    }
    if (state != "AttackPrev" || !moved) return;  // if a wall stops him, he goes on as if he stood
    const std::string next = player.GetMoveAttackStateName();
    if (!AniFSMMachine_entity::IsCumulating(next)) ForceState(next);
  } else if (moved) {
    ChangeAni(isEnablePlayRunAni ? "Run" : "Idle");
  } else if (!player.IsContinusAttackState) {
    ChangeAni("Idle");
  }
}

// A hero who shoots or charges while he walks keeps his state when he changes his direction, since a new state would
// begin the shots or the charge anew. Only the view changes to the clip of the other direction. This takes 3 frames, so
// that his legs don't tremble while his stick wavers.
void MoveComp::TurnLegs(std::string_view state, TSVector step) {
  const FP along = step.Normalized().Dot(transform->Forward());  // step, not the stick: he may slide along a wall
  const bool goesSideways = Abs(along) < 0.3_fp;
  const MoveDirType dir = goesSideways ? MoveDirType::None : along < 0 ? MoveDirType::Back : MoveDirType::Foward;
  legsDirFrames = std::exchange(legsDir, dir) == dir ? legsDirFrames + 1 : 1;
  if (legsDirFrames < 3 || dir == MoveDirType::None) return;
  const AniFSMMachine_entity& machine = *GetPlayer().AnimComp->AniFSMMachine;
  constexpr std::string_view ways[][2] = {{"FowardAttackPrev", "BackAttackPrev"}, {"FowardCumulate", "BackCumulate"}};
  for (const auto& [ahead, back] : ways) {
    if (state != ahead && state != back) continue;
    machine.GetState(state)->ShowClipOf(*machine.GetState(dir == MoveDirType::Back ? back : ahead));
  }
}

// He stands: ends the states in which he walks.
void MoveComp::UpdateAnimOnStand() {
  Player& player = GetPlayer();
  const std::string state(player.AnimComp->AniFSMMachine->CurStateName());
  const bool charging = state == "FowardCumulate" || state == "BackCumulate";
  if (player.IsContinusAttackState) {  // his laser goes on
    if (charging) ForceState("Cumulate");
    if (state == "FowardAttackPrev" || state == "BackAttackPrev") ForceState("Idle");
    return;
  }
  if (!player.AnimComp->IsAttacking() && state != "Fell" && state != "Victory" && state != "Defeat" &&
      state != "Dizzy" && state != "Dead") {
    return ChangeAni("Idle");
  }
  if (state == "FowardAttackPrev" || state == "FowardSkill" || state == "BackAttackPrev" || state == "BackSkill") {
    return ForceState("Idle", true);
  }
  if (!charging) return;
  if (player.IsTriggerFire()) return ForceState("Cumulate");
  const auto weapon = player.WeaponComp->GetCurWeaponData();
  if (weapon && weapon->WpType == WeaponType::Sword) player.WeaponComp->AttackSword(weapon.Get());
  if (weapon && weapon->WpType == WeaponType::Gun) ForceState("AttackPrev");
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
