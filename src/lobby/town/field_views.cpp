/*
 * Shows the farm's plots as Farm_Module knows them. Both views look their plot up by the entity's
 * SoilID whenever they need it, so they hold no copy that could become stale. An
 * LMEvent_OnTransmitData for their entity makes them redraw. The land also works without events:
 * its Update() keeps the countdown in the name current and lets the module refresh the plot. In
 * the other direction, it reports to the module which plot is near and when the player presses the
 * button there.
 */
#include "lobby/town/field_views.h"

#include "battle/town/fields.h"
#include "battle/town/town_context.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "core/time/time_util.h"
#include "lobby/farm/farm_module.h"
#include "lobby/services/analytics.h"
#include "proto/enums.h"
#include "shell/events/rooms.h"
#include "view/marl_game_view_mgr.h"

// Lands and crops have a FieldEntity each.
static int SoilOf(const BaseEntity& entity) { return dynamic_cast<const FieldEntity&>(entity).SoilID; }
// Null if the module has no such plot. The land then looks and reads like a locked one, and the
// crop stays hidden.
static const Farm_Module::Plot* PlotOf(const BaseEntity& entity) {
  return Farm_Module::GetModule().GetModuleData().FindPlot(SoilOf(entity));
}
// null: nothing grows there, or the tables don't know the crop.
static Row<TFarmItem> CropOf(const Farm_Module::Plot* plot) {
  const bool hasCrop = plot && plot->soil->iPlantID != 0;
  return hasCrop ? CDTMgr::Instance().DT_FarmItem.GetItemByID(plot->soil->iPlantID) : nullptr;
}

// --- the land

void FarmLandView::BindView(Ref<BaseEntity> entity) {
  // Must come first, because SetState() dereferences BaseEntSelf.
  UsableObjectView::BindView(std::move(entity));
  SetState();
  if (mNameCtrl) mNameCtrl->offsetY = 80;
}

void FarmLandView::SetState() {
  const auto* const plot = PlotOf(*BaseEntSelf);
  int status = plot ? plot->soil->iStatus : EN_SOIL_STATUS_LOCK;
  if (status == EN_SOIL_STATUS_GROWN) status = EN_SOIL_STATUS_USEING;  // the ground looks the same
  // The status is the index of the node, so a value outside 0 to 5 hides them all.
  for (int i = 0; i < int(std::size(statusNodes)); ++i) statusNodes[i]->SetActive(i == status);
  ResetName();
}

std::string FarmLandView::GetShowName() const {
  const auto* const plot = BaseEntSelf ? PlotOf(*BaseEntSelf) : nullptr;
  // A known crop takes precedence over the status of the ground, which names the plot only if
  // there is none.
  if (const auto crop = CropOf(plot)) {
    const std::string stage = CDT_FarmItem::GetNameByState(*crop, plot->soil->iPlantStatus) + " ";
    return plot->IsGrowing() ? stage + TimeUtil::ConvertSecsToTime(plot->SecondsLeft()) : stage;
  }
  switch (plot ? plot->soil->iStatus : EN_SOIL_STATUS_LOCK) {
    case EN_SOIL_STATUS_HUAFEI:                       // fertilised, without a crop. The game has the same text for both
    case EN_SOIL_STATUS_CAN_UNLOCK: return "可扩建";  // "can be bought"
    case EN_SOIL_STATUS_DEFAULT: return "可种植";     // "can be planted"
    default: return "农田";                           // "field"
  }
}

void FarmLandView::Update() {
  const auto* const plot = BaseEntSelf ? PlotOf(*BaseEntSelf) : nullptr;
  if (!plot) return;
  if (IsNameShown()) {  // the time in it counts down
    // Rebuilds the text only when the number of seconds changes, not in each frame. While the name
    // is hidden, shownSeconds stays old, which does no harm, since OnShowName() resets the name
    // itself.
    const int secondsBefore = std::exchange(shownSeconds, plot->SecondsLeft());
    if (shownSeconds != secondsBefore) ResetName();
  }
  // Outside the condition above, so that plots whose names are hidden are refreshed too.
  Farm_Module::GetModule().RefreshIfDue(plot->soil->iSoilID);
}

void FarmLandView::OnShowName(const LMEvent_MapItemShowName& event) {
  UsableObjectView::OnShowName(event);
  if (event.entityID != EntID) return;
  ResetName();
  constexpr int noPlot = -1;
  // Hiding the name reports -1, so that the module doesn't go on treating this plot as the near
  // one.
  Farm_Module::GetModule().SetNearbyPlot(event.bShow ? SoilOf(*BaseEntSelf) : noPlot);
}

bool FarmLandView::OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) {
  if (press.nEntityID != EntID) return eventPassedOn;
  // On a friend's farm, the press is used up without any effect.
  if (TownContext::Get().isVisitingFriend) return eventConsumed;
  Farm_Module::GetModule().OnContextButton(SoilOf(*BaseEntSelf));
  VUDEVIzorazo::TrackUIClick(QVTrackUITypeEnum::Farm);
  return eventConsumed;
}

bool FarmLandView::OnTransmitData(const LMEvent_OnTransmitData& event) {
  if (event.EntityID != EntID) return eventPassedOn;
  // This renews the name as well, because SetState() ends with ResetName().
  SetState();
  return eventConsumed;
}

// --- the crop

void FarmCropView::BindView(Ref<BaseEntity> entity) {
  ObjectView::BindView(std::move(entity));
  Listen({LMEvent_OnTransmitData::Key});
  SetState();
}

bool FarmCropView::HandleEvent(BaseEvent& event) {
  if (event.EventKey() != LMEvent_OnTransmitData::Key) return ObjectView::HandleEvent(event);
  if (event.As<LMEvent_OnTransmitData>().EntityID != EntID) return eventPassedOn;
  SetState();
  return eventConsumed;
}

void FarmCropView::SetState() {
  const auto* const plot = PlotOf(*BaseEntSelf);
  const auto crop = CropOf(plot);
  // Comes before the return, so that the old picture disappears when the crop is gone.
  view->SetActive(bool(crop));
  if (!crop) return;
  // The icon depends on the crop's stage, and all six sprites share it.
  const auto icon = MarlGameViewMgr::GetItemIcon(CDT_FarmItem::GetIconByState(*crop, plot->soil->iPlantStatus));
  for (std::size_t i = 0; i < icons.size(); ++i) icons[i].sprite = icon;
}
