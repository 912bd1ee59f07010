// What entities send each other in a fight: hits, heals and buffs. WorldHits (world_hits.h) makes these records, and
// sends them to the target as a BattleCommand. The target's own controllers then compute what it loses (battle/combat).
#pragma once

#include <memory>
#include <variant>
#include <vector>

#include "battle/forward.h"

struct TWeapon_weapon;
struct GoodData;

// What kind of hit it is. It decides how the number over the target's head looks.
enum class EAttackType {
  Normal,
  Crit,
  HeadShot,  // kills at once
  Add,       // heals
  Rebound,   // a part of a hit that goes back to the attacker
  Block,     // the target has blocked half of it
  Miss,
  HPMaxChange  // not a hit: nothing uses it
};
enum class EAttackSource { eBullet, eTrap, eBody, eBuff, eSkill, eRecover };  // eBody: by touching the attacker
enum class EAttackedType { eInvincible, eNormal, eDefence };  // eDefence: doesn't flinch. Nothing sets it
enum class GameBattleElementEnum { eNone, eThunder, eFire, eIce, ePoison, eThunderFire };
enum class BuffNewType;

// The bullet of a hit.
struct CAttackBulletData {
  Row<TWeapon_weapon> weaponCfg;
  Ref<BulletBaseEntity> bulletObj;
  std::shared_ptr<const std::vector<GoodData>> goodCfg;  // attributes of the attacker for this hit. Only tests set it
  bool endsBullet = false;                               // set by the damage formulas: the bullet must not fly on
};

namespace GameBattleTransle {
struct DeadStruct {  // nothing sends it
  Ref<Entity> entity;
};
struct BuffStruct {
  Ref<Entity> entity;  // who has given the buff
  int buffId = 0;
  std::vector<FP> args;
};
}  // namespace GameBattleTransle

// A hit, or a heal. It is passed by value: a function that changes its copy changes nothing for the others.
struct CAttackData {
  Ref<Entity> source;         // the attacker. null: skills and heals have none
  int64_t attack_Before = 0;  // HP before the damage formulas. Negative: the target loses them
  int64_t attack_Real = 0;    // HP after the formulas
  EAttackType type = EAttackType::Normal;
  std::shared_ptr<CAttackBulletData> bulletdata;  // null: no bullet has hit
  EAttackSource sourcetype = EAttackSource::eBullet;
  GameBattleElementEnum elementType = GameBattleElementEnum::eNone;
  int idBuff = 0;                                      // the buff that hurts. 0: no buff does
  FP attackRatio = 1;                                  // the damage formulas multiply by it
  std::vector<GameBattleTransle::BuffStruct> debuffs;  // the target gets them after the hit, if it survives
  Ref<Entity> dealer;                                  // see HpChange::dealer
};

// How the target takes a hit.
struct CAttackedData {
  EAttackedType type = EAttackedType::eNormal;
  FP hitratio = 1;                            // the damage formulas multiply by it
  Ref<BulletBaseEntity> bullet;               // is set, and never read
  EAttackType hittype = EAttackType::Normal;  // is set, and never read

  bool GetCanHitted() const { return type != EAttackedType::eInvincible; }
  bool GetPlayHitted() const { return type != EAttackedType::eDefence; }  // false: the target doesn't flinch

  // --- nothing here calls these
  FP backtatio = 1;
  void AddBackRatio(FP ratio) { backtatio *= ratio; }
};

// What Entity::BeHit() and BeHitAdd() do to the HP of an entity.
struct HpChange {
  LogicGo* src = nullptr;                     // the attacker's body. null: nobody's, and nothing throws the entity back
  int num = 0;                                // HP: BeHit() takes them away, BeHitAdd() adds them
  FP backRatio = 0;                           // adds to the speed of the push, see Entity::HitBackRatio
  EAttackType atkType = EAttackType::Normal;  // how the number over its head looks
  bool bNeedFight = true;                     // true: hurts monsters only during a fight of the current room
  Entity* dealer = nullptr;                   // without src: who gets the credit for the hit. null: nobody
};

enum class GameBattleActType {
  EBattle_Action_Hitted_Once,  // with a CAttackData
  EBattle_Action_Dead_Before,  // nothing sends it, nor the next one
  EBattle_Action_Dead,
  EBattle_Action_Add_Buff,             // with a BuffStruct
  EBattle_Action_Remove_Buff,          // with a BuffStruct
  EBattle_Action_Remove_Buffs_NewType  // with a BuffNewType: all buffs of this type
};

using BattleCommand =
    std::variant<CAttackData, GameBattleTransle::DeadStruct, GameBattleTransle::BuffStruct, BuffNewType>;

// What can take a hit: living entities, and some parts of bosses.
class IAttackable {
 public:
  virtual void BeHit(GameBattleActType action, const BattleCommand& data) = 0;

 protected:
  ~IAttackable() = default;
};
