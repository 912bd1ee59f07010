// The houses, boards and racks of the town as the player sees them: their names, and what a press opens.
#pragma once

#include "platform/engine/animator.h"
#include "view/objects/operable_view.h"

class CLobbyObjViewBase : public CPlayerOprateViewBase {
 public:
  void BindView(Ref<BaseEntity> entity) override;
  std::string GetShowName() const override;

 protected:
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
};

class CLobbyObjView50014 : public CLobbyObjViewBase {  // its name counts what it holds
 public:
  void SetNameShow(bool show) override;
  std::string GetShowName() const override;
};

class CLobbyObjView50250 : public CPlayerOprateViewBase {  // the box with the day's award
 public:
  void BindView(Ref<BaseEntity> entity) override;
  bool HandleEvent(BaseEvent& event) override;
  std::string GetShowName() const override { return "每日奖励"; }

 private:
  Child<Animator> animation{this, "box"};
};
