/*
 * Connects the window over the town with the modules behind it. OnInitialize() ties the buttons to
 * their actions, OnOpen() places the stick and asks for the sign-in state, and OnFill() copies
 * balances and red dots from the modules. Replies come back as notifications through
 * OnControlNotify(). The sign-in uses this whole path: OnOpen() sends the request, the reply
 * arrives as a notification, and the flag opensSignIn lets only the first reply after an opening
 * start the sign-in.
 */
#include "lobby/town/lobby_panel.h"

#include "config/common_text.h"
#include "config/data_table_mgr.h"
#include "lobby/bag/coins_module.h"
#include "lobby/mail/mail_module.h"
#include "lobby/services/analytics.h"
#include "lobby/shop/shop_module.h"
#include "lobby/sign_in/sign_in_seven_day_module.h"
#include "lobby/team/team_up_module.h"
#include "lobby/town/arrivals.h"
#include "proto/enums.h"
#include "proto/task.h"
#include "shell/events/battle.h"
#include "ui/framework/app_panel.h"
#include "ui/texts/float_tips.h"

void Lobby_Panel::OnInitialize() {
  letsPointerThrough = true;
  JoyPos->anchorMin = JoyPos->anchorMax = {0, 0};
  JoyPos->SetAnchoredPosition({200, 160});  // from the lower left corner
  // The handler holds its own copy of the window type, because it runs after this method has
  // returned.
  const auto opens = [](PanelType window) { return [window] { App_Panel::Instance().ShowWindow(window); }; };
  btnStart->onClick = [] { TeamUp_Module::GetModule().StartSoloRun(); };
  BackPack_Btn->onClick = opens(PanelType::WindowID_BackPack);
  Shop_Btn->onClick = [open = opens(PanelType::WindowID_Shop)] {
    VUDEVIzorazo::TrackUIClick(QVTrackUITypeEnum::Shop);
    open();
  };
  Mail_Btn->onClick = [this, open = opens(PanelType::WindowID_Mail)] {
    constexpr double delay = 0.15;  // s. By then, the newest list has usually come
    Mail_Module::GetModule().SendGetMailListReq();
    // Each press requests the list anew, but a second press within the 0.15 s doesn't start a
    // second routine, so the window opens once.
    const bool isOpening = openMailRoutine && openMailRoutine->IsRunning();
    if (!isOpening) openMailRoutine = Run(After(delay, open));
  };
  AdShop_Btn->onClick = opens(PanelType::WindowID_AdShop);
  SignIn_SevenDay_Btn->onClick = opens(PanelType::WindowID_SignIn_SevenDay);
  BtnAddLumoDou->onClick = opens(PanelType::WindowID_TopUp);
  // "Watch ads to get tickets"
  BtnAddGold->onClick = [] { FloatTipsManager::Show(CommonText(ECommonText::eText_3000004)); };
}

void Lobby_Panel::OnOpen() {
  joyStick->SetInitPos(JoyPos->GetNode().WorldTransform().position);
  Run(Mail_Module::GetModule().RefreshPeriodically());
  // Set before the request, so that the reply finds the flag.
  opensSignIn = true;
  SignIn_SevenDayModule::GetModule().ReqGetSevenDaySignInInfo();
}

void Lobby_Panel::OnFill() {
  const auto& balances = Player_Module::GetModule().GetModuleData();
  TextGold->text = std::to_string(balances.AdTicket);  // not gold, despite its name
  TextLumoDou->text = std::to_string(balances.LumoBean);
  Shortcut->Fill();
  Img_AdShopRedNode->GetNode().SetActive(Shop_Module::GetModule().CheckAlert(EN_SALE_TYPE_AD));
  Mail_Rednode->GetNode().SetActive(Mail_Module::GetModule().GetModuleData().bHasAvailableReward);
  SignIn_SevenDayModule& signIn = SignIn_SevenDayModule::GetModule();
  // This node is the parent of the sign-in button and its red dot, so hiding it hides both,
  // whatever the next line sets.
  SignIn->SetActive(signIn.CheckOpen());
  SignIn_SevenDay_Btn_RedNode->GetNode().SetActive(signIn.CheckRedNode());
}

void Lobby_Panel::OnControlNotify(const Notification& notification) {
  if (notification.Name == N::Mode_NPCTask::Mode_CreateSubmitNPC) {
    if (auto* const task = notification.Body.Entity<TUserTaskInfo>()) CreateSubmitNPC(Ref(task));
  } else if (notification.Name == N::Mode_SignIn::SevenDay_RefreshLobbyPanel && opensSignIn) {
    constexpr double delay = 0.5;  // s
    // Further refreshes while the window stays open must not bring up the sign-in again. The next
    // OnOpen() sets the flag once more.
    opensSignIn = false;
    Run(After(delay, [] { SignIn_SevenDayModule::GetModule().LoginAutoPop(); }));
  } else if (notification.Name == N::Mode_Role::ShowBirth) {
    EntityBirthShow(notification.Body.As<MLEvent_EntityBirth>());
  }
}

void RegisterTown(Windows& windows) {
  windows.Add<Lobby_Panel>(
      "Lobby_Control", "Lobby/Lobby_Panel",
      {N::Player_Data::AdTicketChange, N::Player_Data::LumoBeanChange, N::Mode_BagItem::UpdateDataDes,
       N::Mode_NPCTask::Mode_CreateSubmitNPC, N::Mode_SignIn::SevenDay_RefreshLobbyPanel, N::Mode_Shopping::UpdateAll,
       N::Mode_Role::ShowBirth, N::LobbyUI::UpdateMailRedPoint, N::Mode_Shopping::OpenAdShopPanel});
}
