// Who hurts whom and with what: hits, buffs and heals, the shots of heroes' weapons, and hurts without a flight.
#pragma once

#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "battle/combat/hit.h"
#include "battle/forward.h"

// Where a volley is fired from.
struct ShotFrame {
  TSVector right, up, forward, pos;
};

// One bullet of a hero's weapon.
struct WeaponShot {
  WeaponData& weapon;
  Player& player;
  Rotation rot;                        // where it heads
  std::optional<ShotFrame> from = {};  // none: as the hero stands now
  bool showEffect = true;              // of the shot
  int hitEffectID = 0;
  int index = 0;     // of the muzzle, and in the list of bullets
  int bulletID = 0;  // below 1: the list's, else the weapon's own
  const std::vector<int>* bullets = nullptr;
  bool traceTarget = true;  // when the weapon does
};

struct BulletHurtArgs {
  FP fac = 1;
  int DebuffID = 0;
  int HittedFxID = 0;
  int64_t hurtNum = 0;  // above 0: in place of the attack
  bool setHitBack = false;
  int critDebuffID = 0;
  bool isNoneWeapon = false;
  bool isNearAttack = false;
};

class WorldHits {
 public:
  // --- hits, buffs, heals. All do nothing without a target.
  static CAttackData GetHitStruct(Entity* source, int64_t beforehit, FP attackR, EAttackType hittype,
                                  std::shared_ptr<CAttackBulletData> bulletdata, EAttackSource sourcetype,
                                  GameBattleElementEnum element, int buffid, int soundid);
  void SendHit_Buff(Entity* target, Entity* source, int64_t beforehit, GameBattleElementEnum element, int buffid);
  void SendHit_Skill(Entity* target, int64_t beforehit);
  void SendHit_Bullet(IAttackable* target, Entity* src, int64_t beforeHit,
                      std::shared_ptr<CAttackBulletData> bulletData);
  void SendHit_Rebound(Entity* target, Entity* source, const CAttackData& hs);
  void SendRecover(Entity* target, int64_t value);
  void SendBuff(Entity* target, Entity* source, int buffid, std::vector<FP> args = {});
  void SendBuff(Entity* target, int buffid, std::vector<FP> args = {});
  void RemoveBuff(Entity* target, int buffid);
  bool CheckImmuneElem(Entity* target, int buffid);
  static GameBattleElementEnum GetElement(std::string_view text);
  static int GetTeam(BaseEntity* entity);
  static bool IsSameTeam(BaseEntity* a, BaseEntity* b) { return GetTeam(a) == GetTeam(b); }

  // --- bullets and instant hurts of weapons
  Ref<BulletBaseEntity> WeaponCreateBullet(const WeaponShot& shot);
  void TrigBulletHurt(Entity& Caller, Entity& EntTarget, const BulletHurtArgs& args);

 protected:
  ~WorldHits() = default;
};
