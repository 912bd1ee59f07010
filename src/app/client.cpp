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

// Answers the windows that a battle opens, by their own buttons. It does so between two frames, so that it finds the
// battle in the same state when the run is played again.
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
  std::string result;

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
    Choose();
    if (Open(PanelType::WindowID_EventNpc)) Answer(RunRecord::Answer::Bargain);
    if (isAtCage && Answer(RunRecord::Answer::Free)) isAtCage = false;
    if (Open(PanelType::WindowID_BattleGuide) && !Open(PanelType::WindowID_Loading)) FollowGuide();
    if (isDead && Answer(RunRecord::Answer::Live)) isDead = false;
  }

  bool Choose() {              // a skill; false when nobody asks
    constexpr int spins = 40;  // frames: then the columns stand still, however many pictures a device shows
    const bool isAsked = Open(PanelType::WindowID_ChooseSkill);
    chooseFor = isAsked ? chooseFor + 1 : 0;
    if (chooseFor >= spins && Answer(RunRecord::Answer::Learn)) chooseFor = 0;
    return isAsked;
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

  // A new player tries the stick once, before he is shown it, and later presses the buttons that he is shown. The
  // battle stands still until he does.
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
  } catch (const Failure&) {}  // he is asked something else first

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
  std::vector<RunRecord::Answer>& answers;
  const std::function<void()> picture;  // the time stands still meanwhile
  const std::function<void(const std::string&)> tell;
  int frame = 0, chooseFor = 0, offers = 0;
  bool isDead = false, isAtCage = false, triesStick = false;
  size_t sent = 0;
};

Client::Client(const RunOptions& options, Tell tell, std::function<void()> settle)
    : options(options), tell(tell), settle(std::move(settle)), pilot(std::move(tell)) {
  Clock::Set(&clock);
  IsNetworkReachable = [] { return true; };  // his servers are on this machine
  LMDataOcean::raisePriority = false;
  Requests::Take();  // those of the run before
  SceneLauncher::SelectThreadMode = options.threads;
  FrameSyncMgr::battleSeed = options.seed;
  CMapMgr::onlyMap = options.map;
  FrameSyncMgr::pilot = [this, replay = options.replay](PlayerInput& input) {
    if (!BattleRun::Get().InBattle()) isOver = false;  // the town's frames do not count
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
  UpdateConfig::skipDataTableUpdate = !options.fromTheFirstScreen;  // nobody to ask for them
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
    clock.Advance(length);
    Picture();
    if (!options.fast) std::this_thread::sleep_until(start += std::chrono::nanoseconds(length));
  }
  TryToReconnect();
}

// Whatever he does: the question whether to try again lies in front of everything, and so does the word that a battle's
// server has turned him out.
void Client::TryToReconnect() {
  constexpr int pause = 100;  // frames: as long as the server is away, it asks again at once
  if (untilRetry > 0) --untilRetry;
  if (untilRetry > 0 || !App_Panel::Instance().IsWindhwoShowing(PanelType::WindowID_CommonPopPanel)) return;
  Hand other([this] { Picture(); }, 1);  // the first finger may hold something
  const auto texts = other.Read();
  if (!std::ranges::count(texts, CommonText(ECommonText::eText_networkFailed)) &&
      !std::ranges::count(texts, "网络不稳定，游戏已掉线"))
    return;
  try {
    other.Press("确定");
    untilRetry = pause;
  } catch (const Failure&) {}  // it is still on its way in or out
}

void Client::Picture() {
  MLogicCore::Settle();
  if (settle) settle();
  Engine::Frame();
  MLogicCore::Settle();
}

bool Client::Fight(const std::function<bool()>& until) {
  constexpr int framesToBuildALevel = 150, patience = 300;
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
    if (CGameBoot::IsLobbyState()) windows->result = "lost";  // he was turned out
    if (Engine::quitRequested || (options.frames > 0 && before.frames + pilot.frames >= options.frames))
      windows->result = "stopped";
  }
  isOver = !windows->result.empty();
  return isOver;
}

void Client::Collect() {
  const auto collects = [this] {
    try {
      Hand([this] { Picture(); }).Press("领取");
    } catch (const Failure&) {
      if (!windows->Choose()) throw;
      return false;  // who has risen in his last moment is asked before he sees what he has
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
  ++*FrameSyncMgr::battleSeed;  // the next run is another one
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
