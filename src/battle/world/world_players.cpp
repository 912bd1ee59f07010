#include "battle/world/world_players.h"

#include <algorithm>
#include <span>

#include "battle/entity/ai_entity.h"
#include "battle/entity/hero_walk.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/skill/skill_comp.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "core/log/diagnostic.h"
#include "proto/battle_items.h"
#include "proto/battle_room.h"
#include "shell/events/network.h"
#include "shell/post.h"

namespace {

// Where heroes stand at first, relative to the start of a map: for one hero, for two, for three and for four. In a
// battle, x is to their right, and z ahead. A hero without a team then moves to the start itself: see
// CMapMgr::ResetPlayerPos().
using Places = std::span<const TSVector>;
constexpr TSVector battlePlaces[] = {
    {2, 0, 0},                                    // one hero
    {3, 0, 0}, {1, 0, 0},                         // two heroes
    {4, 0, 0}, {2, 0, 2}, {2, 0, -2},             // three
    {4, 0, 0}, {2, 0, 2}, {2, 0, 0},  {2, 0, -2}  // four
};
// In the town, nothing asks for more than the first place. Friends walk in, see town/team_mates.cpp.
constexpr TSVector lobbyPlaces[] = {
    {5, 0, 0},                                    // one hero
    {5, 0, 0}, {5, 0, 0},                         // two heroes
    {5, 0, 0}, {5, 0, 2}, {5, 0, -2},             // three
    {5, 0, 0}, {5, 0, 2}, {5, 0, 0},  {5, 0, -2}  // four
};
// The part of such a table for this number of heroes.
Places PlacesFor(Places all, std::size_t players) { return all.subspan(players * (players - 1) / 2, players); }

TSVector PlaceOf(Places all, std::size_t players, int index, const char* errorIfTooMany) {
  if (players > WorldPlayers::MAX_TEAM_MEM_NUM) {
    Diagnostic::Error(errorIfTooMany);
    return {};
  }
  return index >= 0 && std::size_t(index) < players ? PlacesFor(all, players)[std::size_t(index)] : TSVector();
}

void FadeIn(Player& player) {
  constexpr int seconds = 3;
  player.SetFlashShow(true, seconds);
}

}  // namespace

WorldMgr& WorldPlayers::World() { return static_cast<WorldMgr&>(*this); }

int WorldPlayers::HeroIDOrDefault(int id) {
  constexpr int heroType = 1;  // in the character table
  const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(id);
  if (row && row->iTypeID == heroType) return id;
  Diagnostic::Error("[WorldMgr] no hero {0}", id);
  const BattleContext defaults{};
  return defaults.iRoleID;
}

EntityList<Player> WorldPlayers::GetPlayers() { return World().GetEntities<Player>(); }

Player* WorldPlayers::EntHost() {
  for (Player* const player : GetPlayers()) {
    if (player->IsSelf) return player;
  }
  return nullptr;
}

Ref<Player> WorldPlayers::CreatePlayerSelf(TSVector pos, Rotation quaternion) {
  const BattleContext& context = BattleContext::Get();
  constexpr bool isSelf = true;
  const auto player = World().CreatePlayer(context.iRoleID, pos, quaternion, isSelf);
  player->PlayerUinID = context.uin;
  player->InitWeapon();
  player->SetStrengthenLevel(context.nLvl);
  player->nMaxCupID = context.maxCupID;
  player->BattleData().InitItemFromBackpack(context.bag);
  player->BattleData().baseNpcInfos = context.npcs;
  player->CurRoomIndex = CMapMgr::Get()->CurRoomIndex;
  if (context.InBattle()) FadeIn(*player);
  return player;
}

void WorldPlayers::CreateTeamAllPlayer() {
  const BattleContext& context = BattleContext::Get();
  if (!context.room) return Diagnostic::Error("CreateTeamAllPlayer error ");
  const auto& members = context.room->PVPRoomMemInfo;
  if (members.size() > MAX_TEAM_MEM_NUM) return Diagnostic::Error("[WorldMgr] CreateTeamAllPlayer 角色数量超过最大值");
  for (std::size_t i = 0; i < members.size(); ++i) {
    if (!members[i]->stPlayingInfo) {  // this member has no hero: the others play without him
      Diagnostic::Error("CreateTeamAllPlayer error ");
      continue;
    }
    const TOnePVPRoomMemInfo& member = *members[i];
    const TPVPPlayingInfo& playing = *member.stPlayingInfo;
    const TSVector place = PlacesFor(battlePlaces, members.size())[i];
    const bool isSelf = member.lMemGid == context.uin;
    const auto player = World().CreatePlayer(HeroIDOrDefault(playing.iPlayerID), place, Rotation::identity, isSelf);
    player->PlayerUinID = member.lMemGid;
    player->Name.assign(member.sNickName.begin(), member.sNickName.end());
    player->InitWeapon();
    player->nMaxCupID = playing.nMaxCupID;
    player->SetStrengthenLevel(playing.nLvl);
    FadeIn(*player);
    player->CurRoomIndex = CMapMgr::Get()->CurRoomIndex;
    if (const auto profile = context.Profile(member.lMemGid)) {
      if (profile->stBagInfo) player->BattleData().InitItemFromBackpack(profile->stBagInfo->vBagList);
      player->BattleData().baseNpcInfos = profile->vNPCInfo;
    }
  }
}

// The old text names another function, and says "more heroes than the maximum".
TSVector WorldPlayers::GetPlayerPos(int index) {
  return PlaceOf(battlePlaces, GetPlayers().size(), index, "[WorldMgr] TestCreateTeam 角色数量超过最大值");
}
TSVector WorldPlayers::GetPlayerPosByLobby(int index) {
  return PlaceOf(lobbyPlaces, GetPlayers().size(), index, "[WorldMgr] GetPlayerPosByLobby 角色数量超过最大值");
}

void WorldPlayers::OnChangeHero() {
  const Ref<Player> old(EntHost());
  if (!old || old->IDType == BattleContext::Get().iRoleID) return;
  // A skill may have lent the old hero a weapon. Its end takes the weapon back, so that the new hero doesn't get it.
  const auto skills = old->SkillComp->SkillList;  // a copy, in case the end of a skill changes the list
  for (const auto& skill : skills) skill->StopSkill();
  World().RemoveEntity(*old);
  const auto player = CreatePlayerSelf(old->Position(), old->transform->GetRotation());
  player->WeaponComp->OnChangeHero(old->StrengthenLevel, old->IDType, old->WeaponComp->WeaponList());
  player->MoveComp->ActionPlayerMoveCallBack = old->MoveComp->ActionPlayerMoveCallBack;
  old->DisposeAll();
}

void WorldPlayers::OnHeroLevelUp() {
  if (Player* const host = EntHost()) host->SetStrengthenLevel(BattleContext::Get().nLvl);
}

void WorldPlayers::OnKickOffPlayer(const TNotifyPVPKickOff& rsp) {
  const auto& room = BattleContext::Get().room;
  if (!room) return;
  const auto& members = room->PVPRoomMemInfo;
  const auto member = std::ranges::find(members, rsp.MemPos, [](const auto& member) { return member->cMemPos; });
  if (member == members.end()) return;
  const int64_t uin = (*member)->lMemGid;
  const Player* const host = EntHost();
  if (host && host->PlayerUinID == uin) X2MBridge::Post(NMEvent_UDPOffLine{});
  for (Player* const player : GetPlayers()) {
    if (player->PlayerUinID != uin) continue;
    const bool wasAlive = !player->IsDead();
    World().RemoveEntity(*player);  // DisposeAll() would leave a dead hero in the lists
    player->DisposeAll();
    // If the others are all dead, nobody is left who could revive them: the battle is lost.
    if (wasAlive && host && host != player && AllPlayerIsDead()) EntHost()->DeadToSendGameOver();
  }
  for (MonsterEntity* const monster : World().GetMonsters()) monster->AdaptToTeam();
}

// For the debug tool: replaces all heroes by new ones.
void WorldPlayers::TestCreateTeam(int playerCnt) {
  for (Player* const player : GetPlayers()) player->RemoveFromWorld();
  if (playerCnt > MAX_TEAM_MEM_NUM) return Diagnostic::Error("[WorldMgr] TestCreateTeam 角色数量超过最大值");
  for (int i = 0; i < playerCnt; ++i) {
    const TSVector place = PlacesFor(battlePlaces, std::size_t(playerCnt))[std::size_t(i)];
    const bool isSelf = i == 0;
    const auto player = World().CreatePlayer(HeroStartID + i, place, Rotation::identity, isSelf);
    player->InitWeapon();
    player->nMaxCupID = 1;
    player->SetStrengthenLevel(1);
    FadeIn(*player);
  }
}

bool WorldPlayers::IsLastLifePlayer(Player& player) {
  if (player.IsDead()) return false;
  if (!BattleContext::Get().isTeamBattle) return true;
  const auto players = GetPlayers();
  const auto deadCount = std::ranges::count_if(players.begin(), players.end(), &Player::GetIsDead);
  return std::size_t(deadCount) + 1 == players.size();
}

bool WorldPlayers::AllPlayerIsDead() {
  const auto players = GetPlayers();
  return std::ranges::all_of(players.begin(), players.end(),
                             [](const Player* player) { return player->IsDead() || player->IsRemoved(); });
}

Player* WorldPlayers::GetPlayerByUin(int64_t uin) {
  const auto players = GetPlayers();
  const auto found = std::ranges::find(players.begin(), players.end(), uin, &Player::PlayerUinID);
  return found != players.end() ? *found : nullptr;
}
