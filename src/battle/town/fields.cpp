#include "battle/town/fields.h"

#include "battle/entity/player.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "proto/enums.h"
#include "proto/farm.h"
#include "shell/app/layers.h"
#include "shell/events/rooms.h"
#include "shell/post.h"

FieldEntity::~FieldEntity() = default;

void FieldEntity::SetSoil(Ref<TSoilInfo> record) {
  soil = std::move(record);
  SoilID = soil->iSoilID;
  OnSoilChanged();
}

std::vector<eFakeEventIdDefs> FieldEntity::EventKeys() const { return {EventId::M2L_TransmitData}; }

bool FieldEntity::HandleEvent(BaseEvent& event) {
  if (event.EventKey() == EventId::M2L_TransmitData) OnTransmitData(event.As<MLEvent_TransmitData>());
  return eventPassedOn;  // both the land and the crop need the event
}

// The server has sent the new state of a plot.
void FieldEntity::OnTransmitData(const MLEvent_TransmitData& event) {
  if (event.IDFind != SoilID) return;  // another plot
  auto* const record = event.ObjToEntity.Entity<TSoilInfo>();
  if (!record) return;
  soil = Ref(record);
  OnSoilChanged();
  X2MBridge::Post(LMEvent_OnTransmitData{.EntityID = ID});  // the view shows the new state
  ReleaseButton();  // the button may have another use now, so the hero gets it anew
  for (Player* const player : mWorldMgr->GetPlayers()) OnPlayerMove(*player);
}

void FarmLand::OnBindPhysics(int id) { OnCreatePhxBox(id, {0.6_fp, 3, 0.6_fp}); }

// The land that the player can buy next is an obstacle. The hero can walk over all other land.
void FarmLand::OnSoilChanged() {
  Body()->SetLayer(soil->iStatus == EN_SOIL_STATUS_CAN_UNLOCK ? CLayerMgr::Stone : CLayerMgr::Hide);
  bEnableOprate = soil->iStatus != EN_SOIL_STATUS_LOCK;
}

SkillBtnState FarmLand::ButtonState() const {
  return soil->iStatus == EN_SOIL_STATUS_GROWN ? SkillBtnState::ePick : SkillBtnState::eTalk;
}

void FarmLand::TriggerOprate(Player& player) {
  ReleaseButton();
  // The main core lets the player sow, harvest, clear or unlock the plot.
  X2MBridge::Post(LMEvent_OnPlalyerOprate{.nEntityID = ID, .PlayerUin = player.PlayerUinID});
}
