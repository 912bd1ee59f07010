#include "battle/level/room_relation.h"

#include <algorithm>

#include "battle/level/map_mgr.h"
#include "core/log/diagnostic.h"

namespace {

class Builder {
 public:
  explicit Builder(const CRoomRelation::Rooms& rooms) : rooms(rooms) {}

  Ref<CRoomRelation> CreateNode(const std::shared_ptr<const CRoomTmxInfo>& room) {
    const auto node = Make<CRoomRelation>();
    node->tmxInfo = room;
    if (std::ranges::find(added, room.get()) != added.end()) return node;
    added.push_back(room.get());
    // If there are two ways to a room, the order of the sides decides where the room is in the tree. All that is behind
    // a door comes before the next side.
    const int width = room->RoomWidth, height = room->RoomHeight;
    const int64_t x = room->RoomStartX, y = room->RoomStartY;  // a damaged file may have corridors of any length
    const int64_t middleX = x + width / 2, middleY = y + height / 2;
    const Vector2Int east{width - 1, height / 2}, south{width / 2, height - 1}, west{0, height / 2},
        north{width / 2, 0};
    // The id of a narrow door is in the middle of its side. That of a wide one is two cells farther down or left.
    constexpr Vector2Int down{0, 2}, left{-2, 0};
    if (HasDoor(*room, east, down)) node->East = CreateNodeAt(x + width + room->Corridor_E, middleY);
    if (HasDoor(*room, south, left)) node->South = CreateNodeAt(middleX, y + height + room->Corridor_S);
    if (HasDoor(*room, west, down)) node->West = CreateNodeAt(x - room->Corridor_W, middleY);
    if (HasDoor(*room, north, left)) node->North = CreateNodeAt(middleX, y - room->Corridor_N);
    return node;
  }

 private:
  static bool HasDoor(const CRoomTmxInfo& room, Vector2Int middleOfSide, Vector2Int toWideDoor) {
    const RoomLayerInfo* const base = room.GetBaseLayerInfo();
    const auto isDoor = [&](Vector2Int cell) {
      return room.IsValid(cell.x, cell.y) && CMapMgr::IsDoor(base->GetMapedID(cell.x, cell.y));
    };
    return base && (isDoor(middleOfSide) || isDoor(middleOfSide + toWideDoor));
  }

  // The room at this map cell, with all that is behind its doors. Null: there is no room, and the map is damaged.
  Ref<CRoomRelation> CreateNodeAt(int64_t x, int64_t y) {
    const auto hasCell = [&](const auto& room) {  // also the cells next to its right and lower side
      return room->RoomStartX <= x && x <= room->RoomStartX + room->RoomWidth && room->RoomStartY <= y &&
             y <= room->RoomStartY + room->RoomHeight;
    };
    const auto room = std::ranges::find_if(rooms, hasCell);
    if (room != rooms.end()) return CreateNode(*room);
    Diagnostic::Error("tmxInfo is error! sX:{0}, sY:{1}", x, y);
    return nullptr;
  }

  const CRoomRelation::Rooms& rooms;
  std::vector<const CRoomTmxInfo*> added;  // rooms that are in the tree already
};

}  // namespace

Ref<CRoomRelation> CRoomRelation::BuildTree(const Rooms& rooms) {
  if (rooms.empty()) return nullptr;
  const auto start = std::ranges::find_if(rooms, &CRoomTmxInfo::IsStart);
  return Builder(rooms).CreateNode(start != rooms.end() ? *start : rooms.front());
}

std::vector<Ref<CRoomRelation>> CRoomRelation::GetRoomListAdjoin() const {
  std::vector<Ref<CRoomRelation>> rooms{East, West, South, North};
  std::erase(rooms, nullptr);
  return rooms;
}

void CRoomRelation::GetRelationLists(std::vector<Ref<CRoomRelation>>& list) {
  const Ref<CRoomRelation> self(this);
  if (std::ranges::find(list, self) != list.end()) return;
  list.push_back(self);
  for (const auto& room : GetRoomListAdjoin()) room->GetRelationLists(list);
}

CRoomRelation* CRoomRelation::GetItemByName(std::string_view name) {
  if (tmxInfo->RoomName == name) return this;
  for (const auto& room : GetRoomListAdjoin()) {
    if (CRoomRelation* const found = room->GetItemByName(name)) return found;
  }
  return nullptr;
}
