// Heroes who walk into the town: the player's own after he has chosen another one, and those of friends who join his
// team. When a friend leaves the team, his hero vanishes.
#include <algorithm>

#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/world/battle_context.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"

namespace {

// Four places where heroes stop who have walked in. LobbyPosStateList tells which player has which place.
constexpr TSVector birthDestinations[] = {
    {5, 0, -1.65_fpf}, {6.3_fpf, 0, -1.65_fpf}, {7.6_fpf, 0, -1.65_fpf}, {8.9_fpf, 0, -1.65_fpf}};

void WalkIn(Player& player, TSVector startPos, std::size_t slot) {
  if (!BattleContext::Get().InTown()) return;
  player.SetPosition(startPos);
  player.SyncViewPos();
  player.SetActive(true);
  player.BlockMove(BlockReason::TownEntry);
  player.AllowAttack = false;
  player.AnimComp->ForceState("Run");
  player.GuideMove(birthDestinations[slot] - startPos, 3, [walker = Ref<Player>(&player)] {  // in 3 s
    walker->UnblockMove(BlockReason::TownEntry);
    walker->AllowAttack = true;
    walker->AnimComp->ForceState("Idle");
  });
}

}  // namespace

void WorldPlayers::EntityBirth(bool isHost, int entityID, TSVector startPos, int64_t uin, bool isShow) {
  constexpr int64_t freed = -1;  // in place of a player's id
  auto& slots = LobbyPosStateList;
  if (!isShow) {
    std::ranges::replace(slots, uin, freed);
    const Ref<Player> player(isHost ? EntHost() : GetPlayerByUin(uin));
    if (!player) return;
    if (!isHost) player->PlayerUinID = freed;  // the friend may come back while his old hero still fades
    return player->SetFlashShow(false, 0.7_fp, [player] { player->SetIsDeleate(true); });
  }
  if (!isHost && std::ranges::find(slots, uin) != slots.end()) return;  // he is here already
  std::ranges::replace(slots, uin, freed);  // the player has changed his hero: the old one's place is free
  std::size_t slot =
      std::size_t(std::ranges::find_if(slots, [](int64_t holder) { return holder < 0; }) - slots.begin());
  if (slot == slots.size() || (isHost && !BattleContext::Get().isInTeamRoom))
    slot = 0;  // alone, he has the first place
  slots[slot] = uin;
  const FP angle = (birthDestinations[slot] - startPos).AngleTo(TSVector::forward);
  const Rotation rotation = Rotation::Euler(0, angle, 0);
  if (isHost) {
    Player* const host = EntHost();
    if (!host) return;
    host->SetActive(false);  // hidden until he is at the gate
    host->transform->SetRotation(rotation);
    return WalkIn(*host, startPos, slot);
  }
  const auto player = World().CreateEntity<Player>(HeroIDOrDefault(entityID), startPos, rotation);
  player->PlayerUinID = uin;
  player->InitWeapon();
  player->nMaxCupID = 0;
  TimerSystem::Get()->AddDelayToTrrgger(
      [player, rotation, startPos, slot](FP) {
        if (IsDeadOrRemoved(player.Get())) return;
        player->transform->SetRotation(rotation);
        WalkIn(*player, startPos, slot);
      },
      1);
}
