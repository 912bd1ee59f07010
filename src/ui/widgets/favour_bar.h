// How much a person of the town likes the player (the favour), as a part of what the next level needs.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

class FavourBar : public Component {
 public:
  void Show(int npc, int level, int favour);
  Child<Node> TransDest{this, "TransDest"};  // a mark at the end of the filled part; hidden at the top level

 private:
  Child<Text> TxtLv{this, "TxtLv"}, TxtProg{this, "TxtProg"};
  Child<Image> TransProgBg{this, "TransProgBg"}, ImgProg{this, "TransProgBg/ImgProg"};
};
