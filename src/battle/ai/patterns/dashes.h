// Dashes that many monsters share: straight ahead, along a way, and after their target.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "battle/ai/engine/pattern.h"

// Rushes straight ahead until its time is over, the room ends, its target is gone or something solid is in the way.
class AIBehavior_impact : public AIBehavior_move {
 public:
  AIBehavior_impact(::Entity& entity, int speedPercent)  // 100: as fast as it walks
      : AIBehavior_move(entity), speedPercent(speedPercent) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  EntityEventHandles DicEntityEventNHandle() override;
  virtual FP rushDuration() const { return 1.2_fp; }
  virtual bool playRunAnim() const { return true; }
  virtual void SetRushDirection();
  void StartRush();
  virtual void AIMoveStart();
  bool IsCloseToBound();
  virtual bool CheckEnd();
  EAIBehaviorState MoveNormal();
  void UpdateMoveData();

  const int speedPercent;
  TSVector rushDir;
  bool rushStop = false;
  FP startTime, endTime;
  bool isStartMoveFirst = true;

  // --- nothing here calls these
  void BorderFixing();  // puts it back into the room

 private:
  void OnCollision(const std::string& eventString, int nType, const EventArgs& args);
};

// Turns, and rushes with a bullet ahead of it.
class AIBehavior_move110022 : public AIBehavior_impact {
 public:
  using AIBehavior_impact::AIBehavior_impact;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  virtual FP BulletForward() const { return 3.5_fp; }

 private:
  Ref<BulletBaseEntity> m_BaseEntity;  // the bullet
  bool m_SetDir = false;               // it has turned
};

// Dashes to three points in turn, the last of which is where its target stands by then, and strikes at the end. Nothing
// hits it meanwhile, and a bullet in front hurts who is in the way.
class AIBehavior_move15000102_Dash : public AIBehavior_move {
 public:
  AIBehavior_move15000102_Dash(::Entity& entity, FP maxSpd, std::string canyingEff, int dashweaponID, int endweaponID)
      : AIBehavior_move(entity),
        maxSpeed(maxSpd),
        DashWeaponID(dashweaponID),
        EndWeaponID(endweaponID),
        canying_Eff(entity, std::move(canyingEff)) {}
  std::array<TSVector, 3> targetPos;  // set before each run
  BehaviorNode Plan();                // a node that does so, by GetDashPath; it fails without a target

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  virtual FP startDelay() const { return 0; }
  virtual void ReStart();  // off to the next point
  virtual void End();

  FP startTime, maxTime;  // maxTime: s for the whole way

 private:
  void ChangeDirection();
  void ShowTrail();
  void ResetTrailRenderer();

  const FP maxSpeed;
  const int DashWeaponID, EndWeaponID;  // 0: the one in its hand, no strike
  Mark canying_Eff;
  std::size_t targetPosIndex = 0;
  FP arrivalTime;
  bool isMoving = false, isOnTargetPos = false;
};

// Dashes unseen. A flash shows where it has vanished.
class AIBehavior_move120028 : public AIBehavior_move15000102_Dash {
 public:
  AIBehavior_move120028(::Entity& entity, FP maxSpd, int dashweaponID, int endweaponID)
      : AIBehavior_move15000102_Dash(entity, maxSpd, "", dashweaponID, endweaponID),
        moveEff(entity, "Prefab/Monster/Bullet/Monster_120028") {}

 protected:
  void Initialize() override;
  FP startDelay() const override { return 0.25_fp; }
  void ReStart() override;

 private:
  void Vanish();
  Mark moveEff;
};

// The places of such a dash: past its target, across between both, and to where that stands, all at some distance from
// the room's walls. None without a target.
std::optional<std::array<TSVector, 3>> GetDashPath(Entity& entity);

// Runs at its target for a time, stands while it is beside it, and strikes in the end, or as soon as isAborted is set.
class AIBehavior_move_ImpactFollowed : public AIBehavior_move {
 public:
  AIBehavior_move_ImpactFollowed(::Entity& entity, FP dashspd, FP dashduration)  // times its walk; s
      : AIBehavior_move(entity), dashSpd(dashspd), dashDuration(dashduration) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  virtual FP StopDistance() const { return 1.1_fp; }
  virtual void Attack() {}
  virtual void Moving();

  const FP dashSpd, dashDuration;
  Weak<::Entity> attackTarget;
  FP startTime;
  bool isAborted = false;
};
