// A part of WorldMgr: the heroes of a world, from the start of a battle until they leave it. It also places the
// townspeople whom the players' tasks put into the levels.
#pragma once

#include <array>

#include "battle/forward.h"
#include "battle/world/entity_list.h"

struct TNotifyPVPKickOff;
struct TUserTaskInfo;

class WorldPlayers {
 public:
  static constexpr int HeroStartID = 1001;  // the first hero of the character table
  static constexpr int MAX_TEAM_MEM_NUM = 4;

  EntityList<Player> GetPlayers();        // also dead ones
  Player* EntHost();                      // the hero of this device's player. null: he has none
  Player* GetPlayerByUin(int64_t uin);    // by the player's account. null: there is none
  bool IsLastLifePlayer(Player& player);  // he lives, and all others of his team are dead
  bool AllPlayerIsDead();                 // nobody is left: all heroes are dead, or about to leave

  // --- the start of a world
  Ref<Player> CreatePlayerSelf(TSVector pos, Rotation quaternion);  // alone, or in the town
  void CreateTeamAllPlayer();                                       // the heroes of a whole team
  void CreateDynamicNpc(bool isTeamMode);                           // see level/task_guests.cpp
  // Where the hero at this index stands, as seen from the start: x to the right, z ahead.
  TSVector GetPlayerPos(int index);
  TSVector GetPlayerPosByLobby(int index);  // in the town: along the world's axes

  // --- changes
  void OnChangeHero();   // the player has chosen another hero: he takes the place of the old one
  void OnHeroLevelUp();  // the own hero's level has changed in BattleContext
  void OnKickOffPlayer(const TNotifyPVPKickOff& rsp);  // a member of the team has left the battle
  void TestCreateTeam(int playerCnt);                  // for the debug tool: replaces all heroes by new ones
  // A member of the player's team walks into the town (isShow) or leaves it (town/team_mates.cpp). isHost: it is the
  // own hero, who needs neither an entityID nor a uin.
  void EntityBirth(bool isHost, int entityID, TSVector startPos, int64_t uin, bool isShow);

 protected:
  ~WorldPlayers() = default;

 private:
  WorldMgr& World();
  // The id itself, or that of the default hero if this client's tables have no hero with this id.
  static int HeroIDOrDefault(int id);
  void CreateDynamicNpcInternal(const Ref<TUserTaskInfo>& info, int64_t uinID);

  // Accounts of the heroes who stand at the four places of a team in the town. -1: the place is free
  std::array<int64_t, MAX_TEAM_MEM_NUM> LobbyPosStateList{-1, -1, -1, -1};
};
