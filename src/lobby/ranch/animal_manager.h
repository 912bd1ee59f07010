// What the hero does on his ranch: he feeds the animal that he stands at, reaps a grown one, picks up droppings and
// lets others graze. Main thread.
#pragma once

#include <optional>

#include "lobby/ranch/animal_views.h"

class BaseEntityView;
enum class SkillBtnState;
struct TMsgResPastureReap;

class RL_Lobby_AnimalManager : public RanchHerd {
 public:
  static RL_Lobby_AnimalManager& Instance();

  void LookAround(const BaseEntityView& hero);  // in each frame at home
  void SetNUll();                               // he stands at nothing here
  void Leave();                                 // and his button is for nothing, either
  void PlaceDroppingName() const;

  static bool FeedAnimal(int item, int cell);  // the one at the hero; false: there is none
  RL_Lobby_Animal* GetNearestAnimal() const { return nearestAnimal ? nearestAnimal.Get() : nullptr; }

  // A press of the hero's button.
  static void OnRangeLandOperation(std::optional<int> slot);  // of an animal; none: a dropping
  static void OnGrazy();

  // What the server has answered.
  void OnPickUpShit();
  void OnPastureReap(const TMsgResPastureReap& reaped);

  // --- nothing here calls these
  bool IsNearestAnimalExist() const { return bool(nearestAnimal); }

 private:
  struct Wish {  // for the hero's button
    int hero = 0;
    SkillBtnState use{};
    std::optional<int> slot;
    bool operator==(const Wish&) const = default;
  };
  void CheckNearestAnimal(Vector3 hero);
  void CheckNearestShit(Vector3 hero);
  void CheckCanOperation(int hero);
  void StandAt(RL_Lobby_Animal* animal);
  void ShowDroppingName(bool show);

  Weak<RL_Lobby_Animal> nearestAnimal;
  Weak<Node> nearestDropping;
  Weak<Node> m_BianBianUI;  // the dropping's name
  Wish wish;                // the last one
};

void ListDroppingName();  // its template
