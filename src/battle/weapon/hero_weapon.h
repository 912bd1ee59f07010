// What a hero's weapon does when it attacks, and at other moments. A weapon that a hero carries has two objects:
// - CarriedWeapon, a WeaponData: its row of the game's data, and its state. It owns the second object
// - HeroWeapon: its behaviour. Some weapon ids have a class of their own (special_hero_weapons.cpp). The others are
//   plain guns (gun_volleys.cpp) and plain melee weapons
// CWeaponComp, the hero's weapon component, decides when a weapon attacks (weapon_attack.cpp).
#pragma once

#include <functional>
#include <optional>

#include "battle/forward.h"
#include "battle/weapon/weapon_bullets.h"
#include "battle/weapon/weapon_data.h"
#include "config/good_data.h"
#include "config/records.h"
#include "platform/classes.h"

class HeroWeapon : public Object {
 public:
  void Initialize(Player& entity, WeaponData& data);
  void WeaponPickUp() { OnPickUp(); }
  void WeaponThrow() { OnLost(); }
  void Attack() { OnAttack(); }

  // Whether the weapon can attack now. For a gun, this is called several times for each shot, so it must not change
  // anything. For a melee weapon, it is called once for each swing. Such a weapon may do something else instead of the
  // swing, and return false.
  virtual bool AttackCondition() { return true; }
  virtual void FrameTick() {}    // once a logic frame while the hero carries the weapon
  virtual void OnChargeBegin();  // gives the hero the attributes that he has while he charges this weapon
  virtual void OnChargeEnd();    // takes them away
  virtual void OnSavesHero() {}  // the hero would have died. The weapon has saved him, and is used up
  virtual void OnChosen() {}     // the player has changed from another weapon to this one, by his button
  virtual void OnGotoNextMap() {}
  virtual void OnRoleDead() {}

  // --- nothing here calls this
  void Dispose() { OnDispose(); }

 protected:
  HeroWeapon();
  ~HeroWeapon() override;
  virtual void OnPickUp() {}
  virtual void OnLost();  // the hero no longer carries it; not called when its world ends
  virtual void OnAttack() {}
  virtual void OnDispose() {}
  virtual void OnInitialize();
  bool IsCharging() const { return !chargeAttributes.empty(); }  // always false for weapons without such attributes
  void SpendEnergy(int energy);                                  // takes this much from the hero, or all that he has

  Weak<Player> player;
  WeaponData* weapon = nullptr;        // row and state of this weapon. Owns this object
  int firstBulletID = 0;               // of the weapon's row; 0: it has no bullets
  Row<TWeapon_weapon> firstBulletRow;  // or null

 private:
  std::vector<GoodData> chargeAttributes;  // what the hero has from the current charge; empty: no charge
};

class MeleeWeapon : public HeroWeapon {};  // a melee weapon. CWeaponComp swings it (weapon_swings.cpp)
using HeroWeaponNear = MeleeWeapon;        // old name

// A gun. The attack type of its row says what it does with a shot (gun_volleys.cpp).
class HeroGun : public HeroWeapon {
 public:
  virtual bool RecordBullets() const { return false; }  // true: CreatedBullets gets each new bullet
  virtual void AttackCustom() {}                        // the attack of the type CenterAroundCumulate

  int bulletsOfLastAttack = 0;                        // most bonuses add more bullets, which don't count here
  std::vector<Ref<BulletBaseEntity>> CreatedBullets;  // also those that have ended, until a subclass removes them
  void OnChosen() override;

 protected:
  using OnCreate = std::function<void(BulletBaseEntity&)>;
  struct Bullet {
    Rotation rot;                    // its heading
    int customBulletID = 0;          // 0: the entry of volleyBullets at `index`
    std::optional<int> hitEffectID;  // none: that of the weapon's first bullet
    int index = 0;                   // its place in the weapon's muzzles, and in volleyBullets
    bool showEff = true;             // a flash at the muzzle
    OnCreate onCreate;               // called with the new bullet; may be empty
  };
  struct FanBullet {  // a bullet of a fan. Its heading follows from its place in the fan
    FP startAngle;    // heading of the fan's first bullet, in degrees to the right of the hero's
    int index = 0;    // its place in the fan, in the weapon's muzzles, and in volleyBullets
    bool showEff = true;
    OnCreate onCreate;
  };
  void OnPickUp() override;
  void OnLost() override;
  void OnAttack() override;

  // --- bullets. While a laser beam of the hero burns, these functions begin no shots, but repeats of earlier ones come
  void FireVolley(int bulletNum);  // a fan, or one bullet after another. The hero's bonuses add bullets
  // The next two fire the bullet once more for each point of the hero's bonus Bullet_QuickShoot.
  void FireFanBullet(const ShotOrigin& origin, const FanBullet& bullet);  // with a random spread
  void FireBullet(const ShotOrigin& origin, const Bullet& bullet);
  Ref<BulletBaseEntity> FireSingleBullet(const Bullet& bullet);  // from where the hero stands now. Null: none

  ShotOrigin GetShotOrigin() const;    // where the hero stands and looks now
  FP GetAngleOffset(int index) const;  // a random angle within the spread of the weapon's bullet at this index
  void ChooseBullets() { volleyBullets = weapon->GetBulletIDs(); }  // for the next volley; may draw random numbers
  int FirstBulletHitEffect() const;

  std::vector<Ref<Entity>> EnemiesInRange() const;  // the nearest first
  void PlayCastEffect();
  void ShowEffect(int fxID, TSVector at);              // for 2 s
  void Later(FP delay, std::function<void()> action);  // in so many seconds, unless the map has changed by then

  static constexpr FP usualFanStep = 15;  // degrees between the bullets of a fan
  FP fanStep;                             // the same for the last volley; 0: all bullets left in one direction
  std::vector<int> volleyBullets;         // ids of the bullets of a volley: see ChooseBullets

 private:
  Ref<BulletBaseEntity> MakeBullet(const ShotOrigin& origin, const Bullet& bullet);
  void AttackMagic();
  void AttackCumulate();
  void AttackListedBullets();
  void AttackRing();
  void AttackCallBullets();
};
using HeroWeaponRemote = HeroGun;  // old name

// The damage to each target of an attack that hits so many at once. "3;50|1;100": 50 to each of three or more targets,
// 100 to each of one or two. 0: the weapon's own attack counts.
int GetMulTargetHurt(std::string_view sMultipleTargetAttact, int targetNum);

Ref<HeroWeapon> CreateHeroWeapon(int weaponID);
void RegisterHeroWeapons(Classes<HeroWeapon>& classes);  // the ids with a class of their own
