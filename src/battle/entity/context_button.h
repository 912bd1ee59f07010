// The hero's context button: it picks up an item, uses the portal, fells a tree, talks, or revives a friend. At each
// step of the hero, the nearest thing in his reach gets the button.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "battle/forward.h"

enum class SkillBtnState;

// A thing that the button can be for. While it serves a hero, it is one of the candidates for his button, and the
// nearest candidate gets the button. Some things, such as merchants, serve one living hero at a time: the first who
// comes into reach, until he leaves. Others serve all: see ServesEveryHero().
class Interactable {
 public:
  virtual ~Interactable();
  Player* HeroInReach() const { return heroes.empty() ? nullptr : heroes[0].Get(); }  // the first one. null: nobody
  bool Serves(const Player& hero) const;
  void ReleaseButton();  // stops serving, for example because the thing is used up

 protected:
  // To be called at each step of each hero. Serves him if he is nearer than reach. reach 0: the thing is of no use now.
  void UpdateHeroInReach(Player& hero, FP reach);
  void StopServing(Player& hero);                 // until his next step within reach
  virtual BaseEntity& GetEntity() = 0;            // the entity whose place counts
  virtual SkillBtnState ButtonState() const = 0;  // what the button shows and does for this thing
  // True: serves all heroes in its reach, so that a friend who only stands there doesn't keep the others from using it.
  // False: serves one hero at a time.
  virtual bool ServesEveryHero() const { return false; }
  virtual bool WantsButton() const { return true; }        // false: leaves the button to the other candidates
  void OnWantsButtonChanged();                             // to be called if WantsButton() returns something else now
  virtual bool HasLowPriority() const { return false; }    // true: gets the button only if no other candidate wants it
  virtual void OnButtonChanged(Player&, bool /*gets*/) {}  // true: has got the button. false: has lost it
  virtual void OnButtonPress(Player& hero) = 0;
  // True: a press by mistake would cost the player gold, a weapon, or the rest of the map. See ContextButton::Press().
  virtual bool IsPressCostly(const Player& /*hero*/) { return false; }
  // True: a press has shown an offer with its price, and the next press accepts it.
  virtual bool IsOfferShown() const { return false; }

 private:
  friend class ContextButton;
  std::vector<Ref<Player>> heroes;  // whom it serves
};

class ContextButton {
 public:
  explicit ContextButton(Player& hero) : hero(hero) {}
  void ChooseHolder();  // gives the button to the nearest candidate
  void Press();
  void ReleaseAll();  // the hero is dead, or leaves the battle
  void OnWeaponLost(int weapon) { lostWeapons.push_back(weapon); }
  // The hero has given up this weapon since he began to press the button. Also true for a weapon that a friend has
  // given up when both have pressed for the same thing.
  bool HasJustLost(int weapon) const;

  // For things that only the main core knows, such as the animals of the ranch. They get the own hero's button if no
  // candidate wants it, and onPress is called on the main core. Replaces the last such action. eNull: there is none
  // now. To be called on the main thread.
  static void SetMainCoreAction(SkillBtnState use, std::function<void()> onPress);

 private:
  friend class Interactable;
  void ApplyMainCoreAction(SkillBtnState use, std::function<void()> onPress);
  bool IsPressQuick() const;      // a press now would come soon after the last one
  void RememberPress(int thing);  // the ID of its entity

  Player& hero;                                  // owns this
  std::unique_ptr<Interactable> mainCoreAction;  // see SetMainCoreAction(). null: none
  std::vector<Interactable*> candidates;         // the things that serve the hero. They remove themselves
  Interactable* holder = nullptr;                // the candidate that has the button. null: none

  // --- the last press that wasn't ignored, by this hero or by a friend. All devices of a team have the same
  int pressedThing = 0;          // the ID of its entity. 0: the button hasn't been pressed yet
  FP pressTime;                  // s, of WorldMgr::CurTime()
  std::vector<int> lostWeapons;  // ids; since the first of several quick presses
};
