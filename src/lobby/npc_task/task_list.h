// What the player has promised to people, and how far he is with it: for the bar at the side.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "proto/task.h"
#include "ui/widgets/ui_helpers.h"

struct NPCTask_SummaryItem : Component {
  Child<Text> TxtName{this, "TxtName"}, TxtDesc{this, "TxtDesc"}, goals{this, "own:goals"};
  Child<Image> ImgTag{this, "ImgTag"};
  Child<Text> TxtTag{this, "ImgTag/TxtTag"};

  void Show(const TUserTaskInfo& task);
};

class NPCTask_SummaryPanel : public Component {
 public:
  void Fill();

 private:
  Child<ScrollRect> list{this, "own:list"};
  Child<LayoutGroup> TransItemRoot{this, "own:list/TransItemRoot"};
  Rows<NPCTask_SummaryItem> tasks{this, "own:list/TransItemRoot/own:task"};
};
