// The plots of the farm as the player sees them: how the ground looks, what grows there, and how long it still takes.
// What is known of them stands in lobby/farm.
#pragma once

#include "platform/engine/renderer.h"
#include "view/objects/operable_view.h"

class CLobbyObjView50100 : public CPlayerOprateViewBase {  // the land
 public:
  void BindView(Ref<BaseEntity> entity) override;
  std::string GetShowName() const override;

 private:
  void Update() override;
  void OnShowName(const LMEvent_MapItemShowName& event) override;
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
  bool OnTransmitData(const LMEvent_OnTransmitData& news) override;
  void SetState();
  Child<Node> looks[6] = {{this, "child/default"}, {this, "child/dry"},       {this, "child/using"},
                          {this, "child/huafei"},  {this, "child/canunlock"}, {this, "child/unlock"}};
  int left = 0;  // seconds that its name reads
};

class CLobbyObjView50150 : public ObjectView {  // the crop on it
 public:
  void BindView(Ref<BaseEntity> entity) override;
  bool HandleEvent(BaseEvent& event) override;

 private:
  void SetState();
  Child<Node> view{this, "child/view"};
  Cells<SpriteRenderer> icons{this, "child/view/icon", 6};
};
