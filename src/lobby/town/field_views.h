// The views of the farm's plots: the look of the ground, the crop, and the time until the crop's next stage.
// Farm_Module (lobby/farm) knows the state of each plot.
#pragma once

#include "platform/engine/renderer.h"
#include "view/objects/operable_view.h"

class FarmLandView : public UsableObjectView {  // the land
 public:
  void BindView(Ref<BaseEntity> entity) override;
  std::string GetShowName() const override;

 private:
  void Update() override;
  void OnShowName(const LMEvent_MapItemShowName& event) override;
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
  bool OnTransmitData(const LMEvent_OnTransmitData& event) override;  // the plot has changed
  void SetState();                                                    // shows the plot's state
  // The ground for each EN_SOIL_STATUS up to EN_SOIL_STATUS_LOCK. "huafei" is fertilised, and "unlock" a locked plot.
  Child<Node> statusNodes[6] = {{this, "child/default"}, {this, "child/dry"},       {this, "child/using"},
                                {this, "child/huafei"},  {this, "child/canunlock"}, {this, "child/unlock"}};
  int shownSeconds = 0;  // the time to the next stage in the name that the player sees
};
using CLobbyObjView50100 = FarmLandView;  // old name

class FarmCropView : public ObjectView {  // the crop on the land
 public:
  void BindView(Ref<BaseEntity> entity) override;
  bool HandleEvent(BaseEvent& event) override;

 private:
  void SetState();
  Child<Node> view{this, "child/view"};
  ChildArray<SpriteRenderer> icons{this, "child/view/icon", 6};
};
using CLobbyObjView50150 = FarmCropView;  // old name
