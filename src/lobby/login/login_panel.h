// The login window: the account and its password, the accounts that were used before, and the announcement.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "lobby/login/login_accounts.h"
#include "lobby/login/zone_list_panel.h"
#include "ui/framework/panel.h"
#include "ui/widgets/button_vok.h"

// A stack of parts of the window, of which only the top one is shown.
class LoginPanelMgr {
 public:
  void OpenNewPanel(Node* panel);
  void ReturnToPreviousPanel();
  void ClearLoginPanelStack();

  // --- nothing here calls these
  void ReturnToGivenPanel(Node* panel);  // opens it if it isn't in the stack

 private:
  std::vector<Weak<Node>> _loginPanels;
};

// A line in the list of accounts.
struct AccountOption : Component {
  Child<Button> choose{this};
  Child<Text> txtAccount{this, "txtAccount"};
  Child<Button> BtnDele{this, "BtnDele", "删除"};
};

class Login_Panel : public CPanelBase {
 public:
  LoginPanelMgr loginPanelMgr;
  void SetPanelActive(bool accountLogin) { _AccountLogin->SetActive(accountLogin); }  // the fields and buttons
  void ShowSplash(bool show) { Splash->SetActive(show); }

 private:
  void OnInitialize() override;
  void OnOpen() override;
  void OnFill() override;
  void OnClose() override;
  void OnControlNotify(const Notification& notification) override;

  void FillAccount(const std::string& account, const std::string& password);
  void FillLastAccount();  // clears the fields if no account was used on this device
  // The account and the password.
  std::pair<std::string, std::string> TypedAccount() const { return {input_account->text, input_pwd->text}; }
  void ChooseAccount(const LoginAccountInfo& account);
  void AskToDelete(const std::string& account);
  void DeleteAccount(const std::string& account);
  void OnBtnAccountOption();
  void OnBtnLogin();
  void OnBtnRegister();
  void OnSocialLogin();             // asks for the terms of use. There is no such login
  void ShowAnnoucement(bool show);  // in place of the fields and buttons
  void OnBtnAnnouce() { ShowAnnoucement(!_annoucementPanel->IsActive()); }

  // TypedAccount() when the player pressed the button for a registration. If he types something else before the reply
  // comes, the reply doesn't replace that.
  std::pair<std::string, std::string> accountToRegister;

  Child<Node> Splash{this, "Splash"}, _AccountLogin{this, "login"};
  Child<Text> txtAccount{this, "login/bg_InputAcc/txtAccount", "账号"};
  Child<InputField> input_account{this, "login/bg_InputAcc/input_account", "请输入账号"};
  Child<Text> txtPwd{this, "login/bg_InputPwd/txtPwd", "密码"};
  Child<InputField> input_pwd{this, "login/bg_InputPwd/input_pwd", "请输入密码"};
  Child<Toggle> toggle_showPwd{this, "login/bg_InputPwd/toggle_showPwd"};
  Child<CButtonVok> btn_accountOption{this, "login/bg_InputAcc/btn_accountOption", "账号列表"};
  Child<Node> _accountOptions{this, "login/bg_InputAcc/AccountList"};
  Child<ScrollRect> accountList{this, "login/bg_InputAcc/AccountList"};
  Child<Node> accountOptionParent{this, "login/bg_InputAcc/AccountList/accountOptionParent"};
  ChildList<AccountOption> accountOption{this, "login/bg_InputAcc/AccountList/accountOptionParent/accountOption"};
  Child<Button> btn_register{this, "login/btn_register", "注册"},
      btn_registerByTourist{this, "login/btn_registerByTourist", "游客注册"},
      btn_login{this, "login/btn_login", "登录"}, btn_annouce{this, "login/btn_annouce", "公告"};
  Child<Button> btnLoginQQ{this, "login/btnLoginQQ", "QQ登录"},
      btnLoginWechat{this, "login/btnLoginWechat", "微信登录"};
  Child<Text> txt_Version{this, "txt_Version"};
  Child<LoginRegist_Panel> registration{this, "LoginRegist_Panel"};
  Child<LoginPhoneReg_Panel> phoneRegistration{this, "LoginPhoneReg_Panel"};
  Child<LoginPhone_Panel> phoneLogin{this, "LoginPhone_Panel"};
  Child<LoginSetPwd> setPassword{this, "LoginSetPwd"};
  Child<LoginResetPwd> resetPassword{this, "LoginResetPwd"};
  Child<LoginFindPwd_Panel> findPassword{this, "LoginFindPwd_Panel"};
  Child<LoginFindAccount_Panel> findAccount{this, "LoginFindAccount_Panel"};
  Child<ZoneList_Panel> zoneList{this, "ZoneList_Panel"};
  Child<Node> _annoucementPanel{this, "AnnoucementPanel"};
  Child<Text> _txtAnnouceContent{this, "AnnoucementPanel/bg/Content/Viewport/Text", "暂无公告"};
  Child<Button> _btnAnnouceClose{this, "AnnoucementPanel/bg/BtnClose", "关闭"},
      _btnAnnouceConfirm{this, "AnnoucementPanel/bg/BtnOK", "确定"};
};

// A turning circle that the player sees while he is being registered or logged in. The login window still reacts to
// him, so that he can choose another account.
class Logging_Panel : public CPanelBase {
 public:
  float angular = 1;  // degrees a second

 private:
  void OnInitBefore() override { letsPointerThrough = true; }
  void Update() override;
  Child<Image> circle{this, "circle"};
};
