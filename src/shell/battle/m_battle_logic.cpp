/*
 * Turns events from the logic and the network into calls of the view manager, the windows, the
 * lobby modules and the battle server. HandleEvent looks the event's key up in the table from
 * Handlers(). A row with a method calls it, and its result says whether the event ends here (true)
 * or goes on to the next listener (false). A row without one is counted in unseen, and EndsHere
 * answers in its place. The methods keep their results in singletons and static members of other
 * classes, not in this node. MUISys has a table of its own and passes gold on to the battle's
 * screen.
 */
#include "shell/battle/m_battle_logic.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/skill/effect_entity.h"
#include "battle/world/game_mgr.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/friend/friend_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/shop/shop_module.h"
#include "lobby/team/battle_module.h"
#include "lobby/team/team_up_module.h"
#include "lobby/weapon_platform/weapon_platform_module.h"
#include "net/game_udp_client.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "proto/battle_items.h"
#include "proto/frame_sync.h"
#include "shell/app/common_function.h"
#include "shell/app/game_boot.h"
#include "shell/app/launchers.h"
#include "shell/events/battle.h"
#include "shell/events/network.h"
#include "shell/events/screen.h"
#include "shell/events/views.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/game_over_module.h"
#include "ui/texts/float_tips.h"
#include "view/entity_views.h"
#include "view/marl_game_view_mgr.h"

std::span<const MBattleLogic::Row> MBattleLogic::Handlers() {
  using M = MBattleLogic;
  // Built once, on the first call, and not changed afterwards, so the span that is returned stays
  // valid. The rows with methods go in first, and the ranges below then fill in the keys that have
  // none.
  static const auto rows = [] {
    std::vector<Row> all = {On<&M::OnReciveUDPPacket>(), On<&M::OnReciveUDPOffLine>(), On<&M::OnBindView>(),
                            On<&M::OnSetAniObj>(),       On<&M::OnUnBindView>(),       On<&M::OnBindEffView>(),
                            On<&M::OnUnBindEffView>(),   On<&M::OnGameQuitLobbySuc>(), On<&M::OnGameQuitSuc>(),
                            On<&M::OnGameOver>(),        On<&M::PropPickUp>(),         On<&M::BattleUpdate>(),
                            On<&M::OnLobbyInited>(),     On<&M::SendUdpSyncData>(),    On<&M::OnCamZoomEntity>(),
                            On<&M::Callback>(),          On<&M::OnUnBindViewCustom>(), On<&M::SendNotification>(),
                            On<&M::OnWeaponPartErr>(),   On<&M::OnFloatTip>(),         On<&M::OnShowLoading>(),
                            On<&M::OnSetPanelShow>(),    On<&M::OnChangeBagItem>(),    On<&M::OnReportKill>(),
                            On<&M::OnWeaponsChanged>(),  On<&M::OnAdWatched>()};
    // First and last key of each range, both included: {11, 12} stands for 11 and 12, {43, 43} for
    // 43 alone. A key that is neither here nor in a row above is unknown to HandleEvent, which
    // passes it on uncounted.
    constexpr int heard[][2] = {{11, 12},   {43, 43},   {45, 49},   {51, 76},   {78, 81},   {84, 88},
                                {99, 103},  {106, 114}, {117, 130}, {133, 143}, {147, 147}, {149, 150},
                                {153, 154}, {156, 165}, {171, 171}, {173, 177}, {179, 179}};
    for (const auto& [first, last] : heard) {
      for (int key = first; key <= last; ++key) {
        const auto same = [&](const Row& row) { return int(row.key) == key; };
        // The search runs over the growing list, so a key with a method gets no empty row beside
        // it, and overlapping ranges would still add a key once.
        if (std::ranges::none_of(all, same)) all.push_back({eFakeEventIdDefs(key), nullptr});
      }
    }
    return all;
  }();
  return rows;
}

// Who listens behind this node hears of an event only when it is not done with here.
static bool EndsHere(eFakeEventIdDefs key) {
  // Asked only for keys without a method, since a method gives its own answer. A key added here
  // must also be in the table above, or HandleEvent returns before it asks.
  constexpr int done[][2] = {{45, 45},   {125, 125}, {127, 127}, {133, 135}, {147, 147},
                             {153, 154}, {158, 165}, {171, 171}, {173, 177}, {179, 179}};
  // Both ends count: 158 and 165 end here, while 126 falls between {125, 125} and {127, 127} and
  // goes on.
  return std::ranges::any_of(done, [&](const auto& range) { return int(key) >= range[0] && int(key) <= range[1]; });
}

bool MBattleLogic::HandleEvent(BaseEvent& inEvent) {
  const auto key = inEvent.EventKey();
  const auto row = std::ranges::find(Handlers(), key, &Row::key);
  if (row == Handlers().end()) return false;
  // The table is shared by all instances, so the row gets the node to work on as an argument.
  if (row->handle) return row->handle(*this, inEvent);
  // A new key starts at 0 in the map, so its first event makes it 1.
  ++unseen[key];
  return EndsHere(key);
}

// --- views

bool MBattleLogic::OnBindView(const LMEvent_BindView& evt) {
  // Without an entity there is nothing to bind, but the listeners behind still get the event.
  if (evt.Entity) MarlGameViewMgr::Get().BindView(evt.Entity);
  return false;
}

// The animator's own reference to its view is the logic's; the scene knows it, too.
bool MBattleLogic::OnSetAniObj(const LMEvent_SetAniObj& evt) {
  const BaseEntityView* const view = evt.EntSelf ? MarlGameViewMgr::Get().ViewOf(evt.EntSelf->ID) : nullptr;
  // Three things can be missing: the entity, its view, or an animator on the view's node. In each
  // case the mask is dropped quietly.
  if (IAnimatorView* const animator = view ? view->GetNode().Get<IAnimatorView>() : nullptr) {
    animator->ManualSetAniObj(evt.Mask);
  }
  const auto* const hero = dynamic_cast<const Player*>(evt.EntSelf.Get());
  // Once this device's own player has its body, loading counts as complete, and the team is told
  // 100. This does not depend on whether an animator was found above.
  if (hero && hero->IsSelf && Battle_Module::IsTeamMode()) Battle_Module::GetModule().SendRUdpLoadingProgressReq(100);
  return false;
}

bool MBattleLogic::OnUnBindView(const LMEvent_UnBindView& evt) {
  // The view in the event is unbound directly, as long as it is still alive. The manager then
  // drops what it holds under the id, which also works when the event brings no view.
  if (evt.BaseEntView && evt.BaseEntView->Alive()) evt.BaseEntView->UnbindView();
  MarlGameViewMgr::Get().UnBindViewByID(evt.EntityID);
  return false;
}

bool MBattleLogic::OnUnBindViewCustom(const LMEvent_UnBindViewCustom& evt) {
  // The event must bring an entity, since its ID is read without a check. The same holds for
  // OnUnBindEffView.
  MarlGameViewMgr::Get().UnBindViewByID(evt.Entity->ID);
  return false;
}

bool MBattleLogic::OnBindEffView(const LMEvent_BindEffView& evt) {
  MarlGameViewMgr::Get().BindEffView(evt.Entity, evt.EffPath);
  return false;
}

bool MBattleLogic::OnUnBindEffView(const LMEvent_UnBindEffView& evt) {
  MarlGameViewMgr::Get().UnBindViewByID(evt.Entity->ID);
  return false;
}

// --- the life of a battle

bool MBattleLogic::BattleUpdate(const LMEvent_OnBattleInited&) {
  CGameBoot::Instance()->OnBattleInited();
  CUIFrame::SendNotification(N::Mode_BagItem::UpdateDataDes);
  return true;
}

bool MBattleLogic::OnLobbyInited(const LMEvent_OnLobbyInited&) {
  CGameBoot::Instance()->OnLobbyInited();
  return true;
}

bool MBattleLogic::OnGameOver(const LMEvent_OnGameOver& evt) {
  // The world goes on or ends meanwhile: what is reported of it is read before anything is sent.
  const int seconds = FP::FromRaw(gameClockState.aliveTime).Floor();
  const int map = gameClockState.curMapIndex;
  const auto report = Achievement_Module::SendAchiValuereq;
  App_Panel& windows = App_Panel::Instance();
  if (evt.ShowOverPanel) {
    // Stored before the window is opened, so that the window finds the result of this battle and
    // not of the one before.
    GameOver_Module::gameoverEvt = evt;
    windows.ShowWindow(PanelType::WindowID_GameOver);
  }
  windows.CloseWindow(PanelType::WindowID_DPS);
  CUIFrame::SendNotification(N::Mode_GameOver::SendGameOverEvent);
  CSoundMgr::LPlaySound(evt.bWin ? 20049 : 20050);
  // A victory reports up to three values: 11 only in a team, then 3, and 1 with the seconds
  // survived. A defeat skips them all.
  if (evt.bWin) {
    if (Battle_Module::IsTeamMode()) report(11, 1);
    report(3, 1);
    report(1, seconds);
  }
  Friend_Module::IsShowTrue = false;
  Battle_Module::GetModule().SendGameOver(evt.bWin, evt.Items);
  // A map counts once it is won: on map 5 a victory reports 5, a defeat 4.
  report(15, evt.bWin ? map : map - 1);
  return false;
}

bool MBattleLogic::OnGameQuitSuc(const LMEvent_Game_Quit_Suc&) {
  // A launcher of another kind, or none, is left alone, so a late event cannot destroy what has
  // taken the battle's place. The screen is told in either case.
  if (auto* launcher = dynamic_cast<BattleLauncher*>(CGameBoot::Instance()->Launcher())) launcher->Destroy();
  CUIFrame::SendNotification(N::BattleUI::BATTLE_GAME_QUIT_BATTLE);
  return false;
}

bool MBattleLogic::OnGameQuitLobbySuc(const LMEvent_Game_QuitLobby_Suc&) {
  // The same check for the lobby: the current launcher is destroyed only if it is a LobbyLauncher.
  if (auto* launcher = dynamic_cast<LobbyLauncher*>(CGameBoot::Instance()->Launcher())) launcher->Destroy();
  return false;
}

bool MBattleLogic::PropPickUp(const LMEvent_PropPick& evt) {
  const PropData& prop = evt.propData;
  // In battle, an item with a warehouse sort goes back to the logic, which gets the pick through
  // the other bridge. Outside of battle, or with sort 0, the view manager handles it.
  if (CGameBoot::IsBattleState()) {
    const auto item = CDTMgr::Instance().DT_Item.GetItemByID(prop.IiD);
    // An id without a table row is reported with its number. If onFailure returns, the pick goes
    // on to the view manager like an item of sort 0.
    if (!item) onFailure("MBattleLogic.PropPickUp", ("no item " + std::to_string(prop.IiD)).c_str());
    if (item && item->iWarehouseSort != 0) {
      X2LBridge::Send_MLEvent_PropPick(prop);
      return true;
    }
  }
  MarlGameViewMgr::Get().PropEntityPick(prop);
  return true;
}

// --- what goes to the servers and comes from them

template <class Record>
static Ref<Record> As(const Ref<TarsStruct>& record) {
  // The cast is to a reference, so a record of the wrong type throws std::bad_cast instead of
  // being sent. The record must not be null.
  return Ref<Record>(&dynamic_cast<Record&>(*record));
}

bool MBattleLogic::SendUdpSyncData(const LMEvent_SendUdpSyncData& evt) {
  // Alone there is nobody to keep in step with: the event ends here and nothing is sent.
  if (!Battle_Module::IsTeamMode()) return true;
  Battle_Module& battle = Battle_Module::GetModule();
  // The id decides which type the record is cast to, so both must match. Other ids are dropped.
  switch (evt.msg_id) {
    case E_MSG_ID::E_MSG_UDP_ID_REQ_SYNC: battle.SendRUdpSyncDataReq(As<TFrameOnePlayerInput>(evt.tarsMsg)); break;
    case E_MSG_ID::E_MSG_UDP_ID_REQ_FRAME: battle.SendRudpPvpFrameReq(As<TMsgReqFrame>(evt.tarsMsg)); break;
    case E_MSG_ID::E_MSG_UDP_ID_POP_LOADING_PROGRESS:
      battle.SendRUdpLoadingProgressReq(As<TMsgReqPopLoadingProgress>(evt.tarsMsg));
      break;
    default: break;
  }
  return true;
}

bool MBattleLogic::OnReciveUDPPacket(const NMEvent_UDPPacket& evt) {
  RUdpTarsHandler::simuRecvMsg(E_MSG_ID(evt.msgID), evt.msgBody);
  return true;
}

bool MBattleLogic::OnReciveUDPOffLine(const NMEvent_UDPOffLine&) {
  // Captures nothing, so it can be kept by the panel and run long after this method has returned.
  const auto leave = [] {
    // The logic is told to quit before the lobby is entered. The battle's windows are closed in
    // the callback that EnterToLobby gets, just before the lobby's window opens.
    X2LBridge::Post(MLEvent_Game_Quit{});
    CGameBoot::Instance()->EnterToLobby([] {
      App_Panel& windows = App_Panel::Instance();
      for (const auto window :
           {PanelType::WindowID_Pause, PanelType::WindowID_Battle, PanelType::WindowID_StageTitle}) {
        windows.CloseWindow(window);
      }
      windows.ShowWindow(PanelType::WindowID_Lobby);
    });
  };
  // Both callbacks are the same, so either answer leaves the battle.
  App_Panel::Instance().ShowCommonPopPanel("", "网络不稳定，游戏已掉线", leave, leave);
  return true;
}

// --- what a world reports to the town's features

bool MBattleLogic::OnChangeBagItem(const LMEvent_ChangeBagItem& evt) {
  BackPack_Module::SendChangeItemReq(evt.propID, evt.count, evt.localPosInt, false, 100, 0);
  return true;
}

bool MBattleLogic::OnReportKill(const LMEvent_ReportKill& evt) {
  constexpr int killDesire = 1002;
  // One report for each desire: two desires send two. With an empty list nothing is sent, but the
  // check below still runs, once for the whole list.
  for (const int desire : evt.desires) NPCTask_Module::SendReqReportTaskProgress(killDesire, desire, evt.victim);
  NPCTask_Module::CheckReportKillTask(evt.desires, evt.victim);
  return true;
}

bool MBattleLogic::OnWeaponsChanged(const LMEvent_WeaponsChanged& evt) {
  WeaponPlatform_Module::OnWeaponChangeInLobby(evt.weapons.size());
  TeamUp_Module& team = TeamUp_Module::GetModule();
  // The platform needs just the number of weapons, the team the weapons themselves. Outside of a
  // team the second step is skipped.
  if (team.IsInTeam()) team.SendWeaponToBattle(evt.weapons);
  return true;
}

bool MBattleLogic::OnAdWatched(const LMEvent_AdWatched&) {
  Shop_Module::SendBuyAdTicketByWatchAdReq(false);
  // Added whatever becomes of the request above, whose outcome is not looked at here.
  GameOver_Module::Count += 2;
  return true;
}

// --- what the logic waits for

bool MBattleLogic::OnCamZoomEntity(const LMEvent_CamZoomEntity& evt) {
  // No zoom is played here, so the action is run at once. Otherwise logic that waits for the end
  // of the zoom would not go on.
  if (evt.OnZoomFinishAct) evt.OnZoomFinishAct();
  return false;
}

bool MBattleLogic::Callback(const LMEvent_Callback& evt) {
  // The callback is taken out of the event before it runs, so it runs at most once, even if the
  // same event is handled again meanwhile. An empty one is skipped.
  if (const auto callback = std::exchange(evt.callback, {})) callback();
  return true;
}

bool MBattleLogic::SendNotification(const LMEvent_SendNotification& evt) {
  CUIFrame::SendNotification(evt.notifyString, evt.body);
  return true;
}

bool MBattleLogic::OnWeaponPartErr(const LMEvent_WeaponPartErr& evt) {
  // Goes on to the next listener, unlike the plain tip in OnFloatTip, which ends here.
  FloatTipsManager::Show(evt.errTip);
  return false;
}

bool MBattleLogic::OnFloatTip(const LMEvent_FloatTip& evt) {
  FloatTipsManager::Show(evt.TipContent);
  return true;
}

bool MBattleLogic::OnShowLoading(const LMEvent_ShowLoading& evt) {
  // The loading window is closed by CloseLoading, not by its id as OnSetPanelShow does with other
  // windows.
  if (evt.bShow)
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Loading);
  else
    App_Panel::Instance().CloseLoading();
  return true;
}

bool MBattleLogic::OnSetPanelShow(const LMEvent_L2M_SetPanelShow& evt) {
  if (evt.Show)
    App_Panel::Instance().ShowWindow(evt.PanelType);
  else
    App_Panel::Instance().CloseWindow(evt.PanelType);
  return true;
}

// --- the UI node

std::span<const MUISys::Row> MUISys::Handlers() {
  static constexpr Row rows[] = {On<&MUISys::OnBattleGoldChange>()};
  return rows;
}

bool MUISys::OnBattleGoldChange(const LMEvent_Battle_GetGold& evt) {
  // Passes on the amount that was added, not the total.
  CUIFrame::SendNotification(N::BattleUI::BATTLE_GET_GOLD, evt.GoldAdd);
  return false;
}
