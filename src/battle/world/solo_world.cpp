#include "battle/world/solo_world.h"

#include "battle/world/battle_context.h"
#include "shell/do.h"

void DoInSoloWorld(std::function<void()> action) {
  DoOnLogicCore([action = std::move(action)] {
    if (!BattleContext::Get().isTeamBattle) action();  // a team's other devices wouldn't do the same
  });
}
