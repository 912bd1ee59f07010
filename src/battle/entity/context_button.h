// The hero's context button: it picks up an item, opens the portal, fells a tree, talks, or revives a friend. With each
// step of the hero, the nearest of the things in his reach gets the button.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "battle/forward.h"

enum class SkillBtnState;

// A thing that the button can be for. It serves one living hero at a time: the first who comes into reach, until he
// leaves. If something else is nearer to him, that has his button, but this thing still serves him.
class Interactable {
 public:
  virtual ~Interactable();
  Player* HeroInReach() const { return heroInReach ? heroInReach.Get() : nullptr; }  // null: nobody is in reach
  void ReleaseButton();  // stops serving: the hero has left, or the thing is used up

 protected:
  // To be called at each step of each hero. Serves him if he is nearer than reach. reach 0: the thing is of no use now.
  void UpdateHeroInReach(Player& hero, FP reach);
  virtual BaseEntity& GetEntity() = 0;                     // the entity with its place
  virtual SkillBtnState ButtonState() const = 0;           // what the button shows and does
  virtual bool WantsButton() const { return true; }        // false: serves its hero, but leaves the button to others
  virtual bool HasLowPriority() const { return false; }    // true: gets the button only if no other thing wants it
  virtual void OnButtonChanged(Player&, bool /*gets*/) {}  // has got the button. false: has lost it
  virtual void OnButtonPress(Player& hero) = 0;

 private:
  friend class ContextButton;
  Ref<Player> heroInReach;  // null: nobody
};

class ContextButton {
 public:
  explicit ContextButton(Player& hero) : hero(hero) {}
  void ChooseHolder();  // gives the button to the nearest thing
  void Press();
  void ReleaseAll();  // the hero is dead, or leaves the battle

  // For things that only the main core knows, such as the animals of the ranch. They get the own hero's button if
  // nothing else wants it, and press() runs on the main core. A new wish replaces the last one; eNull only takes that
  // back. Main thread.
  static void SetMainCoreAction(SkillBtnState use, std::function<void()> press);

 private:
  friend class Interactable;
  void ApplyMainCoreAction(SkillBtnState use, std::function<void()> press);

  Player& hero;                                  // owns this
  std::unique_ptr<Interactable> mainCoreAction;  // of the main core. null: none
  std::vector<Interactable*> candidates;         // all that serve the hero. Each removes itself before it is deleted
  Interactable* holder = nullptr;                // the thing that has the button. null: none
};
