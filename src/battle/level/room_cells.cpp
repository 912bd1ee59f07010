// Places in a room: from places to cells and back, and free cells for things that have to appear somewhere. All devices
// of a team have to choose the same cell. So never change the number of random draws, nor the order of the cells.
#include <algorithm>

#include "battle/level/room_instance.h"
#include "battle/world/base_entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"

void CRoomInstance::SetRoomTmxInfo(std::shared_ptr<const CRoomTmxInfo> info) {
  RoomTmxInfo = std::move(info);
  TotalLayer = RoomTmxInfo->GetMonsterLayerCount();
  CurLayer = 0;
  const RoomLayerInfo* const base = RoomTmxInfo->GetBaseLayerInfo();
  _mappeddata = base ? &base->RoomLayerMap : nullptr;
}

// Beyond the right or lower wall, this returns the column or row behind the last one.
Vector2Int CRoomInstance::GetRoomXY(TSVector pos) const {
  pos -= Offset;
  return {std::clamp(pos.x.Round() - StartX(), 0, RoomWidth()), std::clamp(-pos.z.Round() - StartY(), 0, RoomHeight())};
}
Vector2Int CRoomInstance::GetRoomXY_NoClamp(TSVector pos) const {
  pos -= Offset;
  return {pos.x.Floor() - StartX(), (-pos.z).Floor() - StartY()};
}

bool CRoomInstance::IsPosInRoom(TSVector pos) const { return IsPosInRoom(pos, TSVector()); }
bool CRoomInstance::IsPosInRoom(TSVector pos, TSVector offset) const {
  return IsPosInRoom(pos, offset.x, offset.x, offset.z, offset.z);
}
// The offsets tell how far the place has to be from each side. With negative ones, it may also be so far outside.
bool CRoomInstance::IsPosInRoom(TSVector pos, FP offsetLeft, FP offsetRight, FP offsetUp, FP offsetDown) const {
  pos -= Offset;
  return pos.x - offsetLeft > StartX() && pos.x + offsetRight < IndexEndX() && pos.z + offsetUp < -StartY() &&
         pos.z - offsetDown > -IndexEndY();
}

bool CRoomInstance::IsMapPosNothing(int x, int y) const {
  return _mappeddata && _mappeddata->Contains(x, y) && (*_mappeddata)(x, y) < 1;
}

bool CRoomInstance::IsInsideWalls(TSVector pos, FP margin) const {
  // The outermost cells are walls, and a cell reaches half a meter to each side of its place.
  const FP leftAndUp = margin + 0.5_fp, rightAndDown = margin + 1.5_fp;
  return IsPosInRoom(pos, leftAndUp, rightAndDown, leftAndUp, rightAndDown);
}
bool CRoomInstance::IsFree(TSVector pos) const {
  if (!IsInsideWalls(pos)) return false;
  const uint32_t solid = LayerMask(CLayerMgr::MapOutWall, CLayerMgr::Stone);
  return !WorldMgr::Get()->PhysicsMgr().Raycast({pos.x, 0, pos.z}, TSVector::up, 0.1_fp, solid);
}

TSVector CRoomInstance::NearestFree(TSVector pos) const {
  if (IsFree(pos)) return pos;
  TSVector nearest = pos;
  FP leastDistance = -1;  // -1: no free cell yet
  for (int x = 1; x < RoomWidth() - 1; ++x) {
    for (int y = 1; y < RoomHeight() - 1; ++y) {
      const TSVector cell = CMapMgr::GetWorldPosition(ToMapCell({x, y}));
      const FP distance = cell.DistanceTo({pos.x, 0, pos.z});
      const bool isNearer = leastDistance < 0 || distance < leastDistance;
      if (!isNearer || !IsFree(cell)) continue;
      nearest = cell;
      leastDistance = distance;
    }
  }
  return nearest;
}

Vector2Int CRoomInstance::GetCenterPos() const { return {RoomTmxInfo->CenterX(), RoomTmxInfo->CenterY()}; }
TSVector CRoomInstance::GetRoomCenterWorldPos() const { return CMapMgr::GetWorldPosition(GetCenterPos()); }

// --- free cells around a place, as map cells

namespace {

// If no cell is free as near as a caller wants, the searches below go up to so many cells farther.
constexpr int maxCellsFarther = 10;

Vector2Int DrawCell(const std::vector<Vector2Int>& cells) {
  return cells[std::size_t(RandomMgr::Get().Range(0, int(cells.size())))];
}

}  // namespace

std::vector<Vector2Int> CRoomInstance::FreeCells(Vector2Int from, Vector2Int end) const {
  std::vector<Vector2Int> cells;
  for (int x = std::max(from.x, 1); x < std::min(end.x, RoomWidth()); ++x) {
    for (int y = std::max(from.y, 1); y < std::min(end.y, RoomHeight()); ++y) {
      if (IsMapPosNothing(x, y)) cells.push_back(ToMapCell({x, y}));
    }
  }
  return cells;
}

// The free cells of a square, which reaches one cell less to the right and down than to the left and up.
std::vector<Vector2Int> CRoomInstance::GetRoundEmpty(TSVector pos, int size) const {
  const Vector2Int center = GetRoomXY(pos);
  return FreeCells(center - Vector2Int{size, size}, center + Vector2Int{size, size});
}

std::vector<Vector2Int> CRoomInstance::GetNearEmptyList(TSVector pos, Vector2Int& GoldsCenter, int radius) const {
  const Vector2Int center = GetRoomXY(pos), lowerRightWall{RoomWidth() - 1, RoomHeight() - 1};
  GoldsCenter = ToMapCell(center);
  radius = std::clamp(radius, 0, RoomWidth() + RoomHeight());  // the tables may ask for any radius
  for (;; ++radius) {
    const Vector2Int end = center + Vector2Int{radius - 1, radius - 1};
    auto cells = FreeCells(center - Vector2Int{radius, radius},
                           {std::min(end.x, lowerRightWall.x), std::min(end.y, lowerRightWall.y)});
    const bool coversWholeRoom = radius > std::max(RoomWidth(), RoomHeight());
    if (!cells.empty() || coversWholeRoom) return cells;
  }
}

// The free cells on the edge of a square: they are `size` columns or rows away from the place.
std::vector<Vector2Int> CRoomInstance::GetRoundSideEmpty(TSVector pos, int size, int offset) const {
  const Vector2Int center = GetRoomXY(pos);
  // Keeps a column or a row away from the sides of the room. Unlike std::clamp, this allows an offset beyond the
  // middle.
  const auto keepOffset = [offset](int value, int roomSize) {
    if (value < offset) return offset;
    return std::min(value, roomSize - offset);
  };
  std::vector<Vector2Int> cells;
  const int firstX = keepOffset(center.x - size, RoomWidth()), endX = keepOffset(center.x + size + 1, RoomWidth());
  const int firstY = keepOffset(center.y - size, RoomHeight()), endY = keepOffset(center.y + size + 1, RoomHeight());
  for (int x = firstX; x < endX; ++x) {
    for (int y = firstY; y < endY; ++y) {
      const bool isSide = std::abs(x - center.x) == size || std::abs(y - center.y) == size;
      if (isSide && IsMapPosNothing(x, y)) cells.push_back(ToMapCell({x, y}));
    }
  }
  return cells;
}

// --- random places

void CRoomInstance::RandomItem(TSVector pos, int range, FP& endx, FP& endz) const {
  endx = pos.x, endz = pos.z;
  for (int farther = 0; farther <= maxCellsFarther; ++farther) {
    const auto cells = GetRoundEmpty(pos, range + farther);
    if (cells.empty()) continue;
    const TSVector place = CMapMgr::GetWorldPosition(DrawCell(cells));
    endx = place.x, endz = place.z;
    return;
  }
}
void CRoomInstance::RandomItem(const BaseEntity& entity, int range, FP& endx, FP& endz) const {
  RandomItem(entity.Position(), range, endx, endz);
}

Vector2Int CRoomInstance::RandomPosVec(int offset) const {
  RandomMgr& random = RandomMgr::Get();
  for (int tries = 4 * RoomWidth() * RoomHeight(); tries > 0; --tries) {
    const int x = random.Range(offset, RoomWidth() - offset);
    const int y = random.Range(offset, RoomHeight() - offset);
    if (IsMapPosNothing(x, y)) return {x, y};
  }
  // Perhaps there is a free cell nearer to the sides.
  for (int x = 0; x < RoomWidth(); ++x) {
    for (int y = 0; y < RoomHeight(); ++y) {
      if (IsMapPosNothing(x, y)) return {x, y};
    }
  }
  return {RoomWidth() / 2, RoomHeight() / 2};
}
TSVector CRoomInstance::RandomPosition(int offset) const {
  return CMapMgr::GetWorldPosition(ToMapCell(RandomPosVec(offset)));
}

// The first free cell near the middle. With offset 0, the loops look at no cell, so the result is random.
Vector2Int CRoomInstance::RandomPosCenterVec(int offset) const {
  const int middleX = RoomWidth() / 2, middleY = RoomHeight() / 2;
  for (int x = std::max(1, middleX - offset); x < std::min(RoomWidth() - 1, middleX + offset); ++x) {
    for (int y = std::max(1, middleY - offset); y < std::min(RoomHeight() - 1, middleY + offset); ++y) {
      if (IsMapPosNothing(x, y)) return {x, y};
    }
  }
  constexpr int notOnWalls = 1;
  return RandomPosVec(notOnWalls);
}

TSVector CRoomInstance::RandomItemSide(const BaseEntity& entity) const {
  constexpr int distance = 2, offset = 0;  // cells
  const auto cells = GetRoundSideEmpty(entity.Position(), distance, offset);
  return cells.empty() ? entity.Position() : CMapMgr::GetWorldPosition(DrawCell(cells));
}
Vector2Int CRoomInstance::RandomItemSide(TSVector posCenter, int size, int offset) const {
  const auto cells = GetRoundSideEmpty(posCenter, size, offset);
  return cells.empty() ? ToMapCell(GetRoomXY(posCenter)) : DrawCell(cells);
}

TSVector CRoomInstance::RandomItemSides(const BaseEntity& entity, int rangemin, int rangemax) const {
  std::vector<Vector2Int> cells;
  const auto addCellsAt = [&](int distance) {
    constexpr int offset = 0;
    const auto side = GetRoundSideEmpty(entity.Position(), distance, offset);
    cells.insert(cells.end(), side.begin(), side.end());
  };
  for (int distance = rangemin; distance <= rangemax; ++distance) addCellsAt(distance);
  for (int farther = 1; farther <= maxCellsFarther && cells.empty(); ++farther) addCellsAt(rangemax + farther);
  return cells.empty() ? RandomPosition(0) : CMapMgr::GetWorldPosition(DrawCell(cells));
}
