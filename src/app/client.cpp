#include "app/client.h"

#include <algorithm>
#include <thread>
#include <utility>

#include "app/hand.h"
#include "battle/level/map_mgr.h"
#include "battle/sync/frame_sync_mgr.h"
#include "battle/world/battle_run.h"
#include "battle/world/frame_time.h"
#include "battle/world/game_mgr.h"
#include "boot/cores/m_logic_core.h"
#include "boot/launchers.h"
#include "boot/scenes.h"
#include "config/common_text.h"
#include "config/data_table_mgr.h"
#include "config/tables.h"
#include "config/tables/skills.h"
#include "core/config/update_config.h"
#include "lobby/first_steps/battle_guide_manager.h"
#include "lobby/services/requests.h"
#include "platform/chance.h"
#include "platform/engine/engine.h"
#include "platform/failure.h"
#include "platform/net/network.h"
#include "platform/text.h"
#include "run/event_npc_panel.h"
#include "run/skill_select.h"
#include "shell/app/game_boot.h"
#include "shell/events/battle.h"
#include "shell/events/rooms.h"
#include "shell/events/windows.h"
#include "shell/nodes/bridges.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/control.h"
#include "ui/framework/ui_frame.h"
#include "view/controls/skill_btns.h"
#include "view/marl_game_view_mgr.h"
#include "view/objects/npc_views.h"

// Answers the windows that a battle opens, by their own buttons. This happens between two logic frames, and the answers
// are recorded. So a replay gives them in the same state of the battle.
class BattleWindows : public Object, public IGEventListener {
 public:
  BattleWindows(const RunOptions& options, std::vector<RunRecord::Answer>& answers, std::function<void()> picture,
                std::function<void(const std::string&)> tell)
      : seed(options.seed),
        replay(options.replay),
        answers(answers),
        picture(std::move(picture)),
        tell(std::move(tell)) {
    for (const auto key : keys) X2MBridge::Instance()->AttachListener(key, this);
  }
  ~BattleWindows() override {
    const auto bridge = X2MBridge::Instance();
    for (const auto key : keys) {
      if (bridge) bridge->DetachListener(key, this);
    }
  }
  std::string result;  // "won", "lost" or "stopped"; empty: the run goes on

  int GetPriority(eFakeEventIdDefs) override { return 1; }  // before the battle node, which consumes some events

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
    // The battle stands still as long as this window is open. isDead remembers to revive the hero.
    App_Panel::Instance().CloseWindow(PanelType::WindowID_AloneRevive);
    if (replay) {
      for (; sent < replay->answers.size() && replay->answers[sent].frame <= frame; ++sent) {
        Answer(replay->answers[sent].what);
      }
      return;
    }
    Choose();
    if (Open(PanelType::WindowID_EventNpc)) Answer(RunRecord::Answer::Bargain);
    if (isAtCage && Answer(RunRecord::Answer::Free)) isAtCage = false;
    if (Open(PanelType::WindowID_BattleGuide) && !Open(PanelType::WindowID_Loading)) FollowGuide();
    if (isDead && Answer(RunRecord::Answer::Live)) isDead = false;
  }

  // Chooses a new skill, as soon as the columns on offer have stopped spinning. False: the window isn't open.
  bool Choose() {
    constexpr int spinning = 40;  // frames
    const bool isAsked = Open(PanelType::WindowID_ChooseSkill);
    chooseFor = isAsked ? chooseFor + 1 : 0;
    if (chooseFor >= spinning && Answer(RunRecord::Answer::Learn)) chooseFor = 0;
    return isAsked;
  }

 private:
  // False: another window covers this one, and has to be answered first.
  bool Answer(RunRecord::Answer::What what) {
    try {
      Do(what);
    } catch (const Failure&) { return false; }
    MLogicCore::Settle();  // the answer has to reach the battle before the next frame
    if (!replay) answers.push_back({frame, what});
    return true;
  }

  // In a replay with changed inputs, the window may not be open. Then this does nothing.
  void Do(RunRecord::Answer::What what) {
    Hand hand(picture);
    switch (what) {
      case RunRecord::Answer::Live:
        tell("dead, and back again");
        X2LBridge::Post(MLEvent_AloneRevive{.OptType = 1});  // 1: revive
        break;
      case RunRecord::Answer::Learn:
        for (const auto* const column : In<SkillSelectColumnPanel>(PanelType::WindowID_ChooseSkill)) {
          if (column->Offered() == 0) continue;
          hand.Press(column->list[0].GetNode());  // of the first column that has an offer
          const auto row = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(column->Offered());
          tell(Format("learns {0}", row ? std::string(row->sSkillName) : std::to_string(column->Offered())));
          SeedOffers();  // the button may bring the next offer at once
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
        if (!std::ranges::count(hand.Read(), "确定")) break;  // OK
        hand.Press("确定");                                   // OK
        tell("opens the cage");
        break;
    }
  }

  // The tutorial: the player drags the stick once, and later presses the buttons that the guide shows. The battle
  // stands still until he has pressed them.
  void FollowGuide() try {
    const auto& buttons = *MarlGameViewMgr::Get().SkillButtons;
    const EBattleGuideStep step = BattleGuideManager::Instance().GetCurGuideStep();
    if (step == EBattleGuideStep::EGuide_ControlJoyStick) {
      if (!triesStick) Hand(picture).Drag(buttons.GetNode().Parent()->Child("joyStick"), {40, 0});
      triesStick = true;
    } else if (GameMgr::PauseGame()) {
      const bool isSkill = step == EBattleGuideStep::EGuide_Skill;
      Hand(picture).Press(buttons[isSkill ? SkillBtns::ActiveSkill : SkillBtns::Attack].GetNode());
    }
  } catch (const Failure&) {}  // another window covers the buttons: the next frame tries again

  static bool Open(PanelType window) { return App_Panel::Instance().IsWindhwoShowing(window); }
  template <class T>
  static std::vector<T*> In(PanelType window) {
    if (!Open(window)) return {};
    return CUIFrame::Instance().GetControl(GamePanelList::Row(window).ClassName)->ViewObj->GetAllBelow<T>();
  }

  // Effects on the screen use the same random source as the skills on offer. So it gets a new seed before each offer.
  void SeedOffers() { LocalRandom::Seed(seed + uint64_t(++offers)); }

  static constexpr eFakeEventIdDefs keys[] = {LMEvent_OnGameOver::Key, LMEvent_ShowChoose::Key,
                                              LMEvent_L2M_SetPanelShow::Key, LMEvent_OnPlalyerOprate::Key};
  const uint64_t seed;
  const RunRecord* const replay;
  std::vector<RunRecord::Answer>& answers;
  const std::function<void()> picture;  // renders a frame without time passing
  const std::function<void(const std::string&)> tell;
  int frame = 0, offers = 0;
  int chooseFor = 0;        // frames since the window with the skills has opened
  bool isDead = false;      // and waits for a revival
  bool isAtCage = false;    // he has used a cage, and its window is to come
  bool triesStick = false;  // in the tutorial, he has moved the stick
  size_t sent = 0;          // answers of the replay so far
};

Client::Client(const RunOptions& options, Tell tell, std::function<void()> settle)
    : options(options), tell(tell), settle(std::move(settle)), pilot(std::move(tell)) {
  Clock::Set(&clock);
  IsNetworkReachable = [] { return true; };  // the servers are on this machine
  LMDataOcean::raisePriority = false;
  Requests::Take();  // clears the log of the run before
  SceneLauncher::SelectThreadMode = options.threads;
  FrameSyncMgr::battleSeed = options.seed;
  CMapMgr::onlyMap = options.map;
  // Called before each logic frame, on the thread of the battle: fills in the player's input.
  FrameSyncMgr::pilot = [this, replay = options.replay](PlayerInput& input) {
    if (!BattleRun::Get().InBattle()) isOver = false;  // the town: the next battle is a new run
    if (isOver || !BattleRun::Get().InBattle()) return;
    pilot.Watch();
    if (!replay) {
      pilot.Play(input);
    } else if (record.inputs.size() < replay->inputs.size()) {
      input = replay->inputs[record.inputs.size()];
    }
    record.inputs.push_back(input);
  };
  CGameBoot::Randoms().Seed(options.seed);
  Build::platform = Build::Platform::Editor;
  UpdateConfig::skipDataTableUpdate = !options.fromTheFirstScreen;  // no server has newer tables
  Start();
}

void Client::Start() {
  ListScenes();
  Scenes::Load("Boot");
  Frame();
}

void Client::Restart() {
  Engine::Quit();
  Start();
}

Client::~Client() {
  windows = nullptr;
  Engine::Quit();
  FrameSyncMgr::pilot = {};
  FrameSyncMgr::battleSeed = {};
  CMapMgr::onlyMap = {};
  Clock::Set(nullptr);
}

void Client::Frame() {
  const int64_t length = LogicFrameDelta * int64_t(1'000'000) / options.pictures;
  for (int i = 0; i < options.pictures; ++i) {
    clock.AdvanceNs(length);
    Picture();
    if (!options.fast) std::this_thread::sleep_until(nextPicture += std::chrono::nanoseconds(length));
  }
  TryToReconnect();
}

// Confirms the messages about a lost connection: "try again?", or in a team's battle, that the player is disconnected.
// Then he leaves that battle. They can come at any time, and cover all other windows.
void Client::TryToReconnect() {
  constexpr int pause = 100;  // frames: without a server, the same message comes back at once
  if (untilRetry > 0) --untilRetry;
  if (untilRetry > 0 || !App_Panel::Instance().IsWindhwoShowing(PanelType::WindowID_CommonPopPanel)) return;
  Hand other([this] { Picture(); }, 1);  // a second finger, because the first one may hold something
  const auto texts = other.Read();
  constexpr const char* disconnected = "网络不稳定，游戏已掉线";  // "unstable network, you are disconnected"
  if (!std::ranges::count(texts, CommonText(ECommonText::eText_networkFailed)) &&
      !std::ranges::count(texts, disconnected))
    return;
  try {
    other.Press("确定");  // OK
    untilRetry = pause;
  } catch (const Failure&) {}  // the window is still opening or closing
}

void Client::Picture() {
  MLogicCore::Settle();
  if (settle) settle();
  Engine::RunFrame();
  MLogicCore::Settle();
}

bool Client::Fight(const std::function<bool()>& until) {
  constexpr int framesToBuildALevel = 150, patience = 300;  // patience: idle frames
  if (!windows) {
    windows = Make<BattleWindows>(
        options, record.answers, [this] { Picture(); }, tell);
  }
  while (windows->result.empty() && !until()) {
    windows->NextFrame();
    Frame();
    if (pilot.idle >= patience) {
      tell("nothing left to do here");
      windows->result = "stopped";
    }
    if (pilot.frames == framesToBuildALevel && pilot.maps == 0) throw Failure("no level to play in " + options.content);
    if (CGameBoot::IsLobbyState()) windows->result = "lost";  // he was disconnected from a team's battle
    if (Engine::quitRequested || (options.frames > 0 && before.frames + pilot.frames >= options.frames))
      windows->result = "stopped";
  }
  isOver = !windows->result.empty();
  return isOver;
}

void Client::Collect() {
  const auto collects = [this] {
    try {
      Hand([this] { Picture(); }).Press("领取");  // collect
    } catch (const Failure&) {
      if (!windows->Choose()) throw;
      return false;  // he rose a level at the very end: first he chooses a skill
    }
    return true;
  };
  while (CGameBoot::IsBattleState() && !collects()) Frame();
  while (CGameBoot::Instance()->IsSwitching()) Frame();
  if (!CGameBoot::IsLobbyState()) throw Failure("there is no way back into the town");
  before = Result();
  record = {};
  windows = nullptr;
  pilot = Pilot(tell);
  pilot.hash = before.hash;
  ++*FrameSyncMgr::battleSeed;  // the next run is a different one
}

RunResult Client::Result() const {
  RunResult run = before;
  run.maps += pilot.maps;
  run.frames += pilot.frames;
  run.kills += pilot.kills;
  run.gold += pilot.gold;
  run.hash = pilot.hash;
  if (windows) {
    run.result = windows->result;
    run.record = record;
  }
  return run;
}
