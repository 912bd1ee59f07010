// The hero's context button. It belongs to the nearest of all things that he can reach, and is asked again at each of
// his steps: an item, the portal, a fallen friend, whatever there is to operate.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "battle/forward.h"

enum class SkillBtnState;

// A thing for the button. It serves one hero at a time, with or without his button, and nobody who is dead.
class ContextThing {
 public:
  virtual ~ContextThing();
  Player* Served() const { return served ? served.Get() : nullptr; }
  void Withdraw();  // from its hero: he left it, used it up, or it ended

 protected:
  void Serve(Player& hero, FP reach);                // at each step of each hero; 0 while it is of no use
  virtual BaseEntity& Thing() = 0;                   // where it is
  virtual SkillBtnState Use() const = 0;             // what the button does with it
  virtual bool WantsButton() const { return true; }  // else it keeps its hero without
  virtual bool ComesLast() const { return false; }   // when nothing else wants it, however near it is
  virtual void OnButton(Player&, bool /*gets*/) {}   // the button has become its, or is no longer
  virtual void OnPress(Player& hero) = 0;

 private:
  friend class ContextButton;
  Ref<Player> served;
};

class ContextButton {
 public:
  explicit ContextButton(Player& hero) : hero(hero) {}
  void Choose();
  void Press();
  void WithdrawAll();  // he fell, or left the battle

  // For what only the main core knows of, as the animals of the ranch: it has the own hero's button when nothing else
  // wants it, and a press is done on the main core. It replaces the wish before; eNull is none. Main thread.
  static void Wish(SkillBtnState use, std::function<void()> press);

 private:
  friend class ContextThing;
  void Grant(SkillBtnState use, std::function<void()> press);

  Player& hero;  // owns this
  std::unique_ptr<ContextThing> wish;
  std::vector<ContextThing*> things;  // that serve him; each leaves before it ends
  ContextThing* holder = nullptr;
};
