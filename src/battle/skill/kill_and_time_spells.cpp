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
  void OnBeKill(const std::string&, int, const EventArgs& args) {
    if (args.size() >= 2 && args[1].As<int>() == _EntSrc->ID) OnKill();
  }
};

// A kill may heal the hero. How much, and how likely, depends on his HP. An argument such as "50;20;3"
// gives him 3 HP with a chance of 20 % if he has less than 50 % of his HP. The last argument that fits counts.
class KillRateRecover : public KillSpell {
 protected:
  void OnLoad() override {
    if (!CheckArgs(1, "[CPassiveSpellKillRateRecover] OnLoad argCnt < 1", std::string::npos)) return;
    _EntSrc->DataEntity->KillRateRecData.Init(mArgs);
    ListenToKills();
  }
  void OnUnLoad() override { _EntSrc->DataEntity->KillRateRecData.Reset(); }
  void OnKill() override {
    const CEntityData& own = *_EntSrc->DataEntity;
    const auto* const band = own.KillRateRecData.FilterDataOne(own.GetHPPercent());
    if (!band || RandomMgr::Get().Range(FP(0), FP(1)) >= band->Rate) return;
    _EntSrc->BeHitAdd({.src = _EntSrc->GoLogic.Get(), .num = band->Num});
  }
};

// A kill shortens the cooldown of the active skill. Argument: ms.
class KillDecreaseActiveCD : public KillSpell {
 protected:
  void OnLoad() override {
    if (!_EntSrc->SkillComp) {
      FailLoad("[CPassiveSpellKillDecreaseActiveCD] OnLoad m_Entity is not Entity");
    } else if (CheckArgs(1, "[CPassiveSpellKillDecreaseActiveCD] OnLoad argCnt < 1")) {
      ListenToKills();
    }
  }
  void OnKill() override {
    if (_EntSrc->SkillComp->IsSkillInCD()) _EntSrc->SkillComp->AddSkillCD(-Seconds(0));
  }
};

// Makes the hero invincible again and again. He sees a warning before, and the protection blinks before it ends.
// Arguments, in seconds: from one cycle to the next, and the length of the three states.
class LoopInvincible : public CPassiveSpell {
 protected:
  void OnLoad() override {
    if (CheckArgs(4, "[CPassiveSpellLoopInvincible] OnInstall argCnt < 4")) EachFrame({this, &LoopInvincible::OnTick});
  }
  void OnUnLoad() override { EndCycle(); }
  void OnModifyAttr(int idx, const std::string& text) override { ChangeArg(idx, text, "CPassiveSpellLoopInvincible"); }

 private:
  enum class State { Pre, Effect, End, Wait };

  void OnTick(FP delta) {
    TickCycle(delta);
    mTickPast += delta;
    if (mTickPast < Number(0)) return;
    mTickPast = 0;
    EndCycle();  // the last one may still run, if the interval is short
    Enter(State::Pre);
    constexpr int warning = 4000043;
    shown = CSkillUtil::CreateEffect(warning, *_EntSrc);
  }

  void TickCycle(FP delta) {
    mPastTime += delta;
    // Arguments 1 to 3 are the lengths of the states, in their order.
    if (mState == State::Wait || mPastTime < Number(std::size_t(mState) + 1)) return;
    switch (mState) {
      case State::Pre: {
        constexpr int protection = 3000001;
        Enter(State::Effect);
        _EntSrc->DataEntity->UpdateInvincible(mEffecting = true);
        RemoveShownEffect();
        shown = CSkillUtil::CreateEffect(protection, *_EntSrc);
        break;
      }
      case State::Effect:
        Enter(State::End);
        if (shown) X2MBridge::Post(LMEvent_StartEffectShine{.ID = shown->ID, .Interval = 0.2_fp});
        break;
      default:
        if (shown) X2MBridge::Post(LMEvent_EndEffectShine{.ID = shown->ID});
        EndCycle();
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
  FP mTickPast, mPastTime;  // s, since the last cycle and since the state began
  bool mEffecting = false;
  Ref<EffectEntity> shown;
};

// Makes the hero invisible and invincible again and again. Arguments, in ms: how long he is visible, and how long not.
class LoopInvisible : public CPassiveSpell {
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
    if (mPastTime < Seconds(mEffecting ? 1 : 0)) return;
    mPastTime = 0;
    Toggle();
  }
  void Toggle() {
    mEffecting = !mEffecting;
    _EntSrc->DataEntity->UpdateInvincible(mEffecting);
    if (_EntSrc->IsInvisible) return;  // his weapon hides him, too, and shows him again
    mEffecting ? _EntSrc->SetViewInvisible() : _EntSrc->ResumeViewVisible();
  }
  bool mEffecting = false;
  FP mPastTime;
};

// Changes the speed of the bullets of all monsters. Argument: units a second.
class MonsterBulletSpdAdd : public CPassiveSpell {
 protected:
  void OnLoad() override {
    if (!CheckArgs(1, "[CPassiveSpellMonsterBulletSpdAdd] OnInstall argCnt < 1")) return;
    WorldMgr::Get()->MonsterBulletSpdAdd += AddMoveSpd = Integer(0);
  }
  void OnUnLoad() override {
    if (WorldMgr* const world = WorldMgr::Get()) world->MonsterBulletSpdAdd -= AddMoveSpd;
  }

 private:
  FP AddMoveSpd;
};

// The table names these scripts, but they do nothing beside changing attributes.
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
