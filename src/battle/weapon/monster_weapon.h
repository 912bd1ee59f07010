// The weapon of whoever is no hero: monsters, bosses and traps fire their bullets through one. Its id is that of the
// bullet's row; an id may have a class of its own.
#pragma once

#include "battle/entity/entity.h"
#include "battle/weapon/monster_volleys.h"
#include "battle/weapon/weapon_data.h"
#include "battle/world/event_mgr.h"
#include "platform/classes.h"
#include "platform/handler.h"

// What the owner's attack tells its weapon, step by step.
struct CWeaponEventActionData {
  HandlerList<> Act_FightStart;     // the wind-up begins
  HandlerList<> Act_FightStartEnd;  // and ends: the weapon has fired
  HandlerList<> Act_FightEndEnd;
  HandlerList<> Act_FightEnd;
};

class CWeaponDataMgr {
 public:
  explicit CWeaponDataMgr(WpObj_Base& weapon) : mWp(&weapon) {}
  void Init(int wpID);
  void OnInit();
  void DeInit();
  void HoldSpeed(FP speed);  // the owner attacks so much faster until another weapon takes its place, stunned or not
  bool IsBelongToHero() const;

  bool IsInit = false;  // loaded: it listens to its owner
  int CurvSize = 1;
  bool BDizzyRemove = true;  // a stun unloads it
  bool BShowCreateBulletEff = true;
  Row<TWeapon_weapon> WeapCfg;
  int BulletID = 0;
  FP AttackSpeed;
  CWeaponEventActionData ActionData;

 private:
  WpObj_Base* const mWp;  // owns this
};

class CWeaponAtkMgr {
 public:
  explicit CWeaponAtkMgr(WpObj_Base& weapon) : mWp(&weapon) {}
  void OnAtkBase();
  void OnAtkEnd();
  void TrigFightEnd();

  bool BAtkAniEnd = false;

  // --- nothing here calls these
  bool BAtkEnd() const { return atkEnd; }
  void SetBAtkEnd(bool value);

 private:
  bool atkEnd = true;
  WpObj_Base* const mWp;  // owns this
};

class WpObj_Base : public Object {
 public:
  WpObj_Base();
  ~WpObj_Base() override;
  static Ref<WpObj_Base> CreateWeapon(int weaponID);  // none for 0: it has no weapon

  Entity* EntSelf = nullptr;  // owns this
  Weak<Entity> EntTarget;
  CWeaponDataMgr& DataMgr() { return _DataMgr; }
  CWeaponBulletCreater& BulletCreater() { return _BulletCreater; }

  void Initialize(Entity& entity, int wpID);
  void Load();
  void UnLoad();
  void SetTargEnt(Entity* ent) { EntTarget = ent; }
  void Attack() { OnAttack(); }
  FP GetAttackSpeed() const { return _DataMgr.AttackSpeed; }
  void OnDizzy(const std::string& eventString, int nType, const EventArgs& args);

  // --- nothing here calls these
  CWeaponAtkMgr& AtkMgr() { return _AtkMgr; }

 protected:
  virtual void OnInitialize() {}
  virtual void OnLoad() {}
  virtual void OnAttack() { _AtkMgr.OnAtkBase(); }
  virtual void OnUnLoad() {}

 private:
  CWeaponBulletCreater _BulletCreater{*this};
  CWeaponAtkMgr _AtkMgr{*this};
  CWeaponDataMgr _DataMgr{*this};
};

// Dashes forward while it winds up.
class WpObj_SprintBase : public WpObj_Base {
 public:
  FP distance = 2, delaytime = 0.4_fpf, updatetime = 0.1_fpf;

 protected:
  void OnLoad() override;
  void OnUnLoad() override;
  virtual TSVector FindEnd(TSVector start, TSVector heading);
  virtual void Advance(TSVector step, FP percent);  // of the way: 1 at its end
  virtual void OnUpdateMove(FP) {}                  // the distance of this frame
  virtual void OnAttackStartEnd() { bStart = false; }

 private:
  void OnAttackStartStart();
  void OnUpdate(FP delta);

  bool bStart = false;
  FP starttime, percentbefore;
  TSVector startpos, endpos;
  TimerSystem* mTimerSys = nullptr;
};

void ListWeaponObjects(Classes<WpObj_Base>& classes);  // those with a class of their own
