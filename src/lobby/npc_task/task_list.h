// What the player has promised to people, and how far he is with it: for the bar at the side. A pressed one is shown in
// detail, which the bar hears as news.
#pragma once

#include <cstddef>

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "proto/task.h"
#include "ui/widgets/button_vok.h"
#include "ui/widgets/ui_helpers.h"

struct Notification;

struct NPCTask_DescItem : Component {  // what it wants
  Child<Text> TxtName{this, "TxtName"};
  Child<Node> Arrow{this, "Arrow"};  // on the last one

  void Show(const TSimpleDesire& desire);
};

struct NPCTask_SummaryItem : Component {
  Child<CButtonVok> BtnSelf{this, ""};
  Child<Text> TxtName{this, "TxtName"}, TxtDesc{this, "TxtDesc"};
  Child<Image> ImgTag{this, "ImgTag"};
  Child<Text> TxtTag{this, "ImgTag/TxtTag"};
  Rows<NPCTask_DescItem> goals{this, "TransItemRoot/goal"};

  void Show(const TUserTaskInfo& task);
};

struct NPCTask_AwardItem : Component {
  Child<Image> ImgBg{this, "ImgBg"}, ImgItem{this, "ImgItem"};
  Child<Text> TxtNum{this, "TxtNum"};

  void Show(const TItemInfo& award);
};

class NPCTask_DetailPanel : public Component {
 public:
  void Show(const TUserTaskInfo& task);

 private:
  void Awake() override;
  Child<Text> TxtName{this, "TxtName"}, TxtDesc{this, "TxtDesc"}, TxtHint{this, "TxtHint"};
  Child<Image> ImgState{this, "ImgState"};
  Child<Text> TxtState{this, "ImgState/TxtState"};
  Child<LayoutGroup> TransItemRoot{this, "TransItemRoot"};
  Rows<NPCTask_AwardItem> awards{this, "TransItemRoot/own:award"};
  Child<CButtonVok> BtnClose{this, "BtnClose", "关闭"}, BtnOperate{this, "BtnOperate"};  // the last one does nothing
};

class NPCTask_SummaryPanel : public Component {
 public:
  void CountTasks();  // before he takes on others
  void Fill();
  bool Unfolds(const Notification& news);  // the player has taken on a task, or asks for the list
  bool HasFinished() const;                // one that he can hand in
  void CloseDetail() { detailed = 0; }     // of the one that he had pressed
  bool ShowsDetail() const { return DetailPanel->GetNode().Active(); }

 private:
  Child<ScrollRect> list{this, "own:list"};
  Child<LayoutGroup> TransItemRoot{this, "own:list/TransItemRoot"};
  Rows<NPCTask_SummaryItem> tasks{this, "own:list/TransItemRoot/own:task"};
  Child<NPCTask_DetailPanel> DetailPanel{this, "DetailPanel"};
  int detailed = 0;              // 0: none
  std::ptrdiff_t taskCount = 0;  // under way
};
