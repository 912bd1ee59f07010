// Parts of the login window for accounts: registering, phones, and lost passwords. They begin hidden, and no button of
// the window leads to them yet.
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
  virtual void OnLanguageChange() = 0;  // writes its labels anew

 protected:
  void Awake() override { OnCreate(); }
  virtual void OnCreate() = 0;
  Login_Panel& Window() const;  // that it stands in
  void Back();                  // to the part before
};

// Password and its repetition, each behind stars until the player wants to see it.
struct PasswordField : Component {
  Child<InputField> field{this, ""};
  Child<Toggle> show{this, "toggle_showPwd"};
  Child<Image> selected{this, "selected"};

 private:
  void Awake() override;
};

class LoginRegist_Panel : public AccountPart {
  void OnCreate() override;
  void OnLanguageChange() override;
  Child<Text> title{this, "bg/Title"};
  Child<CButtonVok> btn_Next{this, "btn_Next", "下一步"}, btn_Back{this, "btn_Back", "返回"};
  Child<InputField> input_Account{this, "input_Account", "账号"};
};

// With a button that sends a code to a phone, and tells when it may be pressed again.
class VerifyCodePart : public AccountPart {
 protected:
  void OnLanguageChange() override;
  void OnBtn_SendVerification();
  bool HasPhoneAndCode() const;
  void StorePhone() const;  // who logs in now
  Child<CButtonVok> btn_GetVerifyCode{this, "btn_GetVerifyCode", "获取验证码"}, btn_Back{this, "btn_Back", "返回"};
  Child<Text> title{this, "bg/Title"}, VertifySentTip{this, "VertifySentTip"};
  Child<InputField> input_PhoneNum{this, "input_PhoneNum", "手机号"}, input_Vertify{this, "input_Vertify", "验证码"};

 private:
  void VerifyCountDown();
};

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

class NewPasswordPart : public AccountPart {
 protected:
  void OnCreate() override;
  void OnLanguageChange() override;
  virtual void Take(const std::string& password) = 0;  // typed twice, and sound
  virtual ECommonText OkText() const = 0;
  Child<Text> tip{this, "bg/Tip"};
  Child<PasswordField> input_Pwd{this, "input_Pwd"}, input_PwdVertify{this, "input_PwdVertify"};
  Child<CButtonVok> btn_OK{this, "btn_OK", "确定"}, btn_Back{this, "btn_Back", "返回"};
};

class LoginSetPwd : public NewPasswordPart {
 public:
  E_LOGIN_TYPE loginType = E_LOGIN_TYPE_VERIFY_PLAT;  // whose password it is
  std::string sInputAccount;

 private:
  void Take(const std::string& password) override;
  ECommonText OkText() const override { return ECommonText::eText_NextStep; }
};

class LoginResetPwd : public NewPasswordPart {
  void Take(const std::string& password) override;
  ECommonText OkText() const override { return ECommonText::eText_ok; }
};
