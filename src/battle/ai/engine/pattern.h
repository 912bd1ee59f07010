// The base classes of patterns. A pattern is a leaf of a behaviour tree in which a monster moves or attacks.
//
// A pattern changes its monster by the functions below, such as Hide() or SetClip(). These changes are taken back when
// the run ends, whatever ends it: also a stun, a lure, heroes who leave the room, or the monster's death. So hardly any
// pattern needs code for its end.
//
// A pattern that does several things one after the other is written as a routine. This one marks the place where the
// monster's target stands, and strikes there a moment later:
//   struct StrikeMarkedPlace : MonsterRoutine {
//     explicit StrikeMarkedPlace(::Entity& entity) : MonsterRoutine(entity), mark(entity, strikeMarkEffect) {}
//     Routine Run() override {
//       const ::Entity* const target = Target();  // may be gone after a wait
//       if (!target) co_return;
//       const TSVector place = target->Position();
//       EquipWeapon(15000403);
//       mark.Show(place);
//       AtEnd("mark", [this] { mark.Hide(); });
//       co_await For(0.4_fp);
//       ShootFrom(place, Rotation::identity);
//     }
//     ReusableEffect mark;
//   };
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "battle/ai/engine/entity_behavior.h"
#include "battle/ai/engine/reusable_effect.h"
#include "platform/engine/routine.h"
#include "shell/events/player_input.h"

class MonsterVolleys;

struct HoldOptions {  // how a bullet waits until it may fly
  bool visible = true;
};

constexpr TSVector Ahead(FP metres) { return {0, 0, metres}; }  // an offset for Shoot()

struct AttackClipSpeeds {  // runs a second
  FP windUpSpeed = 1, endSpeed = 1;
};

// A pattern acts in Initialize() and in each FrameTick(). If it overrides Initialize(), it also calls the one of its
// base class.
class MonsterPattern : public AIBehavior_entity {
 public:
  explicit MonsterPattern(::Entity& entity);

 protected:
  void Initialize() override;
  void Terminate() override;
  void UndoChanges() override;
  // The last act of a run, such as the strike after a leap. It also comes if a stun cuts the run short, but not if the
  // monster dies or is removed. The monster is on the ground by then.
  virtual void OnEndIfAlive() {}
  void OnEntityEvent_BeDizzy(const std::string& eventString, int nType, const EventArgs& args) override;

  FP Now() const;  // s, of the world
  bool IsExpire(FP startTime, FP interval) const { return Now() > startTime + interval; }

  // --- turning to a target that moves

  // Turns for a frame. Returns true when the monster has turned, or MaxTurnSeconds() after the run has begun. A second
  // turn in the same run has no time of its own. In a routine:
  //   while (!TurnTowardsTarget()) co_await NextFrame();
  bool TurnTowardsTarget() { return TurnTowards(Target()); }
  virtual bool TurnTowards(::Entity* other);            // old name: Rotate
  virtual FP MaxTurnSeconds() const { return 0.8_fp; }  // old name: maxRotateTime

  // --- changes to the monster. They last until the run ends
  void StartWalk();                // see "walking" below. Does nothing while it walks already
  void StartWalkWithoutClip();     // the same, but the animation stays as it is
  void SetSpeedFactor(FP factor);  // 1: its own speed
  void ChangeSpeed(FP factor);     // the same, limited to 0.1 to 999
  void Hide();                     // it can't be seen, and bullets pass it: see Entity::IsGhost()
  void LeaveGround();              // it may move up and down. At the end it lands
  // Heroes don't aim at the monster any more, and bullets that find their targets by rays miss it. Anything else still
  // hurts it.
  void MakeHardToHit();
  void MakeEasyToHit();                                    // also if an earlier run still makes it hard to hit
  void SetSize(FP factor);                                 // 1: its own size
  void SetClip(const char* state, std::string clip);       // the clip that the animation plays in this state
  void SetClipSpeed(const char* state, FP runsPerSecond);  // of the clip of this state
  // 0.2: the clip of this state plays 20 % faster. Each run may do this for a single state.
  void SetExtraClipSpeed(const char* state, FP extra);
  void DisableTurning();
  void DisableFlinching();  // hits play no clip
  // Calls any other function at the end of the run. The functions are called in reverse order. A second call with the
  // same name is ignored.
  void AtEnd(std::string name, std::function<void()> undo);

  // --- bullets
  // Holds a bullet back until ReleaseBullets() or the end of the run. If the monster dies first, the bullet vanishes.
  void HoldBullet(const Ref<BulletBaseEntity>& bullet, HoldOptions options = {});
  void ReleaseBullets();                                             // lets all of these bullets fly
  Ref<BulletBaseEntity> DisposeAtEnd(Ref<BulletBaseEntity> bullet);  // disposes the bullet when the run ends

  // --- later. The delays are in seconds
  void LaterIfAlive(FP delay, std::function<void()> action);  // even if the run has ended by then
  // Not if the run was cut short by then, or another run has begun. But if the run has ended by itself, the action also
  // comes when the monster has died since.
  void LaterInRun(FP delay, std::function<void()> action);

  // --- walking. A pattern moves its monster as a stick moves a hero: StartWalk() once, and then Walk() in each frame
  void SetHeading(TSVector direction);  // turns there. A direction of length 2 doubles the speed
  void Walk();                          // does nothing without StartWalk()
  void StopWalk();
  // The body is in the way of the walk. False for a wall that the monster only grazes.
  bool IsAhead(const LogicGo& body) const;
  // With a _moveDirection, the monster walks there, whatever it faces, and the length of _moveDirection is the factor
  // of its speed. Without one, it walks the way it faces.
  JoyData stick;  // old name: m_MoveData

  void Land();                         // on the nearest free cell
  void TeleportTo(TSVector position);  // the player sees it jump there. After SetPosition() it would glide

  // Creates an effect, which is hidden at first. It is disposed when the behaviour tree ends. Never null.
  Ref<PureEffectEntity> LoadEffect(int effectId);

  // --- attacks

  // Takes a weapon into the monster's hand, where it stays after the run. All shots of this run come from it, even if
  // another weapon comes into the hand meanwhile.
  void EquipWeapon(int weapon);
  // Plays the clips of an attack, without a shot: the pattern makes the bullets itself. The speeds hold until the
  // monster's next ordinary attack.
  void PlayAttackAnimation(AttackClipSpeeds speeds = {});
  void PlayState(const char* state);  // with the clip that has the same name as the state

  // These return the bullet. Without a weapon in its hand, the monster takes the weapon of its row. Null: it has none.
  // offset: to the monster's right, up and ahead. angle: degrees to the right of where it faces.
  Ref<BulletBaseEntity> Shoot(TSVector offset = {}, FP angle = 0);
  // With a random spread. A homing bullet follows the monster's target.
  Ref<BulletBaseEntity> ShootAimed(TSVector offset = {}, FP angle = 0);
  Ref<BulletBaseEntity> ShootFrom(TSVector position, Rotation rotation);  // from a place in the world

  WorldMgr* const worldMgr;

  // --- nothing here calls these
  void ShowEffect(int effectId);  // at the monster's place

 private:
  void SetLayer(int layer);         // of the monster's body, for this run
  MonsterVolleys* BulletCreater();  // makes the bullets of the weapon. Null: there is no weapon
  struct Change {
    std::string name;
    std::function<void()> undo;
  };
  std::vector<Change> changes;  // of this run, see AtEnd()
  std::vector<Ref<BulletBaseEntity>> heldBullets;
  Ref<MonsterWeapon> weaponOfRun;  // null: EquipWeapon() was not called, and the weapon in the hand shoots
  FP extraClipSpeed;               // what SetExtraClipSpeed() has added
  FP runStartTime;                 // s, of the world
  int runNumber = 0;               // changes when a run begins, and when one is cut short
};
using AIBehavior_move = MonsterPattern;  // old name

// A pattern that is written as a routine. The pattern succeeds when the routine has ended. Each run begins a new
// routine. If a run is cut short, its routine never goes on.
class MonsterRoutine : public MonsterPattern {
 public:
  using MonsterPattern::MonsterPattern;

 protected:
  // Some routines end with a bare co_await NextFrame(). So the tree goes on a frame later, which is part of the
  // monster's timing.
  virtual Routine Run() = 0;
  virtual void EachFrame() {}  // called before the routine goes on. In the first frame: after the routine's first steps
  virtual bool CanContinue() { return true; }  // tested after EachFrame(). False: the run succeeds at once
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

  // --- waits, besides NextFrame() and Until(...)

  // Waits by the time of the world. meanwhile: called in each frame, from this one to the one in which the routine goes
  // on.
  Wait For(FP seconds, std::function<void()> meanwhile = {}) const;
  template <OwnsSomething Closure>
  Wait For(FP seconds, const Closure&& meanwhile) const = delete;  // put the closure into a variable first, see Until
  // Waits by ActingTime(). This time stands still while all monsters have to, as when a boss is introduced.
  Wait ForActingTime(FP seconds) const;
  FP ActingTime() const { return actingTime; }  // s of this run, with this frame. 0 up to the first wait
  void Seconds(double) const = delete;          // the clock of views, which differs between the devices of a team
  // Turns to the target, and goes on in the frame after the turn. A loop with TurnTowardsTarget() goes on in the frame
  // in which the turn ends.
  Wait TurnToTarget();

 private:
  void ResumeRoutine();
  std::optional<Routine> routine;
  FP lastResumeTime;  // s, of the world: when the routine was last resumed
  FP actingTime;
};
