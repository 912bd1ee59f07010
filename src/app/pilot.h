// A simple scripted player for a run. He fights the monsters of each room, takes what lies there, uses the things of
// the room, and then goes on to the next room or through the portal. He only uses the stick and the buttons.
#pragma once

#include <functional>
#include <map>
#include <set>
#include <string>

#include "battle/forward.h"
#include "battle/level/vector2_int.h"
#include "shell/events/player_input.h"

class Pilot {
 public:
  explicit Pilot(std::function<void(const std::string&)> reportLine) : reportLine(std::move(reportLine)) {}
  void UpdateStats();             // call it before each logic frame: updates the numbers below
  void Play(PlayerInput& input);  // fills in the input of the next logic frame

  int frames = 0, kills = 0, gold = 0, maps = 0;
  int idleFrames = 0;      // frames in a row in which he finds nothing to do and no way on
  uint64_t hash = 0;       // of the battle's states so far: equal hashes mean equal battles
  int hashedFrame = 0;     // the last frame whose state was hashed
  uint64_t stateHash = 0;  // the hash of that state alone

 private:
  void ReportChanges(const Player& hero);
  void ReportRoom(const CRoomInstance& room);
  void Fight(Player& hero, CRoomInstance& room, PlayerInput& input);
  void ChooseFightButton(const Player& hero, const MonsterEntity& target, PlayerInput& input);
  bool BreakThings(const Player& hero, const CRoomInstance& room, PlayerInput& input);
  void Attack(const Player& hero, PlayerInput& input) const;
  void KeepCharmOnBack(const Player& hero, PlayerInput& input) const;
  void Travel(Player& hero, CRoomInstance& room, PlayerInput& input);
  bool PickUpItems(Player& hero, const CRoomInstance& room, PlayerInput& input);
  void WalkTo(const Player& hero, TSVector target, PlayerInput& input);
  void ApproachThing(const Player& hero, const BaseEntity& thing, PlayerInput& input);
  void WalkThroughDoor(const Player& hero, const CRoomInstance& from, const CRoomInstance* to, PlayerInput& input);
  bool UseThings(Player& hero, const CRoomInstance& room, PlayerInput& input);
  template <class Things>
  const BaseEntity* ChooseThing(const Things& things, TSVector heroPosition) const;
  bool KeepsTrying(const BaseEntity& thing, int maxFrames);
  bool Wants(Player& hero, PickupBase& item) const;
  bool PressContextButton(Player& hero, PlayerInput& input);

  std::function<void(const std::string&)> reportLine;  // receives lines for people, such as "room cleared"

  // --- things, by their entity ids. A new map forgets finishedThings
  std::set<int> finishedThings;                  // he is done with these, or has given them up
  std::map<int, int> pressCounts;                // how often he has used each with the context button
  std::map<int, int> attackFrames;               // for how many frames he has attacked each box or trap
  int currentThing = 0, currentThingFrames = 0;  // the thing that he is after, and for how many frames

  // --- ways
  std::set<int> visitedRooms;   // rooms of this map, by their index
  TSVector lastPosition;        // of the hero, at the last check whether he is stuck
  int sidestepFrames = 0;       // for which he still walks around an obstacle
  int sidestepSide = 1;         // 1 or -1: on which side
  TSVector lastPositionToDoor;  // the same as lastPosition on the way to a door, where the checks are rarer
  int detourFrames = 0;         // for which he looks for another way to the door
  int framesToDoor = 0;         // that he has spent on leaving this room

  // --- the fight
  std::set<int> knownWeapons;  // weapons that he has had in his hand
  int64_t targetHealth = 0;    // of the monster that he attacks
  int lastHitFrame = 0;        // the frame in which targetHealth changed last

  // --- what ReportChanges() has reported last
  int reportedMap = 0, reportedRoom = -1, reportedWave = -1, reportedLevel = 1, reportedWeapon = 0;
  bool wasFighting = false;
};
