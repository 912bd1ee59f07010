#include "battle/entity/context_button.h"

#include "battle/entity/player.h"
#include "battle/skill/skill_comp.h"
#include "battle/town/town_context.h"
#include "battle/world/battle_context.h"
#include "battle/world/solo_world.h"
#include "battle/world/world_mgr.h"
#include "shell/app/sound_mgr.h"
#include "shell/do.h"
#include "shell/events/reports.h"
#include "shell/post.h"

// Without ReleaseButton(), which would ask the other things while this one is half deleted.
Interactable::~Interactable() {
  if (!heroInReach) return;
  ContextButton& button = heroInReach->contextButton;
  std::erase(button.candidates, this);
  if (button.holder == this) button.holder = nullptr;
}

void Interactable::UpdateHeroInReach(Player& hero, FP reach) {
  if (heroInReach && heroInReach.Get() != &hero) return;
  const auto isNear = [&] {  // distance < reach. All things ask this at each step, so it has to be fast
    return !(GetEntity().Position() - hero.Position()).IsLongerThan(reach - FP::FromRaw(1));
  };
  if (reach == 0 || hero.IsDead() || !isNear()) return ReleaseButton();
  if (!heroInReach) {
    heroInReach = Ref<Player>(&hero);
    hero.contextButton.candidates.push_back(this);
  }
  hero.contextButton.ChooseHolder();
}

void Interactable::ReleaseButton() {
  if (!heroInReach) return;
  const auto hero = std::exchange(heroInReach, nullptr);
  std::erase(hero->contextButton.candidates, this);
  hero->contextButton.ChooseHolder();
}

// In a friend's town, the player can't use anything.
static bool IsVisitingFriend() { return BattleContext::Get().InTown() && TownContext::Get().isVisitingFriend; }

void ContextButton::ChooseHolder() {
  Interactable* nearest = nullptr;
  std::pair<bool, FP> least;  // HasLowPriority(), distance
  const bool isVisit = IsVisitingFriend();
  for (Interactable* const thing : candidates) {
    if (isVisit || !thing->WantsButton()) continue;
    const std::pair rank(thing->HasLowPriority(), thing->GetEntity().Position().DistanceTo(hero.Position()));
    if (nearest && rank >= least) continue;
    nearest = thing;
    least = rank;
  }
  if (nearest == holder) return;
  if (Interactable* const before = std::exchange(holder, nearest)) before->OnButtonChanged(hero, false);
  // A wish of the main core has no entity of its own.
  BaseEntity* const target = holder && &holder->GetEntity() != &hero ? &holder->GetEntity() : nullptr;
  hero.OptTarget = Ref(target);
  hero.SetSkillBtnState(holder ? holder->ButtonState() : SkillBtnState::eNull);
  if (hero.IsSelf) {
    X2MBridge::Post(target ? LMEvent_ContextTarget{.entityID = target->ID, .configID = target->IDType}
                           : LMEvent_ContextTarget());
  }
  if (holder) holder->OnButtonChanged(hero, true);
}

void ContextButton::ReleaseAll() {
  while (!candidates.empty()) candidates.back()->ReleaseButton();
}

// --- a wish of the main core

namespace {

// Has no entity, so the hero himself stands in for it.
class MainCoreAction : public Interactable {
 public:
  MainCoreAction(Player& hero, SkillBtnState use, std::function<void()> press)
      : hero(hero), use(use), press(std::move(press)) {
    UpdateHeroInReach(hero, 1);  // at a distance of 0
  }

 private:
  BaseEntity& GetEntity() override { return hero; }
  SkillBtnState ButtonState() const override { return use; }
  bool HasLowPriority() const override { return true; }
  void OnButtonPress(Player&) override { DoOnMainCore(press); }

  Player& hero;
  const SkillBtnState use;
  const std::function<void()> press;
};

}  // namespace

void ContextButton::SetMainCoreAction(SkillBtnState use, std::function<void()> press) {
  DoInSoloWorld([use, press = std::move(press)] {
    WorldMgr* const world = WorldMgr::Get();
    if (Player* const host = world ? world->EntHost() : nullptr) host->contextButton.ApplyMainCoreAction(use, press);
  });
}

void ContextButton::ApplyMainCoreAction(SkillBtnState use, std::function<void()> press) {
  if (mainCoreAction) mainCoreAction->ReleaseButton();
  mainCoreAction =
      use == SkillBtnState::eNull ? nullptr : std::make_unique<MainCoreAction>(hero, use, std::move(press));
}

// --- a press

void ContextButton::Press() {
  if (IsVisitingFriend()) return ChooseHolder();
  if (!holder) return;
  const Ref<BaseEntity> keep(&holder->GetEntity());
  holder->OnButtonPress(hero);
}

void SkillComp::OnContextButton(Player& player) {
  player.ResumeVisible();
  if (player.GetSkillBtnState() == SkillBtnState::eNull) return;
  constexpr int click = 10001;  // sound
  CSoundMgr::LPlaySound(click);
  player.contextButton.Press();
}
