// The ranch in the town's scene: the land with its animals and droppings, and the sign with the number of animals.
#pragma once

#include "lobby/ranch/animal_views.h"
#include "lobby/ranch/rangeland_module.h"
#include "platform/engine/widgets.h"

class RL_Lobby_Randland : public Component {
 private:
  void Start() override;
  void Update() override;
  void OnDestroy() override;
  void ShowCurrentState();  // and then listens to the notifications of Rangeland_Module
  void VisitFriend();
  void OnControllerNotify(E_Rangeland_LOBBY_MSG_ID notification, const Ref<TAnimalSlot>& animal);
  RanchHerd friendHerd;  // of the friend whom the player visits. RL_Lobby_AnimalManager has the player's own herd
};

class RL_Lobby_Level : public Component {  // the sign, such as "(2/4)": the ranch has two animals, and room for four
 private:
  void Awake() override;
  void UpdateAnimalValue();
  void OnControllerNotify(E_Rangeland_LOBBY_MSG_ID, const Ref<TAnimalSlot>&) { UpdateAnimalValue(); }
  Child<TextMesh> textAnimalValue{this, "textAnimalValue"};
};
