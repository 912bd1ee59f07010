// The ranch in the town's scene: its land, on which animals and droppings stand, and the sign that counts them.
#pragma once

#include "lobby/ranch/animal_views.h"
#include "lobby/ranch/rangeland_module.h"
#include "platform/engine/widgets.h"

class RL_Lobby_Randland : public Component {
 private:
  void Start() override;
  void Update() override;
  void OnDestroy() override;
  void ShowWhatIsKnown();
  void VisitFriend();
  void OnControllerNotify(E_Rangeland_LOBBY_MSG_ID news, const Ref<TAnimalSlot>& animal);
  RanchHerd friends;  // whom the player visits; his own are hidden then
};

class RL_Lobby_Level : public Component {
 private:
  void Awake() override;
  void UpdateAnimalValue();
  void OnControllerNotify(E_Rangeland_LOBBY_MSG_ID, const Ref<TAnimalSlot>&) { UpdateAnimalValue(); }
  Child<TextMesh> textAnimalValue{this, "textAnimalValue"};
};
