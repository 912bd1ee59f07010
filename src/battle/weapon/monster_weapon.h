// The weapons of monsters, bosses and traps (hero_weapon.h has those of heroes). A weapon's id is also the id of its
// row and of the bullets that it fires. Some ids have a class of their own; the others fire plain volleys.
#pragma once

#include "battle/entity/entity.h"
#include "battle/weapon/monster_volleys.h"
#include "battle/weapon/weapon_data.h"
#include "battle/world/event_mgr.h"
#include "platform/classes.h"
#include "platform/handler.h"

// The moments of an attack. The clips of the weapon's owner raise them.
struct AttackMoments {
  HandlerList<> Act_FightStart;     // the wind-up begins
  HandlerList<> Act_FightStartEnd;  // the wind-up has ended, after the shot, if there is one

  // --- nothing here raises these
  HandlerList<> Act_FightEndEnd;  // the last clip of the attack has ended
  HandlerList<> Act_FightEnd;     // the attack is over: by MonsterWeaponAttack
};
using CWeaponEventActionData = AttackMoments;  // old name

// A weapon's row and settings, and its ties to its owner.
class MonsterWeaponData {
 public:
  explicit MonsterWeaponData(MonsterWeapon& weapon) : mWp(&weapon) {}
  void Init(int wpID);
  void OnInit();
  void DeInit();
  // Speeds up the owner's attack clips: with 0.5, they run 1.5 times as fast. This replaces the value before. It stays
  // after a stun, and Entity::InitWeapon sets it to 0 when the owner gets another weapon.
  void SetAttackSpeed(FP speed);
  bool IsBelongToHero() const;

  bool IsInit = false;               // the weapon is loaded: see MonsterWeapon::Load
  bool BDizzyRemove = true;          // a stun of the owner unloads the weapon; false for heroes
  bool BShowCreateBulletEff = true;  // a flash at the muzzle. Nothing here clears it
  Row<TWeapon_weapon> WeapCfg;       // null: the id is unknown
  int BulletID = 0;                  // the weapon's own id
  FP AttackSpeed;                    // see SetAttackSpeed
  AttackMoments ActionData;

  // --- nothing here uses this
  int CurvSize = 1;

 private:
  MonsterWeapon* const mWp;  // owns this
};
using CWeaponDataMgr = MonsterWeaponData;  // old name

// Fires a weapon's plain volley.
class MonsterWeaponAttack {
 public:
  explicit MonsterWeaponAttack(MonsterWeapon& weapon) : mWp(&weapon) {}
  void OnAtkBase();

  // --- nothing here calls these. Act_FightEnd is raised once both the last clip and the rest of the attack have ended
  void OnAtkEnd();  // the last clip has ended
  void TrigFightEnd();
  bool BAtkEnd() const { return atkEnd; }
  void SetBAtkEnd(bool value);  // whether the rest has ended
  bool BAtkAniEnd = false;

 private:
  bool atkEnd = true;
  MonsterWeapon* const mWp;  // owns this
};
using CWeaponAtkMgr = MonsterWeaponAttack;  // old name

// A weapon. Its plain attack is a volley whose rows and fans depend on the owner's bullet attributes.
class MonsterWeapon : public Object {
 public:
  MonsterWeapon();
  ~MonsterWeapon() override;
  static Ref<MonsterWeapon> CreateWeapon(int weaponID);  // null for the id 0

  Entity* EntSelf = nullptr;  // owns this
  Weak<Entity> EntTarget;     // the target of the bullets; null: they have none
  MonsterWeaponData& DataMgr() { return _DataMgr; }
  MonsterVolleys& BulletCreater() { return _BulletCreater; }

  void Initialize(Entity& entity, int wpID);
  // A loaded weapon also acts between its shots: for example, its owner dashes during the wind-up. A stun unloads the
  // weapon. From then on it only fires, and nothing loads it again.
  void Load();
  void UnLoad();
  void SetTargEnt(Entity* ent) { EntTarget = ent; }
  void Attack() { OnAttack(); }
  FP GetAttackSpeed() const { return _DataMgr.AttackSpeed; }
  void OnDizzy(const std::string& eventString, int nType, const EventArgs& args);

  // --- nothing here calls these
  MonsterWeaponAttack& AtkMgr() { return _AtkMgr; }

 protected:
  virtual void OnInitialize() {}
  virtual void OnLoad() {}
  virtual void OnAttack() { _AtkMgr.OnAtkBase(); }
  virtual void OnUnLoad() {}

 private:
  MonsterVolleys _BulletCreater{*this};
  MonsterWeaponAttack _AtkMgr{*this};
  MonsterWeaponData _DataMgr{*this};
};
using WpObj_Base = MonsterWeapon;  // old name

// The weapon's owner dashes forward during the wind-up.
class DashingWeapon : public MonsterWeapon {
 public:
  FP distance = 2;          // m
  FP delaytime = 0.4_fpf;   // s, from the start of the wind-up to the dash
  FP updatetime = 0.1_fpf;  // s that the dash takes

 protected:
  void OnLoad() override;
  void OnUnLoad() override;
  virtual TSVector FindDashEnd(TSVector start, TSVector heading);
  virtual void Advance(TSVector step, FP progress);       // one step. progress: from 0 to 1 at the end of the dash
  virtual void OnUpdateMove(FP) {}                        // after a step of so many metres. Nothing here overrides this
  virtual void OnAttackStartEnd() { isDashing = false; }  // the wind-up has ended: the dash ends where the owner is

 private:
  void OnAttackStartStart();
  void OnUpdate(FP delta);

  bool isDashing = false;  // also true in the time before the dash
  FP starttime;            // of the dash, by the world's clock
  FP lastProgress;         // after the last step
  TSVector startpos, endpos;
  TimerSystem* mTimerSys = nullptr;
};
using WpObj_SprintBase = DashingWeapon;  // old name

void RegisterWeaponObjects(Classes<MonsterWeapon>& classes);  // the ids with a class of their own
