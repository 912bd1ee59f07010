// Where an entity faces. Monsters turn by this when they attack or walk, and heroes when they attack. Angles are
// headings in degrees: 0 is towards +z, 90 towards +x.
//
// There are two angles: RotateHero() sets the wanted one, and the next UpdateProgress() turns the body to it. Heroes
// get no UpdateProgress(): their weapons read the wanted angle, and turn them at once.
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

  // --- the wanted angle. "Hero" also means monsters here
  FP GetHeroRotate() const { return wantedAngle; }
  void RotateHero(FP angle);
  void RotateHero(TSVector position);         // towards this place
  void RotateHero(const BaseEntity* entity);  // towards this entity. null: changes nothing
  void RotateUpdate(Entity* target);          // towards the target, but only while the entity stands. null: nothing

  // --- the angle of the body
  FP GetCurrentAngle() const { return bodyAngle; }
  void UpdateProgress();                                // in each logic frame: turns the body to the wanted angle
  void SetCanRotate(bool value) { canRotate = value; }  // false: UpdateProgress() does nothing
  bool RotateOver();                                    // whether the body has the wanted angle, up to a degree
  void SetRotate(FP angle);                             // sets both angles. RotateDir() has to turn the body
  void RotateDir();                                     // turns the body to GetCurrentAngle()

  // --- attacks
  void OnMoveStart(const JoyData& data);  // the attack stick is pressed: the wind-up starts
  virtual bool GetAttacking() const;

  // --- nothing here calls these
  bool CanRotate() const { return canRotate; }

 protected:
  virtual void OnStart() {}    // called by Start(). Heroes listen to the map from now on
  virtual void OnDispose() {}  // called by Dispose()
  Entity* EntSelf = nullptr;   // owns this

 private:
  FP wantedAngle = 270;
  TSVector wantedDirection = {0, 0, -1};  // of the last RotateHero() or SetRotate()
  FP bodyAngle;
  bool canRotate = true;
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
