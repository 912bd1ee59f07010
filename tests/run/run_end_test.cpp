// The windows of a run, in a real battle: rewards, ads, the choice of skills, the pause, and merchants.
#include <gmock/gmock.h>

#include "battle/entity/ai_entity.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_fight.h"
#include "battle/level/room_instance.h"
#include "battle/skill/skill_agent.h"
#include "battle/skill/skill_offers.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/skills.h"
#include "lobby/bag/coins_module.h"
#include "lobby/features.h"
#include "lobby/real_name/real_name_module.h"
#include "lobby/reward/game_over_module.h"
#include "lobby/services/ads.h"
#include "platform/services/services.h"
#include "proto/account.h"
#include "run/event_npc_panel.h"
#include "run/game_over.h"
#include "run/game_pause.h"
#include "run/skill_select.h"
#include "shell/events/battle.h"
#include "shell/events/network.h"
#include "shell/events/rooms.h"
#include "shell/events/windows.h"
#include "shell/post.h"
#include "support/lobby_test.h"
#include "support/sample_game.h"
#include "support/screen_rect.h"
#include "support/table_rows.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "view/controls/skill_btns.h"
#include "view/marl_game_view_mgr.h"

using testing::Contains;
using testing::Not;

namespace {

struct RunEndTest : LobbyTest {
  RunEndTest() { StartRun(); }
  void StartRun() {
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching() || IsOpen(PanelType::WindowID_Loading)) RunFrame();
  }
  static constexpr int beansOfRun = 30 + 400 / 4;  // 30 for the map, and one for each 4 gold
  void WinRun() {
    X2MBridge::Post(LMEvent_OnGameOver{.bWin = true, .Golds = 400, .OutBPItems = {{.Numebr = 2, .IiD = bread}}});
    RunSeconds(1);
  }
  static void ReachLevel() { X2MBridge::Post(LMEvent_ShowChoose{.curLevel = 3, .IsSelf = true}); }
  static constexpr double untilColumnsStop = 4;  // s. The window that offers skills turns them in three columns
  static constexpr double untilWindowsChange = 0.5, untilAdIsCredited = 0.5, untilTownIsReady = 5;  // s
  int OwnedCount(int item) { return server.Account(77).OwnedCount(item); }  // 77: the player of LobbyTest
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
  template <class Window>
  static const Node& FindWindow() {
    const auto windows = Node::Find("UIRoot")->GetAllBelow<Window>();
    if (windows.empty()) throw Failure("it is closed");  // closed windows are hidden, and so not found
    return windows[0]->GetNode();
  }
  void ExpectBlocked(const char* button) {  // it is there, but something covers it
    EXPECT_THAT([&] { hand.Press(button); }, testing::ThrowsMessage<Failure>(testing::HasSubstr("lies behind")));
  }
  bool PassesFrames() {  // false: the battle, or the town, is paused
    const int frameBefore = WorldMgr::Get()->CurTick;
    RunSeconds(1);
    return WorldMgr::Get()->CurTick > frameBefore;
  }
  Ref<BaseEntity> PutMerchant() {
    CRoomInstance& room = *CMapMgr::Get()->GetCurRoomInstance();
    constexpr int merchantID = 10700;  // AddMonsterToRoom() also adds people
    const auto merchant = room.AddMonsterToRoom(merchantID, room.GetCenterPos());
    RunSeconds(untilWindowsChange);
    return merchant;
  }
  // A hero uses the merchant. presser: the account of the hero's player. Returns whether the window opens on the device
  // of the test's player.
  bool OpensWindow(const BaseEntity& merchant, int64_t presser) {
    X2MBridge::Post(LMEvent_OnPlalyerOprate{.nEntityID = merchant.ID, .PlayerUin = presser});
    for (int i = 0; i < 2; ++i) RunFrame();
    return IsOpen(PanelType::WindowID_EventNpc);
  }
  ~RunEndTest() override { HeadlessServices::adShowResults = {adBegins, adWatched, adClosed}; }  // the usual ones

  static constexpr int beans = 10, ticket = 12, bread = 30101;                              // items
  static constexpr const char *adBegins = "1", *adWatched = "4", *adClosed = "3";           // reports of the ad plugin
  static constexpr const char *collect = "领取", *collectTwice = "双倍领取", *ok = "确定";  // buttons
  static constexpr const char *pause = "暂停", *resume = "继续", *otherSkills = "换一批";
};

}  // namespace

TEST_F(RunEndTest, ReturnsToTheTownAtOnceAndPaysOnceWhenTheReplyIsLost) {
  for (const bool requestArrives : {false, true}) {
    SCOPED_TRACE(requestArrives ? "the reply is lost" : "the request is lost");
    WinRun();
    const int beansBefore = OwnedCount(beans), breadBefore = OwnedCount(bread);
    server.ignoresRequests = !requestArrives;
    server.dropsReplies = requestArrives;
    hand.Press(collect);
    RunSeconds(1);  // only the time that the town needs to load
    EXPECT_TRUE(CGameBoot::IsLobbyState());
    RunSeconds(4);
    server.dropsReplies = server.ignoresRequests = false;
    server.DisconnectAll();
    RunSeconds(1);
    for (int second = 0; second < 30 && !NetWorkMgr::IsConnected(); ++second) RunSeconds(1);
    for (int login = 1; login <= 2; ++login) {  // after each login, all features request their state again
      Player_Module::GetModule().GetModuleData().LumoBean = uint32_t(OwnedCount(beans));  // comes with its reply
      RefreshAllFeatures();
      RunSeconds(5);
      EXPECT_EQ(OwnedCount(bread) - breadBefore, 2);
      EXPECT_EQ(OwnedCount(beans) - beansBefore, beansOfRun);
    }
    StartRun();
  }
}

TEST_F(RunEndTest, AnAdOffersOtherSkillsOnce) {
  ReachLevel();
  RunSeconds(untilColumnsStop);
  const auto firstSkills = hand.ReadScreen();  // their descriptions, among other texts
  hand.Press(otherSkills);
  RunSeconds(untilAdIsCredited);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(otherSkills)));
  RunSeconds(untilColumnsStop);
  EXPECT_THAT(hand.ReadScreen(), Not(testing::IsSubsetOf(firstSkills)));
}

// The player gets 2 tickets for each ad. The window at the end of a run shows how many came in this run.
TEST_F(RunEndTest, TheTicketsOfAnAdOnlyCountForTheRunInWhichItBegan) {
  const auto askForOtherSkills = [&] {
    ReachLevel();
    RunSeconds(untilColumnsStop);
    hand.Press(otherSkills);
    RunSeconds(untilAdIsCredited);
  };
  askForOtherSkills();
  EXPECT_GT(OwnedCount(ticket), 0);
  EXPECT_EQ(GameOver_Module::Count, 2);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_ChooseSkill);

  HeadlessServices::adShowResults = {adBegins};  // the ad begins, and doesn't end
  askForOtherSkills();
  CGameBoot::Instance()->EnterToLobby();
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  StartRun();
  const int ticketsBefore = OwnedCount(ticket);
  HeadlessServices::SendAdResult(adWatched);
  RunSeconds(untilAdIsCredited);
  EXPECT_GT(OwnedCount(ticket), ticketsBefore);
  EXPECT_EQ(GameOver_Module::Count, 0);
}

TEST_F(RunEndTest, OtherButtonsAreBlockedUntilTheAdComesOrFails) {
  HeadlessServices::adShowResults = {adBegins};  // the ad begins, and doesn't end
  for (const bool isWatched : {true, false}) {
    SCOPED_TRACE(isWatched ? "the ad comes" : "the ad fails");
    WinRun();
    const int beansBefore = OwnedCount(beans);
    hand.Press(collectTwice);
    ExpectBlocked(collect);
    if (isWatched) {
      HeadlessServices::SendAdResult(adWatched);
    } else {
      RunSeconds(15);  // the client gives the ad up
      hand.Press(collect);
    }
    RunSeconds(untilTownIsReady);
    EXPECT_EQ(OwnedCount(beans) - beansBefore, beansOfRun * (isWatched ? 2 : 1));
    StartRun();
  }
}

TEST_F(RunEndTest, OtherButtonsAreBlockedUntilAnAdIsCreditedAfterALostConnection) {
  HeadlessServices::adShowResults = {};  // the ad reports nothing before the connection is lost
  WinRun();
  const int beansBefore = OwnedCount(beans);
  hand.Press(collectTwice);
  server.Close();
  while (NetWorkMgr::IsConnected()) RunFrame();
  for (const char* const result : {adBegins, adWatched, adClosed}) HeadlessServices::SendAdResult(result);
  RunSeconds(1);
  server.Open();
  hand.Press(ok);  // try again
  RunSeconds(1);
  ExpectBlocked(collect);
  RIZeRezeded::TryResend();  // as after each login: the ad is credited now
  RunSeconds(untilTownIsReady);
  EXPECT_EQ(OwnedCount(beans) - beansBefore, 2 * beansOfRun);
  EXPECT_TRUE(CGameBoot::IsLobbyState());
}

TEST_F(RunEndTest, TheChoiceOfSkillsClosesAtTheEndOfTheRun) {
  ReachLevel();
  RunSeconds(untilWindowsChange);
  EXPECT_TRUE(IsOpen(PanelType::WindowID_ChooseSkill));
  WinRun();
  EXPECT_FALSE(IsOpen(PanelType::WindowID_ChooseSkill));
  ReachLevel();  // the last monster may bring a new level
  RunSeconds(untilWindowsChange);
  EXPECT_FALSE(IsOpen(PanelType::WindowID_ChooseSkill));
}

TEST_F(RunEndTest, TheChoiceOfSkillsClosesWithoutSkills) {
  LoadConfig(TableRow("Skill_slotin", {{"iID", 1}, {"iSkillID", 99999}, {"iWeight", 10}}));  // only an unknown skill
  CHeroSkillRandom::Instance().Init(*WorldMgr::Get()->EntHost());
  ErrorLog errors;
  ReachLevel();
  RunSeconds(untilWindowsChange);
  EXPECT_FALSE(IsOpen(PanelType::WindowID_ChooseSkill));
  EXPECT_THAT(errors.Take(), Contains("[SkillSelectPanel] 1 of the skills have no row"));

  ReachLevel();  // and a fight begins at once, which hides the window
  for (const auto state : {ERoomState::eFight, ERoomState::ePassed})
    X2MBridge::Post(LMEvent_RoomStateChange{.roomState = state});
  RunSeconds(untilWindowsChange);
  EXPECT_FALSE(IsOpen(PanelType::WindowID_ChooseSkill));
}

// A friend may begin the next fight, or the hero runs on while the finger is still on the stick.
TEST_F(RunEndTest, TheChoiceOfSkillsIsHiddenDuringAFight) {
  const auto readOffers = [] {
    std::vector<int> skills;
    for (const auto* const column : FindWindow<SkillSelectPanel>().GetAllBelow<SkillSelectColumnPanel>())
      skills.push_back(column->OfferedSkill());
    return skills;
  };
  ReachLevel();
  RunSeconds(untilColumnsStop);
  const auto offers = readOffers();
  ExpectBlocked(pause);

  CMapMgr& map = *CMapMgr::Get();
  const auto hasMonsters = [](const auto& room) { return room->IsMonstRoom(); };
  CRoomInstance& room = **std::ranges::find_if(map.GetRoomInsts(), hasMonsters);
  map.GetRoomFight().Begin(room, room.GetRoomCenterWorldPos());
  RunSeconds(untilWindowsChange);
  hand.Press(pause);  // no longer covered
  hand.Press(resume);

  constexpr int moreThanAnyLife = 999999;
  while (room.RoomState() == ERoomState::eFight) {
    for (const auto& monster : room.GetCurRoomMonsters()) monster->BeHit({.num = moreThanAnyLife});
    RunFrame();
  }
  RunSeconds(untilWindowsChange);
  EXPECT_EQ(readOffers(), offers);
}

TEST_F(RunEndTest, TheNextRunBeginsWithoutTheButtonsOfTheLastOne) {
  SkillBtns& buttons = *MarlGameViewMgr::Get().SkillButtons;                    // the next run has the same ones
  CUIFrame::SendNotification(N::BattleUI::TRANSFOR_WEAPON_STATE_UPDATE, true);  // the hero can transform his weapon
  buttons.ChangeSkill1State(SkillBtnState::eTalk);                              // and talk to somebody
  EXPECT_TRUE(buttons[SkillBtns::TransformWeapon].GetNode().IsActive());
  EXPECT_EQ(buttons[SkillBtns::Interaction].State, SkillBtnState::eTalk);
  WinRun();
  hand.Press(collect);
  RunSeconds(untilTownIsReady);
  StartRun();
  EXPECT_FALSE(buttons[SkillBtns::TransformWeapon].GetNode().IsActive());
  EXPECT_EQ(buttons[SkillBtns::Interaction].State, SkillBtnState::eNull);
}

constexpr const char* offLine = "网络不稳定，游戏已掉线";  // "unstable network, you are disconnected"

TEST_F(RunEndTest, ALostBattleServerEndsTheRun) {
  App_Panel::Instance().ShowWindow(PanelType::WindowID_BackPack);
  RunSeconds(untilWindowsChange);
  X2MBridge::Post(NMEvent_UDPOffLine{.state = NMEvent_UDPOffLine::Silent});
  X2MBridge::Post(NMEvent_UDPOffLine{.state = NMEvent_UDPOffLine::Lost});  // for good, whatever comes later
  X2MBridge::Post(NMEvent_UDPOffLine{.state = NMEvent_UDPOffLine::Restored});
  RunSeconds(untilWindowsChange);
  EXPECT_THAT(hand.ReadScreen(), Contains(offLine));
  hand.Press(ok);  // leaves the battle
  RunSeconds(untilTownIsReady);
  EXPECT_TRUE(CGameBoot::IsLobbyState());
  EXPECT_FALSE(IsOpen(PanelType::WindowID_BackPack));
  X2MBridge::Post(NMEvent_UDPOffLine{.state = NMEvent_UDPOffLine::Lost});  // too late: the player has left the battle
  RunSeconds(untilWindowsChange);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(offLine)));
}

// The reward comes from the lobby server, so the player doesn't need the battle server any more.
TEST_F(RunEndTest, ALostBattleServerHasNoEffectWhenTheRunIsOver) {
  WinRun();
  X2MBridge::Post(NMEvent_UDPOffLine{.state = NMEvent_UDPOffLine::Lost});
  RunSeconds(untilWindowsChange);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(offLine)));
}

// The question comes at any moment, also in a fight, and covers all buttons.
TEST_F(RunEndTest, StandsStillWhileThePlayerIsAskedToConnectAgain) {
  server.Close();
  ASSERT_TRUE(RunUntil([] { return IsOpen(PanelType::WindowID_CommonPopPanel); }));
  EXPECT_FALSE(PassesFrames());
  server.Open();
  hand.Press(ok);
  EXPECT_TRUE(PassesFrames());
}

// These windows come at any moment, too.
TEST_F(RunEndTest, StandsStillWhileThePlayerReadsANoticeOrProvesHisName) {
  const auto notice = Make<TMsgNotifyAnti>();  // the player's age isn't known, and he may play for 100 s more
  notice->iType = RealName_Module::MayContinue;
  notice->iTips = 10001;  // a text in DT_Global
  notice->lLeftTime = 100;
  server.Push(Login_Module::Uin, E_MSG_ID::E_MSG_ID_PUSH_MSG_ANTI, *notice);
  EXPECT_TRUE(PassesFrames());
  RunSeconds(10);  // then the notice opens
  EXPECT_FALSE(PassesFrames());
  hand.Press("前往认证");  // "go to the check"
  EXPECT_FALSE(PassesFrames());
  hand.Press("取消");  // "cancel"
  EXPECT_TRUE(PassesFrames());
}

TEST_F(RunEndTest, StandsStillUntilTheLastOfTwoWindowsIsClosed) {
  constexpr PanelType check = PanelType::WindowID_RealNameVerifyPanel, question = PanelType::WindowID_CommonPopPanel;
  App_Panel& windows = App_Panel::Instance();
  for (const PanelType first : {check, question}) {
    SCOPED_TRACE(first == check ? "the check is closed first" : "the question is closed first");
    windows.ShowWindow(check);
    windows.ShowCommonPopPanel("", "", {});
    windows.CloseWindow(first);
    EXPECT_FALSE(PassesFrames());
    windows.CloseWindow(first == check ? question : check);
    EXPECT_TRUE(PassesFrames());
  }
}

TEST_F(RunEndTest, TheTownGoesOnBehindTheCheckOfTheName) {
  constexpr PanelType check = PanelType::WindowID_RealNameVerifyPanel;
  App_Panel& windows = App_Panel::Instance();
  windows.ShowWindow(check);
  EXPECT_FALSE(PassesFrames());
  CGameBoot::Instance()->EnterToLobby();
  RunSeconds(untilTownIsReady);
  EXPECT_TRUE(IsOpen(check));  // it belongs to the client, and not to the run
  EXPECT_TRUE(PassesFrames());
  windows.CloseWindow(check);
  windows.ShowWindow(check);
  EXPECT_TRUE(PassesFrames());
}

TEST_F(RunEndTest, ThePauseDescribesTheFirstSkillWhenItOpens) {
  for (const int skill : {2002, 2005}) X2LBridge::Post(MLEvent_AddSkill{.skillID = skill});
  RunSeconds(1);
  const auto skills = WorldMgr::Get()->EntHost()->SkillAgent->GetShowSkillList();
  ASSERT_GT(skills.size(), 1u);
  hand.Press(pause);
  const auto first = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(skills[0]);
  EXPECT_THAT(hand.ReadScreen(), Contains(std::string(first->sSkillName)));  // the list itself only has pictures
}

TEST_F(RunEndTest, EachPauseShowsAllSkillsSideBySide) {
  for (int skill = 2001; skill <= 2018; ++skill) X2LBridge::Post(MLEvent_AddSkill{.skillID = skill});
  RunSeconds(1);
  for (int round = 1; round <= 3; ++round) {
    SCOPED_TRACE(round);
    hand.Press(pause);
    const Node& window = FindWindow<GamePause_Panel>();
    const auto skills = window.GetAllBelow<GamePauseSkill_Panel>();
    EXPECT_EQ(skills.size(), WorldMgr::Get()->EntHost()->SkillAgent->GetShowSkillList().size());
    EXPECT_GT(skills.size(), 15u);
    ExpectAllFit(window, skills);
    hand.Press(resume);
  }
}

TEST_F(RunEndTest, ShowsAllWeaponsAndItemsSideBySide) {
  const WeaponViewData pistol{.ID = weapons::pistol}, blade{.ID = weapons::blade};
  // curWeapon: the one of the three that is in the hero's hand. It is shown first.
  LMEvent_OnGameOver end{.bWin = true, .weapons = {blade, pistol, pistol}, .curWeapon = pistol};
  constexpr int gained[] = {items::bread, items::apple, items::pumpkinSoup, items::wheat, items::timber};
  for (const int item : gained) end.Items.push_back({.Numebr = 250, .IiD = item});  // stacks of 99, 99 and 52
  X2MBridge::Post(end);
  RunSeconds(4);  // the icons appear one after the other
  const Node& window = FindWindow<GameOver_Panel>();
  const auto weapons = window.Child("transWeapons").GetAllBelow<GameOverIcon>();
  EXPECT_EQ(weapons.size(), 3);  // also the second one of a kind
  ExpectAllFit(window, weapons);
  const auto stacks = window.Child("transItems").GetAllBelow<GameOverIcon>();
  EXPECT_EQ(stacks.size(), 3 * std::size(gained));
  ExpectAllFit(window, stacks);
}

// All devices of a team learn of each press. A second press may still be on its way when the player has chosen.
TEST_F(RunEndTest, AMerchantOpensHisWindowForThePlayerWhoHasPressedUntilHeHasChosen) {
  const auto merchant = PutMerchant();
  const int64_t ownPlayer = WorldMgr::Get()->EntHost()->PlayerUinID, friendOfPlayer = ownPlayer + 1;
  EXPECT_FALSE(OpensWindow(*merchant, friendOfPlayer));
  ASSERT_TRUE(OpensWindow(*merchant, ownPlayer));
  const Node& window = FindWindow<GameEventNpc_Panel>();
  ExpectAllFit(window, window.GetAllBelow<UISliderEffectEvent_Panel>());
  hand.Press("不要");  // "no, thanks"
  EXPECT_FALSE(OpensWindow(*merchant, ownPlayer));
}

TEST_F(RunEndTest, AMerchantOffersNoSkillThatTheHeroHas) {
  constexpr int flames = 2101;
  constexpr const char *bargainForFlames = "火焰", *bargainForBread = "面包";
  const auto merchant = PutMerchant();
  Player& hero = *WorldMgr::Get()->EntHost();
  ASSERT_TRUE(OpensWindow(*merchant, hero.PlayerUinID));
  EXPECT_THAT(hand.ReadScreen(), Contains(bargainForFlames));
  hand.Press("关闭");  // "close"
  hero.AddPassiveSkill(flames);
  ASSERT_TRUE(OpensWindow(*merchant, hero.PlayerUinID));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(bargainForFlames)));
  EXPECT_THAT(hand.ReadScreen(), Contains(bargainForBread));
}
