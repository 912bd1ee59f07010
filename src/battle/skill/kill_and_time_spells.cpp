// Spells that react to the hero's kills, that act at intervals, and that change the whole world. The class has the name
// of the spell's script.
#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/skill/area_effects.h"
#include "battle/skill/passive_spell.h"
#include "battle/skill/skill_comp.h"
#include "battle/skill/skill_util.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "shell/events/effects.h"
#include "shell/post.h"

namespace {

// A spell that acts whenever its hero kills somebody.
class KillSpell : public CPassiveSpell {
 protected:
  void ListenToKills() { ListenToMap(EntityEvent::BeKill, {this, &KillSpell::OnBeKill}); }
  virtual void OnKill() = 0;

 private:
  void OnBeKill(const std::string&, int, const EventArgs& args) {  // who was killed, and the killer's run-time id
    const bool isOwnKill = args.size() >= 2 && args[1].As<int>() == _EntSrc->ID;
    if (isOwnKill) OnKill();
  }
};

// A kill may heal the hero. How much, and how likely, depends on his HP. An argument such as "50;20;3" gives him 3 HP
// with a chance of 20 % if he has less than 50 % of his HP. The last argument that fits counts.
class KillRateRecover : public KillSpell {
 protected:
  void OnLoad() override {
    if (!CheckArgs(1, "[CPassiveSpellKillRateRecover] OnLoad argCnt < 1", noNumbers)) return;
    _EntSrc->DataEntity->KillRateRecData.Init(mArgs);
    ListenToKills();
  }
  void OnUnLoad() override { _EntSrc->DataEntity->KillRateRecData.Reset(); }
  void OnKill() override {
    const CEntityData& heroData = *_EntSrc->DataEntity;
    const auto* const heal = heroData.KillRateRecData.FilterDataOne(heroData.GetHPPercent());
    if (!heal || RandomMgr::Get().Range(FP(0), FP(1)) >= heal->Rate) return;
    _EntSrc->BeHitAdd({.src = _EntSrc->Body(), .num = heal->Num});
  }
};

// A kill shortens the cooldown of the active skill.
class KillDecreaseActiveCD : public KillSpell {
  enum ArgIndex : std::size_t { reduction };  // ms

 protected:
  void OnLoad() override {
    if (CheckArgs(1, "[CPassiveSpellKillDecreaseActiveCD] OnLoad argCnt < 1")) ListenToKills();
  }
  void OnKill() override {
    if (_EntSrc->SkillComp->IsSkillInCD()) _EntSrc->SkillComp->AddSkillCD(-Seconds(reduction));
  }
};

// Makes the hero invincible again and again. The player sees a warning before, and the protection blinks before it
// ends.
class LoopInvincible : public CPassiveSpell {
  // In seconds. The interval is that from one warning to the next.
  enum ArgIndex : std::size_t { interval, warningTime, protectionTime, blinkingTime };

 protected:
  void OnLoad() override {
    if (CheckArgs(4, "[CPassiveSpellLoopInvincible] OnInstall argCnt < 4")) EachFrame({this, &LoopInvincible::OnTick});
  }
  void OnUnLoad() override { EndCycle(); }
  void OnModifyAttr(int idx, const std::string& text) override { ChangeArg(idx, text, "CPassiveSpellLoopInvincible"); }

 private:
  enum class State { Pre, Effect, End, Wait };  // the warning, the protection, its blinking end, and the time between

  void OnTick(FP delta) {
    TickCycle(delta);
    mTickPast += delta;
    if (mTickPast < Number(interval)) return;
    mTickPast = 0;
    EndCycle();  // if the interval is short, the last cycle may still run
    Enter(State::Pre);
    constexpr int warningFx = 4000043;
    shown = CSkillUtil::CreateEffect(warningFx, *_EntSrc);
  }

  void TickCycle(FP delta) {
    mPastTime += delta;
    switch (mState) {
      case State::Pre: {
        if (mPastTime < Number(warningTime)) return;
        Enter(State::Effect);
        mEffecting = true;
        _EntSrc->DataEntity->UpdateInvincible(true);
        RemoveShownEffect();
        constexpr int protectionFx = 3000001;
        shown = CSkillUtil::CreateEffect(protectionFx, *_EntSrc);
        break;
      }
      case State::Effect:
        if (mPastTime < Number(protectionTime)) return;
        Enter(State::End);
        if (shown) X2MBridge::Post(LMEvent_StartEffectShine{.ID = shown->ID, .Interval = 0.2_fp});
        break;
      case State::End:
        if (mPastTime < Number(blinkingTime)) return;
        if (shown) X2MBridge::Post(LMEvent_EndEffectShine{.ID = shown->ID});
        EndCycle();
        break;
      case State::Wait: break;
    }
  }

  void Enter(State state) {
    mState = state;
    mPastTime = 0;
  }
  void RemoveShownEffect() {
    if (const auto effect = std::exchange(shown, nullptr)) effect->DisposeAll();
  }
  void EndCycle() {
    Enter(State::Wait);
    RemoveShownEffect();
    if (std::exchange(mEffecting, false)) _EntSrc->DataEntity->UpdateInvincible(false);
  }

  State mState = State::Wait;
  FP mTickPast;             // s since the last cycle began
  FP mPastTime;             // s since the state began
  bool mEffecting = false;  // the hero is invincible by this spell
  Ref<EffectEntity> shown;  // the warning or the protection. Null: none, or the table lacks the effect
};

// Makes the hero invisible and invincible again and again.
class LoopInvisible : public CPassiveSpell {
  enum ArgIndex : std::size_t { visibleTime, invisibleTime };  // ms

 protected:
  void OnLoad() override {
    if (CheckArgs(2, "[CPassiveSpellLoopInvisible] OnInstall argCnt < 2")) EachFrame({this, &LoopInvisible::OnTick});
  }
  void OnUnLoad() override {
    if (mEffecting) Toggle();
  }
  void OnModifyAttr(int idx, const std::string& text) override { ChangeArg(idx, text, "CPassiveSpellLoopInvisible"); }

 private:
  void OnTick(FP delta) {
    mPastTime += delta;
    if (mPastTime < Seconds(mEffecting ? invisibleTime : visibleTime)) return;
    mPastTime = 0;
    Toggle();
  }
  void Toggle() {
    mEffecting = !mEffecting;
    _EntSrc->DataEntity->UpdateInvincible(mEffecting);
    if (_EntSrc->IsInvisible) return;  // his weapon hides him, too, and will show him again
    mEffecting ? _EntSrc->SetViewInvisible() : _EntSrc->ResumeViewVisible();
  }
  bool mEffecting = false;  // the hero is invisible by this spell
  FP mPastTime;             // s since the last change
};

// Changes the speed of the bullets of all monsters.
class MonsterBulletSpdAdd : public CPassiveSpell {
 protected:
  void OnLoad() override {
    if (!CheckArgs(1, "[CPassiveSpellMonsterBulletSpdAdd] OnInstall argCnt < 1")) return;
    AddMoveSpd = Integer(0);
    WorldMgr::Get()->MonsterBulletSpdAdd += AddMoveSpd;
  }
  void OnUnLoad() override {
    if (WorldMgr* const world = WorldMgr::Get()) world->MonsterBulletSpdAdd -= AddMoveSpd;
  }

 private:
  FP AddMoveSpd;  // the only argument, in units a second
};

// Scripts that do nothing. Their spells only change attributes.
class IgnoreObstacle : public CPassiveSpell {};
class IgnoreWater : public CPassiveSpell {};

}  // namespace

void RegisterKillAndTimeSpells(SpellClasses& classes) {
  classes.Add<KillRateRecover>("KillRateRecover");
  classes.Add<KillDecreaseActiveCD>("KillDecreaseActiveCD");
  classes.Add<LoopInvincible>("LoopInvincible");
  classes.Add<LoopInvisible>("LoopInvisible");
  classes.Add<MonsterBulletSpdAdd>("MonsterBulletSpdAdd");
  classes.Add<IgnoreObstacle>("IgnoreObstacle");
  classes.Add<IgnoreWater>("IgnoreWater");
}
