// A room from a drawing of it, for tests that need no map.
#pragma once

#include <string>
#include <vector>

#include "battle/level/object_ids.h"
#include "battle/level/room_instance.h"

constexpr Vector2Int corner{20, 30};  // the map cell of the upper left corner of all drawn rooms

// # is a wall block, and o a box. Cells with other signs are free.
inline Ref<CRoomInstance> DrawRoom(const std::vector<std::string>& rows) {
  constexpr int box = 13011;
  auto info = std::make_shared<CRoomTmxInfo>();
  info->RoomStartX = corner.x, info->RoomStartY = corner.y;
  info->RoomWidth = int(rows[0].size()), info->RoomHeight = int(rows.size());
  CellGrid cells(info->RoomWidth, info->RoomHeight);
  for (int y = 0; y < info->RoomHeight; ++y) {
    for (int x = 0; x < info->RoomWidth; ++x) {
      const char sign = rows[std::size_t(y)][std::size_t(x)];
      cells(x, y) = sign == '#' ? ObjectIds::wallBlock : sign == 'o' ? box : 0;
    }
  }
  info->roomLayerInfos.push_back({"obstacle", cells});
  const auto room = Make<CRoomInstance>();
  room->SetRoomTmxInfo(info);
  return room;
}

// The place for a column and a row of the room.
inline TSVector At(FP x, FP y) { return {corner.x + x, 0, -corner.y - y}; }
