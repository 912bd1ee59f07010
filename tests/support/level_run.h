// Runs the battle in a small level. Step() runs logic frames. The main core, which shows the battle, is replaced by a
// stand-in: it records the events, and replies as the views would.
#pragma once

#include <chrono>
#include <cmath>
#include <functional>
#include <string>
#include <vector>

#include "battle/combat/entity_data.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/hero_walk.h"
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
#include "config/tables.h"
#include "config/tables/levels.h"
#include "platform/clock.h"
#include "platform/engine/assets.h"
#include "shell/events/views.h"
#include "shell/nodes/bridges.h"
#include "support/config.h"
#include "support/percent.h"
#include "view/creatures/creature_views.h"
#include "view/hero/player_view.h"

using namespace std::chrono_literals;
using Duration = std::chrono::duration<double>;
constexpr Duration logicFrame = 66ms;
// The number of logic frames that take at least this time: Step(500ms) runs 8 frames.
inline int FramesOf(Duration time) {
  constexpr double roundingError = 1e-6;
  return int(std::ceil(time / logicFrame - roundingError));
}

class LevelRun {
 public:
  static constexpr int64_t uin = 7;     // the player's account
  static constexpr int dummy = 119999;  // a monster with 50 HP that does nothing

  // The maps of the run's two levels, which the sample game names. Both get this drawing, with three rooms in a row:
  // the start, a hall with two waves of dummies, and a room with an idol. battle/level/map_writer.h explains the
  // format. Signs on the map:
  //   #  a wall                        d  a dummy of the first wave, and another one of the second wave
  //   =  a door                        D  a dummy of the second wave
  //   f  a tile of the floor           I  the idol, a boss that does nothing
  static constexpr const char *mapA = "Map/Cfg/eChapter/Main1/OldRoad", *mapB = "Map/Cfg/eChapter/Main1/Ruins";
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
    LeaveOutMapsOfSampleGame();
    for (const char* const map : {mapA, mapB}) Assets::AddFile(map, WriteLevelMap(drawing));
    BattleContext::Publish([](BattleContext& run) { run.scene = ESceneState::Battle, run.uin = uin; });
    if (prepare) prepare();
    ConfigMgr::Get().CallDestroy();  // an earlier test may have read other maps, also without a LevelRun
    ConfigMgr::Get().CallAwake();
    FrameSyncMgr::battleSeed = 17;
    core->AttachNode(X2MBridge::InitStaticInstance());  // carries the events to the main core
    constexpr int eventKeys = 200;                      // all events have lower keys, see shell/events/event.h
    for (int key = 1; key < eventKeys; ++key)
      X2MBridge::Instance()->AttachListener(eFakeEventIdDefs(key), mainCore.Get());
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
  // Calls the action as in a team's battle. The action can't run frames: in a team, they come from the battle server.
  template <class Action>
  static void InTeam(Action action) {
    SetTeamBattle();
    action();
    SetTeamBattle(false);
  }
  // Objects only look whether a hero is near when he moves. For a test that puts a hero or an object somewhere.
  static void LetObjectsNotice(Player& hero) { hero.MoveComp->InvokePlayerMove(); }

  CMapMgr& Map() { return *CMapMgr::Get(); }
  WorldMgr& World() { return *WorldMgr::Get(); }
  Player& Hero() { return *World().EntHost(); }

  TSVector2 stick;        // the hero's direction; (0, 0): he stands
  int replyInterval = 1;  // frames between the main core's replies. With more, the device seems slow
  // Runs logic frames. button: the skill button that the player presses in the first of them; 0: none.
  void Step(Duration time, int button = 0) { Step(FramesOf(time), button); }
  void Step(int frames = 1, int button = 0) {
    for (; frames > 0; --frames) {
      GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput({.inputDir = stick, .skillId = std::exchange(button, 0)});
      clock.AdvanceNs(std::chrono::round<std::chrono::nanoseconds>(logicFrame).count());
      GameMgr::Get()->CallUpdate();
      if (++steps % replyInterval == 0) {
        for (const auto& reply : std::exchange(mainCore->replies, {})) reply();
      }
      core->SwapEventQueues();
      core->UpdateEvents();
    }
  }
  void AdvanceClockMs(int ms) { clock.AdvanceNs(int64_t(ms) * 1'000'000); }  // no frame runs meanwhile
  // Runs frames until the test is true. Returns false if that takes longer than the given time or number of frames.
  template <class Test>
  bool StepUntil(Test test, Duration maxTime) {
    return StepUntil(test, FramesOf(maxTime));
  }
  template <class Test>
  bool StepUntil(Test test, int maxFrames = 400) {
    while (!test() && maxFrames-- > 0) Step();
    return test();
  }
  // The hero walks into the hall. There, the monsters of the first wave come.
  void EnterHall() {
    constexpr int hall = 1;
    Step(2);          // the hero starts, and gets his view
    stick = {0, -1};  // the hall lies below the start
    if (!StepUntil([&] { return Map().CurRoomIndex == hall; })) throw Failure("the hero doesn't reach the hall");
    Step(600ms);  // he goes on until the doors have closed behind him
    stick = {};
  }
  static void Stun(Entity& entity) { entity.DataEntity->UpdateDizzy(1); }  // until EndStun()
  static void EndStun(Entity& entity) { entity.DataEntity->UpdateDizzy(-1); }
  static void Kill(Entity& entity) {  // it survives if it can't be hurt at the moment, or comes back to life
    constexpr int moreThanAnyLife = 999999;
    entity.BeHit({.num = moreThanAnyLife});
  }

  // Frees the recorded events, and the views in them, so that long runs don't take more and more memory.
  void ClearEvents() {
    mainCore->events.clear();
    sceneDeletionList.DeleteAll();
  }
  // The events of this type that the main core has got since the last call.
  template <class T>
  std::vector<T> Take() {
    std::vector<T> taken;
    std::erase_if(mainCore->events, [&](const auto& event) {
      const bool matches = event->EventKey() == T::Key;
      if (matches) taken.push_back(event->template As<T>());
      return matches;
    });
    return taken;
  }

 private:
  // The first two levels may have more maps than mapA and mapB, and would draw one of them. A level leaves out a map
  // whose file is empty.
  static void LeaveOutMapsOfSampleGame() {
    for (const int level : {1, 2}) {
      const auto row = CDTMgr::Instance().DT_Stage_Level_Chapter1.GetItemByID(level);
      for (const std::string& map : MapNames(row->sRoomIDs)) Assets::AddFile(CMapMgr::GetMapPath(map), "");
    }
  }
  // The stand-in for the main core. It gives each new entity a view of its class, which the battle asks for some
  // things.
  struct MainCore : Object, IGEventListener {
    std::vector<Ref<BaseEvent>> events;
    std::vector<std::function<void()>> replies;  // that Step() sends

    bool HandleEvent(BaseEvent& event) override {
      events.push_back(Ref(&event));
      if (event.EventKey() == LMEvent_BindView::Key) {
        const auto entity = event.As<LMEvent_BindView>().Entity;
        replies.push_back([entity, view = CreateView(*entity)] { AttachView(*entity, view); });
      }
      return eventPassedOn;
    }
    static Ref<BaseEntityView> CreateView(const BaseEntity& entity) {
      if (entity.TypeEntity == ETypeEntity::Hero) return Make<PlayerView>();
      if (dynamic_cast<const Entity*>(&entity)) return Make<EntityView>();
      return Make<BaseEntityView>();
    }
  };
  int steps = 0;  // frames so far
  ManualClock clock{0};
  const Ref<ObjLogicNode> core = Make<ObjLogicNode>();
  const Ref<MainCore> mainCore = Make<MainCore>();
};
