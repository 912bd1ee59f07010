// Leaves that act on the entity whose tree they stand in: attacks, clips, turns, and the base of all moves.
//
// Whoever a leaf acts on can be gone in the next frame. A leaf whose target is gone has succeeded: the tree goes on.
#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "battle/ai/engine/behavior.h"
#include "battle/sync/player_input.h"
#include "battle/world/event_mgr.h"

enum class EntityTargetType { AttackTarget, CallerTarget };  // whom it fights, or who summoned it

class AIBehavior_entity : public AIBehavior_base {
 public:
  explicit AIBehavior_entity(::Entity& entity);
  ~AIBehavior_entity() override;

 protected:
  using EntityEventHandles = std::vector<std::pair<const char*, EventHandle>>;
  virtual EntityEventHandles DicEntityEventNHandle();  // of the entity's bus, as long as this node lives
  virtual void OnEntityEvent_BeDizzy(const std::string&, int, const EventArgs&) {}
  void OnCreated() override;

  virtual ::Entity* Target() const;  // may search the world: read it once for each step
  AniFSMMachine_entity& Machine() const;
  AttackControl& Turning() const;
  bool TurnOver() const;   // or given up: without a target nobody turns
  bool Living() const;     // neither dead nor dying nor leaving
  ::Entity* const Entity;  // owns the tree
  EntityTargetType targetType = EntityTargetType::AttackTarget;

 private:
  Weak<::Entity> bus;  // which may end before this node
  EntityEventHandles handles;
};

// Turns to the target when asked to, and attacks once with a weapon.
class AIBehavior_attack : public AIBehavior_entity {
 public:
  AIBehavior_attack(::Entity& entity, int idWeapon, bool needRotate, bool isSpecial)
      : AIBehavior_entity(entity), _idWeapon(idWeapon), _needRotate(needRotate), _isSpecial(isSpecial) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const int _idWeapon;
  const bool _needRotate, _isSpecial;
  bool _isAttacking = false;
};

inline constexpr bool ThenAsBefore = true;  // after a clip the state from before comes back

// Plays a clip, and succeeds once a share of it has been played or something else has interrupted it.
class AIBehavior_ani : public AIBehavior_entity {
 public:
  AIBehavior_ani(::Entity& entity, std::string aniClipName, FP percent, bool isResume = false, FP speed = 1,
                 bool canAbort = true);

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const std::string _aniClipName;
  const FP _percent, _speed;
  const bool _isResume, _canAbort;
  bool _shouldSuccess = false;
};

// How wide the hurt of a bullet's row is, divided by a number; 1 and an error record for a row that does not say.
FP AoeRange(int bulletID, float divisor = 1);

// An effect that a pattern or a tree shows now and then. It is made when it is first needed, and ends with the tree.
class Mark {
 public:
  Mark(::Entity& owner, int effectId, FP size = 1);  // 0: none
  Mark(::Entity& owner, std::string path, FP size = 1) : owner(&owner), path(std::move(path)), size(size) {}
  void Show(TSVector position, int ms = 0, Rotation rotation = Rotation::identity);  // 0: until it is hidden
  void Hide();
  void Stretch(TSVector2 line);  // length and width of one that is a line
  PureEffectEntity* Effect();    // none where the world has none

 private:
  ::Entity* const owner;  // of the tree, too
  const std::string path;
  const FP size;  // along the ground
  Ref<PureEffectEntity> effect;
  bool shown = false;  // until it is hidden
};

// The base of every move and attack pattern.
//
// What a run changes on its monster by the functions below is taken back when it ends, whatever ends it: also a stun, a
// lure, a room that is left, or the monster's death. So hardly any pattern needs an end of its own.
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
  void Hide(bool hide = true);              // nobody sees or hits it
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
  void Hold(const Ref<BulletBaseEntity>& bullet, bool still = true, bool visible = true);
  void LetFly();
  Ref<BulletBaseEntity> Carry(Ref<BulletBaseEntity> bullet);  // it ends with the run

  // --- later
  void Later(FP delay, std::function<void()> action);       // for as long as the monster lives
  void LaterInRun(FP delay, std::function<void()> action);  // unless the run is cut short, or another one has begun

  // --- walking, the way a stick walks a hero
  void Head(TSVector direction);  // turns there; the length of the direction counts
  void Walk();                    // a frame
  void EndWalk();
  JoyData m_MoveData;

  void Land();                       // on the ground below
  void AppearAt(TSVector position);  // the view does not glide there

  // --- effects. Hidden until they are placed; bRegEffect: the tree owns them from now on.
  Ref<PureEffectEntity> LoadEffect(const std::string& path, bool bRegEffect);
  Ref<PureEffectEntity> LoadEffect(int effectId, bool bRegEffect);
  void ShowEffect(int effectId);  // where it stands

  // --- attacks. Without a weapon there is no bullet.
  void PlayAttackAnimation(FP prevSpeed = 1, FP endSpeed = 1);  // runs a second, until its next ordinary attack
  void PlayState(const char* state);                            // a skill's, with the clip of its own name
  Ref<BulletBaseEntity> Shoot(TSVector offset, FP angle = 0, bool bPlaySound = false);
  Ref<BulletBaseEntity> ShootAimed(TSVector offset = {}, FP angle = 0, bool bPlaySound = false);  // and spread
  Ref<BulletBaseEntity> ShootFrom(TSVector position, Rotation rotation);  // a place in the world

  WorldMgr* const worldMgr;

 private:
  struct Change {
    std::string what;
    std::function<void()> takeBack;
  };
  std::vector<Change> changes;
  std::vector<Ref<BulletBaseEntity>> held;
  FP extraSpeed;
  int run = 0;  // another number once it was cut short
};

class AIBehavior_aim : public AIBehavior_move {
 public:
  AIBehavior_aim(::Entity& entity, FP timeAim) : AIBehavior_move(entity), _timeAim(timeAim) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const FP _timeAim;
  FP _tickAimed;
};

// For those who do something on arrival; it does not walk itself.
class AIBehavior_approach : public AIBehavior_move {
 public:
  AIBehavior_approach(::Entity& entity, FP dist2Stop, int correctRatio, FP accelerationRatio, FP speed,
                      bool useSkill2Run)
      : AIBehavior_move(entity),
        _dist2Stop(dist2Stop),
        _speed(speed),
        _accelerationRatio(accelerationRatio),
        _correctRatio(correctRatio),
        _useSkill2Run(useSkill2Run) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  virtual EAIBehaviorState OnArrive() { return EAIBehaviorState::SUCCESS; }
  const FP _dist2Stop, _speed, _accelerationRatio;
  const int _correctRatio;
  const bool _useSkill2Run;
  bool _isArrive = false;
};

// Turns once. The subclasses say where to.
class AIBehavior_rotate : public AIBehavior_entity {
 protected:
  using AIBehavior_entity::AIBehavior_entity;
  EAIBehaviorState FrameTick(FP) override { return TurnOver() ? EAIBehaviorState::SUCCESS : EAIBehaviorState::RUNNING; }
};

class AIBehavior_rotateAngle : public AIBehavior_rotate {
 public:
  AIBehavior_rotateAngle(::Entity& entity, FP angle) : AIBehavior_rotate(entity), _angle(angle) {}

 private:
  void Initialize() override;
  const FP _angle;
};

class AIBehavior_rotateToEntity : public AIBehavior_rotate {  // where that stands at the start
 public:
  explicit AIBehavior_rotateToEntity(::Entity& entity, EntityTargetType type = EntityTargetType::AttackTarget)
      : AIBehavior_rotate(entity) {
    targetType = type;
  }

 private:
  void Initialize() override;
};

class AIBehavior_rotateToPosi : public AIBehavior_rotate {
 public:
  AIBehavior_rotateToPosi(::Entity& entity, TSVector posi) : AIBehavior_rotate(entity), _posi(posi) {}

 private:
  void Initialize() override;
  const TSVector _posi;
};

class AIBehavior_keepRotateToEntity : public AIBehavior_entity {
 public:
  AIBehavior_keepRotateToEntity(::Entity& entity, FP keepTime) : AIBehavior_entity(entity), keepTime(keepTime) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const FP keepTime;
  FP statrTime;
};
