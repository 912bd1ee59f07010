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
// again while the present one runs.
class HeroSkill : public AniFSMState {
 public:
  explicit HeroSkill(Entity& entity) : AniFSMState("Skill", "Skill", entity) {}

  void Enter() override {
    PrevAniClipName = AniClipName;
    CWeaponComp& comp = *EntSelf.WeaponComp;
    const auto weapon = comp.GetCurWeaponData();
    PhaseList = comp.GetPhaseDatas(weapon.Get());
    if (PhaseList.empty()) {  // a single strike
      if (const auto striking = comp.GetCurNearAttackData()) AniClipName = striking->GetAnimName("Skill");
      EntSelf.CanSlipping = false;
      BeginClip();
      return;
    }
    const std::size_t count = std::size_t(weapon->GetPhaseCnt());
    if (count < PhaseList.size()) PhaseList.resize(count);  // the weapon's row has room for more
    EntSelf.AddEvent(EntityEvent::SingleAttack, {this, &HeroSkill::OnTrigAttack});
    // A combo that was interrupted, such as by a stun, goes on with the same phase. If the hero has taken another
    // weapon meanwhile, and that has fewer phases, the combo begins anew.
    OnEnterPhase(Phase() ? CurPhase : 0);
  }

  void Exit() override {
    EntSelf.RemoveEvent(EntityEvent::SingleAttack, {this, &HeroSkill::OnTrigAttack});
    AniClipName = PrevAniClipName;
    AniFSMState::Exit();
    Release();
  }

  FP GetClipLength() const override { return Phase() ? Phase()->ClipLen : AniFSMState::GetClipLength(); }

 protected:
  void Tick(FP deltaTime) override {
    if (!Phase()) return;
    TickSelfMove(deltaTime);
    TickPhaseFx(deltaTime);
  }
  void AniEnd() override {
    if (Phase() && !Phase()->AllowMove) Travel(_timeAni);  // the rest of the way
    if (!PhaseList.empty() && EnterNextPhase) {
      ++CurPhase;
      return Phase() ? OnEnterPhase(CurPhase) : OnEnd();
    }
    // The hero rests for three frames. OnEnd() is also called if he has left the state meanwhile.
    TimerSystem::Get()->AddDelayToTrrgger(Handler<FP>(this, &HeroSkill::OnEndLater), LogicFrameDeltaFP * 3);
  }

 private:
  const PhaseData* Phase() const {  // the present phase. null: a single strike, or the combo is over
    const std::size_t index = std::size_t(CurPhase);
    return index < PhaseList.size() ? &PhaseList[index] : nullptr;
  }

  void OnEnterPhase(int phaseIndex) {
    CurPhase = phaseIndex;
    EntSelf.AllowAttack = false;
    EnterNextPhase = false;
    PrevEnterPhaseTick = WorldMgr::Get()->CurTick;
    CWeaponComp& comp = *EntSelf.WeaponComp;
    const auto weapon = comp.GetCurWeaponData();
    if (weapon && !weapon->IsAllowMove()) EntSelf.BlockMove(BlockReason::MeleeStrike);
    EntSelf.CanSlipping = false;
    AniClipName = Phase()->AniName;
    PhaseTimePast = travelled = 0;
    comp.UpdateAttackTarget(weapon.Get());
    BeginClip();
  }

  // Fire was pressed.
  void OnTrigAttack(const std::string&, int, const EventArgs&) {
    constexpr int tooEarly = 1;  // logic frames after the beginning of the phase
    if (WorldMgr::Get()->CurTick - PrevEnterPhaseTick > tooEarly) EnterNextPhase = true;
  }

  void OnEndLater(FP) { OnEnd(); }
  void OnEnd() {
    Machine->EndSkill();
    CurPhase = 0;
    StopClipTimer();
    EntSelf.DispatchEvent(EntityEvent::SkillEnd, 0);
    Release();
  }
  void Release() {  // the hero can do again what a strike forbids
    EntSelf.UnblockMove(BlockReason::MeleeStrike);
    EntSelf.AllowAttack = EntSelf.CanSlipping = true;
  }

  // Moves the hero evenly along the phase's Offset, to where he should be `time` seconds after the phase began.
  void Travel(FP time) {
    const FP share = _timeAni > 0 ? Min(time / _timeAni, 1) : FP(1);
    const FP step = share - std::exchange(travelled, share);
    if (step > 0) EntSelf.SelfMoveBy(EntSelf.GetOffsetPos(Phase()->Offset * step));
  }

  // Turns the hero to his target, and lets him lunge.
  void TickSelfMove(FP deltaTime) {
    PhaseTimePast += deltaTime;
    if (Phase()->AllowMove) return;
    if (Entity* const target = EntSelf.AttackTarget()) {
      EntSelf.AttackCtrl->RotateUpdate(target);
      EntSelf.transform->SetRotation(Rotation::Euler(0, EntSelf.AttackCtrl->GetHeroRotate(), 0));
    }
    if (_timeAni <= 0) {
      Diagnostic::Error("[AniFSMState_skillPhase] TickSelfMove _timeAni illegal, _timeAni = {0}", _timeAni);
      return;
    }
    Travel(PhaseTimePast);
  }

  // The phase's effects hit. This queues each of them when its delay has passed. AttackFx() then waits for the same
  // delay again, so an effect appears after twice the time in its row.
  void TickPhaseFx(FP deltaTime) {
    const PhaseData phase = *Phase();  // a copy, since a hit may end this state
    CWeaponComp& comp = *EntSelf.WeaponComp;
    for (std::size_t i = phase.FxIDList.size(); i-- > 0;) {
      const FP delay = FP(phase.DelayList[i]) / 1000;
      const bool isDueNow = PhaseTimePast > delay && PhaseTimePast - deltaTime <= delay;
      if (!isDueNow) continue;
      const auto weapon = comp.GetCurWeaponData();
      if (!weapon) return;
      if (phase.BuffId > 0) WorldMgr::Get()->SendBuff(&EntSelf, phase.BuffId);
      comp.ClearHitInfos(*weapon);
      comp.AttackFx(*weapon, {.fxBean = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(phase.FxIDList[i]),
                              .startTime = phase.DelayList[i],
                              .duration = phase.DurationList[i]});
      EntSelf.UnblockMove(BlockReason::MeleeStrike);  // from now on he can walk again
    }
  }

  std::vector<PhaseData> PhaseList;  // of the combo. empty: a single strike
  int CurPhase = 0;                  // index of the present phase. PhaseList.size(): the combo is over
  int PrevEnterPhaseTick = 0;        // the logic frame in which the phase began
  std::string PrevAniClipName;       // comes back when the state is left
  FP PhaseTimePast;                  // s
  FP travelled;                      // the part of the phase's way that the hero has made, from 0 to 1
  bool EnterNextPhase = false;       // fire was pressed in time
};

// "FowardSkill" and "BackSkill": strikes again if fire is pressed when the clip ends.
class DirectedSkill : public AniFSMState {
 public:
  DirectedSkill(const char* name, Entity& entity) : AniFSMState(name, name, entity) {}
  void Enter() override { restartTimerNextTick = BeginClip(); }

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

Ref<AniFSMState> MakeHeroSkillState(Entity& entity) { return Make<HeroSkill>(entity); }
Ref<AniFSMState> MakeDirectedSkillState(const char* name, Entity& entity) { return Make<DirectedSkill>(name, entity); }
