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

  // Finds what the hero stands at, and gives his button the matching action. Called in each frame, except during
  // visits.
  void UpdateNearest(const BaseEntityView& hero);
  void Deactivate();                 // also hides the dropping's label, and takes the action from the hero's button
  void UpdateDroppingLabel() const;  // keeps the label above the dropping on the screen

  // Feeds the animal at the hero with an item from this cell of the bag. False: he stands at no animal.
  static bool FeedAnimal(int item, int bagCell);
  RL_Lobby_Animal* GetNearestAnimal() const { return nearestAnimal ? nearestAnimal.Get() : nullptr; }

  // --- presses of the hero's button
  static void OnRangeLandOperation(std::optional<int> animalSlot);  // reaps this animal; empty: picks up a dropping
  static void OnGrazy();  // opens the window in which he chooses an egg to hatch

  // --- replies of the server
  void OnPickUpShit();
  void OnPastureReap(const TMsgResPastureReap& reaped);

  // --- nothing here calls these
  bool IsNearestAnimalExist() const { return bool(nearestAnimal); }

 private:
  struct ButtonAction {   // what the hero's button does on the ranch (see ContextButton::SetMainCoreAction)
    int heroEntity = 0;   // its id. If the player changes his hero, the new hero's button needs the action, too
    SkillBtnState use{};  // eRangelandAnimal: reaps or picks up; eGraze: hatches an egg; eNull: nothing
    std::optional<int> slotToReap;  // empty: no animal to reap
    bool operator==(const ButtonAction&) const = default;
  };
  void UpdateNearestAnimal(Vector3 heroPosition);
  void UpdateNearestDropping(Vector3 heroPosition);
  void UpdateButton(int heroEntity);
  void SetNearestAnimal(RL_Lobby_Animal* animal);  // null: none
  void ForgetNearest();                            // the hero stands at no animal and no dropping any more
  void ShowDroppingLabel(bool show);

  Weak<RL_Lobby_Animal> nearestAnimal;
  Weak<Node> nearestDropping;
  Weak<Node> droppingLabel;  // with the dropping's name. Null: not created yet
  ButtonAction buttonAction;
};

void RegisterDroppingLabel();  // registers the template of that label
