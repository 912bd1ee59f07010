// What the own hero stands at, so that an item can be used on it.
#pragma once

#include "config/tables/feeding.h"
#include "core/framework/module.h"

class Neutral_Module : public Module<Neutral_Module>, public CreatureFeeding {
 public:
  struct ModuleData {        // 0: nothing of the kind
    int soil = 0;            // a plot of the farm that can be fertilised now
    int animal = 0;          // of the ranch: its kind
    int person = 0;          // by the id of his data
    int NeutralMonster = 0;  // a creature of the pastures: its run-time id
    bool hasTarget = false;  // his context button is for some entity
  };
  // For whoever makes these things, when it changes:
  //   Neutral_Module::GetModule().StandsAt(&Neutral_Module::ModuleData::person, 2001);
  void StandsAt(int ModuleData::*kind, int id);

 private:
  void OnCreate() override { ReadCreatures(); }
};
