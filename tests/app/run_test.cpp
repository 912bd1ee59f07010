// Whole runs of the sample game, played by the scripted player.
#include "app/run.h"

#include <gmock/gmock.h>
#include <malloc.h>

#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <map>
#include <set>

#include "app/fast_run.h"
#include "app/pilot.h"
#include "battle/level/drop_spread.h"
#include "battle/level/room_fight.h"
#include "battle/level/room_instance.h"
#include "battle/level/way_finding.h"
#include "battle/objects/portal.h"
#include "battle/objects/trees_and_ores.h"
#include "battle/objects/walls_and_doors.h"
#include "battle/skill/skill_agent.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/weapon/weapon_normal.h"
#include "battle/world/battle_data.h"
#include "battle/world/config_mgr.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "config/tables/levels.h"
#include "config/tables/skills.h"
#include "core/config/frame_application.h"
#include "core/framework/resource_mgr.h"
#include "lobby/bag/backpack_item.h"
#include "lobby/bag/backpack_module.h"
#include "platform/engine/node.h"
#include "platform/failure.h"
#include "platform/net/network.h"
#include "platform/text.h"
#include "shell/events/weapon_view_data.h"
#include "support/config.h"
#include "support/level_run.h"
#include "ui/framework/control.h"
#include "ui/framework/ui_frame.h"
#include "view/controls/skill_btns.h"
#include "view/creatures/eco_monster_label.h"
#include "view/hud/event_name.h"
#include "view/marl_game_view_mgr.h"

using testing::AllOf;
using testing::Contains;
using testing::Each;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;
using testing::ThrowsMessage;

namespace {

void IgnoreLine(const std::string&) {}

// Collects the errors that the client logs during a run. Give its lines to ReportLine(): the log can only begin with
// the first line, since the client replaces it at its start.
struct RunLog {
  std::vector<std::string> lines;
  std::optional<ErrorLog> errors;
  void ReportLine(const std::string& line) {
    if (!errors) errors.emplace();
    lines.push_back(line);
  }
};

struct PlayOptions {
  const RunRecord* replay = nullptr;  // null: the scripted player plays
  int maxFrames = 60'000;
  std::function<void(const std::string&)> reportLine = IgnoreLine;
};

// Plays on one thread. A replay has three, to show that their number doesn't matter.
RunResult Play(uint64_t seed, const PlayOptions& play = {}) {
  RunOptions options = FastRun({.seed = seed, .frames = play.maxFrames, .replay = play.replay});
  if (play.replay) options.threads = eDemoThreadMode::L_M_N;
  return PlayRun(options, play.reportLine);
}

TEST(Run, IsWonOrLostWithEachOfTenSeeds) {
  std::map<std::string, int> resultCounts;
  for (uint64_t seed = 1; seed <= 10; ++seed) {
    SCOPED_TRACE(seed);
    RunLog log;
    const RunResult run = Play(seed, {.reportLine = [&](const std::string& line) { log.ReportLine(line); }});
    ++resultCounts[run.result];
    EXPECT_GT(run.kills, 10);
    EXPECT_GT(run.gold, 0);
    EXPECT_THAT(log.errors->Take(), IsEmpty());
  }
  EXPECT_EQ(resultCounts["won"] + resultCounts["lost"], 10);
  EXPECT_GT(resultCounts["won"], resultCounts["lost"]);  // the game isn't too hard for the simple scripted player
}

// A battle depends on its seed and the player's input, and on nothing else.
TEST(Run, GivesTheSameResultInAReplay) {
  const RunResult first = Play(7);
  // Another line means other rules or other content: all players of a battle must have the same. If you meant to change
  // them, write the new line here, and that of `./play --fast` in README.md.
  EXPECT_EQ(first.ToString(), "result=won maps=3 frames=5940 kills=71 gold=880 hash=45699e2c2320cb2e");
  ASSERT_FALSE(first.record.answers.empty());  // the replay also has to answer the battle's windows
  EXPECT_EQ(Play(7, {.replay = &first.record}).ToString(), first.ToString());
  RunRecord changed = first.record;
  // Changes all inputs of the second half: in a single frame, the hero may be unable to move, and nothing would change.
  for (std::size_t i = changed.inputs.size() / 2; i < changed.inputs.size(); ++i) changed.inputs[i].inputDir = {1, 0};
  EXPECT_NE(Play(7, {.replay = &changed, .maxFrames = first.frames}).hash, first.hash);
}

TEST(Run, GoesFromTheFirstScreenToTheLogOut) {
  std::vector<std::string> lines;
  const RunOptions options = FastRun({.fromTheFirstScreen = true, .rendersPerFrame = 4});  // 4: as in real time
  const RunResult run = PlayRun(options, [&](const std::string& line) { lines.push_back(line); });
  EXPECT_EQ(run.result, "won");
  EXPECT_GE(run.maps, 6);  // of two runs that he wins. He may lose others before
  EXPECT_THAT(lines, testing::IsSupersetOf({"registers", "comes back when the game has new data", "wins another run"}));
  EXPECT_EQ(lines.back(), "logs out");  // the last step. It throws a Failure if the login doesn't come back

  // During the tour, the client downloads tables in which an achievement has another name. A client that has these
  // tables from the start has to play the same battles.
  constexpr const char* path = FrameApplication::DATATABLE_FILE_PATH_LOCAL;
  constexpr std::string_view oldName = "初出茅庐", newName = "小试身手";
  std::string tables = Assets::ReadBytes(path).value();
  Assets::AddFile(path, tables.replace(tables.find(oldName), oldName.size(), newName));
  IsNetworkReachable = [] { return false; };  // the lobby is on this machine, so the client must not care
  EXPECT_EQ(PlayRun(options, IgnoreLine).ToString(), run.ToString());
  IsNetworkReachable = [] { return true; };
  LoadSampleGame();
}

// Devices load views at different speeds, and render different numbers of frames. The battle must not depend on that.
TEST(Run, GivesTheSameResultOnASlowDevice) {
  RunOptions options = FastRun({.frames = 1500});
  const auto play = [&] { return PlayRun(options, IgnoreLine).ToString(); };
  const std::string resultOfFastDevice = play();
  ResourceMgr::framesToLoad = 30;
  options.rendersPerFrame = 4;
  EXPECT_EQ(play(), resultOfFastDevice);
  ResourceMgr::framesToLoad = 1;
}

// The map only finds ways in the room that a hero has entered last. In a team, this may be a friend's room, and the
// scripted player still has to go on.
TEST(Run, GoesOnWhenAFriendHasGoneBackToAnEarlierRoom) {
  LevelRun run;
  Pilot pilot(IgnoreLine);
  FrameSyncMgr::pilot = [&](PlayerInput& input) {
    pilot.UpdateStats();
    pilot.Play(input);
  };
  constexpr int startRoom = 0, firstFight = 1, nextRoom = 2;
  CRoomInstance* const hall = run.Map().GetRoomInstByIndex(firstFight);
  EXPECT_TRUE(run.StepUntil([&] {
    for (const auto& monster : hall->GetCurRoomMonsters()) run.Kill(*monster);
    return hall->RoomState() == ERoomState::ePassed;
  }));
  // The map does this when a friend enters the first room.
  run.Map().GetRoomFight().SetCurRoomIndex(startRoom);
  run.Map().WayFinding().Init(run.Map().GetRoomInsts()[startRoom]);
  EXPECT_TRUE(run.StepUntil([&] { return run.Hero().CurRoomIndex == nextRoom; }));
  FrameSyncMgr::pilot = {};
  Assets::ClearAddedFiles();  // removes the maps of LevelRun
}

// Beside the portal lies a weapon like the one in the hero's hand, so he leaves it there. But on his way, the context
// button belongs to this weapon, and he makes a detour. That must not lead him to and fro for ever.
TEST(Run, ReachesThePortalPastAWeaponThatHeLeaves) {
  constexpr const char* hall = R"(
# 10000
grid 0 0 1 1
room start 0 1 1  15 11
map

 ###############
 #.............#
 #.............#
 #.............#
 #.............#
 #.............#
 #.............#
 #.............#
 #.............#
 #.............#
 ###############
)";
  LevelRun run([&] { Assets::AddFile(LevelRun::mapA, WriteLevelMap(hall)); });
  run.Step(3);  // the hero starts
  CRoomInstance& room = *run.Map().GetRoomInsts()[0];
  OpenPortal(room);
  const TSVector portal = room.GetRoomCenterWorldPos();
  const auto sameWeapon = BattleDropObject::CreateItem(run.Hero().WeaponComp->GetMainWeaponID());
  run.World().MonsterDropMgr()->PlaceGoods(portal + TSVector{-1, 0, -1.2_fp}, {sameWeapon});
  run.Hero().SetPosition(portal + TSVector{-5, 0, 0});
  Pilot pilot(IgnoreLine);
  FrameSyncMgr::pilot = [&](PlayerInput& input) {
    pilot.UpdateStats();
    pilot.Play(input);
  };
  const int firstMap = run.Map().CurMapIndex;
  EXPECT_TRUE(run.StepUntil([&] { return run.Map().CurMapIndex > firstMap; }));
  FrameSyncMgr::pilot = {};
  Assets::ClearAddedFiles();  // removes the maps of LevelRun
}

// The hero walks into his first fight, and then stands still. He is revived once. If the battle ignored that, it would
// wait for the answer until the last frame, and the result would be "stopped".
TEST(Run, IsLostIfThePlayerDoesNothing) {
  constexpr int framesUntilFight = 160;
  RunRecord idle = Play(7, {.maxFrames = framesUntilFight}).record;
  idle.answers = {{.frame = 3000, .kind = RunRecord::Answer::Revive}};
  const RunResult run = Play(7, {.replay = &idle, .maxFrames = 10'000});
  EXPECT_EQ(run.result, "lost");
  EXPECT_EQ(run.maps, 1);
}

// Runs of a single map (--map).
struct OneMap : testing::Test {
  ~OneMap() override { LoadSampleGame(); }                // without the files that a test has added
  static constexpr const char* town = "Level1_M_3_0000";  // named like a level, but it is the town
  std::vector<std::string> lines;
  RunResult Play(std::string map) {
    // With this seed, one map ends just as the hero gets the experience for a new level. Then the choice of a new skill
    // covers the result of the run.
    constexpr uint64_t seed = 7;
    return PlayRun(FastRun({.map = map, .seed = seed}), [&](const std::string& line) { lines.push_back(line); });
  }
};

TEST_F(OneMap, IsWonOnEachMap) {
  int maps = 0;
  for (const auto& file : std::filesystem::directory_iterator(SampleGameFolder() + "/Map/Cfg/eChapter/Main1")) {
    const std::string map = file.path().stem();
    if (map == town) continue;
    const RunResult run = Play(map);
    EXPECT_EQ(run.result, "won") << map;
    EXPECT_EQ(run.maps, 1) << map;
    EXPECT_THAT(lines, Contains("map 1: " + map));
    ++maps;
  }
  EXPECT_GT(maps, 20);  // the loop has found the maps of the sample game
}

TEST_F(OneMap, RefusesTheTownAndUnknownMaps) {
  LoadSampleGame();
  EXPECT_THROW(Play(town), Failure);  // refused by its name, since players may ask for it by mistake
  EXPECT_THROW(Play("Nowhere"), Failure);
}

TEST_F(OneMap, StopsWhereNothingIsLeftToDo) {
  LoadSampleGame();
  // A copy of the town under another name: this map has neither monsters nor a portal.
  Assets::AddFile(CMapMgr::GetMapPath("Yard"), Assets::ReadBytes(CMapMgr::GetMapPath(town)).value());
  EXPECT_EQ(Play("Yard").result, "stopped");
  EXPECT_THAT(lines, Contains("nothing left to do here"));
}

TEST(Run, FailsWithTheNameOfADamagedFile) {
  LoadSampleGame();
  const RunOptions options = FastRun({.frames = 6000});
  const auto play = [&] { PlayRun(options, IgnoreLine); };
  for (const std::string file : {FrameApplication::DATATABLE_FILE_PATH_LOCAL, ConfigMgr::CollisionCfgPath}) {
    const std::string whole = Assets::ReadBytes(file).value();
    // Empty, and without its last byte. Half a file may end just behind a row, and would be a valid one.
    for (const std::string& damaged : {std::string(), whole.substr(0, whole.size() - 1)}) {
      Assets::AddFile(file, damaged);
      EXPECT_THAT(play, ThrowsMessage<Failure>(HasSubstr(options.content + "/" + file))) << damaged.size();
    }
    Assets::AddFile(file, whole);
  }
  LoadSampleGame();
}

// The client reads a map when the hero comes there. If its file is damaged, the map has no rooms.
TEST(Run, StopsAtADamagedMap) {
  LoadSampleGame();
  constexpr int laterLevel = 2;
  for (const std::string& map :
       MapNames(CDTMgr::Instance().DT_Stage_Level_Chapter1.GetItemByID(laterLevel)->sRoomIDs)) {
    const std::string path = CMapMgr::GetMapPath(map);
    Assets::AddFile(path, Assets::ReadBytes(path)->substr(0, 1000));
  }
  ConfigMgr::Get().CallDestroy();  // forgets the maps of earlier runs
  RunLog log;
  const auto reportLine = [&](const std::string& line) { log.ReportLine(line); };
  EXPECT_EQ(PlayRun(FastRun({.frames = 6000}), reportLine).result, "stopped");
  EXPECT_THAT(log.lines, Contains("nothing left to do here"));
  EXPECT_THAT(log.errors->Take(), Contains(AllOf(StartsWith(CMapMgr::GetMapPath("")), HasSubstr(": damaged XML"))));
  ConfigMgr::Get().CallDestroy();
  LoadSampleGame();
}

// Compares the views with the battle's entities in each rendered frame.
struct ViewChecker : Component {
  static inline std::set<std::string> faults;
  static inline std::set<std::string> shownParts;  // parts of views that were visible at least once
  void LateUpdate() override {
    const MarlGameViewMgr& views = MarlGameViewMgr::Get();
    // At most one name is visible: that of the interactable that the hero can use. Labels with a picture or a tip, and
    // those of animals, don't count.
    int names = 0;
    for (const ObjectLabel* const label : MarlGameViewMgr::Get().UIRoot_Common()->GetAllBelow<ObjectLabel>()) {
      const bool isName = !dynamic_cast<const OfferPictureLabel*>(label) &&
                          !dynamic_cast<const ObjectTipsLabel*>(label) && !dynamic_cast<const EcoMonsterUICtrl*>(label);
      names += isName;
    }
    if (names > 1) faults.insert("two names");
    if (names == 1) shownParts.insert("a name");
    if (!WorldMgr::Get()) return;
    for (const auto& [id, entity] : WorldMgr::Get()->EntitiesByID()) {
      const BaseEntityView* const view = views.FindView(id);
      if (!view || !entity->BaseEntView) continue;  // an area without a picture, or a view that is still being made
      const Node& node = view->GetNode();
      const auto expect = [&, id = entity->IDType](bool shown, const Node& part) {
        if (part.IsActive() != shown) faults.insert(Format("{0} of {1}", part.name, id));
        if (shown) shownParts.insert(part.name);
      };
      expect(entity->IsActive, node);
      if (const auto* const door = dynamic_cast<const RoomDoor*>(entity.Get())) {
        expect(door->DoorState == EDoorState::eOpen, node.Child("OpenParent"));
        expect(door->DoorState == EDoorState::eClose, node.Child("CloseParent"));
      } else if (const auto* const tree = dynamic_cast<const FellableTree*>(entity.Get())) {
        expect(!tree->IsFelled(), node.Child("child/ObjTree"));
        expect(tree->IsFelled(), node.Child("child/ObjTree_Dead"));
      }
    }
  }
};

// The rooms of the map "Fair" have interactables of each kind. The scripted player uses them, and the client shows
// them.
TEST(Run, ShowsEachKindOfInteractableInTheRoomsOfTheFair) {
  std::vector<std::string> lines;
  PlayRun(FastRun({.map = "Fair"}), [&](const std::string& line) {
    if (lines.empty()) Node::Create("Onlooker").Add<ViewChecker>();
    lines.push_back(line);
  });
  EXPECT_THAT(ViewChecker::faults, IsEmpty());
  EXPECT_THAT(ViewChecker::shownParts,
              testing::IsSupersetOf({"a name", "OpenParent", "CloseParent", "ObjTree", "ObjTree_Dead"}));
  for (const char* const room : {"start", "store", "fair", "market", "arena", "yard", "lair, the boss's"})
    EXPECT_THAT(lines, Contains(Format("room {0}", room)));
  for (const char* const thing : {"a tree", "an ore"}) EXPECT_THAT(lines, Contains(Format("fells {0}", thing)));
  // By chance, one interactable of the map is a well, a shrine or a parcel. The last five are the names of people.
  for (const char* const thing : {"the demon", "the booths", "the shop", "a well, a shrine or a parcel", "the gong",
                                  "a gift", "a cage", "兔美美", "胖哒", "慕斯", "蒂奇", "墨家小飞"})
    EXPECT_THAT(lines, Contains(Format("tries {0}", thing)));
  for (const char* const thing : {"a crate", "a crate that somebody sits in"})
    EXPECT_THAT(lines, Contains(Format("breaks {0}", thing)));
  EXPECT_THAT(lines, Contains(StartsWith("another fight")));  // the gong has called the monsters
  EXPECT_THAT(lines, Contains("opens the cage"));
  EXPECT_THAT(lines, Contains(StartsWith("pays ")));
}

// Compares the battle's window with the hero. Changes have to reach it within some rendered frames.
struct HudChecker : Component {
  static inline std::set<std::string> faults;
  static inline std::map<std::string, std::set<std::string>> shownValues;  // by part: all values so far
  static inline int checkCount = 0;
  void LateUpdate() override {
    const CControlBase* const hud = CUIFrame::Instance().GetControl("Battle_Control");
    Player* const hero = WorldMgr::Get() ? WorldMgr::Get()->EntHost() : nullptr;
    const CRoomInstance* const room = hero && CMapMgr::Get() ? CMapMgr::Get()->GetCurRoomInstance() : nullptr;
    // In fights, the values change too often.
    if (!hud || !room || room->RoomState() != ERoomState::ePassed) return;
    ++checkCount;
    const CDTMgr& tables = CDTMgr::Instance();
    const SkillBtns& buttons = *MarlGameViewMgr::Get().SkillButtons;
    const auto pathOf = [](const Ref<Sprite>& sprite) { return sprite ? sprite->path : ""; };
    Expect("gold", hud->ViewObj->Child("offset/Text_Gold").Require<Text>().text,
           Format("{0}", hero->BattleData().GetGold()));

    const WeaponViewData weapon = hero->WeaponComp->GetViewState(hero->WeaponComp->GetCurWeaponData().Get());
    const auto item = tables.DT_Item.GetItemByID(weapon.ID);
    const SkillBtn& weapons = buttons[SkillBtns::Weapon];
    if (item) {
      Expect("weapon", pathOf(weapons.ImgIcon->sprite), Format("Images/ItemIcon/{0}", item->sIcon));
      Expect("cost", weapons.TxtMpCost->text, std::to_string(weapon.MPCost));
    }
    // Whether an extra part is mounted on the weapon.
    Expect("part", std::to_string(weapons.PartTrans->IsActive()), std::to_string(weapon.PartId > 0));

    const auto& skills = hero->SkillAgent->ActiveSkillList;
    const auto skill = skills.empty() ? Row<TSkill_skill>() : tables.DT_Skill_Skill.GetItemByID(skills[0]);
    if (skill) {
      Expect("skill", pathOf(buttons[SkillBtns::ActiveSkill].ImgIcon->sprite),
             Format("Images/SkillIcon/{0}", skill->iSkillIcon));
    }

    std::multiset<std::pair<int, int>> shown, owned;  // items and their counts
    constexpr bool inactiveToo = true;
    for (const BackPack_Item* const box : hud->ViewObj->GetAllBelow<BackPack_Item>(inactiveToo)) {
      if (box->Item()) shown.insert({box->Item()->IiD, box->Item()->Numebr});
    }
    for (const PropData& one : hero->BattleData().GetItemList()) {
      if (one.Locaposint < BackPack_Module::shortcutCount && one.Numebr > 0) owned.insert({one.IiD, one.Numebr});
    }
    Expect("items", testing::PrintToString(shown), testing::PrintToString(owned));
  }

 private:
  void Expect(const std::string& what, const std::string& shown, const std::string& real) {
    constexpr int maxFrames = 10;
    int& frames = differingFrames[what];
    frames = shown == real ? 0 : frames + 1;
    if (shown == real) shownValues[what].insert(shown);
    if (frames == maxFrames) faults.insert(Format("{0}: {1} in place of {2}", what, shown, real));
  }
  std::map<std::string, int> differingFrames;  // rendered frames in a row in which a part was wrong
};

TEST(Run, ShowsTheHerosGoldWeaponSkillAndItems) {
  bool hasChecker = false;
  PlayRun(FastRun({.map = "Fair"}), [&](const std::string&) {
    if (hasChecker) return;
    hasChecker = true;
    Node::Create("HudOnlooker").Add<HudChecker>();
  });
  EXPECT_THAT(HudChecker::faults, IsEmpty());
  EXPECT_GT(HudChecker::checkCount, 200);
  for (const char* const part : {"gold", "weapon", "cost", "skill", "items"})
    EXPECT_GT(HudChecker::shownValues[part].size(), 0) << part;
}

// Each run starts and ends the whole client. In evening_test.cpp, it goes on between the runs.
TEST(Run, NeedsNoMoreMemoryWhenItIsRepeated) {
  // A leak costs memory in each run. The allocator may also keep a little more after some runs, so the smallest growth
  // counts.
  int64_t bytesBefore = 0, smallestGrowth = INT64_MAX;
  for (int run = 1; run <= 5; ++run) {
    Play(7);
    const auto bytes = int64_t(mallinfo2().uordblks);
    if (run > 2) smallestGrowth = std::min(smallestGrowth, bytes - bytesBefore);  // the first two fill the caches
    bytesBefore = bytes;
  }
  EXPECT_LT(smallestGrowth, 4'000);
}

// After the three maps of the sample game, the run goes on with meadows, where the monsters don't fight back.
struct LongRun : testing::Test {
  LongRun() {
    LoadSampleGame();
    std::string levels = "[Stage_Level_chapter1]\niID sRoomID sTheme sStandardDefence sRoomIDs\n";
    constexpr int lastLevel = 40;  // more than the hero reaches in these tests
    for (int level = 4; level <= lastLevel; ++level) levels += Format("{0} 1-{0} 1 100 Meadow\n", level);
    AddToSampleGame(levels);
    Assets::AddFile("Map/Cfg/eChapter/Main1/Meadow", WriteLevelMap(LevelRun::drawing));
  }
  ~LongRun() override { LoadSampleGame(); }
};

// False for windows, tips, and hidden texts that wait for their next use: their number doesn't depend on the map.
bool BelongsToTheMap(const Node& node) {
  const std::string parent = node.Parent() ? node.Parent()->name : "";
  const bool isWindow = parent == "UIRoot" && node.name != "UIRoot_Common", isTip = node.name == "tips_up(Clone)";
  const bool isText = parent == "UIRoot_Common" || parent == "PanelTop";
  return !isWindow && !isTip && (!isText || node.IsActive());
}

enum class Pools { LeaveOut, Count };
std::size_t CountMapNodes(const std::vector<Ref<Node>>& nodes, Pools pools) {
  std::size_t count = 0;
  for (const auto& node : nodes) {
    if (!BelongsToTheMap(*node)) continue;
    ++count;
    const bool isPool = node->name == "Templates" || node->name.ends_with("PoolParent");
    if (!isPool || pools == Pools::Count) count += CountMapNodes(node->Children(), pools);
  }
  return count;
}

TEST_F(LongRun, LeavesNoNodesOfEarlierMapsInTheScene) {
  std::vector<std::size_t> counts, countsWithPools;
  for (uint64_t seed = 7; counts.size() < 5 && seed < 12; ++seed) {  // with some seeds, the hero dies before
    counts.clear();
    countsWithPools.clear();
    PlayRun(FastRun({.seed = seed, .frames = 13'000}), [&](const std::string& line) {
      if (!line.ends_with(": Meadow")) return;  // such as "map 4: Meadow"
      counts.push_back(CountMapNodes(Node::Roots(), Pools::LeaveOut));
      countsWithPools.push_back(CountMapNodes(Node::Roots(), Pools::Count));
    });
  }
  ASSERT_GT(counts.size(), 4);
  EXPECT_THAT(counts, Each(counts.back()));
  // The pools keep objects of earlier maps for a while, so their number may change. But it must not grow.
  EXPECT_LE(countsWithPools.back(), countsWithPools.front());
}

TEST_F(LongRun, GivesTheSameResultOnAnyNumberOfThreads) {
  for (const auto threads : {eDemoThreadMode::LMN, eDemoThreadMode::LM_N, eDemoThreadMode::L_M_N}) {
    RunOptions options = FastRun({.frames = 10'000});
    options.threads = threads;
    // After a wanted change of the rules, write the new line here, as in GivesTheSameResultInAReplay.
    EXPECT_EQ(PlayRun(options, IgnoreLine).ToString(),
              "result=stopped maps=9 frames=10000 kills=94 gold=995 hash=99836630806217cc")
        << int(threads);
  }
}

}  // namespace
