// Which state the animations of a living entity are in, and which may follow which. It runs on the logic's clock,
// however long the view shows a clip.
#pragma once

#include <array>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "battle/world/component.h"

class AniFSMState;
enum class WeaponType;

// Which state an entity is in. States that a machine lacks are refused without a word.
class AniFSMMachine_entity : public Object {
 public:
  AniFSMMachine_entity(Entity& entity, AnimatorComp& ani);
  ~AniFSMMachine_entity() override;
  virtual void Initialize();
  void Terminate();
  void RegisterUpdater(bool isRegister);  // false: it stands still

  // --- its states, and which may follow which
  void AddState(Ref<AniFSMState> state);  // in the place of the one with its name, where there is one
  // The new one takes over the old one's name, and, unless they are cleared, the ways that lead there.
  void ReplaceState(const AniFSMState& stateOld, Ref<AniFSMState> stateNew, bool isClearTransition = false);
  void SetInitState(std::string_view nameInitState);
  AniFSMState* GetState(std::string_view nameState) const;
  std::string_view CurStateName() const;
  int CurStateNumber() const;                    // the same on all devices; -1 before the first state
  bool ChangeState(std::string_view nameState);  // where the tables allow it
  bool ForceState(std::string_view nameState);   // always, but for the dead
  void ResumeHistory();                          // but the dead stay down
  void EndSkill();                               // on to "SkillEnd", where there is one
  std::string_view HistoryState() const;
  void SetHistoryState(std::string_view nameState);

  static bool IsShooting(std::string_view state);
  static bool IsCumulating(std::string_view state);
  static bool IsPreparing(std::string_view state);
  bool IsShooting() const { return IsShooting(CurStateName()); }
  bool IsCumulating() const { return IsCumulating(CurStateName()); }
  bool IsPreparing() const { return IsPreparing(CurStateName()); }
  bool IsNearAttacking() const;

  // A clip beside the named states. isResume: the state from before comes back at its end.
  struct RawClip {
    std::string aniClipName;
    FP speed = 1;
    bool isResume = false, canAbort = false;
    std::function<void()> begin;
    std::function<void(FP percent)> ani;
    std::function<void()> end;
    std::function<void(FP percent)> abort;
  };
  void PlayAni(RawClip clip);
  void ChangeAni(std::string_view nameState, std::string aniClipName);
  void SetAniSpeed(std::string_view name, FP atkSpeed);  // runs a second
  void ChangeStateSpeedAdd(std::string_view stateName, FP attackSpeed);
  void ChangeStateSpeedMul(std::string_view stateName, FP attackSpeed);
  void ChangeAttackSpeedAdd(FP attackSpeed);  // of all states of an attack
  void ChangeCumulateClipLen(std::string_view stateName, FP clipLen);

  // --- nothing here calls these
  void RemoveState(std::string_view aniName);  // who is in it stays until he leaves it
  bool CreateTransition(std::string_view nameStateFrom, std::string_view nameStateTo);  // false: it lacks one of them
  const std::vector<Ref<AniFSMState>>& GetStates() const { return states; }
  void SetAttackAniSpeed(FP atkSpeed, WeaponType wpType);
  void ChangeAttackSpeedMul(FP attackSpeed);
  void CancelAni(std::string_view nameState, bool isCancel);  // the state runs as ever, but the view does not play it

 protected:
  Entity& entity;  // owns this through its animator
  AnimatorComp& ani;
  const bool hero;

 private:
  bool Enter(AniFSMState* target);
  void OnFrameTick(FP deltaTime);
  void OnChangeState(AniFSMState* prev, AniFSMState& cur);
  bool LinkAllows(std::string_view nameState) const;

  std::vector<Ref<AniFSMState>> states;          // in the order in which they came
  std::array<Ref<AniFSMState>, 2> _arrRawState;  // in turns, so that one can end while the next begins
  Ref<AniFSMState> _initState, _curState, _historyState;
  bool ended = false;
};

// Of one who throws flames: his wind-up strikes no blow, and lasts until something else follows.
class AniFSMMachine_roleFire : public AniFSMMachine_entity {
 public:
  using AniFSMMachine_entity::AniFSMMachine_entity;
  void Initialize() override;
};

// A node of the machine. A run lasts the clip's length divided by the speed, whatever the view shows.
class AniFSMState : public Object {
 public:
  AniFSMState(std::string_view name, std::string aniClipName, AnimatorComp& ani, FP speedInit, Entity& entity);

  std::string Name;  // in its machine
  std::string AniClipName;
  AniFSMMachine_entity* Machine = nullptr;  // owns this
  int Number = 0;                           // in it, from 1 on
  bool IsAnyToState = false, IsAnyFromState = false;
  bool IsOnlyCallback = false;  // the view does not play its clip

  // The view plays that one's clip until this is left. How long it takes, and what it does, stay its own.
  void ShowInstead(AniFSMState& other);

  // The states that may follow it, by their names.
  void AddTransition(std::string_view nameState);
  void RemoveTransition(std::string_view nameState) { std::erase(_listTransitions, nameState); }
  bool CanTransition(std::string_view nameState) const;

  FP Speed() const { return SpeedInit * _speedExtra * _speedExtraAdd * _speedExtraMulti * _speedAdjust; }
  void SetSpeedExtra(FP value) { _speedExtra = value; }
  void AddSpeedExtra(FP value) { _speedExtraAdd += value; }
  void MulSpeedExtra(FP value) { _speedExtraMulti *= value; }
  void MulSpeedAdjust(FP value) { _speedAdjust *= value; }
  void ResetSpeedAdjust() { _speedAdjust = 1; }
  void ResetSpeedExtras() { _speedExtra = _speedExtraAdd = _speedExtraMulti = 1; }
  FP Time() const;
  void SetTime(FP value) { time = _timeAni = value, timeClip = AniClipName; }

  virtual void Enter();
  void OnFrameTick(FP deltaTime);
  virtual void Exit();
  virtual FP GetClipLength() const;

 protected:
  virtual void AniBegin() {}
  virtual void Aning(FP) {}  // the share played
  virtual void AniEnd() {}   // not when it is left early
  virtual void Tick(FP) {}   // each frame, after these, as long as it is on
  void ShowClip();
  bool BeginRun();  // false: what begins with it has left the state again
  void StartRun() { _tickAniPlayEnd = Now() + _timeAni; }
  void StopRun() { _tickAniPlayEnd = 0; }
  int Exits() const { return exits; }  // another number once it was left, or entered again
  FP Now() const;
  AniFSMState& Seen() { return instead ? *instead : *this; }  // whose clip the view plays

  AnimatorComp& Ani;
  Entity& EntSelf;
  bool fade = false;             // the view fades over to its clip
  bool startsLate = false;       // the run counts from the end of the next tick
  FP _timeAni, _tickAniPlayEnd;  // 0: nothing runs

 private:
  const FP SpeedInit;
  FP _speedExtra = 1, _speedExtraAdd = 1, _speedExtraMulti = 1, _speedAdjust = 1;
  int exits = 0;
  Ref<AniFSMState> instead;
  std::vector<std::string> _listTransitions;
  FP time = -1;  // in place of the computed one, for that clip
  std::string timeClip;
};
