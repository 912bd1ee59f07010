// The chat: a tab of the window of friends.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "proto/friend.h"
#include "ui/widgets/button_vok.h"
#include "ui/widgets/ui_helpers.h"

// Inserts a picture into the text that the player is typing.
class ChatEmojiBtn : public CButtonVok {
 public:
  int Index = 0;  // of the picture
  Weak<InputField> InputComp;

 private:
  void Awake() override;
  void OnBtnClick();
};

struct ChatLabelItem : Component {  // a friend in the list
  Child<CButtonVok> BtnSelf{this};
  Child<Image> Avatar{this, "Avatar"};
  Child<Text> TxtName{this, "TxtName"}, TxtDialog{this, "TxtDialog"};
  Child<Node> Redpoint{this, "Redpoint"}, SelectedFrame{this, "SelectedFrame"};
};

struct ChatContentItem : Component {  // a message in its bubble
  Child<LayoutGroup> layout{this};
  Child<ContentSizeFitter> height{this};
  Child<Image> Avatar{this, "Avatar"}, ImgDialog{this, "ImgDialog"};
  Child<Rectangle> RectName{this, "RectName"};
  Child<Text> TxtDialog{this, "ImgDialog/TxtDialog"}, TxtName{this, "RectName/TxtName"};
  void SetPanel(const TMsgCont& message);

 private:
  void Awake() override {
    avatarX = Avatar->GetNode().local.position.x;
    height->horizontal = false;
  }
  float avatarX = 0;  // in messages of friends; the player's own avatar is on the other side
};

class Chat_Panel : public Component {
 public:
  void Fill();  // the window calls this in its OnFill()
  void JumpToChat(int64_t friendId);

 private:
  void Awake() override;
  void OnDisable() override { EmojiPanel->SetActive(false); }
  void Select(int64_t friendId);  // 0: none
  void OnInputValueChanged();
  void OnBtnSendMsg();

  Child<ScrollRect> ScrollView{this, "ScrollView"};
  Child<LayoutGroup> content{this, "ScrollView/Content"};
  ChildList<ChatContentItem> bubbles{this, "ScrollView/Content/copyContentItem"};
  Child<ScrollRect> friendsList{this, "labels"};
  Child<LayoutGroup> LabelItemsParent{this, "labels/Labels"};
  ChildList<ChatLabelItem> labels{this, "labels/Labels/copyLabelItem"};
  Child<CInputField_Control> InputCtrl{this, "Input/InputCtrl", "请输入内容"};  // "type here"
  Child<Text> typed{this, "Input/InputCtrl/typed"};
  Child<CButtonVok> BtnEmoji{this, "Input/BtnEmoji", "表情"}, BtnSendMsg{this, "Input/BtnSendMsg", "发送"};  // "send"
  Child<Node> EmojiPanel{this, "EmojiPanel"};
  ChildArray<ChatEmojiBtn> emojis{this, "EmojiPanel/Emoji", 20};

  int64_t CurSelectFirendID = 0;  // 0: none
  std::string newestMessage;      // the last message that is shown, encoded. A new one scrolls the list to its end
};
