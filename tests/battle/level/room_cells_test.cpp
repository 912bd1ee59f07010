#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <climits>

#include "battle/level/drawn_room.h"
#include "battle/world/random_mgr.h"

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::Field;
using testing::Ge;
using testing::IsEmpty;
using testing::Lt;
using testing::SizeIs;

const std::vector<std::string> open = {"#######", "#     #", "#     #", "#     #", "#     #", "#     #", "#######"};
const std::vector<std::string> full = {"#####", "#####", "#####", "#####", "#####"};

Vector2Int MapCell(int x, int y) { return corner + Vector2Int{x, y}; }

// A cell's place is its middle, but a room begins at the place of its first cell, and ends 1 m behind that of the last
// one. All devices have to find the same cells.
TEST(RoomCells, APlaceHasANearestCell) {
  const auto room = DrawRoom(open);
  const struct {
    FP x, y;
    Vector2Int nearest, roundedDown;  // nearest: at most one column or row behind the last one, which is 6
    bool isInRoom;
  } cases[] = {{1, 1, {1, 1}, {1, 1}, true},            // the middle of a cell
               {0, 3, {0, 3}, {0, 3}, false},           // on the left edge
               {0.5_fp, 3, {0, 3}, {0, 3}, true},       // halves get the even neighbour
               {1.5_fp, 2.5_fp, {2, 2}, {1, 2}, true},  // two halves
               {6.9_fp, 6.9_fp, {7, 7}, {6, 6}, true},  // just inside of the lower right corner
               {7, 7, {7, 7}, {7, 7}, false},           // the corner
               {99, 99, {7, 7}, {99, 99}, false},       // far outside
               {-5, -5, {0, 0}, {-5, -5}, false},       // also far outside
               {3, -63, {3, 0}, {3, -63}, false}};      // above the map, where z has the other sign
  for (const auto& [x, y, nearest, roundedDown, isInRoom] : cases) {
    const TSVector place = At(x, y);
    SCOPED_TRACE(testing::Message() << x.ToFloat() << ", " << y.ToFloat());
    EXPECT_EQ(room->GetRoomXY(place), nearest);
    EXPECT_EQ(room->GetRoomXY_NoClamp(place), roundedDown);
    EXPECT_EQ(room->IsPosInRoom(place), isInRoom);
  }
}

// To hide what belongs to a room, the room counts as 2 m larger on each side.
TEST(RoomCells, ThingsNearTheDoorsAreHiddenWithTheRoom) {
  const auto room = DrawRoom(open);
  EXPECT_TRUE(room->IsPosInRoomForHide(At(-1.5_fp, 3)));
  EXPECT_FALSE(room->IsPosInRoomForHide(At(-2, 3)));
}

// The last four arguments are the margins on the left, on the right, above and below.
TEST(RoomCells, EachSideOfARoomCanHaveAMargin) {
  const auto room = DrawRoom(open);
  EXPECT_FALSE(room->IsPosInRoom(At(2, 3), 2, 0, 0, 0));
  EXPECT_FALSE(room->IsPosInRoom(At(5, 3), 0, 2, 0, 0));
  EXPECT_FALSE(room->IsPosInRoom(At(3, 2), 0, 0, 2, 0));
  EXPECT_FALSE(room->IsPosInRoom(At(3, 5), 0, 0, 0, 2));
  EXPECT_TRUE(room->IsPosInRoom(At(3, 3), 2, 2, 2, 2));
}

// A random number chooses one of these cells, so all devices of a team need them in the same order. They come column by
// column. For the same reason, the squares keep their old shape, though they aren't quite around the place.
TEST(RoomCells, FreeCellsAroundAPlaceComeInAFixedOrder) {
  const auto room = DrawRoom(open);
  const TSVector middle = At(3, 3);
  // Columns and rows: from 3 - radius to 3 + radius - 1.
  EXPECT_THAT(room->GetRoundEmpty(middle, 1), ElementsAre(MapCell(2, 2), MapCell(2, 3), MapCell(3, 2), MapCell(3, 3)));
  EXPECT_THAT(room->GetRoundEmpty(At(0, 0), 2), ElementsAre(MapCell(1, 1)));  // the first column and row are walls
}

// Goods fall on a cell of this square, and summoned monsters appear there.
TEST(RoomCells, TheSquareForGoodsGrowsUntilItHasAFreeCell) {
  const auto room = DrawRoom(open);
  const TSVector middle = At(3, 3);
  Vector2Int center;
  // Columns and rows: from 3 - radius to 3 + radius - 2. So the radius 1 has a single cell.
  EXPECT_THAT(room->GetNearEmptyList(middle, center, 1), ElementsAre(MapCell(2, 2)));
  EXPECT_EQ(center, MapCell(3, 3));
  EXPECT_THAT(room->GetNearEmptyList(middle, center, 2), SizeIs(3 * 3));
  // Damaged tables may ask for any radius. The least is 1, and the greatest is the whole room.
  EXPECT_THAT(room->GetNearEmptyList(middle, center, INT_MIN), SizeIs(1));
  EXPECT_THAT(room->GetNearEmptyList(middle, center, INT_MAX), SizeIs(5 * 5));
  // If no cell is free nearby, the square grows until it has some.
  const auto freeAbove = DrawRoom({"#######", "#     #", "#######", "#######", "#######", "#######", "#######"});
  EXPECT_THAT(freeAbove->GetNearEmptyList(At(5, 5), center, 2),
              ElementsAre(MapCell(1, 1), MapCell(2, 1), MapCell(3, 1), MapCell(4, 1), MapCell(5, 1)));
  EXPECT_THAT(DrawRoom(full)->GetNearEmptyList(At(2, 2), center, 2), IsEmpty());
}

// The last two arguments: how far the edge is from the middle, and how far its cells have to be from the room's sides.
TEST(RoomCells, GetRoundSideEmptyGivesTheFreeCellsOnTheEdgeOfASquare) {
  const auto room = DrawRoom(open);
  const TSVector middle = At(3, 3);
  EXPECT_THAT(room->GetRoundSideEmpty(middle, 1, 0), SizeIs(8));
  EXPECT_THAT(room->GetRoundSideEmpty(At(4, 3), 1, 3), ElementsAre(MapCell(3, 3)));
  EXPECT_THAT(room->GetRoundSideEmpty(middle, 3, 0), IsEmpty());  // only walls
}

// Functions that choose a random cell. How many random numbers they draw only depends on the room. Otherwise the
// devices of a team would compute different battles.
struct RandomCells : testing::Test {
  RandomMgr random;
  const Ref<CRoomInstance> room = DrawRoom(open), crammed = DrawRoom(full);
  int CountDraws(auto call) {
    const uint64_t before = random.Seed();
    call();
    const uint64_t after = random.Seed();
    random.SetSeed(before);
    int count = 0;
    while (random.Seed() != after && count < 1000) random.Next(), ++count;
    return count;
  }
};

TEST_F(RandomCells, AnItemFallsNearItsPlace) {
  constexpr int radius = 2;
  FP x, z;
  EXPECT_EQ(CountDraws([&] { room->RandomItem(At(3, 3), radius, x, z); }), 1);
  EXPECT_TRUE(room->IsPosInRoom({x, 0, z}));
  EXPECT_EQ(CountDraws([&] { crammed->RandomItem(At(2, 2), radius, x, z); }), 0);  // no cell is free: it stays there
  EXPECT_EQ((TSVector{x, 0, z}), At(2, 2));
}

TEST_F(RandomCells, ACellOnTheEdgeOfASquareIsDrawnOnce) {
  constexpr int distance = 2, beyondTheRoom = 9;  // cells from the place to the edge of the square
  constexpr int margin = 0;                       // between these cells and the sides of the room
  EXPECT_EQ(CountDraws([&] { room->RandomItemSide(At(3, 3), distance, margin); }), 1);
  EXPECT_EQ(room->RandomItemSide(At(3, 3), beyondTheRoom, margin), MapCell(3, 3));  // without a cell, the place itself
}

TEST_F(RandomCells, TheFirstFreeCellNearTheMiddleNeedsNoDraw) {
  constexpr int distance = 1;  // at most, from the middle
  EXPECT_EQ(CountDraws([&] { EXPECT_EQ(room->RandomPosCenterVec(distance), (Vector2Int{2, 2})); }), 0);
}

// The argument is how far the cell has to be from the sides of the room, if possible.
TEST_F(RandomCells, ACellAwayFromTheSidesTakesAFixedNumberOfDraws) {
  const auto isInner = AllOf(Field(&Vector2Int::x, AllOf(Ge(2), Lt(5))), Field(&Vector2Int::y, AllOf(Ge(2), Lt(5))));
  EXPECT_EQ(CountDraws([&] { EXPECT_THAT(room->RandomPosVec(2), isInner); }), 2);

  // In a room without a free cell, there are 4 attempts for each of the 25 cells. Each draws a column and a row.
  EXPECT_EQ(CountDraws([&] { EXPECT_EQ(crammed->RandomPosVec(0), (Vector2Int{2, 2})); }), 2 * 4 * 25);
  const auto oneFree = DrawRoom({"#####", "####.", "#####", "#####", "#####"});
  EXPECT_EQ(oneFree->RandomPosVec(1), (Vector2Int{4, 1}));  // though it is nearer to the side than 1
}

}  // namespace
