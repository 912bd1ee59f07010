/*
 * Runs an action later on the logic core, unless a team's battle is on by then.
 */
#include "battle/world/change_world.h"

#include "battle/world/battle_run.h"
#include "shell/do.h"

void DoInSoloWorld(std::function<void()> action) {
  DoOnLogicCore([action = std::move(action)] {
    if (!BattleContext::Get().isTeamBattle) action();
  });
}
