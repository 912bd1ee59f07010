// Summoned helpers: creatures that fight on the heroes' side, and follow their hero from room to room.
#pragma once

#include "battle/entity/ai_entity.h"

enum class AssistEntityType { None, Follow, Called };

class AssistEntity : public AIEntity {
 public:
  AssistEntity();
  ~AssistEntity() override;

  bool playAnimWhenDead = true;  // false: the helper dies without the clip "Dead"

  virtual FP PhxCapsuleRadius() const { return 0.8_fp; }  // for ids without a file in ColliderCfg
  virtual bool IsCanBeHatred() const { return true; }
  virtual int GoLogicLayer() const;  // the layer of the body

  void CallAwake() override;
  void FrameTick() override;
  void OnDead() override;
  void Dispose() override;

  // --- nothing here calls these
  virtual ::AssistEntityType AssistEntityType() const { return ::AssistEntityType::None; }

 protected:
  void OnBindPhysics(int id) override;
  void OnDisappear() override;

 private:
  void OnEnterNewRoom(const std::string& eventstring, int ntype, const EventArgs& args);
};

// The class of all helpers in the game. Monsters don't aim at them.
class AssistCalledEntity : public AssistEntity {
 public:
  FP PhxCapsuleRadius() const override { return 0; }
  bool IsCanBeHatred() const override { return false; }
  void Leave(int fxID);  // shows this effect, and removes the helper 0.8 s later, without drops

  // --- nothing here calls these
  ::AssistEntityType AssistEntityType() const override { return ::AssistEntityType::Called; }
};
