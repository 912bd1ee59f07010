// Dashes that several monsters use: straight ahead, along three points, and after their target.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "battle/ai/engine/pattern.h"

// Rushes straight ahead until its time is over, the room ends, its target is gone, or it runs into a wall or a rock.
class AIBehavior_impact : public AIBehavior_move {
 public:
  AIBehavior_impact(::Entity& entity, int speedPercent)  // 100: as fast as it walks
      : AIBehavior_move(entity), speedPercent(speedPercent) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  EntityEventHandles DicEntityEventNHandle() override;
  virtual FP rushDuration() const { return 1.2_fp; }  // s
  virtual bool playRunAnim() const { return true; }   // false: the subclass shows another clip
  virtual void SetRushDirection();                    // sets rushDir: the way it faces
  void StartRush();                                   // sets the speed, and starts the walk if isStartMoveFirst
  virtual void AIMoveStart();                         // starts the walk
  bool IsCloseToBound();                              // the place 2 units ahead is outside of the room
  virtual bool CheckEnd();                            // the dash is over, apart from rushStop
  EAIBehaviorState MoveNormal();                      // rushes on for a frame
  void UpdateMoveData();                              // turns the walk to rushDir

  const int speedPercent;
  TSVector rushDir;
  bool rushStop = false;         // it has run into a wall or a rock
  FP startTime, endTime;         // s, of the world
  bool isStartMoveFirst = true;  // StartRush() starts the walk, too. False: the subclass calls AIMoveStart() later

  // --- nothing here calls these
  void BorderFixing();  // puts a monster that has left the room back to its edge

 private:
  void OnCollision(const std::string& eventString, int nType, const EventArgs& args);
};

// Turns to its target, and then rushes with a bullet in front of it that hurts heroes in the way.
class AIBehavior_move110022 : public AIBehavior_impact {
 public:
  using AIBehavior_impact::AIBehavior_impact;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  virtual FP BulletForward() const { return 3.5_fp; }  // units from the monster to the bullet

 private:
  Ref<BulletBaseEntity> m_BaseEntity;  // the bullet
  bool m_SetDir = false;               // it has turned, and the bullet is there
};

struct ThreePointDash {
  FP speed;                // times the monster's own
  int carriedWeapon;       // its bullet goes with the monster, and hurts heroes in the way. 0: the weapon in its hand
  int strikeWeapon;        // strikes at the end. 0: no strike
  std::string trail = {};  // path of an effect. Empty: no trail
};
// Dashes to three points one after the other, and strikes at the end. The last point is where its target stands by
// then. Meanwhile the monster is hard to hit (see MakeHardToHit). The bullet that it carries hurts heroes in the way.
class AIBehavior_move15000102_Dash : public AIBehavior_move {
 public:
  AIBehavior_move15000102_Dash(::Entity& entity, const ThreePointDash& dash)
      : AIBehavior_move(entity), dash(dash), canying_Eff(entity, dash.trail) {}
  std::array<TSVector, 3> targetPos;  // set before each run
  BehaviorNode PlanPath();            // a node that sets them by GetDashPath(). Fails without a target

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  virtual FP startDelay() const { return 0; }  // s
  virtual void ReStart();                      // sets out for the next point
  virtual void End();                          // stops and strikes

  FP startTime;
  FP maxTime;  // s for the whole way. After them the dash ends wherever it is

 private:
  void ChangeDirection();
  void ShowTrail();
  void ResetTrailRenderer();

  const ThreePointDash dash;
  ReusableEffect canying_Eff;      // the trail
  std::size_t targetPosIndex = 0;  // the point that it is heading for
  FP arrivalTime;                  // at the point where it rests
  bool isMoving = false;           // the start's delay is over
  bool isOnTargetPos = false;      // it rests at a point for a moment
};

// The same dash, but the monster is invisible. A flash shows where it has vanished at each point.
class AIBehavior_move120028 : public AIBehavior_move15000102_Dash {
 public:
  AIBehavior_move120028(::Entity& entity, const ThreePointDash& dash)
      : AIBehavior_move15000102_Dash(entity, dash), moveEff(entity, "Prefab/Monster/Bullet/Monster_120028") {}

 protected:
  void Initialize() override;
  FP startDelay() const override { return 0.25_fp; }
  void ReStart() override;

 private:
  void Vanish();
  ReusableEffect moveEff;
};

// Plans the three points of such a dash. The first leg leads past the target, 30 to 89 degrees beside it. The second
// one crosses the line between the monster and its target, and the third one ends at the target. All points are 3 cells
// from the room's walls at least. Null: there is no target or no room.
std::optional<std::array<TSVector, 3>> GetDashPath(Entity& entity);

// Runs after its target for a time, stands still while it is beside it, and then strikes. The target is chosen at the
// start.
class AIBehavior_move_ImpactFollowed : public AIBehavior_move {
 public:
  AIBehavior_move_ImpactFollowed(::Entity& entity, FP dashspd, FP dashduration)  // times its walk; s
      : AIBehavior_move(entity), dashSpd(dashspd), dashDuration(dashduration) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  virtual FP StopDistance() const { return 1.1_fp; }  // from the target. Nearer than that it stands still
  virtual void Attack() {}                            // the strike
  virtual void Moving();                              // runs for a frame

  const FP dashSpd, dashDuration;
  Weak<::Entity> attackTarget;
  FP startTime;
  bool isAborted = false;  // set by subclasses: it strikes in this frame, before its time is over
};
