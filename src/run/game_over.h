// The window at the end of a run. It shows what the player has earned, and where the run has ended. When he collects
// his reward, it goes into the bag, and he returns to the town.
#pragma once

#include "platform/engine/children.h"
#include "run/stage_track.h"
#include "shell/events/battle.h"
#include "ui/framework/panel.h"
#include "ui/texts/jumping_text.h"
#include "ui/widgets/button_vok.h"
#include "view/role_model_ctrl.h"

// The icon of an item that the player brings home, or of a weapon that his hero has carried in the run.
struct GameOverIcon : Component {
  Child<Image> itemIconBG{this}, itemIcon{this, "Icon"};
  Child<Text> txtCount{this, "Icon/Text"};
  void Show(int id, int count = 0);  // 0: no number is shown, as for weapons
};

class GameOver_Panel : public CPanelBase {
  void OnInitialize() override;
  void OnOpen() override;
  void OnClose() override;
  void Update() override;
  void UpdateStatusPanel(const LMEvent_OnGameOver& run);
  void UpdateRoleModel(bool bWin);
  Routine UpdateItemPanel(std::vector<PropData> items);
  Routine UpdateWeaponPanel(std::vector<int> weapons);
  void InitStageGrids();
  void ShowTrack(const StageTrack& track);
  void OnDrag(const PointerEvent& event) override { modelCtrl->RotateModel(-event.delta.x); }
  void OnBtnDraw();
  void OnBtnDoubleDraw();

  Child<Text> gameover_Title{this, "gameover_Title"}, txtTime{this, "txtTime"};
  Child<Node> victoryEffect{this, "victoryEffect"};
  Child<JumpingNumberTextCtrl> KillCountCtrl{this, "KillCountCtrl"}, GoldCountCtrl{this, "GoldCountCtrl"},
      GCoinCountCtrl{this, "GCoinCountCtrl"};
  Child<RoleModelCtrl> modelCtrl{this, "modelCtrl"};
  Child<RoleRotation> roleRotation{this, "roleRotation"};
  Child<Node> transWeapons{this, "transWeapons"}, transItems{this, "transItems"};
  ChildList<GameOverIcon> weapons{this, "transWeapons/weaponIconPref"}, items{this, "transItems/itemIconPref"};
  ChildArray<Image> bg{this, "progressPanel/bg/Image", 3},
      stageGrids{this, "transProgess/stageGridPref", StageTrack::count};
  Child<Node> circleLightObj{this, "transProgess/circleLightObj"}, flagObj{this, "transProgess/flagObj"};
  Child<Text> m_flagText{this, "transProgess/flagObj/Text"};
  Child<CButtonVok> btnDraw{this, "btnDraw", "领取"};                  // "collect"
  Child<CButtonVok> btnDoubleDraw{this, "btnDoubleDraw", "双倍领取"};  // "collect twice as much": after an ad

  std::vector<PropData> OutBPItems;  // the items that the player brings home
  int earnedBeans = 0;
  int beanTimes = 1;  // by which the beans are multiplied: 2 after an ad
  bool isCollected = false;
  int reachedStage = 0;  // the last stage of the run, from 1
  int shownStages = -1;  // the stages that the track shows as passed; -1: nothing is shown yet
  double openedAt = 0;   // s
};
