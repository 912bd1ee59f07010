#include "lobby/bag/shortcut_use.h"

#include "config/tables.h"
#include "config/tables/items.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/neutral_module.h"
#include "lobby/farm/farm_module.h"
#include "proto/enums.h"
#include "shell/app/game_boot.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/battle.h"
#include "shell/events/town.h"
#include "shell/post.h"

namespace {

enum UseType { Fertiliser = 5, CatchGun, Feed, Gift, Food, FoodOfPeace };  // the last one not while a room fights
constexpr int traveller = 2001;                                            // who takes food along

int UseTypeOf(const PropData& item) {
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item.IiD);
  return row ? row->iUseType : 0;
}

}  // namespace

const char* ShortcutUse(const PropData& item) {
  const auto& at = Neutral_Module::GetModule().GetModuleData();
  switch (UseTypeOf(item)) {
    case Fertiliser: return at.soil != 0 ? "施肥" : nullptr;
    case CatchGun: return at.NeutralMonster != 0 ? "抓捕" : nullptr;
    case Feed: return at.animal != 0 ? "喂食" : nullptr;
    case Gift: return at.person != 0 ? "赠送" : nullptr;
    case Food:
    case FoodOfPeace: return at.person == traveller ? "打包" : CGameBoot::IsLobbyState() ? nullptr : "使用";
    default: return nullptr;
  }
}

void UseShortcut(const PropData& item) {
  const auto& at = Neutral_Module::GetModule().GetModuleData();
  if (!ShortcutUse(item) || BackPack_Module::GetModule().GetModuleData().Left(item) < 1) return;
  switch (UseTypeOf(item)) {
    case Fertiliser: return Farm_Module::SendReqFarmSF(item.IiD, item.Locaposint);
    case Food:
    case FoodOfPeace:
      if (at.person == traveller) {
        return X2LBridge::Post(
            LMEvent_TumeimeiDispatchTour{.EntityID = traveller, .CostItemID = item.IiD, .CostItemCnt = 1});
      }
      X2LBridge::Post(MLEvent_AddFoodBuff{.foodID = item.IiD, .propID = item.IiD, .localPosInt = item.Locaposint});
      CSoundMgr::Instance().MPlaySound(20035);
      if (CGameBoot::IsBattleState()) {
        Achievement_Module::SendAchiValuereq(int(EN_ACHI_TYPE::EN_ACHI_TYPE_USE_FOOD_NUM), 1);
      }
      return;
    default: return;
  }
}
