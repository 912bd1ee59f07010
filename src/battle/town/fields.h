// The plots of the farm. Each is two things on one spot: the land, which the hero works on, and the crop, which is only
// looked at.
#pragma once

#include "battle/objects/operable.h"
#include "proto/forward.h"

class FieldEntity : public CPlayerOprateEntityBase {
 public:
  ~FieldEntity() override;
  int SoilID = 0;  // never changes: its view reads it, too
  void SetSoil(Ref<TSoilInfo> soil);
  bool OnTransmitData(const MLEvent_TransmitData& news) override;

 protected:
  virtual void OnSoil() {}
  Ref<TSoilInfo> soil;  // as the server last said
};

class CLobbyObjEntity50100 : public FieldEntity {
 public:
  static constexpr int Type = 50100;
  FP GetOprateDistance() const override { return 1.5_fp; }
  void TriggerOprate(Player& player) override;

 protected:
  void OnBindPhysics(int id) override;
  void OnSoil() override;
  SkillBtnState Use() const override;
};

class CLobbyObjEntity50150 : public FieldEntity {
 public:
  static constexpr int Type = 50150;
  FP GetOprateDistance() const override { return 0; }
};
