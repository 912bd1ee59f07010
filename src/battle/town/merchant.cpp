#include "battle/town/merchant.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/level/drop_chances.h"
#include "battle/objects/operable.h"
#include "battle/objects/pickups.h"
#include "battle/town/ad_offer.h"
#include "battle/town/item_flight.h"
#include "battle/town/town_context.h"
#include "battle/world/battle_context.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "config/tables/town.h"
#include "proto/enums.h"
#include "proto/npc.h"
#include "proto/task.h"
#include "shell/events/prop_data.h"
#include "shell/events/rooms.h"
#include "shell/events/windows.h"
#include "shell/post.h"

static constexpr int merchantID = 2005;  // some names call him DIQI

// False: the player isn't the merchant's friend yet, or meets the merchant in a run.
static bool CanTrade() {
  const BattleContext& context = BattleContext::Get();
  return context.InTown() &&
         std::ranges::any_of(context.npcs, [](const auto& npc) { return npc->iNpcID == merchantID && npc->iLvl > 0; });
}

void TownMerchant::OnButtonChanged(Player& player, bool gets) {
  const bool showsShop = gets && BattleContext::Get().InTown();
  ShowName(*this, player, {.bShow = gets, .Name = showsShop ? "商店" : ""});  // "shop"
  shownPrice.reset();
}

void TownMerchant::TriggerOprate(Player& player) {
  const TownContext& town = TownContext::Get();
  std::optional<TownContext::Store::Refresh> price;  // of new goods. Empty: the merchant only talks
  if (town.store && CanTrade()) price = town.store->refresh;
  const bool showsPrice = price && shownPrice != price;  // at the first press, and again if the price has changed
  shownPrice = price;
  SetNullOnOprate = !showsPrice;  // the hero keeps the button for the second press

  // Offer an ad instead of the price.
  const auto task = FilterTaskInfo(IDType);
  const bool isAboutTask =  // the merchant has a task to give or to take back
      task && task->bTaskState != E_TASK_STATE_PROGRESS && task->bTaskState != E_TASK_STATE_ALREADY;
  const bool isFree = price && price->freeCount > 0;
  if (showsPrice && !isFree && !isAboutTask && town.CanPlayAd(ShowTypeEnum::DIQIFreeRefresh)) {
    return OfferAd(player, *this, {.ShowType = ShowTypeEnum::DIQIFreeRefresh, .Count = price->cost});
  }

  // The merchant's view opens the window of the task, shows the price, or pays it.
  NPCEntity::TriggerOprate(player);
}

// --- the shelves

MerchantShelf::MerchantShelf() = default;
MerchantShelf::~MerchantShelf() = default;

SkillBtnState MerchantShelf::ButtonState() const { return SkillBtnState::eTalk; }
bool MerchantShelf::WantsButton() const { return TownContext::Get().store.has_value(); }

int MerchantShelf::GetSaleID() const {
  const auto& npcs = BattleContext::Get().npcs;
  const auto& store = TownContext::Get().store;
  const auto merchant = std::ranges::find(npcs, merchantID, [](const auto& npc) { return npc->iNpcID; });
  const auto row = merchant == npcs.end() ? nullptr : CDTMgr::Instance().DT_NPC2005.GetDataByLevel((*merchant)->iLvl);
  if (!store || !row) return 0;
  const int shelf = IDType - FirstID;
  // The better a friend the player is, the more shelves have goods (iGoodsNum).
  const bool hasGoods = shelf < row->iGoodsNum && shelf < std::ssize(store->saleIDs);
  return hasGoods ? std::max(store->saleIDs[std::size_t(shelf)], 0) : 0;
}

void MerchantShelf::OnButtonChanged(Player& player, bool gets) {
  askedSaleID = 0;  // the next press asks again whether to buy
  TownFixture::OnButtonChanged(player, gets);
}

void MerchantShelf::TriggerOprate(Player& player) {
  const int saleID = GetSaleID();
  const bool asks = saleID != 0 && askedSaleID != saleID;  // at the first press, and again if the goods have changed
  askedSaleID = saleID;
  const auto sale = CDTMgr::Instance().DT_SaleItem.GetDataById(saleID);
  if (asks && sale && IDType == FirstID && TownContext::Get().CanPlayAd(ShowTypeEnum::DIQIFreeBuy)) {
    return OfferAd(
        player, *this,
        {.ShowType = ShowTypeEnum::DIQIFreeBuy, .ID = sale->iItemId, .Count = sale->iItemNum, .Sale = saleID});
  }
  // The shelf's view asks whether to buy, or buys. It has to get the press before the hero loses the button: then it
  // forgets that it has asked, and would ask again.
  ReportPress(player);
  if (!asks) ReleaseButton();  // otherwise he keeps the button for the second press
}

void MerchantShelf::ShowProp(const PropData* prop, TSVector place) {
  if (const auto old = std::exchange(shown, nullptr); old && !old->IsDisposed()) RemoveShownItem(*old);
  if (!prop || IsDisposed()) return;
  const auto drop = BattleDropObject::CreateItem(
      prop->IiD, {.count = prop->Numebr, .wear = prop->Wear, .uin = BattleContext::Get().uin});
  // Weapons are shown as an ItemPickup, too.
  const auto item = mWorldMgr->CreateEntityByTypeID(int(EGameObjFoodType::eItem), ETypeEntity::Foods, place,
                                                    Rotation::identity, {.content = drop->DropData});
  shown = Ref(&dynamic_cast<ItemPickup&>(*item));
  shown->CanOperate = false;
}
