#include "lobby/login/account_panels.h"

#include "config/data_table_mgr.h"
#include "lobby/login/login_module.h"
#include "lobby/login/login_panel.h"
#include "platform/text.h"
#include "ui/framework/ui_frame.h"

static Login_Module& Login() { return Login_Module::GetModule(); }
static std::string CommonText(int id) { return DataTableMgr::Instance().GetCommonTextById(ECommonText(id)); }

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
  btn_Next->onClick = [this] { LoginInput::IsInputAccountValid(input_Account->text); };
  btn_Back->onClick = [this] { Back(); };
}

// --- codes for phones

void VerifyCodePart::OnBtn_SendVerification() {
  const std::string phone = input_PhoneNum->text;
  if (!LoginInput::IsInputPhoneNumValid(phone) || _nVerifyCountDown != Idle) return;
  Login().sendIdentifyCodeReq(phone, 0, [self = Weak(this)](bool) {
    if (self) self->_nVerifyCountDown = 1;  // the next step ends it
  });
  btn_GetVerifyCode->SetEnable(false);
  VertifySentTip->text = CommonText(200068) + "<color=#ffe400> " + phone + "</color>";
  VerifyCountDown();
}

void VerifyCodePart::VerifyCountDown() {
  if (--_nVerifyCountDown >= 1) {
    Label(btn_GetVerifyCode->GetNode(), Format("{0}\n({1})", CommonText(200066), _nVerifyCountDown));
    return CallLater("VerifyCountDown", 1, [this] { VerifyCountDown(); });
  }
  _nVerifyCountDown = Idle;
  Label(btn_GetVerifyCode->GetNode(), CommonText(200041));
  btn_GetVerifyCode->SetEnable(true);
  VertifySentTip->text.clear();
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

void LoginFindPwd_Panel::OnCreate() {
  btn_GetVerifyCode->onClick = [this] { OnBtn_SendVerification(); };
  btn_OK->onClick = [this] {
    if (!HasPhoneAndCode()) return;
    StorePhone();
    Login().sendFindPasswdReq(input_PhoneNum->text, 0, input_Vertify->text);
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
  btn_Account_Login->onClick = [this] { Window().SetPanelActive(true); };
  btn_Phone_Regist->onClick = [this] { Window().SetPanelActive(false); };
}

void LoginFindAccount_Panel::OnCreate() {
  btn_OK->onClick = [this] {
    if (LoginInput::IsInputPhoneNumValid(input_PhoneNum->text)) Login().sendFindAccountReq(input_PhoneNum->text, 0);
  };
  btn_Account_Login->onClick = [this] { Window().SetPanelActive(true); };
}

// --- passwords

void NewPasswordPart::OnCreate() {
  btn_OK->onClick = [this] {
    const std::string password = input_Pwd->field->text;
    if (password != input_PwdVertify->field->text) {
      LoginInput::Tell(200053);
    } else if (LoginInput::IsInputPasswordValid(password)) {
      Take(password);
    }
  };
  btn_Back->onClick = [this] { Back(); };
}

void LoginSetPwd::Take(const std::string& password) {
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

void LoginResetPwd::Take(const std::string& password) {
  auto& data = Login().GetModuleData();
  data._isPhoneNumber = true;
  data._sPhonePwd = password;
  CUIFrame::SendNotification(N::Mode_Login::ResetPwd, password);
  Login().SendResetPasswdReq(password);
}
