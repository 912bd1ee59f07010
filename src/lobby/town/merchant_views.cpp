/*
 * Lets the player buy goods from the merchant's shelves, and pay the merchant for new goods.
 * Offers, prices and the merchant's level are read from TownContext, BattleContext and the tables
 * when they are needed. LMEvent_DiQoShopOrInfoRefresh tells shelves and merchant that this data
 * has changed. A first press stores the offer in saleToConfirm or the price in shownPrice, and a
 * second press sends the request. In between, a name event or a changed offer or price clears the
 * stored value, so that the player pays only for what he was asked about.
 */
#include "lobby/town/merchant_views.h"

#include <algorithm>

#include "battle/town/merchant.h"
#include "battle/town/town_context.h"
#include "battle/world/base_entity.h"
#include "battle/world/battle_context.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "config/tables/town.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/shop/shop_module.h"
#include "proto/enums.h"
#include "proto/npc.h"
#include "proto/task.h"
#include "shell/app/game_boot.h"
#include "shell/events/rooms.h"
#include "shell/events/town.h"
#include "shell/events/windows.h"
#include "shell/post.h"
#include "view/marl_game_view_mgr.h"
#include "view/to_scene.h"

static constexpr const char *tipsPath = "Prefab/UI/NPC/Event_NPC_Tips",
                            *weaponLabelPath = "Prefab/Food/aliment_item_name_2";

// How much the merchant likes the player. Empty: the server hasn't listed the merchant.
static std::optional<int> FindMerchantLevel() {
  constexpr int merchantID = 2005;
  const auto& npcs = BattleContext::Get().npcs;
  const auto merchant = std::ranges::find(npcs, merchantID, [](const auto& npc) { return npc->iNpcID; });
  if (merchant == npcs.end()) return {};
  return (*merchant)->iLvl;
}
// An unlisted merchant counts as level 0 here, so the shelves show no offer. UpdateLock() has to
// tell the two cases apart and calls FindMerchantLevel() itself.
static int MerchantLevel() { return FindMerchantLevel().value_or(0); }

// The merchant's first level at which this number of shelves is open; 0: none.
static int LevelForShelves(std::size_t shelfCount) {
  // The first match is the lowest level only if the rows are in ascending order of level. If
  // levels 1, 2 and 3 had 1, 1 and 2 shelves, two shelves would give level 3.
  for (const TNPC2005& row : CDTMgr::Instance().DT_NPC2005.GetAllData()) {
    if (row.iGoodsNum >= int(shelfCount)) return row.iLvl;
  }
  return 0;
}

// --- shelves

void MerchantShelfView::BindView(Ref<BaseEntity> entity) {
  BaseEntityView::BindView(std::move(entity));  // not that of UsableObjectView: offerLabel replaces its name label
  offerLabel = AddLabel<ShopOfferLabel>(tipsPath);
  if (offerLabel) offerLabel->Init(*this, AddLabel<WeaponOfferLabel>(weaponLabelPath));
  CreateTips();
  if (mTips) mTips->offsetY = 50;
  Listen({LMEvent_MapItemShowName::Key, LMEvent_OnPlalyerOprate::Key, LMEvent_DiQoShopOrInfoRefresh::Key});
  OnShopOrInfoRefresh();
}

bool MerchantShelfView::HandleEvent(BaseEvent& event) {
  if (event.EventKey() != LMEvent_DiQoShopOrInfoRefresh::Key) return UsableObjectView::HandleEvent(event);
  OnShopOrInfoRefresh();
  return eventPassedOn;
}

std::size_t MerchantShelfView::ShelfIndex() const { return std::size_t(BaseEntSelf->IDType - MerchantShelf::FirstID); }

int MerchantShelfView::SaleId() const {
  const auto& store = TownContext::Get().store;
  // With saleIDs {7, -1}, shelf 0 gives 7, shelf 1 gives 0 because of the negative id, and shelf 2
  // gives 0 because the list is too short. Without a store, the result is 0 too.
  return store && ShelfIndex() < store->saleIDs.size() ? std::max(store->saleIDs[ShelfIndex()], 0) : 0;
}

void MerchantShelfView::OnShowName(const LMEvent_MapItemShowName& event) {
  // An event about another entity hides this label too, and it withdraws the question, because
  // SetNameShow() clears saleToConfirm.
  SetNameShow(event.entityID == EntID && event.bShow);
  SetTipsShow(false);
}

// Shows the offer, or the merchant's level that opens this shelf.
void MerchantShelfView::SetNameShow(bool isShown) {
  saleToConfirm = 0;
  if (!offerLabel) return;
  offerLabel->Show(false);
  const int level = MerchantLevel();
  if (!isShown || level <= 0) return;
  const auto row = CDTMgr::Instance().DT_NPC2005.GetDataByLevel(level);
  // With iGoodsNum = 2, the shelves with index 0 and 1 are open, and index 2 shows the level for
  // three shelves.
  const bool isOpen = row && row->iGoodsNum > int(ShelfIndex());
  if (!isOpen) return offerLabel->ShowUnlock(LevelForShelves(ShelfIndex() + 1));
  const bool isFreeForAd = ShelfIndex() == 0 && TownContext::Get().CanPlayAd(ShowTypeEnum::DIQIFreeBuy);
  offerLabel->ShowGoods(SaleId(), isFreeForAd);
}

void MerchantShelfView::ResetTips() {
  const auto sale = CDTMgr::Instance().DT_SaleItem.GetDataById(SaleId());
  if (mTips) mTips->Init(GetTips(), *this, sale ? sale->iSaleMoney : ObjectTipsLabel::noPrice);
}

bool MerchantShelfView::OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) {
  if (press.nEntityID != EntID) return eventPassedOn;
  if (TownContext::Get().isVisitingFriend || SaleId() == 0) return eventConsumed;
  // Emptied before the request goes out, so a third press asks again instead of buying twice.
  const int confirmedSale = std::exchange(saleToConfirm, 0);
  if (confirmedSale != 0) {
    CommonShop_Module::GetModule().SendReqBuySaleItem(confirmedSale);
    return eventConsumed;
  }
  saleToConfirm = SaleId();
  // Not SetNameShow(false), which would clear the offer that was stored just now.
  if (offerLabel) offerLabel->Show(false);
  ResetTips();
  SetTipsShow(true);
  return eventConsumed;
}

void MerchantShelfView::OnShopOrInfoRefresh() {
  UpdateLock();
  UpdateQuestion();
  UpdateItem();
}

void MerchantShelfView::UpdateLock() {
  if (!lockObj) {
    const Node* const place = Node::Find("Entrance/" + std::to_string(BaseEntSelf->IDType));
    if (place && !place->Children().empty()) lockObj = place->Children()[0].Get();
  }
  const auto level = FindMerchantLevel();
  // If the shelf needs level 3, the lock shows at level 2 and goes at level 3. It stays hidden if
  // the merchant isn't listed, or if no row opens this shelf.
  if (lockObj) lockObj->SetActive(level && *level < LevelForShelves(ShelfIndex() + 1));
}

// If the player was asked about an offer that is gone, he sees the new one instead.
void MerchantShelfView::UpdateQuestion() {
  const bool isOutdated = saleToConfirm != 0 && saleToConfirm != SaleId();
  if (!isOutdated) return;
  SetTipsShow(false);
  SetNameShow(true);
}

// The logic core puts the item onto the shelf, or takes it away.
void MerchantShelfView::UpdateItem() {
  const auto sale = CDTMgr::Instance().DT_SaleItem.GetDataById(SaleId());
  const int item = sale ? sale->iItemId : 0;
  const int oldItem = std::exchange(shownItem, item);
  // A refresh doesn't have to change this shelf, so the logic core hears only of a new item. An
  // empty prop takes the old item away.
  if (item == oldItem) return;
  std::optional<PropData> prop;
  if (item != 0) prop = PropData{.Numebr = 1, .IiD = item};
  X2LBridge::Send_MLEvent_PropShopCreate(EntID, prop, ToBattle(GetNode().WorldTransform().position));
}

// --- the merchant

void TownMerchantView::BindView(Ref<BaseEntity> entity) {
  NPCView::BindView(std::move(entity));
  mNPCTips = AddLabel<ShopOfferLabel>(tipsPath);
  // Without the label, no price can be shown, so shownPrice stays empty and the refresh event
  // would have nothing to update.
  if (!mNPCTips) return;
  mNPCTips->Init(*this, nullptr);
  mNPCTips->offsetY = 100;
  Listen({LMEvent_DiQoShopOrInfoRefresh::Key});
}

static std::optional<TownContext::Store::Refresh> GetRefreshPrice() {  // of new goods on all shelves
  const auto& store = TownContext::Get().store;
  return store ? std::optional(store->refresh) : std::nullopt;
}

// If the price has changed, the player has to see the new one before he pays.
bool TownMerchantView::HandleEvent(BaseEvent& event) {
  if (event.EventKey() != LMEvent_DiQoShopOrInfoRefresh::Key) return NPCView::HandleEvent(event);
  if (!shownPrice || shownPrice == GetRefreshPrice()) return eventPassedOn;
  shownPrice.reset();
  if (mNPCTips) mNPCTips->Show(false);
  SetNameShow(true);
  return eventPassedOn;
}

void TownMerchantView::OnShowName(const LMEvent_MapItemShowName& event) {
  NPCView::OnShowName(event);
  shownPrice.reset();
  if (mNPCTips) mNPCTips->Show(false);
}

// A task comes before the shop, unless it is in progress or has been paid.
bool TownMerchantView::OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) {
  // This call comes first because in town it also fetches the task's newest state, on which
  // hasTask depends.
  const bool isHandled = NPCView::OnPlayerOprate(press);  // opens the window of the merchant's task, if there is one
  const bool hasTask = task && task->bTaskState != E_TASK_STATE_PROGRESS && task->bTaskState != E_TASK_STATE_ALREADY;
  if (!CGameBoot::IsLobbyState() || MerchantLevel() <= 0 || hasTask) return isHandled;

  // Each press uses up the shown price. If it is still valid, the request goes out; otherwise the
  // lines below show the current price, and another press is needed.
  const auto confirmedPrice = std::exchange(shownPrice, {});
  if (confirmedPrice && confirmedPrice == GetRefreshPrice()) {
    constexpr bool hasWatchedAd = false;
    NPCTask_Module::SendReqHHZStoreRefresh(hasWatchedAd);
    return eventConsumed;
  }
  if (mNPCTips) shownPrice = GetRefreshPrice();
  if (shownPrice) {
    mNPCTips->ShowRefeshInfo(shownPrice->cost, shownPrice->freeCount);
    SetNameShow(false);
  }
  return eventConsumed;
}
