// Which room lies behind which door, for the room map on the screen. This is a tree that begins with the start room. A
// door may lead to a room that is in the tree already, such as the door back. Then the room is added again, without
// rooms below it. A finished tree never changes, so each thread may read it.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "battle/level/map_file.h"
#include "platform/object.h"

struct CRoomRelation : Object {
  std::shared_ptr<const CRoomTmxInfo> tmxInfo;
  Ref<CRoomRelation> East, South, West, North;  // null: no door there

  std::vector<Ref<CRoomRelation>> GetRoomListAdjoin() const;  // in the order east, west, south, north
  bool IsEndOfLine() const { return GetRoomListAdjoin().empty(); }
  void GetRelationLists(std::vector<Ref<CRoomRelation>>& list);  // adds this room and all below it
  CRoomRelation* GetItemByName(std::string_view name);           // this room or one below it; null: none

  using Rooms = std::vector<std::shared_ptr<const CRoomTmxInfo>>;
  static Ref<CRoomRelation> BuildTree(const Rooms& rooms);  // null: there are no rooms
};
