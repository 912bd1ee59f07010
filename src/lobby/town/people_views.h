// The views of the town's people and animals: model, name, task mark, speech bubble, and what a press on the talk
// button opens. A task can also put a person into a battle.
#pragma once

#include "config/row.h"
#include "lobby/town/people_labels.h"
#include "proto/forward.h"
#include "view/entity_view.h"
#include "view/objects/object_view.h"

struct LMEvent_MapItemShowName;
struct LMEvent_NPCHintStateChange;
struct LMEvent_NPCInfoChange;
struct LMEvent_OnPlalyerOprate;

class NPCView : public EntityView, public ViewResources {
 public:
  void BindView(Ref<BaseEntity> entity) override;
  void UnbindView() override;
  bool HandleEvent(BaseEvent& event) override;
  void SetActive(bool active) override;
  static float GetTipShowTime(int signs);  // s, for a line with so many characters
  // Picks a line of DT_NPCDialog from "id;weight|id;weight", such as "101;5000|102;3000": with a roll from 0 to 99, the
  // first line has 50 % and the second one 30 %. Otherwise 0: the person says nothing.
  static int ChooseLine(std::string_view lines, int roll);

 protected:
  virtual std::string LabelPath() const;
  virtual void OnShowName(const LMEvent_MapItemShowName& event);
  // The player has pressed the context button.
  virtual bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press);
  void SetNameShow(bool show);
  void OpenTask() const;
  Ref<TUserTaskInfo> task;  // this person's task for the player; null: none

 private:
  void InitSlider() override {}
  void OnHint(const LMEvent_NPCHintStateChange& event);
  void OnInfo(const LMEvent_NPCInfoChange& event);
  void OnShowTalk();  // the person calls out a random line
  void HideTip();
  Weak<NpcHintView> NPCHint;
  Weak<CRoomObjEventName> mNameCtrl;
  Weak<CRoomNpcEventTips> mTips;
  bool isTalking = false;  // from OnShowTalk() to HideTip(). Others can't speak meanwhile
};

class NPCAnimalView : public NPCView {  // a press opens the animal's event instead of a task
 protected:
  std::string LabelPath() const override;
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
};
