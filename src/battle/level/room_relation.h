// Which room lies behind which door, as the room map draws it: a tree from the start room on. A room that is reached a
// second time is a leaf. Nobody changes it once it is built, so every thread may read it.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "battle/level/map_file.h"
#include "platform/object.h"

struct CRoomRelation : Object {
  std::shared_ptr<const CRoomTmxInfo> tmxInfo;
  Ref<CRoomRelation> East, South, West, North;

  std::vector<Ref<CRoomRelation>> GetRoomListAdjoin() const;  // east, west, south, north
  bool IsEndOfLine() const { return GetRoomListAdjoin().empty(); }
  void GetRelationLists(std::vector<Ref<CRoomRelation>>& list);  // itself and all below it
  CRoomRelation* GetItemByName(std::string_view name);           // itself or one below it

  using Rooms = std::vector<std::shared_ptr<const CRoomTmxInfo>>;
  static Ref<CRoomRelation> Of(const Rooms& rooms);  // none without rooms
};
