// The views of the town's houses, boards and racks: their names, and what happens if the player presses his button
// there. battle/town/houses.inc has a row for each, but none for the box with the daily award.
#pragma once

#include "platform/engine/animator.h"
#include "view/objects/operable_view.h"

class TownFixtureView : public UsableObjectView {
 public:
  void BindView(Ref<BaseEntity> entity) override;
  std::string GetShowName() const override;

 protected:
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
};
using CLobbyObjViewBase = TownFixtureView;  // old name

class FeedStoreView : public TownFixtureView {  // the feed store. Its name tells how much fodder there is
 public:
  void SetNameShow(bool isShown) override;
  std::string GetShowName() const override;
};
using CLobbyObjView50014 = FeedStoreView;  // old name

class DailyAwardChestView : public UsableObjectView {  // the box with the daily award
 public:
  void BindView(Ref<BaseEntity> entity) override;
  bool HandleEvent(BaseEvent& event) override;
  std::string GetShowName() const override { return "每日奖励"; }  // "daily award"

 private:
  Child<Animator> animation{this, "box"};
};
using CLobbyObjView50250 = DailyAwardChestView;  // old name
