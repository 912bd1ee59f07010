// Who hurts whom and with what: hits, buffs and heals, and hurts without a flight.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "battle/forward.h"
#include "battle/world/hit.h"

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
  static CAttackData GetHitStruct(CAttackData hit);  // what adds HP is a heal, whatever its type says
  void SendHit_Buff(Entity* target, Entity* source, int64_t beforehit, GameBattleElementEnum element, int buffid);
  void SendHit_Skill(Entity* target, int64_t beforehit);
  void SendHit_Bullet(IAttackable* target, Entity* src, int64_t beforeHit,
                      std::shared_ptr<CAttackBulletData> bulletData);
  void SendHit_Rebound(Entity* target, Entity* source, const CAttackData& hs);
  void SendRecover(Entity* target, int64_t value);
  void SendBuff(Entity* target, Entity* source, int buffid, std::vector<FP> args = {});
  void SendBuff(Entity* target, int buffid, std::vector<FP> args = {});
  void RemoveBuff(Entity* target, int buffid);
  bool CheckImmuneElem(Entity* target, int buffid);  // combat/buff_immunity.cpp
  static GameBattleElementEnum GetElement(std::string_view text);
  static int GetTeam(BaseEntity* entity);
  static bool IsSameTeam(BaseEntity* a, BaseEntity* b) { return GetTeam(a) == GetTeam(b); }

  void TrigBulletHurt(Entity& Caller, Entity& EntTarget, const BulletHurtArgs& args);

 protected:
  ~WorldHits() = default;
};
