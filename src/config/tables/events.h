// The events in rooms: traders, challenges, and people who help. The functions that draw random rows are in
// battle/level/table_draws.cpp.
#pragma once

#include <map>
#include <vector>

#include "config/tables/table.h"

// clang-format off
#include "config/records/begin.inc"
#include "config/records/events.records"
#include "config/records/end.inc"
// clang-format on

// Nothing here uses these tables.
LOOKUP(CDT_Room_Eventangelskill, TRoom_eventangelskill, "CDT_Room_Eventangelskill GetItemByID Error ")
LOOKUP(CDT_Room_Eventdemontext2skill, TRoom_eventdemontext2skill, "CDT_Room_Eventdemontext2skill GetItemByID Error ")
LOOKUP(CDT_Room_Eventgameturn, TRoom_eventgameturn, "CDT_Room_Eventgameturn GetItemByID Error ")

struct WeightData {
  int EventID, Weight;
};

struct WeightDataWithHeroID : WeightData {
  int HeroID;
};

// The offers of a trader. Rows with the same iPoolID are a pool, of which a booth gets one.
struct CDT_Event_Custom_Angel : ConfigTable<TEvent_Custom_Angel> {
  CDT_Event_Custom_Angel() : ConfigTable("CDT_Event_Custom_Angel GetItemByID Error ") {}
  void Reset() override;
  // Draws the offers of `boothNum` booths; some may stay empty. Each booth has another pool while there are enough.
  // teamNum: players in the battle. The next call replaces the list.
  const std::vector<Row<TEvent_Custom_Angel>>& RandOneBeanFromPool(int boothNum, int teamNum);

 private:
  std::vector<Row<TEvent_Custom_Angel>> _RandomList;
  std::vector<int> pools;  // each iPoolID above 0, in ascending order
};

struct CDT_Event_Custom_Demon : ConfigTable<TEvent_Custom_Demon> {
  CDT_Event_Custom_Demon() : ConfigTable("CDT_Event_Custom_Demon GetItemByID Error ") {}
  void Reset() override;
  int GetItemCount() const { return int(GetAllItems().size()); }
  std::map<int, std::vector<WeightDataWithHeroID>> mPoolDic;  // by iPoolID. Nothing here uses it
};

// Challenges: monsters that a hero may fight for a reward.
struct CDT_Event_Custom_Task : ConfigTable<TEvent_Custom_Task> {
  CDT_Event_Custom_Task() : ConfigTable("CDT_Event_Custom_Task GetItemByID Error ") {}
  Row<TEvent_Custom_Task> RandomItem() const;  // null, and an error in the log: no row was drawn
};

struct CDT_Event_Custom_Turn : ConfigTable<TEvent_Custom_Turn> {
  CDT_Event_Custom_Turn() : ConfigTable("CDT_Event_Custom_Turn GetItemByID Error ") {}
  Row<TEvent_Custom_Turn> FindItemByMapEntityID(int mapEntityID) const;  // draws one of the rows for this object
};

enum class NPCEventID {  // iNpcId of the person who stands in a room as object 10721 to 10726
  eType10721 = 2001,
  eType10722,
  eType10723,
  eType10724,
  eType10725,
  eType10726
};

// What a person from the town offers in runs.
struct CDT_Event_Custom : ConfigTable<TEvent_Custom> {
  CDT_Event_Custom() : ConfigTable("CDT_Event_Custom GetItemByID Error ") {}
  using ConfigTable::GetItemByID;
  Row<TEvent_Custom> GetItemByID(int npcID, int lv) const;  // lv: of his favour
};

// The rewards of person 2002 for a weapon.
struct CDT_Npc2002Reward : ConfigTable<TNpc2002Reward> {
  CDT_Npc2002Reward() : ConfigTable("CDT_Npc2002Reward GetItemByID Error ") {}
  using ConfigTable::GetItemByID;
  Row<TNpc2002Reward> GetItemByID(int npcLv, int weaponID) const;  // weaponID -1: the hero has none
};

struct CDT_Event_Body : ConfigTable<TEvent_Body> {
  CDT_Event_Body() : ConfigTable("CDT_Event_Body GetItemByID Error ") {}

  // --- nothing here calls these
  // The row of this level, or else the one with the highest level. Only looks at rows for this hero or for all (iHeroID
  // 0), of the last chapter up to chapID that has rows.
  Row<TEvent_Body> GetCfgByLevelAndHeroID(int level, int heroID, int chapID) const;
};

// --- nothing here calls these
// Adds the entries of the pool that are for this hero to tmpRandList.
void FilterWeightData(const std::vector<WeightDataWithHeroID>& poolList, std::vector<WeightData>& tmpRandList,
                      int heroID);
