// What a hero's weapon does when it attacks. The weapon component decides when (weapon_attack.cpp). Some weapon ids
// have a class of their own (special_hero_weapons.cpp); the others are plain guns and plain melee weapons.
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
  void WeaponThrow() { OnThrow(); }
  void Attack() { OnAttack(); }

  // Whether the weapon can attack now. A gun is asked several times for each shot, so this must not change anything. A
  // melee weapon is asked once: it may do something else instead of a swing, and return false.
  virtual bool AttackCondition() { return true; }
  virtual void FrameTick() {}             // once a logic frame while the weapon is carried
  virtual void OnActiveCumulate();        // a charge begins: the hero gets the weapon's attributes for it
  virtual void OnDisableCumulate();       // the charge ends, and the attributes go
  virtual void OnWeaponUseReviveAct() {}  // the weapon gives itself for the hero's life
  virtual void OnChange() {}              // the player has changed to the weapon by his button
  virtual void OnGotoNextMap() {}
  virtual void OnRoleDead() {}

  // --- nothing here calls this
  void Dispose() { OnDispose(); }

 protected:
  HeroWeapon();
  ~HeroWeapon() override;
  virtual void OnPickUp() {}
  virtual void OnThrow();  // the hero no longer carries it; not called when its world ends
  virtual void OnAttack() {}
  virtual void OnDispose() {}
  virtual void OnInitialize();
  bool IsCharging() const { return !addAttrs.empty(); }  // only for weapons that have attributes for a charge
  void SpendEnergy(int energy);                          // takes so much from the hero, or all that he has

  Weak<Player> player;
  WeaponData* CurData = nullptr;  // owns this
  int BulletID = 0;               // the weapon's first bullet; 0: it has none
  Row<TWeapon_weapon> BulletCfg;  // of BulletID, or null

 private:
  std::vector<GoodData> addAttrs;  // what the current charge has changed
};

class MeleeWeapon : public HeroWeapon {};  // a melee weapon. CWeaponComp swings it (weapon_swings.cpp)
using HeroWeaponNear = MeleeWeapon;        // its name in the game

// A gun. The attack type of its row says what it does with a shot (gun_volleys.cpp).
class HeroGun : public HeroWeapon {
 public:
  virtual FP SeparateAngle() const { return 15; }       // degrees between the bullets of a fan
  virtual bool RecordBullets() const { return false; }  // whether CreatedBullets is used
  virtual void AttackCustom() {}                        // the attack of the type CenterAroundCumulate

  int LastAtkBulletNum = 0;                           // bullets of the last attack, without those of some bonuses
  std::vector<Ref<BulletBaseEntity>> CreatedBullets;  // also those that have ended. The weapon's class empties it
  void OnChange() override;

 protected:
  using OnCreate = std::function<void(BulletBaseEntity&)>;
  struct Bullet {
    Rotation rot;                    // its heading
    int customBulletID = 0;          // 0: the entry of BulletList at `index`
    std::optional<int> hitEffectID;  // none: that of the weapon's first bullet
    int index = 0;                   // its place in the weapon's muzzles, and in BulletList
    bool showEff = true;             // a flash at the muzzle
    OnCreate onCreate;               // called with the new bullet; may be empty
  };
  struct FanBullet {  // a bullet of a fan, which flies CurSeparateAngle further to the right than the one before
    FP startAngle;    // of the first bullet of the fan: see GetStartAngle
    int index = 0;    // its place in the fan, in the weapon's muzzles, and in BulletList
    bool showEff = true;
    OnCreate onCreate;
  };
  void OnPickUp() override;
  void OnThrow() override;
  void OnAttack() override;

  ShotOrigin GetShotOrigin() const;
  void CreateBullets(int bulletNum);  // a volley: a fan, or one bullet after another
  // These three make no bullet while a beam burns. The first two repeat the bullet for the hero's bonus
  // Bullet_QuickShoot.
  void CreateBulletOne(const ShotOrigin& origin, const FanBullet& bullet);  // with a random spread
  void CreateBullet(const ShotOrigin& origin, const Bullet& bullet);
  Ref<BulletBaseEntity> CreateBullet(const Bullet& bullet);  // from where the hero stands now. Null: none
  FP GetStartAngle(int bulletNum) const;                     // of the first bullet of a fan: see FirstFanAngle
  FP GetAngleOffset(int index) const;  // a random angle within the spread of the weapon's bullet at this index
  void InitBullets() { BulletList = CurData->GetBulletIDs(); }  // for the next volley
  void CheckRecordBullet(BulletBaseEntity& bullet);
  int FirstBulletHitEffect() const;
  std::vector<Ref<Entity>> EnemiesInRange() const;  // the nearest first
  void PlayCastEffect();
  void ShowEffect(int fxID, TSVector at);
  void Later(FP delay, std::function<void()> action);  // after so many seconds, but not in another map

  FP CurSeparateAngle;                        // degrees between the bullets of the last volley
  std::vector<int> BulletList;                // the ids of the volley
  std::vector<TSVector> BulletTargetPosList;  // where bullets from the sky come down

 private:
  Ref<BulletBaseEntity> Shoot(const ShotOrigin& origin, const Bullet& bullet);
  void AttackMagic();
  void AttackCumulate();
  void AttackListedBullets();
  void AttackRing();
  void AttackCallBullets();
  void UpdateCallBulletTargetPos(TSVector center, int count);
};
using HeroWeaponRemote = HeroGun;  // its name in the game

// The damage to each target of an attack that hits so many at once. "3;50|1;100": 50 to each of three or more targets,
// 100 to each of one or two. 0: the weapon's own attack counts.
int GetMulTargetHurt(std::string_view sMultipleTargetAttact, int targetNum);

Ref<HeroWeapon> CreateHeroWeapon(int weaponID);
void RegisterHeroWeapons(Classes<HeroWeapon>& classes);  // the ids with a class of their own
