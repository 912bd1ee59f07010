#include "battle/level/room_relation.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "support/config.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// A room of 5 x 5 cells with doors on these sides, each in a square of 10 x 10 cells.
std::shared_ptr<const CRoomTmxInfo> Room(std::string name, int x, int y, std::string_view doors, int size = 5) {
  auto room = std::make_shared<CRoomTmxInfo>();
  room->RoomName = std::move(name);
  room->RoomWidth = room->RoomHeight = size;
  room->RoomStartX = x * 10, room->RoomStartY = y * 10;
  room->Corridor_E = room->Corridor_S = 10 - size;
  room->Corridor_W = room->Corridor_N = 10 - size;
  CellGrid cells(size, size);
  const int middle = size / 2, last = size - 1;
  for (const char side : doors) {
    if (side == 'E') cells(last, middle) = 10500;
    if (side == 'S') cells(middle, last) = 10500;
    if (side == 'W') cells(0, middle) = 10500;
    if (side == 'N') cells(middle, 0) = 10500;
  }
  room->roomLayerInfos.push_back({"obstacle", cells});
  return room;
}

std::string Tree(const Ref<CRoomRelation>& node) {
  if (!node) return "-";
  if (node->IsEndOfLine()) return node->tmxInfo->RoomName;
  return node->tmxInfo->RoomName + "(" + Tree(node->East) + " " + Tree(node->South) + " " + Tree(node->West) + " " +
         Tree(node->North) + ")";
}

TEST(RoomRelation, FollowsEachDoorToItsEndBeforeTheNext) {
  // a - start
  // |     |
  // b  -  c
  const auto root = CRoomRelation::BuildTree(
      {Room("a", 0, 0, "ES"), Room("start", 1, 0, "WS"), Room("b", 0, 1, "EN"), Room("c", 1, 1, "WN")});
  EXPECT_EQ(Tree(root), "start(- c(- - b(c - - a(start b - -)) start) a -)");
  EXPECT_EQ(root->GetItemByName("b"), root->South->West.Get());
  EXPECT_EQ(root->GetItemByName("d"), nullptr);
  std::vector<Ref<CRoomRelation>> all;
  root->GetRelationLists(all);
  EXPECT_EQ(all.size(), 9u);
}

TEST(RoomRelation, ToleratesMapsWithoutRoomsOrDoors) {
  EXPECT_FALSE(CRoomRelation::BuildTree({}));
  EXPECT_EQ(Tree(CRoomRelation::BuildTree({Room("a", 0, 0, "E", 3), Room("b", 1, 0, "")})), "a(b - - -)");
  ErrorLog log;
  EXPECT_EQ(Tree(CRoomRelation::BuildTree({Room("a", 0, 0, "S"), Room("b", 1, 0, "")})), "a");
  EXPECT_THAT(log.Take(), ElementsAre("tmxInfo is error! sX:2, sY:10"));
  const auto endless = std::make_shared<CRoomTmxInfo>(*Room("a", 1, 0, "E"));
  endless->Corridor_E = std::numeric_limits<int>::max();
  EXPECT_EQ(Tree(CRoomRelation::BuildTree({endless})), "a");
  EXPECT_THAT(log.Take(), ElementsAre("tmxInfo is error! sX:2147483662, sY:2"));
}

}  // namespace
