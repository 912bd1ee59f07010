// The main thread's half of the battle and of the lobby: what the logic wants shown, played or sent.
#pragma once

#include <map>

#include "shell/events/battle.h"
#include "shell/events/network.h"
#include "shell/events/reports.h"
#include "shell/events/screen.h"
#include "shell/events/views.h"
#include "shell/nodes/bridge_listener.h"

class MBattleLogic : public BridgeListener<MBattleLogic, X2MBridge> {
 public:
  static std::span<const Row> Handlers();
  bool HandleEvent(BaseEvent& inEvent) override;

  // Events whose windows, effects and sounds are missing, by how often they came. For tests to look at.
  static inline std::map<eFakeEventIdDefs, int> unseen;

 private:
  bool OnReciveUDPPacket(const NMEvent_UDPPacket& evt);
  bool OnReciveUDPOffLine(const NMEvent_UDPOffLine& evt);
  bool OnBindView(const LMEvent_BindView& evt);
  bool OnSetAniObj(const LMEvent_SetAniObj& evt);
  bool OnUnBindView(const LMEvent_UnBindView& evt);
  bool OnUnBindViewCustom(const LMEvent_UnBindViewCustom& evt);
  bool OnBindEffView(const LMEvent_BindEffView& evt);
  bool OnUnBindEffView(const LMEvent_UnBindEffView& evt);
  bool OnGameQuitLobbySuc(const LMEvent_Game_QuitLobby_Suc& evt);
  bool OnGameQuitSuc(const LMEvent_Game_Quit_Suc& evt);
  bool OnGameOver(const LMEvent_OnGameOver& evt);
  bool PropPickUp(const LMEvent_PropPick& evt);
  bool BattleUpdate(const LMEvent_OnBattleInited& evt);
  bool OnLobbyInited(const LMEvent_OnLobbyInited& evt);
  bool SendUdpSyncData(const LMEvent_SendUdpSyncData& evt);
  bool OnCamZoomEntity(const LMEvent_CamZoomEntity& evt);
  bool Callback(const LMEvent_Callback& evt);
  bool SendNotification(const LMEvent_SendNotification& evt);
  bool OnWeaponPartErr(const LMEvent_WeaponPartErr& evt);
  bool OnFloatTip(const LMEvent_FloatTip& evt);
  bool OnShowLoading(const LMEvent_ShowLoading& evt);
  bool OnSetPanelShow(const LMEvent_L2M_SetPanelShow& evt);
  bool OnChangeBagItem(const LMEvent_ChangeBagItem& evt);
  bool OnReportKill(const LMEvent_ReportKill& evt);
  bool OnWeaponsChanged(const LMEvent_WeaponsChanged& evt);
  bool OnAdWatched(const LMEvent_AdWatched& evt);
};

// Tells the battle's screen of gold, after the battle node has had the event.
class MUISys : public BridgeListener<MUISys, X2MBridge> {
 public:
  static std::span<const Row> Handlers();

 private:
  bool OnBattleGoldChange(const LMEvent_Battle_GetGold& evt);
};
