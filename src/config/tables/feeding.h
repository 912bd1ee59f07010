// The creatures of the pastures: what tames them, and what they drop when they are fed.
#pragma once

#include <map>
#include <string_view>
#include <vector>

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

struct CreatureFeeding {
  // By the creature. Filled when the client starts, and never again: the logic core reads them.
  using Creatures = std::map<int, Neutral_FeedParams>;
  static inline Creatures CatchCondis, FeedDropList;
  static void ReadCreatures();

  // Of a cell with entries of type;item;count;chance. Others don't count.
  static Neutral_FeedParams GetMonsterParams(std::string_view cell);
};
