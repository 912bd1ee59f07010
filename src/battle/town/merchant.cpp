#include "battle/town/merchant.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/level/drop_chances.h"
#include "battle/objects/operable.h"
#include "battle/objects/pickups.h"
#include "battle/town/ad_offer.h"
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

static constexpr int merchantID = 2005;  // DIQI, in names

// False: the player isn't his friend, or meets him in a run. Then he only talks.
static bool CanTrade(const BattleContext& run) {
  return run.InTown() &&
         std::ranges::any_of(run.npcs, [](const auto& npc) { return npc->iNpcID == merchantID && npc->iLvl > 0; });
}

void NPCEntity2005::OnButtonChanged(Player& player, bool gets) {
  ShowName(*this, player, {.bShow = gets, .Name = gets && BattleContext::Get().InTown() ? "商店" : ""});
  shownPrice.reset();
}

void NPCEntity2005::TriggerOprate(Player& player) {
  const TownContext& town = TownContext::Get();
  const auto price = town.store && CanTrade(BattleContext::Get()) ? std::optional(town.store->refresh) : std::nullopt;
  const bool asks = std::exchange(shownPrice, price) != price && price;  // asks again if the price has changed
  SetNullOnOprate = !asks;
  const auto task = FilterTaskInfo(IDType);
  // If he has a task to give or to take back, the press is about that.
  const bool hasTime = !task || task->bTaskState == E_TASK_STATE_PROGRESS || task->bTaskState == E_TASK_STATE_ALREADY;
  const bool costs = asks && price->freeCount < 1;  // no free refresh is left
  if (!costs || !hasTime || !town.CanPlayAd(ShowTypeEnum::DIQIFreeRefresh)) return NPCEntity::TriggerOprate(player);
  OfferAd(player, *this, {.ShowType = ShowTypeEnum::DIQIFreeRefresh, .Count = price->cost});
}

// --- his shelves

CLobbyObjEntity50015::CLobbyObjEntity50015() = default;
CLobbyObjEntity50015::~CLobbyObjEntity50015() = default;

SkillBtnState CLobbyObjEntity50015::ButtonState() const { return SkillBtnState::eTalk; }
bool CLobbyObjEntity50015::WantsButton() const { return TownContext::Get().store.has_value(); }

int CLobbyObjEntity50015::GetSaleID() const {
  const auto& run = BattleContext::Get();
  const auto& store = TownContext::Get().store;
  const auto him = std::ranges::find(run.npcs, merchantID, [](const auto& npc) { return npc->iNpcID; });
  const auto row = him == run.npcs.end() ? nullptr : CDTMgr::Instance().DT_NPC2005.GetDataByLevel((*him)->iLvl);
  const auto place = std::size_t(IDType - FirstID);
  // The better a friend the player is, the more shelves have goods (iGoodsNum).
  if (!store || !row || std::size_t(std::max(row->iGoodsNum, 0)) <= place || store->saleIDs.size() <= place) return 0;
  return std::max(store->saleIDs[place], 0);
}

void CLobbyObjEntity50015::OnOprateStart() { askedSaleID = 0; }

void CLobbyObjEntity50015::TriggerOprate(Player& player) {
  const int offer = GetSaleID();
  const bool asks =
      std::exchange(askedSaleID, offer) != offer && offer != 0;  // asks again if other goods lie there now
  SetNullOnOprate = !asks;
  const auto sale = CDTMgr::Instance().DT_SaleItem.GetDataById(offer);
  if (asks && sale && IDType == FirstID && TownContext::Get().CanPlayAd(ShowTypeEnum::DIQIFreeBuy)) {
    return OfferAd(
        player, *this,
        {.ShowType = ShowTypeEnum::DIQIFreeBuy, .ID = sale->iItemId, .Count = sale->iItemNum, .Sale = offer});
  }
  // Comes before the hero loses the button. At that, the view forgets its question, and would ask again instead of
  // buying.
  ReportPress(player);
}

void CLobbyObjEntity50015::ShowProp(const PropData* prop, TSVector place) {
  if (const auto old = std::exchange(shown, nullptr); old && !old->IsDisposed()) {
    old->CanOperate = true;  // otherwise it isn't ticked, and stays
    old->SetIsDeleate(true);
  }
  if (!prop || IsDisposed()) return;
  constexpr int item = 4001;
  const auto drop = BattleDropObject::CreateItem(
      prop->IiD, {.count = prop->Numebr, .wear = prop->Wear, .uin = BattleContext::Get().uin});
  const auto made =
      mWorldMgr->CreateEntityByTypeID(item, ETypeEntity::Foods, place, Rotation::identity, {.content = drop->DropData});
  shown = Ref(dynamic_cast<CGameObjFoodEntity4001*>(made.Get()));
  if (shown) shown->CanOperate = false;
}
