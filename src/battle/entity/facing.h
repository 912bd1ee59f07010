// Where an entity faces when it attacks. Angles are headings in degrees: 0 to +z, 90 to +x.
#pragma once

#include <string>

#include "battle/forward.h"
#include "battle/world/event_mgr.h"
#include "shell/events/player_input.h"

class AttackControl : public Object {
 public:
  void Init(Entity& entity) { EntSelf = &entity; }
  void Start() { OnStart(); }
  void Dispose() { OnDispose(); }

  FP GetCurrentAngle() const { return updateangley; }
  FP GetHeroRotate() const { return RotateAngle; }
  void SetCanRotate(bool value) { bCanRotateP = value; }
  void RotateHero(FP angle);  // from the next UpdateProgress on
  void RotateHero(TSVector position);
  void RotateHero(const BaseEntity* entity);
  void SetRotate(FP angle);
  void RotateDir();
  bool RotateOver();
  void RotateUpdate(Entity* target);      // only while it stands
  void OnMoveStart(const JoyData& data);  // the attack stick is pressed

  virtual bool GetAttacking() const;
  void UpdateProgress();

  // --- nothing here calls these
  bool CanRotate() const { return bCanRotateP; }

 protected:
  virtual void OnStart() {}
  virtual void OnDispose() {}
  Entity* EntSelf = nullptr;  // owns this

 private:
  FP RotateAngle = 270, updateangley;  // wanted, applied
  TSVector Direction = {0, 0, -1};
  bool bCanRotateP = true;
};

class HeroAttackControl : public AttackControl {
 public:
  bool GetAttacking() const override;

 protected:
  void OnStart() override;
  void OnDispose() override;

 private:
  void OnPassRoom(const std::string& eventString, int nType, const EventArgs& args);
};
