// Events with which a battle or the town tells the player's features (bag, tasks, weapon rack) what has happened.
#pragma once

#include <vector>

#include "shell/events/event.h"

struct TWeapon;

// clang-format off
namespace EventId {
inline constexpr eFakeEventIdDefs L2M_ChangeBagItem{181}, L2M_ReportKill{182}, L2M_WeaponsChanged{183},
    L2M_EggForBag{184}, L2M_ContextTarget{185};
}  // namespace EventId

// --- to the main core, X2MBridge
struct LMEvent_ChangeBagItem : EventKey<EventId::L2M_ChangeBagItem> { int propID = 0, count = 0, localPosInt = 0; };
struct LMEvent_EggForBag : EventKey<EventId::L2M_EggForBag> { int egg = 0, creature = 0; };  // of a tamed creature
struct LMEvent_ReportKill : EventKey<EventId::L2M_ReportKill> {
  std::vector<int> desires;  // the task targets for which this kill counts
  int victim = 0;            // a config id
};
struct LMEvent_WeaponsChanged : EventKey<EventId::L2M_WeaponsChanged> {  // the own hero's, without those from a skill
  std::vector<Ref<TWeapon>> weapons;  // for the next run. The one in his hand comes last
  std::vector<int> slotWeapons;       // the ids of all, slot by slot
};
// The object that the own hero's context button is for.
struct LMEvent_ContextTarget : EventKey<EventId::L2M_ContextTarget> {
  int entityID = 0, configID = 0;  // 0: there is none
};
// clang-format on
