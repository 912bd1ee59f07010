// The states in which a hero strikes: "Skill" while he stands, "FowardSkill" and "BackSkill" while he walks.
#include "battle/entity/animation_states.h"
#include "battle/entity/facing.h"
#include "battle/entity/player.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/effects.h"
#include "core/log/diagnostic.h"

namespace {

// "Skill": a single strike, or a combo, which has several phases. The next phase follows if the player presses fire
// again while the present one runs. GetPhaseDatas() has the phases of the hero's weapon.
class StrikeState : public AniFSMState {  // old names: AniFSMState_heroSkill, and its base AniFSMState_skillPhase
 public:
  explicit StrikeState(Entity& entity) : AniFSMState("Skill", "Skill", entity) {}

  void Enter() override {
    // If the hero still rests from another strike, the end of that rest must not end this one.
    TimerSystem::Get()->RemoveDelay({this, &StrikeState::EndAfterRest});
    usualClip = AniClipName;
    weapon = EntSelf.WeaponComp->GetCurWeaponData();
    phases = EntSelf.WeaponComp->GetPhaseDatas(weapon.Get());
    phases.empty() ? BeginSingleStrike() : BeginCombo();
  }

  void Exit() override {
    EntSelf.RemoveEvent(EntityEvent::SingleAttack, {this, &StrikeState::OnFirePressed});
    AniClipName = usualClip;
    AniFSMState::Exit();
    FreeHero();
  }

  FP GetClipLength() const override { return Phase() ? Phase()->ClipLen : AniFSMState::GetClipLength(); }

 protected:
  void Tick(FP deltaTime) override {
    if (!Phase()) return;
    phaseTime += deltaTime;
    if (!Phase()->AllowMove) TurnAndLunge();
    StartDueEffects(deltaTime);
  }
  void AniEnd() override {
    if (Phase() && !Phase()->AllowMove) LungeUntil(runTime);  // the rest of the way
    if (!phases.empty() && isNextPhaseWanted) {
      ++weapon->comboPhase;
      return Phase() ? BeginPhase() : End();  // after the last phase, a press ends the combo without the rest
    }
    // The hero rests for three frames. End() is also called if he has left the state meanwhile.
    TimerSystem::Get()->AddDelayToTrrgger(Handler<FP>(this, &StrikeState::EndAfterRest), LogicFrameDeltaFP * 3);
  }

 private:
  void BeginSingleStrike() {
    const auto striking = EntSelf.WeaponComp->GetCurNearAttackData();  // or his bare hands
    if (striking) AniClipName = striking->GetAnimName("Skill");
    EntSelf.CanSlipping = false;
    BeginClip();
  }

  // A combo that was interrupted, such as by a stun, goes on with the same phase.
  void BeginCombo() {
    const auto phaseCount = std::size_t(weapon->GetPhaseCnt());
    if (phaseCount < phases.size()) phases.resize(phaseCount);  // the weapon's row has room for more
    EntSelf.AddEvent(EntityEvent::SingleAttack, {this, &StrikeState::OnFirePressed});
    BeginPhase();
  }

  const PhaseData* Phase() const {  // the present phase. null: a single strike, or the combo is over
    return weapon && weapon->comboPhase < phases.size() ? &phases[weapon->comboPhase] : nullptr;
  }

  void BeginPhase() {
    EntSelf.AllowAttack = false;
    isNextPhaseWanted = false;
    phaseStartFrame = WorldMgr::Get()->CurTick;
    if (!weapon->IsAllowMove()) EntSelf.BlockMove(BlockReason::MeleeStrike);
    EntSelf.CanSlipping = false;
    AniClipName = Phase()->AniName;
    phaseTime = lungedPart = 0;
    EntSelf.WeaponComp->UpdateAttackTarget(weapon.Get());
    BeginClip();
  }

  void OnFirePressed(const std::string&, int, const EventArgs&) {
    constexpr int tooEarly = 1;  // logic frames after the beginning of the phase
    if (WorldMgr::Get()->CurTick - phaseStartFrame > tooEarly) isNextPhaseWanted = true;
  }

  void EndAfterRest(FP) { End(); }
  void End() {
    Machine->EndSkill();
    if (weapon) weapon->comboPhase = 0;
    StopClipTimer();
    EntSelf.DispatchEvent(EntityEvent::SkillEnd, 0);
    FreeHero();
  }
  void FreeHero() {  // he can do again what a strike forbids
    EntSelf.UnblockMove(BlockReason::MeleeStrike);
    EntSelf.AllowAttack = EntSelf.CanSlipping = true;
  }

  // --- a phase moves the hero evenly along its Offset

  void TurnAndLunge() {
    if (Entity* const target = EntSelf.AttackTarget()) {
      EntSelf.AttackCtrl->RotateUpdate(target);
      EntSelf.transform->SetRotation(Rotation::Euler(0, EntSelf.AttackCtrl->GetHeroRotate(), 0));
    }
    if (runTime <= 0) {
      Diagnostic::Error("[AniFSMState_skillPhase] TickSelfMove _timeAni illegal, _timeAni = {0}", runTime);
      return;
    }
    LungeUntil(phaseTime);
  }

  // Moves the hero to where he should be `time` seconds after the phase began.
  void LungeUntil(FP time) {
    const FP part = runTime > 0 ? Min(time / runTime, 1) : FP(1);
    const FP step = part - std::exchange(lungedPart, part);
    if (step > 0) EntSelf.SelfMoveBy(EntSelf.GetOffsetPos(Phase()->Offset * step));
  }

  // The phase's effects hit. This queues each of them when its delay has passed. AttackFx() then waits for the same
  // delay again, so an effect appears after twice the time in its row.
  void StartDueEffects(FP deltaTime) {
    const PhaseData phase = *Phase();  // a copy, since a hit may end this state
    CWeaponComp& comp = *EntSelf.WeaponComp;
    for (std::size_t i = phase.FxIDList.size(); i-- > 0;) {
      const FP delay = FP(phase.DelayList[i]) / 1000;
      const bool isDueNow = phaseTime > delay && phaseTime - deltaTime <= delay;
      if (!isDueNow) continue;
      if (phase.BuffId > 0) WorldMgr::Get()->SendBuff(&EntSelf, phase.BuffId);
      comp.ClearHitInfos(*weapon);  // the effect before this one hits no more
      comp.AttackFx(*weapon, {.fx = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(phase.FxIDList[i]),
                              .startTime = phase.DelayList[i],
                              .duration = phase.DurationList[i]});
      EntSelf.UnblockMove(BlockReason::MeleeStrike);  // from now on he can walk again
    }
  }

  std::string usualClip;           // comes back when the state is left
  Ref<WeaponData> weapon;          // the hero's weapon when he began to strike. null: none
  std::vector<PhaseData> phases;   // of the combo. empty: a single strike
  int phaseStartFrame = 0;         // the logic frame in which the phase began
  FP phaseTime;                    // s since then
  FP lungedPart;                   // the part of Offset that the hero has moved along, from 0 to 1
  bool isNextPhaseWanted = false;  // fire was pressed in time
};

// "FowardSkill" and "BackSkill": strikes again if fire is pressed when the clip ends.
class DirectedSkill : public AniFSMState {
 public:
  DirectedSkill(const char* name, Entity& entity) : AniFSMState(name, name, entity) {}
  void Enter() override { countsFromNextTick = BeginClip(); }

 protected:
  void AniEnd() override {
    const auto& hero = static_cast<Player&>(EntSelf);
    const CWeaponComp& comp = *EntSelf.WeaponComp;
    const bool canStrike = !comp.IsInHandMode() || comp.CheckAttackHand();
    if (hero.Input.isInputFire && canStrike) {
      Machine->ChangeState(Name);
      return;
    }
    Machine->ResumeHistory();
    EntSelf.DispatchEvent(EntityEvent::SkillEnd, 0);
  }
};

}  // namespace

Ref<AniFSMState> MakeHeroSkillState(Entity& entity) { return Make<StrikeState>(entity); }
Ref<AniFSMState> MakeDirectedSkillState(const char* name, Entity& entity) { return Make<DirectedSkill>(name, entity); }
