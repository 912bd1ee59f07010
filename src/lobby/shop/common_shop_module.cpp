#include "lobby/shop/common_shop_module.h"

#include "lobby/reward/common_reward_module.h"
#include "lobby/shop/shop_module.h"
#include "proto/enums.h"

void CommonShop_Module::SendReqBuySaleItem(int iSaleId, int iBuyNum, bool isFree) {
  const auto request = Make<TMsgReqBuySaleItem>();
  request->iSaleId = iSaleId;
  request->iBuyNum = iBuyNum;
  request->bAdFree = isFree;
  Shop_Module::GetModule().Buy(request);
}

void CommonShop_Module::ShowBought(const TMsgReqBuySaleItem& request, const TMsgResBuySaleItem& answer) {
  std::vector<CommonRewardItemInfo> items;
  for (const auto& item : answer.vecItemInfo) {
    if (item) items.push_back({item->iItemType, item->iItemId, item->iItemCount});
  }
  if (request.bAdFree) items.push_back({E_SERVER_ITEM_TYPE_BASE_INFO, 12, 2});  // the tickets for his ad
  CommonReward_Module::ShowWindow(items);
}
