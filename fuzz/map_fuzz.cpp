// Map files from an update: read completely or refused.
#include "battle/level/room_instance.h"
#include "battle/level/way_finding.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, std::size_t size) {
  constexpr int themeID = 1;
  const auto map = ReadLevelMap({reinterpret_cast<const char*>(data), size}, themeID);
  // A refused map comes back as null. Nothing here catches exceptions, so one thrown by the room
  // or the path search ends the run.
  if (!map) return 0;
  CWayFinding finding;
  for (const auto& info : map->RoomTmxInfos) {
    const auto room = Make<CRoomInstance>();
    room->SetRoomTmxInfo(info);
    room->IsBossRoom();
    finding.Init(room);
    const TSVector start{room->StartX(), 0, -room->StartY()};
    // In a room of 20 by 10, the goal is start + (18, 0, -8).
    finding.FindingPath(start + TSVector::one, start + TSVector{room->RoomWidth() - 2, 0, 2 - room->RoomHeight()});
  }
  return 0;
}
