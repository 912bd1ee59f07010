#pragma once

#include <optional>

#include "battle/level/map_mgr.h"
#include "battle/objects/room_events.h"
#include "config/row.h"

struct TEvent_Custom_Task;

// A gong. A hero who accepts its challenge is shut in with monsters, and gets a reward when he has won.
class MonsterChallenge : public OfferingObject {
 public:
  Row<TEvent_Custom_Task> event_Custom_Task;  // the monsters and the reward; null: nobody can use the gong
  void CallStart() override;
  void OnDispose() override;

 protected:
  void OnBindPhysics(int id) override;
  Outcome Accept(Player& hero) override;

 private:
  bool HasReward() const;  // false: the tables have a challenge without one
  void AddMonsters(CRoomInstance& room);
  void OnPassRoom(const std::string& eventString, int nType, const EventArgs& args);
  std::optional<int64_t> challenger;  // the account of the player who gets the reward; empty: no fight has begun
};
using CRoomObjGoodEntity10705 = MonsterChallenge;  // old name
