#include "lobby/login/account_panels.h"

#include "config/common_text.h"
#include "config/data_table_mgr.h"
#include "lobby/login/login_input.h"
#include "lobby/login/login_module.h"
#include "lobby/login/login_panel.h"
#include "platform/text.h"
#include "ui/framework/ui_frame.h"

using enum ECommonText;

static Login_Module& Login() { return Login_Module::GetModule(); }
static void SetLabel(const CButtonVok& button, ECommonText text) { SetLabel(button.GetNode(), CommonText(text)); }

Login_Panel& AccountPart::Window() const {
  for (const Node* node = &GetNode(); node; node = node->Parent()) {
    if (Login_Panel* const window = node->Get<Login_Panel>()) return *window;
  }
  throw Failure(GetNode().name + " stands in no login window");
}

void AccountPart::Back() { Window().loginPanelMgr.ReturnToPreviousPanel(); }

void PasswordField::Awake() {
  field->isPassword = true;
  selected->SetEnabled(false);
  field->onSelect = [this](const std::string&) { selected->SetEnabled(true); };
  field->onEndEdit = [this](const std::string&) { selected->SetEnabled(false); };
  show->onValueChanged = [this](bool shown) {
    field->isPassword = !shown;
    if (Image* const eye = show->GetNode().Get<Image>()) eye->SetEnabled(!shown);
  };
}

void LoginRegist_Panel::OnCreate() {
  // This only tells the player what is wrong with the name. No next step follows.
  btn_Next->onClick = [this] { LoginInput::IsInputAccountValid(input_Account->text); };
  btn_Back->onClick = [this] { Back(); };
}

void LoginRegist_Panel::OnLanguageChange() {
  input_Account->placeholder = CommonText(eText_inputAccount);
  SetLabel(*btn_Next, eText_NextStep);
  title->text = CommonText(eText_PersonalizedRegist);
}

// --- codes for phones

void VerifyCodePart::OnBtn_SendVerification() {
  const std::string phone = input_PhoneNum->text;
  if (!LoginInput::IsInputPhoneNumValid(phone) || Login().SecondsToNextCode() > 0) return;
  Login().sendIdentifyCodeReq(phone, [self = Weak(this)](bool) {
    if (self) self->VerifyCountDown();  // refused: the countdown ends at once
  });
  VertifySentTip->text = CommonText(eText_VertifyCodeHasSentTo) + "<color=#ffe400> " + phone + "</color>";
  VerifyCountDown();
}

void VerifyCodePart::VerifyCountDown() {
  CancelCalls("VerifyCountDown");
  const int left = Login().SecondsToNextCode();
  btn_GetVerifyCode->SetEnable(left == 0);
  if (left == 0) {
    SetLabel(*btn_GetVerifyCode, eText_getVerification);
    return VertifySentTip->text.clear();
  }
  SetLabel(btn_GetVerifyCode->GetNode(), Format("{0}\n({1})", CommonText(eText_Resend), left));
  CallLater("VerifyCountDown", 1, [this] { VerifyCountDown(); });
}

void VerifyCodePart::OnLanguageChange() {
  input_PhoneNum->placeholder = CommonText(eText_inputPhone);
  input_Vertify->placeholder = CommonText(eText_inputVerification);
  VerifyCountDown();
}

bool VerifyCodePart::HasPhoneAndCode() const {
  return LoginInput::IsInputPhoneNumValid(input_PhoneNum->text) && !input_Vertify->text.empty();
}

void VerifyCodePart::StorePhone() const {
  auto& data = Login().GetModuleData();
  data._isPhoneNumber = true;
  data._sPhoneNumber = input_PhoneNum->text;
  data._sPhoneVerify = input_Vertify->text;
}

void LoginPhoneReg_Panel::OnCreate() {
  btn_Next->onClick = [this] {
    if (HasPhoneAndCode()) StorePhone();
  };
  btn_OneKey_Reg->onClick = [] { CUIFrame::SendNotification(N::Mode_Login::OneKey_Regist); };
  btn_Back->onClick = [this] { Back(); };
}

void LoginPhoneReg_Panel::OnLanguageChange() {
  VerifyCodePart::OnLanguageChange();
  SetLabel(*btn_Next, eText_NextStep);
  SetLabel(*btn_Account_Reg, eText_PersonalizedRegist);
  SetLabel(*btn_OneKey_Reg, eText_registOneKey);
  title->text = CommonText(eText_PhoneRegist);
}

void LoginFindPwd_Panel::OnLanguageChange() {
  VerifyCodePart::OnLanguageChange();
  SetLabel(*btn_OK, eText_NextStep);
  title->text = CommonText(eText_1700154);
}

void LoginFindPwd_Panel::OnCreate() {
  btn_GetVerifyCode->onClick = [this] { OnBtn_SendVerification(); };
  btn_OK->onClick = [this] {
    if (!HasPhoneAndCode()) return;
    StorePhone();
    Login().sendFindPasswdReq(input_PhoneNum->text, input_Vertify->text);
  };
  btn_Back->onClick = [this] { Back(); };
}

// --- phones

void LoginPhone_Panel::OnCreate() {
  btn_Phone_Login->onClick = [this] {
    if (!LoginInput::IsInputPhoneNumValid(input_Phone->text) || !LoginInput::IsInputPasswordValid(input_Pwd->text))
      return;
    auto& data = Login().GetModuleData();
    data._sPhoneNumber = input_Phone->text;
    data._sPhonePwd = input_Pwd->text;
    data._isPhoneNumber = true;
    Login().SendLoginReq("", "", E_LOGIN_TYPE_PHONE_NUMBER);
  };
  btn_Account_Login->onClick = [this] { Window().SetPanelActive(true); };  // the fields for an account's name
  btn_Phone_Regist->onClick = [this] { Window().SetPanelActive(false); };  // hides these fields
}

void LoginPhone_Panel::OnLanguageChange() {
  txt_Phone->text = CommonText(eText_phoneNumber);
  txt_Password->text = CommonText(eText_password);
  input_Phone->placeholder = CommonText(eText_inputPhone);
  input_Pwd->placeholder = CommonText(eText_inputPassword);
  SetLabel(*btn_Account_Login, eText_accountToLogin);
  SetLabel(*btn_Phone_Login, eText_login);
  SetLabel(*btn_Phone_Regist, eText_PhoneRegist);
}

void LoginFindAccount_Panel::OnLanguageChange() {
  txt_PhoneNumber->text = CommonText(eText_phoneNumber);
  input_PhoneNum->placeholder = CommonText(eText_inputPhone);
  SetLabel(*btn_OK, eText_ok);
  SetLabel(*btn_Account_Login, eText_accountToLogin);
}

void LoginFindAccount_Panel::OnCreate() {
  btn_OK->onClick = [this] {
    if (LoginInput::IsInputPhoneNumValid(input_PhoneNum->text)) Login().sendFindAccountReq(input_PhoneNum->text);
  };
  btn_Account_Login->onClick = [this] { Window().SetPanelActive(true); };
}

// --- passwords

void NewPasswordPart::OnCreate() {
  btn_OK->onClick = [this] {
    const std::string password = input_Pwd->field->text;
    if (password != input_PwdVertify->field->text) {
      LoginInput::ShowError(eText_passwordInconformity);
    } else if (LoginInput::IsInputPasswordValid(password)) {
      OnNewPassword(password);
    }
  };
  btn_Back->onClick = [this] { Back(); };
}

void NewPasswordPart::OnLanguageChange() {
  for (const auto* const input : {&input_Pwd, &input_PwdVertify})
    (*input)->field->placeholder = CommonText(eText_inputPassword);
  SetLabel(*btn_OK, OkText());
  tip->text = CommonText(eText_TipForSetPwd);
}

void LoginSetPwd::OnNewPassword(const std::string& password) {
  auto& data = Login().GetModuleData();
  if (loginType == E_LOGIN_TYPE_USERNAME) {
    data._isPhoneNumber = false;
    data._sUserName = sInputAccount;
    data._sPassword = password;
  } else if (loginType == E_LOGIN_TYPE_PHONE_NUMBER) {
    data._isPhoneNumber = true;
    data._sPhonePwd = password;
  }
}

void LoginResetPwd::OnNewPassword(const std::string& password) {
  auto& data = Login().GetModuleData();
  data._isPhoneNumber = true;
  data._sPhonePwd = password;
  CUIFrame::SendNotification(N::Mode_Login::ResetPwd, password);  // the window fills it in
  Login().SendResetPasswdReq(password);
}
