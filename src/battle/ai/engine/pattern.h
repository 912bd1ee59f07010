// The base classes of patterns. A pattern is a leaf of a behaviour tree in which a monster moves or attacks.
//
// A pattern changes its monster by the functions below, such as Hide() or SetClip(). These changes are taken back when
// the run ends, whatever ends it: also a stun, a lure, heroes who leave the room, or the monster's death. So hardly any
// pattern needs code for its end.
//
// A pattern that does several things one after the other is written as a routine:
//   struct AIBehavior_move15000403 : AIBehavior_routine {  // marks the place where its target stands, and strikes
//   there
//     explicit AIBehavior_move15000403(::Entity& entity) : AIBehavior_routine(entity), mark(entity, 4000163) {}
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
//     Mark mark;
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

class CWeaponBulletCreater;

struct HoldOptions {  // how a bullet waits
  bool still = true, visible = true;
};

class AIBehavior_move : public AIBehavior_entity {
 public:
  explicit AIBehavior_move(::Entity& entity);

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

  // --- turning to a target, a step in each frame
  virtual void Rotate() { Rotate(Target()); }
  virtual void Rotate(::Entity* target);
  bool isRotateFinish = false;                         // it has turned, or its time is up
  virtual FP maxRotateTime() const { return 0.8_fp; }  // s, from startRotateTime
  FP startRotateTime;                                  // when the run began, also if it turns several times

  // --- changes to the monster. They last until the run ends
  void StartWalk();               // see "walking" below. Does nothing while it walks already
  void StartWalkWithoutClip();    // the same, but the animation stays as it is
  void ChangeSpeed(FP speed);     // 1: its own speed. Limited to 0.1 to 999
  void SetSpeedFactor(FP speed);  // the same without limits
  void Hide();                    // it can't be seen, and heroes don't aim at it
  void LeaveGround();             // it may move up and down. At the end it lands
  // Heroes don't aim at the monster any more, and bullets that find their targets by rays miss it. Anything else still
  // hurts it.
  void MakeHardToHit();
  void MakeEasyToHit();
  void SetSize(FP size);                              // 1: its own size
  void SetClip(const char* state, std::string clip);  // the clip that the animation plays in this state
  void SetClipSpeed(const char* state, FP speed);     // the clip of this state then takes 1 / speed s
  void SetExtraClipSpeed(const char* state,
                         FP extra);  // added to the speed factor of a state. Only one state at a time
  void DisableTurning();
  void DisableFlinching();  // hits play no clip
  // Anything else that has to be done at the end of the run, the last one first. A second call with the same name is
  // ignored.
  void AtEnd(std::string what, std::function<void()> takeBack);

  // --- bullets
  // Holds a bullet back until ReleaseBullets(). If the run ends before, the bullet flies then; if the monster dies, the
  // bullet is disposed.
  void HoldBullet(const Ref<BulletBaseEntity>& bullet, HoldOptions as = {});
  void ReleaseBullets();                                             // all that are held
  Ref<BulletBaseEntity> DisposeAtEnd(Ref<BulletBaseEntity> bullet);  // disposes the bullet when the run ends

  // --- later. The delays are in seconds
  void LaterIfAlive(FP delay, std::function<void()> action);  // also after the run, if the monster still lives
  // Also after the end of the run, even if the monster has died since. Not if the run is cut short or another begins.
  void LaterInRun(FP delay, std::function<void()> action);

  // --- walking. A pattern moves its monster as a stick moves a hero: StartWalk() once, and then Walk() in each frame
  void SetHeading(TSVector direction);  // turns there. The length is a factor of the speed, 1 for its own
  void Walk();                          // does nothing without StartWalk()
  void StopWalk();
  // The stick. Without _moveDirection the monster walks the way it faces; with it, it walks there, whatever it faces,
  // and the length of _moveDirection is the factor of the speed.
  JoyData m_MoveData;

  void Land();                         // on the floor, on the nearest free cell
  void TeleportTo(TSVector position);  // its view jumps there, instead of gliding

  // --- effects. They are hidden at first, and are disposed when the behaviour tree ends
  Ref<PureEffectEntity> LoadEffect(const std::string& path);
  Ref<PureEffectEntity> LoadEffect(int effectId);

  // --- attacks. A monster without a weapon in its hand shoots with the weapon of its row. Without that there is no
  // bullet, and the functions return null

  // Takes a weapon for this run, which shoots with it even if another weapon comes into the hand meanwhile. The weapon
  // stays in the hand after the run, and the next pattern that takes none shoots with it, too.
  void EquipWeapon(int weapon);
  // Only shows an attack: the pattern makes the bullets itself. The speeds are runs a second, and hold until the
  // monster's next ordinary attack.
  void PlayAttackAnimation(FP prevSpeed = 1, FP endSpeed = 1);
  void PlayState(const char* state);  // with the clip that has the name of the state
  // offset: to the monster's right, up and ahead. angle: degrees to the right of where it faces.
  Ref<BulletBaseEntity> Shoot(TSVector offset = {}, FP angle = 0);
  Ref<BulletBaseEntity> ShootAimed(TSVector offset = {}, FP angle = 0);   // with a random spread, and for the target
  Ref<BulletBaseEntity> ShootFrom(TSVector position, Rotation rotation);  // from a place in the world

  WorldMgr* const worldMgr;

  // --- nothing here calls these
  void ShowEffect(int effectId);  // at the monster's place

 private:
  void SetLayer(int layer);               // of the monster's body, for this run
  CWeaponBulletCreater* BulletCreater();  // makes the bullets of the weapon. Null: there is no weapon
  struct Change {
    std::string what;
    std::function<void()> undo;
  };
  std::vector<Change> changes;  // of this run
  std::vector<Ref<BulletBaseEntity>> heldBullets;
  Ref<WpObj_Base> weaponOfRun;  // null: EquipWeapon() was not called, and the weapon in the hand shoots
  FP extraClipSpeed;            // what SetExtraClipSpeed() has added
  int runNumber = 0;            // changes when a run begins, and when one is cut short
};

// A pattern that is written as a routine. It succeeds when the routine has ended. If the run is cut short, the routine
// never goes on from its current wait: the next run begins a new routine.
class AIBehavior_routine : public AIBehavior_move {
 public:
  using AIBehavior_move::AIBehavior_move;

 protected:
  // The first frame goes up to the first wait. Some routines end with a bare co_await NextFrame(): then the tree goes
  // on a frame later, and this frame is part of the monster's timing.
  virtual Routine Run() = 0;
  virtual void EachFrame() {}  // called in each frame: in the first one after the routine, and then before it
  virtual bool CanContinue() { return true; }  // tested after EachFrame(). False: the run succeeds at once
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

  // --- waits, besides NextFrame() and Until(...)

  // Waits by the time of the world. "meanwhile" is called in each frame, from this one to the one in which the routine
  // goes on.
  Wait For(FP seconds, std::function<void()> meanwhile = {}) const;
  template <OwnsSomething Closure>
  Wait For(FP seconds, const Closure&& meanwhile) const = delete;  // put the closure into a variable first, see Until
  // Waits by ActingTime(). This time stands still while all monsters have to, as when a boss is introduced.
  Wait ForActingTime(FP seconds) const;
  FP ActingTime() const { return actingTime; }  // s of this run, with this frame. 0 up to the first wait
  void Seconds(double) const = delete;          // the clock of views, which differs between the devices of a team
  // Turns by Rotate(), and goes on in the frame after the turn. A routine that has to go on in the same frame says:
  //   for (Rotate(); !isRotateFinish; Rotate()) co_await NextFrame();
  Wait TurnToTarget();

 private:
  void ResumeRoutine();
  std::optional<Routine> routine;
  FP lastResumeTime;  // s, of the world: when the routine was last resumed
  FP actingTime;
};
