// The animation states of a living entity, such as "Idle", "Run" and "AttackPrev", and which state may follow which.
// Attacks happen when their state says so. So all devices compute the states alike, by the battle's own clock, and the
// view only shows clips for them.
//
//   "AttackPrev"             the wind-up of a monster's attack, or a hero who shoots
//   "AttackEnd"              the recovery after it
//   "Skill", "SkillEnd"      a strike, and the recovery after it
//   "Skill01" to "Skill06"   the own attacks of each kind of monster; a hero's gestures for his active skill
//   "Prepare", "Cumulate"    the clip before a charge, and the charge
//   "Dizzy", "Hitted"        a stun; the entity flinches at a hit
//   "Fell"                   a stroke at a tree or ore
//   "Foward...", "Back..."   prefixes, as in "FowardSkill": the hero walks towards his target, or away from it
//   "RAW"                    any clip: see PlayAni()
#pragma once

#include <array>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "battle/world/component.h"

class AniFSMState;
enum class WeaponType;

// The state machine of one entity. Functions that get the name of a state do nothing if the machine lacks this state.
class AniFSMMachine_entity : public Object {
 public:
  explicit AniFSMMachine_entity(Entity& entity);
  ~AniFSMMachine_entity() override;
  virtual void Initialize();
  void Terminate();
  void RegisterUpdater(bool isRegister);  // true: the machine ticks in each logic frame from now on. false: no more

  // --- states
  void AddState(Ref<AniFSMState> state);  // replaces the state with the same name
  // The new state gets the old state's name. isClearTransition: no state may change to the new one by ChangeState().
  void ReplaceState(const AniFSMState& stateOld, Ref<AniFSMState> stateNew, bool isClearTransition = false);
  void SetInitState(std::string_view nameInitState);
  AniFSMState* GetState(std::string_view nameState) const;
  std::string_view CurStateName() const;
  int CurStateNumber() const;  // the same on all devices. -1: the machine hasn't run yet

  // Both return false if the change is refused. From "Dead", only ForceState("Idle") succeeds.
  bool ChangeState(std::string_view nameState);  // refused if the state may not follow the present one
  bool ForceState(std::string_view nameState);   // from any state, also anew to the present one

  // --- the history state: "Run" if the entity walks, else "Idle". It comes back after an attack, a hit or a stun
  void ResumeHistory();  // changes to it
  void EndSkill();       // changes to "SkillEnd" if there is such a state, else to the history state
  std::string_view HistoryState() const;
  void SetHistoryState(std::string_view nameState);

  // --- kinds of states
  static bool IsShooting(std::string_view state);
  static bool IsCumulating(std::string_view state);
  static bool IsPreparing(std::string_view state);
  bool IsShooting() const { return IsShooting(CurStateName()); }
  bool IsCumulating() const { return IsCumulating(CurStateName()); }
  bool IsPreparing() const { return IsPreparing(CurStateName()); }
  bool IsNearAttacking() const;  // with a melee weapon

  // --- clips
  // A clip that has no state of its own. PlayAni() runs it in the state "RAW".
  struct RawClip {
    std::string aniClipName;
    FP speed = 1;
    bool isResume = false;  // true: the history state follows at the clip's end. false: the machine stays in "RAW"
    // true: ChangeState() may end the clip early, with each state. false: only with "Dead", "Skill01" to "Skill06" and
    // another raw clip.
    bool canAbort = false;
    std::function<void()> begin;
    std::function<void(FP percent)> ani;  // each frame. percent: the part that has been played, from 0 to 1
    std::function<void()> end;
    std::function<void(FP percent)> abort;  // called in place of end if the clip is left early
  };
  void PlayAni(RawClip clip);
  void ChangeAni(std::string_view nameState, std::string aniClipName);  // the state shows another clip from now on
  void ChangeCumulateClipLen(std::string_view stateName, FP clipLen);   // s that the state's clip takes

  // --- speed
  void SetAniSpeed(std::string_view name, FP runsPerSecond);       // of a state. 0 means 1
  void ChangeStateSpeedAdd(std::string_view stateName, FP share);  // 0.2: 20 % faster
  void ChangeAttackSpeedAdd(FP share);                             // the same for all states of an attack

  // --- nothing here calls these
  void RemoveState(std::string_view aniName);  // if it is the current state, it runs on until another one follows
  // Lets ChangeState() change from one state to the other. false: the machine lacks one of them.
  bool CreateTransition(std::string_view nameStateFrom, std::string_view nameStateTo);
  const std::vector<Ref<AniFSMState>>& GetStates() const { return states; }
  void SetAttackAniSpeed(FP attacksPerSecond, WeaponType wpType);
  void ChangeStateSpeedMul(std::string_view stateName, FP factor);
  void ChangeAttackSpeedMul(FP factor);
  void CancelAni(std::string_view nameState, bool isCancel);  // true: the state runs, but its clip isn't shown

 protected:
  Entity& entity;     // owns ani
  AnimatorComp& ani;  // owns this
  const bool hero;    // entity is a hero

 private:
  bool Enter(AniFSMState* target);
  void OnFrameTick(FP deltaTime);
  void OnChangeState(AniFSMState* prev, AniFSMState& cur);
  bool DeathAllows(std::string_view nameState) const;

  std::vector<Ref<AniFSMState>> states;          // in the order in which they were added
  std::array<Ref<AniFSMState>, 2> _arrRawState;  // two states "RAW", so that one clip can end while the next begins
  Ref<AniFSMState> _initState, _curState, _historyState;
  bool isTerminated = false;
};

// Nothing here uses this. It is for an entity that throws flames: the end of its wind-up fires nothing, and the state
// stays until another one follows.
class AniFSMMachine_roleFire : public AniFSMMachine_entity {
 public:
  using AniFSMMachine_entity::AniFSMMachine_entity;
  void Initialize() override;
};

// A state of the machine. Enter() starts a run: AniBegin() is called, then Aning() in each frame, and AniEnd() when the
// clip's length, divided by the state's speed, has passed. The end of the run doesn't leave the state: it stays until
// AniEnd() or other code changes to another one.
class AniFSMState : public Object {
 public:
  // speedInit: ignored for the states of an attack. Their first speed makes each clip last one second.
  AniFSMState(std::string_view name, std::string aniClipName, Entity& entity, FP speedInit = 1);

  std::string Name;
  std::string AniClipName;                  // weapons change this: "GunIdle" for the state "Idle"
  AniFSMMachine_entity* Machine = nullptr;  // owns this
  int Number = 0;                           // in Machine, from 1 on
  bool mayFollowAny = false;                // ChangeState() may change to this state from each other one
  bool anyMayFollow = false;                // ChangeState() may change from this state to each other one
  bool IsOnlyCallback = false;              // the view doesn't show its clip

  // The view shows the clip of the other state until this state is left. The run goes on, and so do shots and charge.
  void ShowClipOf(AniFSMState& other);

  // --- the names of the states that may follow
  void AddTransition(std::string_view nameState);
  void RemoveTransition(std::string_view nameState) { std::erase(_listTransitions, nameState); }
  bool CanTransition(std::string_view nameState) const;

  // --- speed: 2 plays the clip in half its time. See the factors below
  FP Speed() const {
    constexpr FP least = 0.1_fp;  // however large a debuff is
    return firstSpeed * rawClipSpeed * Max(bonusSpeed, least) * extraFactor * adjustment;
  }
  void SetRawClipSpeed(FP value) { rawClipSpeed = value; }
  void AddSpeedExtra(FP share) { bonusSpeed += share; }
  void MulSpeedExtra(FP factor) { extraFactor *= factor; }
  void MulSpeedAdjust(FP factor) { adjustment *= factor; }
  void ResetSpeedAdjust() { adjustment = 1; }

  // --- a fixed length in place of the clip's. It holds for the present run. Later, only "Prepare" uses it
  void SetTime(FP seconds);
  FP Time() const;  // s. Without a fixed length for the present clip: what a run takes by the clip and Speed()

  virtual void Enter();
  void OnFrameTick(FP deltaTime);
  virtual void Exit();
  virtual FP GetClipLength() const;

 protected:
  virtual void AniBegin() {}
  virtual void Aning(FP /*percent*/) {}   // the part that has been played, from 0 to 1
  virtual void AniEnd() {}                // isn't called if the state is left early
  virtual void Tick(FP /*deltaTime*/) {}  // in each frame, after the others, also when the run is over

  // --- the present run
  bool BeginClip();  // starts a run. false: AniBegin() has left the state already
  void StartClipTimer() { runEnd = Now() + runTime; }
  void StopClipTimer() { runEnd = 0; }  // AniEnd() won't be called
  FP Now() const;                       // s, by the battle's clock
  FP runTime;                           // s that the run takes
  bool countsFromNextTick = false;      // true: runTime counts from the next tick on, so the run lasts a frame longer

  // --- what the view shows
  void ShowClip();
  AniFSMState& ShownState() { return shownInstead ? *shownInstead : *this; }  // the state whose clip is shown
  bool fades = false;                                                         // the view fades over to the clip

  // Grows when the state is left. A step that calls others compares it afterwards, since they may change the state, and
  // even enter the same state again.
  int ExitCount() const { return exitCount; }

  AnimatorComp& Ani;
  Entity& EntSelf;

 private:
  bool IsRunning() const;

  // --- the factors of the speed
  const FP firstSpeed;
  FP rawClipSpeed = 1;  // of the clip that "RAW" plays. Other states: 1
  FP bonusSpeed = 1;    // 1, and the shares that weapons, attributes and behaviour trees have added
  FP extraFactor = 1;   // nothing here changes it
  FP adjustment = 1;    // makes the clip as fast as SetAniSpeed() wants

  FP runEnd;  // by Now(). 0: no run, or its time doesn't count
  int exitCount = 0;
  Ref<AniFSMState> shownInstead;  // see ShowClipOf(). null: this state
  std::vector<std::string> _listTransitions;
  FP fixedTime = -1;          // s, of SetTime(). -1: none
  std::string fixedTimeClip;  // the clip for which it holds
};
