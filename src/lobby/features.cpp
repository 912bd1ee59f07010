#include "lobby/features.h"

#include "lobby/achievement/achievement_module.h"
#include "lobby/activity/active_moudle.h"
#include "lobby/ad_offers/ad_pop_moudle.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/coins_module.h"
#include "lobby/bag/earnings.h"
#include "lobby/bag/neutral_module.h"
#include "lobby/bounty/npc_reward_task_module.h"
#include "lobby/chat/chat_module.h"
#include "lobby/farm/farm_module.h"
#include "lobby/friend/friend_module.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/login/login_module.h"
#include "lobby/mail/mail_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/ranch/rangeland_module.h"
#include "lobby/real_name/real_name_module.h"
#include "lobby/revive/alone_revive_moudle.h"
#include "lobby/shop/shop_module.h"
#include "lobby/sign_in/sign_in_seven_day_module.h"
#include "lobby/team/battle_module.h"
#include "lobby/team/team_up_module.h"
#include "lobby/warehouse/ware_house_module.h"
#include "lobby/weapon_rack/held_weapons.h"
#include "lobby/weapon_rack/weapon_rack_module.h"
#include "lobby/workshop/workshop_module.h"
#include "proto/enums.h"
#include "shell/app/game_boot.h"

// Called after each entry into the game, also after a lost connection. Requests everything that the features show.
void RefreshAllFeatures() {
  RoleEditing_Module::GetModule().Refresh();
  TeamUp_Module::GetModule().Refresh();
  WareHouse_Module::GetModule().Refresh();
  BackPack_Module::GetModule().Refresh();
  Achievement_Module::GetModule().Refresh();
  WorkShop_Module::GetModule().Refresh();
  WeaponPlatform_Module::GetModule().Refresh();
  Friend_Module::GetModule().OnLogin();
  RealName_Module::GetModule().Refresh();
  Rangeland_Module::GetModule().Refresh();
  Active_Moudle::GetModule().Refresh();
  AdPopMoudle::GetModule().Refresh();
  constexpr bool replacesGoods = false;  // true would be for an ad that the player has watched
  Shop_Module::GetModule().SendQuerySaleItemListReq(EN_SALE_TYPE_ALL, replacesGoods);
  // Some servers refuse what comes twice in a moment. So the next scene requests these lists, if it needs them.
  const bool isSceneComing = CGameBoot::Instance()->IsSwitching();
  if (!isSceneComing) {
    NPCTask_Module::GetModule().Refresh();
    Mail_Module::GetModule().Refresh();
    SignIn_SevenDayModule::GetModule().Refresh();
    if (CGameBoot::IsLobbyState()) Farm_Module::GetModule().Refresh();
  }
  NpcRewardTask_Module& bounties = NpcRewardTask_Module::GetModule();
  const bool areMissing = bounties.GetModuleData().TaskInfos.empty();  // then the next scene requests them
  if (!isSceneComing || !areMissing) bounties.Refresh();
  AloneRevive_Moudle::GetModule().OnLogin();
  Earnings_Module::GetModule().Refresh();  // last: it waits until all requests above have ended
}

// GetModule() creates a module. Most of these listen to the servers from the start of the client.
void CreateFirstModules() {
  TeamUp_Module::GetModule();
  Battle_Module::GetModule();
  Player_Module::GetModule();
  BackPack_Module::GetModule();
  HeldWeapons_Module::GetModule();
  Neutral_Module::GetModule();
  Login_Module::GetModule();
  RealName_Module::GetModule();
  WareHouse_Module::GetModule();
  SignIn_SevenDayModule::GetModule();
  Chat_Module::GetModule();
  NPCTask_Module::GetModule();
  NpcRewardTask_Module::GetModule();
  Rangeland_Module::GetModule();
  AdPopMoudle::GetModule();
  Earnings_Module::GetModule().ReadFromLocal();
}
