// The merchant of the town sells for money, or for an ad that the player has watched. What he gave shows at once.
#pragma once

#include "lobby/module.h"
#include "proto/shop.h"

class CommonShop_Module : public Module<CommonShop_Module> {
 public:
  void SendReqBuySaleItem(int iSaleId, int iBuyNum, bool isFree);  // free: after an ad
  static void ShowBought(const TMsgReqBuySaleItem& request, const TMsgResBuySaleItem& answer);
};
