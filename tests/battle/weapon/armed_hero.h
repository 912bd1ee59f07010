// A fixture for the weapons of heroes: a hero in the arena, who has no weapon yet. Each test makes the guns that it
// needs:
//
//   const int shotgun = AddGun({{"iBulletNum", 4}});
//
// Some words of these tests:
//   main weapon       the one in the hero's hand. He carries up to two, and changes them by a button
//   secondary weapon  some weapons bring one while the hero carries them, but doesn't hold them. It has no slot
//   lent weapon       a skill puts it into the hero's hand for a while, in place of his main weapon
//   form              some weapons turn into another one and back, by a button
#pragma once

#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/arena.h"
#include "battle/weapon/hero_weapon.h"
#include "support/sample_game.h"
#include "support/weapon_rows.h"

struct HeroWeaponsTest : ArenaTest {
  // The bullets of the guns that AddGun() makes. They fly 1 m in a second, so they are still there when a test counts
  // them.
  static constexpr int shot = plainBullet, otherShot = 9900002;

  HeroWeaponsTest() : ArenaTest(SlowBulletRow(shot) + SlowBulletRow(otherShot)) {
    Weapons().DestroyAllWeapon();
    // Some guns would aim at the monsters of the next room.
    for (MonsterEntity* const monster : run.World().GetMonsters()) monster->DisposeAll();
  }
  static std::string SlowBulletRow(int id) { return SmallBulletRow(id, {{"sDistance", 40}, {"sSpeed", 1}}); }

  // --- weapons
  // Adds a gun to the game's data. It is that of GunRow(), with these cells. Returns its id.
  int AddGun(const TableCells& cells = {}) {
    const int id = nextGun++;
    AddToSampleGame(GunRow(id, cells));
    return id;
  }
  CWeaponComp& Weapons() { return *Hero().WeaponComp; }
  CarriedWeapon& MainWeapon() { return *Weapons().MainWeapon(); }
  CarriedWeapon& Pick(int id) { return *Weapons().OnPickWeapon(id, {.createPos = middle}); }
  std::vector<int> CarriedIDs() {
    std::vector<int> ids;
    for (const auto& weapon : Weapons().WeaponList()) ids.push_back(weapon->ID);
    return ids;
  }
  int64_t AttackValue() { return Attributes(Hero()).AttackValue.Value(); }
  int64_t Energy() { return Hero().DataEntity->CurrentMP; }
  void SetEnergy(int64_t energy) { Hero().DataEntity->CurrentMP = energy; }
  void FillEnergy() { SetEnergy(Hero().DataEntity->MpMax); }

  // --- attacks
  void Attack() { MainWeapon().HeroWeapon->Attack(); }  // at once, whatever the cooldown and the energy
  // The player presses the trigger, and holds it for this time. The frame after that releases it.
  void HoldTrigger(Duration time) { HoldTrigger(FramesOf(time)); }
  void HoldTrigger(int frames) {
    for (int frame = 0; frame < frames; ++frame) {
      SetTrigger(frame == 0 ? Trigger::Pressed : Trigger::Held);
      run.Step();
    }
  }
  enum class Trigger { Pressed, Held };
  void SetTrigger(Trigger trigger) {  // in the next frame
    GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput({.isInputFire = trigger == Trigger::Pressed,
                                                     .isLongPress = trigger == Trigger::Held,
                                                     .touchState = int(InputUIEventType::PressDown)});
  }
  void TurnHero(FP heading) { Hero().transform->SetRotation(Rotation::Euler(0, heading, 0)); }  // 0 is +z, and 90 is +x

  // --- bullets
  void RemoveBullets() {
    for (const auto& bullet : Bullets()) bullet->DisposeAll();
  }
  std::vector<double> Headings() {  // of all bullets, in degrees to the right of +z, rounded to tenths
    std::vector<double> angles;
    for (const auto& bullet : Bullets()) {
      const int tenths = (bullet->transform->GetAngle() * 10).Round();
      angles.push_back((tenths > 1800 ? tenths - 3600 : tenths) / 10.0);
    }
    return angles;
  }

 private:
  int nextGun = 88001;
};
