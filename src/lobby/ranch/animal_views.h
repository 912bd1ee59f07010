// The animals and droppings of a ranch in the town's scene. There is a herd for the player's own ranch, and one for
// that of a friend whom he visits.
#pragma once

#include <string>
#include <vector>

#include "config/row.h"
#include "platform/engine/animator.h"
#include "platform/engine/children.h"
#include "proto/farm.h"
#include "ui/widgets/time_left.h"

struct TPastureItem;

// The label over an animal. While the hero stands at the animal, the label shows the animal's name and state. When he
// offers food, the label shows for 3 s whether the animal likes the food.
class RL_Lobby_AnimalState : public Component {
 public:
  void SetTarget(Node& animal);
  void UpdateSelfWithAnimalSlotData(const TAnimalSlot& animal, const TPastureItem& row);
  void SetIsNearestAnimal(bool nearest);  // true: the hero stands at the animal
  void ShowFeedState(bool likesFood);

 private:
  void OnEnable() override { LateUpdate(); }  // otherwise the label would be at the wrong place for a frame
  void LateUpdate() override;
  void ShowNormalState();
  // NormalState has the animal's name and state; FeedState has the two pictures of whether the animal likes the food.
  Child<Node> NormalState{this, "NormalState"}, FeedState{this, "FeedState"}, EnjoyIt{this, "FeedState/EnjoyIt"},
      NotEnjoy{this, "FeedState/NotEnjoy"};
  // One icon for each TPastureItem::iType.
  Child<Node> typeIcons[3] = {{this, "NormalState/Obj_AnimalState/0"},
                              {this, "NormalState/Obj_AnimalState/1"},
                              {this, "NormalState/Obj_AnimalState/2"}};
  Child<Text> Txt_AnimalName{this, "NormalState/Txt_AnimalName"}, Txt_AnimalState{this, "NormalState/Txt_AnimalState"};
  Child<CountdownText> timeLeft{this, "NormalState/Txt_AnimalState"};  // writes into Txt_AnimalState
  Weak<Node> Target;                                                   // the animal
  bool IsNearestAnimal = false;
};

// An animal. It walks to a random place of the ranch, plays an idle clip there, and walks on. While the hero stands at
// it, it stops.
class RL_Lobby_Animal : public Component {
 public:
  void InitSelfWithSlotData(const Ref<TAnimalSlot>& animal);
  void UpdateSelf(const Ref<TAnimalSlot>& animal);  // takes over the server's newest state
  void SetIsNearestAnimal(bool nearest);            // true: the hero stands at it, so it stops
  void Feed(int item, int bagCell);                 // offers an item from this cell of the bag
  void DestroySelf() { GetNode().Destroy(); }
  const TAnimalSlot& Slot() const { return *slotData; }
  bool IsGrown() const;
  Row<TPastureItem> GetRow() const;

  // --- nothing here calls these
  void Wait() { state = E_Waiting; }  // stays where it is, for good

 private:
  enum E_Animal_State { E_Waiting, E_Moving, E_Play };  // E_Play: plays an idle clip
  void Update() override;
  void OnDisable() override;
  void OnDestroy() override;
  void BindModel();
  void BeginWalk();      // to a random place
  void BeginIdleClip();  // a random one
  void PlayClip(const std::string& name);

  Ref<TAnimalSlot> slotData;
  Weak<RL_Lobby_AnimalState> label;
  Weak<Node> model;
  Weak<ClipPlayer> animation;
  std::vector<std::string> idleClips;  // their names: see IsIdleClip()
  E_Animal_State state = E_Waiting;
  Vector3 walkStart, walkEnd;
  double actionTime = 0, actionDuration = 0;  // s: how long the walk or the idle clip has run, and its length
  bool isNearest = false;                     // the hero stands at the animal
};

class RanchHerd {
 public:
  void AddAnimal(const Ref<TAnimalSlot>& animal, Node& ranch);
  void UpdateAllAnimals(Node& ranch);  // adds, updates and removes, by the list of Rangeland_Module
  void UpdateAnimal(const Ref<TAnimalSlot>& animal);
  void UpdateAllShit(Node& ranch);  // shows as many droppings as there are, but at most 30
  void ShowOrHideSelf(bool isShown);
  void DestroyAll();
  RL_Lobby_Animal* Find(int slot) const;

  std::vector<Weak<RL_Lobby_Animal>> animals;
  std::vector<Weak<Node>> droppings;
};

void RegisterRanchTemplates();  // registers the templates of animals, droppings and labels
