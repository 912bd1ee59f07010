// Handles other cores' events on the main core: those about the town, and those for features such as the bag.
#include "boot/cores/m_battle_logic.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/town/town_context.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "lobby/ad_offers/ad_pop_moudle.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/neutral_module.h"
#include "lobby/bounty/npc_reward_task_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/shop/shop_module.h"
#include "lobby/team/battle_module.h"
#include "lobby/team/team_up_module.h"
#include "lobby/warehouse/use_item_module.h"
#include "lobby/weapon_rack/held_weapons.h"
#include "lobby/weapon_rack/weapon_rack_module.h"
#include "lobby/workshop/workshop_module.h"
#include "platform/engine/tween.h"
#include "proto/enums.h"
#include "shell/app/game_boot.h"
#include "shell/events/reports.h"
#include "shell/events/town.h"
#include "shell/events/windows.h"
#include "ui/framework/app_panel.h"
#include "view/creatures/creature_views.h"
#include "view/objects/pickup_views.h"
#include "view/to_scene.h"

// The battle only takes items out of the bag, so evt.count is below 0.
static void OnChangeBagItem(const LMEvent_ChangeBagItem& evt) {
  BackPack_Module::GetModule().Consume({.Numebr = -evt.count, .Locaposint = evt.localPosInt, .IiD = evt.propID});
}

// The slot in the bag for an egg; -1: the server finds one.
static int BagSlotForEgg(int creature) {
  for (const TItem& row : CDTMgr::Instance().DT_Item.GetAllItems()) {
    const bool isItsEgg = row.iUseItemID == creature;
    if (!isItsEgg) continue;
    std::map<int, int> takenSlots;  // with their items
    for (const PropData& item : BackPack_Module::GetModule().GetModuleData()._Item) {
      if (item.Numebr > 0) takenSlots[item.Locaposint] = item.IiD;
    }
    return Player::PropPos(row.iItemSortType, takenSlots);
  }
  return -1;
}

static void OnEggForBag(const LMEvent_EggForBag& evt) {
  BackPack_Module::GetModule().PickUp({.Numebr = 1, .Locaposint = BagSlotForEgg(evt.creature), .IiD = evt.egg});
}

// The player has answered an offer of the town: he has watched an ad for it, or takes it without one. shownPrice: if he
// pays for a refresh and it costs something else by now, nothing is sent.
static void HandleOfferAnswer(ShowTypeEnum offer, int sale, int shownPrice, OptStatusEnum answer) {
  const bool hasWatchedAd = answer == OptStatusEnum::ShowADSuccess;
  const bool takesWithoutAd = answer == OptStatusEnum::NormalOpt;
  if (!hasWatchedAd && !takesWithoutAd) return;
  const auto& store = TownContext::Get().store;
  switch (offer) {
    case ShowTypeEnum::DIQIFreeRefresh:
      if (hasWatchedAd || (store && store->refresh.cost == shownPrice))
        NPCTask_Module::SendReqHHZStoreRefresh(hasWatchedAd);
      return;
    case ShowTypeEnum::DIQIFreeBuy:
      if (store && std::ranges::count(store->saleIDs, sale) > 0)  // else sold meanwhile
        CommonShop_Module::GetModule().SendReqBuySaleItem(sale, hasWatchedAd);
      return;
    case ShowTypeEnum::SignDaily: return NPCTask_Module::SendNpcDaliyAward(hasWatchedAd);
    default: return;  // the town's world handles the other offers itself
  }
}

static void OnShowAdPopPanel(const LMEvent_ShowAdPopPanel& evt) {
  AdPopMoudle::Offer offer = evt;
  if (!offer.CallBackInMain)
    offer.CallBackInMain = [type = evt.ShowType, sale = evt.Sale, price = evt.Count](OptStatusEnum answer) {
      HandleOfferAnswer(type, sale, price, answer);
    };
  AdPopMoudle::GetModule().ShowOffer(std::move(offer));
}

static void OnOpenUseItem_Panel(const LMEvent_OpenUseItem_Panel& evt) {
  UseItem_Module::GetModule().GetModuleData().UseType = evt.UseType;
  App_Panel::Instance().ShowWindow(PanelType::WindowID_UseItem);
}

static void OnUpdateItemWear(const LMEvent_UpdateItemWear& evt) {
  if (evt.Player && evt.Player->IsSelf) BackPack_Module::GetModule().UpdateItemWear(evt.PropData);
}

static void OnReportKill(const LMEvent_ReportKill& evt) {
  for (const int desire : evt.desires)
    NPCTask_Module::SendReqReportTaskProgress(E_TASK_TARGET_KILL, desire, evt.victim);
  NpcRewardTask_Module::GetModule().CheckReportKillTask(evt.desires, evt.victim);
}

static void OnWeaponsChanged(const LMEvent_WeaponsChanged& evt) {
  HeldWeapons_Module::GetModule().GetModuleData().held = evt.slotWeapons;
  if (CGameBoot::IsBattleState()) return;
  WeaponPlatform_Module::GetModule().OnWeaponChangeInLobby(evt.slotWeapons);
  TeamUp_Module& team = TeamUp_Module::GetModule();
  team.weapons = evt.weapons;
  if (team.IsInTeam()) team.SendWeaponToBattle();
}

// The own hero's context button belongs to another object now, or to none: entityID 0.
static void OnContextTarget(const LMEvent_ContextTarget& evt) {
  Neutral_Module& nearby = Neutral_Module::GetModule();
  nearby.GetModuleData().hasTarget = evt.entityID != 0;
  nearby.SetNearby(&Neutral_Module::ModuleData::person, NPCTask_Module::IsNPC(evt.configID) ? evt.configID : 0);
  // In a team, animals can't be fed or caught: only this device would know of it.
  const bool isCreature =
      CMapMgr::GetGoodType(evt.configID) == ERoomObjType::MonsterEco && !Battle_Module::IsTeamMode();
  nearby.SetNearby(&Neutral_Module::ModuleData::NeutralMonster, isCreature ? evt.entityID : 0);
}

static void OnChangeEcoMonsterUI(const LMEvent_ChangeEcoMonsterUI& evt) {
  auto* const view = dynamic_cast<EcoMonsterView*>(evt.view.Get());
  if (view && view->BaseEntSelf) view->SetUICtrl(evt.iOprate, evt.bShow);
}

// --- items that the workshops have made

static void LobbyObjFly(const LMEvent_MoveLobbyObj& evt) {
  auto* const view = dynamic_cast<ItemPickupView*>(evt.View.Get());
  if (!view || !view->StillExists()) return;
  view->UpdateSelf = view->UpdateRotation = view->UpdateScale = false;  // it no longer follows its entity
  Node& node = view->GetNode();
  Tween::Start(view).To<Vector3>([&node] { return node.WorldTransform().position; }, ToScene(evt.TargetWorldPos),
                                 evt.FlyTime,
                                 [&node](Vector3 position) {
                                   Transform transform = node.WorldTransform();
                                   transform.position = position;
                                   node.SetWorldTransform(transform);
                                 });
}

static void LobbyOnWorkShopPlayAniFinish(const LMEvent_OnWorkShopPlayAniFinish& evt) {
  WorkShop_Module::GetModule().OnWorkshopMergerFlyAniFinish(evt.ItemId);
}

static void OnWorkShopMakAniFinish(const LMEvent_OnWorkShopMakAniFinish& evt) {
  WorkShop_Module::GetModule().WorkshopAniFinish(evt.ShType);
}

EventHandlers MBattleLogic::TownHandlers() {
  return ConsumingHandlers<OnChangeBagItem, OnEggForBag, OnShowAdPopPanel, OnOpenUseItem_Panel, OnUpdateItemWear,
                           OnReportKill, OnWeaponsChanged, OnContextTarget, OnChangeEcoMonsterUI, LobbyObjFly,
                           LobbyOnWorkShopPlayAniFinish, OnWorkShopMakAniFinish>();
}
