// The ids of objects on the cells of a map that several sources ask for. RegisterRoomObjects() in
// objects/room_objects.cpp has all of them, with their classes.
#pragma once

struct IdRange {
  int first, last;  // both belong to the range
  constexpr bool Contains(int id) const { return id >= first && id <= last; }
};

namespace ObjectIds {

// --- floors
constexpr IdRange floorTiles{10100, 10199}, liquids{10600, 10699};
constexpr IdRange holes{10115, 10126};  // floor tiles. Nothing is created on their cells
constexpr int water = 10600;

// --- walls and doors
constexpr IdRange walls{10000, 10099};  // a block, and rows of blocks. See WallRow
constexpr int wallBlock = 10000;
constexpr int door = 10500;                            // one cell
constexpr int doorAlongX = 10502, doorAlongZ = 10503;  // five cells

// --- others
constexpr IdRange mud{10406, 10407};
constexpr int tree = 10303, portal = 10501, booth = 10702;
constexpr int cage = 10900;  // if it is created as an ETypeEntity::Goods. On a map, this id is a fighting trap

}  // namespace ObjectIds
