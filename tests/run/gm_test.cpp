// The debug tool, as testers use it: through its window, in a test build.
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "app/town_login.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/skill/skill_agent.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
#include "battle/world/game_mgr.h"
#include "battle/world/world_mgr.h"
#include "core/config/build.h"
#include "core/config/frame_application.h"
#include "lobby/activity/active_moudle.h"
#include "lobby/team/battle_module.h"
#include "platform/engine/widgets.h"
#include "proto/frame_sync.h"
#include "proto/zone.h"
#include "run/gm/gm_commands.h"
#include "run/gm/gm_tool_module.h"
#include "shell/post.h"
#include "support/lobby_test.h"
#include "support/sample_game.h"
#include "ui/framework/app_panel.h"

using enum PanelType;
using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::IsEmpty;
using testing::Not;

namespace {

// Commands, by their names in the list.
constexpr const char *addNewHero = "客户端模拟新增角色", *zoomCamera = "相机拉近主角", *killWithEachHit = "一击必杀",
                     *activateAchievement = "GM激活成就", *addGold = "战斗内增加金币", *protectHeroes = "英雄免伤",
                     *goToLevel = "跳到x关，组队不可用", *killSelf = "自杀", *sendToServer = "发送服务器指令",
                     *changeServerTime = "修改服务器时间(秒)", *addItem = "增加物品",
                     *queryActivity = "查询活动(输入活动ID)", *pickWeapon = "拾取武器", *addSkill = "增加技能",
                     *changeAttribute = "增加属性";
constexpr const char* sendButton = "发送";

// The first base of GmTest, because the client reads the mode when it starts.
struct TestBuild {
  TestBuild() { Build::mode = Build::BuildMode::Test; }
  ~TestBuild() { Build::mode = Build::BuildMode::Release; }
};

struct GmTest : TestBuild, LobbyTest {
  GmTest() : LobbyTest(notLoggedIn) {
    TownLogin{}.Run(server, hand, [this] { RunFrame(); });
    RunSeconds(3);  // until the town is visible
    hand.Press("GM");
  }
  void EnterBattle() {
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching() || App_Panel::Instance().IsWindowOpened(WindowID_Loading)) RunFrame();
  }
  void SendCommand(const std::string& command, const std::string& arguments = "") {
    hand.Press(command);
    ArgumentField().Set(arguments);
    hand.Press(sendButton);
    RunFrame();
  }
  InputField& ArgumentField() {
    return hand.Find(sendButton).Parent()->Parent()->Child("input_Param").Require<InputField>();
  }
  std::vector<std::string> FirstNames(std::size_t count) {  // the first names in the list
    const Node* item = &hand.Find(killWithEachHit);
    while (item->name != killWithEachHit) item = item->Parent();
    std::vector<std::string> names;
    for (const auto& sibling : item->Parent()->Children()) names.push_back(sibling->name);
    names.resize(count);
    return names;
  }
  static constexpr int64_t notLoggedIn = 0;
  static Player& Hero() { return *WorldMgr::Get()->EntHost(); }
};

std::string ReadFileWithPrefix(const std::string& folder, const std::string& begin) {
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
    if (!entry.path().filename().string().starts_with(begin)) continue;
    std::ostringstream text;
    text << std::ifstream(entry.path()).rdbuf();
    return text.str();
  }
  return "";
}

}  // namespace

// The search moves the matching commands to the top. The others stay below.
TEST_F(GmTest, TheTesterCanSearchTheCommands) {
  EXPECT_THAT(FirstNames(2), ElementsAre(addNewHero, zoomCamera));
  hand.Type("搜索", "活");  // "search"
  EXPECT_THAT(FirstNames(2), ElementsAre(queryActivity, activateAchievement));
  hand.Type("活", "活成");  // adds a character, which only one of the two has
  EXPECT_THAT(FirstNames(2), ElementsAre(activateAchievement, queryActivity));
}

TEST_F(GmTest, TheFieldNamesTheArgumentsOfACommand) {
  hand.Press(sendToServer);
  EXPECT_EQ(ArgumentField().placeholder, "Code|Value");
}

TEST_F(GmTest, TheTesterCanScrollTheCommands) {
  const ScrollRect* list = nullptr;
  for (Node* node = &hand.Find(killWithEachHit); !list; node = node->Parent()) list = node->Get<ScrollRect>();
  EXPECT_EQ(list->Position().y, 1);
  hand.Drag(hand.Find(killWithEachHit), {0, 200});
  EXPECT_LT(list->Position().y, 1);  // 1 is the top
}

// In a team, the other devices would not know of the new gold.
TEST_F(GmTest, AddsGoldInABattleWithoutATeam) {
  EnterBattle();
  const FP gold = Hero().BattleData().GetGold();
  SendCommand(addGold, "70");
  EXPECT_EQ(Hero().BattleData().GetGold(), gold + 70);
  SendCommand(addGold, "many");  // no number: nothing happens
  EXPECT_EQ(Hero().BattleData().GetGold(), gold + 70);
}

TEST_F(GmTest, GivesTheHeroAWeaponASkillAndAnAttribute) {
  EnterBattle();
  SendCommand(pickWeapon, std::to_string(weapons::rifle));
  EXPECT_EQ(Hero().WeaponComp->MainWeapon()->ID, weapons::rifle);
  constexpr int skill = 2101;
  SendCommand(addSkill, std::to_string(skill));
  EXPECT_TRUE(Hero().SkillAgent->GetSkillByID(skill));
  Hero().SetHPValue(100);
  SendCommand(changeAttribute, "HPRecover + 20");  // heals at once
  EXPECT_EQ(Hero().HPValue(), 120);
}

TEST_F(GmTest, ProtectsTheHeroUntilTheCommandIsSentAgain) {
  EnterBattle();
  const auto isHurtByHit = [] {
    const int64_t healthBefore = Hero().HPValue();
    Hero().BeHit({.num = Hero().DataEntity->GetCurrentShield() + 1});  // his shield takes the rest
    return Hero().HPValue() < healthBefore;
  };
  EXPECT_TRUE(isHurtByHit());
  SendCommand(protectHeroes);
  EXPECT_FALSE(isHurtByHit());
  SendCommand(protectHeroes);
  EXPECT_TRUE(isHurtByHit());
}

TEST_F(GmTest, KillsTheHero) {
  EnterBattle();
  SendCommand(killSelf);
  RunSeconds(1);
  EXPECT_TRUE(Hero().IsDead());
}

TEST_F(GmTest, JumpsToAnotherMapInABattleWithoutATeam) {
  EnterBattle();
  EXPECT_EQ(CMapMgr::Get()->CurMapIndex, 1);
  SendCommand(goToLevel, "3");
  RunSeconds(3);
  EXPECT_EQ(CMapMgr::Get()->CurMapIndex, 3);
  ErrorLog errors;
  SendCommand(goToLevel, "16");
  EXPECT_THAT(errors.Take(), Contains("关卡所有错误"));  // "no such level": there are 15
  EXPECT_EQ(CMapMgr::Get()->CurMapIndex, 3);
}

TEST_F(GmTest, SendsCommandsToTheServer) {
  std::vector<std::string> receivedCommands;
  server.On(E_MSG_ID::E_MSG_ID_GM_STRING_COM,
            [&](LobbyClient&, const TMsgReqGMStringCom& request) { receivedCommands.push_back(request.sCom); });
  SendCommand(sendToServer, "gold|5");
  SendCommand(sendToServer, "gold");
  EXPECT_THAT(hand.ReadScreen(), Contains("指令不正确"));  // "wrong command": it needs two arguments
  SendCommand(changeServerTime);
  RunSeconds(1);
  EXPECT_THAT(receivedCommands, ElementsAre("gold 5", "time "));
  SendCommand(addItem, std::to_string(items::bread) + "|4");  // has a request of its own
  RunSeconds(1);
  EXPECT_EQ(server.Account(Login_Module::Uin).OwnedCount(items::bread, NotifyType_Store), 4);  // in the warehouse
}

TEST_F(GmTest, TellsHowLongAnActivityLasts) {
  constexpr int activity = 10001;
  const struct {
    const char* id;
    const char* tip;
  } cases[] = {{.id = "x", .tip = "查询条件不正确"},                // "wrong query"
               {.id = "7", .tip = "ID对应的活动不存在！请检查"},    // "there is no activity with this ID"
               {.id = "10001", .tip = "活动剩余时间：1时2分5秒"}};  // "1 hour, 2 minutes and 5 seconds are left"
  for (const auto& one : cases) {
    constexpr double secondsLeft = 3600 + 2 * 60 + 5.9;  // the command takes a few frames
    Active_Moudle::GetModule().GetModuleData().activityInfos = {{activity, Time::RealNow() + secondsLeft}};
    SendCommand(queryActivity, one.id);
    EXPECT_THAT(hand.ReadScreen(), Contains(one.tip));
    RunSeconds(5);  // until the tip has disappeared
  }
}

// The logic runs on a thread of its own here, as on a device. This test has no expectations: the thread sanitizer finds
// a command that changes the world from the wrong thread, and other builds find one that throws or never ends.
TEST(GmThreads, NoCommandChangesTheWorldWhileTheLogicUsesIt) {
  LobbyServer server;
  RegisterFeatures(server);
  LobbyPlayer player(
      server.port, 77, [&] { server.PollUntilIdle(); }, eDemoThreadMode::L_M_N);
  for (const bool isBattle : {false, true}) {
    if (isBattle)
      CGameBoot::Instance()->EnterToBattle();
    else
      CGameBoot::Instance()->EnterToLobby();
    while (CGameBoot::Instance()->IsSwitching()) player.RunFrame();
    player.RunSeconds(3);
    for (const GmCommand& command : GmCommands()) {
      const std::string_view key = command.key;
      // ZoomCamera2Player shows how the camera comes closer when a hero dies, so it kills him, too.
      if (key == "KillSelf" || key == "ZoomCamera2Player") continue;
      if (key == "GotoLveleX" || key == "CreateTeam") continue;  // they follow below, in the battle
      // Nothing typed, and more numbers than any command takes.
      for (const GmArguments& arguments : {GmArguments{""}, GmArguments{"1", "1", "1", "1"}}) command.run(arguments);
      player.RunFrame();
    }
    player.RunSeconds(1);
  }
  const auto run = [](std::string_view key, const char* argument) {
    std::ranges::find(GmCommands(), key, &GmCommand::key)->run({argument});
  };
  run("GotoLveleX", "3");
  player.RunSeconds(5);
  EXPECT_EQ(battleStatus.curMapIndex, 3);
  run("CreateTeam", "3");  // two more heroes, on this device only
  player.RunSeconds(5);
}

TEST(GmBuild, OnlyTestBuildsHaveTheDebugTool) {
  for (const bool isTestBuild : {false, true}) {
    const auto mode = isTestBuild ? std::make_unique<TestBuild>() : nullptr;
    LobbyServer server;
    RegisterFeatures(server);
    LobbyPlayer player(server.port, 77, [&] { server.PollUntilIdle(); });
    player.EnterTown();
    player.RunSeconds(3);
    const Hand hand([] {});
    EXPECT_EQ(std::ranges::count(hand.ReadScreen(), "GM"), isTestBuild ? 1 : 0);
  }
}

// All devices of a team have to compute the same battle, so it ignores the flags of one device.
TEST(GmTeam, FlagsHaveNoEffectInATeam) {
  for (const bool isTeam : {false, true}) {
    BattleContext::Publish([&](BattleContext& context) {
      context.isTeamBattle = isTeam;
      context.mHackAttack = context.mAtkNotNeedMP = true;
    });
    BattleContext::Begin();  // of the battle
    EXPECT_EQ(BattleContext::Get().mHackAttack, !isTeam);
    EXPECT_EQ(BattleContext::Get().mAtkNotNeedMP, !isTeam);
    BattleContext::End();
    EXPECT_TRUE(GMTool_Module::GetHackAttack());  // the tool still shows what the tester has chosen
  }
}

struct GmFrames : LobbyTest {};  // the files that a command of the tool writes

TEST_F(GmFrames, WritesTheFramesOfATeamBattleToAFile) {
  const std::string folder = FrameApplication::StoragePath() + "FrameData";
  std::filesystem::remove_all(folder);
  EXPECT_FALSE(GMTool_Module::SaveSyncDataToFile(GMTool_Module::SyncData::SentInputs));  // there are no frames yet
  EXPECT_FALSE(std::filesystem::exists(folder));
  const auto input = Make<TFrameOnePlayerInput>();
  input->FrameID = 7;
  input->IsMiss = false;
  input->PlayerId = 77;
  input->PlayerInput = Make<TPlayerInputData>();
  input->PlayerInput->playerInputAction = Make<TPlayerInputAction>();
  input->PlayerInput->playerInputAction->isInputFire = true;
  input->PlayerInput->oprateSkills = Make<TOprateSkill>();
  input->PlayerInput->oprateSkills->nSkillID = 1003;
  const auto frames = Make<TNotifySync>();
  for (const int id : {5, 6}) {
    const auto group = Make<TOneGroupFrameData>();
    group->FrameID = id;
    group->FrameData = {input};
    frames->OneGroupFrameData.push_back(group);
  }
  // Each record has its time, and the state of the battle's random source.
  Battle_Module& battle = Battle_Module::GetModule();
  battle.allClientSendInputDatas = {{input, "9:08:07:006", 3}};
  battle.allServerNotifySyncDatas = {{frames, "9:08:07:016", 4}};
  EXPECT_TRUE(GMTool_Module::SaveSyncDataToFile(GMTool_Module::SyncData::SentInputs));
  EXPECT_TRUE(GMTool_Module::SaveSyncDataToFile(GMTool_Module::SyncData::ReceivedFrames));
  const std::string line =
      "ClientFrameID:7, IsMiss :False, PlayerId:77,mPosX:0, mPosY :0, dirX:0, dirY: 0, fire : True, skill : 0, "
      "longPress : False,touch : 0";
  // Nothing separates two frames that came together.
  EXPECT_EQ(ReadFileWithPrefix(folder, "Client_"), "9:08:07:006," + line + ",SkillID :1003,#seed#:3\n");
  EXPECT_EQ(ReadFileWithPrefix(folder, "Server_"),
            "9:08:07:016,SvrFrame:5," + line + "\t,SkillID :1003SvrFrame:6," + line + "\t,SkillID :1003,#seed#:4\n");
}
