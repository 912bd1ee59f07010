#include "boot/client_boot.h"

#include <algorithm>
#include <exception>

#include "battle/world/config_mgr.h"
#include "battle/world/frame_time.h"
#include "boot/launchers.h"
#include "config/data_table_mgr.h"
#include "config/tables.h"
#include "core/config/build.h"
#include "core/config/frame_application.h"
#include "core/framework/game_updater.h"
#include "core/framework/module.h"
#include "core/framework/resource_mgr.h"
#include "core/log/diagnostic.h"
#include "lobby/activity/active_moudle.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bounty/npc_reward_task_module.h"
#include "lobby/farm/farm_module.h"
#include "lobby/features.h"
#include "lobby/first_steps/battle_guide_manager.h"
#include "lobby/first_steps/battle_guide_module.h"
#include "lobby/global_timer.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/services/analytics.h"
#include "lobby/services/voice.h"
#include "lobby/team/battle_module.h"
#include "lobby/team/team_up_module.h"
#include "lobby/weapon_rack/weapon_rack_module.h"
#include "net/game_udp_client.h"
#include "net/proto_controller.h"
#include "net/qv_network.h"
#include "platform/device.h"
#include "platform/engine/console.h"
#include "platform/engine/engine.h"
#include "platform/engine/settings.h"
#include "platform/extract_if.h"
#include "platform/failure.h"
#include "platform/thread.h"
#include "resources/service/asset_service.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/battle.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"
#include "ui/texts/float_tips.h"
#include "view/marl_game_view_mgr.h"

namespace {

std::terminate_handler formerHandler = nullptr;

// VUDEVIzorazo sends events to the analytics service.
void TrackCrash(const std::exception& failure) {
  const std::string fullName = ClassName(typeid(failure));
  const std::string name = fullName.substr(fullName.rfind(':') + 1);  // without the namespace
  VUDEVIzorazo::TrackError("app_crash", name + " : " + failure.what());
}

// Reports the exception that ends the process. Then the handler that was installed before goes on.
void OnTerminate() {
  if (const std::exception_ptr failure = std::current_exception()) {
    try {
      std::rethrow_exception(failure);
    } catch (const std::exception& exception) { TrackCrash(exception); } catch (...) {
    }
  }
  if (formerHandler) formerHandler();
  std::abort();
}

}  // namespace

// --- start and end

// Gives the lower layers functions that need windows or views: they include neither.
static void ConnectLowerLayers() {
  CGameMgr::onPause = FloatTipsManager::Destroy;
  App_Panel::onCloseLoading = [] { MarlGameViewMgr::Get().CamDirectFocusTarget(); };
  PlayerDialogs::ShowQuestion = [](std::string title, std::string content, std::function<void()> ok,
                                   std::function<void()> cancel) {
    return App_Panel::Instance().ShowCommonPopPanel(std::move(title), std::move(content), std::move(ok),
                                                    std::move(cancel));
  };
  PlayerDialogs::RemoveQuestion = [](int question) { App_Panel::Instance().RemoveQuestion(question); };
  PlayerDialogs::ShowTip = [](std::string text) { FloatTipsManager::Show(std::move(text)); };
}

// The log's errors also show on the engine's console.
static void InitDiagnostic() {
  Diagnostic::Init([](const std::string& text) { Console::Write(ConsoleLevel::Error, text); });
  Diagnostic::SetLogPath(FrameConfig::LogFilePath());
}

static void InitScreen() {
  CGameMgr::Instance().Init();
  Engine::targetFrameRate = TargetRenderFPS;
  Screen::sleepTimeout = Screen::neverSleeps;
}

// Reports exceptions that nothing in the game catches.
static void StartCrashReports() {
  Engine::onUncaught = TrackCrash;
  formerHandler = std::set_terminate(OnTerminate);
}

static void LoadGameData() {
  DataTableMgr::Instance();  // the first call loads the tables
  CDTMgr::Instance().Reset();
  ConfigMgr::Get().CallAwake();
}

void ClientBoot::Awake() {
  if (_Instance) return;  // a client runs already
  _Instance = this;
  ID_MainThread = ThreadId();
  SceneState = ESceneState::Lobby;
  ResourceMgr::root = this;  // assets load in this component's routines
  GetNode().KeepAcrossScenes();
  ConnectLowerLayers();
  InitDiagnostic();
  StoredSettings::Open(FrameApplication::DataPath() + "/settings");
  InitScreen();
  StartCrashReports();
  Run(InitFrame());
  LoadGameData();
  if (Build::IsRelease()) PrintDeviceInfo();
}

// Writes facts about the device into the log.
void ClientBoot::PrintDeviceInfo() {
  const DeviceInfo device = DeviceInfo::Read();
  Diagnostic::Trace("设备名: {0}", device.name);
  Diagnostic::Trace("设备类型: {0}", device.model);
  Diagnostic::Trace("CPU核数: {0}", device.coreCount);
  Diagnostic::Trace("CPU名称: {0}", device.processor);
  Diagnostic::Trace("CPU频率: {0}", device.processorMHz);
  Diagnostic::Trace("内存容量: {0}", device.memoryMB);
  Diagnostic::Trace("显存容量: {0}", device.graphicsMemoryMB);
  Diagnostic::Trace("显卡名称: {0}", device.graphics);
  Diagnostic::Trace("操作系统: {0}", device.system);
  Diagnostic::Trace("是否支持后期处理效果: {0}", device.imageEffects ? "true" : "false");
  Diagnostic::Trace("支持最大贴图尺寸: {0}", device.maxTextureSize);
}

// Starts the service that loads bundles of pictures, and reports that the client has started.
Routine ClientBoot::InitFrame() {
  auto& assets = GetNode().Add<AssetService>();
  co_await Ended(assets.Run(assets.Initialize()));
  VUDEVIzorazo::TrackLoadOver();
}

void ClientBoot::Start() {
  CreateFirstModules();
  App_Panel::Instance().Init();
  App_Panel::Instance().ShowWindow(PanelType::WindowID_DataTableUpdate);
  SelkoVoiceSdk::SetCallBack();
  SelkoVoiceSdk::InitVoiceSdk();
}

void ClientBoot::OnApplicationQuit() {
  GameUdpClient::RudpDestroy();
  VUDEVIzorazo::OnQuitApp();
  Diagnostic::Trace("CGameBoot OnApplicationQuit");
}

void ClientBoot::OnDestroy() {
  if (_Instance.Get() != this) return;
  DestroyLauncher();
  Engine::onUncaught = nullptr;
  std::set_terminate(formerHandler);
  DropTasks();  // no frame will run them any more
  App_Panel::DestroyUI();
  ModuleBase::ClearAllData();
  GlobalTimerSystem::DestroyInstance();
  CGameMgr::Instance().EndAllPauses();
  _Instance = {};
  SceneState = ESceneState::None;
}

// --- scenes

void ClientBoot::SetSceneState(ESceneState state) {
  SceneState = state;
  if (state == ESceneState::Battle) {
    Active_Moudle::GetModule().RequestForRun();
    X2LBridge::Post(MLEvent_ExitLobby{});                        // ends the town's world
    return Battle_Module::GetModule().SendSingleGameStartReq();  // sends nothing for a team's battle
  }
  if (Battle_Module::IsTeamMode()) SelkoVoiceSdk::LeaveChannelAll();
  Battle_Module::GetModule().Reset();
}

// Adds a scene to the queue, and drops an earlier request for the same scene. If that one is loading already, the scene
// loads twice, but only the last callback is called.
void ClientBoot::QueueSwitch(SceneSwitch next) {
  if (!switches.empty()) {
    if (switches.front().scene == next.scene) switches.front().callback = nullptr;
    const auto isReplaced = [&](const SceneSwitch& queued) { return queued.scene == next.scene; };
    const auto firstQueued = switches.begin() + 1;  // behind the one that is loading
    switches.erase(std::remove_if(firstQueued, switches.end(), isReplaced), switches.end());
  }
  switches.push_back(std::move(next));
  if (switches.size() == 1) Run(RunSwitches());
}

Routine ClientBoot::RunSwitches() {
  while (!switches.empty()) {
    const bool isBattle = switches.front().scene->IsBattle();
    co_await Ended(Run(LoadScene()));
    switches.pop_front();
    // A battle closes the loading window itself when its world is ready. It has no launcher if it failed to start.
    // After other scenes, the window stays if the player's team has been called to a battle: that comes next.
    const bool keepsLoadingWindow = isBattle ? bool(launcher) : Battle_Module::GetModule().IsMatchStarting();
    if (!keepsLoadingWindow) App_Panel::Instance().CloseLoading();
  }
}

void ClientBoot::CancelQueuedScenes() {
  if (switches.empty()) return;
  switches.front().callback = nullptr;
  switches.erase(switches.begin() + 1, switches.end());
}

void ClientBoot::EnterToBattle(Action callback) { QueueSwitch({&battleScene, std::move(callback)}); }
void ClientBoot::EnterToLobby(Action callback) { QueueSwitch({&lobbyScene, std::move(callback)}); }
void ClientBoot::EnterToInitRole(Action callback) { QueueSwitch({&selectRoleScene, std::move(callback)}); }
void ClientBoot::EnterMainStartScene() { QueueSwitch({&mainStartScene, {}}); }

// Tells the caller who requested the scene that it has loaded. If his callback fails, the scene starts all the same.
void ClientBoot::RunSceneCallback() {
  try {
    const Action onEntered = std::exchange(switches.front().callback, {});
    if (onEntered) onEntered();
  } catch (...) { ReportFailure("scene callback"); }
}

// Ends the scene's world. Destroy() returns when the cores have stopped, so the next scene never meets the old world.
void ClientBoot::DestroyLauncher() {
  if (launcher) launcher->Destroy();
  BackPack_Module::GetModule().OnWorldDestroyed();
  WeaponPlatform_Module::GetModule().OnWorldDestroyed();
}

// Ends everything that belongs to the current scene: its windows, pauses, slow motion, music and world.
void ClientBoot::LeaveScene(const SceneRow& next) {
  constexpr float normalSpeed = 1;
  App_Panel& windows = App_Panel::Instance();
  windows.ShowWindow(PanelType::WindowID_Loading);
  windows.CloseSceneWindows();
  MarlGameViewMgr::Get().FinishZoom(normalSpeed);
  CGameMgr::Instance().EndAllPauses();
  CGameMgr::Instance().SetTimeScale(normalSpeed);
  // After a battle, a scene without its own music gets the town's. Otherwise the battle's music would go on.
  if (IsBattleState() && next.music == 0) CSoundMgr::Instance().MPlaySound(lobbyScene.music);
  if (next.state) SetSceneState(*next.state);
  DestroyLauncher();
  StoredSettings::Save();  // again: the disk may have been full, and a guest's name is stored nowhere else
}

// A player who has left the tutorial plays it again right after his next login. True while the list that tells which
// hero he has chosen is still to come.
static bool AwaitsHeroOfTutorial() {
  const bool isHeroKnown = bool(RoleEditing_Module::GetModule().GetModuleData().currSelectRole);
  const auto isListOfHeroes = [](E_MSG_ID id, const TarsStruct&) { return id == E_MSG_ID::E_MSG_ID_GET_ALL_ROLE; };
  return BattleGuideManager::Instance().isStart && !isHeroKnown && ProtoController::IsReplyExpected(isListOfHeroes);
}

Routine ClientBoot::LoadScene() {
  const SceneRow& scene = *switches.front().scene;
  LeaveScene(scene);
  co_await Until(Scenes::Load(scene.name));
  while (AwaitsHeroOfTutorial() && !HasQueuedScene()) co_await NextFrame();
  RunSceneCallback();
  if (HasQueuedScene()) co_return;  // the next scene follows at once, so nothing is started in this one
  if (scene.begin) scene.begin();
  if (!scene.launch) co_return;  // a scene without a hero
  launcher = &scene.launch(GetNode());
  if (scene.music != 0) CSoundMgr::Instance().MPlaySound(scene.music);
}

void ClientBoot::OnBattleInited() {
  NPCTask_Module::SendReqQueryTaskInfo();
  MarlGameViewMgr::Get().CamDirectFocusTarget();
  BackPack_Module::GetModule().OnWorldReady();
  BattleGuide_Module::GetModule().ReportMissingSteps();
  // A login leaves the bounties to the scene that follows it, and the server may have refused them later. Without their
  // list, no kill counts for them.
  NpcRewardTask_Module& bounties = NpcRewardTask_Module::GetModule();
  if (bounties.GetModuleData().TaskInfos.empty()) bounties.Refresh();
  if (IsBattleState()) return;
  // The rest is for the town.
  TeamUp_Module::GetModule().OnTownLoaded();
  Farm_Module::SendReqQueryFarmInfo();
  WeaponPlatform_Module::GetModule().SendQueryWeaponInfoReq();
}
