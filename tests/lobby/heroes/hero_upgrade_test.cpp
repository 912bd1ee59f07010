#include <gmock/gmock.h>

#include "app/lobby/heroes.h"
#include "core/framework/game_common_funs.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/hero_upgrade/intensify_module.h"
#include "lobby/hero_upgrade/role_upgrade_ui_ctrl.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/item_tips/item_tips_module.h"
#include "lobby/warehouse/ware_house_module.h"
#include "platform/engine/renderer.h"
#include "platform/text.h"
#include "proto/role.h"
#include "shell/events/windows.h"
#include "shell/post.h"
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::Not;
using enum E_MSG_ID;

namespace {

constexpr int ranger = 1001, wheat = 30201;

class HeroUpgradeTest : public LobbyTest {
 protected:
  HeroUpgradeTest() {
    GiveHero(account, ranger);
    RoleEditing_Module::GetModule().SendGetAllRoleReq();
    player.EnterTown();
    RunSeconds(2);
    App_Panel::Instance().ShowWindow(PanelType::WindowID_RoleEditing);
    RunSeconds(0.5);
  }
  Node& Awakening(std::size_t index) {  // a skill that awakes, in the window
    const Node* const list = GameUtility::FindDeepChild(*Node::Find("UIRoot"), "AwakenPanel");
    return *list->Children().at(0)->Children().at(index);
  }
  LobbyAccount& account = server.Account(77);
};

}  // namespace

TEST_F(HeroUpgradeTest, TakesThePriceOfAStarFromTheWarehouse) {
  server.ChangeItems(account, {{wheat, 8}}, NotifyType_Store);
  WareHouse_Module::GetModule().SendStoreQueryReq();
  RunSeconds(0.5);
  hand.Press("升级");
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"生命上限+50", "8/5", "600"}));
  hand.Press("升星");
  RunSeconds(0.5);
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_RoleUpgrade));
  EXPECT_ANY_THROW(hand.Press("升级"));  // the effects cover the window
  RunSeconds(3);
  EXPECT_THAT(hand.ReadScreen(), Contains("650"));
  hand.Press("升级");
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Contains("3/5"));
  hand.Press("升星");
  RunSeconds(0.5);
  EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_RoleUpgrade));  // refused
}

TEST_F(HeroUpgradeTest, PlaysTheEffectsOfANewStarAndRemovesThem) {
  const auto shine = [] {  // the nodes that have effects
    std::set<std::string> places;
    for (const ParticleSystem* const effect : Node::Find("UIRoot")->GetAllBelow<ParticleSystem>(true))
      places.insert(effect->GetNode().Parent()->name);
    return places;
  };
  const auto rise = [&](int stars, double seconds) {
    const auto& hero = RoleEditing_Module::GetModule().GetModuleData().rolesInfo.at(0);
    hero->nLvl = int16_t(stars);
    CUIFrame::SendNotification(N::Mode_Role::RoleUpgrade, hero);
    RunSeconds(seconds);
    return shine();
  };
  EXPECT_THAT(rise(1, 0.3), ElementsAre("Base"));  // the hero's pedestal
  EXPECT_THAT(rise(2, 0.8), ElementsAre("Base", "star"));
  EXPECT_THAT(rise(7, 0.3), ElementsAre("Base", "Lstars", "star"));
  RunSeconds(1.5);
  EXPECT_THAT(shine(), ElementsAre("SliderHP"));
  RunSeconds(1.5);
  EXPECT_THAT(shine(), IsEmpty());

  rise(3, 0.8);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_RoleEditing);
  RunSeconds(1.5);
  App_Panel::Instance().ShowWindow(PanelType::WindowID_RoleEditing);
  RunSeconds(0.5);
  EXPECT_THAT(shine(), IsEmpty());
  hand.Press("升级");  // nothing covers the button

  rise(3, 0.8);
  CGameBoot::Instance()->EnterToBattle();
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  RunSeconds(2);
  EXPECT_THAT(shine(), IsEmpty());
}

TEST_F(HeroUpgradeTest, ShowsAStarWhoseReplyWasLostWithTheNextList) {
  server.ChangeItems(account, {{wheat, 30}}, NotifyType_Store);
  GiveHero(account, ranger)->nLvl = 3;
  RoleEditing_Module::GetModule().Refresh();
  RunSeconds(0.5);
  hand.Press("升级");
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"生命上限+50", "750"}));
  LoseReplyTo([&] { hand.Press("升星"); });
  RoleEditing_Module::GetModule().Refresh();  // as after each login
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"开局更强", "800"}));
}

TEST_F(HeroUpgradeTest, ShowsTheRightStepWhenAnotherOneIsMissing) {
  auto& steps = RoleEditing_Module::GetModule().GetModuleData().upgradeDatas[ranger];
  for (UpgradeData& step : steps) step.desc = Format("star {0}", step.index);
  ASSERT_GT(steps.size(), 2u);
  steps.erase(steps.begin() + 1);
  const auto hero = Make<TCliRoleInfo>();
  hero->iRoleID = ranger;
  hero->nLvl = 2;
  RoleEditing_Module::GetModule().AddRoleInfo(hero);
  hand.Press("升级");
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Contains("star 3"));
}

TEST_F(HeroUpgradeTest, KeepsSkillsThatTheCellLacks) {
  RoleUpgrade_UICtrl skills;
  skills.UpdateAwakenData("2001|2002|2003|2004");
  skills.UpdateAwakenData("none|2005");
  EXPECT_EQ(skills.defaultSKL_Name, "强壮");
  EXPECT_EQ(skills.awakenSKL1_Name, "坚韧");
  EXPECT_EQ(skills.awakenSKL2_Name, "迅捷");
  EXPECT_THAT(RoleUpgrade_UICtrl::StrSplite("", '|'), testing::IsEmpty());
}

TEST_F(HeroUpgradeTest, ShowsATipWhileTheFingerHoldsASkill) {
  bool shown = false;
  Hand finger([&] {
    RunFrame();
    const auto texts = hand.ReadScreen();
    shown = shown || std::ranges::find(texts, "解锁条件：升级到5星") != texts.end();
  });
  finger.Hold(Awakening(0), 60);
  EXPECT_TRUE(shown);
  RunSeconds(0.5);
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_ItemTip));
}

// The next press hides the tip, and also does what it does without a tip.
TEST_F(HeroUpgradeTest, PlacesATipBesideItsTarget) {
  const Weak<Node> target(&Awakening(0));
  ItemTips_Module::ShowItemTipCustom(target, 75, 15, "Name", "一二三四五六七八九十一二三四五六七八九十");
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"Name", "一二三四五六七八九十一二三四五\n六七八九十"}));
  const Node& box = *GameUtility::FindDeepChild(*Node::Find("PanelTop"), "mItemBg");
  const float width = TextWidth("一二三四五六七八九十一二三四五", 24);
  EXPECT_NEAR(box.WorldTransform().position.x - target->WorldTransform().position.x, (width + 60) / 2 - 75, 0.1);
  hand.Press("妮妮");
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("Name")));
  CUIFrame::SendNotification(N::Mode_ItemTip::AddCustomStr, std::string("more"));
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("Name")));  // more text doesn't bring the tip back
  ItemTips_Module::ShowItemTipInternal(wheat, target, 75, 15, ItemTipType::Item);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Contains("小麦"));
}

// The template of a real game can have a box that grows with its text. The test builds one.
TEST_F(HeroUpgradeTest, PlacesTheExtraTextOfATipAtTheEdgeOfItsBox) {
  Node& art = Assets::FindTemplate("Prefab/UI/Tips/ItemTip_Panel")->Child("offset/mItemBg");
  art.Add<LayoutGroup>();
  for (Node* const fits : {&art, &art.Child("mTxtName")}) fits->Add<ContentSizeFitter>();
  for (const char* const name : {"一二三四五六七八九十", "一二三四五六七八九十一二三四五", "一二三四五六"}) {
    ItemTips_Module::GetModule().GetModuleData().isReverse = true;
    ItemTips_Module::ShowItemTipCustom(&Awakening(0), 0, 0, name, "");
    RunSeconds(0.5);
    const Node& box = *GameUtility::FindDeepChild(*Node::Find("PanelTop"), "mItemBg");
    EXPECT_EQ(box.Require<Rectangle>().Size().x, TextWidth(name, 24));
    EXPECT_EQ(box.Child("mTxtSubDesc").local.position.x, 20 - TextWidth(name, 24));
  }
}

TEST_F(HeroUpgradeTest, RaisesAClassOnlyWhenTheServerHasTakenThePrice) {
  BackPack_Module::GetModule().SendPropAllDataReq();
  server.ChangeItems(account, {{wheat, 12}});
  RunSeconds(1);
  X2MBridge::Post(LMEvent_OnIntenify{.RoleId = ranger});
  RunSeconds(0.5);
  const int& level = IntensifyPower_Module::GetModule().GetStrengthenData(ranger).lv;
  server.RefuseNext(E_MSG_ID_CHANGE_ITEM_NUM, E_SVR_RET_FAILED);
  hand.Press("升级");
  RunSeconds(0.5);
  EXPECT_EQ(level, 0);
  for (const bool arrives : {false, true}) {  // the request. Its reply is lost in both cases
    (arrives ? server.dropsReplies : server.ignoresRequests) = true;
    hand.Press("升级");
    RunSeconds(0.5);
    hand.Press("升级");  // while the first request is pending
    RunSeconds(0.5);
    EXPECT_EQ(level, 0);
    server.dropsReplies = server.ignoresRequests = false;
    server.DisconnectAll();
    RunSeconds(3);
    BackPack_Module::GetModule().SendPropAllDataReq();  // as after each login
    RunSeconds(3);
    EXPECT_EQ(level, arrives ? 1 : 0);
    EXPECT_EQ(account.OwnedCount(wheat), arrives ? 7 : 12);
  }
}

TEST_F(HeroUpgradeTest, RaisesNoClassForAPartOfThePrice) {
  BackPack_Module& bag = BackPack_Module::GetModule();
  IntensifyPower_Module& classes = IntensifyPower_Module::GetModule();
  server.ChangeItems(account, {{wheat, 5}});
  bag.SendPropAllDataReq();
  RunSeconds(1);
  server.IgnoreNext(E_MSG_ID_BAG_TIDY);  // without this reply, payments wait: the slots may change
  bag.SendPropTidyReq();
  ASSERT_EQ(classes.RequestRaise(ranger), IntensifyPower_Module::RaiseResult::Requested);
  server.ChangeItems(account, {{wheat, -2}});
  RunSeconds(1);
  server.DisconnectAll();
  RunSeconds(3);
  bag.SendPropAllDataReq();  // as after each login
  RunSeconds(1);
  EXPECT_FALSE(classes.RaiseIfPaid());
  EXPECT_EQ(account.OwnedCount(wheat), 3);

  server.ChangeItems(account, {{wheat, 2}});
  RunSeconds(1);
  ASSERT_EQ(classes.RequestRaise(ranger), IntensifyPower_Module::RaiseResult::Requested);
  player.EnterTown();  // the hero gets a new figure
  EXPECT_TRUE(classes.RaiseIfPaid());
  EXPECT_EQ(classes.GetStrengthenData(ranger).lv, 1);
}

TEST_F(HeroUpgradeTest, RaisesAClassWhenTheBagsChangeComesAfterTheReply) {
  IntensifyPower_Module& classes = IntensifyPower_Module::GetModule();
  server.ChangeItems(account, {{wheat, 10}});
  BackPack_Module::GetModule().SendPropAllDataReq();
  RunSeconds(1);
  int paid = 0;  // taken, but the change of the bag isn't sent yet
  server.On(E_MSG_ID_CHANGE_ITEM_NUM, [&](LobbyClient& client, const TMsgReqGetItem& request) {
    const auto reply = Make<TMsgRspGetItem>();
    reply->iItemID = request.iItemID;
    reply->iItemCount = request.iItemCount;
    if (paid != 0) {
      server.ChangeItems(account, {{wheat, paid}});
      reply->iRet = E_SVR_RET_FAILED;
    }
    client.SendReply(E_MSG_ID_CHANGE_ITEM_NUM, reply);
    paid = request.iItemCount;
  });
  for (const bool pays : {true, false}) {  // the first payment's change of the bag comes during the second request
    ASSERT_EQ(classes.RequestRaise(ranger), IntensifyPower_Module::RaiseResult::Requested);
    RunSeconds(1);
    EXPECT_EQ(classes.RaiseIfPaid(), pays);
  }
}

TEST_F(HeroUpgradeTest, RaisesAClassForItemsOfTheBag) {
  BackPack_Module::GetModule().SendPropAllDataReq();
  server.ChangeItems(account, {{wheat, 12}});
  RunSeconds(1);
  X2MBridge::Post(LMEvent_OnIntenify{.RoleId = ranger});
  RunSeconds(0.5);
  for (const int left : {7, 2, 2}) {  // the third time, the player has too little
    hand.Press("升级");
    RunSeconds(0.5);
    EXPECT_EQ(account.OwnedCount(wheat), left);
  }
  EXPECT_THAT(hand.ReadScreen(), Contains("道具不足"));
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("道具不足")));
}
