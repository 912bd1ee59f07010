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
  // The player's own messages are on the right, in a mirrored bubble. Their texts are mirrored a second time, and so
  // can be read.
  for (Component* const part : {static_cast<Component*>(ImgDialog.Get()), static_cast<Component*>(TxtDialog.Get()),
                                static_cast<Component*>(RectName.Get()), static_cast<Component*>(TxtName.Get())})
    part->GetNode().local.scale.x = isOwn ? -1 : 1;
  layout->left = isOwn ? 340 : 100;
  Avatar->GetNode().local.position.x = isOwn ? GetNode().Require<Rectangle>().Size().x - avatarX : avatarX;
  TxtName->alignment = isOwn ? TextAnchor::MiddleRight : TextAnchor::MiddleLeft;
  TxtName->GetNode().local.position.x = isOwn ? 90 : 0;
  ImgDialog->sprite = ResourceMgr::LoadRes<Sprite>(isOwn ? "Images/Friend/friend_bg_2" : "Images/Friend/friend_bg_1");
}

// --- friends and their conversations

void Chat_Panel::Awake() {
  EmojiPanel->SetActive(false);
  Rectangle& field = InputCtrl->GetNode().Require<Rectangle>();
  field.SetSize({field.Size().x, 50});
  for (std::size_t i = 0; i < emojis.size(); ++i) {
    emojis[i].Index = int(i);
    emojis[i].InputComp = InputCtrl.Get();
  }
  BtnEmoji->onClick = [this] { EmojiPanel->SetActive(!EmojiPanel->IsActive()); };
  BtnSendMsg->onClick = [this] { OnBtnSendMsg(); };
  InputCtrl->OnPointerClickCallback = [this] { EmojiPanel->SetActive(false); };
  InputCtrl->onSubmit = [this](const std::string&) { EmojiPanel->SetActive(false); };
  InputCtrl->textComponent = typed.Get();
  // The caret goes to the end. The size counts bytes and may lie behind it, but Set() takes the caret back.
  InputCtrl->onSelect = [this](const std::string& text) {
    InputCtrl->caretPosition = int(text.size());
    InputCtrl->Set(text);
  };
  InputCtrl->onValueChanged = [this](const std::string&) { OnInputValueChanged(); };
}

void Chat_Panel::Fill() {
  const auto friends = Chat().GetSortedFriends();
  const bool isOrdered = Chat().GetModuleData().bEnableToUpdate;  // false: the first friend isn't known yet
  if (!Friend_Module::GetModule().GetFriendDataByUin(CurSelectFirendID))
    Select(isOrdered && !friends.empty() ? friends.front()->uUin : 0);
  if (Chat().HasUnreadFrom(CurSelectFirendID)) Chat().SendDelMsgRedPoint(CurSelectFirendID);
  labels.Fill(friends, &TSimpleProfile::uUin, [this](ChatLabelItem& line, const TSimpleProfile& one) {
    line.TxtName->text = EscapeTags(one.sNickName);
    line.TxtDialog->text = Format("玩家ID:{0}", one.uUin);
    line.Redpoint->SetActive(Chat().HasUnreadFrom(one.uUin));
    line.SelectedFrame->SetActive(one.uUin == CurSelectFirendID);
    line.BtnSelf->onClick = [this, id = one.uUin] { JumpToChat(id); };
  });
  // If the server has not accepted a text, the field shows it again, so that the player can send it once more.
  if (InputCtrl->text.empty()) {
    if (const auto unsent = Chat().GetModuleData().unsent.extract(CurSelectFirendID)) InputCtrl->Set(unsent.mapped());
  }
  const auto& messages = Chat().GetChatDataByID(CurSelectFirendID);
  bubbles.Fill(messages, &TMsgCont::time, &ChatContentItem::SetPanel);
  const std::string newest = messages.empty() ? "" : messages.back()->Encoded();
  if (std::exchange(newestMessage, newest) == newest) return;
  ScrollView->GetNode().RequestLayout();  // also the bubbles that Fill() has used again
  ScrollView->GetNode().LayOut();
  ScrollView->Set({0, 0});  // to the newest message, at the bottom
}

void Chat_Panel::JumpToChat(int64_t friendId) {
  if (!Chat().GetModuleData().bEnableToUpdate)
    Chat().SendGetFirendMsgReq(friendId);  // the window requests one after the other
  Select(friendId);
  Fill();
}

// Changes the conversation. That clears the typed text, which was for the other friend.
void Chat_Panel::Select(int64_t friendId) {
  EmojiPanel->SetActive(false);
  if (std::exchange(CurSelectFirendID, friendId) == friendId) return;
  newestMessage.clear();
  InputCtrl->Set("");
}

// --- writing

// The field grows with its text, and pushes the conversation up.
void Chat_Panel::OnInputValueChanged() {
  bool isHit = false;
  InputCtrl->Set(DirtyTextFilter::FilterText(InputCtrl->text, isHit));
  constexpr float oneLine = 50, margin = 15;
  const float height = std::max(typed->PreferredHeight() + margin, oneLine);
  Rectangle& field = InputCtrl->GetNode().Require<Rectangle>();
  ScrollView->GetNode().local.position.y += height - field.Size().y;
  field.SetSize({field.Size().x, height});
}

void Chat_Panel::OnBtnSendMsg() {
  EmojiPanel->SetActive(false);
  if (Chat().TrySend(CurSelectFirendID, InputCtrl->text)) InputCtrl->Set("");
}
