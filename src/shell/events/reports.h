// What a world reports to the features of the town.
#pragma once

#include <vector>

#include "shell/events/event.h"

struct TWeapon;

// clang-format off
namespace EventId {
inline constexpr eFakeEventIdDefs L2M_ChangeBagItem{181}, L2M_ReportKill{182}, L2M_WeaponsChanged{183},
    L2M_EggForBag{184}, L2M_ButtonHolder{185};
}  // namespace EventId

// --- to the main core, X2MBridge
struct LMEvent_ChangeBagItem : EventKey<EventId::L2M_ChangeBagItem> { int propID = 0, count = 0, localPosInt = 0; };
struct LMEvent_EggForBag : EventKey<EventId::L2M_EggForBag> { int egg = 0, creature = 0; };  // of one that was tamed
struct LMEvent_ReportKill : EventKey<EventId::L2M_ReportKill> {
  std::vector<int> desires;  // of the tasks that ask for kills
  int victim = 0;            // a config id
};
struct LMEvent_WeaponsChanged : EventKey<EventId::L2M_WeaponsChanged> {  // the own hero's; none that a skill lends him
  std::vector<Ref<TWeapon>> weapons;  // to begin a run with: of equal ones one, and last what he has in his hand
  std::vector<int> bar;               // all, slot by slot
};
struct LMEvent_ButtonHolder : EventKey<EventId::L2M_ButtonHolder> {  // what the own hero's context button is for
  int entityID = 0, configID = 0;                                    // 0 for nothing
};
// clang-format on
