#include "battle/world/change_world.h"

#include "battle/world/battle_run.h"
#include "shell/do.h"

void ChangeWorld(std::function<void()> action) {
  DoOnLogicCore([action = std::move(action)] {
    if (!BattleRun::Get().team) action();
  });
}
