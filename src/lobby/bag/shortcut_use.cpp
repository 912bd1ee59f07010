#include "lobby/bag/shortcut_use.h"

#include "battle/entity/ai_entity.h"
#include "battle/town/town_context.h"
#include "battle/world/solo_world.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/neutral_module.h"
#include "lobby/bounty/npc_reward_task_module.h"
#include "lobby/farm/farm_module.h"
#include "lobby/ranch/animal_manager.h"
#include "proto/enums.h"
#include "shell/app/game_boot.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/town.h"
#include "shell/post.h"

namespace {

// Of iUseType. NonCombatFood can't be eaten during a fight.
enum UseType { Fertiliser = 5, CatchGun, Feed, Gift, Food, NonCombatFood };
constexpr int traveller = 2001;    // an NPC, Tumeimei. She takes food along on her journeys
constexpr int firstAnimal = 3000;  // NPCs from this id on are animals, which take no gifts

int UseTypeOf(const PropData& item) {
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item.IiD);
  return row ? row->iUseType : 0;
}

// Counts for achievements, but only in runs.
void ReportAchievement(EN_ACHI_TYPE what) {
  if (CGameBoot::IsBattleState()) Achievement_Module::SendAchiValuereq(int(what), 1);
}

void ConsumeOne(PropData item) {
  item.Numebr = 1;
  BackPack_Module::GetModule().Consume(item);
}

// Calls `tell` in the battle if the creature still exists. Afterwards the hero has to step up to it again before he can
// use another item on it.
void UseOnCreature(void (*tell)(const Ref<MonsterEntity>& creature, int item), int item) {
  Neutral_Module& at = Neutral_Module::GetModule();
  DoInSoloWorld([=, creature = at.GetModuleData().NeutralMonster] {
    WorldMgr* const world = WorldMgr::Get();
    const Ref<MonsterEntity> found(world ? dynamic_cast<MonsterEntity*>(world->GetEntityByID(creature)) : nullptr);
    if (found) tell(found, item);
  });
  at.SetNearby(&Neutral_Module::ModuleData::NeutralMonster, 0);
}

void Eat(const PropData& food) {
  BackPack_Module::GetModule().Eat(food);
  CSoundMgr::Instance().MPlaySound(20035);
  ReportAchievement(EN_ACHI_TYPE::EN_ACHI_TYPE_USE_FOOD_NUM);
}

void UseNow(const PropData& item) {
  const auto& at = Neutral_Module::GetModule().GetModuleData();
  if (!GetUseText(item) || BackPack_Module::GetModule().GetModuleData().AvailableCount(item) < 1) return;
  switch (UseTypeOf(item)) {
    case Fertiliser: return Farm_Module::SendReqFarmSF(item.IiD, item.Locaposint);
    case CatchGun:
      ConsumeOne(item);
      UseOnCreature([](const Ref<MonsterEntity>& creature, int) { creature->CatchByGun(); }, item.IiD);
      return ReportAchievement(EN_ACHI_TYPE::EN_ACHI_TYPE_CATCH_ANIMAL);
    case Feed:
      if (at.animal != 0) return void(RL_Lobby_AnimalManager::FeedAnimal(item.IiD, item.Locaposint));
      ConsumeOne(item);
      return UseOnCreature(
          [](const Ref<MonsterEntity>& creature, int food) { X2LBridge::Send_MLEvent_EcoMonsterFeed(creature, food); },
          item.IiD);
    case Gift: return NpcRewardTask_Module::GetModule().SendReqAddUseItemToNPC(item.IiD, 1, at.person, item.Locaposint);
    case Food:
    case NonCombatFood:
      if (at.person != traveller) return Eat(item);
      return X2LBridge::Post(
          LMEvent_TumeimeiDispatchTour{.EntityID = traveller, .CostItemID = item.IiD, .CostItemCnt = 1});
    default: return;
  }
}

}  // namespace

const char* GetUseText(const PropData& item) {
  if (TownContext::Get().isVisitingFriend) return nullptr;
  const auto& at = Neutral_Module::GetModule().GetModuleData();
  const bool inTown = CGameBoot::IsLobbyState();
  switch (UseTypeOf(item)) {
    case Fertiliser: return at.soil != 0 ? "施肥" : nullptr;
    case CatchGun: return at.NeutralMonster != 0 ? "抓捕" : nullptr;
    case Feed: return at.animal != 0 || (!inTown && at.NeutralMonster != 0) ? "喂食" : nullptr;
    case Gift: return at.person != 0 && at.person < firstAnimal ? "赠送" : nullptr;
    case Food:
    case NonCombatFood: return at.person == traveller ? "打包" : inTown ? nullptr : "使用";
    default: return nullptr;
  }
}

// The hero may have moved on until the slots are known, so UseNow checks again what he stands at.
void UseShortcut(PropData item) {
  item.Numebr = 1;
  BackPack_Module::GetModule().WhenSlotsAreKnown([item] {
    const PropData* const there = BackPack_Module::GetModule().GetModuleData().Find(item);
    if (there) UseNow(*there);
  });
}
