// The creatures of the pastures: what tames them, what they drop when they are fed. And what the own hero stands at, so
// that an item can be used on it.
#pragma once

#include <map>
#include <string_view>
#include <vector>

#include "lobby/module.h"

struct Neutral_FeedParam {
  int feedID = 0;  // an item
  int feedType = 0, feedCount = 0;
  int catchPR = 0;  // per cent
};

struct Neutral_FeedParams {  // of one cell, in its order
  std::vector<Neutral_FeedParam> parameters;
  const Neutral_FeedParam* GetParambyFeedID(int feedID) const;  // the first one, or null
  int GetCatchPRbyFeedID(int feedID) const;                     // 0: never
};

class Neutral_Module : public Module<Neutral_Module> {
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

  // By the creature. Filled when the client starts, and never again: the logic core reads them.
  using Creatures = std::map<int, Neutral_FeedParams>;
  static inline Creatures CatchCondis, FeedDropList;
  static void ReadCreatures();

  // Of a cell with entries of type;item;count;chance. Others don't count.
  static Neutral_FeedParams GetMonsterParams(std::string_view cell);

 private:
  void OnCreate() override { ReadCreatures(); }
};
