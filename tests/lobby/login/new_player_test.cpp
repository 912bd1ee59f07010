// The first steps of a new player: the intro, the choice of his hero, and the tutorial, which is followed by a run.
#include <gmock/gmock.h>

#include "app/pilot.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/sync/frame_sync_mgr.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/game_mgr.h"
#include "battle/world/world_mgr.h"
#include "lobby/first_steps/battle_guide_manager.h"
#include "lobby/first_steps/battle_guide_module.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/login/login_test.h"
#include "proto/role.h"
#include "view/controls/skill_btns.h"
#include "view/marl_game_view_mgr.h"

using enum E_MSG_ID;
using enum PanelType;
using enum EBattleGuideStep;
using testing::AnyOf;
using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;
using testing::Not;

namespace {

constexpr const char *rangersName = "妮妮", *wardensName = "卡卡";
constexpr const char *randomNameButton = "随机", *enterGameButton = "进入游戏";

struct NewPlayer : LoginTest {
  NewPlayer() {  // the player has just come to the intro
    server.On(E_MSG_ID_REPORT_NEW_PLAYER, [this](LobbyClient&, const TMsgReqReportNewPlayer& report) {
      reports.push_back(NewPlayerReport(report.iID));
    });
    TownLogin{.account = "player_1", .stopsAtIntro = true}.Run(server, hand, [this] { RunFrame(); });
  }
  ~NewPlayer() override { FrameSyncMgr::pilot = {}; }
  void WatchIntro() { RunSeconds(11); }
  void ChooseHeroAndName() {
    hand.Press(rangersName);
    hand.Press(randomNameButton);
    RunSeconds(2);  // until the server has sent a name
  }
  void WaitForTutorial() {
    ASSERT_TRUE(RunUntil([] { return CGameBoot::IsBattleState() && !CGameBoot::Instance()->IsSwitching(); }));
  }
  // The steps that the server has noted: the intro, the first hero, the tutorial. 1 if the step is done, otherwise 0.
  const std::vector<int>& doneSteps = BattleGuide_Module::GetModule().GetModuleData().finishSteps;
  std::vector<NewPlayerReport> reports;  // that the client has sent for statistics
};

}  // namespace

// --- the choice of the hero

TEST_F(NewPlayer, CanOnlyEnterTheGameWithAName) {
  ASSERT_TRUE(IsOpen(WindowID_RoleInit));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(enterGameButton)));
  WatchIntro();
  hand.Press(rangersName);
  hand.Type("名字", " ");  // into the field for the name
  hand.Press(enterGameButton);
  EXPECT_THAT(hand.ReadScreen(), Contains("名字不能为空"));  // "you need a name"
  hand.Press(randomNameButton);
  EXPECT_THAT(hand.ReadScreen(), Contains(AnyOf("晨风", "小石头", "云雀")));  // the server's proposals
  RunSeconds(2);
  hand.Press(enterGameButton);
  WaitForTutorial();
  EXPECT_FALSE(IsOpen(WindowID_RoleInit));
  EXPECT_FALSE(Login_Module::GetModule().PlayerName().empty());
}

TEST_F(NewPlayer, CanNotTakeANameWithAForbiddenWord) {
  WatchIntro();
  hand.Type("名字", "我的外挂");  // "my cheat tool"
  hand.Press(enterGameButton);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"我的**", "昵称含非法字符，请重新输入"}));  // "forbidden word"
  RunSeconds(2);
  EXPECT_TRUE(Login_Module::GetModule().PlayerName().empty());
}

TEST_F(NewPlayer, CanNotChooseAnotherHeroWhileTheServerHandlesTheFirstChoice) {
  WatchIntro();
  ChooseHeroAndName();
  server.quirks.maxReplySeconds = 1;
  hand.Press(enterGameButton);
  while (!RoleEditing_Module::IsFirstHeroPending(heroes::ranger)) RunFrame();
  hand.Press(wardensName);
  EXPECT_EQ(std::ranges::count(hand.ReadScreen(), rangersName), 2);  // in the list, and as the chosen hero
  WaitForTutorial();
  EXPECT_TRUE(RoleEditing_Module::GetModule().IsSelected(heroes::ranger));
}

TEST_F(NewPlayer, CanEnterTheGameAgainWhenTheReplyToHisChoiceWasDamaged) {
  WatchIntro();
  ChooseHeroAndName();
  server.DamageNextReply(E_MSG_ID_SELECT_ROLE_NEWBIE);
  hand.Press(enterGameButton);
  RunSeconds(2);
  EXPECT_TRUE(IsOpen(WindowID_RoleInit));
  hand.Press(enterGameButton);
  WaitForTutorial();
  EXPECT_TRUE(RoleEditing_Module::GetModule().IsSelected(heroes::ranger));
  // The server complains that the client has requested a hero whom the player already has.
  EXPECT_EQ(std::exchange(server.clientErrors, {}).size(), 1u);
}

// --- the tutorial

TEST_F(NewPlayer, PlaysTheTutorialAndThenHisFirstRun) {
  ErrorLog errors;
  WatchIntro();
  ChooseHeroAndName();
  hand.Press(enterGameButton);
  WaitForTutorial();
  EXPECT_TRUE(RunUntil([&] { return IsOpen(WindowID_BattleGuide) && doneSteps == std::vector{1, 1, 0}; }));
  // The weapons of a run come from the town, where a new player hasn't been yet. So the hero gets the usual one.
  EXPECT_EQ(WorldMgr::Get()->EntHost()->WeaponComp->WeaponList().size(), 1u);
  EXPECT_THAT(errors.Take(), testing::IsEmpty());

  // The pilot plays the battle, and the hand presses the button that each step of the tutorial shows.
  Pilot pilot([](const std::string&) {});
  FrameSyncMgr::pilot = [&](PlayerInput& input) {
    pilot.UpdateStats();
    pilot.Play(input);
  };
  const BattleGuideManager& tutorial = BattleGuideManager::Instance();
  std::vector<EBattleGuideStep> steps;
  bool hasMovedStick = false;
  for (int i = 0; i < 30'000 && tutorial.isStart; ++i) {
    RunFrame(0.033);
    const EBattleGuideStep step = tutorial.GetCurGuideStep();
    if (steps.empty() || steps.back() != step) steps.push_back(step);
    const auto& buttons = MarlGameViewMgr::Get().SkillButtons;
    if (!buttons || !IsOpen(WindowID_BattleGuide) || IsOpen(WindowID_Loading)) continue;
    // The player moves the stick before the tutorial shows it, and then never again. So the fight has to end this step.
    if (step == EGuide_ControlJoyStick && !std::exchange(hasMovedStick, true))
      hand.Drag(buttons->GetNode().Parent()->Child("joyStick"), {40, 0});
    const bool waitsForButton = GameMgr::PauseGame();  // whether the battle is paused
    const int button = step == EGuide_Skill ? SkillBtns::ActiveSkill : SkillBtns::Attack;
    if (waitsForButton) hand.Press((*buttons)[button].GetNode());
  }
  EXPECT_THAT(steps, ElementsAre(EGuide_ControlJoyStick, EGuide_Aattack, EGuide_Skill, EGuide_Finish));
  const int mapsBefore = pilot.maps;
  for (int i = 0; i < 3000 && pilot.maps == mapsBefore; ++i) RunFrame(0.033);
  EXPECT_GT(pilot.maps, mapsBefore);  // the hero is in the first map of a run
  EXPECT_THAT(doneSteps, ElementsAre(1, 1, 1));
  using enum NewPlayerReport;
  // Without JoystickUsed, since the fight has ended that step.
  EXPECT_THAT(reports, ElementsAre(IntroWatched, NameAccepted, Attacked, SkillUsed, TutorialOver));
}

TEST_F(NewPlayer, IsNotHurtUntilTheTutorialIsOver) {
  WatchIntro();
  ChooseHeroAndName();
  hand.Press(enterGameButton);
  WaitForTutorial();
  Player* hero = nullptr;
  ASSERT_TRUE(RunUntil([&] { return (hero = WorldMgr::Get()->EntHost()) != nullptr; }));
  const auto isHurtByHit = [&] {
    const int64_t healthBefore = hero->HPValue();
    hero->BeHit({.num = hero->DataEntity->GetCurrentShield() + 1});  // his shield takes the rest
    return hero->HPValue() < healthBefore;
  };
  EXPECT_FALSE(isHurtByHit());
  BattleGuideManager::Instance().GuideOver();
  RunSeconds(0.2);  // until the battle knows
  EXPECT_TRUE(isHurtByHit());
}

// The analytics show at which step players give up. The last step is the town after the next login.
TEST_F(NewPlayer, IsCountedOnHisWayIntoTheTown) {
  const auto isCounted = [](const std::string& step) {  // since the last call
    return std::ranges::any_of(ServiceLog::Take(), [&](const std::string& call) {
      return call.starts_with("track Loading_funnel ") && call.find(" " + step) != call.npos;
    });
  };
  WatchIntro();
  ChooseHeroAndName();
  hand.Press(enterGameButton);
  WaitForTutorial();
  EXPECT_TRUE(isCounted("roles=" + std::to_string(heroes::ranger)));
  BattleGuideManager::Instance().GuideOver();
  RunSeconds(1);
  Login_Module::GetModule().LogOut();
  RunSeconds(1);
  hand.Press(okButton);  // the player has read that he is logged out
  hand.Press(loginButton);
  RunSeconds(5);
  EXPECT_TRUE(isCounted("Main_interface=1"));
}

TEST_F(NewPlayer, TheTutorialCountsAsDoneAlsoIfItEndsWithoutAConnection) {
  RunSeconds(5);
  server.Close();
  RunSeconds(1);
  BattleGuide_Module::GetModule().SendSetNewBieStepReq(NewbieType::TutorialBattle);
  WaitForRetryQuestion();
  ASSERT_EQ(doneSteps.back(), 0);
  OpenServerAndRetry();
  RunSeconds(5);
  EXPECT_EQ(doneSteps.back(), 1);
}
