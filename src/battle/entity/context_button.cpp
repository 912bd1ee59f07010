#include "battle/entity/context_button.h"

#include <algorithm>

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

// Doesn't call ReleaseButton(), since that would call OnButtonChanged() of this object, which is half deleted already.
Interactable::~Interactable() {
  for (const auto& hero : heroes) {
    ContextButton& button = hero->contextButton;
    std::erase(button.candidates, this);
    if (button.holder == this) button.holder = nullptr;
  }
}

bool Interactable::Serves(const Player& hero) const {
  return std::ranges::any_of(heroes, [&](const auto& served) { return served.Get() == &hero; });
}

void Interactable::UpdateHeroInReach(Player& hero, FP reach) {
  const bool isServed = Serves(hero);
  const bool servesAnother = !isServed && !heroes.empty() && !ServesEveryHero();
  if (servesAnother) return;
  const auto isNear = [&] {  // distance < reach, but without a square root: all things ask this at each step
    constexpr FP tiny = FP::FromRaw(1);
    return !(GetEntity().Position() - hero.Position()).IsLongerThan(reach - tiny);
  };
  if (reach == 0) return ReleaseButton();  // no hero can use the thing now
  if (hero.IsDead() || !isNear()) return StopServing(hero);
  if (!isServed) {
    heroes.emplace_back(&hero);
    hero.contextButton.candidates.push_back(this);
  }
  hero.contextButton.ChooseHolder();
}

void Interactable::StopServing(Player& hero) {
  if (std::erase(heroes, Ref(&hero)) == 0) return;
  std::erase(hero.contextButton.candidates, this);
  hero.contextButton.ChooseHolder();
}

void Interactable::ReleaseButton() {
  while (!heroes.empty()) StopServing(*Ref(heroes[0]));
}

void Interactable::OnWantsButtonChanged() {
  for (const auto& hero : std::vector(heroes)) hero->contextButton.ChooseHolder();
}

// In a friend's town, the player can't use anything.
static bool IsVisitingFriend() { return BattleContext::Get().InTown() && TownContext::Get().isVisitingFriend; }

void ContextButton::ChooseHolder() {
  // --- the best candidate. The smallest rank wins
  Interactable* best = nullptr;
  std::pair<bool, FP> bestRank;  // HasLowPriority(), distance
  const bool isVisit = IsVisitingFriend();
  for (Interactable* const thing : candidates) {
    if (isVisit || !thing->WantsButton()) continue;
    const std::pair rank(thing->HasLowPriority(), thing->GetEntity().Position().DistanceTo(hero.Position()));
    if (best && rank >= bestRank) continue;
    best = thing;
    bestRank = rank;
  }
  if (best == holder) return;

  // --- gets the button
  if (Interactable* const before = std::exchange(holder, best)) before->OnButtonChanged(hero, false);  // loses it
  // An action of the main core has no entity, and gives the hero himself.
  BaseEntity* const target = holder && &holder->GetEntity() != &hero ? &holder->GetEntity() : nullptr;
  hero.OptTarget = Ref(target);
  hero.SetSkillBtnState(holder ? holder->ButtonState() : SkillBtnState::eNull);
  if (hero.IsSelf) {
    X2MBridge::Post(target ? LMEvent_ContextTarget{.entityID = target->ID, .configID = target->IDType}
                           : LMEvent_ContextTarget());
  }
  if (holder) holder->OnButtonChanged(hero, true);  // gets it
}

void ContextButton::ReleaseAll() {
  while (!candidates.empty()) candidates.back()->StopServing(hero);
}

// --- an action of the main core

namespace {

// Has no entity, so the hero himself stands in for it.
class MainCoreAction : public Interactable {
 public:
  MainCoreAction(Player& hero, SkillBtnState use, std::function<void()> onPress)
      : hero(hero), use(use), onPress(std::move(onPress)) {
    constexpr FP anyReach = 1;  // the distance is 0
    UpdateHeroInReach(hero, anyReach);
  }

 private:
  BaseEntity& GetEntity() override { return hero; }
  SkillBtnState ButtonState() const override { return use; }
  bool HasLowPriority() const override { return true; }
  void OnButtonPress(Player&) override { DoOnMainCore(onPress); }

  Player& hero;
  const SkillBtnState use;
  const std::function<void()> onPress;
};

}  // namespace

// A main core action is for things that only the main core knows, such as the animals of the ranch.
void ContextButton::SetMainCoreAction(SkillBtnState use, std::function<void()> onPress) {
  DoInSoloWorld([use, onPress = std::move(onPress)] {
    WorldMgr* const world = WorldMgr::Get();
    if (Player* const host = world ? world->EntHost() : nullptr) host->contextButton.ApplyMainCoreAction(use, onPress);
  });
}

void ContextButton::ApplyMainCoreAction(SkillBtnState use, std::function<void()> onPress) {
  if (mainCoreAction) mainCoreAction->ReleaseButton();
  mainCoreAction = nullptr;
  if (use != SkillBtnState::eNull) mainCoreAction = std::make_unique<MainCoreAction>(hero, use, std::move(onPress));
}

// --- a press

bool ContextButton::HasJustLost(int weapon) const {
  for (const Player* const player : WorldMgr::Get()->GetPlayers()) {
    const ContextButton& button = player->contextButton;
    const bool hasPressedForSame = button.pressedThing == pressedThing;  // always true for this hero
    if (hasPressedForSame && std::ranges::find(button.lostWeapons, weapon) != button.lostWeapons.end()) return true;
  }
  return false;
}

bool ContextButton::IsPressQuick() const {
  constexpr FP quick = 0.5_fp;  // s
  return pressedThing != 0 && WorldMgr::Get()->CurTime() - pressTime < quick;
}

void ContextButton::RememberPress(int thing) {
  if (!IsPressQuick()) lostWeapons.clear();
  pressedThing = thing;
  pressTime = WorldMgr::Get()->CurTime();
}

// Many players tap twice. If the first tap uses a thing up, the next thing has the button at the second tap. That tap
// is ignored if it would be costly. It doesn't count as a press of the next thing either, or a third tap would use it.
// If the first tap shows an offer, the player can't have read it at the second tap. So that tap is ignored, too.
//
// In a team, two players may tap for the same thing, and the later tap comes when the thing is used up. So the first
// tap counts for both.
void ContextButton::Press() {
  if (IsVisitingFriend()) return ChooseHolder();  // nothing can be used there, so this takes the button away
  if (!holder) return;
  const Ref<BaseEntity> thing(&holder->GetEntity());  // kept, since the press may use the thing up
  const bool isNextThing = thing->ID != pressedThing;
  const bool mayBeMistake = holder->IsOfferShown() || (isNextThing && holder->IsPressCostly(hero));
  if (IsPressQuick() && mayBeMistake) return;
  RememberPress(thing->ID);
  for (const auto& served : holder->heroes) {
    ContextButton& button = served->contextButton;
    if (button.holder == holder && !button.IsPressQuick()) button.RememberPress(thing->ID);
  }
  holder->OnButtonPress(hero);
}

void SkillComp::OnContextButton(Player& player) {
  player.ResumeVisible();
  if (player.GetSkillBtnState() == SkillBtnState::eNull) return;
  constexpr int clickSound = 10001;
  if (player.IsSelf) CSoundMgr::LPlaySound(clickSound);
  player.contextButton.Press();
}
