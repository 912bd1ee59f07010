// Who fights on the heroes' side: summoned helpers.
#pragma once

#include "battle/entity/ai_entity.h"

enum class AssistEntityType { None, Follow, Called };

class AssistEntity : public AIEntity {
 public:
  AssistEntity();
  ~AssistEntity() override;

  bool playAnimWhenDead = true;

  virtual FP PhxCapsuleRadius() const { return 0.8_fp; }
  virtual ::AssistEntityType AssistEntityType() const { return ::AssistEntityType::None; }
  virtual bool IsCanBeHatred() const { return true; }
  virtual int GoLogicLayer() const;

  void CallAwake() override;
  void FrameTick() override;
  void OnDead() override;
  void Dispose() override;

 protected:
  void OnBindPhysics(int id) override;
  void OnDisappear() override;

 private:
  void OnEnterNewRoom(const std::string& eventstring, int ntype, const EventArgs& args);
};

class AssistCalledEntity : public AssistEntity {
 public:
  FP PhxCapsuleRadius() const override { return 0; }
  ::AssistEntityType AssistEntityType() const override { return ::AssistEntityType::Called; }
  bool IsCanBeHatred() const override { return false; }
  void Leave(int fxID);  // with an effect, and without drops
};
