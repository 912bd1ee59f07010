// The fights of a level. Heroes fight in one room at a time: its doors close with the whole party inside, and the other
// rooms are hidden until the fight is won.
#pragma once

#include <set>

#include "battle/forward.h"

class RoomFight {
 public:
  explicit RoomFight(CMapMgr& map) : map(map) {}
  CRoomInstance* ActiveRoom() const;  // where the heroes fight; null: there is no fight
  // False: the heroes fight in another room.
  bool CanBegin(const CRoomInstance& room) const { return !ActiveRoom() || ActiveRoom() == &room; }
  // True: neither `entering` nor a friend who follows him closely is in a doorway of the room. Until then, `entering`
  // doesn't count as having entered it.
  static bool AreDoorsFree(const CRoomInstance& room, const Player& entering);

  // Begins a fight in a room: closes its doors, and fetches heroes and helpers from elsewhere to this place. If the
  // room has no monsters, the doors open again at once. False: the heroes fight in another room, and nothing happens.
  bool Begin(CRoomInstance& room, TSVector place);
  // For a room that was cleared, or that had no monsters, if one has come into it, such as out of a box. The new fight
  // begins now, or, if the heroes fight in another room, at their next visit.
  void BeginAgain(CRoomInstance& room, TSVector place);
  void End();                      // opens the doors, and shows the other rooms again
  void SetCurRoomIndex(int room);  // makes this room the current one, without a fight

  // Hides an entity of another room during a fight, or shows it again. Hidden monsters and bullets let others pass, and
  // heroes don't aim at them. Walls and things stay solid, so that a hero who is pushed through a door can't leave the
  // map. An entity that was hidden before the fight stays so after it.
  void SetHidden(BaseEntity& entity, bool hide);

 private:
  CMapMgr& map;             // owns this
  std::set<int> hiddenIDs;  // ids of the entities that SetHidden() has hidden
};
