// Handles other cores' events on the main core: how a battle begins and ends, and its server.
#include "boot/cores/m_battle_logic.h"

#include "battle/level/drop_chances.h"
#include "battle/world/game_mgr.h"
#include "boot/client_boot.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/friend/friend_module.h"
#include "lobby/reward/game_over_module.h"
#include "lobby/team/battle_module.h"
#include "net/game_udp_client.h"
#include "platform/failure.h"
#include "proto/battle_items.h"
#include "proto/enums.h"
#include "proto/frame_sync.h"
#include "run/leave_battle.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/battle.h"
#include "shell/events/network.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "view/marl_game_view_mgr.h"

static void OnReciveUDPPacket(const NMEvent_UDPPacket& evt) {
  RUdpTarsHandler::simuRecvMsg(E_MSG_ID(evt.msgID), evt.msgBody);
}

// A team's battle was interrupted or lost, or goes on. As long as it is interrupted, a window tells the player, and
// both of its buttons leave the battle. It doesn't open outside of a battle, nor over the result of a run: then the
// player doesn't need the others any more.
void MBattleLogic::OnReciveUDPOffLine(const NMEvent_UDPOffLine& evt) {
  App_Panel& windows = App_Panel::Instance();
  if (evt.state == NMEvent_UDPOffLine::Restored) {
    if (!isBattleLost) windows.RemoveQuestion(offlineQuestionId);
    return;
  }
  Battle_Module& battle = Battle_Module::GetModule();
  if (battle.IsMatchStarting()) {  // the next battle is on its way. "Frozen" is about the one before
    if (evt.state != NMEvent_UDPOffLine::Frozen) battle.match->OnOffLine();
    return;
  }
  if (!CGameBoot::IsBattleState() || windows.IsWindowOpened(PanelType::WindowID_GameOver)) return;
  isBattleLost |= evt.state == NMEvent_UDPOffLine::Lost;
  if (windows.IsQuestionPending(offlineQuestionId)) return;
  constexpr const char* text = "网络不稳定，游戏已掉线";  // "unstable network, you are disconnected"
  offlineQuestionId = windows.ShowSceneQuestion("", text, LeaveBattle, LeaveBattle);
}

static void OnGameQuitLobbySuc(const LMEvent_Game_QuitLobby_Suc&) {
  if (auto* launcher = dynamic_cast<LobbyLauncher*>(CGameBoot::Instance()->Launcher())) launcher->Destroy();
}

static void OnGameQuitSuc(const LMEvent_Game_Quit_Suc&) {
  if (auto* launcher = dynamic_cast<BattleLauncher*>(CGameBoot::Instance()->Launcher())) launcher->Destroy();
  CUIFrame::SendNotification(N::BattleUI::BATTLE_GAME_QUIT_BATTLE);
}

static void OnGameOver(const LMEvent_OnGameOver& evt) {
  // These are read before anything is sent: the world goes on meanwhile, or ends.
  const int seconds = FP::FromRaw(battleStatus.aliveTime).Floor();
  const int map = battleStatus.curMapIndex;
  const auto report = Achievement_Module::SendAchiValuereq;
  App_Panel& windows = App_Panel::Instance();
  if (evt.ShowOverPanel) {
    windows.RemoveSceneQuestions();  // open questions of the run would cover its result
    windows.CloseWindow(PanelType::WindowID_ChooseSkill);
    GameOver_Module::gameoverEvt = evt;
    windows.ShowWindow(PanelType::WindowID_GameOver);
  }
  windows.CloseWindow(PanelType::WindowID_DPS);
  CUIFrame::SendNotification(N::Mode_GameOver::SendGameOverEvent);
  constexpr int wonSound = 20049, lostSound = 20050;
  CSoundMgr::LPlaySound(evt.bWin ? wonSound : lostSound);
  if (evt.bWin) {
    if (Battle_Module::IsTeamMode()) report(EN_ACHI_TYPE_GROUP_PASS_COUNT, 1);
    report(EN_ACHI_TYPE_PASS_COUNT, 1);
    report(EN_ACHI_TYPE_TIME_PASS, seconds);
  }
  Friend_Module::GetModule().GetModuleData().IsShowTrue = false;  // nothing reads this
  Battle_Module::GetModule().SendGameOver(evt.bWin, evt.Items);
  const int passedMaps = evt.bWin ? map : map - 1;  // the map of a defeat isn't passed
  report(EN_ACHI_TYPE_PASS_CUSTOMS, passedMaps);
}

// The hero has picked up an item. The logic core keeps the loot of a battle until the run ends; other items go into the
// bag.
static void PropPickUp(const LMEvent_PropPick& evt) {
  const PropData& prop = evt.propData;
  if (CGameBoot::IsBattleState()) {
    const auto item = CDTMgr::Instance().DT_Item.GetItemByID(prop.IiD);
    if (!item) onFailure("MBattleLogic.PropPickUp", ("no item " + std::to_string(prop.IiD)).c_str());
    if (item && GoesToWarehouse(*item, prop.UID)) {
      X2LBridge::Send_MLEvent_PropPick(prop);
      return;
    }
  }
  CUIFrame::SendNotification(N::Mode_BagItem::UpdateDataDes);
  BackPack_Module::GetModule().PickUp(prop);
}

static void BattleUpdate(const LMEvent_OnBattleInited&) {
  ClientBoot::OnBattleInited();
  CUIFrame::SendNotification(N::Mode_BagItem::UpdateDataDes);
}

static void OnLobbyInited(const LMEvent_OnLobbyInited&) { ClientBoot::OnLobbyInited(); }

template <class Record>
static Ref<Record> As(const Ref<TarsStruct>& record) {
  return Ref<Record>(&dynamic_cast<Record&>(*record));
}

static void SendUdpSyncData(const LMEvent_SendUdpSyncData& evt) {
  if (!Battle_Module::IsTeamMode()) return;
  Battle_Module& battle = Battle_Module::GetModule();
  switch (evt.msg_id) {
    case E_MSG_ID::E_MSG_UDP_ID_REQ_SYNC: battle.SendRUdpSyncDataReq(As<TFrameOnePlayerInput>(evt.tarsMsg)); break;
    case E_MSG_ID::E_MSG_UDP_ID_REQ_FRAME: battle.SendRudpPvpFrameReq(As<TMsgReqFrame>(evt.tarsMsg)); break;
    case E_MSG_ID::E_MSG_UDP_ID_POP_LOADING_PROGRESS:
      battle.SendRUdpLoadingProgressReq(As<TMsgReqPopLoadingProgress>(evt.tarsMsg));
      break;
    default: break;
  }
}

// The callback is taken out of the event: if the event comes twice, it is still called only once.
static void Callback(const LMEvent_Callback& evt) {
  const auto callback = std::exchange(evt.callback, {});
  if (callback) callback();
}

EventHandlers MBattleLogic::LifecycleHandlers() {
  return Handlers<OnGameQuitLobbySuc, OnGameQuitSuc, OnGameOver>() +
         ConsumingHandlers<OnReciveUDPPacket, &MBattleLogic::OnReciveUDPOffLine, PropPickUp, BattleUpdate,
                           OnLobbyInited, SendUdpSyncData, Callback>();
}
