// What a hero's weapon does: its data tell when it may fire, this turns a shot into bullets, hits or effects. A weapon
// id may have a class of its own; the others are plain guns and plain melee weapons.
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
  void Dispose() { OnDispose(); }

  // Asked twice for each shot of a gun: there it must not act.
  virtual bool AttackCondition() { return true; }
  virtual void FrameTick() {}       // once a logic frame while the weapon is carried
  virtual void OnActiveCumulate();  // charging begins: its attributes hold until it ends
  virtual void OnDisableCumulate();
  virtual void OnWeaponUseReviveAct() {}
  virtual void OnChange() {}
  virtual void OnGotoNextMap() {}
  virtual void OnRoleDead() {}

 protected:
  HeroWeapon();
  ~HeroWeapon() override;
  virtual void OnPickUp() {}
  virtual void OnThrow();
  virtual void OnAttack() {}
  virtual void OnDispose() {}
  virtual void OnInitialize();
  bool IsCharging() const { return !addAttrs.empty(); }  // with attributes that hold meanwhile

  Weak<Player> player;
  WeaponData* CurData = nullptr;  // owns this
  int BulletID = 0;               // the weapon's first
  Row<TWeapon_weapon> BulletCfg;

 private:
  std::vector<GoodData> addAttrs;
};

class HeroWeaponNear : public HeroWeapon {};

// A gun. What it does with a shot is told by the attack type of its row (gun_volleys.cpp).
class HeroWeaponRemote : public HeroWeapon {
 public:
  virtual FP SeparateAngle() const { return 15; }       // between the bullets of a fan
  virtual bool RecordBullets() const { return false; }  // remembers them in CreatedBullets
  virtual void AttackCustom() {}                        // of the type CenterAroundCumulate

  int LastAtkBulletNum = 0;
  std::vector<Ref<BulletBaseEntity>> CreatedBullets;
  void OnChange() override;

 protected:
  using OnCreate = std::function<void(BulletBaseEntity&)>;
  using Frame = ShotFrame;
  struct Bullet {
    Rotation rot;
    int customBulletID = 0;          // 0: the one in BulletList at the index
    std::optional<int> hitEffectID;  // none: that of the weapon's first bullet
    int index = 0;                   // of the muzzle
    bool showEff = true;             // of the shot
    OnCreate onCreate;
  };
  void OnPickUp() override;
  void OnThrow() override;
  void OnAttack() override;

  Frame CurrentFrame() const;
  void CreateBullets(int bulletNum);
  void CreateBulletOne(const Frame& frame, OnCreate onCreate = {}, FP startAngle = 0, int index = 0,
                       bool showEff = true);
  void CreateBullet(const Frame& frame, const Bullet& bullet);  // and again for each quick shot
  Ref<BulletBaseEntity> CreateBullet(const Bullet& bullet);     // a single one, from where the hero stands now
  FP GetStartAngle(int bulletNum) const;
  FP GetAngleOffset(int index) const;  // draws
  void InitBullets() { BulletList = CurData->GetBulletIDs(); }
  void CheckRecordBullet(BulletBaseEntity& bullet);
  int FirstHitEffect() const;
  std::vector<Ref<Entity>> EnemiesInRange() const;  // the nearest first
  void PlayCastEffect();
  void ShowEffect(int fxID, TSVector at);
  void Later(FP delay, std::function<void()> action);

  FP CurSeparateAngle;
  std::vector<int> BulletList;  // the ids of the volley
  std::vector<TSVector> BulletTargetPosList;

 private:
  Ref<BulletBaseEntity> Shoot(const Frame& frame, const Bullet& bullet);
  void AttackMagic();
  void AttackCumulate();
  void AttackListedBullets();
  void AttackRing();
  void AttackCallBullets();
  void UpdateCallBulletTargetPos(TSVector center, int count);
};

// The damage that a direct hit does to each of so many targets.
int GetMulTargetHurt(std::string_view sMultipleTargetAttact, int targetNum);

Ref<HeroWeapon> CreateHeroWeapon(int weaponID);
void ListHeroWeapons(Classes<HeroWeapon>& classes);  // those with a class of their own
