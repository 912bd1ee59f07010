// The board of daily bounties.
#pragma once

#include <algorithm>

#include "battle/world/battle_run.h"
#include "lobby/requests.h"
#include "platform/text.h"
#include "proto/npc.h"

struct NpcRewardTask_Module {
  static void SendReqAddUseItemToNPC(int item, int count, int npc, int slot) {  // a gift
    Requests::Make(Format("NpcRewardTask_Module.SendReqAddUseItemToNPC {0} {1} {2} {3}", item, count, npc, slot));
  }
  static bool CheckOpen() {  // who pays them knows the player
    constexpr int traveller = 2003;
    const auto& known = BattleRun::Get().npcs;
    return std::ranges::any_of(known, [](const auto& npc) { return npc->iNpcID == traveller && npc->iLvl > 0; });
  }
};
