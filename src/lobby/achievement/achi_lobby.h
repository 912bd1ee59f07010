// What stands in the town for the player's achievements; on a visit, for those of his host.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/renderer.h"
#include "platform/engine/widgets.h"

class Achi_Lobby_gonggaopai : public Component {  // the board with the three that he shows
  void Awake() override;
  void UpdateAchiShow();
  Cells<SpriteRenderer> ShowSprite{this, "ShowSprite", 3};
};

class Achi_Lobby_jiangbei : public Component {  // the stand with his highest trophy
  void Awake() override;
  void UpdateHonorValue();
  void UpdateAchiCup();
  Child<Node> jiangbeiParent{this, "jiangbeiParent"};
  Child<TextMesh> textHonorValue{this, "textHonorValue"};
};
