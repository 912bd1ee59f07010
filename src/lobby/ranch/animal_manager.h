// The player's own animals and droppings in the town, and what the hero can do with them: feed the animal that he
// stands at, reap it when it has grown, pick up a dropping, or hatch an egg. Main thread.
#pragma once

#include <optional>

#include "lobby/ranch/animal_views.h"

class BaseEntityView;
enum class SkillBtnState;
struct TMsgResPastureReap;

class RL_Lobby_AnimalManager : public RanchHerd {
 public:
  static RL_Lobby_AnimalManager& Instance();

  void UpdateNearest(const BaseEntityView& hero);  // finds what the hero stands at. In each frame, except during visits
  void SetNUll();                                  // the hero stands at nothing here
  void Deactivate();                               // the same, and takes back the hero's button
  void UpdateDroppingLabel() const;                // moves the name over the dropping

  static bool FeedAnimal(int item, int cell);  // feeds the animal at the hero; false: there is none
  RL_Lobby_Animal* GetNearestAnimal() const { return nearestAnimal ? nearestAnimal.Get() : nullptr; }

  // --- presses of the hero's button
  static void OnRangeLandOperation(std::optional<int> slot);  // reaps this animal; empty: picks up a dropping
  static void OnGrazy();                                      // opens the choice of an egg

  // --- replies of the server
  void OnPickUpShit();
  void OnPastureReap(const TMsgResPastureReap& reaped);

  // --- nothing here calls these
  bool IsNearestAnimalExist() const { return bool(nearestAnimal); }

 private:
  struct ButtonAction {  // what the ranch wants the hero's button to do (see ContextButton::ButtonAction)
    int hero = 0;        // entity id: a new hero gets the button again
    SkillBtnState use{};
    std::optional<int> slot;  // of the animal to reap; empty: it is about a dropping, or about grazing
    bool operator==(const ButtonAction&) const = default;
  };
  void CheckNearestAnimal(Vector3 hero);
  void CheckNearestShit(Vector3 hero);
  void CheckCanOperation(int hero);
  void SetNearestAnimal(RL_Lobby_Animal* animal);
  void ShowDroppingLabel(bool show);

  Weak<RL_Lobby_Animal> nearestAnimal;
  Weak<Node> nearestDropping;
  Weak<Node> m_BianBianUI;  // the label with the dropping's name
  ButtonAction buttonAction;
};

void RegisterDroppingLabel();  // registers the template of that label
