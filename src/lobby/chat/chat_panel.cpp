#include "lobby/chat/chat_panel.h"

#include <algorithm>

#include "core/framework/resource_mgr.h"
#include "lobby/chat/chat_module.h"
#include "lobby/chat/chat_text.h"
#include "lobby/friend/friend_module.h"
#include "lobby/login/login_module.h"
#include "platform/text.h"
#include "ui/texts/dirty_text_filter.h"

static Chat_Module& Chat() { return Chat_Module::GetModule(); }

void ChatEmojiBtn::Awake() {
  CButtonVok::Awake();
  onClick = [this] { OnBtnClick(); };
}
void ChatEmojiBtn::OnBtnClick() { InputComp->Insert(Format("<sprite={0:D2}>", Index)); }

// --- a message

void ChatContentItem::SetPanel(const TMsgCont& message) {
  const bool isOwn = message.uin == Login_Module::Uin;
  const TSimpleProfile* const sender = Friend_Module::GetModule().GetFriendDataByUin(message.uin);
  TxtName->text = EscapeTags(isOwn ? Login_Module::GetModule().PlayerName() : sender ? sender->sNickName : "");
  TxtDialog->text = EscapeTags(ChatText::ForDisplay(message.cont));
  // The player's own messages are on the right, in a mirrored bubble. Their texts are below mirrored nodes, so they are
  // mirrored once more, and can be read.
  for (Node* const node : {&ImgDialog->GetNode(), &TxtDialog->GetNode(), &RectName->GetNode(), &TxtName->GetNode()})
    node->local.scale.x = isOwn ? -1 : 1;
  constexpr float bubbleLeft = 100, ownBubbleLeft = 340, ownNameX = 90;
  layout->left = isOwn ? ownBubbleLeft : bubbleLeft;
  Avatar->GetNode().local.position.x = isOwn ? GetNode().Require<Rectangle>().Size().x - avatarX : avatarX;
  TxtName->alignment = isOwn ? TextAnchor::MiddleRight : TextAnchor::MiddleLeft;
  TxtName->GetNode().local.position.x = isOwn ? ownNameX : 0;
  ImgDialog->sprite = ResourceMgr::LoadRes<Sprite>(isOwn ? "Images/Friend/friend_bg_2" : "Images/Friend/friend_bg_1");
}

// --- friends and their conversations

static constexpr float lineHeight = 50;  // of the input field, while its text has a single line

void Chat_Panel::Awake() {
  EmojiPanel->SetActive(false);
  Rectangle& field = InputCtrl->GetNode().Require<Rectangle>();
  field.SetSize({field.Size().x, lineHeight});
  for (std::size_t i = 0; i < emojis.size(); ++i) {
    emojis[i].Index = int(i);
    emojis[i].InputComp = InputCtrl.Get();
  }
  BtnEmoji->onClick = [this] { EmojiPanel->SetActive(!EmojiPanel->IsActive()); };
  BtnSendMsg->onClick = [this] { OnBtnSendMsg(); };
  InputCtrl->OnPointerClickCallback = [this] { EmojiPanel->SetActive(false); };
  InputCtrl->onSubmit = [this](const std::string&) { EmojiPanel->SetActive(false); };
  InputCtrl->textComponent = typed.Get();
  // Moves the caret to the end. The size counts bytes, so it may be too high, but Set() corrects that.
  InputCtrl->onSelect = [this](const std::string& text) {
    InputCtrl->caretPosition = int(text.size());
    InputCtrl->Set(text);
  };
  InputCtrl->onValueChanged = [this](const std::string&) { OnInputValueChanged(); };
}

void Chat_Panel::Fill() {
  // Without a conversation, or if its friend was deleted, selects the first friend. What is shown counts as read.
  const auto friends = Chat().GetSortedFriends();
  const bool isOrdered = Chat().GetModuleData().bEnableToUpdate;  // false: another friend may soon be the first one
  if (!Friend_Module::GetModule().GetFriendDataByUin(CurSelectFirendID))
    Select(isOrdered && !friends.empty() ? friends.front()->uUin : 0);
  if (Chat().HasUnreadFrom(CurSelectFirendID)) Chat().SendDelMsgRedPoint(CurSelectFirendID);

  // the friends
  labels.Fill(friends, KeyedBy(&TSimpleProfile::uUin), [this](ChatLabelItem& line, const TSimpleProfile& profile) {
    line.TxtName->text = EscapeTags(profile.sNickName);
    line.TxtDialog->text = Format("玩家ID:{0}", profile.uUin);  // "player's ID"
    line.Redpoint->SetActive(Chat().HasUnreadFrom(profile.uUin));
    line.SelectedFrame->SetActive(profile.uUin == CurSelectFirendID);
    line.BtnSelf->onClick = [this, id = profile.uUin] { JumpToChat(id); };
  });

  // If the server has not accepted a text, the field shows it again, so that the player can send it once more.
  if (InputCtrl->text.empty()) {
    if (const auto unsent = Chat().GetModuleData().unsent.extract(CurSelectFirendID)) InputCtrl->Set(unsent.mapped());
  }

  // the conversation
  const auto& messages = Chat().GetChatDataByID(CurSelectFirendID);
  bubbles.Fill(messages, KeyedBy(&TMsgCont::time), &ChatContentItem::SetPanel);
  const std::string newest = messages.empty() ? "" : messages.back()->Encoded();
  if (newest == newestMessage) return;
  newestMessage = newest;
  ScrollView->GetNode().RequestLayout();  // also for bubbles that Fill() has kept
  ScrollView->GetNode().LayOut();
  ScrollView->Set({0, 0});  // to the newest message, at the bottom
}

void Chat_Panel::JumpToChat(int64_t friendId) {
  // While the window of friends requests all conversations, one after the other, this one doesn't wait for its turn.
  if (!Chat().GetModuleData().bEnableToUpdate) Chat().SendGetFirendMsgReq(friendId);
  Select(friendId);
  Fill();
}

// Changes the conversation. That clears the typed text, which was for the other friend.
void Chat_Panel::Select(int64_t friendId) {
  EmojiPanel->SetActive(false);
  if (CurSelectFirendID == friendId) return;
  CurSelectFirendID = friendId;
  newestMessage.clear();
  InputCtrl->Set("");
}

// --- writing

// The field grows with its text, and pushes the conversation up.
void Chat_Panel::OnInputValueChanged() {
  bool isDirty = false;  // the filtered text alone matters here
  InputCtrl->Set(DirtyTextFilter::FilterText(InputCtrl->text, isDirty));
  constexpr float margin = 15;
  const float height = std::max(typed->PreferredHeight() + margin, lineHeight);
  Rectangle& field = InputCtrl->GetNode().Require<Rectangle>();
  ScrollView->GetNode().local.position.y += height - field.Size().y;
  field.SetSize({field.Size().x, height});
}

void Chat_Panel::OnBtnSendMsg() {
  EmojiPanel->SetActive(false);
  if (Chat().TrySend(CurSelectFirendID, InputCtrl->text)) InputCtrl->Set("");
}
