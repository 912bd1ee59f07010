#include "battle/level/map_file.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "battle/level/map_mgr.h"
#include "battle/level/map_writer.h"
#include "battle/world/random_mgr.h"
#include "platform/failure.h"
#include "support/config.h"
#include "support/level_run.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using namespace std::literals;

std::string Layer(const std::string& name, const std::string& rows) {
  return "<layer name=\"" + name + "\"><data>\n" + rows + "\n</data></layer>";
}
std::string Map(const std::string& content) { return "<map width=\"4\" height=\"3\">" + content + "</map>"; }
const std::string zeros = "0,0,0,0\n0,0,0,0\n0,0,0,0", floors = Layer("base_floor", zeros),
                  objects = Layer("base_object", zeros);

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
  const auto map = ReadLevelMap(WriteLevelMap(LevelRun::drawing), 1);
  ASSERT_TRUE(map);
  EXPECT_EQ(map->MapWidth(), 10);
  EXPECT_EQ(map->MapHeight(), 32);
  EXPECT_EQ(map->mapBase1_floor(5, 5), 10100);
  EXPECT_EQ(map->mapBase2_wall(2, 10), 10000);
  EXPECT_EQ(map->miniMap->nY_Length, 3);
  ASSERT_EQ(map->RoomTmxInfos.size(), 3u);
  const CRoomTmxInfo &start = *map->RoomTmxInfos[0], &hall = *map->RoomTmxInfos[1], &boss = *map->RoomTmxInfos[2];
  EXPECT_EQ(start.RoomName, "start_0_9_9_1_1_0_2_0_0_0_0_1_3");
  EXPECT_FALSE(start.IsMonsterRoom());
  EXPECT_EQ(start.GetBaseLayerInfo()->GetMapedID(2, 8), 10502);
  EXPECT_EQ(hall.RoomType, ERoomType::eMonster);
  EXPECT_EQ(hall.GetMonsterLayerCount(), 2);
  EXPECT_EQ(std::pair(hall.Corridor_S, hall.Corridor_N), std::pair(2, 2));
  EXPECT_TRUE(hall.IsMonsterRoom() && !hall.IsBossRoom());
  EXPECT_TRUE(boss.IsBossRoom());
  EXPECT_EQ(std::pair(boss.CenterX(), boss.CenterY()), std::pair(5, 27));
}

TEST(MapFile, ChoosesItsFloorByTheFirstLayersName) {
  const std::string one = "1,2,3,4,\n 5 ,6,7,1001\r\n99999,100000,1000000,100001,9", two = "0,0,0,0\n0,0,0,0\n0,0,0,8";
  for (const auto& [first, second, floorIsFirst] :
       {std::tuple("x_floor_y", "b", true), {"a", "b", false}, {"a", "floor", false}}) {
    const auto map = ReadLevelMap(Map(Layer(first, one) + Layer(second, two)), 1);
    ASSERT_TRUE(map);
    const CellGrid &read = floorIsFirst ? map->mapBase1_floor : map->mapBase2_wall,
                   &other = floorIsFirst ? map->mapBase2_wall : map->mapBase1_floor;
    EXPECT_THAT(std::vector(read.begin(), read.end()),
                ElementsAre(1, 2, 3, 4, 5, 6, 7, 1000, 99999, 100000, 1000000, 1));
    EXPECT_EQ(other(3, 2), 8);
  }
}

TEST(MapFile, DrawsTheMonstersOfItsPitsCellByCell) {
  LoadConfig("[Stage_Monster]\niTheme iMonsterSetID sMonsterlist\n4 5 1;50|2;50\n");
  RandomMgr random;
  random.SetSeed(17);
  std::vector<int> expected;
  for (int i = 0; i < 5; ++i) expected.push_back(random.Range(0, 100) <= 50 ? 1 : 2);
  random.SetSeed(17);
  const auto row = "1100005,1100005,0,0\n0,0,0,0\n0,0,0,0"s;
  const auto map = ReadLevelMap(Map(Layer("floor", row) + Layer("b", row) + "<group name=\"r_1_1_1_1_0_0_0_0_0\">" +
                                    Layer("obstacle", row) + "</group>"),
                                4);
  const CellGrid &floor = map->mapBase1_floor, &wall = map->mapBase2_wall;
  EXPECT_EQ((std::vector{floor(0, 0), wall(0, 0), floor(1, 0), wall(1, 0),
                         map->RoomTmxInfos.at(0)->GetBaseLayerInfo()->GetMapedID(0, 0)}),
            expected);
}

TEST(MapFile, LeavesOutRoomsItCannotPlace) {
  const auto group = [](const std::string& name, const std::string& layer) {
    return "<group name=\"" + name + "\">" + Layer(layer, zeros) + "</group>";
  };
  ErrorLog log;
  const auto map =
      ReadLevelMap(Map(floors + objects + group("b_1_2_2_2_1_0_0_0_0", "obstacle") +
                       group("a_0_2_2_0_0_0_0_0_0", "obstacle2") + group("a_0_2_2_0_0_0_0_0_0", "obstacle") +
                       group("short_1_2", "obstacle") + group("c_1_2_2_0_0_0_0_0_0", "monster1") +
                       group("d_x_2_2_0_0_0_0_0_0", "obstacle") + group("e_1_2_2_2_1_0_0_0_0_copy", "obstacle")),
                   1);
  ASSERT_TRUE(map);
  std::vector<std::string> names;
  for (const auto& room : map->RoomTmxInfos) names.push_back(room->RoomName);
  EXPECT_THAT(names, ElementsAre("a_0_2_2_0_0_0_0_0_0", "b_1_2_2_2_1_0_0_0_0", "e_1_2_2_2_1_0_0_0_0_copy"));
  EXPECT_FALSE(map->miniMap);
  EXPECT_EQ(log.Take().size(), 4u);
}

// Otherwise only a player would notice these mistakes.
TEST(MapFile, RefusesDrawingsThatCannotBePlayed) {
  const std::string good = LevelRun::drawing;
  const struct {
    const char *part, *changed, *error;
  } cases[] = {{"#...f...#", "....f...#", "the room start is open: column 1, row 5"},
               {"##=....##", "##.=...##", "the room start is open"},
               {"room start", "room begin", "no room is the start"},
               {"room hall 1 1 12", "room hall 1 1 9", "the rooms start and hall overlap"},
               {"D 0 119999", "d 0 119999", "d stands for something already"},
               {"  #.....#", "  #..d..#", "a monster stands in no room: column 5, row 10"},
               {"D 0 119999", "D 0 119998", "nothing has the id 119998"}};
  const auto exists = [](int id) { return id != 119998; };
  for (const auto& [part, changed, error] : cases) {
    std::string text = good;
    text.replace(text.find(part), std::string_view(part).size(), changed);
    try {
      WriteLevelMap(text, exists);
      ADD_FAILURE() << changed;
    } catch (const Failure& failure) { EXPECT_THAT(failure.what(), HasSubstr(error)); }
  }
}

TEST(MapFile, LetsNothingStandInADoor) {
  const struct {
    const char* thing;
    bool blocks;
  } cases[] = {{"10000", true},  {"10200", true},  {"10300", true},    {"10703", true},  {"10901", true},
               {"13012", true},  {"119999", true}, {"0 0 pit1", true}, {"10400", false}, {"10406", false},
               {"10600", false}, {"10100", false}};  // spikes, mud, water and a tile: heroes walk over them
  for (const auto& [thing, bars] : cases) {
    SCOPED_TRACE(thing);
    std::string text = LevelRun::drawing, error;
    text.insert(text.find("grid"), "x "s + thing + "\n");
    text.replace(text.find("##=....##"), 9, "##=...x##");  // the last cell of the start's door
    try {
      WriteLevelMap(text);
    } catch (const Failure& failure) { error = failure.what(); }
    EXPECT_EQ(error, bars ? "something bars the room start: column 7, row 9" : "");
  }
}

TEST(MapFile, PutsAThingOnItsFloor) {
  constexpr int water = 10600, rock = 10200;
  std::string text = LevelRun::drawing;
  text.insert(text.find("grid"), "w 10600 10200\n");
  text.replace(text.find("#...f...#"), 9, "#..w....#");
  const auto map = ReadLevelMap(WriteLevelMap(text), 1);
  ASSERT_TRUE(map);
  EXPECT_EQ(map->mapBase1_floor(4, 5), water);
  // The same cell: things are stored by their place in the room, which begins at (1, 1).
  EXPECT_EQ(map->RoomTmxInfos[0]->GetBaseLayerInfo()->GetMapedID(3, 4), rock);
}

TEST(MapFile, GivesOneErrorAndNoMapWhenItIsDamaged) {
  const auto room = [](const std::string& name, const std::string& rows) {
    return Map(floors + objects + "<group name=\"" + name + "\">" + Layer("obstacle", rows) + "</group>");
  };
  const std::pair<std::string, const char*> cases[] = {
      {"", "damaged XML"},
      {"<map width=\"4\" height=\"3\"", "damaged XML"},
      {"<map width=\"2000000000\" height=\"2000000000\">" + floors + objects + "</map>", "a size of"},
      {"<map width=\"-4\" height=\"-3\">" + floors + objects + "</map>", "a size of"},
      {Map(""), "地图中没有基础层"},
      {Map(floors + Layer("b", "0,0,0\n0,0,0,0\n0,0,0,0")), "too short"},
      {Map(floors + Layer("b", "0,0,0,0\n0,0,0,0")), "another height"},
      {Map(floors + Layer("b", zeros + "\n0,0,0,0")), "another height"},
      {Map(floors + Layer("b", "0,0,0,0\n0,x,0,0\n0,0,0,0")), "a cell holds \"x\""},
      {Map(floors + "<layer name=\"b\"/>"), "without its name or its data"},
      {room("a_0_3_3_2_0_0_0_0_0", zeros), "outside of it"},
      {room("a_0_3_3_-1_0_0_0_0_0", zeros), "outside of it"},
      {room("a_0_2147483647_3_2147483647_0_0_0_0_0", zeros), "outside of it"},
      {room("a_0_3_3_0_0_0_0_0_0", "0,0,0"), "too few rows"},
  };
  ErrorLog log;
  for (const auto& [text, error] : cases) {
    EXPECT_FALSE(ReadLevelMap(text, 1)) << text;
    EXPECT_THAT(log.Take(), ElementsAre(HasSubstr(error))) << text;
  }
}

}  // namespace
