// Shows the name of the new map for a second, as soon as the loading window has closed.
#pragma once

#include "ui/framework/panel.h"

struct LMEvent_GotoNextMap;

class StageTitle_Panel : public CPanelBase {
  void OnInitialize() override;
  void OnOpen() override { transPanel->SetActive(false); }
  void OnControlNotify(const Notification& notification) override;
  void OnGotoNextMap(const LMEvent_GotoNextMap& map);
  Child<Node> transPanel{this, "transPanel"};
  Child<Text> txtStageName{this, "transPanel/txtStageName"}, txtStageNum{this, "transPanel/txtStageNum"};
  Ref<RunningRoutine> hideRoutine;  // hides the name after its second
};
