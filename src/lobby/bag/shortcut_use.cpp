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
#include "platform/engine/engine.h"
#include "proto/enums.h"
#include "shell/app/game_boot.h"
#include "shell/events/battle.h"
#include "shell/events/town.h"
#include "shell/post.h"

namespace {

// Values of TItem::iUseType. NonCombatFood can't be eaten during a fight.
enum UseType { Fertiliser = 5, CatchGun, Feed, Gift, Food, NonCombatFood };
constexpr int traveller = 2001;    // an NPC, Tumeimei. She takes food along on her journeys
constexpr int firstAnimal = 3000;  // NPCs from this id on are animals, which take no gifts

int UseTypeOf(const PropData& item) {
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item.IiD);
  return row ? row->iUseType : 0;
}

void ConsumeOne(PropData item) {
  item.Numebr = 1;
  BackPack_Module::GetModule().Consume(item);
}

// Calls `use` in the battle, with the wild animal next to the hero if it still exists. Afterwards he has to step up to
// it again before he can use another item on it.
void UseOnCreature(void (*use)(const Ref<MonsterEntity>& creature, int item), int item) {
  Neutral_Module& nearby = Neutral_Module::GetModule();
  DoInSoloWorld([=, id = nearby.GetModuleData().NeutralMonster] {
    WorldMgr* const world = WorldMgr::Get();
    const Ref<MonsterEntity> creature(world ? dynamic_cast<MonsterEntity*>(world->GetEntityByID(id)) : nullptr);
    if (creature) use(creature, item);
  });
  nearby.SetNearby(&Neutral_Module::ModuleData::NeutralMonster, 0);
}

// While the slots aren't known, nothing happens when the player uses an item, so he presses again. Then all his presses
// come at once, and only the first one for each item counts. Nobody uses the same item twice in such a short time.
bool IsRepeated(int item) {
  constexpr double minSecondsApart = 0.35;
  auto& lastUseTimes = BackPack_Module::GetModule().GetModuleData().lastUseTimes;
  const auto last = lastUseTimes.find(item);
  if (last != lastUseTimes.end() && Time::RealNow() - last->second < minSecondsApart) return true;
  lastUseTimes[item] = Time::RealNow();
  return false;
}

bool IsMeal(const PropData& item) {  // the hero eats it himself
  const int type = UseTypeOf(item);
  return (type == Food || type == NonCombatFood) && Neutral_Module::GetModule().GetModuleData().person != traveller;
}

// The battle decides whether the hero may eat now. If he may, it posts an event that takes the food out of the bag.
// Until then, IsRepeated() prevents that he eats it twice.
void Eat(const PropData& food) {
  X2LBridge::Post(MLEvent_AddFoodBuff{.foodID = food.IiD, .propID = food.IiD, .localPosInt = food.Locaposint});
}

// ConsumeOne() takes out what the hero uses on wild animals. The server itself takes out what the farm, the player's
// own animals and the people of the town get.
void UseNow(const PropData& item) {
  const auto& nearby = Neutral_Module::GetModule().GetModuleData();
  if (!GetUseText(item) || BackPack_Module::GetModule().GetModuleData().AvailableCount(item) < 1) return;
  if (IsRepeated(item.IiD)) return;
  switch (UseTypeOf(item)) {
    case Fertiliser: return Farm_Module::SendReqFarmSF(item.IiD, item.Locaposint);
    case CatchGun:
      ConsumeOne(item);
      UseOnCreature([](const Ref<MonsterEntity>& creature, int) { creature->CatchByGun(); }, item.IiD);
      if (CGameBoot::IsBattleState()) Achievement_Module::SendAchiValuereq(EN_ACHI_TYPE_CATCH_ANIMAL, 1);
      return;
    case Feed:
      if (nearby.animal != 0) {
        RL_Lobby_AnimalManager::FeedAnimal(item.IiD, item.Locaposint);
        return;
      }
      ConsumeOne(item);
      return UseOnCreature(
          [](const Ref<MonsterEntity>& creature, int food) { X2LBridge::Send_MLEvent_EcoMonsterFeed(creature, food); },
          item.IiD);
    case Gift:
      return NpcRewardTask_Module::GetModule().SendReqAddUseItemToNPC(item.IiD, 1, nearby.person, item.Locaposint);
    case Food:
    case NonCombatFood:
      if (IsMeal(item)) return Eat(item);
      return X2LBridge::Post(
          LMEvent_TumeimeiDispatchTour{.EntityID = traveller, .CostItemID = item.IiD, .CostItemCnt = 1});
    default: return;
  }
}

}  // namespace

const char* GetUseText(const PropData& item) {
  if (TownContext::Get().isVisitingFriend) return nullptr;
  const auto& nearby = Neutral_Module::GetModule().GetModuleData();
  const bool inTown = CGameBoot::IsLobbyState();
  constexpr const char *fertilise = "施肥", *catchIt = "抓捕", *feed = "喂食", *give = "赠送", *packUp = "打包",
                       *use = "使用";
  switch (UseTypeOf(item)) {
    case Fertiliser: return nearby.plotToFertilise != 0 ? fertilise : nullptr;
    case CatchGun: return nearby.NeutralMonster != 0 ? catchIt : nullptr;
    case Feed: return nearby.animal != 0 || (!inTown && nearby.NeutralMonster != 0) ? feed : nullptr;
    case Gift: return nearby.person != 0 && nearby.person < firstAnimal ? give : nullptr;
    case Food:
    case NonCombatFood:
      if (nearby.person == traveller) return packUp;
      return inTown ? nullptr : use;
    default: return nullptr;
  }
}

// Until the slots are known, the hero may have walked away. So UseNow() checks again what is next to him. But he never
// waits for his meal: only its request names a slot, and BackPack_Module sends that later.
void UseShortcut(PropData item) {
  item.Numebr = 1;
  const auto use = [item] {
    const PropData* const stack = BackPack_Module::GetModule().GetModuleData().Find(item);
    if (stack) UseNow(*stack);
  };
  if (IsMeal(item))
    use();
  else
    BackPack_Module::GetModule().WhenSlotsAreKnown(use);
}
