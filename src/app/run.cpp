#include "app/run.h"

#include <chrono>
#include <thread>

#include "app/hand.h"
#include "app/pilot.h"
#include "app/tour.h"
#include "battle/level/map_mgr.h"
#include "battle/sync/frame_sync_mgr.h"
#include "battle/sync/frame_time.h"
#include "battle/world/battle_run.h"
#include "config/blob.h"
#include "config/tables.h"
#include "config/tables/skills.h"
#include "core/config/build.h"
#include "core/config/frame_application.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/login/login_module.h"
#include "lobby/requests.h"
#include "platform/chance.h"
#include "platform/clock.h"
#include "platform/engine/assets.h"
#include "platform/engine/engine.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "proto/npc.h"
#include "proto/task.h"
#include "proto/weapon.h"
#include "shell/app/game_boot.h"
#include "shell/app/launchers.h"
#include "shell/events/battle.h"
#include "shell/events/rooms.h"
#include "shell/events/windows.h"
#include "shell/nodes/bridges.h"
#include "shell/nodes/m_logic_core.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/control.h"
#include "ui/framework/ui_frame.h"
#include "ui/run/event_npc_panel.h"
#include "ui/run/skill_select.h"
#include "view/marl_game_view_mgr.h"
#include "view/objects/npc_views.h"

std::string RunResult::ToString() const {
  char text[17];
  std::snprintf(text, sizeof text, "%016llx", static_cast<unsigned long long>(hash));
  return Format("result={0} maps={1} frames={2} kills={3} gold={4} hash={5}", result, maps, frames, kills, gold, text);
}

namespace {

// Who plays, and what he takes along.
class SamplePlayer {
 public:
  explicit SamplePlayer(int fair) {  // its level
    Login_Module::Uin = 1;
    std::vector<Ref<TWeapon>> luggage;
    for (const int id : {90001, 80001}) {  // the last one is in his hand
      const auto weapon = Make<TWeapon>();
      weapon->iWeaponID = id;
      luggage.push_back(weapon);
    }
    std::vector<Ref<TBaseNpcInfo>> friends;
    for (const int id : {2001, 2002, 2004, 2005, 2006}) {
      const auto known = Make<TBaseNpcInfo>();
      known->iNpcID = id;
      known->iLvl = 1;
      friends.push_back(known);
    }
    const auto task = Make<TUserTaskInfo>();  // somebody sits in a cage, in a room with monsters
    task->iTaskId = 2;
    task->bTaskState = 1;
    task->vecDesire = {Make<TSimpleDesire>()};
    task->vecDesire[0]->iCommonId = 1004;
    task->vecDesire[0]->sJumpTo = Format("{0};{1}", fair, int(ERoomType::eMonster));
    constexpr int axe = 30301, pickaxe = 30302;
    const std::vector<PropData> bag = {{.Numebr = 1, .Locaposint = 0, .IiD = axe},
                                       {.Numebr = 1, .Locaposint = 1, .IiD = pickaxe}};
    BackPack_Module::GetModule().GetModuleData()._Item = bag;  // which the screen shows
    BattleRun::Publish([&](BattleRun& run) {
      run = {};
      run.nLvl = 5;
      run.weapons = luggage;
      run.npcs = friends;
      run.tasks = {{2001, {task}}};
      run.bag = bag;
    });
  }
  ~SamplePlayer() { Login_Module::Uin = 0; }
};

// Answers the windows that a battle opens, by their own buttons. It does so between two frames, so that it finds the
// battle in the same state when the run is played again.
class Windows : public Object, public IGEventListener {
 public:
  Windows(const RunOptions& options, std::function<void()> picture, std::function<void(const std::string&)> tell)
      : seed(options.seed), replay(options.replay), picture(std::move(picture)), tell(std::move(tell)) {
    for (const auto key : keys) X2MBridge::Instance()->AttachListener(key, this);
  }
  ~Windows() override {
    const auto bridge = X2MBridge::Instance();
    for (const auto key : keys) {
      if (bridge) bridge->DetachListener(key, this);
    }
  }
  std::string result;
  std::vector<RunRecord::Answer> answers;

  int GetPriority(eFakeEventIdDefs) override { return 1; }  // before the battle node, which is done with some

  bool HandleEvent(BaseEvent& event) override {
    if (event.EventKey() == LMEvent_OnGameOver::Key) {
      result = event.As<LMEvent_OnGameOver>().bWin ? "won" : "lost";
    } else if (event.EventKey() == LMEvent_ShowChoose::Key) {
      SeedOffers();
    } else if (event.EventKey() == LMEvent_L2M_SetPanelShow::Key) {
      const auto& panel = event.As<LMEvent_L2M_SetPanelShow>();
      if (panel.PanelType == PanelType::WindowID_AloneRevive) isDead = panel.Show;
    } else if (event.EventKey() == LMEvent_OnPlalyerOprate::Key) {
      const auto* const view = MarlGameViewMgr::Get().ViewOf(event.As<LMEvent_OnPlalyerOprate>().nEntityID);
      isAtCage |= bool(dynamic_cast<const CRoomObjGoodView10900*>(view));
    }
    return false;
  }

  void NextFrame() {
    ++frame;
    App_Panel::Instance().CloseWindow(PanelType::WindowID_AloneRevive);  // the battle waits for it, answered or not
    if (replay) {
      for (; sent < replay->answers.size() && replay->answers[sent].frame <= frame; ++sent) {
        Answer(replay->answers[sent].what);
      }
      return;
    }
    constexpr int spins = 40;  // frames: then the columns stand still, however many pictures a device shows
    chooseFor = Open(PanelType::WindowID_ChooseSkill) ? chooseFor + 1 : 0;
    if (chooseFor >= spins && Answer(RunRecord::Answer::Learn)) chooseFor = 0;
    if (Open(PanelType::WindowID_EventNpc)) Answer(RunRecord::Answer::Bargain);
    if (isAtCage && Answer(RunRecord::Answer::Free)) isAtCage = false;
    if (isDead && Answer(RunRecord::Answer::Live)) isDead = false;
  }

  void Collect() {
    tell("collects");
    Hand(picture).Press("领取");
  }

 private:
  // false: another window lies in front, and has its turn first.
  bool Answer(RunRecord::Answer::What what) {
    try {
      Do(what);
    } catch (const Failure&) { return false; }
    MLogicCore::Settle();  // it counts in the frame that comes now, and never in the next
    if (!replay) answers.push_back({frame, what});
    return true;
  }

  // With other inputs nobody may be asked.
  void Do(RunRecord::Answer::What what) {
    Hand hand(picture);
    switch (what) {
      case RunRecord::Answer::Live:
        tell("dead, and back again");
        X2LBridge::Post(MLEvent_AloneRevive{.OptType = 1});
        break;
      case RunRecord::Answer::Learn:
        for (const auto* const column : In<SkillSelectColumnPanel>(PanelType::WindowID_ChooseSkill)) {
          if (column->Offered() == 0) continue;
          hand.Press(column->list[0].GetNode());
          const auto row = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(column->Offered());
          tell(Format("learns {0}", row ? std::string(row->sSkillName) : std::to_string(column->Offered())));
          SeedOffers();
          hand.Press(column->skillbutton->GetNode());
          break;
        }
        break;
      case RunRecord::Answer::Bargain:
        for (const auto* const choice : In<UISliderEffectEvent_Panel>(PanelType::WindowID_EventNpc)) {
          hand.Press(choice->GetNode());
          tell("bargains");
          break;
        }
        break;
      case RunRecord::Answer::Free:
        if (!std::ranges::count(hand.Read(), "确定")) break;
        hand.Press("确定");
        tell("opens the cage");
        break;
    }
  }

  static bool Open(PanelType window) { return App_Panel::Instance().IsWindhwoShowing(window); }
  template <class T>
  static std::vector<T*> In(PanelType window) {
    if (!Open(window)) return {};
    return CUIFrame::Instance().GetControl(GamePanelList::Row(window).ClassName)->ViewObj->Below<T>();
  }

  // The skills on offer are drawn by chance that other sights share.
  void SeedOffers() { Chance::Seed(seed + uint64_t(++offers)); }

  static constexpr eFakeEventIdDefs keys[] = {LMEvent_OnGameOver::Key, LMEvent_ShowChoose::Key,
                                              LMEvent_L2M_SetPanelShow::Key, LMEvent_OnPlalyerOprate::Key};
  const uint64_t seed;
  const RunRecord* const replay;
  const std::function<void()> picture;  // the time stands still meanwhile
  const std::function<void(const std::string&)> tell;
  int frame = 0, chooseFor = 0, offers = 0;
  bool isDead = false, isAtCage = false;
  size_t sent = 0;
};

// The client with a clock that moves one logic frame at a time, so that a run does not depend on the machine's haste.
class Client {
 public:
  Client(const RunOptions& options, std::function<void(const std::string&)> tell)
      : fast(options.fast), pictures(options.pictures), pilot(tell), start(std::chrono::steady_clock::now()) {
    Clock::Set(&clock);
    LMDataOcean::raisePriority = false;
    Requests::Take();  // those of the run before
    SceneLauncher::SelectThreadMode = options.threads;
    FrameSyncMgr::battleSeed = options.seed;
    CMapMgr::onlyMap = options.map;
    FrameSyncMgr::pilot = [this, replay = options.replay](PlayerInput& input) {
      if (isOver) return;
      pilot.Watch();
      if (!replay) {
        pilot.Play(input);
      } else if (inputs.size() < replay->inputs.size()) {
        input = replay->inputs[inputs.size()];
      }
      inputs.push_back(input);
    };
    if (options.fromTheFirstScreen) tour.emplace([this] { Frame(); }, tell);
    CGameBoot::Randoms().Seed(options.seed);
    Build::IsEditor = true;  // the packed game, whatever was downloaded
    ListScenes();
    Scenes::Load("Boot");
    Frame();
    if (tour) {
      tour->ComeIn();
      tour->LookIn();
      tour->Work();
      tour->Forge();
      isOver = false;
      tour->SetOut();
      return;
    }
    App_Panel::Instance().CloseWindow(PanelType::WindowID_DataTableUpdate);  // nor the way to a login
    Node::Find("NetWorkMgr")->Destroy();                                     // nobody to talk to
    player.emplace(options.map ? 1 : 3);
    isOver = false;
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching()) Frame();
  }
  ~Client() {
    Engine::Quit();
    FrameSyncMgr::pilot = {};
    FrameSyncMgr::battleSeed = {};
    CMapMgr::onlyMap = {};
    Clock::Set(nullptr);
  }
  void Frame() {
    const int64_t length = LogicFrameDelta * int64_t(1'000'000) / pictures;
    for (int i = 0; i < pictures; ++i) {
      clock.Advance(length);
      Picture();
      if (!fast) std::this_thread::sleep_until(start += std::chrono::nanoseconds(length));
    }
  }
  void Picture() {
    MLogicCore::Settle();
    if (tour) tour->Settle();
    Engine::Frame();
    MLogicCore::Settle();
  }
  // Collects, and goes back into the town.
  void Leave(Windows& windows) {
    isOver = true;
    windows.Collect();
    while (CGameBoot::Instance()->IsSwitching()) Frame();
    if (!CGameBoot::IsLobbyState()) throw Failure("there is no way back into the town");
    if (tour) tour->ComeBack();
  }
  const Pilot& Played() const { return pilot; }
  std::vector<PlayerInput> inputs;

 private:
  const bool fast;
  const int pictures;
  std::optional<SamplePlayer> player;  // who has not come from the town
  std::optional<Tour> tour;
  // Today's date, for the log, and a whole second: hellos go out by the seconds of the day, and whatever the server
  // says beside them comes a picture later.
  ManualClock clock{Clock::Get().UtcTicks() / 10'000'000 * 10'000'000};
  Pilot pilot;
  std::atomic<bool> isOver = true;  // the run, or not begun: the town's frames do not count
  std::chrono::steady_clock::time_point start;
};

}  // namespace

static constexpr int framesToBuildALevel = 150, patience = 300;

RunResult PlayRun(const RunOptions& options, std::function<void(const std::string&)> tell) {
  Assets::SetRoot(options.content);
  const auto data = Assets::Bytes(FrameApplication::DATATABLE_FILE_PATH_LOCAL);
  if (!data) throw Failure("no game in " + options.content);
  ConfigBlob{*data};  // throws when it is damaged: without its data the game would run, but end nowhere
  if (options.map && !Assets::Bytes(CMapMgr::FileOf(*options.map))) throw Failure("no map " + *options.map);
  Client client(options, tell);
  RunResult run{.result = "stopped"};
  {
    const auto windows = Make<Windows>(
        options, [&] { client.Picture(); }, tell);
    const auto goesOn = [&] {
      return !Engine::quitRequested && (options.frames == 0 || client.Played().frames < options.frames);
    };
    while (windows->result.empty() && goesOn()) {
      windows->NextFrame();
      client.Frame();
      if (client.Played().idle >= patience) {  // as in the town
        tell("nothing left to do here");
        break;
      }
      if (client.Played().frames == framesToBuildALevel && client.Played().maps == 0) {
        throw Failure("no level to play in " + options.content);
      }
    }
    run.record.answers = windows->answers;
    if (!windows->result.empty()) {
      run.result = windows->result;
      client.Leave(*windows);
    }
  }
  const Pilot& pilot = client.Played();
  run.maps = pilot.maps;
  run.frames = pilot.frames;
  run.kills = pilot.kills;
  run.gold = pilot.gold;
  run.hash = pilot.hash;
  run.record.inputs = std::move(client.inputs);
  return run;
}
