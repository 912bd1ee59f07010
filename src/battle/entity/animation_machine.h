// The animation states of a living entity, such as "Idle", "Run" and "AttackPrev", and which state may follow which.
// Attacks happen when their state says so. So all devices compute the states alike, by the battle's own clock, and the
// view only shows clips for them.
#pragma once

#include <array>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "battle/world/component.h"

class AniFSMState;
enum class WeaponType;

// The state machine of one entity. Names of states that it doesn't have are ignored.
class AniFSMMachine_entity : public Object {
 public:
  AniFSMMachine_entity(Entity& entity, AnimatorComp& ani);
  ~AniFSMMachine_entity() override;
  virtual void Initialize();
  void Terminate();
  void RegisterUpdater(bool isRegister);  // true: the machine runs each logic frame

  // --- states
  void AddState(Ref<AniFSMState> state);  // replaces the state with the same name
  // The new state gets the old one's name. isClearTransition: no state may change to it any more.
  void ReplaceState(const AniFSMState& stateOld, Ref<AniFSMState> stateNew, bool isClearTransition = false);
  void SetInitState(std::string_view nameInitState);
  AniFSMState* GetState(std::string_view nameState) const;
  std::string_view CurStateName() const;
  int CurStateNumber() const;  // the same on all devices. -1: the machine hasn't run yet
  // Both return false if the change is refused. From "Dead", an entity can only be forced into "Idle".
  bool ChangeState(std::string_view nameState);  // if the tables of animation_machine.cpp allow it
  bool ForceState(std::string_view nameState);   // from each state
  // The history state is what comes back after an attack, a hit or a stun: "Run" if the entity walks, else "Idle".
  void ResumeHistory();
  void EndSkill();  // changes to "SkillEnd", or else to the history state
  std::string_view HistoryState() const;
  void SetHistoryState(std::string_view nameState);

  static bool IsShooting(std::string_view state);
  static bool IsCumulating(std::string_view state);
  static bool IsPreparing(std::string_view state);
  bool IsShooting() const { return IsShooting(CurStateName()); }
  bool IsCumulating() const { return IsCumulating(CurStateName()); }
  bool IsPreparing() const { return IsPreparing(CurStateName()); }
  bool IsNearAttacking() const;

  // A clip that has no state of its own. It runs in the state "RAW".
  struct RawClip {
    std::string aniClipName;
    FP speed = 1;
    bool isResume = false;  // at its end, the history state comes back. false: the machine stays in "RAW"
    // Each state may follow early. false: only "Dead", "Skill01" to "Skill06", another raw clip and forced states may.
    bool canAbort = false;
    std::function<void()> begin;
    std::function<void(FP percent)> ani;  // each frame. percent: the part that has been played, from 0 to 1
    std::function<void()> end;
    std::function<void(FP percent)> abort;  // called in place of end if the clip is left early
  };
  void PlayAni(RawClip clip);
  void ChangeAni(std::string_view nameState, std::string aniClipName);  // the state shows another clip from now on
  void SetAniSpeed(std::string_view name, FP atkSpeed);  // the state runs atkSpeed times a second. 0: once
  void ChangeStateSpeedAdd(std::string_view stateName, FP attackSpeed);  // 0.2: 20 % faster
  void ChangeAttackSpeedAdd(FP attackSpeed);                             // the same for all states of an attack
  void ChangeCumulateClipLen(std::string_view stateName, FP clipLen);    // s

  // --- nothing here calls these
  void RemoveState(std::string_view aniName);  // if it is the current state, it runs on until another one follows
  // Lets a state follow another one. False: the machine doesn't have both.
  bool CreateTransition(std::string_view nameStateFrom, std::string_view nameStateTo);
  const std::vector<Ref<AniFSMState>>& GetStates() const { return states; }
  void SetAttackAniSpeed(FP atkSpeed, WeaponType wpType);
  void ChangeStateSpeedMul(std::string_view stateName, FP attackSpeed);
  void ChangeAttackSpeedMul(FP attackSpeed);
  // isCancel: the state runs as usual, but the view doesn't show its clip.
  void CancelAni(std::string_view nameState, bool isCancel);

 protected:
  Entity& entity;  // owns this through its animator
  AnimatorComp& ani;
  const bool hero;  // entity is one

 private:
  bool Enter(AniFSMState* target);
  void OnFrameTick(FP deltaTime);
  void OnChangeState(AniFSMState* prev, AniFSMState& cur);
  bool DeathAllows(std::string_view nameState) const;

  std::vector<Ref<AniFSMState>> states;          // in the order in which they were added
  std::array<Ref<AniFSMState>, 2> _arrRawState;  // "RAW" takes turns, so that one clip can end while the next begins
  Ref<AniFSMState> _initState, _curState, _historyState;
  bool ended = false;  // Terminate() was called
};

// Nothing here uses this. It is for an entity that throws flames: the end of its wind-up fires nothing, and the state
// stays until another one follows.
class AniFSMMachine_roleFire : public AniFSMMachine_entity {
 public:
  using AniFSMMachine_entity::AniFSMMachine_entity;
  void Initialize() override;
};

// A state of the machine. It calls AniBegin(), runs for its clip's length divided by its speed, and calls AniEnd().
// What follows then is up to AniEnd(): the state itself stays until another one is entered.
class AniFSMState : public Object {
 public:
  AniFSMState(std::string_view name, std::string aniClipName, AnimatorComp& ani, FP speedInit, Entity& entity);

  std::string Name;
  std::string AniClipName;                  // weapons change it: "GunIdle" for the state "Idle"
  AniFSMMachine_entity* Machine = nullptr;  // owns this
  int Number = 0;                           // in Machine, from 1 on
  bool IsAnyToState = false;                // each state may change to this one
  bool IsAnyFromState = false;              // this state may change to each other one
  bool IsOnlyCallback = false;              // the view doesn't show its clip

  // The view shows the clip of the other state until this state is left. Nothing else changes: shots and charge go on.
  void ShowClipOf(AniFSMState& other);

  // --- the names of the states that may follow
  void AddTransition(std::string_view nameState);
  void RemoveTransition(std::string_view nameState) { std::erase(_listTransitions, nameState); }
  bool CanTransition(std::string_view nameState) const;

  // --- speed: 2 plays the clip in half its length
  FP Speed() const { return SpeedInit * _speedExtra * _speedExtraAdd * _speedExtraMulti * _speedAdjust; }
  void SetSpeedExtra(FP value) { _speedExtra = value; }
  void AddSpeedExtra(FP value) { _speedExtraAdd += value; }
  void MulSpeedExtra(FP value) { _speedExtraMulti *= value; }
  void MulSpeedAdjust(FP value) { _speedAdjust *= value; }
  void ResetSpeedAdjust() { _speedAdjust = 1; }
  void ResetSpeedExtras() { _speedExtra = _speedExtraAdd = _speedExtraMulti = 1; }

  // s that a run takes: of SetTime() if the clip is still the same, else of the clip at its Speed().
  FP Time() const;
  // s. Holds for the run that is on. Later runs take the clip's time again, unless the state reads Time().
  void SetTime(FP value) { time = _timeAni = value, timeClip = AniClipName; }

  virtual void Enter();
  void OnFrameTick(FP deltaTime);
  virtual void Exit();
  virtual FP GetClipLength() const;

 protected:
  virtual void AniBegin() {}
  virtual void Aning(FP) {}  // each frame of a run. The argument is the part that has been played, from 0 to 1
  virtual void AniEnd() {}   // isn't called if the state is left early
  virtual void Tick(FP) {}   // each frame, after the others, also when the run is over. The argument is in seconds
  void ShowClip();
  bool BeginClip();  // false: AniBegin() has left the state already
  void StartClipTimer() { _tickAniPlayEnd = Now() + _timeAni; }
  void StopClipTimer() { _tickAniPlayEnd = 0; }  // AniEnd() won't come
  int ExitCount() const {
    return exitCount;
  }                // has grown if the state was left meanwhile, even if it was entered again
  FP Now() const;  // s, by the battle's clock
  AniFSMState& ShownState() { return shownInstead ? *shownInstead : *this; }  // the state whose clip the view shows

  AnimatorComp& Ani;
  Entity& EntSelf;
  bool fades = false;               // the view fades over to the clip
  bool startTimerNextTick = false;  // the run lasts one frame longer: its time counts from the first tick on
  FP _timeAni;                      // s that this run takes
  FP _tickAniPlayEnd;               // when it ends, by Now(). 0: nothing runs

 private:
  const FP SpeedInit;
  // Factors of the speed: of a raw clip, added to by weapons and attributes, multiplied, and of SetAniSpeed().
  FP _speedExtra = 1, _speedExtraAdd = 1, _speedExtraMulti = 1, _speedAdjust = 1;
  int exitCount = 0;
  Ref<AniFSMState> shownInstead;  // see ShowClipOf(). null: none
  std::vector<std::string> _listTransitions;
  FP time = -1;          // of SetTime(). -1: none
  std::string timeClip;  // the clip for which time holds
};
