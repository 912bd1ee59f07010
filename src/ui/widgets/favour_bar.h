// How much somebody of the town likes the player, and how much he has to for the next level.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

class FavourBar : public Component {
 public:
  void Show(int npc, int level, int favour);
  Child<Node> TransDest{this, "TransDest"};  // the end of the bar

 private:
  Child<Text> TxtLv{this, "TxtLv"}, TxtProg{this, "TxtProg"};
  Child<Image> TransProgBg{this, "TransProgBg"}, ImgProg{this, "TransProgBg/ImgProg"};
};
