// The weapons of an account in the town, on the lobby server: those that the hero carries, and those on the rack.
#include "app/lobby/weapon_rack.h"

#include <utility>

#include "app/lobby/tasks.h"
#include "proto/weapon.h"

using enum E_MSG_ID;

// The place in the middle, 3, gets no new weapons. Returns 0 if the others are taken.
int TownWeapons::FreeRackPlace() const {
  for (const int place : {1, 2, 4, 5}) {
    if (rack[std::size_t(place)] == 0) return place;
  }
  return 0;
}

int TownWeapons::Take(int weapon) {
  constexpr std::size_t maxCarried = 2;
  if (carried.size() >= maxCarried) return std::exchange(carried[0], weapon);
  carried.insert(carried.begin(), weapon);
  return 0;
}

static TownWeapons& GetTownWeapons(LobbyClient& client) { return client.Account().GetData<TownWeapons>(); }

static void OnCarriedWeapons(LobbyClient& client, const TMsgReqUpdateWeaponSlot& request) {
  GetTownWeapons(client).carried = request.vecWeaponSlot;
  std::erase(GetTownWeapons(client).carried, 0);
  const auto reply = Make<TMsgResUpdateWeaponSlot>();
  reply->vecWeaponSlot = request.vecWeaponSlot;
  client.SendReply(E_MSG_ID_UPDATE_WEAPON_SLOT, reply);
}

static void OnQuery(LobbyClient& client, const TMsgReqQueryWeaponInfo&) {
  client.Account().GetData<SoloRun>().isActive = false;  // the client sends this request in the town
  const auto reply = Make<TMsgResQueryWeaponInfo>();
  reply->vecWeaponSlot = GetTownWeapons(client).carried;
  for (std::size_t place = 1; place < GetTownWeapons(client).rack.size(); ++place) {
    reply->vecWeaponPlat.push_back(Make<TWeaponPlat>());
    reply->vecWeaponPlat.back()->cID = uint8_t(place);
    reply->vecWeaponPlat.back()->iEquipID = GetTownWeapons(client).rack[place];
  }
  client.SendReply(E_MSG_ID_QUERY_WEAPON_INFO, reply);
}

// The hero takes a weapon from the rack. If he carries two already, the first of them takes its place there.
static void OnPick(LobbyClient& client, const TMsgReqQueryWeaponPlatPick& request) {
  TownWeapons& weapons = GetTownWeapons(client);
  auto& rack = weapons.rack;
  const auto place = std::size_t(request.iID);
  if (place >= rack.size() || rack[place] == 0)
    return client.Refuse(E_MSG_ID_WEAPON_PLAT_PICK, E_SVR_RET_ERR_INVALIDPARAM);
  rack[place] = weapons.Take(rack[place]);
  const auto reply = Make<TMsgResWeaponPlatPick>();
  reply->stWeaponPlat = Make<TWeaponPlat>();
  reply->stWeaponPlat->cID = uint8_t(place);
  reply->stWeaponPlat->iEquipID = rack[place];
  client.SendReply(E_MSG_ID_WEAPON_PLAT_PICK, reply);
}

void RegisterWeaponRack(LobbyServer& server) {
  server.On(E_MSG_ID_UPDATE_WEAPON_SLOT, OnCarriedWeapons);
  server.On(E_MSG_ID_QUERY_WEAPON_INFO, OnQuery);
  server.On(E_MSG_ID_WEAPON_PLAT_PICK, OnPick);
}
