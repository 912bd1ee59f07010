// The people and animals of the town as the player sees them.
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

class NPCView : public EntityView, public ViewParts {
 public:
  void BindView(Ref<BaseEntity> entity) override;
  void UnbindView() override;
  bool HandleEvent(BaseEvent& event) override;
  void SetActive(bool active) override;
  static float GetTipShowTime(int signs);                   // s
  static int ChooseLine(std::string_view lines, int roll);  // "id;weight|…", weights in 10000: 0 for none

 protected:
  virtual std::string LabelPath() const;
  virtual void OnShowName(const LMEvent_MapItemShowName& event);
  virtual bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press);
  void SetNameShow(bool show);
  void OpenTask() const;
  Ref<TUserTaskInfo> task;  // that he has for the player, or none

 private:
  void InitSlider() override {}
  void OnHint(const LMEvent_NPCHintStateChange& event);
  void OnInfo(const LMEvent_NPCInfoChange& event);
  void OnShowTalk();
  void HideTip();
  Weak<NpcHintView> NPCHint;
  Weak<CRoomObjEventName> mNameCtrl;
  Weak<CRoomNpcEventTips> mTips;
  bool talks = false;
};

class NPCAnimalView : public NPCView {  // neither has a task nor talks
 protected:
  std::string LabelPath() const override;
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
};
