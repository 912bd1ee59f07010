#include "support/level_run.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "battle/entity/animator.h"
#include "battle/entity/assist_entity.h"
#include "battle/level/room_fight.h"
#include "battle/level/room_instance.h"
#include "battle/level/way_finding.h"
#include "battle/objects/pickups.h"
#include "battle/objects/portal.h"
#include "battle/objects/room_objects.h"
#include "battle/objects/walls_and_doors.h"
#include "battle/world/battle_data.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "config/tables.h"
#include "config/tables/levels.h"
#include "platform/engine/assets.h"
#include "shell/app/layers.h"
#include "shell/events/battle.h"
#include "shell/events/effects.h"
#include "shell/events/rooms.h"
#include "shell/events/views.h"
#include "shell/events/windows.h"
#include "view/controls/skill_btns.h"

namespace {

using namespace std::literals;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

std::vector<ERoomState> TakeRoomStates(LevelRun& run) {
  std::vector<ERoomState> states;
  for (const auto& event : run.Take<LMEvent_RoomStateChange>()) states.push_back(event.roomState);
  return states;
}
std::vector<int> TakeSounds(LevelRun& run) {
  std::vector<int> sounds;
  for (const auto& event : run.Take<LMEvent_L2M_PlaySound>()) sounds.push_back(event.SoundId);
  return sounds;
}

// Records the events of the map, with the number that comes along, such as "PassRoom 3".
struct MapEventLog : Object {
  explicit MapEventLog(CMapMgr& map) {
    for (const char* const key : {QVMapEvent::PassRoom, QVMapEvent::EnterBossRoom, QVMapEvent::EnterNewRoom})
      map.AddEvent(key, {this, &MapEventLog::OnEvent});
  }
  void OnEvent(const std::string& key, int, const EventArgs& args) {
    events.push_back(args.empty() || !args[0].Is<int>() ? key : key + " " + std::to_string(args[0].As<int>()));
  }
  std::vector<std::string> events;
};

// Plays a map from its start room to the portal, and checks in which frame each thing happens.
void PlayMap(LevelRun& run) {
  CMapMgr& map = run.Map();
  const auto news = Make<MapEventLog>(map);
  const auto isAt = [&](double z) {
    const TSVector place = run.Hero().Position();
    EXPECT_EQ(place.x, 5);
    EXPECT_NEAR(place.z.ToFloat(), z, 0.001);
  };
  run.Hero().MoveSpd = 5;
  run.stick = {0, -1};
  run.Step(50);  // the hero appears, and doesn't walk yet
  EXPECT_EQ(run.Hero().Position(), (TSVector{5, 0, -5}));
  EXPECT_EQ(run.Hero().transform->GetAngle(), 180);

  // Into the hall, whose doors close behind him.
  run.Step(23);
  EXPECT_EQ(map.CurRoomIndex, 0);
  TakeSounds(run), TakeRoomStates(run);
  run.Step();
  isAt(-12.92);
  run.stick = {};
  ASSERT_EQ(map.CurRoomIndex, 1);
  run.Step();
  EXPECT_THAT(TakeSounds(run), Contains(20030));  // of the doors
  EXPECT_THAT(TakeRoomStates(run), ElementsAre(ERoomState::eFight));
  const Ref<CRoomInstance> start = map.GetRoomInsts()[0], hall = map.GetRoomInsts()[1], lair = map.GetRoomInsts()[2];
  ASSERT_THAT(hall->doorList, SizeIs(2));
  for (const auto& door : hall->doorList) EXPECT_EQ(door->GoLogic->Layer(), CLayerMgr::Stone);
  EXPECT_TRUE(start->Hidden && lair->Hidden && !hall->Hidden);
  EXPECT_EQ(lair->GetBossEntity()->GoLogic->Layer(), CLayerMgr::Hide);
  const auto walls = run.World().GetEntities<CRoomObjGoodEntity10000>(10000);
  EXPECT_FALSE(walls.empty());
  for (const auto* const wall : walls)
    EXPECT_EQ(wall->GoLogic->Layer(), CLayerMgr::MapOutWall);  // nobody leaves the map

  // Two waves.
  run.Step();
  ASSERT_THAT(hall->GetCurRoomMonsters(), SizeIs(1));
  run.Kill(*hall->GetCurRoomMonsters()[0]);
  ASSERT_TRUE(run.StepUntil([&] { return hall->GetCurRoomMonsterCount() == 2; }));
  EXPECT_EQ(hall->RoomState(), ERoomState::eFight);
  run.Step(2);
  const FP gold = run.Hero().BattleData().GetGold();
  for (const auto& monster : hall->GetCurRoomMonsters()) run.Kill(*monster);
  ASSERT_TRUE(run.StepUntil([&] { return hall->RoomState() == ERoomState::ePassed; }));
  run.Step(100);
  EXPECT_GT(run.Hero().BattleData().GetGold(), gold);
  EXPECT_FALSE(lair->Hidden);
  EXPECT_NE(lair->GetBossEntity()->GoLogic->Layer(), CLayerMgr::Hide);
  EXPECT_EQ(hall->doorList[0]->GoLogic->Layer(), CLayerMgr::Hide);

  // The boss is shown first.
  run.stick = {0, -1};
  run.Step(32);
  EXPECT_EQ(map.CurRoomIndex, 1);
  run.Step();
  isAt(-23.81);
  ASSERT_EQ(map.CurRoomIndex, 2);
  EXPECT_TRUE(run.World().PauseAction());
  run.Step(74);
  EXPECT_TRUE(run.World().PauseAction());
  run.stick = {};
  run.Step();
  EXPECT_FALSE(run.World().PauseAction());

  // His end is shown, too. Meanwhile, the portal opens.
  run.Kill(*lair->GetBossEntity());
  run.Step(45);
  EXPECT_EQ(lair->RoomState(), ERoomState::eFight);
  run.Step();
  EXPECT_EQ(lair->RoomState(), ERoomState::ePassed);
  EXPECT_THAT(news->events, ElementsAre("EnterNewRoom", "PassRoom 3", "EnterBossRoom", "EnterNewRoom", "PassRoom 2"));
  const auto portals = run.World().GetEntities<CRoomObjGoodEntity10501>(10501);
  ASSERT_EQ(portals.size(), 1u);
  EXPECT_EQ(portals[0]->Position(), (TSVector{5, 0, -27}));
  run.stick = {0, -1};
  run.Step(29);
  isAt(-23.81);
  run.Step(3);
  EXPECT_NE(run.Hero().GetSkillBtnState(), SkillBtnState::ePortal);
  run.Step();
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::ePortal);
  EXPECT_EQ(run.Hero().OptTarget.Get(), portals[0]);
  run.stick = {};
}

// The hero walks when a boss's entrance begins, and uses a skill when the boss dies.
TEST(LevelRun, NobodyRunsOnTheSpotWhileABossIsShown) {
  LevelRun run;
  run.EnterHall();
  const auto hall = run.Map().GetRoomInsts()[1], lair = run.Map().GetRoomInsts()[2];
  run.StepUntil([&] {
    for (const auto& monster : hall->GetCurRoomMonsters()) run.Kill(*monster);
    return hall->RoomState() == ERoomState::ePassed;
  });
  const auto runs = [&] {
    int frames = 0;
    for (; run.World().PauseAction(); run.Step()) frames += run.Hero().AnimComp->AniFSMMachine->CurStateName() == "Run";
    return frames;
  };
  run.stick = {0, -1};
  ASSERT_TRUE(run.StepUntil([&] { return run.World().PauseAction(); }));
  EXPECT_EQ(runs(), 0);
  run.Step(5);
  EXPECT_EQ(run.Hero().AnimComp->AniFSMMachine->CurStateName(), "Run");
  run.Step(1, SkillBtns::ActiveSkill);
  run.Step(3);
  run.Kill(*lair->GetBossEntity());
  ASSERT_TRUE(run.World().PauseAction());
  EXPECT_EQ(runs(), 0);
}

// Otherwise he would keep the pose until his first attack.
TEST(LevelRun, ABossLeavesThePoseOfHisEntranceWhenHisFightBegins) {
  LevelRun run;
  run.EnterHall();
  const Ref<CRoomInstance> hall = run.Map().GetRoomInsts()[1];
  const Ref<MonsterEntity> boss(run.Map().GetRoomInsts()[2]->GetBossEntity());
  run.StepUntil([&] {
    for (const auto& monster : hall->GetCurRoomMonsters()) run.Kill(*monster);
    return hall->RoomState() == ERoomState::ePassed;
  });
  auto clip = [&, last = std::string()]() mutable {
    for (const auto& event : run.Take<LMEvent_AniPlay>()) {
      if (event.EntView.Get() == boss->BaseEntView.Get()) last = event.AniName;
    }
    return last;
  };
  run.stick = {0, -1};
  ASSERT_TRUE(run.StepUntil([&] { return run.World().PauseAction(); }));
  run.Step(10);
  EXPECT_EQ(clip(), "Skill06");
  ASSERT_TRUE(run.StepUntil([&] { return !run.World().PauseAction(); }));
  run.Step();
  EXPECT_EQ(clip(), "Idle");
}

TEST(LevelRun, GoesFromMapToMapAndIsWon) {
  LevelRun run;
  CMapMgr& map = run.Map();
  EXPECT_EQ(map.MapName, "OldRoad");
  EXPECT_EQ(std::tuple(map.CurMapIndex, map.ThemeID, map.CurRoomIndex), std::tuple(1, 1, 0));
  PlayMap(run);
  std::vector<int> walls;
  for (const auto& event : run.Take<LMEvent_BindView>()) {
    if (const auto* const wall = dynamic_cast<CRoomObjGoodEntity10000*>(event.Entity.Get()))
      walls.push_back(wall->RandWallSpriteIndex);
  }
  ASSERT_THAT(walls, SizeIs(84));
  EXPECT_THAT(std::vector(walls.begin(), walls.begin() + 6), ElementsAre(0, 0, 0, 1, 0, 1));

  // This monster belongs to no room, but goes, too.
  run.World().CreateEntity<MonsterEntity>(119999, {5, 0, -14}, Rotation::identity);
  run.Take<LMEvent_ShowLoading>();
  run.Step(10, SkillBtns::Interaction);  // uses the portal
  EXPECT_THAT(run.Take<LMEvent_ShowLoading>(), IsEmpty());
  std::vector<Ref<BaseEntity>> old;
  run.World().ForEachEntity([&](BaseEntity& entity) {
    if (&entity != &run.Hero()) old.push_back(Ref(&entity));
  });
  run.Step();
  EXPECT_THAT(run.Take<LMEvent_ShowLoading>(), SizeIs(2));  // shown, and hidden again
  EXPECT_EQ(map.MapName, "Ruins");
  EXPECT_EQ(std::pair(map.CurStage(), map.CurLayer()), std::pair(1, 2));
  for (const auto& entity : old) EXPECT_TRUE(entity->IsDisposed()) << entity->ToString();
  EXPECT_FALSE(run.Hero().OptTarget);

  PlayMap(run);
  map.CurMapIndex = CDTMgr::Instance().DT_Stage_Level_Chapter1.Max_Level;
  run.Take<LMEvent_ShowLoading>();
  run.Take<LMEvent_OnGameOver>();
  run.Step(10, SkillBtns::Interaction);
  EXPECT_THAT(run.Take<LMEvent_OnGameOver>(), IsEmpty());
  run.Step();
  const auto over = run.Take<LMEvent_OnGameOver>();
  ASSERT_THAT(over, SizeIs(1));
  EXPECT_TRUE(over[0].bWin && over[0].ShowOverPanel);
  EXPECT_THAT(run.Take<LMEvent_ShowLoading>(), IsEmpty());
}

// --- the tutorial

TEST(LevelRun, GuidesANewPlayerThroughHisFirstMap) {
  LevelRun run([] { BattleContext::Publish([](BattleContext& run) { run.isTutorial = true; }); });
  using enum EBattleGuideStep;
  const auto shown = [&] {
    std::vector<std::pair<EBattleGuideStep, int>> steps;
    for (const auto& event : run.Take<LMEvent_BattleGuideStep>()) steps.push_back({event.guideStep, event.curSubStep});
    return steps;
  };
  const auto enter = [&](TSVector place) {
    run.Hero().SetPosition(place);
    run.stick = {0, -1};
    run.Step();
    run.stick = {};
    run.Step();
  };
  const auto killAll = [&] {
    const Ref<CRoomInstance> room(run.Map().GetCurRoomInstance());
    const int wave = room->CurLayer;
    run.Step(2);
    for (const auto& monster : room->GetCurRoomMonsters()) run.Kill(*monster);
    EXPECT_TRUE(run.StepUntil([&] { return room->CurLayer > wave; }));
    run.Step(30);
  };
  const std::string tutorial = run.Map().MapName;
  run.Step(15);
  EXPECT_THAT(shown(), ElementsAre(std::pair(EGuide_ControlJoyStick, 1)));
  run.Step(50);
  EXPECT_THAT(shown(), ElementsAre(std::pair(EGuide_ControlJoyStick, 2)));
  enter({9, 0, -50});
  std::vector<bool> forced;  // only once, since the battle waits for the player at each forced step
  for (const auto& event : run.Take<LMEvent_BattleGuideStep>()) {
    EXPECT_EQ(std::pair(event.guideStep, event.curSubStep), std::pair(EGuide_Aattack, 1));
    forced.push_back(event.forceToUpdate);
  }
  EXPECT_THAT(forced, ElementsAre(true, false));
  killAll();
  EXPECT_THAT(shown(), ElementsAre(std::pair(EGuide_Skill, 1)));
  killAll();
  EXPECT_THAT(shown(), ElementsAre(std::pair(EGuide_Finish, 1)));
  enter({50, 0, -50});
  EXPECT_THAT(shown(), ElementsAre(std::pair(EGuide_Finish, 2)));
  ASSERT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::ePortal);
  BattleContext::Publish([](BattleContext& told) { told.guideStep = EGuide_Finish; });  // by the next frame he knows
  run.Step(12, SkillBtns::Interaction);
  EXPECT_THAT(shown(), ElementsAre(std::pair(EGuide_Finish, 3)));
  EXPECT_NE(run.Map().MapName, tutorial);
  EXPECT_EQ(run.Map().CurMapIndex, 2);
}

// --- what can go wrong with a map

TEST(LevelRun, LocksNobodyIntoARoomWithoutMonsters) {
  LevelRun run([] {
    std::string text = *Assets::ReadBytes(LevelRun::mapA);
    text.replace(text.find("219999"), 6, "0");  // 119999, the only monster of the first wave
    Assets::AddFile(LevelRun::mapA, text);
  });
  run.stick = {0, -1};
  ASSERT_TRUE(run.StepUntil([&] { return run.Map().CurRoomIndex == 1; }));
  const Ref<CRoomInstance> hall(run.Map().GetCurRoomInstance());
  EXPECT_EQ(hall->RoomState(), ERoomState::eFight);
  EXPECT_EQ(hall->GetCurRoomMonsterCount(), 2);
}

// The tables of the server may be older than the map, and lack its boss, or have a normal monster in his place. The
// map's file has each id plus 100000: 250999 is the boss 150999.
TEST(LevelRun, OpensThePortalInALairWithoutItsBoss) {
  for (const char* const waits : {"0", "219999"}) {
    SCOPED_TRACE(waits);
    LevelRun run([&] {
      std::string text = *Assets::ReadBytes(LevelRun::mapA);
      text.replace(text.find("250999"), 6, waits);
      Assets::AddFile(LevelRun::mapA, text);
    });
    run.Step(60);
    run.Hero().SetPosition({5, 0, -25});
    run.stick = {0, -1};
    ASSERT_TRUE(run.StepUntil([&] { return run.Map().CurRoomIndex == 2; }));
    for (const auto& monster : run.Map().GetCurRoomInstance()->GetCurRoomMonsters()) run.Kill(*monster);
    run.Step(60);
    run.stick = {};
    EXPECT_THAT(run.World().GetEntities<CRoomObjGoodEntity10501>(10501), SizeIs(1));
  }
}

TEST(LevelRun, OpensThePortalWhereNothingElseLies) {
  LevelRun run;
  run.Step(60);
  const Ref<CRoomInstance> lair = run.Map().GetRoomInsts()[2];
  const Ref<MonsterEntity> boss(lair->GetBossEntity());
  const TSVector middle = lair->GetRoomCenterWorldPos();
  const auto weapon = run.World().PlaceGoods(middle, BattleDropObject::CreateDropObjsSure({"3;80002;1;0"}));
  run.Hero().SetPosition(middle + TSVector{0, 0, 3});
  run.Map().GetRoomFight().Begin(*lair, run.Hero().Position());
  run.Kill(*boss);
  ASSERT_TRUE(run.StepUntil([&] { return lair->RoomState() == ERoomState::ePassed; }));
  run.Step(40);  // until everybody may move again
  const auto standAt = [&](const BaseEntity& thing) {
    run.Hero().SetPosition(thing.Position());
    run.stick = {1, 0};
    run.Step();
    run.stick = {};
    return run.Hero().OptTarget.Get();
  };
  const BaseEntity* const portal = run.World().GetEntities<CRoomObjGoodEntity10501>(10501)[0];
  EXPECT_EQ(standAt(*portal), portal);
  ASSERT_THAT(weapon, SizeIs(1));
  EXPECT_EQ(standAt(*weapon[0]), weapon[0].Get());
}

TEST(LevelRun, MovesTheCameraBackToAHeroWhoHasDiedMeanwhile) {
  LevelRun run;
  run.Step(60);
  run.Hero().SetPosition({5, 0, -25});
  run.stick = {0, -1};
  run.Step();
  ASSERT_TRUE(run.World().PauseAction());
  run.Kill(run.Hero());
  run.Step(70);
  std::vector<BaseEntity*> seen;
  for (const auto& event : run.Take<LMEvent_CamFocusEntity>()) seen.push_back(event.Target.Get());
  EXPECT_THAT(seen, ElementsAre(run.Map().GetRoomInsts()[2]->GetBossEntity(), &run.Hero()));
  EXPECT_EQ(run.Hero().AnimComp->AniFSMMachine->CurStateName(), "Dead");
}

TEST(LevelRun, GoesOnWithAnEmptyLevelWhenItsMapIsDamaged) {
  LevelRun run([] { Assets::AddFile(LevelRun::mapB, Assets::ReadBytes(LevelRun::mapB)->substr(0, 5000)); });
  run.Step(60);
  ErrorLog log;
  run.Map().GotoNextMap(false);
  run.Step(12);
  EXPECT_THAT(log.Take(), SizeIs(1));
  EXPECT_THAT(run.Map().GetRoomInsts(), IsEmpty());
  EXPECT_EQ(run.World().GetMonsters().size(), 0u);
  const auto loading = run.Take<LMEvent_ShowLoading>();
  ASSERT_FALSE(loading.empty());
  EXPECT_FALSE(loading.back().bShow);
  run.stick = {1, 0};
  run.World().CreateEntity<MonsterEntity>(100101, {8, 0, -8}, Rotation::identity);
  run.Step(100);
  EXPECT_EQ(run.Hero().CurRoomIndex, 0);
  EXPECT_THAT(log.Take(), IsEmpty());  // neither the hero nor the monster needs a room
}

TEST(LevelRun, RepeatsAMapWhenAllHaveBeenPlayed) {
  LevelRun run;
  const std::string first = run.Map().MapName;
  run.Map().CurMapIndex = 0;
  run.Map().GotoNextMap(true);
  EXPECT_EQ(run.Map().MapName, first);
  EXPECT_THAT(run.Map().GetRoomInsts(), SizeIs(3));
}

// The server's tables are newer than this client, which lacks Cove, Reef and Moor. A level that has no other map
// repeats the one before.
TEST(LevelRun, LeavesOutMapsThatTheClientLacks) {
  LevelRun run([] {
    AddToSampleGame(
        "[Stage_Level_chapter1]\niID sTheme sStandardDefence sRoomIDs\n"
        "4 1 100 Cove|Reef|Moor|Ruins\n5 1 100 Cove\n6 2 100 Reef|Moor\n7 1 100 Cove|OldRoad\n");
  });
  CMapMgr& map = run.Map();
  ASSERT_EQ(map.MapName, "OldRoad");
  map.CurMapIndex = 3;
  ErrorLog log;
  for (const char* const name : {"Ruins", "Ruins", "Ruins", "OldRoad"}) {
    map.GotoNextMap(true);
    run.Step();
    EXPECT_EQ(map.MapName, name) << map.CurMapIndex;
    EXPECT_THAT(map.GetRoomInsts(), SizeIs(3));
    EXPECT_EQ(map.ThemeID, map.CurMapIndex < 6 ? 1 : 2);
  }
  EXPECT_THAT(log.Take(), IsEmpty());
}

// Level 6 is the first of stage 2. Its row has two themes, each with a title. Spaces and gaps in a list of maps are
// ignored.
TEST(LevelRun, BeginsEachStageWithAThemeOfItsOwn) {
  LevelRun run([] {
    AddToSampleGame(
        "[Stage_Level_chapter1]\niID sRoomID sNotes sTheme sStandardDefence sRoomIDs\n"
        "6 2-1 Moor|Reef \"2| 3\" 100 \"OldRoad|||||||| Cove |\"\n");
    Assets::AddFile("Map/Cfg/eChapter/Main1/Cove", WriteLevelMap(LevelRun::drawing));
  });
  CMapMgr& map = run.Map();
  map.CurMapIndex = 5;
  map.GotoNextMap(true);
  run.Step();
  EXPECT_EQ(map.MapName, "Cove");  // OldRoad was played already
  EXPECT_THAT(map.GetRoomInsts(), SizeIs(3));
  EXPECT_EQ(std::pair(map.CurStage(), map.CurLayer()), std::pair(2, 1));
  ASSERT_TRUE(map.ThemeID == 2 || map.ThemeID == 3);
  EXPECT_EQ(run.Take<LMEvent_MapChangeTheme>().back().themeID, map.ThemeID);
  const auto name = run.Take<LMEvent_GotoNextMap>().back();
  EXPECT_EQ(std::pair(name.MapName, name.MapTitle), std::pair("2-1"s, map.ThemeID == 2 ? "Moor"s : "Reef"s));
  // The visited rooms: only the start, by its name in the map's file.
  EXPECT_THAT(run.Take<LMEvent_MiniMapState>().back().hadBeenNames, ElementsAre("start_0_9_9_1_1_0_2_0_0_0_0_1_3"));
}

TEST(LevelRun, GivesLiquidsTheShapeOfTheirPool) {
  LevelRun run([] {
    AddToSampleGame("[Goods_Water]\niID sCheckID sWaterID\n2 000011000 1502\n");
    std::string text = LevelRun::drawing;
    text.insert(text.find("grid"), "w 10600\nv 10601\n");
    text.replace(text.find("#...f...#"), 9, "#..wwv..#");
    Assets::AddFile(LevelRun::mapA, WriteLevelMap(text));
  });
  std::vector<int> sprites;
  for (const int id : {10600, 10601}) {
    for (const auto* const liquid : run.World().GetEntities<CRoomObjGoodEntity10600>(id))
      sprites.push_back(liquid->spriteID);
  }
  EXPECT_THAT(sprites, ElementsAre(1502, 1501, 1501));  // liquids other than water count as the shore
}

TEST(LevelRun, KeepsTheLastRoomMapWhenAFileHasNone) {
  LevelRun run([] {
    std::string text = *Assets::ReadBytes(LevelRun::mapB);
    const std::string grid = "_0_0_1_3\"";
    text.replace(text.find(grid), grid.size(), "\"");
    Assets::AddFile(LevelRun::mapB, text);
  });
  run.Step(60);
  run.Map().GotoNextMap(false);
  run.Step(12);
  std::vector<std::pair<int, int>> sizes;
  for (const auto& event : run.Take<LMEvent_MapRelationData>()) sizes.push_back({event.lengthX, event.lengthY});
  EXPECT_THAT(sizes, ElementsAre(std::pair(1, 3), std::pair(1, 3)));
}

TEST(LevelRun, IsNotWonWhenThereAreNoLevels) {
  LevelRun run;
  run.Map().CurMapIndex = CDTMgr::Instance().DT_Stage_Level_Chapter1.Max_Level;  // as if there were no levels
  ErrorLog log;
  run.Map().GotoNextMap(true);
  run.Step();
  EXPECT_THAT(log.Take(), SizeIs(1));
  EXPECT_THAT(run.Take<LMEvent_OnGameOver>(), IsEmpty());
}

TEST(LevelRun, PutsTheHeroOfTheTownAtItsGate) {
  LevelRun run;
  run.Step(2);
  run.ChangeContext([](BattleContext& run) { run.scene = ESceneState::Lobby; });
  run.Map().ResetPlayerPos({1, 0, -2});
  EXPECT_EQ(run.Hero().Position(), (TSVector{6, 0, -2}));
  EXPECT_EQ(run.Hero().transform->GetAngle(), 180);
}

// --- a party

TEST(LevelRun, TakesAHelperIntoTheNextFight) {
  LevelRun run;
  run.Step(60);
  const Ref<CRoomInstance> start(run.Map().GetCurRoomInstance());
  const auto helper = run.World().CreateEntity<AssistCalledEntity>(119999, {5, 0, -5}, Rotation::identity, &run.Hero());
  start->entities.push_back(helper);
  run.stick = {0, -1};
  ASSERT_TRUE(run.StepUntil([&] { return run.Map().CurRoomIndex == 1; }));
  EXPECT_TRUE(start->Hidden);
  EXPECT_EQ(helper->GoLogic->Layer(), CLayerMgr::Player);
  EXPECT_TRUE(run.Map().GetCurRoomInstance()->IsPosInRoom(helper->Position()));
}

TEST(LevelRun, TakesTheWholePartyIntoAFight) {
  LevelRun run;
  CMapMgr& map = run.Map();
  run.Step(60);
  const auto news = Make<MapEventLog>(map);
  const auto friendly = run.World().CreateEntity<Player>(1001, {7, 0, -12}, Rotation::identity);
  friendly->InitWeapon();
  run.stick = {0, -1};
  ASSERT_TRUE(run.StepUntil([&] { return run.Hero().Position().z < -15; }));
  EXPECT_EQ(map.CurRoomIndex, 0);  // the friend stands in a doorway
  friendly->SetPosition({5, 0, -5});
  run.Step();
  EXPECT_EQ(map.CurRoomIndex, 1);
  EXPECT_EQ(friendly->CurRoomIndex, 1);
  EXPECT_LT(friendly->Position().DistanceTo(run.Hero().Position()), 1);
  EXPECT_THAT(news->events, ElementsAre("EnterNewRoom", "EnterNewRoom"));
}

TEST(LevelRun, TakesTheWholePartyToTheNextMap) {
  LevelRun run;
  run.Step(60);
  const auto fallen = run.World().CreateEntity<Player>(1001, {7, 0, -4}, Rotation::identity);
  fallen->InitWeapon();
  fallen->SetHPValue(0);
  fallen->SetIsDead(true);
  run.Map().GotoNextMap(false);
  run.Step(11);
  EXPECT_EQ(run.Map().CurMapIndex, 2);
  EXPECT_EQ(run.Hero().Position(), (TSVector{2, 0, -5}));  // they look down, so this is to the right of the middle
  EXPECT_EQ(fallen->Position(), (TSVector{4, 0, -5}));
  EXPECT_TRUE(fallen->IsDead());  // a player alone is asked whether he wants to revive his hero
  run.SetTeamBattle();
  run.Map().ResetPlayerPos({});
  run.SetTeamBattle(false);
  EXPECT_FALSE(fallen->IsDead());
}

// On the maps of the sample game.
TEST(LevelRun, BeginsWhereEachHeroOfAPartyCanMove) {
  LevelRun run([] { LoadSampleGame(); });
  run.World().TestCreateTeam(4);
  for (const char* const name : {"OldRoad", "Ruins"}) {
    CMapMgr::onlyMap = name;
    run.Map().CurMapIndex = 0;
    run.Map().GotoNextMap(true);
    run.Step();
    CMapMgr::onlyMap.reset();
    ASSERT_EQ(run.Map().MapName, name);
    EXPECT_GE(run.World().GetPlayers().size(), 4u);
    for (Player* const player : run.World().GetPlayers()) {
      EXPECT_TRUE(run.Map().GetCurRoomInstance()->IsFree(player->Position())) << name << player->Position().x.ToFloat();
    }
  }
}

TEST(LevelRun, MovesItsGridToWhereAHeroStands) {
  LevelRun run;
  run.EnterHall();
  CMapMgr& map = run.Map();
  run.Hero().SetPosition(map.GetWorldPositionInRoom(4, 2) + TSVector{0.3_fp, 0, -0.2_fp});
  map.UpdateRoomPosOffset(run.Hero());
  EXPECT_EQ(map.GetWorldPositionInRoom(4, 2), run.Hero().Position());
  const CRoomInstance& hall = *map.GetCurRoomInstance();
  for (int x = 0; x < hall.RoomWidth(); ++x) {
    for (int y = 0; y < hall.RoomHeight(); ++y) {
      const TSVector place = map.GetWorldPositionInRoom(x, y);
      EXPECT_EQ(hall.GetRoomXY(place), (Vector2Int{x, y}));
      EXPECT_EQ(map.GetMapCoordinate(place), (Vector2Int{hall.StartX() + x, hall.StartY() + y}));
      EXPECT_EQ(hall.IsPosInRoom(place), x > 0 && y > 0);
      const bool isInner = x > 0 && y > 0 && x < hall.RoomWidth() - 1 && y < hall.RoomHeight() - 1;
      for (const TSVector off : {TSVector{0.4_fp, 0, -0.4_fp}, TSVector{-0.4_fp, 0, 0.4_fp}}) {  // the whole cell
        EXPECT_EQ(hall.IsInsideWalls(place + off), isInner);
        EXPECT_EQ(map.GetEntityRoomIndex(place + off), isInner ? hall.index : -1);
      }
    }
  }
  EXPECT_THAT(map.WayFinding().FindingPath(map.GetWorldPositionInRoom(1, 1), map.GetWorldPositionInRoom(1, 2)),
              ElementsAre(Vector2Int{1, 2}));
  map.GotoNextMap(false);  // the next map has the same grid
  ASSERT_TRUE(run.StepUntil([&] { return map.CurMapIndex == 2; }));
  run.EnterHall();
  EXPECT_EQ(map.CurRoomIndex, 1);
}

TEST(LevelRun, PutsAMonsterThatLandsInARockBesideIt) {
  LevelRun run([] {
    std::string text = LevelRun::drawing;
    text.insert(text.find("grid"), "R 10202\n");  // a rock of 3 x 3 cells, of which the map has only one
    text.replace(text.find("#.d...D.#"), 9, "#.d.R.D.#");
    Assets::AddFile(LevelRun::mapA, WriteLevelMap(text));
  });
  run.Step();
  CRoomInstance& hall = *run.Map().GetRoomInsts()[1];
  const Ref<MonsterEntity> monster = hall.GetCurRoomMonsters().at(0);
  const uint64_t seed = RandomMgr::Get().Seed();
  const struct {
    TSVector lands, stays;
  } cases[] = {{{3.25_fp, 2, -14.5_fp}, {3.25_fp, 0, -14.5_fp}},  // free already: only down
               {{5, 0, -16}, {5, 0, -17}},                        // in the rock
               {{0, 0, -15}, {2, 0, -15}},                        // in the wall
               {{40, 0, -15}, {8, 0, -15}}};                      // outside of its room
  for (const auto& c : cases) {
    monster->SetPosition(c.lands);
    run.Map().PutOnFreeCell(*monster);
    EXPECT_EQ(monster->Position(), c.stays) << c.lands.x.ToFloat();
  }
  EXPECT_EQ(RandomMgr::Get().Seed(), seed);
}

}  // namespace
