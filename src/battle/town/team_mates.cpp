// Heroes who walk into the town: the player's own after he has chosen another one, and those of friends who join his
// team. When a friend leaves the team, his hero vanishes.
#include <algorithm>
#include <span>

#include "battle/entity/animator.h"
#include "battle/entity/hero_walk.h"
#include "battle/entity/player.h"
#include "battle/world/battle_context.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"

namespace {

// Where heroes stop who have walked in. For each of these places, LobbyPosStateList has the player whose hero is there.
constexpr TSVector birthDestinations[] = {
    {5, 0, -1.65_fpf}, {6.3_fpf, 0, -1.65_fpf}, {7.6_fpf, 0, -1.65_fpf}, {8.9_fpf, 0, -1.65_fpf}};
constexpr int64_t nobody = -1;  // in place of a player's id

// Frees the place of the player's last hero, and finds one for the new hero.
std::size_t TakePlace(std::span<int64_t> places, int64_t uin, bool isAlone) {
  std::ranges::replace(places, uin, nobody);
  const auto free = std::ranges::find_if(places, [](int64_t holder) { return holder < 0; });
  const std::size_t place = isAlone || free == places.end() ? 0 : std::size_t(free - places.begin());
  places[place] = uin;
  return place;
}

// The hero runs from the gate to his place. Until he is there, the player can't control him.
void WalkIn(Player& player, TSVector startPos, TSVector destination) {
  if (!BattleContext::Get().InTown()) return;
  player.SetPosition(startPos);
  player.SyncViewPos();
  player.SetActive(true);
  player.BlockMove(BlockReason::TownEntry);
  player.AllowAttack = false;
  player.AnimComp->ForceState("Run");
  constexpr int duration = 3;  // s
  player.GuideMove(destination - startPos, duration, [walker = Ref<Player>(&player)] {
    walker->UnblockMove(BlockReason::TownEntry);
    walker->AllowAttack = true;
    walker->AnimComp->ForceState("Idle");
  });
}

void Vanish(const Ref<Player>& player) {
  constexpr FP duration = 0.7_fp;  // s
  player->SetFlashShow(false, duration, [player] { player->RemoveFromWorld(); });
}

}  // namespace

void WorldPlayers::EntityBirth(bool isHost, int entityID, TSVector startPos, int64_t uin, bool isShow) {
  auto& places = LobbyPosStateList;
  const bool leaves = !isShow;
  if (leaves) {
    std::ranges::replace(places, uin, nobody);
    const Ref<Player> player(isHost ? EntHost() : GetPlayerByUin(uin));
    if (!player) return;
    if (!isHost) player->PlayerUinID = nobody;  // the friend may come back while his old hero still vanishes
    return Vanish(player);
  }
  const bool isHereAlready = !isHost && std::ranges::find(places, uin) != places.end();
  if (isHereAlready) return;

  // Find a place, and turn the hero to it.
  const bool isAlone = isHost && !BattleContext::Get().isInTeamRoom;
  const TSVector destination = birthDestinations[TakePlace(places, uin, isAlone)];
  const FP angle = (destination - startPos).AngleTo(TSVector::forward);
  const Rotation rotation = Rotation::Euler(0, angle, 0);

  // The own hero is in the world already, and walks in at once.
  if (isHost) {
    Player* const host = EntHost();
    if (!host) return;
    host->SetActive(false);  // hidden until he is at the gate
    host->transform->SetRotation(rotation);
    WalkIn(*host, startPos, destination);
    host->MoveComp->InvokePlayerMove();  // the house where he was chosen takes its button back
    return;
  }

  // The hero of a friend is created at the gate, and walks in after a second.
  const auto player = World().CreateEntity<Player>(HeroIDOrDefault(entityID), startPos, rotation);
  player->PlayerUinID = uin;
  player->InitWeapon();
  player->nMaxCupID = 0;        // counts as a hero without a cup
  constexpr int walkDelay = 1;  // s
  TimerSystem::Get()->AddDelayToTrrgger(
      [player, rotation, startPos, destination](FP) {
        if (IsDeadOrRemoved(player.Get())) return;
        player->transform->SetRotation(rotation);
        WalkIn(*player, startPos, destination);
      },
      walkDelay);
}
