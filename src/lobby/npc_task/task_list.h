// The tasks that the player has from the town's people, in the bar at the side (lobby/side_bar): a list of the tasks
// with their goals, and a panel with the details of the task that he has pressed.
#pragma once

#include <cstddef>

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "proto/task.h"
#include "ui/widgets/button_vok.h"
#include "ui/widgets/ui_helpers.h"

struct Notification;

struct TaskGoalLine : Component {  // a goal, such as "(2/5)"
  Child<Text> TxtName{this, "TxtName"};
  Child<Node> Arrow{this, "Arrow"};  // only at the last goal

  void Show(const TSimpleDesire& desire);
};
using NPCTask_DescItem = TaskGoalLine;  // old name

struct TaskLine : Component {  // a task in the list
  Child<CButtonVok> BtnSelf{this};
  Child<Text> TxtName{this, "TxtName"}, TxtDesc{this, "TxtDesc"};
  Child<Image> ImgTag{this, "ImgTag"};
  Child<Text> TxtTag{this, "ImgTag/TxtTag"};
  ChildList<TaskGoalLine> goals{this, "TransItemRoot/goal"};

  void Show(const TUserTaskInfo& task);
};
using NPCTask_SummaryItem = TaskLine;  // old name

struct TaskAwardCell : Component {  // an item that the player will get for the task
  Child<Image> ImgBg{this, "ImgBg"}, ImgItem{this, "ImgItem"};
  Child<Text> TxtNum{this, "TxtNum"};

  void Show(const TItemInfo& award);
};
using NPCTask_AwardItem = TaskAwardCell;  // old name

class TaskDetailsPanel : public Component {
 public:
  void Show(const TUserTaskInfo& task);

 private:
  void Awake() override;
  Child<Text> TxtName{this, "TxtName"}, TxtDesc{this, "TxtDesc"}, TxtHint{this, "TxtHint"};
  Child<Image> ImgState{this, "ImgState"};
  Child<Text> TxtState{this, "ImgState/TxtState"};
  Child<LayoutGroup> TransItemRoot{this, "TransItemRoot"};
  ChildList<TaskAwardCell> awards{this, "TransItemRoot/award"};
  Child<CButtonVok> BtnClose{this, "BtnClose", "关闭"}, BtnOperate{this, "BtnOperate"};  // BtnOperate does nothing
};
using NPCTask_DetailPanel = TaskDetailsPanel;  // old name

class TaskListPanel : public Component {
 public:
  void CountTasks();  // remembers how many tasks are in progress, to notice a new one
  void Fill();
  // Returns true if the bar has to show the list, for example because of a new task.
  bool HandleNotification(const Notification& notification);
  bool HasFinishedTask() const;  // a task can be handed in
  void CloseDetail() { detailTaskId = 0; }
  bool IsDetailShown() const { return DetailPanel->GetNode().IsActive(); }

 private:
  Child<ScrollRect> list{this, "list"};
  Child<LayoutGroup> TransItemRoot{this, "list/TransItemRoot"};
  ChildList<TaskLine> tasks{this, "list/TransItemRoot/task"};
  Child<TaskDetailsPanel> DetailPanel{this, "DetailPanel"};
  int detailTaskId = 0;          // the task with the details; 0: none
  std::ptrdiff_t taskCount = 0;  // tasks in progress, at the last count
};
using NPCTask_SummaryPanel = TaskListPanel;  // old name
