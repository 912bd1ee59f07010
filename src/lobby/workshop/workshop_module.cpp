#include "lobby/workshop/workshop_module.h"

#include <algorithm>

#include "battle/town/houses.h"
#include "battle/town/item_flight.h"
#include "battle/world/timer_system.h"
#include "config/cells.h"
#include "config/tables/town.h"
#include "core/log/diagnostic.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/town/town_scene.h"
#include "lobby/weapon_rack/weapon_rack_module.h"
#include "net/proto_controller.h"
#include "shell/app/scene_state.h"
#include "shell/app/sound_mgr.h"
#include "shell/do.h"
#include "shell/events/town.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/texts/float_tips.h"
#include "view/marl_game_view_mgr.h"

using enum E_MSG_ID;

namespace {

struct Workshop {
  const char* name;
  int object;  // the building's id in the town
  Child<Animator> LobbySceneMgr::*building;
  const char* workParameter;  // the parameter of its animator: 1 while it is at work
  int craftSound;
};
constexpr Workshop workshops[] = {  // by E_WORKSHOP_TYPE: the carpenter's shop, the smithy and the kitchen
    {"道具作坊", BuildingPROP, &LobbySceneMgr::m_buildingTiejiang, "workShopAniExit_wangtiejiang", 20036},
    {"铁匠铺", BuildingSMITHY, &LobbySceneMgr::m_buildingWuqi, "workShopAniExit_wuqizhizaoshang", 20048},
    {"厨房", BuildingKITCHEN, &LobbySceneMgr::m_buildingChuFang, "workShopAniExit_chuniang", 20036}};
const Workshop* Find(int type) { return type >= 0 && type < E_WORKSHOP_TYPE_MAX ? &workshops[type] : nullptr; }

void SetAtWork(const Workshop& shop, bool isAtWork) {
  if (auto* const town = LobbySceneMgr::Instance())
    (town->*shop.building)->SetParameter(shop.workParameter, int(isAtWork));
}

// The window fills itself again at this notification, and disables its buttons while IsBusy().
void DisableButtons() { CUIFrame::SendNotification(N::Mode_WorkShop::WS_GetWorkshopInfo); }

}  // namespace

const char* WorkShop_Module::NameOf(E_WORKSHOP_TYPE type) { return Find(type) ? Find(type)->name : ""; }

void WorkShop_Module::OpenWorkShopPanel(E_WORKSHOP_TYPE type) {
  WorkShop_Module& shops = GetModule();
  shops.GetModuleData().CurrentType = type;
  // The server may have refused the last request for the list.
  if (shops.GetModuleData().mayHaveUnlocked) shops.SendGetWorkshopInfoReq();
  App_Panel::Instance().ShowWindow(PanelType::WindowID_WorkShopPanel);
}

// --- what the player has reached

const TWorkshopInfo* WorkShop_Module::GetWorkShopInfoByType(E_WORKSHOP_TYPE type) {
  const auto& all = GetModuleData().vWorkshopList;
  const auto found = std::ranges::find(all, type, [](const auto& info) { return info->shType; });
  return found == all.end() ? nullptr : found->Get();
}

TWorkshopInfo& WorkShop_Module::GetOrCreateInfo(int type) {
  auto& all = GetModuleData().vWorkshopList;
  auto found = std::ranges::find(all, type, [](const auto& info) { return info->shType; });
  if (found == all.end()) {
    found = all.insert(all.end(), Make<TWorkshopInfo>());
    (*found)->shType = int16_t(type);
  }
  return **found;
}

int WorkShop_Module::GetWorkShopLv(E_WORKSHOP_TYPE type) {
  const TWorkshopInfo* const info = GetWorkShopInfoByType(type);
  return info ? info->shLevel : 0;
}

bool WorkShop_Module::IsUnlocked(E_WORKSHOP_TYPE type, int formula) {
  const TWorkshopInfo* const info = GetWorkShopInfoByType(type);
  return info && std::ranges::find(info->vUnlock, formula) != info->vUnlock.end();
}

// How well a person of the town likes the player. 0 while the person is away.
static int FavourOf(int npc) {
  const auto& all = NPCTask_Module::GetModule().GetModuleData().NpcFavoInfos;
  const auto found = std::ranges::find(all, npc, [](const auto& info) { return info->iNpcID; });
  return found == all.end() || (*found)->bVanish ? 0 : (*found)->iLvl;
}

// The cell has an id and a level for each condition, such as "1;1|2006;2": the smithy at level 1, and person 2006 at 2.
std::vector<MakeCondition> WorkShop_Module::ConditionsOf(const TFormula& formula) {
  std::vector<MakeCondition> conditions;
  for (const auto& entry : CellEntries(formula.sMakeCondition, 2)) {
    const int id = entry[0];
    conditions.push_back({id, entry[1], NPCTask_Module::IsNPC(id) ? FavourOf(id) : GetWorkShopLv(E_WORKSHOP_TYPE(id))});
  }
  return conditions;
}

// An unlocked formula stays unlocked, even while the person whose favour it needs is away.
eFormulaState WorkShop_Module::StateOf(E_WORKSHOP_TYPE type, const TFormula& formula) {
  if (IsUnlocked(type, formula.iID)) return eFormulaState::eUnLocked;
  const bool areAllMet = std::ranges::all_of(ConditionsOf(formula), &MakeCondition::IsMet);
  return areAllMet ? eFormulaState::eCanUnlock : eFormulaState::eLocked;
}

// An unlocked weapon is bought at its own price. Everything else costs the same to unlock and to make.
bool WorkShop_Module::HasOwnPrice(E_WORKSHOP_TYPE type, const TFormula& formula) {
  return type == E_ITEM_USE_TYPE_SMITHY && StateOf(type, formula) == eFormulaState::eUnLocked;
}
std::string_view WorkShop_Module::PriceOf(E_WORKSHOP_TYPE type, const TFormula& formula) {
  return HasOwnPrice(type, formula) ? formula.sWeaponPrices : formula.sMakeFormula;
}

void WorkShop_Module::SendGetWorkshopInfoReq() {
  ProtoController::SendUnlessPending(E_MSG_ID_GET_WORKSHOP_INFO, Make<TMsgReqGetWorkshopInfo>(), this,
                                     &WorkShop_Module::OnInfo);
}

void WorkShop_Module::OnInfo(const TMsgReqGetWorkshopInfo&, const Ref<TMsgResGetWorkshopInfo>& reply) {
  if (!reply) return;
  GetModuleData().vWorkshopList = reply->vWorkshopList;
  GetModuleData().mayHaveUnlocked = false;
  CUIFrame::SendNotification(N::Mode_WorkShop::WS_GetWorkshopInfo);
  WeaponPlatform_Module::GetModule().UpdateWeaponPlatform();
}

// The window's buttons are disabled meanwhile, so the player makes one change at a time.
bool WorkShop_Module::IsBusy() {
  return ProtoController::IsPending(E_MSG_ID_WORKSHOP_UP_LEVEL) || ProtoController::IsPending(E_MSG_ID_WORKSHOP_MERGER);
}

// --- the next level

void WorkShop_Module::SendWorkshopUpLevelReq(E_WORKSHOP_TYPE type, int level) {
  const auto request = Make<TMsgReqWorkshopUpLevel>();
  request->shType = int16_t(type);
  request->shLevel = int16_t(level);
  ProtoController::SendUnlessPending(E_MSG_ID_WORKSHOP_UP_LEVEL, request, this, &WorkShop_Module::OnUpgraded);
  DisableButtons();
}

void WorkShop_Module::OnUpgraded(const TMsgReqWorkshopUpLevel&, const Ref<TMsgResWorkshopUpLevel>& reply) {
  if (!reply) return;
  App_Panel::Instance().CloseWindow(PanelType::WindowID_WorkShopPanel);
  PlayWorkShopBuildingEff(E_WORKSHOP_TYPE(reply->shType));
  GetOrCreateInfo(reply->shType).shLevel = reply->shLevel;
  CUIFrame::SendNotification(N::Mode_WorkShop::WS_UpgradeWorkShop);
  if (reply->shType == E_ITEM_USE_TYPE_SMITHY) WeaponPlatform_Module::GetModule().UpdateWeaponPlatform();
}

// --- unlocking a formula, and making its item

void WorkShop_Module::SendWorkshopMergerReq(E_WORKSHOP_TYPE type, int itemID, bool isUnlock) {
  // If the formula is unlocked by now, the same request would buy an item.
  if (isUnlock && GetModuleData().mayHaveUnlocked) return;
  if (type == E_ITEM_USE_TYPE_SMITHY && !isUnlock && WeaponPlatform_Module::GetModule().CheckPlatformIsFullOnMerge()) {
    // "the weapon rack is full, take a weapon first"
    return FloatTipsManager::Show("当前武器台已满，请先取走武器台上的武器");
  }
  const auto request = Make<TMsgReqWorkshopMerger>();
  request->shType = int16_t(type);
  request->iItemID = itemID;
  ProtoController::SendUnlessPending(E_MSG_ID_WORKSHOP_MERGER, request, this, &WorkShop_Module::OnMade);
  DisableButtons();
}

// The reply to SendWorkshopMergerReq(): a formula has been unlocked, or its item was made. The formula is unlocked at
// once. The animations take some seconds, and end if the player leaves the town.
void WorkShop_Module::OnMade(const TMsgReqWorkshopMerger&, const Ref<TMsgResWorkshopMerger>& reply) {
  if (!reply) {
    GetModuleData().mayHaveUnlocked = true;  // until the next list
    return;
  }
  const auto type = E_WORKSHOP_TYPE(reply->shType);
  const int item = reply->iItemID;  // also the id of its formula
  const bool isNewFormula = !IsUnlocked(type, item);
  if (isNewFormula) GetOrCreateInfo(type).vUnlock.push_back(item);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_WorkShopPanel);
  const Workshop* const shop = Find(type);
  if (shop) CSoundMgr::Instance().MPlaySound(shop->craftSound);

  // The building works for a while. Then a weapon comes onto the rack, and any other item flies into the warehouse.
  const auto reportArrival = [type, unlockedFormula = isNewFormula ? item : -1] {
    X2MBridge::Post(LMEvent_OnWorkShopPlayAniFinish{.ShType = type, .ItemId = unlockedFormula});
  };
  const auto showWeapon = [=, weapon = reply->stWeapon] {  // null or without an id: only the formula was unlocked
    if (weapon && weapon->iEquipID > 0) {
      DoOnMainCore([=] { WeaponPlatform_Module::GetModule().Add2Platform(weapon->cID, weapon->iEquipID); });
    }
    reportArrival();
  };
  const auto showItem = [=] {
    const BaseEntity* const building = shop ? GetLobbyEntity(shop->object) : nullptr;
    if (item <= 0 || !building) return reportArrival();
    // The request that unlocks a formula makes the first item, too, except in the smithy. So an item always flies.
    LobbyItemFly(item, building->Position(), reportArrival);
  };
  constexpr int craftingTime = 2;  // s
  if (type == E_ITEM_USE_TYPE_SMITHY)
    PlayWorkShopBuildingEff(type, craftingTime, showWeapon);
  else
    PlayWorkShopBuildingEff(type, craftingTime, showItem);
}

void WorkShop_Module::OnWorkshopMergerFlyAniFinish(int unlockedFormula) {
  CUIFrame::SendNotification(N::Mode_WorkShop::WS_WorkshopMerger, unlockedFormula);
}

// --- the building

void WorkShop_Module::PlayWorkShopBuildingEff(E_WORKSHOP_TYPE type, FP delayActTime, std::function<void()> onEvent) {
  const Workshop* const shop = Find(type);
  const Node* const place = shop ? Node::Find("Entrance/" + std::to_string(shop->object)) : nullptr;
  if (!place) {
    if (onEvent) DoOnLogicCore(std::move(onEvent));
    const bool isInTown = CGameBootState::IsLobbyState();  // false: the player has begun a run by now
    if (isInTown) Diagnostic::Error("[配方] 无法得到角色或对应的建筑物 的 entityBase");
    return;
  }
  SetAtWork(*shop, true);
  constexpr int smoke = 6000001;
  const Transform world = place->WorldTransform();
  MarlGameViewMgr::Get().EffPlay(smoke, world.position, world.rotation, 1);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_WorkShopPanel);
  DoOnLogicCore([type, delayActTime, onEvent = std::move(onEvent)] {
    TimerSystem* const timers = TimerSystem::Get();
    if (!timers) return;             // the player has left the town
    constexpr FP workTime = 1.3_fp;  // s
    timers->AddDelayToTrrgger([=](FP) { X2MBridge::Post(LMEvent_OnWorkShopMakAniFinish{.ShType = type}); }, workTime);
    if (onEvent) timers->AddDelayToTrrgger([onEvent](FP) { onEvent(); }, delayActTime);
  });
}

void WorkShop_Module::WorkshopAniFinish(E_WORKSHOP_TYPE type) {
  if (const Workshop* const shop = Find(type)) SetAtWork(*shop, false);
}
