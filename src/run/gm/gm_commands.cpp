/*
 * Holds the table of debug commands and turns the texts a tester types into calls on the battle,
 * the lobby's modules or the server. Each row's function gets all arguments as text, and small
 * wrappers check or convert them before the real action runs. Actions on the hero or his world go
 * through WithHero, while shared battle flags and values change through BattleContext::Publish.
 * Commands return nothing, so one that stops early is silent unless it shows a tip or logs an
 * error itself.
 */
#include "run/gm/gm_commands.h"

#include <array>
#include <optional>

#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/skill/skill_comp.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
#include "battle/world/solo_world.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/activity/active_moudle.h"
#include "lobby/ad_offers/ad_pop_moudle.h"
#include "lobby/bounty/npc_reward_task_module.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/reward/common_reward_module.h"
#include "lobby/services/ads.h"
#include "lobby/services/analytics.h"
#include "lobby/sign_in/sign_in_seven_day_module.h"
#include "lobby/team/battle_module.h"
#include "net/proto_controller.h"
#include "platform/text.h"
#include "proto/enums.h"
#include "proto/museum.h"
#include "proto/npc.h"
#include "proto/task.h"
#include "proto/zone.h"
#include "run/gm/gm_tool_module.h"
#include "shell/app/game_boot.h"
#include "shell/events/battle.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"
#include "ui/texts/float_tips.h"
#include "ui/widgets/ui_helpers.h"

namespace {

using enum E_MSG_ID;
using enum PanelType;
using Run = std::function<void(const GmArguments&)>;

// --- the arguments

// Turns a function of whole numbers into a command. It does nothing if an argument is missing or isn't a whole number.
template <class... Number>
Run WithNumberArguments(std::function<void(Number...)> command) {
  // The returned command outlives this call, so it keeps its own copy of the function. The array
  // has one slot for each parameter: with two parameters, "5|7" arrives as two texts and gives {5,
  // 7}. Surplus arguments are ignored, so "5|7|9" gives the same.
  return [=](const GmArguments& arguments) {
    std::array<int, sizeof...(Number)> numbers{};
    for (std::size_t i = 0; i < numbers.size(); ++i) {
      // The index is tested before the text is read, so a missing argument and an unreadable one
      // end in the same empty result. The command then stops before the function is called, and
      // never runs with only some of its numbers.
      const auto number = i < arguments.size() ? ParseInt(arguments[i]) : std::nullopt;
      if (!number) return;
      numbers[i] = *number;
    }
    // Spreads the array into separate parameters, in the order in which they were typed.
    std::apply(command, numbers);
  };
}
// The same for a lambda or a plain function: std::function finds out how many numbers it takes.
template <class Command>
Run WithNumbers(Command command) {
  // The conversion to std::function is needed: the compiler can't deduce Number... from a bare
  // lambda. For the same reason a lambda with auto parameters or an overloaded function doesn't
  // compile here.
  return WithNumberArguments(std::function(command));
}

// A command that does nothing if the tester types more than one argument.
Run WithOneArgument(Run command) {
  return [=](const GmArguments& arguments) {
    // WithNumbers alone would take the first number of "5|6" and ignore the second. Wrapped in
    // this check, the same input does nothing.
    if (arguments.size() == 1) command(arguments);
  };
}

// The pointer to a member lets one function serve all the flags of the context that commands
// switch.
Run Toggle(bool BattleContext::*flag) {
  return [=](const GmArguments&) {
    // The old value is read inside the published function, not when the command is sent. So each
    // toggle flips what the context holds at that moment, and two toggles cancel each other.
    BattleContext::Publish([=](BattleContext& context) { context.*flag = !(context.*flag); });
  };
}

// --- in the hero's world

void WithHero(std::function<void(WorldMgr& world, Player& hero)> action) {
  // The world and the hero are looked up when the function runs, and the action is skipped if
  // either is missing. Actions can therefore use both references without a check, but a caller
  // can't tell whether its action ran. Callers capture their numbers by value, so an action
  // doesn't depend on the command's local variables.
  DoInSoloWorld([action = std::move(action)] {
    WorldMgr* const world = WorldMgr::Get();
    Player* const hero = world ? world->EntHost() : nullptr;
    if (hero) action(*world, *hero);
  });
}

bool IsInBattle() {
  // The error is logged here, so callers just return when the result is false.
  if (!CGameBoot::IsBattleState()) Diagnostic::Error("战斗中使用");  // "use it in a battle"
  return CGameBoot::IsBattleState();
}

// Kills the hero, and moves the camera closer to him, as when he dies in a battle. The arguments are decimals.
void ZoomCamera2Player(const GmArguments& arguments) {
  // All four numbers are read before anything else happens. A missing or unreadable one leaves the
  // window open and the hero alive.
  std::array<FP, 4> numbers;
  for (std::size_t i = 0; i < numbers.size(); ++i) {
    const auto number = i < arguments.size() ? ParseFloat(arguments[i]) : std::nullopt;
    if (!number) return;
    numbers[i] = FP::FromFloat(*number);
  }
  App_Panel::Instance().CloseWindow(WindowID_GM);
  WithHero([numbers](WorldMgr& world, Player& hero) {
    // The names follow the order of the hints in the command's row. For example, "2|0.5|0.3|4"
    // means zoom 2, duration 0.5, time scale 0.3, and a camera reset with a delay of 4.
    const auto [zoom, duration, timeScale, resetSeconds] = numbers;
    // The callback runs after this function has ended. It keeps a reference to the world, not to a
    // local variable, and the timer belongs to that same world.
    world.Timers()->AddDelayToTrrgger([&world](FP) { world.ResetZoomCamera(); }, resetSeconds);
    hero.OnKillSelf();
    world.ZoomCamera(&hero, zoom, duration, timeScale);
  });
}

void GotoLveleX(int level) {
  constexpr int levelCount = 15;
  // The state is tested first, so outside a battle the tester gets that error whatever number he
  // typed.
  if (!IsInBattle()) return;
  if (Battle_Module::IsTeamMode()) return Diagnostic::Error("组队不可使用");      // "not in a team"
  if (level < 1 || level > levelCount) return Diagnostic::Error("关卡所有错误");  // "no such level"
  WithHero([level](WorldMgr&, Player&) {
    CMapMgr& map = *CMapMgr::Get();
    // Levels count from 1 for the tester. Typing 3 stores 2, and the step to the next map makes it
    // 3; typing 1 stores 0.
    map.CurMapIndex = level - 1;  // GotoNextMap() adds 1
    constexpr bool isRunStart = false;
    map.GotoNextMap(isRunStart);
  });
}

void CreateTeam(int heroes) {
  // Outside a battle this logs an error through IsInBattle(), but a number below 1 is dropped
  // without a message.
  if (!IsInBattle() || heroes < 1) return;
  WithHero([heroes](WorldMgr& world, Player&) { world.TestCreateTeam(heroes); });
}

void KillSelf(const GmArguments&) {
  // Asks for the state directly instead of through IsInBattle(), so outside a battle this command
  // does nothing and logs nothing.
  if (!CGameBoot::IsBattleState()) return;
  constexpr int damage = 999;
  // Takes the path of an ordinary hit, unlike ZoomCamera2Player, which calls OnKillSelf(). The
  // lambda needs no capture for the damage because it is a compile-time constant.
  WithHero([](WorldMgr&, Player& hero) { hero.BeHit({.num = damage}); });
}

void DebugPlayerAttr(const GmArguments&) {
  WithHero([](WorldMgr&, Player& hero) {
    const CAttributeBase& attributes = *hero.DataEntity->attribute;
    Diagnostic::Log("{0} {1} {2} {3}", attributes.MoveSpeed.Value(), attributes.MoveSpeedPercent.ValuePercent(),
                    attributes.AttackValue.Value(), attributes.AttackValue.ValueCount());
  });
}

// --- the lobby server

// The town's board with the daily bounties. Its module also sends gifts to the town's people.
NpcRewardTask_Module& Board() { return NpcRewardTask_Module::GetModule(); }

// The request is sent without a handler for a reply, so nothing here tells the tester whether the
// server carried out the command.
void SendCommand(std::string text) {
  const auto request = Make<TMsgReqGMStringCom>();
  request->sCom = std::move(text);
  ProtoController::sendMsg(E_MSG_ID_GM_STRING_COM, request);
}

void OnSendServerCodeOne(const GmArguments& arguments) {
  // Only the number of arguments is checked: an empty second text passes. The first two are joined
  // by a space, so "abc|5" is sent as "abc 5", and further arguments are dropped.
  if (arguments.size() < 2) return FloatTipsManager::Show("指令不正确");  // "wrong command"
  SendCommand(arguments[0] + " " + arguments[1]);
}

// --- the client alone

// Shows the window for rewards. Each argument is an item, such as "30101,2,1": its id, count and type.
void SimulateOpenCommonReward(const GmArguments& arguments) {
  // The list is completed before the window is shown. One malformed item therefore stops the whole
  // command, and no window appears even if the other items were fine.
  std::vector<CommonRewardItemInfo> items;
  for (const std::string& argument : arguments) {
    std::vector<int> numbers;
    for (const std::string_view piece : Split(argument, ',')) {
      // Pieces that aren't whole numbers are left out, and the count below decides. So "30101,x,1"
      // has two numbers and is refused, while "30101,x,2,1" is read as 30101, 2, 1.
      if (const auto number = ParseInt(piece)) numbers.push_back(*number);
    }
    if (numbers.size() != 3) return;
    const int id = numbers[0], count = numbers[1], type = numbers[2];
    // The typed order is id, count, type, but the struct starts with the type. The field names
    // keep the three from being mixed up.
    items.push_back({.ItemType = type, .ItemId = id, .ItemCount = count});
  }
  CommonReward_Module::ShowWindow(std::move(items));
}

// Has nothing to do with teams: tells how long an activity still lasts.
void QueryTeam(const GmArguments& arguments) {
  // Reading the first element needs no size check, because GmArguments has at least one text.
  const auto activity = ParseInt(arguments[0]);
  if (!activity) return FloatTipsManager::Show("查询条件不正确");  // "wrong query"
  // Only this one activity can be queried; any other number gets the tip below.
  if (*activity != int(ActiveType::BattleMultiReward))
    return FloatTipsManager::Show("ID对应的活动不存在！请检查");  // "there is no activity with this ID"
  const double secondsLeft = Active_Moudle::GetActiveResidueTime(*activity);
  // Only a negative time counts as not running, so exactly 0 still shows a remaining time.
  if (secondsLeft < 0) return FloatTipsManager::Show("当前活动尚未开启或已经结束");  // "not begun, or over"
  const int seconds = int(secondsLeft);
  // For example, 3725.8 is cut to 3725 and shows 1 hour, 2 minutes, 5 seconds. A rest of 0.4 is
  // cut to 0 and shows 1 second. The test uses the whole time, not the remainder, so 60 correctly
  // shows 1 minute and 0 seconds.
  const int shownSeconds = seconds == 0 ? 1 : seconds % 60;  // during the last second, it isn't over yet
  // "Time left: 1 hour, 2 minutes, 5 seconds"
  FloatTipsManager::Show(Format("活动剩余时间：{0}时{1}分{2}秒", seconds / 3600, seconds / 60 % 60, shownSeconds));
}

void TestAd(int step) {
  constexpr auto reward = QVAdTypeEnum::Reward;
  // Each number runs one step, so a tester can go through them one at a time. Nothing here checks
  // that the earlier steps were done, and a number outside 1 to 4 does nothing.
  if (step == 1) RIZeRezeded::ObtainAd(reward, VUDEVIzorazo::ADID_VIDEO);
  if (step == 2) RIZeRezeded::LoadAd(reward);
  if (step == 3) RIZeRezeded::ShowAd([](AdPlayState) {}, reward, AdSituationEnum::Default);
  if (step == 4) RIZeRezeded::ReleaseAd(reward);
}

void ToggleFPS(const GmArguments&) {
  // The counter is looked up on the node of CGameBoot at each use; if it isn't there, the command
  // does nothing.
  if (ShowFPS* const fps = CGameBoot::Instance()->GetNode().Get<ShowFPS>()) fps->b_showIt = !fps->b_showIt;
}

// --- the list

GMTool_Module::ModuleData& Tool() { return GMTool_Module::GetModule().GetModuleData(); }

// Each command has its name for testers, its name for code, the names of its arguments, and what it does.
const std::vector<GmCommand>& AllCommands() {
  // Built once, at the first call, and constant afterwards. The tool's window keeps pointers to
  // these rows, so they must not move or be rebuilt. The argument names are only shown as a hint
  // and check nothing: AddBuff lists none, yet needs a number.
  static const std::vector<GmCommand> all{
      {"客户端模拟新增角色", "AddNewRole", {"Id"}, WithNumbers([](int role) {
         RoleEditing_Module::GetModule().AddRoleInfo(role);
       })},
      {"相机拉近主角",
       "ZoomCamera2Player",
       {"ZoomVal", "ZoomDuration", "TimeScale", "ResetZoomCameraTime"},
       ZoomCamera2Player},
      {"修改服务器时间",
       "ChangeServTime",
       {"2019-09-01 05:00:00"},
       [](const GmArguments& arguments) {
         // The date contains no '|', so it arrives as one text, including its space. An empty
         // input is ignored.
         if (!arguments[0].empty()) SignIn_SevenDayModule::GetModule().ChangeServTime(arguments[0]);
       }},
      {"修改服务器时间(秒)",
       "OnChangeTime",
       {"时间"},
       [](const GmArguments& arguments) { SendCommand("time " + arguments[0]); }},
      {"发送服务器指令", "OnSendServerCodeOne", {"Code", "Value"}, OnSendServerCodeOne},
      {"发送服务器指令（服务器自测专用）",
       "OnSendServerCodeTwo",
       {"Code"},
       [](const GmArguments& arguments) { SendCommand(arguments[0]); }},
      {"相机回滚主角",
       "ZoomCameraResetZoomCamera",
       {},
       [](const GmArguments&) { WithHero([](WorldMgr& world, Player&) { world.ResetZoomCamera(); }); }},
      {"GM激活成就", "OnActiveAchievement", {}, WithNumbers(Achievement_Module::GMSendActivateAchiReq)},
      {"上报成就进度", "OnAchievementUpdate", {"ID", "Value"}, WithNumbers([](int type, int value) {
         Achievement_Module::SendAchiValuereq(type, value);
       })},
      {"拾取武器配件(70001)", "OnPickWeaponPart", {}, WithNumbers([](int part) {
         WithHero([part](WorldMgr&, Player& hero) {
           hero.WeaponComp->OnPickWeaponPart(part);  // on the main weapon
         });
       })},
      {"一击必杀", "HackAttack", {}, Toggle(&BattleContext::mHackAttack)},
      {"攻击不耗蓝", "AtkNotNeedMP", {}, Toggle(&BattleContext::mAtkNotNeedMP)},
      {"英雄免伤", "HeroDamageReduct", {}, Toggle(&BattleContext::mHeroDamageReduct)},
      {"怪物免伤", "MonsterDamageReduct", {}, Toggle(&BattleContext::mMonsterDamageReduct)},
      {"新增buff", "AddBuff", {}, WithNumbers([](int buff) { X2LBridge::Post(MLEvent_AddBuff{.buffID = buff}); })},
      {"增加物品", "AddItemToWarehouse", {"ItemID", "ItemNum"}, WithNumbers([](int item, int count) {
         GMTool_Module::SendAddItemToWarehouse(item, count);
       })},
      {"增加广告次数", "OnAddAdCount", {}, [](const GmArguments&) { AdPopMoudle::GetModule().AddAdCount(); }},
      {"隐藏/显示FPS", "ShowFPS", {}, ToggleFPS},
      {"打印玩家属性", "DebugPlayerAttr", {}, DebugPlayerAttr},
      {"玩家不攻击", "HeroNoAttack", {}, [](const GmArguments&) { Tool().mHeroNoAttack = !Tool().mHeroNoAttack; }},
      {"屏蔽对话", "NoDialog", {}, [](const GmArguments&) { Tool().mDiasbleDialog = !Tool().mDiasbleDialog; }},
      {"增加技能", "OnAddSkill", {}, WithOneArgument(WithNumbers([](int skill) {
         // The tip is shown right after the event is posted, without looking at a result. It
         // doesn't prove that the hero got the skill.
         X2LBridge::Post(MLEvent_AddSkill{.skillID = skill});
         FloatTipsManager::ShowSkill(skill);
         App_Panel::Instance().CloseWindow(WindowID_ChooseSkill);
       }))},
      {"删除技能", "OnRemoveSkill", {}, WithOneArgument(WithNumbers([](int) {}))},  // does nothing
      {"游戏加速(倍数：5)", "OnSpeedUp", {}, WithOneArgument([](const GmArguments& arguments) {
         Tool().mSpeedUp = ParseFloat(arguments[0]).value_or(0);
       })},
      {"增加属性", "OnAddAttr", {}, WithOneArgument([](const GmArguments& arguments) {
         // The text is passed on as typed; nothing here checks its form.
         X2LBridge::Post(MLEvent_ChangeAttribute{.strAttr = arguments[0]});
       })},
      {"拾取武器", "OnPickWeapon", {}, WithNumbers([](int weapon) {
         WithHero([weapon](WorldMgr&, Player& hero) {
           hero.WeaponComp->OnPickWeapon(weapon, {.createPos = hero.Position(), .playSound = true});
         });
       })},
      {"修改主动技能", "OnChangeActiveSkill", {}, WithNumbers([](int skill) {
         WithHero([skill](WorldMgr&, Player& hero) { hero.SkillComp->ChangeActiveSkill(skill); });
       })},
      {"战斗内增加金币", "OnBattleAddGold", {}, WithNumbers([](int gold) {
         WithHero([gold](WorldMgr&, Player& hero) { hero.BattleData().AddGold(gold); });
       })},
      {"保存帧同步数据", "OnSaveSyncData", {"1 客户端，2 接收服务器数据"}, WithNumbers([](int which) {
         using enum GMTool_Module::SyncData;
         // Any number other than 1, not just 2, saves the received frames.
         GMTool_Module::SaveSyncDataToFile(which == 1 ? SentInputs : ReceivedFrames);
       })},
      {"增加主角经验", "OnAddExp", {}, WithNumbers([](int experience) {
         WithHero([experience](WorldMgr&, Player& hero) { hero.DataEntity->AddExp(experience); });
       })},
      {"修改队伍人数", "ChangeTeamCount", {}, WithNumbers([](int count) {
         BattleContext::Publish([count](BattleContext& context) { context.debugTeamCount = count; });
       })},
      {"修改主动技能cd", "ChangeSkillCD", {}, WithNumbers([](int seconds) {
         WithHero([seconds](WorldMgr&, Player& hero) {
           // Outside a cooldown the command does nothing.
           if (hero.SkillComp->IsSkillInCD()) hero.SkillComp->AddSkillCD(seconds);
         });
       })},
      {"自杀", "KillSelf", {}, KillSelf},
      {"加npc", "AddNPC", {}, WithNumbers([](int npc) { NPCTask_Module::GetModule().SendReqAddNpc(npc); })},
      {"打开NPC悬赏任务",
       "OpenRewardTaskPanel",
       {},
       [](const GmArguments&) { App_Panel::Instance().ShowWindow(WindowID_NpcRewardTaskPanel); }},
      {"给指定的NPC添加道具(好感度糖果ID 302)",
       "AddUseItemToNPC",
       {"ItemID", "ItemNum", "NPC"},
       WithNumbers([](int item, int count, int npc) {
         constexpr int anySlot = -1;
         Board().SendReqAddUseItemToNPC(item, count, npc, anySlot);
       })},
      {"上报任务进度",
       "SendNpcTaskProg",
       {"commonId", "desireId", "desireNum"},
       WithNumbers(
           [](int kind, int desire, int count) { NPCTask_Module::SendReqReportTaskProgress(kind, desire, count); })},
      {"修改每日任务刷新时间", "SendModifyTaskTime", {"lastRefreshTM"}, WithNumbers([](int time) {
         Board().SendReqModifyTaskTime(time);
       })},
      {"指定每日任务ID", "SendSetDayTask", {"任务id"}, WithNumbers([](int task) {
         Board().SendReqSetDayTaskGM(task);
       })},
      {"模拟测试显示奖励弹窗", "SimulateOpenCommonReward", {}, SimulateOpenCommonReward},
      {"跳到x关，组队不可用", "GotoLveleX", {}, WithNumbers(GotoLveleX)},
      {"创建队伍阵型", "CreateTeam", {"人数"}, WithNumbers(CreateTeam)},
      {"查询活动(输入活动ID)", "QueryTeam", {}, QueryTeam},
      {"测试广告(1.获取 2.加载 3.显示 4.释放)", "TestAd", {}, WithNumbers(TestAd)},
      {"调整开火偏移(x|y|z)", "AdjustFireOffset", {}, WithNumbers([](int x, int y, int z) {
         // Each number becomes an FP before the division, so 250 gives 0.25; dividing the whole
         // numbers would give 0. All three are needed: "100|0|-50" gives 0.1, 0 and -0.05.
         const TSVector offset{FP(x) / 1000, FP(y) / 1000, FP(z) / 1000};  // the tester types thousandths
         BattleContext::Publish([offset](BattleContext& context) { context.testFireOffset = offset; });
       })}};
  return all;
}

}  // namespace

// The span refers to the static list and stays valid until the program ends, so callers may keep
// pointers to its rows.
std::span<const GmCommand> GmCommands() { return AllCommands(); }
