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

// Answers the windows that a battle opens, by pressing their buttons. This happens between two logic frames, and the
// answers are recorded. So a replay gives them in the same state of the battle.
class WindowAnswerer : public Object, public IGEventListener {
 public:
  // answers: receives the answers of this run. renderFrame: renders a frame without time passing.
  WindowAnswerer(const RunOptions& options, std::vector<RunRecord::Answer>& answers, std::function<void()> renderFrame,
                 HeadlessClient::Reporter reportLine)
      : seed(options.seed),
        replay(options.replay),
        answers(answers),
        renderFrame(std::move(renderFrame)),
        reportLine(std::move(reportLine)) {
    for (const auto key : eventKeys) X2MBridge::Instance()->AttachListener(key, this);
  }
  ~WindowAnswerer() override {
    const auto bridge = X2MBridge::Instance();
    for (const auto key : eventKeys) {
      if (bridge) bridge->DetachListener(key, this);
    }
  }
  std::string runResult;  // "won", "lost" or "stopped"; empty: the run goes on

  int GetPriority(eFakeEventIdDefs) override { return 1; }  // before the battle node, which consumes some events

  bool HandleEvent(BaseEvent& event) override {
    if (event.EventKey() == LMEvent_OnGameOver::Key) {
      runResult = event.As<LMEvent_OnGameOver>().bWin ? "won" : "lost";
    } else if (event.EventKey() == LMEvent_ShowChoose::Key) {  // a new skill is on offer
      SeedOffers();
    } else if (event.EventKey() == LMEvent_L2M_SetPanelShow::Key) {
      const auto& panel = event.As<LMEvent_L2M_SetPanelShow>();
      if (panel.PanelType == PanelType::WindowID_AloneRevive) isDead = panel.Show;
    } else if (event.EventKey() == LMEvent_OnPlalyerOprate::Key) {  // the hero uses a thing in a room
      const auto* const view = MarlGameViewMgr::Get().FindView(event.As<LMEvent_OnPlalyerOprate>().nEntityID);
      const bool isCage = dynamic_cast<const PrisonerCageView*>(view);
      isAtCage |= isCage;
    }
    return eventPassedOn;
  }

  void Update() {
    ++frame;
    // The battle stands still as long as this window is open. isDead remembers to revive the hero.
    App_Panel::Instance().CloseWindow(PanelType::WindowID_AloneRevive);
    if (replay) return ReplayDueAnswers();
    ChooseSkill();
    if (IsOpen(PanelType::WindowID_EventNpc)) TryAnswer(RunRecord::Answer::AcceptOffer);
    if (isAtCage && TryAnswer(RunRecord::Answer::FreeCaptive)) isAtCage = false;
    if (IsOpen(PanelType::WindowID_BattleGuide) && !IsOpen(PanelType::WindowID_Loading)) FollowGuide();
    if (isDead && TryAnswer(RunRecord::Answer::Revive)) isDead = false;
  }

  // Chooses a new skill, as soon as the columns on offer have stopped spinning. False: the window isn't open.
  bool ChooseSkill() {
    constexpr int spinningFrames = 40;
    const bool isOpen = IsOpen(PanelType::WindowID_ChooseSkill);
    skillWindowFrames = isOpen ? skillWindowFrames + 1 : 0;
    if (skillWindowFrames >= spinningFrames && TryAnswer(RunRecord::Answer::LearnSkill)) skillWindowFrames = 0;
    return isOpen;
  }

 private:
  void ReplayDueAnswers() {
    while (replayedAnswers < replay->answers.size() && replay->answers[replayedAnswers].frame <= frame) {
      TryAnswer(replay->answers[replayedAnswers].kind);
      ++replayedAnswers;
    }
  }

  // False: another window covers this one, and has to be answered first.
  bool TryAnswer(RunRecord::Answer::Kind kind) {
    try {
      Perform(kind);
    } catch (const Failure&) { return false; }
    MLogicCore::RunUntilIdle();  // the answer has to reach the battle before the next frame
    if (!replay) answers.push_back({frame, kind});
    return true;
  }

  // In a replay with changed inputs, the window may not be open. Then this does nothing.
  void Perform(RunRecord::Answer::Kind kind) {
    Hand hand(renderFrame);
    switch (kind) {
      case RunRecord::Answer::Revive:
        reportLine("dead, and back again");
        X2LBridge::Post(MLEvent_AloneRevive{.OptType = MLEvent_AloneRevive::revive});
        break;
      case RunRecord::Answer::LearnSkill: LearnFirstSkill(hand); break;
      case RunRecord::Answer::AcceptOffer: {
        const auto offers = ComponentsIn<UISliderEffectEvent_Panel>(PanelType::WindowID_EventNpc);
        if (offers.empty()) break;
        hand.Press(offers[0]->GetNode());
        reportLine("bargains");
        break;
      }
      case RunRecord::Answer::FreeCaptive: {
        constexpr const char* ok = "确定";
        if (!std::ranges::count(hand.ReadScreen(), ok)) break;
        hand.Press(ok);
        reportLine("opens the cage");
        break;
      }
    }
  }

  // Learns the skill of the first column that has one.
  void LearnFirstSkill(Hand& hand) {
    for (const auto* const column : ComponentsIn<SkillSelectColumnPanel>(PanelType::WindowID_ChooseSkill)) {
      const int skill = column->OfferedSkill();
      if (skill == 0) continue;
      hand.Press(column->list[0].GetNode());  // a press on any cell of the column shows its button
      const auto row = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(skill);
      reportLine(Format("learns {0}", row ? std::string(row->sSkillName) : std::to_string(skill)));
      SeedOffers();  // the button may bring the next offer at once
      hand.Press(column->skillbutton->GetNode());
      return;
    }
  }

  // The tutorial: the player drags the stick once, and later presses the buttons that the guide shows. The battle
  // stands still until he has pressed them.
  void FollowGuide() try {
    const auto& buttons = *MarlGameViewMgr::Get().SkillButtons;
    const EBattleGuideStep step = BattleGuideManager::Instance().GetCurGuideStep();
    const bool isPaused = GameMgr::PauseGame();
    if (step == EBattleGuideStep::EGuide_ControlJoyStick) {
      if (!hasMovedStick) Hand(renderFrame).Drag(buttons.GetNode().Parent()->Child("joyStick"), {40, 0});
      hasMovedStick = true;
    } else if (isPaused) {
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
  void SeedOffers() { LocalRandom::Seed(seed + uint64_t(++offerCount)); }

  static constexpr eFakeEventIdDefs eventKeys[] = {LMEvent_OnGameOver::Key, LMEvent_ShowChoose::Key,
                                                   LMEvent_L2M_SetPanelShow::Key, LMEvent_OnPlalyerOprate::Key};
  const uint64_t seed;
  const RunRecord* const replay;  // gives the answers of this record; null: answers the windows as they open
  std::vector<RunRecord::Answer>& answers;
  const std::function<void()> renderFrame;
  const HeadlessClient::Reporter reportLine;
  int frame = 0;               // logic frames of this run so far
  int offerCount = 0;          // how often SeedOffers() was called
  int skillWindowFrames = 0;   // frames since the window with the skills has opened
  bool isDead = false;         // the hero waits for a revival
  bool isAtCage = false;       // the hero has used a cage, and the window that frees its captive is to come
  bool hasMovedStick = false;  // in the tutorial
  size_t replayedAnswers = 0;  // answers of `replay` that were given
};

HeadlessClient::HeadlessClient(const RunOptions& options, Reporter reportLine, std::function<void()> waitUntilIdle)
    : options(options), reportLine(reportLine), waitUntilIdle(std::move(waitUntilIdle)), pilot(std::move(reportLine)) {
  Clock::Set(&clock);
  IsNetworkReachable = [] { return true; };   // the servers are on this machine
  LMDataOcean::raisePriority = false;         // others may use this machine, too
  Build::platform = Build::Platform::Editor;  // a development build, which sends nothing to the analytics
  UpdateConfig::skipDataTableUpdate = !options.fromTheFirstScreen;  // without a server, there are no newer tables
  ServiceLog::Take();                                               // clears the log of the run before
  SceneLauncher::SelectThreadMode = options.threads;
  FrameSyncMgr::battleSeed = options.seed;
  CGameBoot::Randoms().Seed(options.seed);
  CMapMgr::onlyMap = options.map;
  // Called before each logic frame of a battle or of the town, on the logic core's thread: sets the player's input.
  FrameSyncMgr::pilot = [this, replay = options.replay](PlayerInput& input) {
    if (!BattleContext::Get().InBattle()) {
      isOver = false;  // the next battle is a new run
      return;
    }
    if (isOver) return;
    pilot.UpdateStats();
    if (!replay) {
      pilot.Play(input);
    } else if (record.inputs.size() < replay->inputs.size()) {
      input = replay->inputs[record.inputs.size()];
    }
    record.inputs.push_back(input);
  };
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
  windowAnswerer = nullptr;
  Engine::Quit();
  FrameSyncMgr::pilot = {};
  FrameSyncMgr::battleSeed = {};
  CMapMgr::onlyMap = {};
  Clock::Set(nullptr);
}

void HeadlessClient::RunFrame() {
  constexpr int64_t nsPerMs = 1'000'000;
  const int64_t renderedFrameNs = LogicFrameDelta * nsPerMs / options.rendersPerFrame;
  for (int i = 0; i < options.rendersPerFrame; ++i) {
    clock.AdvanceNs(renderedFrameNs);
    RenderFrame();
    if (options.fast) continue;
    nextRenderTime += std::chrono::nanoseconds(renderedFrameNs);
    std::this_thread::sleep_until(nextRenderTime);
  }
  TryToReconnect();
}

// Confirms the messages about a lost connection: "try again?", or in a team's battle, that the player is disconnected.
// Then he leaves that battle. They can come at any time, and cover all other windows.
void HeadlessClient::TryToReconnect() {
  constexpr int pauseFrames = 100;  // without a server, the same message comes back at once
  if (framesUntilRetry > 0) --framesUntilRetry;
  if (framesUntilRetry > 0 || !App_Panel::Instance().IsWindhwoShowing(PanelType::WindowID_CommonPopPanel)) return;
  Hand secondFinger([this] { RenderFrame(); }, 1);  // the first finger may hold something
  const auto texts = secondFinger.ReadScreen();
  constexpr const char* disconnected = "网络不稳定，游戏已掉线";  // "unstable network, you are disconnected"
  const bool isAboutConnection = std::ranges::count(texts, CommonText(ECommonText::eText_networkFailed)) > 0 ||
                                 std::ranges::count(texts, disconnected) > 0;
  if (!isAboutConnection) return;
  try {
    secondFinger.Press("确定");  // OK
    framesUntilRetry = pauseFrames;
  } catch (const Failure&) {}  // the window is still opening or closing
}

void HeadlessClient::RenderFrame() {
  MLogicCore::RunUntilIdle();
  if (waitUntilIdle) waitUntilIdle();
  Engine::RunFrame();
  MLogicCore::RunUntilIdle();
}

bool HeadlessClient::PlayBattle(const std::function<bool()>& until) {
  constexpr int maxBuildFrames = 150;  // within which the first map has to be there
  constexpr int maxIdleFrames = 300;
  if (!windowAnswerer) {
    windowAnswerer = Make<WindowAnswerer>(
        options, record.answers, [this] { RenderFrame(); }, reportLine);
  }
  std::string& result = windowAnswerer->runResult;
  while (result.empty() && !until()) {
    windowAnswerer->Update();
    RunFrame();
    if (pilot.idleFrames >= maxIdleFrames) {
      reportLine("nothing left to do here");
      result = "stopped";
    }
    if (pilot.frames == maxBuildFrames && pilot.maps == 0) throw Failure("no level to play in " + options.content);
    if (CGameBoot::IsLobbyState()) result = "lost";  // he was disconnected from a team's battle
    const bool isLimitReached = options.frames > 0 && earlierRuns.frames + pilot.frames >= options.frames;
    if (Engine::quitRequested || isLimitReached) result = "stopped";
  }
  isOver = !result.empty();
  return isOver;
}

void HeadlessClient::Collect() {
  const auto pressCollect = [this] {  // false: a choice of a new skill covers the button
    try {
      Hand([this] { RenderFrame(); }).Press("领取");  // collect
    } catch (const Failure&) {
      if (!windowAnswerer->ChooseSkill()) throw;
      return false;  // the hero has reached a level at the very end
    }
    return true;
  };
  while (CGameBoot::IsBattleState() && !pressCollect()) RunFrame();
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  if (!CGameBoot::IsLobbyState()) throw Failure("there is no way back into the town");
  // Prepare for the next run.
  earlierRuns = Result();
  record = {};
  windowAnswerer = nullptr;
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
  if (windowAnswerer) {
    run.result = windowAnswerer->runResult;
    run.record = record;
  }
  return run;
}
