// Who grazes on a ranch, and what they leave behind, as the town's scene shows them: the player's own, or a friend's.
#pragma once

#include <string>
#include <vector>

#include "config/row.h"
#include "platform/engine/animator.h"
#include "platform/engine/children.h"
#include "proto/farm.h"
#include "ui/widgets/time_left.h"

struct TPastureItem;

// Over an animal: how it is, while the hero stands at it, and for a moment what it thinks of its food.
class RL_Lobby_AnimalState : public Component {
 public:
  void SetTarget(Node& animal);
  void UpdateSelfWithAnimalSlotData(const TAnimalSlot& animal, const TPastureItem& row);
  void SetIsNearestAnimal(bool nearest);
  void ShowFeedState(bool likes);

 private:
  void OnEnable() override { LateUpdate(); }  // the first time it is not updated before the next frame
  void LateUpdate() override;                 // when everybody has moved
  void ShowNormalState();
  Child<Node> NormalState{this, "NormalState"}, FeedState{this, "FeedState"}, EnjoyIt{this, "FeedState/EnjoyIt"},
      NotEnjoy{this, "FeedState/NotEnjoy"};
  Child<Node> kinds[3] = {{this, "NormalState/Obj_AnimalState/0"},
                          {this, "NormalState/Obj_AnimalState/1"},
                          {this, "NormalState/Obj_AnimalState/2"}};
  Child<Text> Txt_AnimalName{this, "NormalState/Txt_AnimalName"}, Txt_AnimalState{this, "NormalState/Txt_AnimalState"};
  Child<TimeLeft> timeLeft{this, "NormalState/Txt_AnimalState"};
  Weak<Node> Target;
  bool IsNearestAnimal = false;
};

// Walks to some place of the ranch, plays there, and walks on. At the hero it stands still.
class RL_Lobby_Animal : public Component {
 public:
  void InitSelfWithSlotData(const Ref<TAnimalSlot>& animal);
  void UpdateSelf(const Ref<TAnimalSlot>& animal);  // what the server says of it now
  void SetIsNearestAnimal(bool nearest);
  void Feed(int item, int cell);  // out of that place in the bag
  void Wait() { state = E_Waiting; }
  void DestroySelf() { GetNode().Destroy(); }
  const TAnimalSlot& Slot() const { return *mAnimaliSlotData; }
  bool IsGrown() const;
  Row<TPastureItem> GetRow() const;

 private:
  enum E_Animal_State { E_Waiting, E_Moving, E_Play };
  void Update() override;
  void OnDisable() override;
  void OnDestroy() override;
  void BindModel();
  void NormalRandMove();
  void NormalRandPlay();
  void PlayClip(const std::string& name);

  Ref<TAnimalSlot> mAnimaliSlotData;
  Weak<RL_Lobby_AnimalState> AnimalState;
  Weak<Node> model;
  Weak<ClipPlayer> animation;
  std::vector<std::string> m_AniNames;  // that it plays where it has come to
  E_Animal_State state = E_Waiting;
  Vector3 StartMovePos, EndMovePos;
  double HaveMoveTime = 0, NeedMoveTime = 0;  // s
  bool isNearest = false;
};

class RanchHerd {
 public:
  void AddAnimal(const Ref<TAnimalSlot>& animal, Node& ranch);
  void UpdateAllAnimals(Node& ranch);  // who is missing comes, who has gone goes
  void UpdateAnimal(const Ref<TAnimalSlot>& animal);
  void UpdateAllShit(Node& ranch);
  void ShowOrHideSelf(bool shown);
  void DestroyAll();
  RL_Lobby_Animal* Find(int slot) const;

  std::vector<Weak<RL_Lobby_Animal>> animals;
  std::vector<Weak<Node>> droppings;
};

void ListRanchFigures();  // their templates
