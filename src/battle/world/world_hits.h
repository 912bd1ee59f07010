// A part of WorldMgr: it sends hits, heals and buffs to their target, and tells which side an entity is on. What a hit
// costs the target is computed in battle/combat.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "battle/forward.h"
#include "battle/world/hit.h"

// For a hit without a flying bullet, as of a sword, an area or a chain of lightning.
struct BulletHurtArgs {
  FP damageFactor = 1;      // multiplies the damage
  int DebuffID = 0;         // a buff that the target gets. 0: none
  int HittedFxID = 0;       // the effect on the target. 0: the usual one
  int64_t baseDamage = 0;   // the damage before the formulas. 0: that of the attacker's weapon
  bool knocksBack = false;  // a hero's weapon throws the target back
  int critDebuffID = 0;     // a buff that the target gets if the hit is critical. 0: none
  bool isUnarmed = false;   // with bare hands: the damage is in the character's row
  bool isMelee = false;     // of a sword: a hero's charge adds damage, and throws the target back further
};

class WorldHits {
 public:
  // --- hits and heals. Negative numbers take HP away, positive ones heal. Nothing happens if the target is null.
  static CAttackData GetHitStruct(CAttackData hit);  // marks a positive number as a heal
  void SendHit_Buff(Entity* target, Entity* source, int64_t beforehit, GameBattleElementEnum element, int buffid);
  // A hit without an attacker: it heals no hero, and pushes nobody. dealer: the hero who gets the credit for it in the
  // ranking, and for achievements.
  void SendHit_Skill(Entity* target, int64_t beforehit, Entity* dealer = nullptr);
  void SendHit_Bullet(IAttackable* target, Entity* src, int64_t beforeHit,
                      std::shared_ptr<CAttackBulletData> bulletData);
  // Gives a part of a hit back. target: the attacker. source: whom he has hit.
  void SendHit_Rebound(Entity* target, Entity* source, const CAttackData& hit);
  void SendRecover(Entity* target, int64_t value);
  void TrigBulletHurt(Entity& Caller, Entity& EntTarget, const BulletHurtArgs& args);

  // --- buffs. Nothing happens if the target is null or immune.
  void SendBuff(Entity* target, Entity* source, int buffid, std::vector<FP> args = {});
  void SendBuff(Entity* target, int buffid, std::vector<FP> args = {});  // from the target itself, also if it is dead
  void RemoveBuff(Entity* target, int buffid);
  bool CheckImmuneElem(Entity* target, int buffid);                // true: immune to an element of this buff
  static GameBattleElementEnum GetElement(std::string_view text);  // of an attribute, such as "Att_Fire"

  // --- sides. Bullets and areas are on the side of the entity that they come from.
  // 1: heroes and their helpers, 2: monsters, 3: others, 0: null. Each fighting trap is a side of its own.
  static int GetTeam(BaseEntity* entity);
  static bool IsSameTeam(BaseEntity* a, BaseEntity* b) { return GetTeam(a) == GetTeam(b); }

 protected:
  ~WorldHits() = default;
};
