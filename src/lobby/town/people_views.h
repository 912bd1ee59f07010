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
  void SetActive(bool isActive) override;
  static float GetTipShowTime(int characterCount);  // how long a line is shown, in s
  // Picks a line for a roll from 0 to 99, and returns its id in DT_NPCDialog; 0: the person says nothing. The cell is
  // "id;weight|id;weight". With "101;5000|102;3000", line 101 has 50 %, line 102 has 30 %, and 20 % are silence.
  static int ChooseLine(std::string_view cell, int roll);

 protected:
  virtual std::string LabelPath() const;
  virtual void OnShowName(const LMEvent_MapItemShowName& event);
  // The player has pressed the context button at this person.
  virtual bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press);
  void SetNameShow(bool isShown);
  void OpenTask() const;
  Ref<TUserTaskInfo> task;  // this person's task for the player; null: none

 private:
  void CreateTaskMark();                              // hidden at first
  void CreateNameAndSpeech(const std::string& name);  // both labels are hidden at first
  bool TalkInBattle(int64_t playerUin);               // the steps of OnPlayerOprate()
  bool TalkInTown();
  void InitSlider() override {}                          // people have no health bar
  void OnHint(const LMEvent_NPCHintStateChange& event);  // the state of the person's task has changed
  void OnInfo(const LMEvent_NPCInfoChange& event);       // the person likes the player more or less than before
  void OnShowTalk();                                     // the person calls out a random line
  void HideTip();
  Weak<NpcHintView> NPCHint;
  Weak<ObjectNameLabel> mNameCtrl;
  Weak<SpeechBubble> mTips;
  bool isTalking = false;  // from OnShowTalk() to HideTip(). Others can't speak meanwhile
};

class NPCAnimalView : public NPCView {  // a press opens the animal's event instead of a task
 protected:
  std::string LabelPath() const override;
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
};
