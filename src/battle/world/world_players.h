// The heroes of a world: who plays comes in, changes his hero, falls, and leaves.
#pragma once

#include <array>

#include "battle/forward.h"
#include "battle/world/entity_list.h"

struct TNotifyPVPKickOff;
struct TUserTaskInfo;

class WorldPlayers {
 public:
  static constexpr int HeroStartID = 1001, MAX_TEAM_MEM_NUM = 4;

  EntityList<Player> GetPlayers();
  Player* EntHost();  // the local player's hero, or none
  Ref<Player> CreatePlayerSelf(TSVector pos, Rotation quaternion);
  void CreateTeamAllPlayer();
  void CreateDynamicNpc(bool isTeamMode);  // level/task_guests.cpp
  TSVector GetPlayerPos(int index);
  TSVector GetPlayerPosByLobby(int index);
  void OnChangeHero();
  void OnHeroLevelUp();
  void OnKickOffPlayer(const TNotifyPVPKickOff& rsp);
  void TestCreateTeam(int playerCnt);
  bool IsLastLifePlayer(Player& player);
  bool AllPlayerIsDead();
  Player* GetPlayerByUin(int64_t uin);
  // A member of the team comes into the town, or leaves it (town/team_mates.cpp).
  void EntityBirth(bool isHost, int entityID, TSVector startPos, int64_t uin, bool isShow);

 protected:
  ~WorldPlayers() = default;

 private:
  WorldMgr& World();
  // The server may name a hero whom this client's tables do not have. Who plays as long as none is selected stands in
  // for him, on all devices alike.
  static int KnownHero(int id);
  void CreateDynamicNpcInternal(const Ref<TUserTaskInfo>& info, int64_t uinID);

  std::array<int64_t, MAX_TEAM_MEM_NUM> LobbyPosStateList{-1, -1, -1, -1};  // who walks to which place in the town
};
