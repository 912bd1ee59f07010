/*
 * Drives the login window: its buttons, its fields, the list of earlier accounts and the
 * announcement. The two input fields are the shared state: the account list and the replies write
 * to them, and the buttons read them again at each press. OnInitialize() binds the widgets, and
 * OnOpen() starts two repeating calls that OnClose() cancels by name. Replies arrive as
 * notifications in OnControlNotify(), which takes most of their content from Login_Module's data.
 */
#include "lobby/login/login_panel.h"

#include <algorithm>

#include "config/common_text.h"
#include "core/config/build.h"
#include "lobby/login/login_input.h"
#include "lobby/login/login_module.h"
#include "net/heartbeat_mgr.h"
#include "net/qv_network.h"
#include "platform/engine/engine.h"
#include "platform/text.h"
#include "proto/enums.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/windows.h"
#include "ui/texts/dirty_text_filter.h"

// --- the parts of the window

void LoginPanelMgr::OpenNewPanel(Node* panel) {
  if (!panel) return;
  // Hidden before the new one is shown: if `panel` is already on top, the other order would leave
  // it invisible. Entries are weak, so a node may be gone by now.
  if (!_loginPanels.empty() && _loginPanels.back()) _loginPanels.back()->SetActive(false);
  panel->SetActive(true);
  _loginPanels.push_back(panel);
}

void LoginPanelMgr::ReturnToPreviousPanel() {
  if (_loginPanels.empty()) return;
  if (const auto top = _loginPanels.back()) top->SetActive(false);
  _loginPanels.pop_back();
  if (!_loginPanels.empty() && _loginPanels.back()) _loginPanels.back()->SetActive(true);
}

void LoginPanelMgr::ReturnToGivenPanel(Node* panel) {
  // The search also guards the loop below, which needs the panel in the stack to stop before
  // back() is called on an empty one. With {A, B, C} and A, it goes back twice.
  if (std::ranges::find(_loginPanels, Weak(panel)) == _loginPanels.end()) return OpenNewPanel(panel);
  while (_loginPanels.back() != Weak(panel)) ReturnToPreviousPanel();
}

void LoginPanelMgr::ClearLoginPanelStack() {
  // The stack is emptied first and its old content hidden in one go, so no lower part is shown in
  // between, as it would be with ReturnToPreviousPanel().
  for (const auto& panel : std::exchange(_loginPanels, {})) {
    if (panel) panel->SetActive(false);
  }
}

// --- the window

void Login_Panel::OnInitialize() {
  if (Build::IsIOS()) {
    // Indexed by the number of Build::mode, so the order must match that enum: 4 shows as Release.
    constexpr const char* modes[] = {"None", "Dev", "Test", "Preview", "Release"};
    txt_Version->text = Format("V:{0}_{1}", Build::versionName, modes[int(Build::mode)]);
  }
  LoginAccounts::GetModule().ReadAccountFromLocal();
  input_account->onValueChanged = [](const std::string& name) { Login_Module::typedAccount = name; };
  FillLastAccount();
  _accountOptions->SetActive(false);
  _annoucementPanel->SetActive(false);
  for (Component* const part : std::initializer_list<Component*>{
           registration.Get(), phoneRegistration.Get(), phoneLogin.Get(), setPassword.Get(), resetPassword.Get(),
           findPassword.Get(), findAccount.Get(), zoneList.Get()}) {
    part->GetNode().SetActive(false);
  }

  // the buttons
  btn_login->onClick = [this] { OnBtnLogin(); };
  btn_register->onClick = [this] { OnBtnRegister(); };
  btn_registerByTourist->onClick = [this] {
    // Kept before the request goes out, for the comparison when Plat_Regist_Rsp comes. Empty
    // fields work too, as two pairs of empty strings are equal.
    accountToRegister = TypedAccount();
    Login_Module::GetModule().SendRegistryByTourist();
  };
  btn_accountOption->onClick = [this] { OnBtnAccountOption(); };
  btn_annouce->onClick = [this] { OnBtnAnnouce(); };
  btnLoginQQ->onClick = btnLoginWechat->onClick = [this] { OnSocialLogin(); };
  _btnAnnouceClose->onClick = _btnAnnouceConfirm->onClick = [this] { ShowAnnoucement(false); };

  // the fields
  for (InputField* const field : {&*input_account, &*input_pwd}) {
    // Captures the pointer by value, as the loop variable is gone when the player ends his input.
    // The flag is only there because FilterText() needs it; the filtered text is put back either
    // way.
    field->onEndEdit = [field](const std::string& text) {
      bool hasDirtyText = false;
      field->Set(DirtyTextFilter::FilterText(text, hasDirtyText));
    };
  }
  input_pwd->isPassword = true;
  toggle_showPwd->onValueChanged = [this](bool show) {
    input_pwd->isPassword = !show;
    if (Image* const eye = toggle_showPwd->GetNode().Get<Image>()) eye->SetEnabled(!show);
  };

  // Set before the request, because OnOpen() takes a cleared flag as the sign that the zones have
  // come.
  Login_Module::mFirstRequestZone = true;
  Login_Module::GetModule().SendZoneListReq();
}

void Login_Panel::OnOpen() {
  loginPanelMgr.ClearLoginPanelStack();
  Login_Module::GetModule().SendSysNoticesReq();
  if (Build::IsIOS()) ShowSplash(false);

  // HeartbeatMgr only begins to send hellos after the login.
  constexpr double firstHello = 10, helloInterval = 20;  // s
  CallLater("SendHeartBeat", firstHello, HeartbeatMgr::SendIfConnected, helloInterval);

  const auto requestMissingZones = [this] {
    const bool haveZonesCome = !Login_Module::mFirstRequestZone;
    if (haveZonesCome) return CancelCalls("SendZoneListReqRepeat");
    // Not while the player is asked whether to connect again: a request would connect without his answer.
    if (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel)) return;
    Login_Module::GetModule().RequestMissingZones();
  };
  constexpr double zonesInterval = 5;  // s
  CallLater("SendZoneListReqRepeat", zonesInterval, requestMissingZones, zonesInterval);
}

void Login_Panel::OnClose() {
  CancelCalls("SendHeartBeat");
  CancelCalls("SendZoneListReqRepeat");
}

void Login_Panel::OnControlNotify(const Notification& notification) {
  using Login = N::Mode_Login;
  Login_Module& login = Login_Module::GetModule();
  auto& data = login.GetModuleData();
  if (notification.Name == Login::Plat_Regist_Rsp && data._RegistRsp) {
    if (TypedAccount() == accountToRegister) FillAccount(data._RegistRsp->sUid, data._RegistRsp->sPasswd);
  } else if (notification.Name == Login::OfficialWriteLocal) {
    data._sUserName = input_account->text;
    data._sPassword = input_pwd->text;
    data._isPhoneNumber = LoginInput::IsInputPhone(input_account->text);
    // The comma keeps both assignments under the if. For an account that isn't a phone number, the
    // phone's data stays as it was.
    if (data._isPhoneNumber) data._sPhoneNumber = data._sUserName, data._sPhonePwd = data._sPassword;
    login.AppendAccountInfoBySelf();
  } else if (notification.Name == Login::ResetPwd && notification.Body.Is<std::string>()) {
    input_pwd->Set(notification.Body.As<std::string>());
  } else if (notification.Name == Login::Annoucement && data._SysNoticeRsp && !data._SysNoticeRsp->sNotices.empty()) {
    _txtAnnouceContent->text = data._SysNoticeRsp->sNotices;
  } else if (notification.Name == Login::OpenAnnoucement && login.IsNoticeNew()) {
    ShowAnnoucement(true);
    login.OnNoticeShown();
  } else if (notification.Name == Login::OfficialLoginFail) {
    loginPanelMgr.OpenNewPanel(&*_AccountLogin);
  }
}

void Login_Panel::FillAccount(const std::string& account, const std::string& password) {
  input_account->Set(account);
  input_pwd->Set(password);
}

void Login_Panel::FillLastAccount() {
  const auto& accounts = LoginAccounts::GetModule().All();
  // A copy, so that an empty list gives a blank account instead of reading accounts[0].
  const LoginAccountInfo last = accounts.empty() ? LoginAccountInfo() : accounts[0];
  FillAccount(last.sAccount, last.sPassword);
}

void Login_Panel::OnBtnLogin() {
  const std::string account = input_account->text, password = input_pwd->text;
  if (LoginInput::IsInputPhone(account)) {
    // These calls only show the player what is wrong. To log in with a phone number, he needs LoginPhone_Panel.
    if (LoginInput::IsInputPhoneNumValid(account)) LoginInput::IsInputPasswordValid(password);
    return;
  }
  // Stops at the first check that fails, so a wrong account doesn't bring up the password's error
  // as well.
  if (LoginInput::IsInputAccountValid(account) && LoginInput::IsInputPasswordValid(password))
    Login_Module::GetModule().SendLoginReq(account, password, E_LOGIN_TYPE_USERNAME);
}

void Login_Panel::OnBtnRegister() {
  const std::string account = input_account->text, password = input_pwd->text;
  if (!LoginInput::IsInputAccountValid(account) || !LoginInput::IsInputPasswordValid(password)) return;
  // Only after the checks: a refused press must not replace what the reply to an earlier
  // registration is compared with.
  accountToRegister = TypedAccount();
  Login_Module::GetModule().SendPlatRegistReq(account, password);
}

// The buttons for other services do no more than this.
void Login_Panel::OnSocialLogin() {
  if (!Login_Module::bToggleAgree) LoginInput::ShowError(ECommonText::eText_UnToggleAgreeTip);
}

// --- the accounts that were used before

void Login_Panel::OnFill() {
  // The id comes from the name alone, so an account keeps it if its password changes or the list
  // is reordered.
  const auto getLineId = [](const LoginAccountInfo& account) { return std::hash<std::string>()(account.sAccount); };
  const auto showAccount = [this](AccountOption& line, const LoginAccountInfo& account) {
    line.txtAccount->text = account.sAccount;
    // The handlers keep copies, since they run after the reference `account` has ended.
    line.choose->onClick = [this, account] { ChooseAccount(account); };
    line.BtnDele->onClick = [this, name = account.sAccount] { AskToDelete(name); };
  };
  accountOption.Fill(LoginAccounts::GetModule().GetRecent(), KeyedBy(getLineId), showAccount);
}

// A guest has never seen his password: only this list has it.
void Login_Panel::AskToDelete(const std::string& account) {
  const std::string question = Format("确定删除账号{0}吗？", EscapeTags(account));  // "delete the account {0}?"
  // The answer may come after the window is gone, hence the weak pointer and the copied name.
  App_Panel::Instance().ShowSceneQuestion("提示", question, [account, window = Weak(this)] {
    if (window) window->DeleteAccount(account);
  });
}

void Login_Panel::DeleteAccount(const std::string& account) {
  // First out of the list, since FillLastAccount() takes entry 0, which may be this very account.
  LoginAccounts::GetModule().DeleteAccount(account);
  // The password must not stay in the field: the next player could log in with it.
  if (input_account->text == account) FillLastAccount();
  FillLater();
}

void Login_Panel::ChooseAccount(const LoginAccountInfo& account) {
  FillAccount(account.sAccount, account.sPassword);
  _accountOptions->SetActive(false);
  // Sets the arrow for a closed list outright, where OnBtnAccountOption() only flips it. Left
  // flipped, it would point the wrong way from then on.
  btn_accountOption->GetNode().local.scale = {1, 1, 1};
}

void Login_Panel::OnBtnAccountOption() {
  // The list and its arrow change together: starting from 1, the arrow's y goes to -1 on opening
  // and back to 1 on closing.
  _accountOptions->SetActive(!_accountOptions->IsActive());
  if (!_accountOptions->IsActive()) accountOptionParent->local.position.y = 0;  // scrolls back to the top
  Vector3& scale = btn_accountOption->GetNode().local.scale;
  scale = {1, -scale.y, 1};  // its arrow points the other way
}

void Login_Panel::ShowAnnoucement(bool show) {
  _annoucementPanel->SetActive(show);
  _AccountLogin->SetActive(!show);
}

void Logging_Panel::Update() {
  Quaternion& rotation = circle->GetNode().local.rotation;
  // Scaled by the frame's time, so the speed doesn't depend on the frame rate: with angular = 1, a
  // frame of 0.02 s turns it by -0.02 degrees.
  rotation = rotation * Quaternion::Euler(0, 0, float(-angular * Time::Delta()));
}

// --- the windows and the notifications that they get

void RegisterLogin(Windows& windows) {
  using Login = N::Mode_Login;
  // OnControlNotify() acts on six of these names and ignores the others. A new branch there also
  // needs its name here.
  windows.Add<Login_Panel>("Login_Control", "LoginPanel/Login_Panel",
                           {Login::Plat_Login_Rsp, Login::Plat_Regist_Rsp, Login::Plat_ZoneList_Rsp,
                            Login::Plat_EnterGame_Rsp, Login::Open_Login_Panel, Login::OneKey_Regist,
                            Login::Annoucement, Login::OfficialWriteLocal, Login::FillAccountInfo, Login::ResetPwd,
                            Login::Query_UserInfo_Rsp, Login::OfficialLoginFail, Login::OpenAnnoucement});
  windows.Add<Logging_Panel>("Logging_Control", "LoginPanel/LoggingPanel");
  windows.Add<CPanelBase>("BindPhone_Control", "VerifyName/BindPhone_Control",
                          {Login::Binding_Success, Login::VerifyName});
}
