// A room of the lobby with these members, for tests of team battles.
#pragma once

#include <vector>

#include "proto/team_room.h"
#include "proto/weapon.h"

inline Ref<TMatchRoomInfo> MakeLobbyRoom(const std::vector<int64_t>& members) {
  constexpr int captainHero = 1101, otherHeroes = 1001, pistol = 80001;
  const auto room = Make<TMatchRoomInfo>();
  for (const int64_t uin : members) {
    const auto member = Make<TMatchRoomMemInfo>();
    member->lMemGid = uin;
    member->stPlayingInfo = Make<TMatchPlayingInfo>();
    member->stPlayingInfo->iPlayerID = uin == members[0] ? captainHero : otherHeroes;
    member->weapon = {Make<TWeapon>()};
    member->weapon[0]->iWeaponID = pistol;
    room->vecMemInfo.push_back(member);
  }
  return room;
}
