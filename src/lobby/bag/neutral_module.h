// What the player's hero stands next to. It decides what he can do with the items of the shortcut bar. This module also
// reads what wild animals eat (CreatureFeeding) when the client starts.
#pragma once

#include "config/tables/feeding.h"
#include "core/framework/module.h"

class Neutral_Module : public Module<Neutral_Module>, public CreatureFeeding {
 public:
  struct ModuleData {         // 0: nothing of this kind is next to him
    int plotToFertilise = 0;  // the number of a farm plot that can be fertilised now
    int animal = 0;           // the type of an animal of the ranch
    int person = 0;           // a person's id in the NPC table
    int NeutralMonster = 0;   // the entity id of a wild animal; always 0 in a team
    bool hasTarget = false;   // the context button has an entity to act on
  };
  // Call it when one of these ids changes:
  //   Neutral_Module::GetModule().SetNearby(&Neutral_Module::ModuleData::person, 2001);
  void SetNearby(int ModuleData::*kind, int id);

 private:
  void OnCreate() override { ReadCreatures(); }
};
