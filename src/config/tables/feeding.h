// Animals that live wild in runs: the food that tames them, and what they drop when they are fed.
#pragma once

#include <map>
#include <string_view>
#include <vector>

struct Neutral_FeedParam {
  int feedID = 0;    // the item
  int feedType = 0;  // PropType
  int feedCount = 0;
  int catchPR = 0;  // the chance, in percent
};

struct Neutral_FeedParams {  // the entries of a cell
  std::vector<Neutral_FeedParam> parameters;
  const Neutral_FeedParam* GetParambyFeedID(int feedID) const;  // the first one; null: none
  int GetCatchPRbyFeedID(int feedID) const;                     // percent; 0 if it isn't in the cell
};

struct CreatureFeeding {
  // By the creature's id. ReadCreatures() fills them when the client starts, and again after a download of new tables.
  // No world runs then, so the logic core needs no lock to read them. Nothing uses FeedDropList: the battle reads the
  // table's cell itself.
  using Creatures = std::map<int, Neutral_FeedParams>;
  static inline Creatures CatchCondis, FeedDropList;
  static void ReadCreatures();

  // Reads a cell like "2;30101;1;50|2;30102;1;80": type, item, count and chance. Leaves out entries of another length.
  static Neutral_FeedParams GetMonsterParams(std::string_view cell);
};
