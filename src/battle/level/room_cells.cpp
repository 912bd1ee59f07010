// Places in a room: from places to cells and back, and free cells for things that have to appear somewhere. All devices
// have to choose the same cell. So never change the number of random draws, nor the order of the cells.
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
bool CRoomInstance::IsPosInRoom(TSVector pos, FP offsetLeft, FP offsetRight, FP offsetUp, FP offsetDown) const {
  pos -= Offset;
  return pos.x - offsetLeft > StartX() && pos.x + offsetRight < IndexEndX() && pos.z + offsetUp < -StartY() &&
         pos.z - offsetDown > -IndexEndY();
}

bool CRoomInstance::IsMapPosNothing(int x, int y) const {
  return _mappeddata && _mappeddata->Contains(x, y) && (*_mappeddata)(x, y) < 1;
}

bool CRoomInstance::IsInsideWalls(TSVector pos, FP margin) const {
  // A cell reaches half a meter to each side of its place, and the outermost cells are walls.
  const FP low = margin + 0.5_fp, high = margin + 1.5_fp;
  return IsPosInRoom(pos, low, high, low, high);
}
bool CRoomInstance::IsFree(TSVector pos) const {
  if (!IsInsideWalls(pos)) return false;
  const uint32_t solid = LayerMask(CLayerMgr::MapOutWall, CLayerMgr::Stone);
  return !WorldMgr::Get()->PhysicsMgr().Raycast({pos.x, 0, pos.z}, TSVector::up, 0.1_fp, solid);
}

TSVector CRoomInstance::NearestFree(TSVector pos) const {
  if (IsFree(pos)) return pos;
  TSVector nearest = pos;
  FP least = -1;
  for (int x = 1; x < RoomWidth() - 1; ++x) {
    for (int y = 1; y < RoomHeight() - 1; ++y) {
      const TSVector cell = CMapMgr::GetWorldPosition(ToMapCell({x, y}));
      const FP distance = cell.DistanceTo({pos.x, 0, pos.z});
      if ((least >= 0 && distance >= least) || !IsFree(cell)) continue;
      nearest = cell;
      least = distance;
    }
  }
  return nearest;
}

Vector2Int CRoomInstance::GetCenterPos() const { return {RoomTmxInfo->CenterX(), RoomTmxInfo->CenterY()}; }
TSVector CRoomInstance::GetRoomCenterWorldPos() const { return CMapMgr::GetWorldPosition(GetCenterPos()); }

// --- free cells around a place, as map cells

namespace {

Vector2Int Draw(const std::vector<Vector2Int>& cells) {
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

std::vector<Vector2Int> CRoomInstance::GetRoundEmpty(TSVector pos, int size) const {
  const Vector2Int center = GetRoomXY(pos);
  return FreeCells(center - Vector2Int{size, size}, center + Vector2Int{size, size});
}

std::vector<Vector2Int> CRoomInstance::GetNearEmptyList(TSVector pos, Vector2Int& GoldsCenter, int radius) const {
  const Vector2Int center = GetRoomXY(pos), last{RoomWidth() - 1, RoomHeight() - 1};
  GoldsCenter = ToMapCell(center);
  for (radius = std::clamp(radius, 0, RoomWidth() + RoomHeight());; ++radius) {  // the tables may ask for any radius
    const Vector2Int end = center + Vector2Int{radius - 1, radius - 1};
    auto cells = FreeCells(center - Vector2Int{radius, radius}, {std::min(end.x, last.x), std::min(end.y, last.y)});
    if (!cells.empty() || radius > std::max(RoomWidth(), RoomHeight())) return cells;
  }
}

std::vector<Vector2Int> CRoomInstance::GetRoundSideEmpty(TSVector pos, int size, int offset) const {
  const Vector2Int center = GetRoomXY(pos);
  const auto clamp = [offset](int value, int all) {  // a large offset leaves a range without cells
    return value < offset ? offset : value > all - offset ? all - offset : value;
  };
  std::vector<Vector2Int> cells;
  for (int x = clamp(center.x - size, RoomWidth()); x < clamp(center.x + size + 1, RoomWidth()); ++x) {
    for (int y = clamp(center.y - size, RoomHeight()); y < clamp(center.y + size + 1, RoomHeight()); ++y) {
      const bool isSide = std::abs(x - center.x) == size || std::abs(y - center.y) == size;
      if (isSide && IsMapPosNothing(x, y)) cells.push_back(ToMapCell({x, y}));
    }
  }
  return cells;
}

// --- random places

void CRoomInstance::RandomItem(TSVector pos, int range, FP& endx, FP& endz) const {
  endx = pos.x, endz = pos.z;
  for (int wider = 0; wider <= 10; ++wider) {
    const auto cells = GetRoundEmpty(pos, range + wider);
    if (cells.empty()) continue;
    const TSVector place = CMapMgr::GetWorldPosition(Draw(cells));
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

Vector2Int CRoomInstance::RandomPosCenterVec(int offset) const {  // the first free cell near the middle
  const int h = RoomWidth() / 2, v = RoomHeight() / 2;
  for (int x = std::max(1, h - offset); x < std::min(RoomWidth() - 1, h + offset); ++x) {
    for (int y = std::max(1, v - offset); y < std::min(RoomHeight() - 1, v + offset); ++y) {
      if (IsMapPosNothing(x, y)) return {x, y};
    }
  }
  return RandomPosVec(1);
}

TSVector CRoomInstance::RandomItemSide(const BaseEntity& entity) const {
  constexpr int range = 2;  // map cells
  const auto cells = GetRoundSideEmpty(entity.Position(), range, 0);
  return cells.empty() ? entity.Position() : CMapMgr::GetWorldPosition(Draw(cells));
}
Vector2Int CRoomInstance::RandomItemSide(TSVector posCenter, int size, int offset) const {
  const auto cells = GetRoundSideEmpty(posCenter, size, offset);
  return cells.empty() ? ToMapCell(GetRoomXY(posCenter)) : Draw(cells);
}

TSVector CRoomInstance::RandomItemSides(const BaseEntity& entity, int rangemin, int rangemax) const {
  std::vector<Vector2Int> cells;
  const auto add = [&](int distance) {
    const auto side = GetRoundSideEmpty(entity.Position(), distance, 0);
    cells.insert(cells.end(), side.begin(), side.end());
  };
  for (int distance = rangemin; distance <= rangemax; ++distance) add(distance);
  for (int wider = 1; wider <= 10 && cells.empty(); ++wider) add(rangemax + wider);
  return cells.empty() ? RandomPosition(0) : CMapMgr::GetWorldPosition(Draw(cells));
}
