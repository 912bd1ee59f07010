// A simple player: it walks to the next room, fights who is there, takes what lies about and enters the portal. It sees
// what a person sees, and answers with the stick and the buttons.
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
  explicit Pilot(std::function<void(const std::string&)> tell) : tell(std::move(tell)) {}
  void Watch();                   // each frame, before it is played
  void Play(PlayerInput& input);  // the next frame's

  int frames = 0, kills = 0, gold = 0, maps = 0;
  int idle = 0;       // frames in a row with nothing left to do, and no way out
  uint64_t hash = 0;  // of frames all the way: two battles are alike when this is
  int tick = 0;       // of the battle, when he has looked last, and its state
  uint64_t state = 0;

 private:
  void Note(const Player& hero);
  void Fight(Player& hero, CRoomInstance& room, PlayerInput& input);
  bool BreakThings(const Player& hero, const CRoomInstance& room, PlayerInput& input);
  void Attack(const Player& hero, PlayerInput& input) const;
  void KeepCharmOnBack(const Player& hero, PlayerInput& input) const;
  void Travel(Player& hero, CRoomInstance& room, PlayerInput& input);
  bool TakeWhatLiesAbout(Player& hero, const CRoomInstance& room, PlayerInput& input);
  void WalkTo(const Player& hero, TSVector target, PlayerInput& input);
  void GoTo(const Player& hero, const BaseEntity& thing, PlayerInput& input);
  void WalkThroughDoor(const Player& hero, const CRoomInstance& from, const CRoomInstance* to, PlayerInput& input);
  bool UseThings(Player& hero, const CRoomInstance& room, PlayerInput& input);
  template <class Things>
  const BaseEntity* Choose(const Things& things, TSVector here) const;
  bool GoesOnWith(const BaseEntity& thing, int most);
  bool Wants(Player& hero, CGameObjFoodBaseEntity& item) const;
  bool Press(Player& hero, PlayerInput& input);  // the context button, when it would do something

  std::function<void(const std::string&)> tell;
  std::set<int> tried;         // what it could not or would not take
  std::set<int> known;         // weapons that it has had
  std::set<int> seen;          // rooms of this map
  std::map<int, int> presses;  // by thing
  int aim = 0, patience = 0;   // what it is after, and for how many frames
  TSVector place;              // where it was some frames ago
  int sidesteps = 0, side = 1;
  TSVector last;   // where it was a while ago, on its way to a door
  int detour = 0;  // frames for which it looks for another way there
  int64_t targetHealth = 0;
  int lastHit = 0;  // the frame in which that fell
  int map = 0, room = -1, wave = -1, heroLevel = 1, weapon = 0;
  bool fights = false;
  int onHisWay = 0;  // out of this room, for so many frames
};
