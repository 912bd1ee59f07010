// The parts of the login window for registration, logins by phone, and lost accounts and passwords. They are hidden,
// and no button of the window opens them.
#pragma once

#include <string>

#include "config/common_text.h"
#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "proto/enums.h"
#include "ui/widgets/button_vok.h"

class Login_Panel;

class AccountPart : public Component {
 public:
  virtual void OnLanguageChange() = 0;  // sets all labels. Nothing calls it

 protected:
  void Awake() override { OnCreate(); }
  virtual void OnCreate() = 0;
  Login_Panel& Window() const;  // the login window that this part belongs to
  void Back();                  // shows the part that was open before
};

// An input field for a password, with a toggle that makes the password readable.
struct PasswordField : Component {
  Child<InputField> field{this};
  Child<Toggle> show{this, "toggle_showPwd"};
  Child<Image> selected{this, "selected"};  // a mark: the player is typing here

 private:
  void Awake() override;
};

// Takes the name of a new account. "下一步" ("next") only checks the name.
class LoginRegist_Panel : public AccountPart {
  void OnCreate() override;
  void OnLanguageChange() override;
  Child<Text> title{this, "bg/Title"};
  Child<CButtonVok> btn_Next{this, "btn_Next", "下一步"}, btn_Back{this, "btn_Back", "返回"};
  Child<InputField> input_Account{this, "input_Account", "账号"};
};

// A part that can have a verification code sent to a phone. Then its button counts down until the player may request
// another code.
class VerifyCodePart : public AccountPart {
 protected:
  void OnLanguageChange() override;
  void OnBtn_SendVerification();
  bool HasPhoneAndCode() const;  // also tells the player what is wrong with the phone number
  void StorePhone() const;       // for the next login
  Child<CButtonVok> btn_GetVerifyCode{this, "btn_GetVerifyCode", "获取验证码"}, btn_Back{this, "btn_Back", "返回"};
  Child<Text> title{this, "bg/Title"}, VertifySentTip{this, "VertifySentTip"};
  Child<InputField> input_PhoneNum{this, "input_PhoneNum", "手机号"}, input_Vertify{this, "input_Vertify", "验证码"};

 private:
  void VerifyCountDown();  // shows the seconds that are left, and calls itself each second
};

// The buttons "next" and "back" work. btn_OneKey_Reg only sends a notification that nothing uses.
class LoginPhoneReg_Panel : public VerifyCodePart {
  void OnCreate() override;
  void OnLanguageChange() override;
  Child<CButtonVok> btn_Next{this, "btn_Next", "下一步"}, btn_Account_Reg{this, "btn_Account_Reg", "账号注册"},
      btn_OneKey_Reg{this, "btn_OneKey_Reg", "一键注册"};
};

class LoginFindPwd_Panel : public VerifyCodePart {
  void OnCreate() override;
  void OnLanguageChange() override;
  Child<CButtonVok> btn_OK{this, "btn_OK", "确定"};
};

class LoginPhone_Panel : public AccountPart {
  void OnCreate() override;
  void OnLanguageChange() override;
  Child<Text> txt_Phone{this, "txt_Phone"}, txt_Password{this, "txt_Password"};
  Child<CButtonVok> btn_Account_Login{this, "btn_Account_Login", "账号登录"},
      btn_Phone_Login{this, "btn_Phone_Login", "手机登录"}, btn_Phone_Regist{this, "btn_Phone_Regist", "手机注册"};
  Child<InputField> input_Phone{this, "input_Phone", "手机号"}, input_Pwd{this, "input_Pwd", "密码"};
};

class LoginFindAccount_Panel : public AccountPart {
  void OnCreate() override;
  void OnLanguageChange() override;
  Child<Text> txt_PhoneNumber{this, "txt_PhoneNumber"};
  Child<CButtonVok> btn_OK{this, "btn_OK", "确定"}, btn_Account_Login{this, "btn_Account_Login", "账号登录"};
  Child<InputField> input_PhoneNum{this, "input_PhoneNum", "手机号"};
};

// Takes a new password, which the player types twice.
class NewPasswordPart : public AccountPart {
 protected:
  void OnCreate() override;
  void OnLanguageChange() override;
  virtual void OnNewPassword(const std::string& password) = 0;  // it is valid, and was typed alike twice
  virtual ECommonText OkText() const = 0;                       // the label of btn_OK
  Child<Text> tip{this, "bg/Tip"};
  Child<PasswordField> input_Pwd{this, "input_Pwd"}, input_PwdVertify{this, "input_PwdVertify"};
  Child<CButtonVok> btn_OK{this, "btn_OK", "确定"}, btn_Back{this, "btn_Back", "返回"};
};

class LoginSetPwd : public NewPasswordPart {
 public:
  // The kind of login that gets the password: by phone number or by user name. With any other kind nothing is stored.
  E_LOGIN_TYPE loginType = E_LOGIN_TYPE_VERIFY_PLAT;
  std::string sInputAccount;  // the user name, for E_LOGIN_TYPE_USERNAME

 private:
  void OnNewPassword(const std::string& password) override;
  ECommonText OkText() const override { return ECommonText::eText_NextStep; }
};

class LoginResetPwd : public NewPasswordPart {
  void OnNewPassword(const std::string& password) override;
  ECommonText OkText() const override { return ECommonText::eText_ok; }
};
