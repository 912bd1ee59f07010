// Map files as they come with an update: read whole or refused.
#include "battle/level/way_finding.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, std::size_t size) {
  const auto map = ReadLevelMap({reinterpret_cast<const char*>(data), size}, 1);
  if (!map) return 0;
  CWayFinding finding;
  for (const auto& room : map->RoomTmxInfos) {
    room->IsBossRoom();
    finding.Init(room);
    const TSVector start{room->RoomStartX, 0, -room->RoomStartY};
    finding.FindingPath(start + TSVector::one, start + TSVector{room->RoomWidth - 2, 0, 2 - room->RoomHeight});
  }
  return 0;
}
