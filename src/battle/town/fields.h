// The plots of the farm. Each plot is two entities in the same place: the land, on which the hero works, and the crop,
// which the player only sees.
#pragma once

#include "battle/objects/operable.h"
#include "proto/forward.h"

struct MLEvent_TransmitData;

class FieldEntity : public UsableObject {  // the land or the crop
 public:
  ~FieldEntity() override;
  int SoilID = 0;  // of the plot. Never changes, so the view on the main core may read it
  void SetSoil(Ref<TSoilInfo> record);
  bool HandleEvent(BaseEvent& event) override;

 protected:
  std::vector<eFakeEventIdDefs> EventKeys() const override;
  virtual void OnSoilChanged() {}
  Ref<TSoilInfo> soil;  // the state of the plot, and what grows there. From the server's last message

 private:
  void OnTransmitData(const MLEvent_TransmitData& event);
};

class FarmLand : public FieldEntity {
 public:
  static constexpr int Type = 50100;
  FP GetOprateDistance() const override { return 1.5_fp; }
  void TriggerOprate(Player& player) override;

 protected:
  void OnBindPhysics(int id) override;
  void OnSoilChanged() override;
  SkillBtnState ButtonState() const override;
};
using CLobbyObjEntity50100 = FarmLand;  // old name

class FarmCrop : public FieldEntity {
 public:
  static constexpr int Type = 50150;
  FP GetOprateDistance() const override { return 0; }  // the hero uses the land instead
};
using CLobbyObjEntity50150 = FarmCrop;  // old name
