// The window over the town: the stick, the hero's shortcut bar and buttons, the player's coins, and buttons that start
// a run or open shops, bag and mails.
#pragma once

#include "lobby/bag/shortcut_bar.h"
#include "lobby/npc_task/people_arrows.h"
#include "ui/framework/windows.h"
#include "ui/widgets/button_vok.h"
#include "view/controls/joy_stick.h"
#include "view/controls/skill_btns.h"

class Lobby_Panel : public CPanelBase {
 private:
  void OnInitialize() override;
  void OnOpen() override;
  void OnControlNotify(const Notification& notification) override;
  void OnFill() override;

  Child<QVJoyStick> joyStick{this, "joyStick"};
  Child<Rectangle> JoyPos{this, "JoyPos"};  // where the stick rests
  Child<ShortcutBar> Shortcut{this, "Shortcut"};
  Child<SkillBtns> Skills{this, "Skills"};
  Child<CButtonVok> btnStart{this, "btnStart", "开始战斗"}, BackPack_Btn{this, "BackPack_Btn", "背包"},
      Mail_Btn{this, "Mail_Btn", "邮件"}, Shop_Btn{this, "Shop_Btn", "商店"},
      AdShop_Btn{this, "AdShop_Btn", "广告商店"}, SignIn_SevenDay_Btn{this, "SignIn/SignIn_SevenDay_Btn", "七日签到"},
      BtnAddGold{this, "BtnAddGold", "+"}, BtnAddLumoDou{this, "BtnAddLumoDou", "+"};
  Child<PeopleArrows> Tips{this, "NPCTips"};                                 // arrows to people who are off the screen
  Child<Text> TextGold{this, "TextGold"}, TextLumoDou{this, "TextLumoDou"};  // ad tickets (not gold), and beans

  // --- red dots: a reward of the sign-in, unread mails, a special offer in the ad shop
  Child<Image> SignIn_SevenDay_Btn_RedNode{this, "SignIn/SignIn_SevenDay_Btn/RedNode"};
  Child<Image> Mail_Rednode{this, "Mail_Btn/Mail_Rednode"};
  Child<Image> Img_AdShopRedNode{this, "AdShop_Btn/Img_AdShopRedNode"};

  Child<Node> SignIn{this, "SignIn"};   // with SignIn_SevenDay_Btn. Hidden when all seven days are claimed
  bool opensSignIn = false;             // when its state comes, the sign-in opens by itself if a reward can be claimed
  Ref<RunningRoutine> openMailRoutine;  // runs between the press on Mail_Btn and the opening of the window
};
