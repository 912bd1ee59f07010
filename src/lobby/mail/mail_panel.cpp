// The window with the mails.
#include "config/tables.h"
#include "config/tables/items.h"
#include "core/log/diagnostic.h"
#include "core/time/time_util.h"
#include "lobby/global_timer.h"
#include "lobby/mail/mail_module.h"
#include "platform/text.h"
#include "proto/bag.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/panel.h"
#include "ui/framework/windows.h"
#include "ui/texts/float_tips.h"
#include "ui/widgets/button_vok.h"
#include "ui/widgets/ui_helpers.h"
#include "view/marl_game_view_mgr.h"

// Shows the mail list, one open mail and a delete mode, all filled from the data in Mail_Module. A
// click changes the window's own state or sends a request through the module, and most handlers
// then call FillLater so that OnFill can draw the result. OnFill looks up the open and the checked
// mails again by id, because the list can change between two fills. Delete mode and an open mail
// exclude each other: entering the mode closes the mail, and lines don't open while it is on.
static Mail_Module& Mails() { return Mail_Module::GetModule(); }

namespace {

struct MailItem : Component {  // a line in the list
  Child<CButtonVok> btnOpen{this};
  Child<Toggle> toggle{this, "Toggle", "选择"};
  Child<Rectangle> mainPanel{this, "mainPanel"};
  Child<Node> mail_image_frame{this, "mainPanel/mail_image_frame"}, mail_opened{this, "mainPanel/mail_opened"},
      mail_closed{this, "mainPanel/mail_closed"}, RedPoint{this, "mainPanel/RedPoint"};
  Child<Text> mail_title_text{this, "mainPanel/mail_title_text"}, mail_time_text{this, "mainPanel/mail_time_text"},
      mail_residueTime_text{this, "mainPanel/mail_residueTime_text"};

  // Fills the line from the mail and the module's state. The click and toggle handlers are set by
  // Mail_Panel::OnFill, which knows the selection and the mode.
  void Show(const TMailData& mail) {
    const E_MAIL_STATUS status = Mails().StatusOf(mail);
    // A mail whose read request still waits for its reply counts as opened, so its icon doesn't
    // depend on how fast the server answers.
    const bool isOpened =
        status != E_MAIL_STATUS_NORMAL || Mails().GetModuleData().MailReadItemList.contains(mail.iMailId);
    mail_title_text->text = mail.sTitle;
    if (mail.iSendTime > 0) {
      const DateTime::Parts sent = TimeUtil::GetDataTimeByTimestamp(mail.iSendTime).GetParts();
      mail_time_text->text = Format("{0}-{1}-{2}", sent.year, sent.month, sent.day);
    }
    constexpr int day = 24 * 60 * 60;  // s
    const int64_t secondsLeft = mail.iExpireTime - GlobalTimer::GetGlobalTimeStamp();
    // Friend mails, and mails whose expiry time is 0, show no remaining time. The text below is
    // still computed for them, but its node is inactive.
    const bool canExpire = mail.iMailType != E_MAIL_TYPE_FRIEND_MAIL && mail.iExpireTime > 0;
    mail_residueTime_text->GetNode().SetActive(canExpire);
    // The division drops the started day and the 1 adds it back: 90000 s left give 90000 / 86400 +
    // 1 = 2 days, and 3600 s give 0 + 1 = 1.
    mail_residueTime_text->text = Format("剩余{0}天", secondsLeft / day + 1);  // "{0} days left", with the current one
    mail_closed->SetActive(!isOpened);
    mail_opened->SetActive(isOpened);
    // This depends on the items, not on reading: an opened mail keeps its red point while it has
    // something to claim.
    RedPoint->SetActive(Mails().HasUnclaimedItems(mail));
  }
  void ShowCheckBox(bool isVisible, bool isChecked) {
    constexpr float width = 35;
    toggle->Set(isChecked);
    toggle->GetNode().SetActive(isVisible);
    // Moves the line's content aside to make room for the checkbox, and back to 0 when the
    // checkbox is hidden.
    mainPanel->GetNode().local.position.x = isVisible ? width : 0;
  }
};

struct MailAwardItem : Component {  // an item that came with the open mail
  Child<Image> award_bg{this, "award_bg"}, mail_dow_award_image{this, "mail_dow_award_image"};
  Child<Text> mail_award_count{this, "mail_award_count"};

  void Show(const TItemInfo& award) {
    const auto item = CDTMgr::Instance().DT_Item.GetItemByID(award.iItemId);
    // Without a row in the item table there is neither a quality nor an icon to show, so the id is
    // logged and the widget stays as it was.
    if (!item) return Diagnostic::Error("[MailAwardItem] 找不到相应item itemid={0}", award.iItemId);  // "no such item"
    MarlGameViewMgr::SetQualityFrame(award_bg.Get(), item->iQuality);
    mail_dow_award_image->sprite = MarlGameViewMgr::GetItemIcon(item->sIcon);
    mail_award_count->text = std::to_string(award.iItemCount);
  }
};

// Replaces escapes such as \n by the characters that the sender meant. If an escape is wrong, all stay as they are.
std::string ReplaceEscapes(const std::string& content) {
  try {
    return Unescape(content);
  } catch (const Failure&) { return content; }
}

// The open mail, and the items that came with it.
struct MailReadPanel : Component {
  Child<Text> mail_read_title_text{this, "mail_read_title_text"}, mial_content_text{this, "mial_content_text"};
  Child<Node> mail_down_bar{this, "mail_down_bar"};
  Child<ScrollRect> main_down_award_bar{this, "mail_down_bar/main_down_award_bar"};
  Child<LayoutGroup> awards{this, "mail_down_bar/main_down_award_bar/awards"};
  ChildList<MailAwardItem> main_down_award_item{this, "mail_down_bar/main_down_award_bar/awards/main_down_award_item"};
  Child<CButtonVok> mail_reciver_btn{this, "mail_down_bar/mail_reciver_btn", "领取"};  // "claim"
  Child<CButtonVok> btnClose{this, "btnClose", "返回"};

  void Show(const TMailData& mail) {
    // A claim that waits for its reply counts too. Otherwise a fill during the wait would offer
    // the button for the same mail again.
    const bool isClaimed = Mails().StatusOf(mail) == E_MAIL_STATUS_AWARD ||
                           Mails().GetModuleData().MailAlreayHandAwardList.contains(mail.iMailId);
    mail_read_title_text->text = mail.sTitle;
    mial_content_text->text = ReplaceEscapes(mail.sContent);
    // The claim button is a child of this bar, so a mail without items shows no button, even
    // though isClaimed is false for it.
    mail_down_bar->SetActive(!mail.vecAccessoryData.empty());
    main_down_award_item.Fill(mail.vecAccessoryData, KeyedBy(&TItemInfo::iItemId), &MailAwardItem::Show);
    mail_reciver_btn->GetNode().SetActive(!isClaimed);
    // Copies the id and the type, because the click comes later, when the record behind the
    // reference may have been replaced by a new list.
    mail_reciver_btn->onClick = [this, id = mail.iMailId, type = mail.iMailType] {
      // Hides only this panel. Mail_Panel keeps its selected_mailID, so the line in the list stays
      // framed.
      GetNode().SetActive(false);
      Mails().SendGetMailAccessoryReq(id, type);
    };
  }
};

class Mail_Panel : public CPanelBase {
  Child<CButtonVok> CloseBtn{this, "CloseBtn", "关闭"};
  Child<Text> mail_noMail_tip_text{this, "mail_noMail_tip_text", "暂无邮件"};
  Child<ScrollRect> list{this, "list"};
  Child<LayoutGroup> mail_content{this, "list/mail_content"};
  ChildList<MailItem> mail_item{this, "list/mail_content/mail_item"};
  Child<Node> browseBar{this, "mail_down_managerbtn_bar"}, deleteBar{this, "mail_down_selectbtn_bar"};
  Child<CButtonVok> mail_manager_btn{this, "mail_down_managerbtn_bar/mail_manager_btn", "管理"},  // "manage"
      mail_reciverAll_btn{this, "mail_down_managerbtn_bar/mail_reciverAll_btn", "一键领取"},      // "claim all"
      mail_canel_btn{this, "mail_down_selectbtn_bar/mail_canel_btn", "取消"},                     // "cancel"
      mail_ok_btn{this, "mail_down_selectbtn_bar/mail_ok_btn", "删除"};                           // "delete"
  Child<MailReadPanel> mail_read_panel{this, "mail_read_panel"};
  Child<RaycastImage> mail_delete_tip_panel{this, "mail_delete_tip_panel"};
  Child<Text> question{this, "mail_delete_tip_panel/text", "确定删除所选邮件吗？"};  // "delete these mails?"
  Child<CButtonVok> mail_second_canel_btn{this, "mail_delete_tip_panel/mail_second_canel_btn", "取消"},
      mail_second_ok_btn{this, "mail_delete_tip_panel/mail_second_ok_btn", "确定"};

  static constexpr int noMail = -1;
  // An id and not a pointer, so that it stays meaningful when the list is replaced. OnFill resets
  // it if the mail is gone.
  int selected_mailID = noMail;  // the open mail
  bool isDeleting = false;       // the player checks the mails that he wants to delete
  std::set<int> CheckMailItems;  // the checked mails

  void OnInitialize() override {
    Select(noMail);
    SetDeleting(false);
    CloseBtn->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_Mail); };
    mail_manager_btn->onClick = [this] { SetDeleting(true); };
    // Covers system mails only. Items of other types are claimed from the open mail.
    mail_reciverAll_btn->onClick = [this] {
      Mails().SendBatchGetMailAccessoryReq(E_MAIL_TYPE_SYS_MAIL);
      Mails().SendGetMailListReq();
      FillLater();  // hides the button for claiming the open mail
    };
    // Both buttons leave delete mode altogether. Cancelling the question therefore also drops the
    // checks, and doesn't lead back to the selection.
    mail_canel_btn->onClick = mail_second_canel_btn->onClick = [this] { SetDeleting(false); };
    // The question appears only if at least one mail is checked.
    mail_ok_btn->onClick = [this] { mail_delete_tip_panel->GetNode().SetActive(!CheckMailItems.empty()); };
    mail_second_ok_btn->onClick = [this] { DeleteChecked(); };
    mail_read_panel->btnClose->onClick = [this] {
      Select(noMail);
      FillLater();
    };
  }
  // Resets the open mail, the mode, the checks and the scroll position, so that none of them
  // carries over to the next opening.
  void OnClose() override {
    Select(noMail);
    SetDeleting(false);
    list->Set({0, 1});  // to the top
  }
  void OnControlNotify(const Notification& notification) override {
    const bool areAllClaimed = notification.Name == N::Mail::quick_GetMailAccessory;
    if (areAllClaimed) Select(noMail);
  }

  void OnFill() override {
    const auto& mails = Mails().GetAllMailInfo();
    mail_noMail_tip_text->GetNode().SetActive(mails.empty());
    // Drops the checks of mails that have left the list: with 3 and 7 checked and only 7 and 9
    // listed, 7 remains. A stale id would have no line on which to uncheck it, yet would still
    // bring up the question and be passed to Delete.
    std::erase_if(CheckMailItems, [](int id) { return !Mails().Find(id); });
    mail_item.Fill(mails, KeyedBy(&TMailData::iMailId), [this](MailItem& line, const TMailData& mail) {
      const int id = mail.iMailId;
      line.Show(mail);
      line.mail_image_frame->SetActive(id == selected_mailID);
      line.ShowCheckBox(isDeleting, CheckMailItems.contains(id));
      // Keeps the checks in the panel rather than in the lines, so that each fill can restore them
      // through ShowCheckBox.
      line.toggle->onValueChanged = [this, id](bool isChecked) {
        if (isChecked)
          CheckMailItems.insert(id);
        else
          CheckMailItems.erase(id);
      };
      line.btnOpen->onClick = [this, id] {
        if (!isDeleting) Read(id);
      };
    });
    const TMailData* const selected = Mails().Find(selected_mailID);
    // Show fills the panel without activating it, so a panel that was hidden by its claim button
    // stays hidden until Read selects a mail again.
    if (selected)
      mail_read_panel->Show(*selected);
    else
      Select(noMail);
  }

  // Doesn't call FillLater, so OnFill can call it without causing another fill. Callers that need
  // the frame in the list to move have to request the fill themselves.
  void Select(int id) {
    selected_mailID = id;
    mail_read_panel->GetNode().SetActive(id != noMail);
  }

  void Read(int id) {
    const TMailData* const mail = Mails().Find(id);
    // The mail may have left the list since its line was filled.
    if (!mail) return;
    if (mail->iStatus == E_MAIL_STATUS_NORMAL) Mails().SendReadMailReq(id, mail->iMailType);
    // All mails share this bar, so it would otherwise keep the position to which the player
    // scrolled for the previous mail.
    mail_read_panel->main_down_award_bar->Set({0, 1});
    Select(id);
    FillLater();
  }

  // Switches the mode and the button bars. The checks are cleared in both directions, so each
  // round of deleting starts with none, and a caller that still needs them must copy them first.
  void SetDeleting(bool on) {
    isDeleting = on;
    CheckMailItems.clear();
    browseBar->SetActive(!on);
    deleteBar->SetActive(on);
    mail_delete_tip_panel->GetNode().SetActive(false);
    if (on) Select(noMail);
    FillLater();
  }

  void DeleteChecked() {
    // Has to be a copy made before SetDeleting, which clears CheckMailItems. Otherwise Delete
    // would get an empty set.
    const std::set<int> checked = CheckMailItems;
    SetDeleting(false);
    // The mode is left whatever the result. If mails were kept, the player only sees this text,
    // and has to check them again after claiming their items.
    if (!Mails().Delete(checked)) FloatTipsManager::Show("含有未接收邮件");  // "some mails have unclaimed items"
  }
};

}  // namespace

// OnControlNotify relies on quick_GetMailAccessory being among these names: it closes the open
// mail when all were claimed.
void RegisterMail(Windows& windows) {
  windows.Add<Mail_Panel>("Mail_Control", "Mail/Mail_Panel",
                          {N::Mail::mail_List, N::Mail::quick_GetMailAccessory, N::Mail::batDelMail, N::Mail::delMail,
                           N::Mail::ReadMail, N::Mail::getMailAccessory});
}
