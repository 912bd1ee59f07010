// The player's balances, as the lobby server keeps them. They come with the login, and change with the server's
// notifications.
#pragma once

#include "core/framework/module.h"

struct TMsgChangeNotify;

enum class CoinType { GoldCoin = 1, LumoCoin = 2, LumoBeans = 10, AdTicket = 12 };  // their ids in the item table

class Player_Module : public Module<Player_Module> {
 public:
  struct ModuleData {
    uint32_t LumoCoin = 0, LumoBean = 0, AdTicket = 0;
  };
  static bool IsCoin(int itemId);
  uint32_t GetCoinNumById(int itemId);  // 0, and an error in the log, if the item is no currency
  // Gold coins belong to a run and have no balance here: for them, this logs an error and returns 0.
  uint32_t GetCoinNum(CoinType coinType);
  static const char* CoinName(CoinType coinType);
  // popTips: if the player has too few, he reads a tip.
  bool CheckEnoughCoin(CoinType coinType, uint32_t targetNum, bool popTips = true);

 private:
  void OnCreate() override;
  void ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& notification);
};
