#include "battle/entity/context_button.h"

#include "battle/entity/player.h"
#include "battle/skill/skill_comp.h"
#include "battle/town/town_run.h"
#include "battle/world/battle_run.h"
#include "battle/world/change_world.h"
#include "battle/world/world_mgr.h"
#include "shell/app/sound_mgr.h"
#include "shell/do.h"
#include "shell/events/reports.h"
#include "shell/post.h"

// Without Withdraw(), which would ask the other things while this one is half deleted.
ContextThing::~ContextThing() {
  if (!served) return;
  ContextButton& button = served->Button;
  std::erase(button.things, this);
  if (button.holder == this) button.holder = nullptr;
}

void ContextThing::Serve(Player& hero, FP reach) {
  if (served && served.Get() != &hero) return;
  const auto isNear = [&] {  // distance < reach. All things ask this at each step, so it has to be fast
    return !(Thing().Position() - hero.Position()).IsLongerThan(reach - FP::FromRaw(1));
  };
  if (reach == 0 || hero.IsDead() || !isNear()) return Withdraw();
  if (!served) {
    served = Ref<Player>(&hero);
    hero.Button.things.push_back(this);
  }
  hero.Button.Choose();
}

void ContextThing::Withdraw() {
  if (!served) return;
  const auto hero = std::exchange(served, nullptr);
  std::erase(hero->Button.things, this);
  hero->Button.Choose();
}

// In a friend's town, the player can't use anything.
static bool IsVisit() { return BattleContext::Get().InTown() && TownContext::Get().isVisitingFriend; }

void ContextButton::Choose() {
  ContextThing* nearest = nullptr;
  std::pair<bool, FP> least;  // ComesLast(), distance
  const bool isVisit = IsVisit();
  for (ContextThing* const thing : things) {
    if (isVisit || !thing->WantsButton()) continue;
    const std::pair rank(thing->ComesLast(), thing->Thing().Position().DistanceTo(hero.Position()));
    if (nearest && rank >= least) continue;
    nearest = thing;
    least = rank;
  }
  if (nearest == holder) return;
  if (ContextThing* const before = std::exchange(holder, nearest)) before->OnButton(hero, false);
  // A wish of the main core has no entity of its own.
  BaseEntity* const target = holder && &holder->Thing() != &hero ? &holder->Thing() : nullptr;
  hero.OptTarget = Ref(target);
  hero.SetSkillBtnState(holder ? holder->Use() : SkillBtnState::eNull);
  if (hero.IsSelf) {
    X2MBridge::Post(target ? LMEvent_ContextTarget{.entityID = target->ID, .configID = target->IDType}
                           : LMEvent_ContextTarget());
  }
  if (holder) holder->OnButton(hero, true);
}

void ContextButton::WithdrawAll() {
  while (!things.empty()) things.back()->Withdraw();
}

// --- a wish of the main core

namespace {

// Has no entity, so the hero himself stands in for it.
class MainCoreWish : public ContextThing {
 public:
  MainCoreWish(Player& hero, SkillBtnState use, std::function<void()> press)
      : hero(hero), use(use), press(std::move(press)) {
    Serve(hero, 1);  // at a distance of 0
  }

 private:
  BaseEntity& Thing() override { return hero; }
  SkillBtnState Use() const override { return use; }
  bool ComesLast() const override { return true; }
  void OnPress(Player&) override { DoOnMainCore(press); }

  Player& hero;
  const SkillBtnState use;
  const std::function<void()> press;
};

}  // namespace

void ContextButton::Wish(SkillBtnState use, std::function<void()> press) {
  DoInSoloWorld([use, press = std::move(press)] {
    WorldMgr* const world = WorldMgr::Get();
    if (Player* const host = world ? world->EntHost() : nullptr) host->Button.Grant(use, press);
  });
}

void ContextButton::Grant(SkillBtnState use, std::function<void()> press) {
  if (wish) wish->Withdraw();
  wish = use == SkillBtnState::eNull ? nullptr : std::make_unique<MainCoreWish>(hero, use, std::move(press));
}

// --- a press

void ContextButton::Press() {
  if (IsVisit()) return Choose();
  if (!holder) return;
  const Ref<BaseEntity> keep(&holder->Thing());
  holder->OnPress(hero);
}

void SkillComp::OnContextButton(Player& player) {
  player.ResumeVisible();
  if (player.GetSkillBtnState() == SkillBtnState::eNull) return;
  constexpr int click = 10001;  // sound
  CSoundMgr::LPlaySound(click);
  player.Button.Press();
}
