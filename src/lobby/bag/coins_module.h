// The player's balances, as the lobby server keeps them. The login brings them, and its news change them.
#pragma once

#include "core/framework/module.h"

struct TMsgChangeNotify;

enum class CoinType { GoldCoin = 1, LumoCoin = 2, LumoBeans = 10, AdTicket = 12 };  // ids of items, too

class Player_Module : public Module<Player_Module> {
 public:
  struct ModuleData {
    uint32_t LumoCoin = 0, LumoBean = 0, AdTicket = 0;
  };
  static bool IsCoin(int itemId);
  uint32_t GetCoinNumById(int itemId);     // 0 for what is no currency, which is reported
  uint32_t GetCoinNum(CoinType coinType);  // nobody keeps gold coins: 0, which is reported
  static const char* CoinName(CoinType coinType);
  bool CheckEnoughCoin(CoinType coinType, uint32_t targetNum, bool popTips);  // with a tip when it is not

 private:
  void OnCreate() override;
  void ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& news);
};
