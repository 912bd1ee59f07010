// The debug tool, as testers use it: through its window, in a test build.
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "app/town_login.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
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
#include "ui/framework/app_panel.h"

using enum PanelType;
using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::IsEmpty;
using testing::Not;

namespace {

struct TestBuild {
  TestBuild() { Build::mode = Build::BuildMode::Test; }
  ~TestBuild() { Build::mode = Build::BuildMode::Release; }
};

struct GmTest : TestBuild, LobbyTest {
  GmTest() : LobbyTest(0) {
    BattleContext::Publish([](BattleContext& run) { run = {}; });
    TownLogin{}.Run(server, hand, [this] { RunFrame(); });
    RunSeconds(3);  // until the town is visible
    hand.Press("GM");
  }
  ~GmTest() override {
    BattleContext::Publish([](BattleContext& run) { run = {}; });
  }
  void EnterBattle() {
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching() || !WorldMgr::Get() || !WorldMgr::Get()->EntHost()) RunFrame();
    RunSeconds(2);
  }
  void SendCommand(const std::string& command, const std::string& arguments = "") {
    hand.Press(command);
    ArgumentField().Set(arguments);
    hand.Press("发送");
    RunFrame();
  }
  InputField& ArgumentField() {
    return hand.Find("发送").Parent()->Parent()->Child("input_Param").Require<InputField>();
  }
  std::vector<std::string> FirstNames(std::size_t count) {  // the first names in the list
    const Node* item = &hand.Find("一击必杀");
    while (item->name != "一击必杀") item = item->Parent();
    std::vector<std::string> names;
    for (const auto& sibling : item->Parent()->Children()) names.push_back(sibling->name);
    names.resize(count);
    return names;
  }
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

TEST_F(GmTest, MovesMatchingCommandsToTheTopWhileTheTesterTypes) {
  EXPECT_THAT(FirstNames(2), ElementsAre("客户端模拟新增角色", "相机拉近主角"));
  hand.Type("搜索", "活");
  EXPECT_THAT(FirstNames(2), ElementsAre("查询活动(输入活动ID)", "GM激活成就"));
  hand.Type("活", "活动");
  EXPECT_THAT(FirstNames(1), ElementsAre("查询活动(输入活动ID)"));
  hand.Press("发送服务器指令");
  EXPECT_EQ(ArgumentField().placeholder, "Code|Value");
  const ScrollRect* list = nullptr;
  for (Node* node = &hand.Find("一击必杀"); !list; node = node->Parent()) list = node->Get<ScrollRect>();
  EXPECT_EQ(list->Position().y, 1);
  hand.Drag(hand.Find("一击必杀"), {0, 200});
  EXPECT_LT(list->Position().y, 1);  // 1 is the top
}

TEST_F(GmTest, ChangesTheHeroAndTheMapInABattleWithoutATeam) {
  EnterBattle();
  const FP gold = Hero().BattleData().GetGold();
  SendCommand("战斗内增加金币", "70");
  EXPECT_EQ(Hero().BattleData().GetGold(), gold + 70);
  SendCommand("战斗内增加金币", "many");
  EXPECT_EQ(Hero().BattleData().GetGold(), gold + 70);
  SendCommand("英雄免伤");
  const int64_t life = Hero().HPValue();
  Hero().BeHit({.num = 1});
  EXPECT_EQ(Hero().HPValue(), life);
  SendCommand("英雄免伤");
  SendCommand("跳到x关，组队不可用", "2");
  RunSeconds(3);
  EXPECT_EQ(CMapMgr::Get()->CurMapIndex, 2);
  ErrorLog errors;
  SendCommand("跳到x关，组队不可用", "16");
  EXPECT_THAT(errors.Take(), Contains("关卡所有错误"));
  SendCommand("自杀");
  RunSeconds(1);
  EXPECT_TRUE(!WorldMgr::Get() || !WorldMgr::Get()->EntHost() || Hero().IsDead());
}

TEST_F(GmTest, SendsCommandsToTheServer) {
  std::vector<std::string> heard;
  server.On(E_MSG_ID::E_MSG_ID_GM_STRING_COM,
            [&](LobbyClient&, const TMsgReqGMStringCom& request) { heard.push_back(request.sCom); });
  SendCommand("发送服务器指令", "gold|5");
  SendCommand("发送服务器指令", "gold");
  EXPECT_THAT(hand.ReadScreen(), Contains("指令不正确"));
  SendCommand("修改服务器时间(秒)");
  RunSeconds(1);
  EXPECT_THAT(heard, ElementsAre("gold 5", "time "));
  SendCommand("增加物品", "30101|4");
  RunSeconds(1);
  EXPECT_EQ(server.Account(Login_Module::Uin).OwnedCount(30101, NotifyType_Store), 4);
}

TEST_F(GmTest, TellsHowLongAnActivityLasts) {
  for (const auto& [id, told] : std::initializer_list<std::pair<const char*, const char*>>{
           {"x", "查询条件不正确"}, {"7", "ID对应的活动不存在！请检查"}, {"10001", "活动剩余时间：1时2分5秒"}}) {
    Active_Moudle::GetModule().GetModuleData().activityInfos = {{10001, Time::RealNow() + 3725.9}};
    SendCommand("查询活动(输入活动ID)", id);
    EXPECT_THAT(hand.ReadScreen(), Contains(told));
    RunSeconds(5);
  }
}

// The logic runs on a thread of its own here, as on a device.
TEST(GmThreads, NoCommandChangesTheWorldWhileTheLogicUsesIt) {
  LobbyServer server;
  RegisterFeatures(server);
  LobbyPlayer player(
      server.port, 77, [&] { server.PollUntilIdle(); }, eDemoThreadMode::L_M_N);
  for (const bool battle : {false, true}) {
    if (battle)
      CGameBoot::Instance()->EnterToBattle();
    else
      CGameBoot::Instance()->EnterToLobby();
    while (CGameBoot::Instance()->IsSwitching()) player.RunFrame();
    player.RunSeconds(3);
    for (const GmCommand& command : GmCommands()) {
      const std::string_view key = command.key;
      if (key == "KillSelf" || key == "ZoomCamera2Player" || key == "GotoLveleX" || key == "CreateTeam") continue;
      for (const GmArguments& arguments : {GmArguments{""}, GmArguments{"1", "1", "1", "1"}}) command.run(arguments);
      player.RunFrame();
    }
    player.RunSeconds(1);
  }
  for (const GmCommand& command : GmCommands()) {
    if (command.key == std::string_view("CreateTeam")) command.run({"3"});
    if (command.key == std::string_view("GotoLveleX")) player.RunSeconds(1), command.run({"3"});
  }
  player.RunSeconds(5);
  BattleContext::Publish([](BattleContext& run) { run = {}; });
}

struct GmRelease : LobbyTest {};

TEST_F(GmRelease, HasNoDebugTool) {
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(WindowID_GM));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("GM")));
}

// All devices of a team have to compute the same battle, so it ignores the flags of one device.
TEST(GmTeam, FlagsHaveNoEffectInATeam) {
  BattleContext::Publish([](BattleContext& run) { run.isTeamBattle = run.mHackAttack = run.mAtkNotNeedMP = true; });
  BattleContext::Begin();
  EXPECT_FALSE(BattleContext::Get().mHackAttack || BattleContext::Get().mAtkNotNeedMP);
  BattleContext::End();
  EXPECT_TRUE(GMTool_Module::GetHackAttack());
  BattleContext::Publish([](BattleContext& run) { run = {}; });
}

TEST_F(GmRelease, WritesTheFramesOfATeamBattleToAFile) {
  const std::string folder = FrameApplication::StoragePath() + "FrameData";
  std::filesystem::remove_all(folder);
  EXPECT_FALSE(GMTool_Module::SaveSyncDataToFile(GMTool_Module::SyncData::SentInputs));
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
  Battle_Module& battle = Battle_Module::GetModule();
  battle.allClientSendInputDatas = {{input, "9:08:07:006", 3}};
  battle.allServerNotifySyncDatas = {{frames, "9:08:07:016", 4}};
  EXPECT_TRUE(GMTool_Module::SaveSyncDataToFile(GMTool_Module::SyncData::SentInputs));
  EXPECT_TRUE(GMTool_Module::SaveSyncDataToFile(GMTool_Module::SyncData::ReceivedFrames));
  const std::string line =
      "ClientFrameID:7, IsMiss :False, PlayerId:77,mPosX:0, mPosY :0, dirX:0, dirY: 0, fire : True, skill : 0, "
      "longPress : False,touch : 0";
  EXPECT_EQ(ReadFileWithPrefix(folder, "Client_"), "9:08:07:006," + line + ",SkillID :1003,#seed#:3\n");
  EXPECT_EQ(ReadFileWithPrefix(folder, "Server_"),
            "9:08:07:016,SvrFrame:5," + line + "\t,SkillID :1003SvrFrame:6," + line + "\t,SkillID :1003,#seed#:4\n");
}
