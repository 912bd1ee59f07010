// The record with which every change of HP travels, and the commands that carry it to an entity's controllers.
#pragma once

#include <memory>
#include <variant>
#include <vector>

#include "battle/forward.h"

struct TWeapon_weapon;
struct GoodData;

enum class EAttackType { Normal, Crit, HeadShot, Add, Rebound, Block, Miss, HPMaxChange };
enum class EAttackSource { eBullet, eTrap, eBody, eBuff, eSkill, eRecover };
enum class EAttackedType { eInvincible, eNormal, eDefence };
enum class GameBattleElementEnum { eNone, eThunder, eFire, eIce, ePoison, eThunderFire };
enum class BuffNewType;

// The bullet behind a hit.
struct CAttackBulletData {
  Row<TWeapon_weapon> weaponCfg;
  Ref<BulletBaseEntity> bulletObj;
  std::shared_ptr<const std::vector<GoodData>> goodCfg;  // changes of the attacker's attributes for this hit alone
  bool endsBullet = false;                               // an answer: it does not fly on
};

namespace GameBattleTransle {
struct DeadStruct {
  Ref<Entity> entity;
};
struct BuffStruct {
  Ref<Entity> entity;  // credited with the buff
  int buffId = 0;
  std::vector<FP> args;
};
}  // namespace GameBattleTransle

// Copied wherever it goes: who changes it changes a copy of his own.
struct CAttackData {
  Ref<Entity> source;         // the attacker; none for skills and heals
  int64_t attack_Before = 0;  // as sent: negative takes HP
  int64_t attack_Real = 0;    // after the formulas
  EAttackType type = EAttackType::Normal;
  std::shared_ptr<CAttackBulletData> bulletdata;
  EAttackSource sourcetype = EAttackSource::eBullet;
  GameBattleElementEnum elementType = GameBattleElementEnum::eNone;
  int idBuff = 0;
  FP attackRatio = 1;                                  // the damage formulas multiply by it
  std::vector<GameBattleTransle::BuffStruct> debuffs;  // come after the blow, unless it kills
};

// How the one who is hit takes it.
struct CAttackedData {
  EAttackedType type = EAttackedType::eNormal;
  FP hitratio = 1;
  FP backtatio = 1;
  Ref<BulletBaseEntity> bullet;
  EAttackType hittype = EAttackType::Normal;

  bool GetCanHitted() const { return type != EAttackedType::eInvincible; }
  bool GetPlayHitted() const { return type != EAttackedType::eDefence; }

  // --- nothing here calls these
  void AddBackRatio(FP ratio) { backtatio *= ratio; }
};

// What Entity::BeHit and BeHitAdd do to the HP of an entity.
struct HpChange {
  LogicGo* src = nullptr;                     // the attacker's body. null: nobody's, and nothing throws the entity back
  int num = 0;                                // HP
  FP backRatio = 0;                           // how far the attacker throws the entity back
  EAttackType atkType = EAttackType::Normal;  // how the number over its head looks
  bool bNeedFight = true;                     // hurts monsters only during a fight
};

enum class GameBattleActType {
  EBattle_Action_Hitted_Once,
  EBattle_Action_Dead_Before,
  EBattle_Action_Dead,
  EBattle_Action_Add_Buff,
  EBattle_Action_Remove_Buff,
  EBattle_Action_Remove_Buffs_NewType
};

using BattleCommand =
    std::variant<CAttackData, GameBattleTransle::DeadStruct, GameBattleTransle::BuffStruct, BuffNewType>;

// What can take a hit without being a living entity: boxes, traps.
class IAttackable {
 public:
  virtual void BeHit(GameBattleActType action, const BattleCommand& data) = 0;

 protected:
  ~IAttackable() = default;
};
