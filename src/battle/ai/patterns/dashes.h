// Dashes that several monsters use: straight ahead, and along three points.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "battle/ai/engine/pattern.h"

// Rushes straight ahead until its time is over, the edge of the room is near, its target is gone, or a wall or a rock
// stops it.
//
// At first it calls SetRushDirection(), and StartRush() unless CheckEnd() is true already. In each frame, it rushes on
// unless IsOver() is true.
class RushAhead : public MonsterPattern {
 public:
  RushAhead(::Entity& entity, int speedPercent)  // 100: as fast as it walks
      : MonsterPattern(entity), speedPercent(speedPercent) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  EntityEventHandles DicEntityEventNHandle() override;
  virtual FP rushDuration() const { return 1.2_fp; }  // s
  virtual bool PlaysRunClip() const { return true; }  // false: it plays another clip. Old name: playRunAnim
  virtual void SetRushDirection();                    // sets rushDir to the way that the monster faces
  void StartRush();                                   // sets the speed, and calls SetOut() if setsOutAtOnce
  void SetOut();                                      // starts the walk. Old name: AIMoveStart
  virtual bool CheckEnd();                            // true: the rush is over. IsOver() also looks for walls and rocks
  bool IsOver();                                      // call it once in each frame: it compares positions
  void RushOn();                                      // for a frame

  TSVector rushDir;
  FP endTime;                 // s, of the world
  bool setsOutAtOnce = true;  // false: the subclass calls SetOut() itself

  // --- nothing here calls these
  void BorderFixing();  // puts a monster that has left the room back to the edge of the room

 private:
  bool IsCloseToBound() const;  // the place 2 m ahead is outside of the room
  void HeadAlongRushDir();
  void OnCollision(const std::string& eventString, int nType, const EventArgs& args);
  const int speedPercent;
  bool hasTouchedWall = false;           // or a rock, since the rush began
  bool hasHitWall = false;               // the same, and it was in the monster's way
  std::optional<TSVector> lastPosition;  // at the last call of IsOver(). Empty: not called yet in this rush
};
using AIBehavior_impact = RushAhead;  // old name

// Turns to its target, and then rushes with a bullet in front of the monster, which hurts heroes in the way.
class RushWithBulletAhead : public RushAhead {
 public:
  using RushAhead::RushAhead;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  virtual FP BulletForward() const { return 3.5_fp; }  // m from the monster to the bullet

 private:
  Ref<BulletBaseEntity> bullet;
  bool hasTurned = false;  // and the bullet is there
};
using AIBehavior_move110022 = RushWithBulletAhead;  // old name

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
      : MonsterPattern(entity), dash(dash), trail(entity, dash.trail) {}
  std::array<TSVector, 3> points;  // have to be set before each run
  BehaviorNode PlanPath();         // makes a node that sets the points by GetDashPath(). Fails without a target

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  virtual FP startDelay() const { return 0; }  // s
  virtual void DashToNextPoint();              // after a rest
  FP maxSeconds;                               // after this time the dash ends, wherever the monster is

 private:
  void HeadForPoint();
  void StopAndStrike();
  void BeginTrail();
  void ShowTrail();

  const ThreePointDash dash;
  ReusableEffect trail;
  FP startTime;                // s, of the world
  std::size_t pointIndex = 0;  // the point to which the monster is on its way
  enum class Phase { BeforeStart, Dash, Rest } phase = Phase::BeforeStart;  // it rests at each point
  FP restStartTime;                                                         // s, of the world
};
using AIBehavior_move15000102_Dash = DashAlongThreePoints;  // old name

// The same dash, but the monster is invisible. At the start and after each rest, a flash shows where the monster is.
class DashInvisibly : public DashAlongThreePoints {
 public:
  DashInvisibly(::Entity& entity, const ThreePointDash& dash)
      : DashAlongThreePoints(entity, dash), flash(entity, "Prefab/Monster/Bullet/Monster_120028") {}

 protected:
  void Initialize() override;
  FP startDelay() const override { return 0.25_fp; }
  void DashToNextPoint() override;

 private:
  void Vanish();
  ReusableEffect flash;
};
using AIBehavior_move120028 = DashInvisibly;  // old name

// Plans the three points of these dashes. The first part of the way leads past the target, 30 to 89 degrees beside it.
// The second part crosses the line between the monster and its target, and the third part ends at the target. Each
// point is at least 3 cells away from the walls. Null: there is no target or no room.
std::optional<std::array<TSVector, 3>> GetDashPath(Entity& entity);
