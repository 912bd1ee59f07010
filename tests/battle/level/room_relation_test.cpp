#include "battle/level/room_relation.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "battle/level/object_ids.h"
#include "support/config.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// A room with doors on these sides, such as "ES". There is a room every 10 cells: x and y count the rooms.
std::shared_ptr<const CRoomTmxInfo> Room(std::string name, int x, int y, std::string_view doors, int size = 5) {
  constexpr int distance = 10;
  auto room = std::make_shared<CRoomTmxInfo>();
  room->RoomName = std::move(name);
  room->RoomWidth = room->RoomHeight = size;
  room->RoomStartX = x * distance, room->RoomStartY = y * distance;
  room->Corridor_E = room->Corridor_S = room->Corridor_W = room->Corridor_N = distance - size;
  CellGrid cells(size, size);
  const int middle = size / 2, last = size - 1;
  for (const char side : doors) {
    if (side == 'E') cells(last, middle) = ObjectIds::door;
    if (side == 'S') cells(middle, last) = ObjectIds::door;
    if (side == 'W') cells(0, middle) = ObjectIds::door;
    if (side == 'N') cells(middle, 0) = ObjectIds::door;
  }
  room->roomLayerInfos.push_back({"obstacle", cells});
  return room;
}

// A room with those behind its doors, such as "start(b - - c)": b in the east, nothing in the south and west, and c in
// the north.
std::string Tree(const Ref<CRoomRelation>& node) {
  if (!node) return "-";
  if (node->IsEndOfLine()) return node->tmxInfo->RoomName;
  return node->tmxInfo->RoomName + "(" + Tree(node->East) + " " + Tree(node->South) + " " + Tree(node->West) + " " +
         Tree(node->North) + ")";
}

// The room map on the screen draws the rooms and corridors from this tree.
TEST(RoomRelation, AllBehindADoorComesBeforeTheNextDoor) {
  // a - start
  // |     |
  // b  -  c
  const auto root = CRoomRelation::BuildTree(
      {Room("a", 0, 0, "ES"), Room("start", 1, 0, "WS"), Room("b", 0, 1, "EN"), Room("c", 1, 1, "WN")});
  // From the start, the south door comes before the west door. So b is reached through c, and a through b. A room that
  // was reached before has no rooms below it.
  EXPECT_EQ(Tree(root), "start(- c(- - b(c - - a(start b - -)) start) a -)");
  EXPECT_EQ(root->GetItemByName("b"), root->South->West.Get());
  EXPECT_EQ(root->GetItemByName("d"), nullptr);
  std::vector<Ref<CRoomRelation>> all;
  root->GetRelationLists(all);
  EXPECT_EQ(all.size(), 9u);  // the names in the tree: a room is there once for each door that leads to it
}

TEST(RoomRelation, ADoorLeadsToARoomOfAnotherSize) {
  EXPECT_EQ(Tree(CRoomRelation::BuildTree({Room("a", 0, 0, "E", 3), Room("b", 1, 0, "")})), "a(b - - -)");
}

TEST(RoomRelation, ADoorToNoRoomIsOnlyLogged) {
  EXPECT_FALSE(CRoomRelation::BuildTree({}));
  ErrorLog log;
  EXPECT_EQ(Tree(CRoomRelation::BuildTree({Room("a", 0, 0, "S"), Room("b", 1, 0, "")})), "a");
  EXPECT_THAT(log.Take(), ElementsAre("tmxInfo is error! sX:2, sY:10"));  // the cell behind the corridor
  const auto endless = std::make_shared<CRoomTmxInfo>(*Room("a", 1, 0, "E"));
  endless->Corridor_E = std::numeric_limits<int>::max();
  EXPECT_EQ(Tree(CRoomRelation::BuildTree({endless})), "a");
  EXPECT_THAT(log.Take(), ElementsAre("tmxInfo is error! sX:2147483662, sY:2"));  // 10 + 5 + the corridor
}

}  // namespace
