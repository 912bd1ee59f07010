// The base of every move and attack pattern: what a monster can do while one runs, and how it ends.
//
// What a run changes on its monster by the functions below is taken back when it ends, whatever ends it: also a stun, a
// lure, a room that is left, or the monster's death. So hardly any pattern needs an end of its own.
//
// What a monster does one thing after the other is told so:
//   struct AIBehavior_move15000403 : AIBehavior_told {  // marks the place where its target stands, and strikes there
//     explicit AIBehavior_move15000403(::Entity& entity) : AIBehavior_told(entity), mark(entity, 4000163) {}
//     Routine Run() override {
//       const ::Entity* const target = Target();  // may be gone after a wait
//       if (!target) co_return;
//       const TSVector place = target->Position();
//       TakeUp(15000403);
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
#include "battle/ai/engine/mark.h"
#include "platform/engine/routine.h"
#include "shell/events/player_input.h"

class CWeaponBulletCreater;

struct HeldBullet {  // how a bullet waits
  bool still = true, visible = true;
};

class AIBehavior_move : public AIBehavior_entity {
 public:
  explicit AIBehavior_move(::Entity& entity);

 protected:
  void Initialize() override;
  void Terminate() override;
  void TakeBack() override;
  // A run's last strike. It comes also when the run is cut short, but not when the monster dies or leaves with its map.
  // Who was in the air has landed.
  virtual void LastAct() {}
  void OnEntityEvent_BeDizzy(const std::string& eventString, int nType, const EventArgs& args) override;

  FP Now() const;  // of the world
  bool IsExpire(FP startTime, FP interval) const { return Now() > startTime + interval; }

  // --- turning: a step each frame until isRotateFinish, which comes after maxRotateTime at the latest
  virtual FP maxRotateTime() const { return 0.8_fp; }
  virtual void Rotate() { Rotate(Target()); }
  virtual void Rotate(::Entity* target);
  bool isRotateFinish = false;
  FP startRotateTime;

  // --- what a run changes
  void StartWalk(bool playRunAnim = true);  // see below
  void ChangeSpeed(FP speed);               // times its own, from 0.1 to 999
  void SetSpeedFactor(FP speed);            // without bounds
  void Hide();                              // nobody sees or hits it
  void LeaveGround();                       // it may move up and down, and lands in the end
  void SetLayer(int layer);                 // of its body
  void SetSize(FP size);                    // times its own
  void SetClip(const char* state, std::string clip);
  void SetClipSpeed(const char* state, FP speed);   // runs a second
  void SetExtraSpeed(const char* state, FP extra);  // of one state at a time
  void ForbidTurning();
  void ForbidFlinching();                                        // hits play no clip
  void AtEnd(std::string what, std::function<void()> takeBack);  // anything else: once for each "what", last one first

  // --- bullets of a run
  // They wait until LetFly. Who is cut short lets them fly, and with him who dies they go.
  void Hold(const Ref<BulletBaseEntity>& bullet, HeldBullet as = {});
  void LetFly();
  Ref<BulletBaseEntity> Carry(Ref<BulletBaseEntity> bullet);  // it ends with the run

  // --- later
  void Later(FP delay, std::function<void()> action);       // for as long as the monster lives
  void LaterInRun(FP delay, std::function<void()> action);  // unless the run is cut short, or another one has begun

  // --- walking, the way a stick walks a hero
  void Head(TSVector direction);  // turns there; the length of the direction counts
  void Walk();                    // a frame. Nothing before StartWalk
  void EndWalk();
  JoyData m_MoveData;

  void Land();                       // on the ground below
  void AppearAt(TSVector position);  // the view does not glide there

  // --- effects, which the tree owns. Hidden until they are placed
  Ref<PureEffectEntity> LoadEffect(const std::string& path);
  Ref<PureEffectEntity> LoadEffect(int effectId);

  // --- attacks. Who has nothing in its hand shoots with the weapon of its row; without one there is no bullet.

  // Shoots with it in this run, whatever comes into its hand meanwhile. It stays in the hand afterwards: the next
  // pattern that takes up nothing shoots with it, too.
  void TakeUp(int weapon);
  void PlayAttackAnimation(FP prevSpeed = 1, FP endSpeed = 1);  // runs a second, until its next ordinary attack
  void PlayState(const char* state);                            // a skill's, with the clip of its own name
  // The offset is to the monster's right, up and forward. The angle is in degrees from the way it faces.
  Ref<BulletBaseEntity> Shoot(TSVector offset = {}, FP angle = 0);
  Ref<BulletBaseEntity> ShootAimed(TSVector offset = {}, FP angle = 0);   // spread at random, and told its target
  Ref<BulletBaseEntity> ShootFrom(TSVector position, Rotation rotation);  // a place in the world

  WorldMgr* const worldMgr;

  // --- nothing here calls these
  void ShowEffect(int effectId);  // where it stands

 private:
  CWeaponBulletCreater* Muzzle();  // of what it holds. It arms who has nothing in its hand
  struct Change {
    std::string what;
    std::function<void()> takeBack;
  };
  std::vector<Change> changes;
  std::vector<Ref<BulletBaseEntity>> held;
  Ref<WpObj_Base> takenUp;  // none: it shoots with what is in its hand
  FP extraSpeed;
  int run = 0;  // another number once it was cut short
};

// A pattern that succeeds when its routine has ended. It can be cut short wherever the routine waits, and then goes on
// no more: each run begins anew.
class AIBehavior_told : public AIBehavior_move {
 public:
  using AIBehavior_move::AIBehavior_move;

 protected:
  // Up to its first wait in the frame in which the pattern begins. A bare NextFrame() at its end is no leftover: the
  // tree goes on a frame later.
  virtual Routine Run() = 0;
  virtual void EachFrame() {}             // what it does besides, also in the first one
  virtual bool GoesOn() { return true; }  // asked after that; else the run is over
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

  // --- what it waits for, besides NextFrame() and Until(...)
  // Time of the world. "meanwhile" is done in each frame, from this one to the one in which it goes on.
  Wait For(FP seconds, std::function<void()> meanwhile = {}) const;
  template <OwnsSomething Closure>
  Wait For(FP seconds, const Closure&& meanwhile) const = delete;  // it gets a name first, as in Until
  Wait Pause(FP seconds) const;         // time in which it acts: none passes while everybody stands still
  FP Acted() const { return acted; }    // s, with this frame; 0 while it begins
  void Seconds(double) const = delete;  // go by the clock of views, which is each device's own
  // Has turned by Rotate, and goes on in the frame after that. Who goes on in the same one:
  //   for (Rotate(); !isRotateFinish; Rotate()) co_await NextFrame();
  Wait Turned();

 private:
  void GoOn();
  std::optional<Routine> told;
  FP waitsSince, acted;
};
