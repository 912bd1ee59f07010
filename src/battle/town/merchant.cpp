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

// False: the player isn't his friend yet, or meets him in a run. Then the merchant only talks.
static bool CanTrade(const BattleContext& run) {
  return run.InTown() &&
         std::ranges::any_of(run.npcs, [](const auto& npc) { return npc->iNpcID == merchantID && npc->iLvl > 0; });
}

void TownMerchant::OnButtonChanged(Player& player, bool gets) {
  const bool showsShop = gets && BattleContext::Get().InTown();
  ShowName(*this, player, {.bShow = gets, .Name = showsShop ? "商店" : ""});  // "shop"
  shownPrice.reset();
}

void TownMerchant::TriggerOprate(Player& player) {
  const TownContext& town = TownContext::Get();
  // Of new goods. Empty: the merchant only talks.
  const auto price = town.store && CanTrade(BattleContext::Get()) ? std::optional(town.store->refresh) : std::nullopt;
  const bool showsPrice = price && shownPrice != price;  // with the first press, and again if the price has changed
  shownPrice = price;
  SetNullOnOprate = !showsPrice;  // the hero keeps the button for the second press

  const auto task = FilterTaskInfo(IDType);
  const bool isAboutTask =  // the merchant has a task to give or to take back
      task && task->bTaskState != E_TASK_STATE_PROGRESS && task->bTaskState != E_TASK_STATE_ALREADY;
  const bool isFree = price && price->freeCount > 0;
  if (showsPrice && !isFree && !isAboutTask && town.CanPlayAd(ShowTypeEnum::DIQIFreeRefresh)) {
    return OfferAd(player, *this, {.ShowType = ShowTypeEnum::DIQIFreeRefresh, .Count = price->cost});
  }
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
  askedSaleID = 0;
  TownFixture::OnButtonChanged(player, gets);
}

void MerchantShelf::TriggerOprate(Player& player) {
  const int saleID = GetSaleID();
  const bool asks = saleID != 0 && askedSaleID != saleID;  // with the first press, and again if the goods have changed
  askedSaleID = saleID;
  const auto sale = CDTMgr::Instance().DT_SaleItem.GetDataById(saleID);
  if (asks && sale && IDType == FirstID && TownContext::Get().CanPlayAd(ShowTypeEnum::DIQIFreeBuy)) {
    return OfferAd(
        player, *this,
        {.ShowType = ShowTypeEnum::DIQIFreeBuy, .ID = sale->iItemId, .Count = sale->iItemNum, .Sale = saleID});
  }
  // Has to come before the hero loses the button. When he loses it, the view forgets that it has asked, and would ask
  // again in place of buying.
  ReportPress(player);
  if (!asks) ReleaseButton();  // otherwise he keeps the button for the second press
}

void MerchantShelf::ShowProp(const PropData* prop, TSVector place) {
  if (const auto old = std::exchange(shown, nullptr); old && !old->IsDisposed()) RemoveShownItem(*old);
  if (!prop || IsDisposed()) return;
  const auto drop = BattleDropObject::CreateItem(
      prop->IiD, {.count = prop->Numebr, .wear = prop->Wear, .uin = BattleContext::Get().uin});
  const auto item = mWorldMgr->CreateEntityByTypeID(int(EGameObjFoodType::eItem), ETypeEntity::Foods, place,
                                                    Rotation::identity, {.content = drop->DropData});
  shown = Ref(&dynamic_cast<ItemPickup&>(*item));
  shown->CanOperate = false;
}
