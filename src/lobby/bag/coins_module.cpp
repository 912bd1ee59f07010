/*
 * Keeps a copy of three balances in the module data and answers price checks from it. A
 * notification from the server overwrites a balance and then tells the UI which one has changed.
 * The queries read this copy and send no request, so a price check sees the state of the last
 * update. Nothing here deducts a price.
 */
#include "lobby/bag/coins_module.h"

#include "core/log/diagnostic.h"
#include "net/proto_controller.h"
#include "proto/enums.h"
#include "proto/zone.h"
#include "ui/framework/ui_frame.h"
#include "ui/texts/float_tips.h"

using enum CoinType;

void Player_Module::OnCreate() {
  ProtoController::addRecvCallback(E_MSG_ID::E_MSG_ID_CHANGE_NOTIFY, this, &Player_Module::ParseMsgChangeNotify);
}

void Player_Module::ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& notification) {
  if (!notification) return;
  ModuleData& data = GetModuleData();
  for (const auto& group : notification->astChangeTypeList) {
    if (group->usType != NotifyType_Profile) continue;
    for (const auto& change : group->astChangeItemlist) {
      const auto setBalance = [&](uint32_t& balance, const char* notificationName) {
        // The count is the new total, not a difference, so the same notification twice does no
        // harm. Without the limit, -1 would turn into 4294967295 coins.
        balance = uint32_t(std::max(change->iCurCnt, 0));
        // Sent after the assignment, so that a listener that reads the balance at once gets the
        // new one.
        CUIFrame::SendNotification(notificationName);
      };
      switch (CoinType(change->iID)) {
        case LumoCoin: setBalance(data.LumoCoin, N::Player_Data::LumoCoinChange); break;
        case LumoBeans: setBalance(data.LumoBean, N::Player_Data::LumoBeanChange); break;
        case AdTicket: setBalance(data.AdTicket, N::Player_Data::AdTicketChange); break;
        default: break;
      }
    }
  }
}

// Also true for gold, so GetCoinNumById(1) passes this check and gets its 0 from GetCoinNum().
bool Player_Module::IsCoin(int itemId) {
  const auto type = CoinType(itemId);
  return type == GoldCoin || type == LumoCoin || type == LumoBeans || type == AdTicket;
}

uint32_t Player_Module::GetCoinNumById(int itemId) {
  if (IsCoin(itemId)) return GetCoinNum(CoinType(itemId));
  Diagnostic::Error("非货币类型 itemId:{0}", itemId);  // "no currency"
  return 0;
}

uint32_t Player_Module::GetCoinNum(CoinType coinType) {
  const ModuleData& data = GetModuleData();
  switch (coinType) {
    case LumoCoin: return data.LumoCoin;
    case LumoBeans: return data.LumoBean;
    case AdTicket: return data.AdTicket;
    // Gold only exists during a run, so the account has none.
    case GoldCoin: Diagnostic::Error("接口缺失 无法得到货币 type:GoldCoin"); return 0;
  }
  // Reached by a value without an enumerator, such as CoinType(5), which a cast from int allows.
  Diagnostic::Error("接口缺失 无法得到货币 type:{0}", int(coinType));  // "this currency can't be read"
  return 0;
}

const char* Player_Module::CoinName(CoinType coinType) {
  switch (coinType) {
    case GoldCoin: return "金币";
    case LumoCoin: return "卢莫币";
    case LumoBeans: return "卢莫豆";
    case AdTicket: return "礼券";
  }
  return "未知货币";  // "unknown currency"
}

// A price of 0 can always be paid, even in gold. A higher price in gold never can, since its
// balance reads as 0.
bool Player_Module::CheckEnoughCoin(CoinType coinType, uint32_t targetNum, bool popTips) {
  if (GetCoinNum(coinType) >= targetNum) return true;
  if (popTips) FloatTipsManager::Show(CoinName(coinType) + std::string("不足"));  // "not enough …"
  return false;
}
