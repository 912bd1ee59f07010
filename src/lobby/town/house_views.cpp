#include "lobby/town/house_views.h"

#include <algorithm>

#include "battle/town/town_context.h"
#include "battle/world/base_entity.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "lobby/bounty/npc_reward_task_module.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/ranch/rangeland_module.h"
#include "lobby/services/analytics.h"
#include "lobby/team/team_up_module.h"
#include "lobby/town/farm_item.h"
#include "lobby/town/field_views.h"
#include "lobby/town/merchant_views.h"
#include "lobby/town/people_views.h"
#include "lobby/weapon_rack/weapon_rack_module.h"
#include "lobby/workshop/workshop_module.h"
#include "platform/text.h"
#include "shell/events/rooms.h"
#include "shell/events/town.h"
#include "ui/framework/app_panel.h"
#include "ui/texts/float_tips.h"
#include "view/entity_templates.h"

// --- what a press of the player's button does at each house: the last column of battle/town/houses.inc

namespace {

void Open(PanelType window) { App_Panel::Instance().ShowWindow(window); }
void Open(PanelType window, QVTrackUITypeEnum trackedClick) {
  VUDEVIzorazo::TrackUIClick(trackedClick);
  Open(window);
}

void OpenNothing() {}
void OpenPortal() {
  TeamUp_Module& team = TeamUp_Module::GetModule();
  if (!team.IsInTeam()) return Open(PanelType::WindowID_FuBenEntrance, QVTrackUITypeEnum::Battle);
  team.SendPvpMatchStartReq();  // starts the team's battle. Members who aren't the captain see a tip
}
void OpenRanch() {
  VUDEVIzorazo::TrackUIClick(QVTrackUITypeEnum::Rangeland);
  Rangeland_Module::OpenRangelandPanel(E_RANGELAND_UPGRADE);
}
void OpenFeedStore() { Rangeland_Module::OpenRangelandPanel(E_RANGELAND_FEED); }
void OpenFriends() { Open(PanelType::WindowID_Friend, QVTrackUITypeEnum::Friend); }
void OpenHeroes() {
  if (RoleEditing_Module::CanSwitchHero()) Open(PanelType::WindowID_RoleEditing);
}
void OpenWarehouse() { Open(PanelType::WindowID_WareHouse, QVTrackUITypeEnum::WareHouse); }
void OpenTrophies() { Open(PanelType::WindowID_TrophyPanel, QVTrackUITypeEnum::Trophy); }
void OpenAchievements() { Open(PanelType::WindowID_AchievementPanel, QVTrackUITypeEnum::Achievement); }
void OpenWorkshop(E_WORKSHOP_TYPE workshop, QVTrackUITypeEnum trackedClick) {
  VUDEVIzorazo::TrackUIClick(trackedClick);
  WorkShop_Module::OpenWorkShopPanel(workshop);
}
void OpenPropWorkshop() { OpenWorkshop(E_WORKSHOP_TYPE_PROP, QVTrackUITypeEnum::WorkShopProp); }
void OpenSmithy() { OpenWorkshop(E_ITEM_USE_TYPE_SMITHY, QVTrackUITypeEnum::WorkShopWeapon); }
void OpenKitchen() { OpenWorkshop(E_ITEM_USE_TYPE_KITCHEN, QVTrackUITypeEnum::WorkShopCook); }
template <int slot>
void TakeFromRack() {
  WeaponPlatform_Module::GetModule().SendWeaponPlatPickReq(slot);
}
void OpenBounties() {
  if (!NpcRewardTask_Module::GetModule().CheckOpen()) {
    return FloatTipsManager::Show("与旅行者的好感度达到一级后开放");  // "Opens when its keeper likes you"
  }
  Open(PanelType::WindowID_NpcRewardTaskPanel, QVTrackUITypeEnum::RewardTask);
}

struct HouseRow {  // the columns of houses.inc that the player sees
  int id;
  const char* name;
  float offsetX, offsetY;
  void (*open)();
};
constexpr HouseRow houseRows[] = {
#define OBJECT(id, width, height, depth, reach, operable, name, x, y, open) {id, name, x, y, open},
#include "battle/town/houses.inc"
#undef OBJECT
};
// RegisterTownViews() gives a TownFixtureView only to ids that have a row.
const HouseRow& FindHouseRow(const BaseEntity& entity) {
  return *std::ranges::find(houseRows, entity.IDType, &HouseRow::id);
}

}  // namespace

// --- names and presses

void TownFixtureView::BindView(Ref<BaseEntity> entity) {
  const HouseRow& row = FindHouseRow(*entity);
  UsableObjectView::BindView(std::move(entity));
  if (!mNameCtrl) return;
  mNameCtrl->offsetX = row.offsetX;
  mNameCtrl->offsetY = row.offsetY;
}

std::string TownFixtureView::GetShowName() const { return BaseEntSelf ? FindHouseRow(*BaseEntSelf).name : ""; }

bool TownFixtureView::OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) {
  if (press.nEntityID != EntID) return eventPassedOn;
  if (!TownContext::Get().isVisitingFriend) FindHouseRow(*BaseEntSelf).open();
  return eventConsumed;
}

void FeedStoreView::SetNameShow(bool isShown) {
  if (isShown) ResetName();  // the animals may have eaten since the last time
  TownFixtureView::SetNameShow(isShown);
}

std::string FeedStoreView::GetShowName() const {
  constexpr int storeSizeRow = 2004;
  const auto storeSize = CDTMgr::Instance().DT_Global.GetItemByID(storeSizeRow);
  return Format("麦子数量：{0}/{1}", Rangeland_Module::GetModule().GetModuleData().iFodderNum,
                storeSize ? storeSize->sParam1 : std::string_view());  // "Fodder: 3/99"
}

// --- the daily award

void DailyAwardChestView::BindView(Ref<BaseEntity> entity) {
  UsableObjectView::BindView(std::move(entity));
  Listen({LMEvent_DailyBoxOpen::Key});
}

bool DailyAwardChestView::HandleEvent(BaseEvent& event) {
  if (event.EventKey() != LMEvent_DailyBoxOpen::Key) return UsableObjectView::HandleEvent(event);
  animation->Play("Open");
  return eventConsumed;
}

void RegisterTownViews() {
  // --- objects: the templates' folder, and the first and the last id
  constexpr const char* town = "Prefab/Lobby/";
  RegisterViews<TownFixtureView>(town, 50000, 50013);    // the portal and the houses
  RegisterView<FeedStoreView>(town, 50014);              // the feed store
  RegisterViews<MerchantShelfView>(town, 50015, 50017);  // the merchant's shelves
  RegisterView<TownFixtureView>(town, 50018);            // the board with the bounties
  RegisterView<FarmLandView>(town, 50100);               // a plot of the farm
  RegisterView<FarmCropView>(town, 50150);               // a plot's crop
  RegisterView<DailyAwardChestView>(town, 50250);        // the box with the daily award
  RegisterViews<BaseEntityView>(town, 50019, 50030);     // scenery that nobody can use
  RegisterViews<TownFixtureView>(town, 50031, 50035);    // places of the weapon rack
  RegisterViews<BaseEntityView>(town, 50200, 50203);     // the edges of the town

  // --- people and animals
  RegisterDefaultView<NPCView, HasCharacter>("Prefab/Npc/");
  RegisterView<TownMerchantView>("Prefab/Npc/NpcNode_", 2005);  // the merchant
  RegisterViews<NPCAnimalView>("Prefab/Npc/NpcNode_", 3001, 3999);

  // --- labels, and the pieces that fly into the warehouse
  Assets::AddTemplate<NpcHintView>("ModelPrefab/Task/NpcHint");
  Assets::AddTemplate<HarvestFlight>("Prefab/Food/farmPlant");
  RegisterWidget<PersonNameLabel>("Prefab/Map/Goods/Event_NpcName");
  RegisterWidget<SpeechBubble>("Prefab/Map/Goods/Event_NpcTips");
  RegisterWidget<ShopOfferLabel>("Prefab/UI/NPC/Event_NPC_Tips");
  RegisterWidget<WeaponOfferLabel>("Prefab/Food/aliment_item_name_2");
}
