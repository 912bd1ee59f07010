// The fight of a level, one room at a time: who may begin it, that the whole party is inside behind closed doors, and
// that nobody sees the other rooms until it is won.
#pragma once

#include <set>

#include "battle/forward.h"

class RoomFight {
 public:
  explicit RoomFight(CMapMgr& map) : map(map) {}
  CRoomInstance* Room() const;  // none in peace
  bool MayBegin(const CRoomInstance& room) const { return !Room() || Room() == &room; }
  static bool AreDoorsFree(const CRoomInstance& room);  // of all heroes. Until then nobody has entered it

  // A room becomes a fight, or one again: its doors close with all heroes and their helpers inside. Who is elsewhere
  // comes to this place. They open at once when nobody is there to fight. False while another room fights.
  bool Begin(CRoomInstance& room, TSVector place);
  void BeginAgain(CRoomInstance& room, TSVector place);  // a monster has come into a room, as out of a box
  void End();
  void WalkTo(int room);  // the party goes on, in peace

  // What is in the other rooms. Who lives or flies there can't be hit; walls and things stay solid, so that nobody who
  // is pushed through a door leaves the map. What has hidden itself before stays hidden afterwards.
  void Cover(BaseEntity& entity, bool cover);

 private:
  CMapMgr& map;  // owns this
  std::set<int> covered;
};
