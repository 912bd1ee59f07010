// Starts the battles of teams for the lobby server. Each battle has a server of its own, and each member a simulated
// network link to it.
#include "app/lobby/battles.h"

#include <algorithm>
#include <memory>

#include "app/lobby/achievement.h"
#include "app/lobby/heroes.h"
#include "app/lobby/npc_task.h"
#include "platform/clock.h"
#include "platform/text.h"
#include "proto/battle_items.h"
#include "proto/role.h"
#include "proto/weapon.h"

using enum E_MSG_ID;

namespace {

struct CarriedWeapons {  // of one account
  Records<TWeapon> weapons;
};
struct Call {  // the notification that sends a player to a battle
  Ref<TNotifyPvpMatchStart> notification;
  std::weak_ptr<BattleRoom> battle;
};
struct Battles {  // of the server
  std::vector<std::shared_ptr<BattleRoom>> rooms;
  std::map<int64_t, Call> calls;                        // by account: to its last battle
  std::map<int64_t, std::unique_ptr<UdpRelay>> relays;  // by account: its connection to its last battle
  // By account: the bags and tasks of all members of its last battle, as they were at the start. All members have to
  // get the same reply, or their battles would differ. But a bag may change before the last member requests this.
  std::map<int64_t, Ref<TMsgResGetMemberInfoBatch>> memberInfo;
  UdpRelay::Conditions conditions;  // of new links
  int lastSeed = 0;
};

// The client tells which weapons the player's hero carries. The team's next battle begins with them.
void OnSetWeapon(LobbyClient& client, const TMsgReqSetWeapon& request) {
  client.Account().GetData<CarriedWeapons>().weapons = request.vecWeapon;
  client.SendReply(E_MSG_ID_SET_WEAPON, Make<TMsgResSetWeapon>());
}

Ref<TMsgResGetMemberInfoBatch> CreateMemberInfo(LobbyServer& server, const TMsgReqGetMemberInfoBatch& request) {
  const auto reply = Make<TMsgResGetMemberInfoBatch>();
  for (const int64_t uin : request.vecUinList) {
    const auto member = Make<TMemberInfo>();
    member->uUin = uin;
    const People& people = PeopleOf(server.Account(uin));
    member->vecTaskData = people.tasks;
    member->vNPCInfo = people.npcs;
    member->stBagInfo = Make<TPlayerBagInfo>();
    member->stBagInfo->uUin = uin;
    for (const auto& [place, slot] : server.Account(uin).bag) member->stBagInfo->vBagList.push_back(slot);
    reply->vecMemberInfo.push_back(member);
  }
  return reply;
}

void OnMemberInfo(LobbyClient& client, const TMsgReqGetMemberInfoBatch& request) {
  const auto& memberInfo = client.server.GetData<Battles>().memberInfo;
  const auto atStart = memberInfo.find(client.Account().uin);
  client.SendReply(E_MSG_ID_GET_MEMBER_INFO_BATCH,
                   atStart == memberInfo.end() ? CreateMemberInfo(client.server, request) : atStart->second);
}

// Updates the hero, his level, cups and weapons: the player may have changed them after he entered the lobby's room.
void UpdateMember(TOnePVPRoomMemInfo& member, LobbyAccount& account) {
  if (const int hero = HeroOf(account)) {
    member.stPlayingInfo->iPlayerID = hero;
    member.stPlayingInfo->nLvl = GiveHero(account, hero)->nLvl;
  }
  for (const auto& cup : MuseumOf(account)->vCupList)
    member.stPlayingInfo->nMaxCupID = std::max(member.stPlayingInfo->nMaxCupID, int16_t(cup->iCupID));
  const auto& weapons = account.GetData<CarriedWeapons>().weapons;
  if (!weapons.empty()) member.weapon = weapons;
}

// The player may have had no connection when his battle began. So he is called again when he enters the game, as long
// as the battle waits for him. If his client has contacted the battle server, it has got the first call: a second one
// could only take him back into a battle that he has left.
void CallAgain(LobbyServer& server, const LobbyAccount& account) {
  const Battles& battles = server.GetData<Battles>();
  const auto call = battles.calls.find(account.uin);
  if (call == battles.calls.end()) return;
  const auto battle = call->second.battle.lock();
  const bool hasGotCall = battles.relays.at(account.uin)->bytesOnTheWire > 0;
  if (battle && battle->HasPlaceFor(account.uin) && !hasGotCall)
    server.Push(account.uin, E_MSG_ID_PUSH_PVP_MATCH_START, *call->second.notification);
}

}  // namespace

BattleRoom& StartBattle(LobbyServer& lobby, const TMatchRoomInfo& room) {
  Battles& battles = lobby.GetData<Battles>();
  const auto info = BattleRoom::CreateRoomInfo(room, ++battles.lastSeed);
  const auto memberInfo = Make<TMsgResGetMemberInfoBatch>();  // the same for all members. Filled after the loop
  TMsgReqGetMemberInfoBatch members;
  for (const auto& member : info->PVPRoomMemInfo) {
    LobbyAccount& account = lobby.Account(member->lMemGid);
    UpdateMember(*member, account);
    members.vecUinList.push_back(account.uin);
    battles.memberInfo[account.uin] = memberInfo;
  }
  memberInfo->ReadFrom(CreateMemberInfo(lobby, members)->Encoded());  // a deep copy: the bags go on changing
  const auto battle = battles.rooms.emplace_back(std::make_shared<BattleRoom>(info));

  // Each member gets the address of his own link to the battle server.
  for (const auto& member : room.vecMemInfo) {
    auto link = std::make_unique<UdpRelay>(battle->Port(), battles.conditions);
    const auto start = Make<TNotifyPvpMatchStart>();
    start->lRoomID = room.lRoomID;
    start->iMapID = room.iMapID;
    start->iModeType = room.iModeType;
    start->iMatchType = room.iMatchType;
    start->sPvpUrl = Format("127.0.0.1:{0}", link->port);
    battles.relays[member->lMemGid] = std::move(link);
    battles.calls[member->lMemGid] = {.notification = start, .battle = battle};
    lobby.Push(member->lMemGid, E_MSG_ID_PUSH_PVP_MATCH_START, *start);
  }
  return *battle;
}

void SetBattleSeed(LobbyServer& lobby, uint64_t seed) {
  constexpr uint64_t limit = 1u << 30;  // so the seeds of all later battles are still positive ints
  lobby.GetData<Battles>().lastSeed = int(seed % limit);
}

void SetNetworkConditions(LobbyServer& lobby, const UdpRelay::Conditions& conditions) {
  lobby.GetData<Battles>().conditions = conditions;
}

UdpRelay& RelayOf(LobbyServer& lobby, int64_t uin) {
  const auto& links = lobby.GetData<Battles>().relays;
  const auto found = links.find(uin);
  if (found == links.end()) throw Failure("he was never called to a battle");
  return *found->second;
}

BattleRoom* LastBattle(LobbyServer& lobby) {
  const auto& rooms = lobby.GetData<Battles>().rooms;
  return rooms.empty() ? nullptr : rooms.back().get();
}

void RegisterBattles(LobbyServer& server) {
  server.On(E_MSG_ID_SET_WEAPON, OnSetWeapon);
  server.On(E_MSG_ID_GET_MEMBER_INFO_BATCH, OnMemberInfo);
  server.OnPlayerEnter([&server](const LobbyAccount& account) { CallAgain(server, account); });
  server.OnPoll([&battles = server.GetData<Battles>()] {
    const auto pollLinks = [&] {
      for (const auto& [uin, link] : battles.relays) link->Poll(Clock::Get().MonotonicNs());
    };
    pollLinks();  // messages to the battle servers
    for (const auto& room : battles.rooms) room->Poll();
    pollLinks();  // their replies
    std::erase_if(battles.rooms, [](const auto& room) { return room->IsOver(); });
  });
}
