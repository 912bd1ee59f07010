// The plots of the farm. Each plot is two entities on one spot: the land, which the hero works on, and the crop, which
// he only sees.
#pragma once

#include "battle/objects/operable.h"
#include "proto/forward.h"

class FieldEntity : public CPlayerOprateEntityBase {
 public:
  ~FieldEntity() override;
  int SoilID = 0;  // of the plot. Never changes, so the view on the main core may read it
  void SetSoil(Ref<TSoilInfo> soil);
  bool OnTransmitData(const MLEvent_TransmitData& news) override;

 protected:
  virtual void OnSoilChanged() {}  // soil has changed
  Ref<TSoilInfo> soil;             // the plot's state, as of the server's last message
};

class CLobbyObjEntity50100 : public FieldEntity {  // the land
 public:
  static constexpr int Type = 50100;
  FP GetOprateDistance() const override { return 1.5_fp; }
  void TriggerOprate(Player& player) override;

 protected:
  void OnBindPhysics(int id) override;
  void OnSoilChanged() override;
  SkillBtnState ButtonState() const override;
};

class CLobbyObjEntity50150 : public FieldEntity {  // the crop
 public:
  static constexpr int Type = 50150;
  FP GetOprateDistance() const override { return 0; }
};
