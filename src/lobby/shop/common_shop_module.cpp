/*
 * Sends a purchase from the merchant as a request through Shop_Module, and turns the answer into
 * one reward window, in which a purchase for an ad also lists the ad's tickets.
 */
#include "lobby/shop/common_shop_module.h"

#include "lobby/reward/common_reward_module.h"
#include "lobby/shop/shop_module.h"

void CommonShop_Module::SendReqBuySaleItem(int iSaleId, int iBuyNum, bool isFree) {
  const auto request = Make<TMsgReqBuySaleItem>();
  request->iSaleId = iSaleId;
  request->iBuyNum = iBuyNum;
  request->bAdFree = isFree;
  Shop_Module::GetModule().Buy(request);
}

void CommonShop_Module::ShowBought(const TMsgReqBuySaleItem& request, const TMsgResBuySaleItem& answer) {
  Rewards items = RewardsOf(answer.vecItemInfo);
  if (request.bAdFree) items.push_back(adTickets);
  CommonReward_Module::ShowWindow(std::move(items));
}
