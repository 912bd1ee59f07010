// Dashes that several monsters use: straight ahead, along three points, and after their target.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "battle/ai/engine/pattern.h"

// Rushes straight ahead until its time is over, the edge of the room is near, its target is gone, or it runs into a
// wall or a rock.
class RushAhead : public MonsterPattern {
 public:
  RushAhead(::Entity& entity, int speedPercent)  // 100: as fast as it walks
      : MonsterPattern(entity), speedPercent(speedPercent) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  EntityEventHandles DicEntityEventNHandle() override;
  virtual FP rushDuration() const { return 1.2_fp; }  // s
  virtual bool playRunAnim() const { return true; }   // false: the subclass plays another clip
  virtual void SetRushDirection();                    // sets rushDir to the way that the monster faces
  void StartRush();                                   // sets the speed, and starts the walk if isStartMoveFirst
  virtual void AIMoveStart();                         // starts the walk
  bool IsCloseToBound();                              // the place 2 units ahead is outside of the room
  virtual bool CheckEnd();                            // the dash is over. rushStop is tested apart from this
  EAIBehaviorState MoveNormal();                      // rushes on for a frame
  void UpdateMoveData();                              // turns the walk to rushDir

  const int speedPercent;
  TSVector rushDir;
  bool rushStop = false;         // it has run into a wall or a rock
  FP startTime, endTime;         // s, of the world
  bool isStartMoveFirst = true;  // StartRush() calls AIMoveStart(). False: the subclass calls it later

  // --- nothing here calls these
  void BorderFixing();  // puts a monster that has left the room back to the edge of the room

 private:
  void OnCollision(const std::string& eventString, int nType, const EventArgs& args);
};
using AIBehavior_impact = RushAhead;  // its name in the game

// Turns to its target, and then rushes with a bullet in front of the monster, which hurts heroes in the way.
class RushWithBulletAhead : public RushAhead {
 public:
  using RushAhead::RushAhead;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  virtual FP BulletForward() const { return 3.5_fp; }  // units from the monster to the bullet

 private:
  Ref<BulletBaseEntity> m_BaseEntity;  // the bullet
  bool m_SetDir = false;               // the monster has turned, and the bullet is there
};
using AIBehavior_move110022 = RushWithBulletAhead;  // its name in the game

struct ThreePointDash {
  FP speed;                // times the monster's own
  int carriedWeapon;       // its bullet goes with the monster, and hurts heroes in the way. 0: the weapon in its hand
  int strikeWeapon;        // strikes at the end. 0: no strike
  std::string trail = {};  // path of an effect. Empty: no trail
};
// Dashes to three points one after the other, and strikes at the end. The last point is where its target stands by
// then. During the dash, the monster is hard to hit (see MakeHardToHit).
class DashAlongThreePoints : public MonsterPattern {
 public:
  DashAlongThreePoints(::Entity& entity, const ThreePointDash& dash)
      : MonsterPattern(entity), dash(dash), canying_Eff(entity, dash.trail) {}
  std::array<TSVector, 3> targetPos;  // the three points. They have to be set before each run
  BehaviorNode PlanPath();            // makes a node that sets targetPos by GetDashPath(). Fails without a target

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  virtual FP startDelay() const { return 0; }  // s
  virtual void ReStart();                      // goes on to the next point
  virtual void End();                          // stops and strikes

  FP startTime;  // s, of the world
  FP maxTime;    // s. After this time the dash ends, wherever the monster is

 private:
  void ChangeDirection();  // turns to the next point
  void ShowTrail();
  void ResetTrailRenderer();

  const ThreePointDash dash;
  ReusableEffect canying_Eff;      // the trail
  std::size_t targetPosIndex = 0;  // the point to which the monster is on its way
  FP arrivalTime;                  // s, of the world: at the last point
  bool isMoving = false;           // startDelay() is over
  bool isOnTargetPos = false;      // the monster rests at a point for a moment
};
using AIBehavior_move15000102_Dash = DashAlongThreePoints;  // its name in the game

// The same dash, but the monster is invisible. At the start and at each stop, a flash shows where the monster is.
class DashInvisibly : public DashAlongThreePoints {
 public:
  DashInvisibly(::Entity& entity, const ThreePointDash& dash)
      : DashAlongThreePoints(entity, dash), moveEff(entity, "Prefab/Monster/Bullet/Monster_120028") {}

 protected:
  void Initialize() override;
  FP startDelay() const override { return 0.25_fp; }
  void ReStart() override;

 private:
  void Vanish();
  ReusableEffect moveEff;
};
using AIBehavior_move120028 = DashInvisibly;  // its name in the game

// Plans the three points of these dashes. The first part of the way leads past the target, 30 to 89 degrees beside it.
// The second part crosses the line between the monster and its target, and the third part ends at the target. Each
// point is at least 3 cells away from the walls. Null: there is no target or no room.
std::optional<std::array<TSVector, 3>> GetDashPath(Entity& entity);

// Runs after its target for a time, and then strikes. While the monster is beside its target, it stands still. The
// target is chosen at the start.
class RunAfterTargetAndStrike : public MonsterPattern {
 public:
  RunAfterTargetAndStrike(::Entity& entity, FP speedFactor, FP seconds)
      : MonsterPattern(entity), dashSpd(speedFactor), dashDuration(seconds) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  virtual FP StopDistance() const { return 1.1_fp; }  // units. A target that is nearer is beside the monster
  virtual void Attack() {}                            // the strike
  virtual void Moving();                              // runs for a frame

  const FP dashSpd;       // times the monster's own speed
  const FP dashDuration;  // s
  Weak<::Entity> attackTarget;
  FP startTime;            // s, of the world
  bool isAborted = false;  // subclasses set this, to strike in this frame
};
using AIBehavior_move_ImpactFollowed = RunAfterTargetAndStrike;  // its name in the game
