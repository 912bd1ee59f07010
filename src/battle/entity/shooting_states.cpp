// The states in which a hero shoots: "AttackPrev" while he stands, "FowardAttackPrev" and "BackAttackPrev" while he
// walks, and "AttackEnd", with which some weapons recover.
#include <algorithm>

#include "battle/combat/entity_data.h"
#include "battle/entity/animation_states.h"
#include "battle/entity/player.h"
#include "battle/skill/skill_util.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/frame_time.h"
#include "battle/world/world_mgr.h"
#include "config/good_data.h"

namespace {

int CurFrame() { return WorldMgr::Get()->CurTick; }

class HeroState : public AniFSMState {
 public:
  using AniFSMState::AniFSMState;

 protected:
  Player& Hero() const { return static_cast<Player&>(EntSelf); }
  CWeaponComp& WpComp() const { return *EntSelf.WeaponComp; }
  Ref<CarriedWeapon> CurWeapon() const { return WpComp().GetCurWeaponData(); }
};

// Shoots as long as fire is held: the first shot comes at once, the second one when the clip has run once, and then one
// after each cooldown. With some weapons, the player has to press fire for each shot (AllowLongPress is false). Then
// the state ends when he hasn't pressed for a while.
class AttackContinus : public HeroState {
 public:
  AttackContinus(const char* name, const char* clip, Entity& entity) : HeroState(name, clip, entity) {}

  void Enter() override {
    if (!BeginClip()) return;
    AllowLongPress = WpComp().IsAllowLongPress(CurWeapon().Get());
    IsInContinus = walks;
    NextAttackTime = Now() + _timeAni;  // if he stands, AniEnd() sets this
    restartTimerNextTick = !walks;
    EntSelf.AddEvent(EntityEvent::TrigAttack, {this, &AttackContinus::OnTrigAttack});
    // With some weapons, the hero stands still while a charged shot leaves.
    const bool releasesCharge = !walks && EntSelf.LastCumulatedTime > 0;
    if (releasesCharge && CurWeapon() && !CurWeapon()->IsAttackCanMove()) EntSelf.BlockMove(BlockReason::Shot);
  }

  void Exit() override {
    UnloadAttrs();
    WpComp().ShootFuncList.clear();  // queued shots are lost
    HeroState::Exit();
    EntSelf.RemoveEvent(EntityEvent::TrigAttack, {this, &AttackContinus::OnTrigAttack});
    if (!walks) EntSelf.UnblockMove(BlockReason::Shot);
  }

 protected:
  void AniBegin() override {
    const bool isBoomerangOut = !EntSelf.WeaponHolded;
    isBoomerangOut ? ExitContinus() : TrigShoot();
  }

  void Tick(FP) override {
    constexpr int framesBetweenSearches = 3;  // for the nearest target
    if (CurFrame() % framesBetweenSearches == 0) WpComp().UpdateAttackTarget(CurWeapon().Get());
    TickAttrs();
    if (AllowLongPress) {
      if (!Hero().IsTriggerFire()) return ExitContinus();
      if (IsInContinus && Now() >= NextAttackTime) Attack();
    } else {
      if (Hero().Input.isInputFire) TrigShoot();
      if (Now() > ExitPhaseTime) return ExitContinus();
    }
    if (restartTimerNextTick) StretchRun();
  }

  // The clip has run once. If fire is still held, the hero shoots on.
  void AniEnd() override {
    if (walks) return;  // he does so already
    const bool isHeld = EnterNextPhase || Hero().IsTriggerFire();
    const bool isCharge = CurWeapon() && CurWeapon()->IsCumulateWeapon();  // he has to charge for the next shot
    if (!isHeld || isCharge || !EntSelf.WeaponHolded) return ExitContinus();
    EnterNextPhase = false;
    restartTimerNextTick = false;  // still true if the clip was shorter than a frame
    IsInContinus = true;
    NextAttackTime = Now();
  }

 private:
  // CWeaponComp fires at this event, as soon as the weapon is ready. Despite the event's name, no clip has to end
  // before.
  void ReleaseShot() { EntSelf.DispatchEvent(EntityEvent::AttackPrevEnd, 0, {EventArg(CurWeapon())}); }

  void TrigShoot() {  // a shot for a press of fire
    ReleaseShot();
    PrevEnterPhaseTick = CurFrame();
    constexpr FP leastTime = 0.2_fp;  // s
    // For the first shot, _timeAni is still the time of the last run, before the hero left this state.
    ExitPhaseTime = Now() + Max(_timeAni, leastTime);
  }

  void Attack() {  // a further shot while fire is held
    if (!WpComp().CheckMP(CurWeapon().Get()) || !EntSelf.WeaponHolded) {
      ExitContinus();
      return StretchRun();  // for the next TrigShoot()
    }
    ReleaseShot();
    // While he walks, the view may show the clip of the other direction. The state of that clip is of this class, too.
    auto& shown = static_cast<AttackContinus&>(ShownState());
    if (!shown.IsLoopAnim) shown.ShowClip();
    NextAttackTime = Now() + Cooldown();
  }

  FP Cooldown() const { return WpComp().GetCD(CurWeapon().Get()); }
  void StretchRun() { _timeAni = Max(_timeAni, Cooldown()); }  // the clip's run takes at least one cooldown

  void ExitContinus() {
    UnloadAttrs();
    if (CurWeapon() && CurWeapon()->NeedAttackEnd()) {
      Machine->ForceState("AttackEnd");
    } else {
      Machine->ResumeHistory();
    }
  }

  // Comes in each frame in which fire is pressed or held.
  void OnTrigAttack(const std::string&, int, const EventArgs&) {
    if (!AllowLongPress) return;
    if (!EntSelf.WeaponHolded) return ExitContinus();
    constexpr int tooEarly = 2;  // logic frames after the first shot
    if (CurFrame() - PrevEnterPhaseTick <= tooEarly) return;
    EnterNextPhase = true;
    PrevEnterPhaseTick = CurFrame();
  }

  // --- some weapons make the hero stronger the longer he shoots, up to GetAddAttrMaxTime(). He loses all bonuses when
  // he leaves the state, even if he only starts or stops walking
  void TickAttrs() {
    const auto weapon = CurWeapon();
    if (!weapon || weapon->GetAddAttrMaxTime() == 0) return;
    if (MaxContinueTime == 0) MaxContinueTime = weapon->GetAddAttrMaxTime();
    if (AttrContinueTime > MaxContinueTime) return;
    AttrContinueTime += LogicFrameDeltaFP;
    AttrContinuePastTime += LogicFrameDeltaFP;
    if (AttrContinuePastTime < weapon->GetAddAttrInterval()) return;
    AttrContinuePastTime -= weapon->GetAddAttrInterval();
    std::vector<GoodData> bonuses;
    CSkillUtil::AddAttrsToList(weapon->GetAddAttrStr(), bonuses);
    constexpr int apply = 1;
    EntSelf.DataEntity->ApplyOrRevert(bonuses, apply);
    lstEffs.insert(lstEffs.end(), bonuses.begin(), bonuses.end());
  }
  void UnloadAttrs() {
    MaxContinueTime = AttrContinueTime = AttrContinuePastTime = 0;
    constexpr int revert = -1;
    EntSelf.DataEntity->ApplyOrRevert(std::exchange(lstEffs, {}), revert);
  }
  std::vector<GoodData> lstEffs;  // the bonuses that he has now
  FP AttrContinueTime;            // s that he has shot
  FP MaxContinueTime;             // s after which he gets no more bonuses. 0: not known yet
  FP AttrContinuePastTime;        // s since the last bonus

  const bool walks = Name != "AttackPrev";
  const bool IsLoopAnim = Name == "FowardAttackPrev";  // the clip repeats itself. false: each shot starts it again
  bool AllowLongPress = true;

  // --- for held fire
  bool IsInContinus = false;    // he shoots on. false: he stands, and the clip's first run isn't over
  FP NextAttackTime;            // by Now(), if IsInContinus
  bool EnterNextPhase = false;  // fire was held while the clip ran. AniEnd() takes this for held fire
  int PrevEnterPhaseTick = 0;   // logic frame in which fire was pressed, or in which EnterNextPhase was set

  // --- for single presses
  FP ExitPhaseTime;  // by Now(): the state ends then, unless fire is pressed before
};

// "AttackEnd": the hero recovers from a shot, and can't walk.
class AttackEndHero : public HeroState {
 public:
  explicit AttackEndHero(Entity& entity) : HeroState("AttackEnd", "AttackEnd", entity) {}
  void Enter() override {
    BeginClip();
    EntSelf.BlockMove(BlockReason::Shot);
  }
  void Exit() override {
    HeroState::Exit();
    EntSelf.UnblockMove(BlockReason::Shot);
  }

 protected:
  void AniEnd() override { Machine->ResumeHistory(); }
};

}  // namespace

std::vector<Ref<AniFSMState>> MakeHeroAttackStates(Entity& entity) {
  return {Make<AttackContinus>("AttackPrev", "AttackPrev", entity), Make<AttackEndHero>(entity),
          Make<AttackContinus>("FowardAttackPrev", "FowardAttackPrev", entity),
          MakeDirectedSkillState("FowardSkill", entity),
          // On his way back, he shows the clip for the way ahead, unless the weapon has a clip for the way back.
          Make<AttackContinus>("BackAttackPrev", "FowardAttackPrev", entity),
          MakeDirectedSkillState("BackSkill", entity), MakeHeroSkillState(entity)};
}
