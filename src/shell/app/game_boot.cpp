#include "shell/app/game_boot.h"

#include <algorithm>
#include <exception>

#include "battle/sync/frame_time.h"
#include "battle/world/config_mgr.h"
#include "config/data_table_mgr.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "core/config/build.h"
#include "core/config/frame_application.h"
#include "core/framework/game_updater.h"
#include "core/framework/resource_mgr.h"
#include "core/log/diagnostic.h"
#include "lobby/activity/active_moudle.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/farm/farm_module.h"
#include "lobby/features.h"
#include "lobby/first_steps/select_role_scene.h"
#include "lobby/module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/services/analytics.h"
#include "lobby/services/voice.h"
#include "lobby/team/battle_module.h"
#include "lobby/weapon_platform/weapon_platform_module.h"
#include "net/game_udp_client.h"
#include "net/qv_network.h"
#include "platform/device.h"
#include "platform/engine/animator.h"
#include "platform/engine/camera.h"
#include "platform/engine/console.h"
#include "platform/engine/engine.h"
#include "platform/engine/settings.h"
#include "platform/engine/widgets.h"
#include "platform/failure.h"
#include "platform/take_out.h"
#include "platform/text.h"
#include "platform/thread.h"
#include "resources/asset_service.h"
#include "shell/app/launchers.h"
#include "shell/app/sound_mgr.h"
#include "shell/battle/l_battle_logic.h"
#include "shell/battle/m_battle_logic.h"
#include "shell/battle/n_battle_logic.h"
#include "shell/events/battle.h"
#include "shell/nodes/m_logic_core.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"
#include "ui/game_over_module.h"
#include "ui/texts/float_tips.h"
#include "ui/widgets/screen_adapter.h"
#include "ui/widgets/ui_helpers.h"
#include "view/camera/camera_targets.h"
#include "view/marl_game_view_mgr.h"
#include "view/town/town_scene.h"

// --- random numbers

SharedRandom& CGameBoot::Randoms() {
  static SharedRandom randoms;
  return randoms;
}

// --- tasks from other threads

namespace {

struct Task {
  uint64_t id;
  CGameBoot::Action action;
};
std::mutex taskLock;
std::vector<Task> tasks;
uint64_t lastTask = 0;

std::terminate_handler former = nullptr;

void TrackCrash(const std::exception& failure) {
  const std::string name = ClassName(typeid(failure));
  VUDEVIzorazo::TrackError("app_crash", name.substr(name.rfind(':') + 1) + " : " + failure.what());
}

// What ends the process. The rest is left to whoever was there before.
void OnTerminate() {
  if (const std::exception_ptr failure = std::current_exception()) {
    try {
      std::rethrow_exception(failure);
    } catch (const std::exception& exception) { TrackCrash(exception); } catch (...) {
    }
  }
  if (former) former();
  std::abort();
}

}  // namespace

uint64_t CGameBoot::AddTaskInMainThread(Action task) {
  const std::lock_guard hold(taskLock);
  tasks.push_back({++lastTask, std::move(task)});
  return lastTask;
}

void CGameBoot::RemoveTaskInMainThread(uint64_t task) {
  std::vector<Task> removed;  // which may ask for another one in its end
  const std::lock_guard hold(taskLock);
  removed = TakeOut(tasks, [&](const Task& waiting) { return waiting.id == task; });
}

bool CGameBoot::IsInMainThead() { return ThreadId() == ID_MainThread; }

static std::vector<Task> TakeTasks() {
  const std::lock_guard hold(taskLock);
  return std::exchange(tasks, {});
}

void CGameBoot::Update() {
  for (const Task& task : TakeTasks()) {
    try {
      task.action();
    } catch (...) { ReportFailure("TaskInMainThread ERROR"); }
  }
}

// --- start and end

// The log's records also show on the engine's console.
static void InitDiagnostic() {
  Diagnostic::Init([](const std::string& text) { Console::Write(ConsoleLevel::Log, text); },
                   [](const std::string& text) { Console::Write(ConsoleLevel::Warning, text); },
                   [](const std::string& text) { Console::Write(ConsoleLevel::Error, text); });
  Diagnostic::SetLogPath(FrameConfig::LogFilePath());
}

void CGameBoot::Awake() {
  if (_Instance) return;
  _Instance = this;
  SceneState = ESceneState::Lobby;
  ResourceMgr::root = this;
  CGameMgr::onPause = FloatTipsManager::Destroy;
  InitDiagnostic();
  StoredSettings::Open(FrameApplication::DataPath() + "/settings");
  ID_MainThread = ThreadId();
  CGameMgr::Instance().Init();
  Engine::targetFrameRate = TargetRenderFPS;
  Screen::sleepTimeout = Screen::neverSleeps;
  GetNode().KeepAcrossScenes();
  Engine::onUncaught = TrackCrash;
  former = std::set_terminate(OnTerminate);
  Run(InitFrame());
  DataTableMgr::Instance();
  CDTMgr::Instance().Reset();
  ConfigMgr::Get().CallAwake();
  if (Build::IsRelease()) PrintDeviceInfo();
}

void CGameBoot::PrintDeviceInfo() {
  const DeviceInfo device = DeviceInfo::Read();
  Diagnostic::Error("设备名: {0}", device.name);
  Diagnostic::Error("设备类型: {0}", device.model);
  Diagnostic::Error("CPU核数: {0}", device.processors);
  Diagnostic::Error("CPU名称: {0}", device.processor);
  Diagnostic::Error("CPU频率: {0}", device.frequency);
  Diagnostic::Error("内存容量: {0}", device.memory);
  Diagnostic::Error("显存容量: {0}", device.graphicsMemory);
  Diagnostic::Error("显卡名称: {0}", device.graphics);
  Diagnostic::Error("操作系统: {0}", device.system);
  Diagnostic::Error("是否支持后期处理效果: {0}", device.imageEffects ? "true" : "false");
  Diagnostic::Error("支持最大贴图尺寸: {0}", device.maxTextureSize);
}

Routine CGameBoot::InitFrame() {
  AssetService::Initialize();
  VUDEVIzorazo::TrackLoadOver();
  co_return;
}

void CGameBoot::Start() {
  App_Panel::Instance().Init();
  Battle_Module::GetModule();  // from here on it hears its messages
  App_Panel::Instance().ShowWindow(PanelType::WindowID_DataTableUpdate);
  SelkoVoiceSdk::SetCallBack();
  SelkoVoiceSdk::InitVoiceSdk();
}

void CGameBoot::OnApplicationQuit() {
  GameUdpClient::RudpDestroy();
  VUDEVIzorazo::OnQuitApp();
  Diagnostic::Error("CGameBoot OnApplicationQuit");
}

void CGameBoot::OnDestroy() {
  if (_Instance.Get() != this) return;
  TearDownLauncher();
  Engine::onUncaught = nullptr;
  std::set_terminate(former);
  TakeTasks();  // nobody is left to run them
  App_Panel::ForgetClient();
  ModuleBase::ForgetAll();
  CGameMgr::Instance().EndAllPauses();
  _Instance = {};
  SceneState = ESceneState::None;
}

// --- scenes

void CGameBoot::SetSceneState(ESceneState state) {
  SceneState = state;
  if (state == ESceneState::Battle) {
    Battle_Module::GetModule().SendSingleGameStartReq();
    return;
  }
  if (Battle_Module::IsTeamMode()) SelkoVoiceSdk::LeaveChannelAll();
  Battle_Module::GetModule().Reset();
}

void CGameBoot::Switch(SceneSwitch next) {
  if (!switches.empty()) {
    if (switches.front().load == next.load) switches.front().callback = nullptr;
    const auto overtaken = [&](const SceneSwitch& waiting) { return waiting.load == next.load; };
    switches.erase(std::remove_if(switches.begin() + 1, switches.end(), overtaken), switches.end());
  }
  switches.push_back(std::move(next));
  if (switches.size() == 1) Run(RunSwitches());
}

Routine CGameBoot::RunSwitches() {
  while (!switches.empty()) {
    const auto load = switches.front().load;
    co_await Ended(Run((this->*load)()));
    switches.pop_front();
    // A battle that has come up uncovers itself. Any other scene is to be seen, and so is what was left of a failure.
    if (load != &CGameBoot::LoadBattleScene || !launcher) App_Panel::Instance().CloseLoading();
  }
}

void CGameBoot::ForgetSwitches() {
  if (switches.empty()) return;
  switches.front().callback = nullptr;
  switches.erase(switches.begin() + 1, switches.end());
}

void CGameBoot::EnterToBattle(Action callback) { Switch({&CGameBoot::LoadBattleScene, std::move(callback)}); }
void CGameBoot::EnterToLobby(Action callback) { Switch({&CGameBoot::LoadLobbyScene, std::move(callback)}); }
void CGameBoot::EnterToInitRole(Action callback) { Switch({&CGameBoot::LoadRoleSelectScene, std::move(callback)}); }
void CGameBoot::EnterMainStartScene() { Switch({&CGameBoot::LoadMainStartScene, {}}); }

// The scene comes up even when who asked for it fails.
void CGameBoot::TellEntered() {
  try {
    if (const Action entered = std::exchange(switches.front().callback, {})) entered();
  } catch (...) { ReportFailure("scene callback"); }
}

// A launcher has stopped its cores when it is destroyed, so the next scene never meets the old one's world.
void CGameBoot::TearDownLauncher() {
  if (SceneLauncher* old = launcher.Get()) old->Destroy();
  BackPack_Module::GetModule().OnWorld(false);
  WeaponPlatform_Module::GetModule().OnWorldGone();
}

template <class Launcher>
void CGameBoot::AddLauncher() {
  launcher = &GetNode().Add<Launcher>();
}

Routine CGameBoot::LoadBattleScene() {
  SetSceneState(ESceneState::Battle);
  X2LBridge::Post(MLEvent_ExitLobby{});
  GameOver_Module::Count = 0;
  ++GameOver_Module::run;
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Loading);
  TearDownLauncher();
  App_Panel::Instance().CloseOfScene();
  co_await Until(Scenes::Load("BattleStart"));
  TellEntered();
  if (GoesOn()) co_return;  // no world wakes for it
  WeaponPlatform_Module::GetModule().OnEnterFight();
  AddLauncher<BattleLauncher>();
  CSoundMgr::Instance().MPlaySound(30002);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_Lobby);
  const auto ratio = ParseInt(CDTMgr::Instance().DT_Global.GetItemByID(3001)->sParam1);
  if (!ratio) throw Failure("the reward ratio is no number");
  Active_Moudle::RewardRadio = Active_Moudle::GetActiveResidueTime(10001) > 0 ? *ratio : 1;
}

Routine CGameBoot::LoadLobbyScene() {
  MarlGameViewMgr::Get().FinishZoom(1);
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Loading);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_DPS);
  SetSceneState(ESceneState::Lobby);
  TearDownLauncher();
  App_Panel::Instance().CloseOfScene();
  co_await Until(Scenes::Load("LobbyScene"));
  TellEntered();
  App_Panel::Instance().CloseGameIn();  // whichever way led out of the battle
  if (GoesOn()) co_return;              // no town wakes for it
  AddLauncher<LobbyLauncher>();
  CSoundMgr::Instance().MPlaySound(30001);
}

Routine CGameBoot::LoadRoleSelectScene() {
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Loading);
  TearDownLauncher();
  co_await Until(Scenes::Load("SelectRoleScene"));
  if (!GoesOn()) AddLauncher<SelectRoleLauncher>();
  TellEntered();
}

Routine CGameBoot::LoadMainStartScene() {
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Loading);
  SetSceneState(ESceneState::Lobby);
  CGameMgr::Instance().EndAllPauses();
  CGameMgr::Instance().SetTimeScale(1);
  TearDownLauncher();
  co_await Until(Scenes::Load("MainStart"));
}

void CGameBoot::OnBattleInited() {
  NPCTask_Module::SendReqQueryTaskInfo();
  MarlGameViewMgr::Get().CamDirectFocusTarget();
  BackPack_Module::GetModule().OnWorld(true);
  if (IsBattleState()) return;
  Farm_Module::SendReqQueryFarmInfo();
  WeaponPlatform_Module::GetModule().SendQueryWeaponInfoReq();
}

// --- what the scenes consist of

static void BuildPlayScene() {
  for (const char* name : {"GameManager", "SpawnParent", "MapRoot", "BulletRoot", "MonsterParent", "NeutralTrapParent",
                           "MechanismParent", "EffParent", "MainCamera", "CameraMgr"}) {
    Node::Create(name);
  }
  Node& camera = *Node::Find("MainCamera");
  camera.Add<Camera>();
  camera.Add<Skybox>();
  camera.local = {{0, 14, -9}, Quaternion::Euler(57, 0, 0)};
  camera.Add<CamFollowTarget>().Offset = camera.local.position;
  camera.Add<CamZoomTarget>();
  ClipPlayer& shaker = Node::Find("CameraMgr")->Add<ClipPlayer>();
  for (const char* const clip : {"Crit", "BridgeDown", "FirstDrop", "EquipDrop", "Doudong", "Doudong_02"}) {
    shaker.Add(std::string("CamShake_") + clip, Make<AnimationClip>());
  }
}

// What windows and labels stand in. It stays from scene to scene.
static void BuildScreen() {
  const CGameMgr& screen = CGameMgr::Instance();
  constexpr float height = CGameMgr::DesignHeight;  // that the camera sees, whatever the pixels
  for (const char* const name : {"UIRoot", "PanelTop"}) {
    Node& layer = Node::Create(name);
    layer.KeepAcrossScenes();
    layer.Add<Rectangle>().SetSize({height / screen.ScreenRatio, height});
    layer.Add<CanvasScaler>();
  }
  Node& camera = Node::Create("UICamera");
  camera.KeepAcrossScenes();
  camera.Add<Camera>().orthographicSize = CGameMgr::DesignHeight / 2;
  Node::Create("UIModelMgr").Add<UIModelMgr>();
  SpecialScreenAdapter::initScreenConfig();
}

template <class T>
static Ref<ObjLogicNode> MakeNode() {
  return Make<T>();
}

// One voice of music: with two, the town's would go on under the battle's.
static void BuildSound() {
  Node& root = Node::Create("SoundMgr");
  root.KeepAcrossScenes();
  CSoundMgr& sounds = root.Add<CSoundMgr>();
  sounds.SoundGroups = {{"Music", SoundType::Music}, {"UI_1", SoundType::UISound}, {"UI_2", SoundType::UISound}};
  for (int i = 1; i <= 8; ++i) sounds.SoundGroups.push_back({Format("Sound_{0}", i), SoundType::Sound});
  sounds.AudioMixer = Make<AudioMixer>();
  for (const SoundGroup& voice : sounds.SoundGroups) sounds.AudioMixer->AddGroup(voice.MixerPath());
}

void ListScenes() {
  LLogicCore::MakeBattleNode = MakeNode<LBattleLogic>;
  NLogicCore::MakeBattleNode = MakeNode<NBattleLogic>;
  MLogicCore::MakeBattleNodes = {MakeNode<MBattleLogic>, MakeNode<MUISys>};
  ListWindows();
  Scenes::Add("Boot", [] {
    Node& root = Node::Create("ObjRoot");
    root.Add<CGameBoot>();
    root.Add<ShowFPS>();
    root.Add<VUDEVIzorazo>();
    BuildScreen();
    BuildSound();
    Node& network = Node::Create("NetWorkMgr");
    network.KeepAcrossScenes();
    network.Add<NetWorkMgr>();
  });
  Scenes::Add("MainStart", [] {});
  Scenes::Add("BattleStart", BuildPlayScene);
  Scenes::Add("LobbyScene", [] {
    BuildPlayScene();
    BuildTownScene();
  });
  Scenes::Add("SelectRoleScene", [] {
    BuildPlayScene();
    BuildTownScene();
    SelectInitRoleMgr::Build();
  });
}
