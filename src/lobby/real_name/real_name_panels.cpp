// Two windows: a notice about the time that the player may still play, and the check of his name and identity card.
#include "battle/world/game_mgr.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "lobby/real_name/real_name_module.h"
#include "platform/text.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/panel.h"
#include "ui/framework/windows.h"
#include "ui/texts/dirty_text_filter.h"
#include "ui/widgets/time_left.h"
#include "ui/windows/questions.h"

namespace {

using Notifications = N::RealNameVerify;
using enum PanelType;

void CloseWindow(PanelType window) { App_Panel::Instance().CloseWindow(window); }

class RealName_VerifyTipsPanel : public CPanelBase {  // the notice
  Child<Text> txtContent{this, "txtContent"};
  Child<CountdownText> TxtLeftTime{this, "TxtLeftTime"};
  Child<Button> btn_cancel{this, "btn_cancel"}, btn_ok{this, "btn_ok"};
  Child<Text> text_cancel{this, "btn_cancel/text_cancel"}, text_ok{this, "btn_ok/text_ok"};

  // Null if there is no notice. The module owns it, so the pointer is fetched anew for each fill
  // and not kept.
  static const TMsgNotifyAnti* Notice() { return RealName_Module::GetModule().GetModuleData().NotifyMsgAnti.Get(); }

  void OnInitialize() override {
    btn_cancel->onClick = [] { CloseWindow(WindowID_RealNameVerifyTips); };
    // Doesn't close the window here, because ConfirmNotice() does so itself.
    btn_ok->onClick = [] { RealName_Module::GetModule().ConfirmNotice(); };
  }
  void OnOpen() override { PauseSoloRun(this); }
  // Passes the same pointer as OnOpen(), so that this window ends the pause that it asked for
  // itself.
  void OnClose() override { GameMgr::SetPauseGame(false, this); }
  void OnFill() override {
    const TMsgNotifyAnti* const notice = Notice();
    if (!notice) return;
    // iTips is the id of a row in DT_Global, whose sParam1 is the text to show. If the row is
    // missing, the text is empty.
    const auto row = CDTMgr::Instance().DT_Global.GetItemByID(notice->iTips);
    txtContent->text = row ? std::string(row->sParam1) : "";
    const bool isForMinor = RealName_Module::IsForMinor(*notice);
    const bool mayContinue = notice->iType == RealName_Module::MayContinue;
    const bool mustStop = notice->iType == RealName_Module::MustStop;
    // For an iType other than these two, both buttons stay as they were.
    if (mayContinue) {
      text_cancel->text = isForMinor ? "继续游戏" : "继续体验";  // "continue to play" : "continue the trial"
      btn_cancel->interactable = true;
    }
    // The player can't wave this notice away. Only the ok button is left, which leads to the
    // logout or to the check.
    if (mustStop) btn_cancel->interactable = false;
    if (mayContinue || mustStop) {
      text_ok->text = isForMinor ? "确定" : "前往认证";  // "ok" : "go to the check"
      btn_ok->interactable = true;
    }
    // Counts down to a fixed moment, so closing and opening the window again doesn't give the
    // player more time.
    TxtLeftTime->CountDownTo(RealName_Module::GetModule().GetModuleData().playingEnd, [](int seconds) {
      // 61 s gives 120 / 60 = 2 minutes, 60 s and 1 s both give 1, and only 0 s gives 0.
      const int minutes = (seconds + 59) / 60;      // rounded up
      return Format("剩余时间：{0}分钟", minutes);  // "time left: {0} minutes"
    });
  }
};

class RealName_VerifyPanel : public CPanelBase {  // the check
  Child<InputField> input_name{this, "input_name", "真实姓名"}, input_cardID{this, "input_cardID", "身份证号"};
  Child<Button> btn_cancel{this, "btn_cancel", "取消"}, btn_ok{this, "btn_ok", "确定"};
  std::string sInput_name;  // as typed. While the field isn't selected, it shows stars in place of forbidden words

  void OnInitialize() override {
    btn_cancel->onClick = [] { CloseWindow(WindowID_RealNameVerifyPanel); };
    btn_ok->onClick = [this] {
      // Takes the name from sInput_name and not from the field, which may show stars by now.
      // Spaces around the name and the number are cut off.
      RealName_Module::GetModule().Verify(std::string(Trim(sInput_name)), std::string(Trim(input_cardID->text)));
    };
    // Puts the typed name back before the player edits it. Otherwise the stars would be saved as
    // his name when he leaves the field.
    input_name->onSelect = [this](const std::string&) { input_name->Set(sInput_name); };
    input_name->onEndEdit = [this](const std::string& text) {
      // Saved before the filter replaces the text in the field. The name itself isn't refused for
      // forbidden words, so the flag below isn't read.
      sInput_name = text;
      bool hasForbiddenWords = false;
      input_name->Set(DirtyTextFilter::FilterText(text, hasForbiddenWords));
    };
  }
  void OnOpen() override {  // clears what was typed before
    sInput_name.clear();
    input_name->Set("");
    input_cardID->Set("");
    // Read at each opening, since ConfirmNotice() decides it anew for each notice.
    btn_cancel->GetNode().SetActive(!RealName_Module::sIsConstraint);
    PauseSoloRun(this);
  }
  void OnClose() override { GameMgr::SetPauseGame(false, this); }
};

}  // namespace

void RegisterRealName(Windows& windows) {
  // RealName_Module sends these when a notice or a reply arrives. Both windows are registered with
  // all three.
  const auto notifications = {Notifications::NotifyMsgAnti, Notifications::QueryRealNameAuth,
                              Notifications::AntiAuthentication};
  windows.Add<RealName_VerifyTipsPanel>("RealName_VerifyTipsControl", "RealName/RealName_VerifyTipsPanel",
                                        notifications);
  windows.Add<RealName_VerifyPanel>("Realname_Control", "RealName/RealName_VerifyPanel", notifications);
}
