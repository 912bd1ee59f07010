// A room of the lobby with these members, for tests of team battles.
#pragma once

#include <vector>

#include "proto/team_room.h"
#include "proto/weapon.h"
#include "support/sample_game.h"

// The first member is the captain. His hero is another one than those of the others, so that a test can tell them
// apart.
inline Ref<TMatchRoomInfo> MakeLobbyRoom(const std::vector<int64_t>& members) {
  const auto room = Make<TMatchRoomInfo>();
  for (const int64_t uin : members) {
    const auto member = Make<TMatchRoomMemInfo>();
    member->lMemGid = uin;
    member->stPlayingInfo = Make<TMatchPlayingInfo>();
    member->stPlayingInfo->iPlayerID = uin == members[0] ? heroes::warden : heroes::ranger;  // a hero's id
    member->weapon = {Make<TWeapon>()};
    member->weapon[0]->iWeaponID = weapons::pistol;
    room->vecMemInfo.push_back(member);
  }
  return room;
}
