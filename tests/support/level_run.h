// Runs the battle in a small level. Step() runs a logic frame. In place of the main core, which shows the battle, there
// is a stand-in that records the events and answers them.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "battle/entity/ai_entity.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/map_writer.h"
#include "battle/sync/frame_sync_mgr.h"
#include "battle/sync/input_mgr.h"
#include "battle/world/battle_context.h"
#include "battle/world/config_mgr.h"
#include "battle/world/game_mgr.h"
#include "battle/world/world_mgr.h"
#include "boot/cores/l_battle_logic.h"
#include "platform/clock.h"
#include "platform/engine/assets.h"
#include "shell/events/views.h"
#include "shell/nodes/bridges.h"
#include "support/config.h"
#include "view/creatures/creature_views.h"
#include "view/hero/player_view.h"

class LevelRun {
 public:
  // Both levels of the run have this map, with three rooms in a row: the start, a hall with two waves of dummies, and a
  // room with an idol.
  static constexpr const char *mapA = "Map/Cfg/eChapter/Main1/OldRoad", *mapB = "Map/Cfg/eChapter/Main1/Ruins";
  // battle/level/map_writer.h explains the format.
  static constexpr const char* drawing = R"(
# 10000
= 10502
f 10100
d 119999 119999
D 0 119999
I 150999
grid 0 0 1 3
room start 0 1 1 9 9
room hall 1 1 12 9 9
room boss 3 1 23 9 9
map

 #########
 #.......#
 #.......#
 #.......#
 #...f...#
 #.......#
 #.......#
 #.......#
 ##=....##
  #.....#
  #.....#
 ##=....##
 #.......#
 #.......#
 #.......#
 #.d...D.#
 #.......#
 #.......#
 #.......#
 ##=....##
  #.....#
  #.....#
 ##=....##
 #.......#
 #.......#
 #.......#
 #.......#
 #.......#
 #...I...#
 #.......#
 #########
)";

  // prepare: called before the battle begins; may change BattleContext and the maps.
  explicit LevelRun(std::function<void()> prepare = {}) {
    Clock::Set(&clock);
    LoadSampleGame();
    for (const char* const map : {mapA, mapB}) Assets::AddFile(map, WriteLevelMap(drawing));
    BattleContext::Publish([](BattleContext& run) { run.scene = ESceneState::Battle, run.uin = 7; });
    if (prepare) prepare();
    ConfigMgr::Get().CallDestroy();  // an earlier test may have read other maps
    ConfigMgr::Get().CallAwake();
    FrameSyncMgr::battleSeed = 17;
    core->AttachNode(X2MBridge::InitStaticInstance());
    for (int key = 1; key < 200; ++key) X2MBridge::Instance()->AttachListener(eFakeEventIdDefs(key), mainCore.Get());
    GameMgr::Instance()->CallAwake();
    GameMgr::Instance()->CallStart();
  }
  ~LevelRun() {
    GameMgr::Instance()->CallDestroy();
    ConfigMgr::Get().CallDestroy();
    X2MBridge::ShutdownStaticInstance();
    FrameSyncMgr::battleSeed.reset();
    BattleContext::Publish([](BattleContext& run) { run = {}; });
    Clock::Set(nullptr);
  }

  // Changes the settings of the run as if it had begun with them.
  static void ChangeContext(const std::function<void(BattleContext& run)>& change) {
    BattleContext::Publish(change);
    BattleContext::Begin();
  }
  static void SetTeamBattle(bool team = true) {
    ChangeContext([team](BattleContext& run) { run.isTeamBattle = team; });
  }

  CMapMgr& Map() { return *CMapMgr::Get(); }
  WorldMgr& World() { return *WorldMgr::Get(); }
  Player& Hero() { return *World().EntHost(); }

  TSVector2 stick;                             // the hero's direction; (0, 0): he stands
  int replyInterval = 1;                       // frames until the main core answers; larger: a slow device
  void Step(int frames = 1, int button = 0) {  // button: pressed in the first of these frames; 0: none
    for (; frames > 0; --frames) {
      GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput({.inputDir = stick, .skillId = std::exchange(button, 0)});
      clock.AdvanceNs(66'000'000);
      GameMgr::Get()->CallUpdate();
      if (++steps % replyInterval == 0) {
        for (const auto& answer : std::exchange(mainCore->replies, {})) answer();
      }
      core->SwapEventQueues();
      core->UpdateEvents();
    }
  }
  void AdvanceClockMs(int ms) { clock.AdvanceNs(int64_t(ms) * 1'000'000); }  // no frame runs meanwhile
  template <class Test>
  bool StepUntil(Test test, int most = 400) {  // false: still not after `most` frames
    while (!test() && most-- > 0) Step();
    return test();
  }
  void EnterHall() {  // and waits until the monsters are there
    Step(2);
    stick = {0, -1};
    StepUntil([&] { return Map().CurRoomIndex == 1; });
    Step(10);
    stick = {};
  }
  static void Kill(Entity& entity) { entity.BeHit({.num = 999999}); }

  void ClearEvents() {  // frees the recorded events, so that long runs don't take more and more memory
    mainCore->events.clear();
    sceneDeletionList.DeleteAll();
  }
  // The events of this type since the last call.
  template <class T>
  std::vector<T> Take() {
    std::vector<T> found;
    std::erase_if(mainCore->events, [&](const auto& event) {
      const bool isIt = event->EventKey() == T::Key;
      if (isIt) found.push_back(event->template As<T>());
      return isIt;
    });
    return found;
  }

 private:
  // The stand-in for the main core.
  struct MainCore : Object, IGEventListener {
    std::vector<Ref<BaseEvent>> events;
    std::vector<std::function<void()>> replies;  // that Step() sends

    bool HandleEvent(BaseEvent& event) override {
      events.push_back(Ref(&event));
      if (event.EventKey() == LMEvent_BindView::Key) {
        const auto entity = event.As<LMEvent_BindView>().Entity;
        replies.push_back([entity, view = CreateView(*entity)] { AttachView(*entity, view); });
      }
      return false;
    }
    static Ref<BaseEntityView> CreateView(const BaseEntity& entity) {
      if (entity.TypeEntity == ETypeEntity::Hero) return Make<PlayerView>();
      if (dynamic_cast<const Entity*>(&entity)) return Make<EntityView>();
      return Make<BaseEntityView>();
    }
  };
  int steps = 0;
  ManualClock clock{0};
  const Ref<ObjLogicNode> core = Make<ObjLogicNode>();
  const Ref<MainCore> mainCore = Make<MainCore>();
};
