#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <climits>

#include "battle/level/room_instance.h"
#include "battle/world/random_mgr.h"

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::Field;
using testing::Ge;
using testing::IsEmpty;
using testing::Lt;
using testing::SizeIs;

// Rooms at column 20, row 30; # is taken.
struct Room {
  explicit Room(const std::vector<std::string>& rows) {
    auto info = std::make_shared<CRoomTmxInfo>();
    info->RoomStartX = 20, info->RoomStartY = 30;
    info->RoomWidth = int(rows[0].size()), info->RoomHeight = int(rows.size());
    CellGrid cells(info->RoomWidth, info->RoomHeight);
    for (int y = 0; y < info->RoomHeight; ++y) {
      for (int x = 0; x < info->RoomWidth; ++x) cells(x, y) = rows[std::size_t(y)][std::size_t(x)] == '#' ? 10000 : 0;
    }
    info->roomLayerInfos.push_back({"obstacle", cells});
    room->SetRoomTmxInfo(info);
  }
  CRoomInstance* operator->() const { return room.Get(); }
  const Ref<CRoomInstance> room = Make<CRoomInstance>();
};
const std::vector<std::string> open = {"#######", "#     #", "#     #", "#     #", "#     #", "#     #", "#######"};
const std::vector<std::string> full = {"#####", "#####", "#####", "#####", "#####"};
TSVector At(FP x, FP y) { return {x + 20, 0, -y - 30}; }

TEST(RoomCells, KnowWhereAPlaceIs) {
  const Room room(open);
  const struct {
    FP x, y;
    Vector2Int rounded, cut;
    bool isIn;
  } cases[] = {{1, 1, {1, 1}, {1, 1}, true},           {0, 3, {0, 3}, {0, 3}, false},
               {0.5_fp, 3, {0, 3}, {0, 3}, true},      {1.5_fp, 2.5_fp, {2, 2}, {1, 2}, true},
               {6.9_fp, 6.9_fp, {7, 7}, {6, 6}, true}, {7, 7, {7, 7}, {7, 7}, false},
               {99, 99, {7, 7}, {99, 99}, false},      {-5, -5, {0, 0}, {-5, -5}, false},
               {3, -63, {3, 0}, {3, -63}, false}};  // as far above the map as the room is below its edge
  for (const auto& [x, y, rounded, cut, isIn] : cases) {
    const TSVector place = At(x, y);
    SCOPED_TRACE(testing::Message() << x.ToFloat() << ", " << y.ToFloat());
    EXPECT_EQ(room->GetRoomXY(place), rounded);
    EXPECT_EQ(room->GetRoomXY_NoClamp(place), cut);
    EXPECT_EQ(room->IsPosInRoom(place), isIn);
  }
  EXPECT_TRUE(room->IsPosInRoomForHide(At(-1.5_fp, 3)));
  EXPECT_FALSE(room->IsPosInRoomForHide(At(-2, 3)));
  // Left, right, up and down have margins of their own.
  EXPECT_FALSE(room->IsPosInRoom(At(2, 3), 2, 0, 0, 0));
  EXPECT_FALSE(room->IsPosInRoom(At(5, 3), 0, 2, 0, 0));
  EXPECT_FALSE(room->IsPosInRoom(At(3, 2), 0, 0, 2, 0));
  EXPECT_FALSE(room->IsPosInRoom(At(3, 5), 0, 0, 0, 2));
  EXPECT_TRUE(room->IsPosInRoom(At(3, 3), 2, 2, 2, 2));
}

TEST(RoomCells, AreSearchedInTheSameOrderEverywhere) {
  const Room room(open);
  const Vector2Int corner{20, 30};
  const TSVector place = At(3, 3);
  EXPECT_THAT(room->GetRoundEmpty(place, 1), ElementsAre(corner + Vector2Int{2, 2}, corner + Vector2Int{2, 3},
                                                         corner + Vector2Int{3, 2}, corner + Vector2Int{3, 3}));
  EXPECT_THAT(room->GetRoundEmpty(At(0, 0), 2), ElementsAre(corner + Vector2Int{1, 1}));  // never in the first line

  Vector2Int center;
  EXPECT_THAT(room->GetNearEmptyList(place, center, 1), ElementsAre(corner + Vector2Int{2, 2}));
  EXPECT_EQ(center, (corner + Vector2Int{3, 3}));
  EXPECT_THAT(room->GetNearEmptyList(place, center, 2), SizeIs(9));
  EXPECT_THAT(room->GetNearEmptyList(place, center, INT_MIN), SizeIs(1));
  EXPECT_THAT(room->GetNearEmptyList(place, center, INT_MAX), SizeIs(room->GetNearEmptyList(place, center, 9).size()));
  // If no cell is free nearby, it looks farther away.
  const Room corners({"#######", "#     #", "#######", "#######", "#######", "#######", "#######"});
  EXPECT_THAT(corners->GetNearEmptyList(At(5, 5), center, 2),
              ElementsAre(corner + Vector2Int{1, 1}, corner + Vector2Int{2, 1}, corner + Vector2Int{3, 1},
                          corner + Vector2Int{4, 1}, corner + Vector2Int{5, 1}));
  EXPECT_THAT(Room(full)->GetNearEmptyList(At(2, 2), center, 2), IsEmpty());

  EXPECT_THAT(room->GetRoundSideEmpty(place, 1, 0), SizeIs(8));
  EXPECT_THAT(room->GetRoundSideEmpty(At(4, 3), 1, 3), ElementsAre(corner + Vector2Int{3, 3}));
  EXPECT_THAT(room->GetRoundSideEmpty(place, 3, 0), IsEmpty());  // the wall
}

TEST(RoomCells, GiveRandomPlacesWithAFixedNumberOfDraws) {
  RandomMgr random;
  const Room room(open), crammed(full);
  const auto draws = [&](auto call) {  // the draws that a call takes
    const uint64_t before = random.Seed();
    call();
    const uint64_t after = random.Seed();
    random.SetSeed(before);
    int count = 0;
    while (random.Seed() != after && count < 1000) random.Next(), ++count;
    return count;
  };
  FP x, z;
  EXPECT_EQ(draws([&] { room->RandomItem(At(3, 3), 2, x, z); }), 1);
  EXPECT_TRUE(room->IsPosInRoom({x, 0, z}));
  EXPECT_EQ(draws([&] { crammed->RandomItem(At(2, 2), 2, x, z); }), 0);
  EXPECT_EQ((TSVector{x, 0, z}), At(2, 2));

  EXPECT_EQ(draws([&] { EXPECT_EQ(room->RandomPosCenterVec(1), (Vector2Int{2, 2})); }), 0);
  const auto isInner = AllOf(Field(&Vector2Int::x, AllOf(Ge(2), Lt(5))), Field(&Vector2Int::y, AllOf(Ge(2), Lt(5))));
  EXPECT_EQ(draws([&] { EXPECT_THAT(room->RandomPosVec(2), isInner); }), 2);

  // The search ends in each room.
  EXPECT_EQ(draws([&] { EXPECT_EQ(crammed->RandomPosVec(0), (Vector2Int{2, 2})); }), 2 * 4 * 25);
  const Room oneFree({"#####", "####.", "#####", "#####", "#####"});
  EXPECT_EQ(oneFree->RandomPosVec(1), (Vector2Int{4, 1}));

  EXPECT_EQ(draws([&] { room->RandomItemSide(At(3, 3), 2, 0); }), 1);
  EXPECT_EQ(room->RandomItemSide(At(3, 3), 9, 0), (Vector2Int{23, 33}));
}

}  // namespace
