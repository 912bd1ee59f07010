// The window with the tabs for friends, for applicants and the search, and for the chat. Also the window of a visit.
#include "lobby/chat/chat_module.h"
#include "lobby/chat/chat_panel.h"
#include "lobby/friend/friend_module.h"
#include "lobby/friend/friend_visit_module.h"
#include "net/proto_controller.h"
#include "platform/text.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/panel.h"
#include "ui/framework/windows.h"
#include "ui/texts/float_tips.h"
#include "ui/widgets/button_vok.h"
#include "ui/widgets/ui_helpers.h"

using Notifications = N::Mode_Friend;

static Friend_Module& Friends() { return Friend_Module::GetModule(); }

namespace {

enum FriendListType { E_NormalFriend = 1, E_ApplyFriend, E_SearchList };  // a friend, an applicant, a found player

// A line in one of the lists: a player with the buttons for his type.
struct Friend_Item : Component {
  Child<Image> Image_Icon{this, "Image_Icon"};
  Child<Text> Text_Name{this, "Text_Name"}, Text_Account{this, "Text_Account"};
  Child<Node> Obj_NormalFriend{this, "Obj_NormalFriend"}, Obj_ApplyFriend{this, "Obj_ApplyFriend"},
      Obj_AddFriend{this, "Obj_AddFriend"};
  Child<CButtonVok> Btn_Home{this, "Obj_NormalFriend/Btn_Home", "拜访"},
      Btn_Chat{this, "Obj_NormalFriend/Btn_Chat", "聊天"}, Btn_Remove{this, "Obj_NormalFriend/Btn_Remove", "删除"},
      Btn_AcceptFriend{this, "Obj_ApplyFriend/Btn_AcceptFriend", "同意"},
      Btn_RefuseFriend{this, "Obj_ApplyFriend/Btn_RefuseFriend", "拒绝"},
      Btn_AddFriend{this, "Obj_AddFriend/Btn_AddFriend", "添加"};
  Child<Text> Txt_TipsFriend{this, "Obj_AddFriend/Txt_TipsFriend", "已是好友"};

  void Show(const TSimpleProfile& player, FriendListType type) {
    Text_Name->text = EscapeTags(player.sNickName);
    Text_Account->text = Format("账号ID：{0}", player.uUin);  // "account ID: {0}"
    Obj_NormalFriend->SetActive(type == E_NormalFriend);
    Obj_ApplyFriend->SetActive(type == E_ApplyFriend);
    Obj_AddFriend->SetActive(type == E_SearchList);
    Btn_AddFriend->GetNode().SetActive(!Friends().IsFoundPlayerFriend());
    Txt_TipsFriend->GetNode().SetActive(Friends().IsFoundPlayerFriend());

    const auto stranger = Friend_Module::StrangerAccountOf(player);
    Btn_AcceptFriend->onClick = [stranger] { Friends().SendAgreeForFriendReq(stranger); };
    Btn_RefuseFriend->onClick = [stranger] { Friends().SendRefuseForFriendReq(stranger); };
    Btn_AddFriend->onClick = [stranger] {
      if (Friends().IsFoundPlayerFriend())
        return FloatTipsManager::Show("该玩家已经是你的好友");  // "this player is your friend already"
      Friends().SendApplyForFriendReq(stranger);
    };
    Btn_Home->onClick = [account = Friend_Module::AccountOf(player)] {
      FriendVisit_Module::GetModule().ShowVisitQuestion(account);
    };
  }
};

class Friend_Panel : public CPanelBase {
  Child<CButtonVok> BackBtn{this, "BackBtn", "返回"};
  Child<ToggleGroup> tabs{this, "tabs"};
  Child<Toggle> MyFriendBtn{this, "tabs/MyFriendBtn", "我的好友"}, AddFriendBtn{this, "tabs/AddFriendBtn", "添加好友"},
      ChatBtn{this, "tabs/ChatBtn", "好友聊天"};
  Child<Node> RedDot{this, "tabs/AddFriendBtn/RedDot"}, mBtnChatRedpoint{this, "tabs/ChatBtn/RedDot"};

  Child<Node> FriendPanel{this, "FriendPanel"};
  Child<Node> Masking{this, "FriendPanel/Masking"};  // visible while the player has no friends
  Child<ScrollRect> friendsList{this, "FriendPanel/list"};
  Child<LayoutGroup> Grid{this, "FriendPanel/list/Grid"};
  ChildList<Friend_Item> friends{this, "FriendPanel/list/Grid/Friend_Item"};

  Child<Node> SearchPanel{this, "SearchPanel"};
  Child<InputField> Search_InputField{this, "SearchPanel/Search_InputField", "请输入账号ID"};
  Child<CButtonVok> SearchBtn{this, "SearchPanel/SearchBtn", "搜索"};
  Child<ScrollRect> strangersList{this, "SearchPanel/list"};
  Child<LayoutGroup> AddFriendGrid{this, "SearchPanel/list/AddFriendGrid"};
  ChildList<Friend_Item> strangers{this, "SearchPanel/list/AddFriendGrid/Friend_Item"};

  Child<Chat_Panel> ChatPanel{this, "ChatPanel"};

  Child<RaycastImage> AffirmPanel{this, "AffirmPanel"};
  Child<Text> question{this, "AffirmPanel/text"};
  Child<CButtonVok> EnterBtn{this, "AffirmPanel/EnterBtn", "确定"}, CancelBtn{this, "AffirmPanel/CancelBtn", "取消"};

  bool showsSearchResult = false;    // `strangers` has the search result; false: the applicants
  int64_t CurrRomeFriendId = 0;      // the friend to remove ("Rome") if the player confirms it
  Ref<RunningRoutine> fetchRoutine;  // runs FetchConversations()

  void OnInitialize() override {
    AddTab(*MyFriendBtn, *FriendPanel);
    AddTab(*AddFriendBtn, *SearchPanel);
    AddTab(*ChatBtn, ChatPanel->GetNode());
    Search_InputField->GetNode().SetActive(true);  // the art may hide it
    Grid->top = 10;
    AddFriendGrid->top = 75;  // below the search field
    BackBtn->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_Friend); };
    SearchBtn->onClick = [this] { Search(); };
    CancelBtn->onClick = [this] { AffirmPanel->GetNode().SetActive(false); };
    EnterBtn->onClick = [this] {
      AffirmPanel->GetNode().SetActive(false);
      Friends().SendDeleteFriendReq(CurrRomeFriendId);
    };
  }

  void AddTab(Toggle& tab, Node& page) {
    tabs->Add(tab);
    tab.Set(false);  // the art may have switched it on. Then OnOpen() would open no page
    page.SetActive(false);
    tab.onValueChanged = [this, &tab, &page](bool on) {
      constexpr Color selected{0.2f, 0.6f, 0.9f}, unselected;  // blue, white
      LabelOf(tab.GetNode()).color = on ? selected : unselected;
      page.SetActive(on);
      showsSearchResult = false;
      if (on && &tab == &*AddFriendBtn) Friends().RefreshApplicants();
      FillLater();
    };
  }

  void OnOpen() override {
    Friends().Refresh();
    AffirmPanel->GetNode().SetActive(false);
    MyFriendBtn->Set(true);  // opens the tab with the friends
  }
  void OnClose() override {
    // FetchConversations() ends with the window, perhaps before it could do this.
    Chat_Module::GetModule().GetModuleData().bEnableToUpdate = true;
  }

  // Requests the conversations with all friends, a friend every two frames. The client handles one reply in each frame,
  // and each friend needs two requests. If all were sent at once, the player's next request would wait behind them. The
  // chat sorts its friends when all were requested, so that they don't move under the player's finger.
  Routine FetchConversations() {
    bool& canChatSortFriends = Chat_Module::GetModule().GetModuleData().bEnableToUpdate;
    canChatSortFriends = false;
    const auto friendList = Friends().GetModuleData().friendList;  // a copy: the module's list may change meanwhile
    for (const auto& profile : friendList) {
      RequestConversation(profile->uUin);
      co_await NextFrame();
      co_await NextFrame();
    }
    canChatSortFriends = true;
    FillLater();
  }

  static void RequestConversation(int64_t friendId) {
    Chat_Module::GetModule().SendGetFirendMsgReq(friendId);
    Chat_Module::GetModule().SendGetMsgRedPoint(friendId);
  }

  void FetchMessageFrom(int64_t senderId) {
    if (Friends().GetFriendDataByUin(senderId))
      RequestConversation(senderId);
    else
      Friends().SendGetFriendListReq();  // a new friend. When the list has come, all conversations are requested
  }

  void OnControlNotify(const Notification& notification) override {
    if (notification.Name == Notifications::Friend_GetFriendList) {
      if (fetchRoutine) fetchRoutine->Stop();
      fetchRoutine = Run(FetchConversations());
    }
    if (notification.Name == Notifications::Friend_FindFriend) showsSearchResult = AddFriendBtn->isOn;
    if (notification.Name == Notifications::Friend_ClickedAddFriend) showsSearchResult = false;
    if (const auto* const message = notification.Body.Entity<TMsgNotifyFriendMsg>()) FetchMessageFrom(message->uin);
  }

  void OnFill() override {
    const auto& data = Friends().GetModuleData();
    Chat_Module::GetModule().RemoveChatsExcept(data.friendList);  // a friend may have been deleted

    // the tab with the friends
    Masking->SetActive(data.friendList.empty());
    const auto showFriend = [this](Friend_Item& line, const TSimpleProfile& player) {
      line.Show(player, E_NormalFriend);
      line.Btn_Remove->onClick = [this, id = player.uUin, name = line.Text_Name->text] {
        CurrRomeFriendId = id;
        question->text = Format("确定删除好友{0}吗？", name);  // "delete your friend {0}?"
        AffirmPanel->GetNode().SetActive(true);
      };
      line.Btn_Chat->onClick = [this, id = player.uUin] {
        ChatBtn->Set(true);
        ChatPanel->JumpToChat(id);
      };
    };
    friends.Fill(data.friendList, KeyedBy(&TSimpleProfile::uUin), showFriend);

    // the tab with the search
    if (showsSearchResult && data.FindFriendData)
      ShowStrangers({data.FindFriendData->stSimpleProfile}, E_SearchList);
    else
      ShowStrangers(data.applyList, E_ApplyFriend);

    // the red points of the tabs that aren't open, and the chat
    RedDot->SetActive(!AddFriendBtn->isOn && !data.applyList.empty());
    mBtnChatRedpoint->SetActive(!ChatBtn->isOn && Chat_Module::GetModule().GetModuleData().bHasUnread);
    if (ChatBtn->isOn) ChatPanel->Fill();
  }

  void ShowStrangers(const Records<TSimpleProfile>& players, FriendListType type) {
    strangers.Fill(players, KeyedBy(&TSimpleProfile::uUin),
                   [type](Friend_Item& line, const TSimpleProfile& player) { line.Show(player, type); });
  }

  void Search() {
    if (Friends().Search(Search_InputField->text)) Search_InputField->Set("");
  }
};

// First asks whether the player wants to visit the friend. During the visit, this window has the button that leads
// back.
class FriendVisit_Panel : public CPanelBase {
  Child<RaycastImage> affirmPanel{this, "affirmPanel"};
  Child<Text> question{this, "affirmPanel/text", "确定拜访该好友吗？"};  // "visit this friend?"
  Child<CButtonVok> okBtn{this, "affirmPanel/okBtn", "确定"}, cancelBtn{this, "affirmPanel/cancelBtn", "取消"};
  Child<CButtonVok> backBtn{this, "backBtn", "返回"};
  static FriendVisit_Module& Visit() { return FriendVisit_Module::GetModule(); }
  static void CloseVisit() { App_Panel::Instance().CloseWindow(PanelType::WindowID_FriendVisit); }

  void OnInitBefore() override { letsPointerThrough = true; }
  void OnInitialize() override {
    cancelBtn->onClick = backBtn->onClick = CloseVisit;
    okBtn->onClick = [this] {
      constexpr int noHostError = -41;  // the window was opened without ShowVisitQuestion()
      const Ref<TFriendAccountID> host = Visit().GetModuleData().host;
      if (!host) return ProtoErrorTip::ShowTips(noHostError);
      Visit().SendReqVisitFriend(host);
      ShowBackButton();  // last, because SendReqVisitFriend() calls OnShowAgain()
    };
  }
  void ShowQuestion() {
    affirmPanel->GetNode().SetActive(true);
    backBtn->GetNode().SetActive(false);
  }
  void ShowBackButton() {
    affirmPanel->GetNode().SetActive(false);
    backBtn->GetNode().SetActive(true);
  }
  void OnOpen() override { ShowQuestion(); }
  void OnShowAgain() override { ShowQuestion(); }  // the player has chosen another friend meanwhile
  void OnClose() override { Visit().EndVisit(); }  // a match or an invitation closes the window, too
};

}  // namespace

void RegisterFriend(Windows& windows) {
  windows.Add<Friend_Panel>(
      "Friend_Control", "Friend/Friend_Panel",
      {Notifications::Friend_GetFriendList, Notifications::Friend_GetApplyList, Notifications::Friend_FindFriend,
       Notifications::Friend_ClickedAddFriend, Notifications::Friend_UpdateChatContent,
       Notifications::Friend_FriendMsgPush, Notifications::Friend_FriendRedpoint});
  windows.Add<FriendVisit_Panel>("FriendVisit_Control", "Friend/FriendVisit_Panel");
}
