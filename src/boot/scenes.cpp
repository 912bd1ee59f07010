/*
 * Builds the objects of the client's scenes and describes in rows how each scene starts.
 * RegisterScenes has to run before a scene is loaded, because it also tells the cores which battle
 * nodes to make. Loading "Boot" creates the screen layers, the sound and the network, whose nodes
 * are kept across scenes. The other scenes build on shared steps: a battle needs only the play
 * scene, the lobby adds the town, and the role selection adds the first hero's scene to both.
 */
#include "boot/scenes.h"

#include "boot/client_boot.h"
#include "boot/client_windows.h"
#include "boot/cores/l_battle_logic.h"
#include "boot/cores/m_battle_logic.h"
#include "boot/cores/m_logic_core.h"
#include "boot/cores/n_battle_logic.h"
#include "boot/launchers.h"
#include "core/framework/game_updater.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/activity/active_moudle.h"
#include "lobby/first_steps/select_role_scene.h"
#include "lobby/reward/game_over_module.h"
#include "lobby/services/analytics.h"
#include "lobby/town/town_scene.h"
#include "lobby/weapon_rack/weapon_rack_module.h"
#include "net/qv_network.h"
#include "platform/engine/animator.h"
#include "platform/engine/camera.h"
#include "platform/engine/engine.h"
#include "platform/engine/widgets.h"
#include "platform/text.h"
#include "shell/app/sound_mgr.h"
#include "ui/framework/app_panel.h"
#include "ui/widgets/screen_adapter.h"
#include "ui/widgets/ui_helpers.h"
#include "view/camera/camera_targets.h"

// The objects that all scenes with a hero have. Views and controls look them up by these names.
static void BuildPlayScene() {
  for (const char* name : {"GameManager", "SpawnParent", "MapRoot", "BulletRoot", "MonsterParent", "NeutralTrapParent",
                           "MechanismParent", "EffParent", "MainCamera", "CameraMgr"}) {
    Node::Create(name);
  }
  Node& camera = *Node::Find("MainCamera");
  camera.Add<Camera>();
  camera.Add<Skybox>();
  // The tilt fits the position: from 14 up and 9 back, the origin lies atan(14 / 9), about 57
  // degrees, below the horizon, and so in the middle of the picture. Change one only together with
  // the other.
  camera.local = {{0, 14, -9}, Quaternion::Euler(57, 0, 0)};  // looks down at the hero
  // Copies the position set above as the distance to keep, so this has to come after it.
  camera.Add<CamFollowTarget>().Offset = camera.local.position;
  camera.Add<CamZoomTarget>();
  ClipPlayer& shaker = Node::Find("CameraMgr")->Add<ClipPlayer>();
  for (const char* const clip : {"Crit", "BridgeDown", "FirstDrop", "EquipDrop", "Doudong", "Doudong_02"}) {
    // Registers an empty clip under the full name, such as CamShake_Crit.
    shaker.Add(std::string("CamShake_") + clip, Make<AnimationClip>());
  }
}

// The layers stay from scene to scene.
static void BuildScreen() {
  for (const char* const name : {"UIRoot", "PanelTop"}) {
    Node& layer = Node::Create(name);
    layer.KeepAcrossScenes();
    layer.Add<Rectangle>();
    layer.Add<CanvasScaler>();
    layer.Add<ScreenLayer>();
  }
  Node& camera = Node::Create("UICamera");
  camera.KeepAcrossScenes();
  // An orthographic size is half of the visible height, so the camera shows DesignHeight units
  // from bottom to top.
  camera.Add<Camera>().orthographicSize = CGameMgr::DesignHeight / 2;
  Node::Create("UIModelMgr").Add<UIModelMgr>();
  SpecialScreenAdapter::initScreenConfig();
}

// Gives all node types one signature that returns the base type, so that the cores can store these
// functions as plain pointers.
template <class T>
static Ref<ObjLogicNode> MakeNode() {
  return Make<T>();
}

// Music has only one voice. With two, the town's music would go on during a battle.
static void BuildSound() {
  Node& root = Node::Create("SoundMgr");
  root.KeepAcrossScenes();
  CSoundMgr& sounds = root.Add<CSoundMgr>();
  sounds.SoundGroups = {{"Music", SoundType::Music}, {"UI_1", SoundType::UISound}, {"UI_2", SoundType::UISound}};
  constexpr int soundVoices = 8;  // so many other sounds can be heard at the same time
  // Adds Sound_1 to Sound_8, which makes 11 groups together with the music and the two for the UI.
  for (int i = 1; i <= soundVoices; ++i) sounds.SoundGroups.push_back({Format("Sound_{0}", i), SoundType::Sound});
  sounds.AudioMixer = Make<AudioMixer>();
  // Has to follow the loop above, or the numbered voices would get no group in the mixer.
  for (const SoundGroup& voice : sounds.SoundGroups) sounds.AudioMixer->AddGroup(voice.MixerPath());
}

// --- the scenes

static void BeginBattle() {
  // Clears what the last run left behind. This happens before the launcher starts the cores, so
  // they don't meet the old result. runNumber isn't cleared but goes up, which gives each run its
  // own number.
  GameOver_Module::gameoverEvt.reset();
  GameOver_Module::Count = 0;  // ad tickets that the player got during the run
  ++GameOver_Module::runNumber;
  WeaponPlatform_Module::GetModule().OnEnterFight();
  Active_Moudle::RewardRadio = Active_Moudle::CurrentRatio();
}

// Returns the base type, so that rows with different launchers share one pointer type. Adding the
// component is what starts the cores.
template <class Launcher>
static SceneLauncher& Launch(Node& client) {
  return client.Add<Launcher>();
}

static void BuildLobby() {
  BuildPlayScene();
  BuildTownScene();
}

// The launcher of this scene looks up SpawnParent to hide the town's people; that node comes from
// the play scene within BuildLobby.
static void BuildRoleSelect() {
  BuildLobby();
  FirstHeroScene::Build();
}

// Before it shows the login window, the client looks for new tables: friends need the same ones for a battle.
static void ShowLogin() { App_Panel::Instance().ShowWindow(PanelType::WindowID_DataTableUpdate); }
static void BeginTown() {
  App_Panel::Instance().ShowTownWindows();
  AchieveHint_Module::GetModule().ShowQueued();
}

constexpr int townMusic = 30001, battleMusic = 30002;  // sound ids

// Designated initializers must keep the order of SceneRow's members. The ones left out take their
// defaults, here no launcher and no music. `build` has no default, so a scene without objects gets
// an empty function.
const SceneRow mainStartScene{.name = "MainStart",  // the login, without a world
                              .build = [] {},
                              .state = ESceneState::Lobby,
                              .begin = ShowLogin};
const SceneRow lobbyScene{.name = "LobbyScene",
                          .build = BuildLobby,
                          .state = ESceneState::Lobby,
                          .launch = Launch<LobbyLauncher>,
                          .music = townMusic,
                          .begin = BeginTown};
const SceneRow battleScene{.name = "BattleStart",
                           .build = BuildPlayScene,
                           .state = ESceneState::Battle,
                           .launch = Launch<BattleLauncher>,
                           .music = battleMusic,
                           .begin = BeginBattle};
const SceneRow selectRoleScene{.name = "SelectRoleScene",  // a new player chooses his first hero
                               .build = BuildRoleSelect,
                               .state = std::nullopt,
                               .launch = Launch<SelectRoleLauncher>};

void RegisterScenes() {
  LLogicCore::MakeBattleNode = MakeNode<LBattleLogic>;
  NLogicCore::MakeBattleNode = MakeNode<NBattleLogic>;
  // MLogicCore::Awake attaches these in the order of the list, after X2MBridge, so MBattleLogic is
  // in the tree before MUISys.
  MLogicCore::MakeBattleNodes = {MakeNode<MBattleLogic>, MakeNode<MUISys>};
  RegisterWindows();
  // Only stored here: the objects are created when "Boot" is loaded.
  Scenes::Add("Boot", [] {
    Node& root = Node::Create("ObjRoot");
    root.Add<ClientBoot>();
    root.Add<ShowFPS>();
    root.Add<VUDEVIzorazo>();
    BuildScreen();
    BuildSound();
    Node& network = Node::Create("NetWorkMgr");
    network.KeepAcrossScenes();
    network.Add<NetWorkMgr>();
  });
  // Scenes gets just the name and the build function. State, launcher, music and `begin` stay in
  // the row, for the code that changes scenes.
  for (const SceneRow* const scene : {&mainStartScene, &lobbyScene, &battleScene, &selectRoleScene})
    Scenes::Add(scene->name, scene->build);
}
