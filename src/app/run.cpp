#include "app/run.h"

#include <chrono>
#include <thread>

#include "app/pilot.h"
#include "battle/skill/hero_skill_random.h"
#include "battle/world/frame_sync_mgr.h"
#include "battle/world/frame_time.h"
#include "config/data_table_mgr.h"
#include "core/config/frame_application.h"
#include "lobby/lobby_services.h"
#include "net/battle_module.h"
#include "platform/clock.h"
#include "platform/engine/assets.h"
#include "platform/engine/console.h"
#include "platform/engine/engine.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "proto/weapon.h"
#include "shell/app/game_boot.h"
#include "shell/app/launchers.h"
#include "shell/nodes/m_logic_core.h"
#include "ui/framework/app_panel.h"

std::string RunResult::ToString() const {
  char text[17];
  std::snprintf(text, sizeof text, "%016llx", static_cast<unsigned long long>(hash));
  return Format("result={0} maps={1} frames={2} kills={3} gold={4} hash={5}", result, maps, frames, kills, gold, text);
}

namespace {

// Who plays, and what he takes along.
class SamplePlayer : public LobbyServices {
 public:
  SamplePlayer() {
    Set(this);
    const auto luggage = Make<TMsgReqSetWeapon>();
    for (const int id : {90001, 80001}) {  // the last one is in his hand
      const auto weapon = Make<TWeapon>();
      weapon->iWeaponID = id;
      luggage->vecWeapon.push_back(weapon);
    }
    Battle_Module::WeaponsSingle.Set(luggage);
  }
  ~SamplePlayer() override { Set(nullptr); }
  int64_t Uin() override { return 1; }
};

// Answers the windows that a battle opens.
class Windows : public Object, public IGEventListener {
 public:
  explicit Windows(std::function<void(const std::string&)> tell) : tell(std::move(tell)) {
    for (const auto key : keys) X2MBridge::Instance()->AttachListener(key, this);
  }
  ~Windows() override {
    const auto bridge = X2MBridge::Instance();
    for (const auto key : keys) {
      if (bridge) bridge->DetachListener(key, this);
    }
  }
  std::string result;

  bool HandleEvent(BaseEvent& event) override {
    if (event.EventKey() == LMEvent_OnGameOver::Key) {
      result = event.As<LMEvent_OnGameOver>().bWin ? "won" : "lost";
    } else if (event.EventKey() == LMEvent_ShowChoose::Key) {
      ChooseSkill();
    } else if (event.EventKey() == LMEvent_L2M_SetPanelShow::Key) {
      const auto& panel = event.As<LMEvent_L2M_SetPanelShow>();
      if (panel.PanelType == PanelType::WindowID_AloneRevive && panel.Show) {
        tell("dead, and back again");
        X2LBridge::Post(MLEvent_AloneRevive{.OptType = 1});
      }
    }
    return false;
  }

 private:
  void ChooseSkill() {
    const auto offered = CHeroSkillRandom::Instance().GetSkill9();
    if (offered.empty()) return;
    tell(Format("skill {0}", offered[0]));
    X2LBridge::Post(MLEvent_AddSkill{.skillID = offered[0]});
  }

  static constexpr eFakeEventIdDefs keys[] = {LMEvent_OnGameOver::Key, LMEvent_ShowChoose::Key,
                                              LMEvent_L2M_SetPanelShow::Key};
  std::function<void(const std::string&)> tell;
};

// The client with a clock that moves one logic frame at a time, so that a run does not depend on the machine's haste.
class Client {
 public:
  Client(const RunOptions& options, std::function<void(const std::string&)> tell)
      : fast(options.fast), pilot(tell), start(std::chrono::steady_clock::now()) {
    Clock::Set(&clock);
    LMDataOcean::restWhenIdle = true;
    SceneLauncher::SelectThreadMode = options.threads;
    FrameSyncMgr::battleSeed = options.seed;
    FrameSyncMgr::pilot = [this](PlayerInput& input) { pilot.Play(input); };
    CGameBoot::Randoms().Seed(options.seed);
    DataTableMgr::Instance().Init(false);
    ListScenes();
    Scenes::Load("Boot");
    Frame();
    Node::Find("NetWorkMgr")->Destroy();  // nobody to talk to
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching()) Frame();
  }
  ~Client() {
    Engine::Quit();
    FrameSyncMgr::pilot = {};
    FrameSyncMgr::battleSeed = {};
    Clock::Set(nullptr);
  }
  void Frame() {
    constexpr int64_t length = LogicFrameDelta * int64_t(1'000'000);
    clock.Advance(length);
    MLogicCore::Settle();
    Engine::Frame();
    MLogicCore::Settle();
    if (!fast) std::this_thread::sleep_until(start += std::chrono::nanoseconds(length));
  }
  const Pilot& Played() const { return pilot; }

 private:
  const bool fast;
  SamplePlayer player;
  ManualClock clock{0};
  Pilot pilot;
  std::chrono::steady_clock::time_point start;
};

}  // namespace

RunResult PlayRun(const RunOptions& options, std::function<void(const std::string&)> tell) {
  Assets::SetRoot(options.content);
  if (!Assets::Bytes(FrameApplication::DATATABLE_FILE_PATH_LOCAL)) throw Failure("no game in " + options.content);
  Client client(options, tell);
  RunResult run{.result = "stopped"};
  {
    const auto windows = Make<Windows>(tell);
    const auto goesOn = [&] { return options.frames == 0 || client.Played().frames < options.frames; };
    while (windows->result.empty() && goesOn()) client.Frame();
    if (!windows->result.empty()) run.result = windows->result;
  }
  const Pilot& pilot = client.Played();
  run.maps = pilot.maps;
  run.frames = pilot.frames;
  run.kills = pilot.kills;
  run.gold = pilot.gold;
  run.hash = pilot.hash;
  return run;
}
