// The states in which a hero shoots: "AttackPrev" while he stands, "FowardAttackPrev" and "BackAttackPrev" while he
// walks, and "AttackEnd", with which some weapons recover.
#include <algorithm>

#include "battle/combat/entity_data.h"
#include "battle/entity/animation_states.h"
#include "battle/entity/player.h"
#include "battle/skill/skill_util.h"
#include "battle/weapon/hero_weapon.h"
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

// The three states in which a hero shoots.
//
// With most weapons, he shoots as long as fire is held: the first shot comes at once, the second one when the clip has
// run once, and then one after each cooldown. If the gun isn't ready by then, the shot comes as soon as it is. With the
// others, the player has to press fire for each shot (shootsWhileHeld is false). Then the state ends when he hasn't
// pressed for a while.
//
// A charged shot leaves when the weapon has cooled down. The state lasts until then, since its end drops queued shots.
class ShootingState : public HeroState {  // old name: AniFSMState_attackContinus
 public:
  ShootingState(const char* name, const char* clip, Entity& entity) : HeroState(name, clip, entity) {}

  void Enter() override {
    if (!BeginClip()) return;
    shootsWhileHeld = WpComp().IsAllowLongPress(CurWeapon().Get());
    countsFromNextTick = !walks;
    isFirstRun = !walks;
    nextShotTime = Now() + runTime;  // if he stands, AniEnd() sets this
    EntSelf.AddEvent(EntityEvent::TrigAttack, {this, &ShootingState::OnFireHeld});
    // With some weapons, the hero stands still while a charged shot leaves.
    const bool releasesCharge = !walks && EntSelf.LastCumulatedTime > 0;
    if (releasesCharge && CurWeapon() && !CurWeapon()->IsAttackCanMove()) EntSelf.BlockMove(BlockReason::Shot);
  }

  void Exit() override {
    LoseBonuses();
    if (CurWeapon()) CurWeapon()->queuedShots = 0;  // they are lost
    HeroState::Exit();
    EntSelf.RemoveEvent(EntityEvent::TrigAttack, {this, &ShootingState::OnFireHeld});
    if (!walks) EntSelf.UnblockMove(BlockReason::Shot);
  }

 protected:
  void AniBegin() override {
    const bool isBoomerangOut = !EntSelf.WeaponHolded;
    isBoomerangOut ? Leave() : ShootForPress();
  }

  void Tick(FP) override {
    constexpr int framesBetweenSearches = 3;  // for the nearest target
    if (CurFrame() % framesBetweenSearches == 0) WpComp().UpdateAttackTarget(CurWeapon().Get());
    TickBonuses();
    const bool isChargedShotQueued = NeedsCharge() && CurWeapon()->queuedShots > 0;
    if (shootsWhileHeld) {
      if (!Hero().IsTriggerFire() && !isChargedShotQueued) return Leave();
      if (!isFirstRun && Now() >= nextShotTime) ShootAgain();
    } else {
      if (Hero().Input.isInputFire) ShootForPress();
      if (Now() > lastTimeForPress && !isChargedShotQueued) return Leave();
    }
    if (countsFromNextTick) StretchRun();  // this is the first tick, and the run's time counts from now on
  }

  // If the hero stands, the clip has run once. He shoots on if fire is still held.
  void AniEnd() override {
    if (walks) return;  // he shoots on already
    const bool isHeld = wasHeld || Hero().IsTriggerFire();
    if (!isHeld || NeedsCharge() || !EntSelf.WeaponHolded) return Leave();
    wasHeld = false;
    countsFromNextTick = false;  // still true if the clip was shorter than a frame
    isFirstRun = false;
    nextShotTime = Now();
  }

 private:
  // --- shots. CWeaponComp fires at the event AttackPrevEnd, as soon as the weapon is ready. Despite the event's name,
  // no clip has to end before
  void ReleaseShot() { EntSelf.DispatchEvent(EntityEvent::AttackPrevEnd, 0, {EventArg(CurWeapon())}); }

  void ShootForPress() {
    ReleaseShot();
    lastPressFrame = CurFrame();
    constexpr FP leastTime = 0.2_fp;  // s
    // For the first shot, runTime is still that of the last run, before the hero left this state.
    lastTimeForPress = Now() + Max(runTime, leastTime);
  }

  void ShootAgain() {  // while fire is held
    if (!WpComp().CheckMP(CurWeapon().Get()) || !EntSelf.WeaponHolded) {
      Leave();
      return StretchRun();  // the next ShootForPress() reads runTime
    }
    if (!IsGunReady()) return;  // tries again in the next frame, and not only after another cooldown
    ReleaseShot();
    // While he walks, the view may show the clip of the other direction. The state of that clip is of this class, too.
    auto& shown = static_cast<ShootingState&>(ShownState());
    if (!shown.repeatsClip) shown.ShowClip();
    nextShotTime = Now() + Cooldown();
  }

  bool IsGunReady() const {  // false: the gun waits for something, such as the end of its bullets
    const auto weapon = CurWeapon();
    return !weapon || weapon->WpType != WeaponType::Gun || weapon->HeroWeapon->AttackCondition();
  }
  bool NeedsCharge() const { return CurWeapon() && CurWeapon()->IsCumulateWeapon(); }  // before each shot
  FP Cooldown() const { return WpComp().GetCD(CurWeapon().Get()); }
  void StretchRun() { runTime = Max(runTime, Cooldown()); }  // the clip's run takes at least one cooldown

  void Leave() {
    if (CurWeapon() && CurWeapon()->NeedAttackEnd()) {
      Machine->ForceState("AttackEnd");
    } else {
      Machine->ResumeHistory();
    }
  }

  // "TrigAttack" comes in each frame in which fire is pressed or held.
  void OnFireHeld(const std::string&, int, const EventArgs&) {
    if (!shootsWhileHeld) return;
    if (!EntSelf.WeaponHolded) return Leave();
    constexpr int tooEarly = 2;  // logic frames
    if (CurFrame() - lastPressFrame <= tooEarly) return;
    wasHeld = true;
    lastPressFrame = CurFrame();
  }

  // --- some weapons make the hero stronger the longer he shoots, up to GetAddAttrMaxTime(). He loses all bonuses when
  // he leaves the state, even if he only starts or stops walking
  void TickBonuses() {
    const auto weapon = CurWeapon();
    if (!weapon || weapon->GetAddAttrMaxTime() == 0) return;
    if (maxBonusTime == 0) maxBonusTime = weapon->GetAddAttrMaxTime();
    if (bonusTime > maxBonusTime) return;
    bonusTime += LogicFrameDeltaFP;
    timeSinceBonus += LogicFrameDeltaFP;
    if (timeSinceBonus < weapon->GetAddAttrInterval()) return;
    timeSinceBonus -= weapon->GetAddAttrInterval();
    std::vector<GoodData> added;
    CSkillUtil::AddAttrsToList(weapon->GetAddAttrStr(), added);
    const KeepShares ofMaxHpAndEnergy(*EntSelf.DataEntity);
    EntSelf.DataEntity->ApplyOrRevert(added, CEntityData::apply);
    bonuses.insert(bonuses.end(), added.begin(), added.end());
  }
  void LoseBonuses() {
    maxBonusTime = bonusTime = timeSinceBonus = 0;
    const KeepShares ofMaxHpAndEnergy(*EntSelf.DataEntity);
    EntSelf.DataEntity->ApplyOrRevert(std::exchange(bonuses, {}), CEntityData::revert);
  }
  std::vector<GoodData> bonuses;  // that he has now
  FP bonusTime;                   // s that he has shot
  FP maxBonusTime;                // s after which he gets no more bonuses. 0: not known yet
  FP timeSinceBonus;              // s since the last bonus

  const bool walks = Name != "AttackPrev";
  const bool repeatsClip = Name == "FowardAttackPrev";  // false: each shot starts the clip again
  bool shootsWhileHeld = true;

  // --- for held fire
  bool isFirstRun = false;  // he stands, and the second shot comes at the end of the clip's first run
  FP nextShotTime;          // by Now(), after the first run
  bool wasHeld = false;     // during the first run. AniEnd() takes this for held fire
  int lastPressFrame = 0;   // logic frame in which fire was pressed, or in which wasHeld was set

  // --- for single presses
  FP lastTimeForPress;  // by Now(): the state ends then, unless fire is pressed before
};

// "AttackEnd": the hero recovers from a shot, and can't walk.
class RecoveryState : public HeroState {  // old name: AniFSMState_attackEndHero
 public:
  explicit RecoveryState(Entity& entity) : HeroState("AttackEnd", "AttackEnd", entity) {}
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
  return {Make<ShootingState>("AttackPrev", "AttackPrev", entity), Make<RecoveryState>(entity),
          Make<ShootingState>("FowardAttackPrev", "FowardAttackPrev", entity),
          MakeDirectedSkillState("FowardSkill", entity),
          // Without a weapon that has a clip for the way back, he shows the clip for the way ahead.
          Make<ShootingState>("BackAttackPrev", "FowardAttackPrev", entity),
          MakeDirectedSkillState("BackSkill", entity), MakeHeroSkillState(entity)};
}
