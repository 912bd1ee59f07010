#include "battle/entity/context_button.h"

#include "battle/entity/player.h"

ContextThing::~ContextThing() {  // after its end it only has to be forgotten
  if (!served) return;
  ContextButton& button = served->Button;
  std::erase(button.things, this);
  if (button.holder == this) button.holder = nullptr;
}

void ContextThing::Serve(Player& hero, bool reached) {
  if (served && served.Get() != &hero) return;
  if (!reached || hero.IsDead()) return Withdraw();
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

void ContextButton::Choose() {
  ContextThing* nearest = nullptr;
  FP least;
  for (ContextThing* const thing : things) {
    if (!thing->WantsButton()) continue;
    const FP distance = thing->Thing().Position().DistanceTo(hero.Position());
    if (nearest && distance >= least) continue;
    nearest = thing;
    least = distance;
  }
  if (nearest == holder) return;
  if (ContextThing* const before = std::exchange(holder, nearest)) before->OnButton(hero, false);
  hero.OptTarget = holder ? Ref(&holder->Thing()) : nullptr;
  const SkillBtnState use = holder ? holder->Use() : SkillBtnState::eNull;
  if (hero.GetSkillBtnState() != use) hero.SetSkillBtnState(use);
  if (holder) holder->OnButton(hero, true);
}

void ContextButton::WithdrawAll() {
  while (!things.empty()) things.back()->Withdraw();
}
