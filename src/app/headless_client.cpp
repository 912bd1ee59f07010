#include "app/headless_client.h"

#include <algorithm>
#include <thread>
#include <utility>

#include "app/hand.h"
#include "battle/level/map_mgr.h"
#include "battle/sync/frame_sync_mgr.h"
#include "battle/world/battle_context.h"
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
#include "lobby/services/service_log.h"
#include "platform/engine/engine.h"
#include "platform/failure.h"
#include "platform/local_random.h"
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
        renderFrame(std::move(picture)),
        reportLine(std::move(tell)) {
    for (const auto key : eventKeys) X2MBridge::Instance()->AttachListener(key, this);
  }
  ~BattleWindows() override {
    const auto bridge = X2MBridge::Instance();
    for (const auto key : eventKeys) {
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
      const auto* const view = MarlGameViewMgr::Get().FindView(event.As<LMEvent_OnPlalyerOprate>().nEntityID);
      isAtCage |= bool(dynamic_cast<const CRoomObjGoodView10900*>(view));
    }
    return false;
  }

  void Update() {
    ++frame;
    // The battle stands still as long as this window is open. isDead remembers to revive the hero.
    App_Panel::Instance().CloseWindow(PanelType::WindowID_AloneRevive);
    if (replay) {
      for (; replayedAnswers < replay->answers.size() && replay->answers[replayedAnswers].frame <= frame;
           ++replayedAnswers) {
        TryAnswer(replay->answers[replayedAnswers].kind);
      }
      return;
    }
    ChooseSkill();
    if (IsOpen(PanelType::WindowID_EventNpc)) TryAnswer(RunRecord::Answer::AcceptOffer);
    if (isAtCage && TryAnswer(RunRecord::Answer::FreeCaptive)) isAtCage = false;
    if (IsOpen(PanelType::WindowID_BattleGuide) && !IsOpen(PanelType::WindowID_Loading)) FollowGuide();
    if (isDead && TryAnswer(RunRecord::Answer::Revive)) isDead = false;
  }

  // Chooses a new skill, as soon as the columns on offer have stopped spinning. False: the window isn't open.
  bool ChooseSkill() {
    constexpr int spinning = 40;  // frames
    const bool isAsked = IsOpen(PanelType::WindowID_ChooseSkill);
    skillWindowFrames = isAsked ? skillWindowFrames + 1 : 0;
    if (skillWindowFrames >= spinning && TryAnswer(RunRecord::Answer::LearnSkill)) skillWindowFrames = 0;
    return isAsked;
  }

 private:
  // False: another window covers this one, and has to be answered first.
  bool TryAnswer(RunRecord::Answer::Kind what) {
    try {
      Perform(what);
    } catch (const Failure&) { return false; }
    MLogicCore::RunUntilIdle();  // the answer has to reach the battle before the next frame
    if (!replay) answers.push_back({frame, what});
    return true;
  }

  // In a replay with changed inputs, the window may not be open. Then this does nothing.
  void Perform(RunRecord::Answer::Kind what) {
    Hand hand(renderFrame);
    switch (what) {
      case RunRecord::Answer::Revive:
        reportLine("dead, and back again");
        X2LBridge::Post(MLEvent_AloneRevive{.OptType = 1});  // 1: revive
        break;
      case RunRecord::Answer::LearnSkill:
        for (const auto* const column : ComponentsIn<SkillSelectColumnPanel>(PanelType::WindowID_ChooseSkill)) {
          if (column->OfferedSkill() == 0) continue;
          hand.Press(column->list[0].GetNode());  // of the first column that has an offer
          const auto row = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(column->OfferedSkill());
          reportLine(Format("learns {0}", row ? std::string(row->sSkillName) : std::to_string(column->OfferedSkill())));
          SeedOffers();  // the button may bring the next offer at once
          hand.Press(column->skillbutton->GetNode());
          break;
        }
        break;
      case RunRecord::Answer::AcceptOffer:
        for (const auto* const choice : ComponentsIn<UISliderEffectEvent_Panel>(PanelType::WindowID_EventNpc)) {
          hand.Press(choice->GetNode());
          reportLine("bargains");
          break;
        }
        break;
      case RunRecord::Answer::FreeCaptive:
        if (!std::ranges::count(hand.ReadScreen(), "确定")) break;  // OK
        hand.Press("确定");                                         // OK
        reportLine("opens the cage");
        break;
    }
  }

  // The tutorial: the player drags the stick once, and later presses the buttons that the guide shows. The battle
  // stands still until he has pressed them.
  void FollowGuide() try {
    const auto& buttons = *MarlGameViewMgr::Get().SkillButtons;
    const EBattleGuideStep step = BattleGuideManager::Instance().GetCurGuideStep();
    if (step == EBattleGuideStep::EGuide_ControlJoyStick) {
      if (!hasMovedStick) Hand(renderFrame).Drag(buttons.GetNode().Parent()->Child("joyStick"), {40, 0});
      hasMovedStick = true;
    } else if (GameMgr::PauseGame()) {
      const bool isSkill = step == EBattleGuideStep::EGuide_Skill;
      Hand(renderFrame).Press(buttons[isSkill ? SkillBtns::ActiveSkill : SkillBtns::Attack].GetNode());
    }
  } catch (const Failure&) {}  // another window covers the buttons: the next frame tries again

  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindhwoShowing(window); }
  template <class T>
  static std::vector<T*> ComponentsIn(PanelType window) {
    if (!IsOpen(window)) return {};
    return CUIFrame::Instance().GetControl(GamePanelList::Row(window).ClassName)->ViewObj->GetAllBelow<T>();
  }

  // Effects on the screen use the same random source as the skills on offer. So it gets a new seed before each offer.
  void SeedOffers() { LocalRandom::Seed(seed + uint64_t(++offers)); }

  static constexpr eFakeEventIdDefs eventKeys[] = {LMEvent_OnGameOver::Key, LMEvent_ShowChoose::Key,
                                                   LMEvent_L2M_SetPanelShow::Key, LMEvent_OnPlalyerOprate::Key};
  const uint64_t seed;
  const RunRecord* const replay;
  std::vector<RunRecord::Answer>& answers;
  const std::function<void()> renderFrame;  // renders a frame without time passing
  const std::function<void(const std::string&)> reportLine;
  int frame = 0, offers = 0;
  int skillWindowFrames = 0;   // frames since the window with the skills has opened
  bool isDead = false;         // and waits for a revival
  bool isAtCage = false;       // he has used a cage, and its window is to come
  bool hasMovedStick = false;  // in the tutorial, he has moved the stick
  size_t replayedAnswers = 0;  // answers of the replay so far
};

HeadlessClient::HeadlessClient(const RunOptions& options, Reporter tell, std::function<void()> settle)
    : options(options), reportLine(tell), waitUntilIdle(std::move(settle)), pilot(std::move(tell)) {
  Clock::Set(&clock);
  IsNetworkReachable = [] { return true; };  // the servers are on this machine
  LMDataOcean::raisePriority = false;
  ServiceLog::Take();  // clears the log of the run before
  SceneLauncher::SelectThreadMode = options.threads;
  FrameSyncMgr::battleSeed = options.seed;
  CMapMgr::onlyMap = options.map;
  // Called before each logic frame, on the thread of the battle: fills in the player's input.
  FrameSyncMgr::pilot = [this, replay = options.replay](PlayerInput& input) {
    if (!BattleContext::Get().InBattle()) isOver = false;  // the town: the next battle is a new run
    if (isOver || !BattleContext::Get().InBattle()) return;
    pilot.UpdateStats();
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

void HeadlessClient::Start() {
  RegisterScenes();
  Scenes::Load("Boot");
  RunFrame();
}

void HeadlessClient::Restart() {
  Engine::Quit();
  Start();
}

HeadlessClient::~HeadlessClient() {
  windows = nullptr;
  Engine::Quit();
  FrameSyncMgr::pilot = {};
  FrameSyncMgr::battleSeed = {};
  CMapMgr::onlyMap = {};
  Clock::Set(nullptr);
}

void HeadlessClient::RunFrame() {
  const int64_t length = LogicFrameDelta * int64_t(1'000'000) / options.rendersPerFrame;
  for (int i = 0; i < options.rendersPerFrame; ++i) {
    clock.AdvanceNs(length);
    RenderFrame();
    if (!options.fast) std::this_thread::sleep_until(nextRenderTime += std::chrono::nanoseconds(length));
  }
  TryToReconnect();
}

// Confirms the messages about a lost connection: "try again?", or in a team's battle, that the player is disconnected.
// Then he leaves that battle. They can come at any time, and cover all other windows.
void HeadlessClient::TryToReconnect() {
  constexpr int pause = 100;  // frames: without a server, the same message comes back at once
  if (framesUntilRetry > 0) --framesUntilRetry;
  if (framesUntilRetry > 0 || !App_Panel::Instance().IsWindhwoShowing(PanelType::WindowID_CommonPopPanel)) return;
  Hand other([this] { RenderFrame(); }, 1);  // a second finger, because the first one may hold something
  const auto texts = other.ReadScreen();
  constexpr const char* disconnected = "网络不稳定，游戏已掉线";  // "unstable network, you are disconnected"
  if (!std::ranges::count(texts, CommonText(ECommonText::eText_networkFailed)) &&
      !std::ranges::count(texts, disconnected))
    return;
  try {
    other.Press("确定");  // OK
    framesUntilRetry = pause;
  } catch (const Failure&) {}  // the window is still opening or closing
}

void HeadlessClient::RenderFrame() {
  MLogicCore::RunUntilIdle();
  if (waitUntilIdle) waitUntilIdle();
  Engine::RunFrame();
  MLogicCore::RunUntilIdle();
}

bool HeadlessClient::PlayBattle(const std::function<bool()>& until) {
  constexpr int framesToBuildALevel = 150, patience = 300;  // patience: idle frames
  if (!windows) {
    windows = Make<BattleWindows>(
        options, record.answers, [this] { RenderFrame(); }, reportLine);
  }
  while (windows->result.empty() && !until()) {
    windows->Update();
    RunFrame();
    if (pilot.idleFrames >= patience) {
      reportLine("nothing left to do here");
      windows->result = "stopped";
    }
    if (pilot.frames == framesToBuildALevel && pilot.maps == 0) throw Failure("no level to play in " + options.content);
    if (CGameBoot::IsLobbyState()) windows->result = "lost";  // he was disconnected from a team's battle
    if (Engine::quitRequested || (options.frames > 0 && earlierRuns.frames + pilot.frames >= options.frames))
      windows->result = "stopped";
  }
  isOver = !windows->result.empty();
  return isOver;
}

void HeadlessClient::Collect() {
  const auto collects = [this] {
    try {
      Hand([this] { RenderFrame(); }).Press("领取");  // collect
    } catch (const Failure&) {
      if (!windows->ChooseSkill()) throw;
      return false;  // he rose a level at the very end: first he chooses a skill
    }
    return true;
  };
  while (CGameBoot::IsBattleState() && !collects()) RunFrame();
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  if (!CGameBoot::IsLobbyState()) throw Failure("there is no way back into the town");
  earlierRuns = Result();
  record = {};
  windows = nullptr;
  pilot = Pilot(reportLine);
  pilot.hash = earlierRuns.hash;
  ++*FrameSyncMgr::battleSeed;  // the next run is a different one
}

RunResult HeadlessClient::Result() const {
  RunResult run = earlierRuns;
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
