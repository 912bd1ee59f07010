// What GameEventNpc_Panel shows (run/event_npc_panel.h): the bargains of a merchant in a room, or the question of an
// animal of the town.
#pragma once

#include "battle/forward.h"
#include "core/framework/module.h"

struct TEvent_Custom_Demon;

enum E_GameEventNpc_OPENTYPE { E_Event_Custom_Demon, E_TAnimalTask };  // a merchant; an animal

class GameEventNpc_Module : public Module<GameEventNpc_Module> {
 public:
  struct ModuleData {
    Row<TEvent_Custom_Demon> NpcCfg;
    int EventEntityID = 0;  // the merchant's run-time id
    TSVector posEntity;
    // The run-time id of the last merchant with whom the player has made a bargain. The logic learns of it a little
    // later, and may still report a press on this merchant.
    int bargainedWith = 0;
    E_GameEventNpc_OPENTYPE panel_OpenType = E_Event_Custom_Demon;
  };
};
