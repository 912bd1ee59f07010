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
    const int killerID = args[1].As<int>();
    if (killerID == hero->ID) OnKill();
  }
};

// A kill may heal the hero. An argument such as "50;20;3" gives him 3 HP with a chance of 20 % if he has less than 50 %
// of his HP. There may be several arguments, for other HP. The last one that fits counts.
class KillRateRecover : public KillSpell {
 protected:
  void OnLoad() override {
    if (!CheckArgs(1, "[CPassiveSpellKillRateRecover] OnLoad argCnt < 1", noNumbers)) return;
    bands.Init(mArgs);
    ListenToKills();
  }
  void OnKill() override {
    const auto* const heal = bands.FilterDataOne(hero->DataEntity->GetHPPercent());
    if (!heal || RandomMgr::Get().Range(FP(0), FP(1)) >= heal->Rate) return;
    hero->BeHitAdd({.src = hero->Body(), .num = heal->Num});
  }

 private:
  KillRateRecoverData bands;
};

// A kill shortens the cooldown of the active skill.
class KillDecreaseActiveCD : public KillSpell {
  enum ArgIndex : std::size_t { reduction };  // ms

 protected:
  void OnLoad() override {
    if (CheckArgs(1, "[CPassiveSpellKillDecreaseActiveCD] OnLoad argCnt < 1")) ListenToKills();
  }
  void OnKill() override {
    if (hero->SkillComp->IsSkillInCD()) hero->SkillComp->AddSkillCD(-Seconds(reduction));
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
  void OnUnLoad() override { EndProtection(); }
  void OnModifyAttr(int idx, const std::string& text) override { ChangeArg(idx, text, "CPassiveSpellLoopInvincible"); }

 private:
  enum class State { Waiting, Warning, Protected, Blinking };  // in this order. Blinking: he is still protected

  void OnTick(FP delta) {
    UpdateState(delta);
    sinceLastWarning += delta;
    if (sinceLastWarning >= Number(interval)) Warn();
  }

  void Warn() {
    EndProtection();  // if the interval is short, he may still be protected
    Enter(State::Warning);
    sinceLastWarning = 0;
    constexpr int warningFx = 4000043;
    shown = CSkillUtil::CreateEffect(warningFx, *hero);
  }

  void UpdateState(FP delta) {
    inState += delta;
    if (state == State::Warning && inState >= Number(warningTime)) {
      Protect();
    } else if (state == State::Protected && inState >= Number(protectionTime)) {
      Enter(State::Blinking);
      if (shown) X2MBridge::Post(LMEvent_StartEffectShine{.ID = shown->ID, .Interval = 0.2_fp});
    } else if (state == State::Blinking && inState >= Number(blinkingTime)) {
      if (shown) X2MBridge::Post(LMEvent_EndEffectShine{.ID = shown->ID});
      EndProtection();
    }
  }

  void Protect() {
    Enter(State::Protected);
    hero->DataEntity->UpdateInvincible(true);
    RemoveShownEffect();
    constexpr int protectionFx = 3000001;
    shown = CSkillUtil::CreateEffect(protectionFx, *hero);
  }

  void EndProtection() {
    const bool wasProtected = state == State::Protected || state == State::Blinking;
    Enter(State::Waiting);
    RemoveShownEffect();
    if (wasProtected) hero->DataEntity->UpdateInvincible(false);
  }

  void Enter(State next) {
    state = next;
    inState = 0;
  }
  void RemoveShownEffect() {
    if (const auto old = std::exchange(shown, nullptr)) old->DisposeAll();
  }

  State state = State::Waiting;
  FP inState;               // s since the state began
  FP sinceLastWarning;      // s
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
    if (isInvisible) Toggle();
  }
  void OnModifyAttr(int idx, const std::string& text) override { ChangeArg(idx, text, "CPassiveSpellLoopInvisible"); }

 private:
  void OnTick(FP delta) {
    sinceLastChange += delta;
    if (sinceLastChange < Seconds(isInvisible ? invisibleTime : visibleTime)) return;
    sinceLastChange = 0;
    Toggle();
  }
  void Toggle() {
    isInvisible = !isInvisible;
    hero->DataEntity->UpdateInvincible(isInvisible);
    if (hero->IsInvisible) return;  // his weapon hides him, too, and will show him again
    isInvisible ? hero->SetViewInvisible() : hero->ResumeViewVisible();
  }
  bool isInvisible = false;  // by this spell
  FP sinceLastChange;        // s
};

// Changes the speed of the bullets of all monsters.
class MonsterBulletSpdAdd : public CPassiveSpell {
 protected:
  void OnLoad() override {
    if (!CheckArgs(1, "[CPassiveSpellMonsterBulletSpdAdd] OnInstall argCnt < 1")) return;
    addedSpeed = Integer(0);
    WorldMgr::Get()->MonsterBulletSpdAdd += addedSpeed;
  }
  void OnUnLoad() override {
    if (WorldMgr* const world = WorldMgr::Get()) world->MonsterBulletSpdAdd -= addedSpeed;
  }

 private:
  FP addedSpeed;  // the only argument, in m a second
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
