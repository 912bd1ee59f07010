#include "battle/level/map_file.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "battle/level/map_mgr.h"
#include "battle/level/map_writer.h"
#include "battle/level/object_ids.h"
#include "battle/world/random_mgr.h"
#include "platform/failure.h"
#include "support/config.h"
#include "support/level_run.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using namespace std::literals;

// A map may have pits: cells whose monster is drawn by chance. Only they depend on the theme of the level.
constexpr int anyTheme = 1;

// --- the parts of a map file. All maps here have 4 x 3 cells

std::string Map(const std::string& content) { return "<map width=\"4\" height=\"3\">" + content + "</map>"; }
std::string Layer(const std::string& name, const std::string& rows) {
  return "<layer name=\"" + name + "\"><data>\n" + rows + "\n</data></layer>";
}
const std::string empty = "0,0,0,0\n0,0,0,0\n0,0,0,0";
const std::string floors = Layer("base_floor", empty), objects = Layer("base_object", empty);
std::string Group(const std::string& roomName, const std::string& layer) {  // a room with a single layer
  return "<group name=\"" + roomName + "\">" + layer + "</group>";
}
// The name of a square room, with its place and size.
std::string RoomName(const std::string& label, int column, int row, int size) {
  return WriteRoomName(
      {.RoomName = label, .RoomWidth = size, .RoomHeight = size, .RoomStartX = column, .RoomStartY = row});
}

// Each kind of object has a range of ids. Most of these are the first or the last one of a range.
TEST(ObjectIds, SayWhatAnObjectIs) {
  using enum ERoomObjType;
  const std::pair<int, ERoomObjType> cases[] = {
      {-1, Empty},          {0, Empty},           {1, Goods},           {10500, Goods}, {10899, Goods},
      {10900, NeutralTrap}, {10999, NeutralTrap}, {11000, Goods},       {99998, Goods}, {99999, Empty},
      {100000, Monster},    {110050, Monster},    {149999, Monster},    {150000, Boss}, {150999, Boss},
      {151000, Monster},    {165000, Assist},     {250000, MonsterEco}, {350500, Boss}, {999999, Monster},
      {1000000, Empty}};
  for (const auto& [id, type] : cases) EXPECT_EQ(CMapMgr::GetGoodType(id), type) << id;
}

TEST(MapFile, GivesTheRoomsOfADrawing) {
  const auto map = ReadLevelMap(WriteLevelMap(LevelRun::drawing), anyTheme);
  ASSERT_TRUE(map);
  EXPECT_EQ(map->MapWidth(), 10);
  EXPECT_EQ(map->MapHeight(), 32);
  EXPECT_EQ(map->mapBase1_floor(5, 5), 10100);                 // the letter f in the start room
  EXPECT_EQ(map->mapBase2_wall(2, 10), ObjectIds::wallBlock);  // of the corridor, which belongs to no room
  EXPECT_EQ(map->miniMap->nY_Length, 3);                       // the rooms are below each other
  ASSERT_EQ(map->RoomTmxInfos.size(), 3u);
  const CRoomTmxInfo &start = *map->RoomTmxInfos[0], &hall = *map->RoomTmxInfos[1], &boss = *map->RoomTmxInfos[2];
  // Type 0, 9 x 9 cells, at (1, 1), with a corridor of 2 cells to the south. It is the first of 1 x 3 rooms.
  EXPECT_EQ(start.RoomName, "start_0_9_9_1_1_0_2_0_0_0_0_1_3");
  EXPECT_EQ(std::tuple(start.Corridor_E, start.Corridor_S, start.Corridor_W, start.Corridor_N), std::tuple(0, 2, 0, 0));
  EXPECT_FALSE(start.IsMonsterRoom());
  EXPECT_EQ(start.GetBaseLayerInfo()->GetMapedID(2, 8), ObjectIds::doorAlongX);
  EXPECT_EQ(hall.RoomType, ERoomType::eMonster);
  EXPECT_EQ(hall.GetMonsterLayerCount(), 2);
  EXPECT_EQ(std::pair(hall.Corridor_S, hall.Corridor_N), std::pair(2, 2));  // cells to the boss, and to the start
  EXPECT_TRUE(hall.IsMonsterRoom() && !hall.IsBossRoom());
  EXPECT_TRUE(boss.IsBossRoom());
  EXPECT_EQ(std::pair(boss.CenterX(), boss.CenterY()), std::pair(5, 27));
}

TEST(MapFile, ReadsObjectsAndMonstersFromTheTilesOfTheEditor) {
  // Blanks, commas at the end of a row and further cells are ignored. The tile 1001 is the object 1000, and the tile
  // 100001 is the monster 1. The editor has no tiles for the other numbers, so they stay as they are.
  const std::string cells = "1,2,3,4,\n 5 ,6,7,1001\r\n99999,100000,1000000,100001,9";
  const auto map = ReadLevelMap(Map(Layer("base_floor", cells) + objects), anyTheme);
  ASSERT_TRUE(map);
  EXPECT_THAT(std::vector(map->mapBase1_floor.begin(), map->mapBase1_floor.end()),
              ElementsAre(1, 2, 3, 4, 5, 6, 7, 1000, 99999, 100000, 1000000, 1));
}

// A map has two layers: its floor and its walls. The first layer is the floor if its name contains "floor". Otherwise,
// the second layer is the floor, whatever its name is.
TEST(MapFile, ChoosesItsFloorByTheFirstLayersName) {
  const std::string ones = "1,1,1,1\n1,1,1,1\n1,1,1,1";
  for (const auto& [firstName, secondName, isFloorFirst] : {std::tuple("x_floor_y", "wall", true),
                                                            {"floor", "floor", true},
                                                            {"wall", "other", false},
                                                            {"wall", "floor", false}}) {
    const auto map = ReadLevelMap(Map(Layer(firstName, ones) + Layer(secondName, empty)), anyTheme);
    ASSERT_TRUE(map);
    EXPECT_EQ(map->mapBase1_floor(0, 0), isFloorFirst ? 1 : 0) << firstName << ' ' << secondName;
    EXPECT_EQ(map->mapBase2_wall(0, 0), isFloorFirst ? 0 : 1) << firstName << ' ' << secondName;
  }
}

// All devices of a team have to draw the monsters of pits in the same order. Otherwise they would get different ones.
TEST(MapFile, DrawsTheMonstersOfItsPitsCellByCell) {
  constexpr int theme = 4;
  // The tile 1100005 is pit 5. It has the monsters 1 and 2 in this theme, each with a weight of 50.
  LoadConfig(R"(
[Stage_Monster]
iTheme  iMonsterSetID  sMonsterlist
4       5              1;50|2;50
)");
  const auto cells = "1100005,1100005,0,0\n0,0,0,0\n0,0,0,0"s;
  const std::string text =
      Map(Layer("floor", cells) + Layer("wall", cells) + Group(RoomName("r", 1, 0, 1), Layer("obstacle", cells)));

  RandomMgr random;  // from now on, RandomMgr::Get() returns this
  constexpr int seed = 17;
  random.SetSeed(seed);
  std::vector<int> expected;
  for (int i = 0; i < 5; ++i) expected.push_back(random.Range(0, 100) <= 50 ? 1 : 2);  // 50 counts for the first one
  random.SetSeed(seed);
  const auto map = ReadLevelMap(text, theme);
  const CellGrid &floor = map->mapBase1_floor, &wall = map->mapBase2_wall;
  const int inRoom = map->RoomTmxInfos.at(0)->GetBaseLayerInfo()->GetMapedID(0, 0);
  // First both layers of the map, one cell after the other, and then the room.
  EXPECT_EQ((std::vector{floor(0, 0), wall(0, 0), floor(1, 0), wall(1, 0), inRoom}), expected);
}

TEST(MapFile, LeavesOutRoomsThatItCannotRead) {
  const std::string upperLeft = RoomName("a", 0, 0, 2), withRemark = RoomName("c", 2, 1, 2) + "_copy";
  const std::string lowerRight = "b_1_2_2_2_1_0_0_0_0";  // 2 x 2 cells, in column 2 and row 1
  const struct {
    std::string name;
    const char* layer;
    bool isUsable;
  } rooms[] = {{lowerRight, "obstacle", true},
               {upperLeft, "obstacle2", true},
               {upperLeft, "obstacle", false},               // its name is taken
               {"short_1_2", "obstacle", false},             // lacks its size and place
               {RoomName("d", 0, 0, 2), "monster1", false},  // has no layer of objects
               {"e_x_2_2_0_0_0_0_0_0", "obstacle", false},   // has no number as its type
               {withRemark, "obstacle", true}};              // rooms may have the same place
  std::string groups;
  std::size_t unusable = 0;
  for (const auto& room : rooms) {
    groups += Group(room.name, Layer(room.layer, empty));
    unusable += !room.isUsable;
  }
  ErrorLog log;
  const auto map = ReadLevelMap(Map(floors + objects + groups), anyTheme);
  ASSERT_TRUE(map);
  std::vector<std::string> names;
  for (const auto& room : map->RoomTmxInfos) names.push_back(room->RoomName);
  EXPECT_THAT(names, ElementsAre(upperLeft, lowerRight, withRemark));  // sorted by their places
  EXPECT_FALSE(map->miniMap);                                          // no name has the numbers for the room map
  EXPECT_EQ(log.Take().size(), unusable);
}

// WriteLevelMap() finds these mistakes of whoever draws a map. Otherwise only players would notice them.
TEST(MapFile, RefusesDrawingsThatCannotBePlayed) {
  constexpr int unknown = 119998;
  const struct {
    const char *part, *changed, *error;  // in LevelRun::drawing, `changed` replaces `part`
  } cases[] = {{"#...f...#", "....f...#", "the room start is open: column 1, row 5"},
               {"##=....##", "##.=...##", "the room start is open"},
               {"room start", "room begin", "no room is the start"},
               {"room hall 1 1 12", "room hall 1 1 9", "the rooms start and hall overlap"},
               {"D 0 119999", "d 0 119999", "d stands for something already"},
               {"  #.....#", "  #..d..#", "a monster stands in no room: column 5, row 10"},
               {"D 0 119999", "D 0 119998", "nothing has the id 119998"},
               {"room boss", "room boss_lair", "the label boss_lair contains _"},
               {"I 150999", "I 10200 150999", "I stands for an object and something else"}};
  const auto exists = [](int id) { return id != unknown; };
  for (const auto& [part, changed, error] : cases) {
    std::string text = LevelRun::drawing;
    text.replace(text.find(part), std::string_view(part).size(), changed);
    try {
      WriteLevelMap(text, exists);
      ADD_FAILURE() << changed;
    } catch (const Failure& failure) { EXPECT_THAT(failure.what(), HasSubstr(error)); }
  }
}

TEST(MapFile, LetsNothingStandInADoor) {
  const struct {
    const char* ids;
    bool isInTheWay;
  } cases[] = {{"10000", true},     // a wall
               {"10200", true},     // a rock
               {"10300", true},     // a box
               {"13012", true},     // another box
               {"10703", true},     // a stall
               {"10901", true},     // a trap that fights
               {"119999", true},    // a monster
               {"0 0 pit1", true},  // a monster in the third wave
               {"10400", false},    // spikes
               {"10406", false},    // mud
               {"10600", false},    // water
               {"10100", false}};   // a tile of the floor
  for (const auto& [ids, isInTheWay] : cases) {
    SCOPED_TRACE(ids);
    std::string text = LevelRun::drawing, error;
    text.insert(text.find("grid"), "x "s + ids + "\n");
    text.replace(text.find("##=....##"), 9, "##=...x##");  // the last cell of the start's door
    try {
      WriteLevelMap(text);
    } catch (const Failure& failure) { error = failure.what(); }
    EXPECT_EQ(error, isInTheWay ? "something bars the room start: column 7, row 9" : "");
  }
}

// In a drawing, each letter stands for ids. Usually, the first id is what stands there in the first wave of monsters,
// and the second id comes with the second wave. But if the first id is a floor, the second one stands on this floor.
TEST(MapFile, PutsAnObjectOnItsFloor) {
  constexpr int rock = 10200;
  std::string text = LevelRun::drawing;
  text.insert(text.find("grid"), "w 10600 10200\n");  // a rock in the water
  text.replace(text.find("#...f...#"), 9, "#..w....#");
  const auto map = ReadLevelMap(WriteLevelMap(text), anyTheme);
  ASSERT_TRUE(map);
  EXPECT_EQ(map->mapBase1_floor(4, 5), ObjectIds::water);
  // The same cell: objects are stored by their place in the room, which begins at (1, 1).
  EXPECT_EQ(map->RoomTmxInfos[0]->GetBaseLayerInfo()->GetMapedID(3, 4), rock);
}

TEST(MapFile, GivesOneErrorAndNoMapWhenItIsDamaged) {
  const auto mapWithRoom = [](const std::string& name, const std::string& rows) {
    return Map(floors + objects + Group(name, Layer("obstacle", rows)));
  };
  const std::pair<std::string, const char*> cases[] = {
      {"", "damaged XML"},
      {"<map width=\"4\" height=\"3\"", "damaged XML"},
      {"<map width=\"2000000000\" height=\"2000000000\">" + floors + objects + "</map>", "a size of"},
      {"<map width=\"-4\" height=\"-3\">" + floors + objects + "</map>", "a size of"},
      {Map(""), "地图中没有基础层"},  // there is no base layer
      {Map(floors + Layer("wall", "0,0,0\n0,0,0,0\n0,0,0,0")), "too short"},
      {Map(floors + Layer("wall", "0,0,0,0\n0,0,0,0")), "another height"},
      {Map(floors + Layer("wall", empty + "\n0,0,0,0")), "another height"},
      {Map(floors + Layer("wall", "0,0,0,0\n0,x,0,0\n0,0,0,0")), "a cell holds \"x\""},
      {Map(floors + "<layer name=\"wall\"/>"), "without its name or its data"},
      {mapWithRoom(RoomName("a", 2, 0, 3), empty), "outside of it"},
      {mapWithRoom(RoomName("a", -1, 0, 3), empty), "outside of it"},
      {mapWithRoom("a_0_2147483647_3_2147483647_0_0_0_0_0", empty), "outside of it"},  // only too wide, not too high
      {mapWithRoom(RoomName("a", 0, 0, 3), "0,0,0"), "too few rows"},
  };
  ErrorLog log;
  for (const auto& [text, error] : cases) {
    EXPECT_FALSE(ReadLevelMap(text, anyTheme)) << text;
    EXPECT_THAT(log.Take(), ElementsAre(HasSubstr(error))) << text;
  }
}

}  // namespace
