// What the window of a merchant in a level shows.
#pragma once

#include "battle/forward.h"
#include "core/framework/module.h"

struct TEvent_Custom_Demon;

enum E_GameEventNpc_OPENTYPE { E_Event_Custom_Demon, E_TAnimalTask };  // whom the window is about

class GameEventNpc_Module : public Module<GameEventNpc_Module> {
 public:
  struct ModuleData {
    Row<TEvent_Custom_Demon> NpcCfg;
    int EventEntityID = 0;  // the merchant
    TSVector posEntity;
    int bargainedWith = 0;  // the last merchant; the logic hears of it a little later
    E_GameEventNpc_OPENTYPE panel_OpenType = E_Event_Custom_Demon;
  };
};
