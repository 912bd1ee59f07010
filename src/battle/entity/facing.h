// Where an entity faces when it attacks. Angles are headings in degrees: 0 is towards +z, 90 towards +x.
//
// RotateHero() only sets the wanted angle. The body takes it with the next UpdateProgress(). Nothing calls that for
// heroes: their weapons read GetHeroRotate() and turn them at once.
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
  FP GetHeroRotate() const { return RotateAngle; }        // the wanted angle, of monsters, too
  void SetCanRotate(bool value) { bCanRotateP = value; }  // false: UpdateProgress() doesn't turn the body
  void RotateHero(FP angle);                              // wants this angle
  void RotateHero(TSVector position);                     // wants to face this place
  void RotateHero(const BaseEntity* entity);              // the same. null: changes nothing
  void RotateUpdate(Entity* target);                      // the same, but only while the entity stands
  void SetRotate(FP angle);                               // wants this angle, and counts as turned
  void RotateDir();                                       // turns the body to GetCurrentAngle()
  bool RotateOver();                                      // the body has turned to the wanted angle
  void OnMoveStart(const JoyData& data);                  // the attack stick is pressed: the wind-up starts

  virtual bool GetAttacking() const;
  void UpdateProgress();  // each logic frame: turns the body to the wanted angle

  // --- nothing here calls these
  bool CanRotate() const { return bCanRotateP; }

 protected:
  virtual void OnStart() {}
  virtual void OnDispose() {}
  Entity* EntSelf = nullptr;  // owns this

 private:
  FP RotateAngle = 270;             // wanted
  FP updateangley;                  // applied
  TSVector Direction = {0, 0, -1};  // of the wanted angle
  bool bCanRotateP = true;
};

class HeroAttackControl : public AttackControl {
 public:
  bool GetAttacking() const override;

 protected:
  void OnStart() override;
  void OnDispose() override;

 private:
  void OnPassRoom(const std::string& eventString, int nType, const EventArgs& args);  // the room is won: no target
};
