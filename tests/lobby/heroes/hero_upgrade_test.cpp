// The two ways in which a hero gets stronger: stars, which the game also calls levels, and classes.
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
#include "platform/failure.h"
#include "platform/text.h"
#include "proto/role.h"
#include "shell/events/windows.h"
#include "shell/post.h"
#include "support/lobby_test.h"
#include "support/sample_game.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::Not;
using testing::ThrowsMessage;
using enum E_MSG_ID;

namespace {

using heroes::ranger, items::wheat;
constexpr const char* upgradeButton = "升级";  // in the window of heroes, and in that of classes
constexpr const char* buyStarButton = "升星";  // in the window that upgradeButton opens
constexpr const char* tooFewItems = "道具不足";
constexpr int classPrice = 5;  // wheat, for the ranger's first class and for his second

class HeroUpgradeTest : public LobbyTest {
 protected:
  HeroUpgradeTest() {
    GiveHero(account, ranger);
    RefreshLikeALogin();
    GoToTown();
    App_Panel::Instance().ShowWindow(PanelType::WindowID_RoleEditing);
    RunSeconds(0.5);
  }
  static Node& FirstAwakeningSkill() {  // in the window of heroes. The hero gets this skill with his fifth star
    const Node* const list = GameUtility::FindDeepChild(*Node::Find("UIRoot"), "AwakenPanel");
    return *list->Children().at(0)->Children().at(0);
  }
  LobbyAccount& account = server.Account(77);  // the player's
};

}  // namespace

TEST_F(HeroUpgradeTest, ShowsAndBuysTheNextStar) {
  server.ChangeItems(account, {{wheat, 8}}, NotifyType_Store);
  WareHouse_Module::GetModule().SendStoreQueryReq();
  RunSeconds(0.5);
  hand.Press(upgradeButton);
  RunSeconds(0.5);
  // "Maximum life +50". The star costs 5 wheat, and the player has 8. The hero has a life of 600 now.
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"生命上限+50", "8/5", "600"}));
  hand.Press(buyStarButton);
  RunSeconds(0.5);
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_RoleUpgrade));
  // The player sees the effects before he can go on.
  EXPECT_THAT([&] { hand.Press(upgradeButton); }, ThrowsMessage<Failure>(HasSubstr("lies behind")));
  RunSeconds(3);
  EXPECT_THAT(hand.ReadScreen(), Contains("650"));

  hand.Press(upgradeButton);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Contains("3/5"));
  hand.Press(buyStarButton);
  RunSeconds(0.5);
  EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_RoleUpgrade));  // he can't pay: it stays open
}

// The effects begin at the hero's pedestal ("Base"), after 0.6 s at the star, and after 1.6 s at the attribute that
// rises ("SliderHP"). The seventh star also has an effect at its row ("Lstars"). The effect at the attribute lasts for
// 1.4 s, and all others for 1 s. A new star cancels the effects of the last one that haven't begun.
struct StarEffects : HeroUpgradeTest {
  static std::set<std::string> NodesWithEffects() {
    std::set<std::string> names;
    for (const ParticleSystem* const effect : Node::Find("UIRoot")->GetAllBelow<ParticleSystem>(true))
      names.insert(effect->GetNode().Parent()->name);
    return names;
  }
  void SetStars(int stars) {  // the hero gets his next star, and has so many then
    const auto& hero = RoleEditing_Module::GetModule().GetModuleData().rolesInfo.at(0);
    hero->nLvl = int16_t(stars);
    CUIFrame::SendNotification(N::Mode_Role::RoleUpgrade, hero);
  }
};

TEST_F(StarEffects, PlayOneAfterTheOther) {
  SetStars(1);
  RunSeconds(0.3);
  EXPECT_THAT(NodesWithEffects(), ElementsAre("Base"));
  SetStars(2);
  RunSeconds(0.8);
  EXPECT_THAT(NodesWithEffects(), ElementsAre("Base", "star"));
  SetStars(7);
  RunSeconds(0.3);
  EXPECT_THAT(NodesWithEffects(), ElementsAre("Base", "Lstars", "star"));  // "star": still that of the second star
  RunSeconds(1.5);                                                         // 1.8 s after the seventh star
  EXPECT_THAT(NodesWithEffects(), ElementsAre("SliderHP"));
  RunSeconds(1.5);  // 3.3 s after it
  EXPECT_THAT(NodesWithEffects(), IsEmpty());
}

TEST_F(StarEffects, EndWithTheirWindow) {
  SetStars(3);
  RunSeconds(0.8);
  EXPECT_THAT(NodesWithEffects(), ElementsAre("Base", "star"));
  App_Panel::Instance().CloseWindow(PanelType::WindowID_RoleEditing);
  RunSeconds(1.5);
  App_Panel::Instance().ShowWindow(PanelType::WindowID_RoleEditing);
  RunSeconds(0.5);
  EXPECT_THAT(NodesWithEffects(), IsEmpty());
  hand.Press(upgradeButton);  // nothing covers the button
}

TEST_F(StarEffects, EndWhenARunBegins) {
  SetStars(3);
  RunSeconds(0.8);
  CGameBoot::Instance()->EnterToBattle();
  EXPECT_TRUE(RunUntil([] { return !CGameBoot::Instance()->IsSwitching(); }));
  RunSeconds(2);
  EXPECT_THAT(NodesWithEffects(), IsEmpty());
}

TEST_F(HeroUpgradeTest, TheNextListShowsAStarWhoseReplyWasLost) {
  server.ChangeItems(account, {{wheat, 30}}, NotifyType_Store);
  GiveHero(account, ranger)->nLvl = 3;
  RefreshLikeALogin();
  hand.Press(upgradeButton);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"生命上限+50", "750"}));  // the fourth star: "maximum life +50"
  LoseReplyTo([&] { hand.Press(buyStarButton); });
  RefreshLikeALogin();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"开局更强", "800"}));  // the fifth star: "a stronger start"
}

TEST_F(HeroUpgradeTest, ShowsTheNextStarIfAnotherOneIsMissingInTheTable) {
  auto& steps = RoleEditing_Module::GetModule().GetModuleData().upgradeDatas[ranger];
  for (UpgradeData& step : steps) step.desc = Format("star {0}", step.index);  // from 1 on
  ASSERT_GT(steps.size(), 2u);
  steps.erase(steps.begin() + 1);  // the second star
  const auto hero = Make<TCliRoleInfo>();
  hero->iRoleID = ranger;
  hero->nLvl = 2;
  RoleEditing_Module::GetModule().AddRoleInfo(hero);
  hand.Press(upgradeButton);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Contains("star 3"));
}

// A cell lists skills. Where it names none, the skill of the last cell stays.
TEST_F(HeroUpgradeTest, ACellWithFewerSkillsOnlyReplacesThoseThatItHas) {
  RoleUpgrade_UICtrl skills;
  skills.UpdateAwakenData("2001|2002|2003|2004");
  skills.UpdateAwakenData("none|2005");
  EXPECT_EQ(skills.defaultSKL_Name, "强壮");  // 2001
  EXPECT_EQ(skills.awakenSKL1_Name, "坚韧");  // 2005
  EXPECT_EQ(skills.awakenSKL2_Name, "迅捷");  // 2003
}

TEST_F(HeroUpgradeTest, AnEmptyCellHasNoParts) { EXPECT_THAT(RoleUpgrade_UICtrl::StrSplite("", '|'), IsEmpty()); }

// --- the tips of skills and items, which the window of heroes shows, too

constexpr int tipFontSize = 24;

TEST_F(HeroUpgradeTest, ShowsATipWhileTheFingerHoldsASkill) {
  constexpr const char* tip = "解锁条件：升级到5星";  // "you need five stars"
  bool wasShown = false;
  Hand finger([&] {
    RunFrame();
    const auto texts = hand.ReadScreen();
    wasShown = wasShown || std::ranges::find(texts, tip) != texts.end();
  });
  constexpr int frames = 60;  // 0.96 s. The tip appears after 0.6 s
  finger.Hold(FirstAwakeningSkill(), frames);
  EXPECT_TRUE(wasShown);
  RunSeconds(0.5);
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_ItemTip));
}

TEST_F(HeroUpgradeTest, ATipStandsBesideItsTargetUntilTheNextPress) {
  constexpr float overlap = 75, height = 15;
  const Weak<Node> target(&FirstAwakeningSkill());
  ItemTips_Module::ShowItemTipCustom(target, overlap, height, "Name", "一二三四五六七八九十一二三四五六七八九十");
  RunSeconds(0.5);
  // A line has up to 15 characters. Together with two margins of 30, it is as wide as the box. The box begins 75 before
  // the target's middle, and its own middle is 15 above the target's height.
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"Name", "一二三四五六七八九十一二三四五\n六七八九十"}));
  const Node& box = *GameUtility::FindDeepChild(*Node::Find("PanelTop"), "mItemBg");
  const float boxWidth = TextWidth("一二三四五六七八九十一二三四五", tipFontSize) + 60;
  const Vector3 distance = box.WorldTransform().position - target->WorldTransform().position;
  EXPECT_NEAR(distance.x, boxWidth / 2 - overlap, 0.1);
  EXPECT_NEAR(distance.y, target->Require<Rectangle>().Size().y + height, 0.1);

  constexpr const char *scoutsName = "莉莉", *unlockButton = "解锁";
  hand.Press(scoutsName);  // closes the tip, and also reaches the list behind it
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("Name")));
  EXPECT_THAT(hand.ReadScreen(), Contains(unlockButton));  // the window shows the scout
  CUIFrame::SendNotification(N::Mode_ItemTip::AddCustomStr, std::string("more"));
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("Name")));  // more text doesn't bring the tip back
  ItemTips_Module::ShowItemTipInternal(wheat, target, overlap, height, ItemTipType::Item);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Contains("小麦"));  // "wheat"
}

// On a device, the art makes the box grow with its text. The test builds a box like that.
TEST_F(HeroUpgradeTest, PlacesTheExtraTextOfATipAtTheEdgeOfItsBox) {
  Node& boxTemplate = Assets::FindTemplate("Prefab/UI/Tips/ItemTip_Panel")->Child("offset/mItemBg");
  boxTemplate.Add<LayoutGroup>();
  for (Node* const growing : {&boxTemplate, &boxTemplate.Child("mTxtName")}) growing->Add<ContentSizeFitter>();
  for (const char* const name : {"一二三四五六七八九十", "一二三四五六七八九十一二三四五", "一二三四五六"}) {
    ItemTips_Module::GetModule().GetModuleData().isReverse = true;  // the box stands to the left, and is mirrored
    ItemTips_Module::ShowItemTipCustom(&FirstAwakeningSkill(), 0, 0, name, "");
    RunSeconds(0.5);
    const Node& box = *GameUtility::FindDeepChild(*Node::Find("PanelTop"), "mItemBg");
    const float boxWidth = TextWidth(name, tipFontSize);
    EXPECT_EQ(box.Require<Rectangle>().Size().x, boxWidth);
    constexpr float indent = 20;  // of the extra text. In a mirrored box, its place depends on the box's width
    EXPECT_EQ(box.Child("mTxtSubDesc").local.position.x, indent - boxWidth);
  }
}

// --- classes. The player pays with items of the bag. The server only takes the items, and doesn't know classes. When
// they are gone, the client raises the class by RaiseIfPaid(), which the window calls

struct HeroClassTest : HeroUpgradeTest {
  HeroClassTest() {
    BackPack_Module::GetModule().SendPropAllDataReq();
    server.ChangeItems(account, {{wheat, wheatBefore}});
    RunSeconds(1);
    X2MBridge::Post(LMEvent_OnIntenify{.RoleId = ranger});  // opens the window of classes
    RunSeconds(0.5);
  }
  static constexpr int wheatBefore = 2 * classPrice + 2;  // enough for two classes, but not for a third
};

TEST_F(HeroClassTest, RisesOnlyWhenTheServerHasTakenThePrice) {
  const int& heroClass = IntensifyPower_Module::GetModule().GetStrengthenData(ranger).lv;  // always the current class
  server.RefuseNext(E_MSG_ID_CHANGE_ITEM_NUM, E_SVR_RET_FAILED);
  hand.Press(upgradeButton);
  RunSeconds(0.5);
  EXPECT_EQ(heroClass, 0);

  // The client gets no reply, either because its request hasn't reached the server, or because the reply is lost. The
  // next list of the bag tells whether the player has paid. If not, the client requests it again.
  for (int paidClass = 0; paidClass < 2; ++paidClass) {
    (paidClass == 0 ? server.ignoresRequests : server.dropsReplies) = true;
    hand.Press(upgradeButton);
    RunSeconds(0.5);
    hand.Press(upgradeButton);  // while the first request is pending
    RunSeconds(0.5);
    EXPECT_EQ(heroClass, paidClass);
    server.dropsReplies = server.ignoresRequests = false;
    server.DisconnectAll();
    RunSeconds(3);  // until the client has connected again
    RefreshLikeALogin();
    RunSeconds(3);
    EXPECT_EQ(heroClass, paidClass + 1);
    EXPECT_EQ(account.OwnedCount(wheat), wheatBefore - (paidClass + 1) * classPrice);
  }
}

TEST_F(HeroUpgradeTest, RaisesNoClassForAPartOfThePrice) {
  BackPack_Module& bag = BackPack_Module::GetModule();
  IntensifyPower_Module& classes = IntensifyPower_Module::GetModule();
  server.ChangeItems(account, {{wheat, classPrice}});
  bag.SendPropAllDataReq();
  RunSeconds(1);
  server.IgnoreNext(E_MSG_ID_BAG_TIDY);  // the payment waits for this reply, since tidying changes the slots
  bag.SendPropTidyReq();
  ASSERT_EQ(classes.RequestRaise(ranger), IntensifyPower_Module::RaiseResult::Requested);
  server.ChangeItems(account, {{wheat, -2}});  // meanwhile, the player uses two for something else
  RunSeconds(1);
  server.DisconnectAll();
  RunSeconds(3);  // until the client has connected again
  RefreshLikeALogin();
  RunSeconds(1);
  EXPECT_FALSE(classes.RaiseIfPaid());
  EXPECT_EQ(account.OwnedCount(wheat), classPrice - 2);
}

// Each town has a new figure of the hero, without a class. A payment from the last town raises its class.
TEST_F(HeroUpgradeTest, APaymentRaisesTheClassOfTheHeroInTheNextTown) {
  IntensifyPower_Module& classes = IntensifyPower_Module::GetModule();
  server.ChangeItems(account, {{wheat, classPrice}});
  BackPack_Module::GetModule().SendPropAllDataReq();
  RunSeconds(1);
  ASSERT_EQ(classes.RequestRaise(ranger), IntensifyPower_Module::RaiseResult::Requested);
  player.EnterTown();
  RunSeconds(1);  // until the bag shows the payment
  EXPECT_TRUE(classes.RaiseIfPaid());
  EXPECT_EQ(classes.GetStrengthenData(ranger).lv, 1);
}

TEST_F(HeroUpgradeTest, APaymentWhoseBagChangeComesLateRaisesOnlyOneClass) {
  IntensifyPower_Module& classes = IntensifyPower_Module::GetModule();
  server.ChangeItems(account, {{wheat, 2 * classPrice}});
  BackPack_Module::GetModule().SendPropAllDataReq();
  RunSeconds(1);
  // The server accepts the first payment, but changes the bag only during the second request, which it refuses.
  int unsentChange = 0;  // below 0: the price of the first payment
  server.On(E_MSG_ID_CHANGE_ITEM_NUM, [&](LobbyClient& client, const TMsgReqGetItem& request) {
    const auto reply = Make<TMsgRspGetItem>();
    reply->iItemID = request.iItemID;
    reply->iItemCount = request.iItemCount;
    if (unsentChange != 0) {
      server.ChangeItems(account, {{wheat, unsentChange}});
      reply->iRet = E_SVR_RET_FAILED;
    }
    client.SendReply(E_MSG_ID_CHANGE_ITEM_NUM, reply);
    unsentChange = request.iItemCount;
  });
  for (const bool isAccepted : {true, false}) {
    ASSERT_EQ(classes.RequestRaise(ranger), IntensifyPower_Module::RaiseResult::Requested);
    RunSeconds(2);  // after 1 s, the client doesn't wait for the bag any more
    EXPECT_EQ(classes.RaiseIfPaid(), isAccepted);
  }
}

TEST_F(HeroClassTest, RisesForItemsOfTheBag) {
  for (const int heroClass : {1, 2, 2}) {  // after each press. The player can't pay for the third class
    hand.Press(upgradeButton);
    RunSeconds(0.5);
    EXPECT_EQ(account.OwnedCount(wheat), wheatBefore - heroClass * classPrice);
    EXPECT_EQ(IntensifyPower_Module::GetModule().GetStrengthenData(ranger).lv, heroClass);
  }
  EXPECT_THAT(hand.ReadScreen(), Contains(tooFewItems));
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(tooFewItems)));
}
