// The two objects of the town that show the player's museum. During a visit, they show the friend's.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/renderer.h"
#include "platform/engine/widgets.h"

class AchievementBoard : public Component {  // the notice board with the achievements that the player has chosen
  void Awake() override;
  void UpdateAchiShow();
  ChildArray<SpriteRenderer> ShowSprite{this, "ShowSprite", 3};
};
using Achi_Lobby_gonggaopai = AchievementBoard;  // old name

class TrophyStand : public Component {  // the stand with the highest trophy and the honour
  void Awake() override;
  void UpdateHonorValue();
  void UpdateAchiCup();
  Child<Node> jiangbeiParent{this, "jiangbeiParent"};  // the parent of the trophy's model
  Child<TextMesh> textHonorValue{this, "textHonorValue"};
};
using Achi_Lobby_jiangbei = TrophyStand;  // old name
