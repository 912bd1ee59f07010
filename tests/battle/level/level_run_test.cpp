// Waits and time limits are rounded up to whole logic frames of 66 ms: 3.9 s are 60 frames, and 600 ms are 10.
#include "support/level_run.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/entity/assist_entity.h"
#include "battle/level/room_fight.h"
#include "battle/level/room_instance.h"
#include "battle/level/way_finding.h"
#include "battle/objects/pickups.h"
#include "battle/objects/portal.h"
#include "battle/objects/walls_and_doors.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/battle_data.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "config/tables.h"
#include "config/tables/levels.h"
#include "platform/engine/assets.h"
#include "shell/app/layers.h"
#include "shell/events/battle.h"
#include "shell/events/effects.h"
#include "shell/events/hud.h"
#include "shell/events/rooms.h"
#include "shell/events/views.h"
#include "shell/events/windows.h"
#include "support/sample_game.h"
#include "support/table_rows.h"
#include "view/controls/skill_btns.h"

namespace {

using namespace std::literals;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

using monsters::dummy, monsters::idol;  // the monsters and the boss of LevelRun::drawing
enum { Start, Hall, Lair };             // its rooms, by their index
constexpr TSVector inLair{5, 0, -25};
constexpr Duration heroAppears = 3.9s;  // the hero can move 3.3 s after the start of a run
constexpr Duration mapChanges = 750ms;  // the heroes vanish for 0.7 s, and then the next map is there
constexpr int doorSound = 20030;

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

void GotoNextMapAtOnce(CMapMgr& map) {  // without the 0.7 s in which the heroes vanish
  constexpr bool isFirstMap = true;
  map.GotoNextMap(isFirstMap);
}

// Kills the waves in the hall, until its doors open.
void ClearHall(LevelRun& run) {
  const Ref<CRoomInstance> hall = run.Map().GetRoomInsts()[Hall];
  run.StepUntil([&] {
    for (const auto& monster : hall->GetCurRoomMonsters()) run.Kill(*monster);
    return hall->RoomState() == ERoomState::ePassed;
  });
}

constexpr int nothing = 0;
// In the file of the first map, replaces the first cell that has this monster.
void ReplaceInFirstMap(int monster, int by) {
  std::string text = *Assets::ReadBytes(LevelRun::mapA);
  const std::string tile = std::to_string(EditorTile(monster));
  text.replace(text.find(tile), tile.size(), std::to_string(EditorTile(by)));
  Assets::AddFile(LevelRun::mapA, text);
}

// Records the events of the map, with the number that comes along. "PassRoom 3" comes after the second of two waves: it
// has the number of the wave that would be next.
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

// Plays a map from its start room to the portal, and checks in which frame each thing happens: the devices of a team
// may not differ by a single one. The hero walks 0.33 m in a frame.
class MapPlay {
 public:
  explicit MapPlay(LevelRun& run) : run(run) {
    run.Hero().MoveSpd = 5;
    HeroStandsUntilHeHasAppeared();
    DoorsOfTheHallCloseBehindHim();
    DoorsOpenAfterTheSecondWave();
    BossIsShownForFiveSeconds();
    PortalOpensThreeSecondsAfterHisDeath();
    HeroGetsTheButtonOfThePortal();
  }

 private:
  void HeroStandsUntilHeHasAppeared();
  void DoorsOfTheHallCloseBehindHim();
  void DoorsOpenAfterTheSecondWave();
  void BossIsShownForFiveSeconds();
  void PortalOpensThreeSecondsAfterHisDeath();
  void HeroGetsTheButtonOfThePortal();
  void ExpectHeroAt(double z) {
    const TSVector place = run.Hero().Position();
    EXPECT_EQ(place.x, 5);
    EXPECT_NEAR(place.z.ToFloat(), z, 0.001);
  }

  LevelRun& run;
  CMapMgr& map = run.Map();
  const Ref<MapEventLog> log = Make<MapEventLog>(map);
  const Ref<CRoomInstance> start = map.GetRoomInsts()[Start], hall = map.GetRoomInsts()[Hall],
                           lair = map.GetRoomInsts()[Lair];
};

void MapPlay::HeroStandsUntilHeHasAppeared() {
  run.stick = {0, -1};
  run.Step(3.3s);
  EXPECT_EQ(run.Hero().Position(), (TSVector{5, 0, -5}));
  EXPECT_EQ(run.Hero().transform->GetAngle(), 180);
}

void MapPlay::DoorsOfTheHallCloseBehindHim() {
  run.Step(1.5s);
  EXPECT_EQ(map.CurRoomIndex, Start);
  TakeSounds(run), TakeRoomStates(run);
  run.Step();
  ExpectHeroAt(-12.92);  // 24 frames after he has left -5
  run.stick = {};
  ASSERT_EQ(map.CurRoomIndex, Hall);
  run.Step();
  EXPECT_THAT(TakeSounds(run), Contains(doorSound));
  EXPECT_THAT(TakeRoomStates(run), ElementsAre(ERoomState::eFight));
  ASSERT_THAT(hall->doorList, SizeIs(2));
  for (const auto& door : hall->doorList)
    EXPECT_EQ(door->Body()->Layer(), CLayerMgr::Stone);  // closed, so it stops him
  EXPECT_TRUE(start->Hidden && lair->Hidden && !hall->Hidden);
  EXPECT_EQ(lair->GetBossEntity()->Body()->Layer(), CLayerMgr::Hide);  // nothing hits or stops at this layer
  const auto walls = run.World().GetEntities<WallBlock>(ObjectIds::wallBlock);
  EXPECT_FALSE(walls.empty());
  for (const auto* const wall : walls)
    EXPECT_EQ(wall->Body()->Layer(), CLayerMgr::MapOutWall);  // nobody leaves the map
}

void MapPlay::DoorsOpenAfterTheSecondWave() {  // the first one has one monster, and the second one has two
  run.Step();
  ASSERT_THAT(hall->GetCurRoomMonsters(), SizeIs(1));
  run.Kill(*hall->GetCurRoomMonsters()[0]);
  ASSERT_TRUE(run.StepUntil([&] { return hall->GetCurRoomMonsterCount() == 2; }));
  EXPECT_EQ(hall->RoomState(), ERoomState::eFight);
  run.Step(2);
  const FP gold = run.Hero().BattleData().GetGold();
  for (const auto& monster : hall->GetCurRoomMonsters()) run.Kill(*monster);
  ASSERT_TRUE(run.StepUntil([&] { return hall->RoomState() == ERoomState::ePassed; }));
  run.Step(6.6s);  // until their gold has flown to the hero
  EXPECT_THAT(TakeSounds(run), Contains(doorSound));
  EXPECT_GT(run.Hero().BattleData().GetGold(), gold);
  EXPECT_FALSE(lair->Hidden);
  EXPECT_NE(lair->GetBossEntity()->Body()->Layer(), CLayerMgr::Hide);
  for (const auto& door : hall->doorList) EXPECT_EQ(door->Body()->Layer(), CLayerMgr::Hide);  // open
}

void MapPlay::BossIsShownForFiveSeconds() {
  run.stick = {0, -1};
  run.Step(2.1s);
  EXPECT_EQ(map.CurRoomIndex, Hall);
  run.Step();
  ExpectHeroAt(-23.81);  // 33 frames farther
  ASSERT_EQ(map.CurRoomIndex, Lair);
  EXPECT_TRUE(run.World().PauseAction());
  run.Step(4.85s);
  EXPECT_TRUE(run.World().PauseAction());
  run.Take<LMEvent_ShowBossHP>();
  run.stick = {};
  run.Step();
  EXPECT_FALSE(run.World().PauseAction());
  const auto bar = run.Take<LMEvent_ShowBossHP>();
  ASSERT_THAT(bar, SizeIs(1));
  EXPECT_EQ(std::pair(bar[0].SetShow, bar[0].EntityID), std::pair(true, idol));
}

void MapPlay::PortalOpensThreeSecondsAfterHisDeath() {
  run.Kill(*lair->GetBossEntity());
  run.Step(2.95s);
  EXPECT_EQ(lair->RoomState(), ERoomState::eFight);
  run.Step();
  EXPECT_EQ(lair->RoomState(), ERoomState::ePassed);
  EXPECT_THAT(log->events, ElementsAre("EnterNewRoom", "PassRoom 3", "EnterBossRoom", "EnterNewRoom", "PassRoom 2"));
  const auto portals = run.World().GetEntities<NextMapPortal>(ObjectIds::portal);
  ASSERT_EQ(portals.size(), 1u);
  EXPECT_EQ(portals[0]->Position(), (TSVector{5, 0, -27}));
}

void MapPlay::HeroGetsTheButtonOfThePortal() {  // at a distance of 2.5 m
  run.stick = {0, -1};
  run.Step(1.9s);  // the scene isn't over yet, so he stands still
  ExpectHeroAt(-23.81);
  run.Step(3);
  EXPECT_NE(run.Hero().GetSkillBtnState(), SkillBtnState::ePortal);
  run.Step();
  ASSERT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::ePortal);
  EXPECT_EQ(run.Hero().OptTarget.Get(), run.World().GetEntities<NextMapPortal>(ObjectIds::portal)[0]);
  run.stick = {};
}

TEST(LevelRun, TheHeroDoesNotRunOnTheSpotWhileABossAppearsOrDies) {
  LevelRun run;
  run.EnterHall();
  ClearHall(run);
  const auto runsOnTheSpot = [&] {  // in any frame of the pause, at whose end this returns
    bool runs = false;
    for (; run.World().PauseAction(); run.Step()) runs |= run.Hero().AnimComp->AniFSMMachine->CurStateName() == "Run";
    return runs;
  };
  // The hero walks when the boss appears.
  run.stick = {0, -1};
  ASSERT_TRUE(run.StepUntil([&] { return run.World().PauseAction(); }));
  EXPECT_FALSE(runsOnTheSpot());
  // He uses a skill when the boss dies. Its end would let him run again.
  run.Step(5);
  EXPECT_EQ(run.Hero().AnimComp->AniFSMMachine->CurStateName(), "Run");
  run.Step(1, SkillBtns::ActiveSkill);
  run.Step(3);
  run.Kill(*run.Map().GetRoomInsts()[Lair]->GetBossEntity());
  ASSERT_TRUE(run.World().PauseAction());
  EXPECT_FALSE(runsOnTheSpot());
}

// A boss strikes a pose while the camera shows him. If nothing ended it, he would keep it until his first attack.
TEST(LevelRun, ABossLeavesThePoseOfHisEntranceWhenHisFightBegins) {
  LevelRun run;
  run.EnterHall();
  ClearHall(run);
  const Ref<MonsterEntity> boss(run.Map().GetRoomInsts()[Lair]->GetBossEntity());
  auto currentClip = [&, clip = std::string()]() mutable {
    for (const auto& event : run.Take<LMEvent_AniPlay>()) {
      if (event.EntView.Get() == boss->BaseEntView.Get()) clip = event.AniName;
    }
    return clip;
  };
  run.stick = {0, -1};
  ASSERT_TRUE(run.StepUntil([&] { return run.World().PauseAction(); }));
  run.Step(600ms);                      // until the camera shows him
  EXPECT_EQ(currentClip(), "Skill06");  // the pose
  ASSERT_TRUE(run.StepUntil([&] { return !run.World().PauseAction(); }));
  run.Step();
  EXPECT_EQ(currentClip(), "Idle");
}

TEST(LevelRun, ARunGoesFromMapToMapAndIsWon) {
  LevelRun run;
  CMapMgr& map = run.Map();
  EXPECT_EQ(map.MapName, "OldRoad");
  EXPECT_EQ(std::tuple(map.CurMapIndex, map.ThemeID, map.CurRoomIndex), std::tuple(1, 1, 0));
  MapPlay{run};
  // Each wall block has one of three pictures, by chance. The seed of the battle decides which, on all devices: these
  // come with LevelRun's seed. If they change, something draws more random numbers than before, or fewer.
  std::vector<int> wallPictures;
  for (const auto& event : run.Take<LMEvent_BindView>()) {
    if (const auto* const wall = dynamic_cast<WallBlock*>(event.Entity.Get()))
      wallPictures.push_back(wall->RandWallSpriteIndex);
  }
  ASSERT_THAT(wallPictures, SizeIs(84));
  EXPECT_THAT(std::vector(wallPictures.begin(), wallPictures.begin() + 6), ElementsAre(0, 0, 0, 1, 0, 1));

  // The hero uses the portal. 0.7 s later, everything but him is replaced, also a monster that the map didn't have.
  run.World().CreateEntity<MonsterEntity>(dummy, {5, 0, -14}, Rotation::identity);
  run.Take<LMEvent_ShowLoading>();
  run.Step(600ms, SkillBtns::Interaction);
  EXPECT_THAT(run.Take<LMEvent_ShowLoading>(), IsEmpty());
  std::vector<Ref<BaseEntity>> old;
  run.World().ForEachEntity([&](BaseEntity& entity) {
    if (&entity != &run.Hero()) old.push_back(Ref(&entity));
  });
  run.Step();
  std::vector<bool> loadingScreen;
  for (const auto& event : run.Take<LMEvent_ShowLoading>()) loadingScreen.push_back(event.bShow);
  EXPECT_THAT(loadingScreen, ElementsAre(true, false));
  EXPECT_EQ(map.MapName, "Ruins");
  EXPECT_EQ(std::pair(map.CurStage(), map.CurLayer()), std::pair(1, 2));
  for (const auto& entity : old) EXPECT_TRUE(entity->IsDisposed()) << entity->ToString();
  EXPECT_FALSE(run.Hero().OptTarget);

  // The portal of the last map ends the run.
  MapPlay{run};
  map.CurMapIndex = CDTMgr::Instance().DT_Stage_Level_Chapter1.Max_Level;
  run.Take<LMEvent_ShowLoading>();
  run.Take<LMEvent_OnGameOver>();
  run.Step(600ms, SkillBtns::Interaction);
  EXPECT_THAT(run.Take<LMEvent_OnGameOver>(), IsEmpty());
  run.Step();
  const auto over = run.Take<LMEvent_OnGameOver>();
  ASSERT_THAT(over, SizeIs(1));
  EXPECT_TRUE(over[0].bWin && over[0].ShowOverPanel);
  EXPECT_THAT(run.Take<LMEvent_ShowLoading>(), IsEmpty());
}

// --- the tutorial

TEST(LevelRun, TheTutorialGuidesANewPlayerThroughItsMap) {
  LevelRun run([] { BattleContext::Publish([](BattleContext& context) { context.isTutorial = true; }); });
  using enum EBattleGuideStep;
  const auto takeSteps = [&] {  // with their sub-steps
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
  const auto killWave = [&] {
    const Ref<CRoomInstance> room(run.Map().GetCurRoomInstance());
    const int wave = room->CurLayer;
    run.Step(2);
    for (const auto& monster : room->GetCurRoomMonsters()) run.Kill(*monster);
    EXPECT_TRUE(run.StepUntil([&] { return room->CurLayer > wave; }));
    run.Step(1.95s);  // the next step is shown up to 1.5 s later
  };
  constexpr TSVector inFightRoom{9, 0, -50}, inLastRoom{50, 0, -50};  // of the map Level1_M_1_0000
  const std::string tutorialMap = run.Map().MapName;
  run.Step(950ms);
  EXPECT_THAT(takeSteps(), ElementsAre(std::pair(EGuide_ControlJoyStick, 1)));  // a welcome
  run.Step(3.3s);
  EXPECT_THAT(takeSteps(), ElementsAre(std::pair(EGuide_ControlJoyStick, 2)));  // the stick
  enter(inFightRoom);
  const auto steps = run.Take<LMEvent_BattleGuideStep>();
  ASSERT_THAT(steps, SizeIs(1));  // the battle waits for the player at each forced step
  EXPECT_EQ(std::pair(steps[0].guideStep, steps[0].curSubStep), std::pair(EGuide_Aattack, 1));
  EXPECT_TRUE(steps[0].forceToUpdate);
  killWave();
  EXPECT_THAT(takeSteps(), ElementsAre(std::pair(EGuide_Skill, 1)));
  killWave();
  EXPECT_THAT(takeSteps(), ElementsAre(std::pair(EGuide_Finish, 1)));  // the way to the last room
  enter(inLastRoom);
  EXPECT_THAT(takeSteps(), ElementsAre(std::pair(EGuide_Finish, 2)));  // the portal's button
  ASSERT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::ePortal);
  BattleContext::Publish([](BattleContext& context) { context.guideStep = EGuide_Finish; });  // as the main core does
  run.Step(mapChanges, SkillBtns::Interaction);
  EXPECT_THAT(takeSteps(), ElementsAre(std::pair(EGuide_Finish, 3)));
  EXPECT_NE(run.Map().MapName, tutorialMap);
  EXPECT_EQ(run.Map().CurMapIndex, 2);
}

// --- waves and themes

TEST(LevelRun, AWarningShowsForASecondWhereAMonsterAppears) {
  LevelRun run;
  run.EnterHall();
  const CRoomInstance& hall = *run.Map().GetCurRoomInstance();
  const auto hasWarning = [&](const Ref<MonsterEntity>& monster) {
    const auto effects = run.World().GetEntities<PureEffectEntity>();
    return std::ranges::any_of(
        effects, [&](const auto* each) { return each->IsActive && each->Position() == monster->Position(); });
  };
  run.Kill(*hall.GetCurRoomMonsters()[0]);
  ASSERT_TRUE(run.StepUntil([&] { return hall.GetCurRoomMonsterCount() == 2; }));  // the second wave
  const auto monsters = hall.GetCurRoomMonsters();
  EXPECT_TRUE(std::ranges::all_of(monsters, hasWarning));
  run.Step(1.1s);
  EXPECT_TRUE(std::ranges::none_of(monsters, hasWarning));
}

// A map has the ids of theme 1.
TEST(LevelRun, EachThemeHasItsOwnBoxesAndTrees) {
  LevelRun run([] {
    std::string text = LevelRun::drawing;
    text.insert(text.find("grid"), "b 13012\nt 10303\n");  // a box and a tree
    text.replace(text.find("#...f...#"), 9, "#.b...t.#");
    Assets::AddFile(LevelRun::mapB, WriteLevelMap(text));
  });
  const struct {
    int theme, box, tree;
  } cases[] = {{1, 13012, 10303}, {2, 13022, 10352}, {13, 13132, 10363}, {14, 13142, 10303}};
  for (const auto& [theme, box, tree] : cases) {
    run.Map().CurMapIndex = 1;
    run.Map().ThemeID = theme;
    GotoNextMapAtOnce(run.Map());  // the second map of a stage keeps its theme
    std::vector<int> ids;
    for (const auto& object : run.Map().GetRoomInsts()[Start]->entities) ids.push_back(object->IDType);
    EXPECT_THAT(ids, testing::IsSupersetOf({box, tree})) << theme;
  }
}

// --- what can go wrong with a map

TEST(LevelRun, AnEmptyFirstWaveIsFollowedByTheNextOne) {
  LevelRun run([] { ReplaceInFirstMap(dummy, nothing); });  // the only monster of the first wave
  run.stick = {0, -1};
  ASSERT_TRUE(run.StepUntil([&] { return run.Map().CurRoomIndex == Hall; }));
  const Ref<CRoomInstance> hall(run.Map().GetCurRoomInstance());
  EXPECT_EQ(hall->RoomState(), ERoomState::eFight);
  EXPECT_EQ(hall->GetCurRoomMonsterCount(), 2);  // those of the second wave
}

// A map file may have its waves in any order.
TEST(LevelRun, TheFirstWaveComesAlsoIfTheTenthIsBeforeItInTheFile) {
  LevelRun run([] {
    std::string text = *Assets::ReadBytes(LevelRun::mapA);
    const std::string first = "\"monster1\"", second = "\"monster2\"";
    text.replace(text.find(first), first.size(), "\"monster10\"");
    text.replace(text.find(second), second.size(), first);
    Assets::AddFile(LevelRun::mapA, text);
  });
  run.EnterHall();
  EXPECT_EQ(run.Map().GetCurRoomInstance()->GetCurRoomMonsterCount(), 2);  // the other layer has one monster
}

TEST(LevelRun, AWaveThatIsOnlyForTeamsIsLeftOutForASinglePlayer) {
  LevelRun run([] {
    std::string text = LevelRun::drawing;
    const std::string waves = "d 119999 119999\nD 0 119999\n";
    text.replace(text.find(waves), waves.size(), "d 119999 pit2001 119999\nD 0 0 119999\n");
    Assets::AddFile(LevelRun::mapA, WriteLevelMap(text));
  });
  run.EnterHall();
  const Ref<CRoomInstance> hall(run.Map().GetCurRoomInstance());
  ASSERT_THAT(hall->GetCurRoomMonsters(), SizeIs(1));
  run.Kill(*hall->GetCurRoomMonsters()[0]);
  ASSERT_TRUE(run.StepUntil([&] { return hall->CurLayer > 1; }));
  EXPECT_EQ(hall->RoomState(), ERoomState::eFight);
  EXPECT_EQ(hall->GetCurRoomMonsterCount(), 2);  // those of the third wave
  ClearHall(run);
}

// The tables of the server may be older than the map, and lack its boss, or have a normal monster in his place.
TEST(LevelRun, ThePortalAlsoOpensInALairWithoutItsBoss) {
  for (const int replacement : {nothing, dummy}) {
    SCOPED_TRACE(replacement);
    LevelRun run([&] { ReplaceInFirstMap(idol, replacement); });
    run.Step(heroAppears);
    run.Hero().SetPosition(inLair);
    run.stick = {0, -1};
    ASSERT_TRUE(run.StepUntil([&] { return run.Map().CurRoomIndex == Lair; }));
    for (const auto& monster : run.Map().GetCurRoomInstance()->GetCurRoomMonsters()) run.Kill(*monster);
    run.Step(3.9s);
    EXPECT_THAT(run.World().GetEntities<NextMapPortal>(ObjectIds::portal), SizeIs(1));
  }
}

TEST(LevelRun, AWeaponMovesAsideWhereThePortalOpens) {
  LevelRun run;
  run.Step(heroAppears);
  const Ref<CRoomInstance> lair = run.Map().GetRoomInsts()[Lair];
  const Ref<MonsterEntity> boss(lair->GetBossEntity());
  const TSVector middle = lair->GetRoomCenterWorldPos();
  const auto weapon = run.World().PlaceGoods(middle, BattleDropObject::CreateDropObjsSure({"3;80002;1;0"}));  // a gun
  run.Hero().SetPosition(middle + TSVector{0, 0, 3});
  run.Map().GetRoomFight().Begin(*lair, run.Hero().Position());
  run.Kill(*boss);
  ASSERT_TRUE(run.StepUntil([&] { return lair->RoomState() == ERoomState::ePassed; }));
  run.Step(2.6s);                                                // until everybody may move again
  const auto getButtonHolderAt = [&](const BaseEntity& thing) {  // what the hero's button is for when he stands there
    run.Hero().SetPosition(thing.Position());
    run.stick = {1, 0};
    run.Step();
    run.stick = {};
    return run.Hero().OptTarget.Get();
  };
  const BaseEntity* const portal = run.World().GetEntities<NextMapPortal>(ObjectIds::portal)[0];
  EXPECT_EQ(getButtonHolderAt(*portal), portal);
  ASSERT_THAT(weapon, SizeIs(1));
  EXPECT_EQ(getButtonHolderAt(*weapon[0]), weapon[0].Get());
}

TEST(LevelRun, TheCameraReturnsToAHeroWhoDiesDuringABossesEntrance) {
  LevelRun run;
  run.Step(heroAppears);
  run.Hero().SetPosition(inLair);
  run.stick = {0, -1};
  run.Step();
  ASSERT_TRUE(run.World().PauseAction());
  run.Kill(run.Hero());
  run.Step(4.6s);  // the camera shows the boss for 4 s
  std::vector<BaseEntity*> targets;
  for (const auto& event : run.Take<LMEvent_CamFocusEntity>()) targets.push_back(event.Target.Get());
  EXPECT_THAT(targets, ElementsAre(run.Map().GetRoomInsts()[Lair]->GetBossEntity(), &run.Hero()));
  EXPECT_EQ(run.Hero().AnimComp->AniFSMMachine->CurStateName(), "Dead");  // the end of the entrance doesn't change this
}

// On an empty level, the player can only give up, but his client goes on.
TEST(LevelRun, ADamagedMapIsAnEmptyLevel) {
  constexpr std::size_t lengthOfRest = 5000;  // the end of the file is missing
  LevelRun run([] { Assets::AddFile(LevelRun::mapB, Assets::ReadBytes(LevelRun::mapB)->substr(0, lengthOfRest)); });
  run.Step(heroAppears);
  ErrorLog log;
  run.Map().GotoNextMap();
  run.Step(mapChanges);
  EXPECT_THAT(log.Take(), SizeIs(1));
  EXPECT_THAT(run.Map().GetRoomInsts(), IsEmpty());
  EXPECT_EQ(run.World().GetMonsters().size(), 0u);
  const auto loading = run.Take<LMEvent_ShowLoading>();
  ASSERT_FALSE(loading.empty());
  EXPECT_FALSE(loading.back().bShow);
  run.stick = {1, 0};
  constexpr int hopper = 100101;  // a monster that looks for its way to the hero
  run.World().CreateEntity<MonsterEntity>(hopper, {8, 0, -8}, Rotation::identity);
  run.Step(6.6s);                      // time enough for both to walk
  EXPECT_THAT(log.Take(), IsEmpty());  // neither the hero nor the monster needs a room
}

TEST(LevelRun, AMapIsRepeatedWhenAllHaveBeenPlayed) {
  LevelRun run;
  const std::string first = run.Map().MapName;
  run.Map().CurMapIndex = 0;  // as before the first level, which has only this map
  GotoNextMapAtOnce(run.Map());
  EXPECT_EQ(run.Map().MapName, first);
  EXPECT_THAT(run.Map().GetRoomInsts(), SizeIs(3));
}

// The server's tables are newer than this client, which lacks the maps Cove, Reef and Moor.
TEST(LevelRun, MapsThatTheClientLacksAreLeftOut) {
  LevelRun run([] {
    AddToSampleGame(R"(
[Stage_Level_chapter1]
iID  sTheme  sStandardDefence  sRoomIDs
4    1       100               Cove|Reef|Moor|Ruins
5    1       100               Cove
6    2       100               Reef|Moor
7    1       100               Cove|OldRoad
)");
  });
  CMapMgr& map = run.Map();
  ASSERT_EQ(map.MapName, "OldRoad");
  map.CurMapIndex = 3;
  ErrorLog log;
  // The levels 5 and 6 have no map that is left. So they repeat the map of level 4. A theme lasts for a stage, and
  // level 6 begins the next one. So the theme of level 7 doesn't count.
  for (const char* const name : {"Ruins", "Ruins", "Ruins", "OldRoad"}) {
    GotoNextMapAtOnce(map);
    run.Step();
    EXPECT_EQ(map.MapName, name) << map.CurMapIndex;
    EXPECT_THAT(map.GetRoomInsts(), SizeIs(3));
    EXPECT_EQ(map.ThemeID, map.CurMapIndex < 6 ? 1 : 2);
  }
  EXPECT_THAT(log.Take(), IsEmpty());
}

TEST(LevelRun, EachStageBeginsWithAThemeOfItsOwn) {
  LevelRun run([] {
    // Level 6 is the first one of stage 2. It has the themes 2 and 3, with the titles Moor and Reef.
    const std::string maps = "OldRoad|||||||| Cove |";  // blanks and empty entries don't count: these are two maps
    AddToSampleGame(TableRow("Stage_Level_chapter1", {{"iID", 6},
                                                      {"sRoomID", "2-1"},
                                                      {"sNotes", "Moor|Reef"},
                                                      {"sTheme", "2| 3"},
                                                      {"sStandardDefence", 100},
                                                      {"sRoomIDs", maps}}));
    Assets::AddFile("Map/Cfg/eChapter/Main1/Cove", WriteLevelMap(LevelRun::drawing));
  });
  CMapMgr& map = run.Map();
  map.CurMapIndex = 5;  // the last level of stage 1
  GotoNextMapAtOnce(map);
  run.Step();
  EXPECT_EQ(map.MapName, "Cove");  // OldRoad was played already
  EXPECT_THAT(map.GetRoomInsts(), SizeIs(3));
  EXPECT_EQ(std::pair(map.CurStage(), map.CurLayer()), std::pair(2, 1));
  ASSERT_TRUE(map.ThemeID == 2 || map.ThemeID == 3);
  EXPECT_EQ(run.Take<LMEvent_MapChangeTheme>().back().themeID, map.ThemeID);
  const auto shown = run.Take<LMEvent_GotoNextMap>().back();
  EXPECT_EQ(std::pair(shown.MapName, shown.MapTitle), std::pair("2-1"s, map.ThemeID == 2 ? "Moor"s : "Reef"s));
  // On the room map, only the start room counts as visited.
  EXPECT_THAT(run.Take<LMEvent_MiniMapState>().back().hadBeenNames,
              ElementsAre(map.GetRoomInsts()[Start]->TmxInfo()->RoomName));
}

// sCheckID tells where a picture fits: its nine digits are 3 x 3 cells, row by row, with the water itself in the
// middle. 1 is water, and 0 is land.
TEST(LevelRun, WaterLooksDifferentAtItsShore) {
  constexpr int plainWater = 1501, leftShore = 1502, rightShore = 1503;  // pictures
  constexpr int otherLiquid = 10601;
  LevelRun run([] {
    AddToSampleGame(R"(
[Goods_Water]
iID  sCheckID   sWaterID
2    000011000  1502
3    000110000  1503
)");
    std::string text = LevelRun::drawing;
    text.insert(text.find("grid"), "w 10600\nv 10601\n");  // w: water, v: the other liquid
    text.replace(text.find("#...f...#"), 9, "#..wwv..#");
    Assets::AddFile(LevelRun::mapA, WriteLevelMap(text));
  });
  std::vector<int> sprites;
  for (const int id : {ObjectIds::water, otherLiquid}) {
    for (const auto* const liquid : run.World().GetEntities<LiquidCell>(id)) sprites.push_back(liquid->spriteID);
  }
  EXPECT_THAT(sprites, ElementsAre(leftShore, rightShore, plainWater));  // the other liquid counts as land
}

// The room map on the screen needs a size: how many rooms there are side by side, and below each other.
TEST(LevelRun, TheLastRoomMapIsKeptWhenAFileHasNone) {
  LevelRun run([] {
    std::string text = *Assets::ReadBytes(LevelRun::mapB);
    const std::string roomMap = "_0_0_1_3\"";  // the end of a room's name: 1 x 3 rooms
    text.replace(text.find(roomMap), roomMap.size(), "\"");
    Assets::AddFile(LevelRun::mapB, text);
  });
  run.Step(heroAppears);
  run.Map().GotoNextMap();
  run.Step(mapChanges);
  std::vector<std::pair<int, int>> sizes;
  for (const auto& event : run.Take<LMEvent_MapRelationData>()) sizes.push_back({event.lengthX, event.lengthY});
  EXPECT_THAT(sizes, ElementsAre(std::pair(1, 3), std::pair(1, 3)));
}

// Spikes still come out when the fight is over. A hero who dies in the last portal would lose a run that he has won.
TEST(LevelRun, NothingHurtsAHeroInThePortal) {
  for (const bool isLastMap : {false, true}) {
    SCOPED_TRACE(isLastMap ? "the last map" : "another map");
    LevelRun run;
    run.Step(heroAppears);
    if (isLastMap) run.Map().CurMapIndex = CDTMgr::Instance().DT_Stage_Level_Chapter1.Max_Level;
    const auto isHurt = [&] {
      const int64_t hpBefore = run.Hero().HPValue();
      run.Hero().BeHit({.num = 1});
      return run.Hero().HPValue() < hpBefore;
    };
    run.Hero().DataEntity->CurrentShield = 0;
    EXPECT_TRUE(isHurt());
    run.Map().GotoNextMap();
    EXPECT_FALSE(isHurt());
    run.Step(600ms);
    EXPECT_FALSE(isHurt());
    run.Step(mapChanges);
    EXPECT_EQ(isHurt(), !isLastMap);  // after the last map, the run is won
    EXPECT_THAT(run.Take<LMEvent_OnGameOver>(), SizeIs(isLastMap ? 1 : 0));
  }
}

TEST(LevelRun, ARunWithoutLevelsIsNotWon) {
  LevelRun run;
  run.Map().CurMapIndex = CDTMgr::Instance().DT_Stage_Level_Chapter1.Max_Level;  // as if there were no levels
  ErrorLog log;
  GotoNextMapAtOnce(run.Map());
  run.Step();
  EXPECT_THAT(log.Take(), SizeIs(1));
  EXPECT_THAT(run.Take<LMEvent_OnGameOver>(), IsEmpty());
}

TEST(LevelRun, InTheTownTheHeroStandsBesideTheGivenPlace) {
  LevelRun run;
  run.Step(2);
  run.ChangeContext([](BattleContext& run) { run.scene = ESceneState::Lobby; });
  run.Map().ResetPlayerPos({1, 0, -2});
  EXPECT_EQ(run.Hero().Position(), (TSVector{6, 0, -2}));  // 5 m to the right, so that the place itself stays free
  EXPECT_EQ(run.Hero().transform->GetAngle(), 180);
}

// --- a party

TEST(LevelRun, AHelperComesAlongIntoTheNextFight) {
  LevelRun run;
  run.Step(heroAppears);
  const Ref<CRoomInstance> start(run.Map().GetCurRoomInstance());
  const auto helper = run.World().CreateEntity<AssistCalledEntity>(dummy, {5, 0, -5}, Rotation::identity, &run.Hero());
  start->entities.push_back(helper);  // as if he had come out of an object of this room
  run.stick = {0, -1};
  ASSERT_TRUE(run.StepUntil([&] { return run.Map().CurRoomIndex == Hall; }));
  EXPECT_TRUE(start->Hidden);
  EXPECT_EQ(helper->Body()->Layer(), CLayerMgr::Player);  // he isn't hidden with his room
  EXPECT_TRUE(run.Map().GetCurRoomInstance()->IsPosInRoom(helper->Position()));
}

// The hero has just come into the hall, and his friend is still walking through its door, 2.8 m behind him. Returns the
// friend.
static Ref<Player> EnterHallBeforeFriend(LevelRun& run) {
  constexpr TSVector inDoorway{7, 0, -12}, inHall{5, 0, -14};
  const auto mate = run.World().CreateEntity<Player>(heroes::ranger, inDoorway, Rotation::identity);
  mate->InitWeapon();
  run.Step(2);
  run.Hero().SetPosition(inHall);
  mate->Input.inputDir = {0, -1};
  run.Map().OnPlayerMove(run.Hero());
  return mate;
}

TEST(LevelRun, TheWholePartyIsShutInForAFight) {
  constexpr TSVector inStartRoom{5, 0, -5};
  LevelRun run;
  CMapMgr& map = run.Map();
  run.Step(heroAppears);
  const auto log = Make<MapEventLog>(map);
  const auto mate = EnterHallBeforeFriend(run);
  EXPECT_EQ(map.CurRoomIndex, Start);  // the hero is in the hall, but its door can't close yet
  mate->SetPosition(inStartRoom);
  map.OnPlayerMove(run.Hero());
  EXPECT_EQ(map.CurRoomIndex, Hall);
  EXPECT_EQ(mate->CurRoomIndex, Hall);
  EXPECT_LT(mate->Position().DistanceTo(run.Hero().Position()), 1);
  EXPECT_THAT(log->events, ElementsAre("EnterNewRoom", "EnterNewRoom"));  // for each hero
}

// The fight waits for his friend, who is still walking through the door.
TEST(LevelRun, TheRoomMapShowsWhereTheHeroIsWhenHisFriendEntersLast) {
  constexpr TSVector besideHim{6, 0, -15};
  LevelRun run;
  CMapMgr& map = run.Map();
  run.Step(heroAppears);
  const auto mate = EnterHallBeforeFriend(run);
  EXPECT_EQ(map.CurRoomIndex, Start);
  mate->SetPosition(besideHim);
  map.OnPlayerMove(*mate);
  EXPECT_EQ(map.CurRoomIndex, Hall);
  run.Step();  // brings the events to the main core
  const LMEvent_MiniMapState shown = run.Take<LMEvent_MiniMapState>().back();
  const std::string hall = map.GetRoomInsts()[Hall]->TmxInfo()->RoomName;
  EXPECT_EQ(shown.CurName, hall);
  EXPECT_THAT(shown.hadBeenNames, Contains(hall));
}

// Until a fight begins, nobody can hurt the monsters. A player who looks at a message must not keep his friends
// waiting.
TEST(LevelRun, AFriendWhoStandsInTheDoorwayIsFetchedToTheFight) {
  constexpr TSVector inDoorway{7, 0, -12};
  LevelRun run;
  run.Step(heroAppears);
  const auto mate = run.World().CreateEntity<Player>(heroes::ranger, inDoorway, Rotation::identity);
  mate->InitWeapon();
  run.stick = {0, -1};
  ASSERT_TRUE(run.StepUntil([&] { return run.Hero().Position().z < -15; }));
  const CRoomInstance& hall = *run.Map().GetRoomInsts()[Hall];
  EXPECT_EQ(hall.RoomState(), ERoomState::eFight);
  EXPECT_TRUE(hall.IsInsideWalls(mate->Position()));
}

// Until a fight begins, the hero could run past all monsters of the room, and nobody could hurt them.
TEST(LevelRun, AFriendWhoRunsToAndFroInTheDoorwayIsFetchedToTheFight) {
  constexpr TSVector fartherOn{5, 0, -15};  // 3.6 m from the friend
  LevelRun run;
  run.Step(heroAppears);
  const auto mate = EnterHallBeforeFriend(run);
  const CRoomInstance& hall = *run.Map().GetRoomInsts()[Hall];
  EXPECT_EQ(hall.RoomState(), ERoomState::eInited);  // the friend may be about to follow him
  run.Hero().SetPosition(fartherOn);
  run.Map().OnPlayerMove(run.Hero());
  EXPECT_EQ(hall.RoomState(), ERoomState::eFight);
  EXPECT_TRUE(hall.IsInsideWalls(mate->Position()));
}

// Poison may kill a hero on his way into the next room.
TEST(LevelRun, ADeadFriendInTheDoorwayIsFetchedToTheFight) {
  constexpr TSVector inDoorway{7, 0, -12}, inHall{5, 0, -15};
  LevelRun run;
  run.Step(heroAppears);
  const auto mate = run.World().CreateEntity<Player>(heroes::ranger, inDoorway, Rotation::identity);
  mate->InitWeapon();
  run.Step(2);
  run.InTeam([&] { run.Kill(*mate); });
  run.Hero().SetPosition(inHall);
  mate->Input.inputDir = {0, -1};  // his player still pushes the stick
  run.Map().OnPlayerMove(run.Hero());
  const CRoomInstance& hall = *run.Map().GetRoomInsts()[Hall];
  EXPECT_EQ(hall.RoomState(), ERoomState::eFight);
  EXPECT_TRUE(hall.IsInsideWalls(mate->Position()));  // so that the hero can revive him
}

TEST(LevelRun, TheWholePartyComesToTheNextMap) {
  LevelRun run;
  run.Step(heroAppears);
  const auto deadMate = run.World().CreateEntity<Player>(heroes::ranger, {7, 0, -4}, Rotation::identity);
  deadMate->InitWeapon();
  deadMate->SetHPValue(0);
  deadMate->SetIsDead(true);
  run.Map().GotoNextMap();
  run.Step(mapChanges);
  EXPECT_EQ(run.Map().CurMapIndex, 2);
  // Two heroes stand 3 m and 1 m to the right of the middle, which is at 5. They look down, so their right is on the
  // left.
  EXPECT_EQ(run.Hero().Position(), (TSVector{2, 0, -5}));
  EXPECT_EQ(deadMate->Position(), (TSVector{4, 0, -5}));
  EXPECT_TRUE(deadMate->IsDead());  // only in a team, the next map revives heroes
}

TEST(LevelRun, EachHeroOfAPartyBeginsWhereHeCanMove) {
  LevelRun run([] { LoadSampleGame(); });  // brings back its own maps, in place of LevelRun::drawing
  run.World().TestCreateTeam(4);
  for (const char* const name : {"OldRoad", "Ruins"}) {
    CMapMgr::onlyMap = name;
    run.Map().CurMapIndex = 0;
    GotoNextMapAtOnce(run.Map());
    run.Step();
    CMapMgr::onlyMap.reset();
    ASSERT_EQ(run.Map().MapName, name);
    EXPECT_EQ(run.World().GetPlayers().size(), 4u);
    for (Player* const player : run.World().GetPlayers()) {
      EXPECT_TRUE(run.Map().GetCurRoomInstance()->IsFree(player->Position())) << name << player->Position().x.ToFloat();
    }
  }
}

// UpdateRoomPosOffset() moves the grid, so that the hero stands in the middle of a cell.
TEST(LevelRun, AllRoomsMoveWithTheGridOfTheMap) {
  LevelRun run;
  run.EnterHall();
  CMapMgr& map = run.Map();
  const auto placeOfCell = [&] { return map.GetWorldPositionInRoom(4, 2); };  // any cell of the hall
  run.Hero().SetPosition(placeOfCell() + TSVector{0.3_fp, 0, -0.2_fp});
  map.UpdateRoomPosOffset(run.Hero());
  EXPECT_EQ(placeOfCell(), run.Hero().Position());
  const CRoomInstance& hall = *map.GetCurRoomInstance();
  for (int x = 0; x < hall.RoomWidth(); ++x) {
    for (int y = 0; y < hall.RoomHeight(); ++y) {
      const TSVector place = map.GetWorldPositionInRoom(x, y);
      EXPECT_EQ(hall.GetRoomXY(place), (Vector2Int{x, y}));
      EXPECT_EQ(map.GetMapCoordinate(place), (Vector2Int{hall.StartX() + x, hall.StartY() + y}));
      EXPECT_EQ(hall.IsPosInRoom(place), x > 0 && y > 0);  // the first cells lie on the edge, see room_cells_test.cpp
      const bool isInner = x > 0 && y > 0 && x < hall.RoomWidth() - 1 && y < hall.RoomHeight() - 1;
      for (const TSVector offset : {TSVector{0.4_fp, 0, -0.4_fp}, TSVector{-0.4_fp, 0, 0.4_fp}}) {  // near its corners
        EXPECT_EQ(hall.IsInsideWalls(place + offset), isInner);
        EXPECT_EQ(map.GetEntityRoomIndex(place + offset), isInner ? hall.index : -1);
      }
    }
  }
  // Monsters find their way in the moved room.
  EXPECT_THAT(map.WayFinding().FindingPath(map.GetWorldPositionInRoom(1, 1), map.GetWorldPositionInRoom(1, 2)),
              ElementsAre(Vector2Int{1, 2}));
  map.GotoNextMap();  // the next map has the same grid
  ASSERT_TRUE(run.StepUntil([&] { return map.CurMapIndex == 2; }));
  run.EnterHall();
  EXPECT_EQ(map.CurRoomIndex, Hall);
}

TEST(LevelRun, AMonsterThatLandsInARockMovesAside) {
  LevelRun run([] {
    std::string text = LevelRun::drawing;
    text.insert(text.find("grid"), "R 10202\n");  // a rock that covers 3 x 3 cells. The map has it on one of them
    text.replace(text.find("#.d...D.#"), 9, "#.d.R.D.#");
    Assets::AddFile(LevelRun::mapA, WriteLevelMap(text));
  });
  run.Step();
  const Ref<MonsterEntity> monster = run.Map().GetRoomInsts()[Hall]->GetCurRoomMonsters().at(0);
  const uint64_t seed = RandomMgr::Get().Seed();
  const struct {
    TSVector landing, place;
  } cases[] = {{{3.25_fp, 2, -14.5_fp}, {3.25_fp, 0, -14.5_fp}},  // free already: only down
               {{5, 0, -16}, {5, 0, -17}},                        // in the rock
               {{0, 0, -15}, {2, 0, -15}},                        // in the wall
               {{40, 0, -15}, {8, 0, -15}}};                      // outside of its room
  for (const auto& [landing, place] : cases) {
    monster->SetPosition(landing);
    run.Map().PutOnFreeCell(*monster);
    EXPECT_EQ(monster->Position(), place) << landing.x.ToFloat();
  }
  EXPECT_EQ(RandomMgr::Get().Seed(), seed);  // no random number was drawn, which would change the rest of the battle
}

}  // namespace
