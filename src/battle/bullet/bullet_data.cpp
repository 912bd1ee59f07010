/*
 * Builds the attack that a bullet carries, keeps the state of its flight, and posts its effects to
 * the view. A BulletAttack works out its values once, from a snapshot of the shooter's attributes.
 * BulletState::InitAtkData() then takes it over and applies the bullet's own changes to a private
 * copy of those attributes. Init() of BulletState and BulletEffects has to come first, since both
 * reach the bullet through the pointer that it sets.
 */
#include "battle/bullet/bullet_data.h"

#include <algorithm>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "config/tables/characters.h"
#include "config/tables/goods.h"
#include "platform/text.h"
#include "shell/app/common_function.h"
#include "shell/events/effects.h"
#include "shell/post.h"

// --- the attack

BulletAttack::BulletAttack(const Args& args)
    : m_Entity(args.entity), CritFac(args.critFac), HitEffectID(args.hitEffectID) {
  Entity* const shooter = args.entity;
  const int character = shooter && shooter->Data_table ? shooter->Data_table->iID : 0;
  attribute = shooter ? shooter->DataEntity->attribute->Snapshot(character) : Make<CAttributeBase>(character);
  if (!shooter) return;
  auto* const player = dynamic_cast<Player*>(shooter);
  const Ref<CarriedWeapon> weapon = CWeaponComp::CurWeaponOf(shooter);  // null: not a player, or he has none

  CritRate = attribute->CritRatePercent.Value();
  CritSuperRate = attribute->CritSuperRate.Value();
  shootersDebuffs = shooter->GetDebuffList();
  // The weapon's value counts in ten-thousandths: 500 adds 0.05 to the chance.
  if (weapon && !player->WeaponComp->IsInHandMode()) CritRate += FP(weapon->GetCritValue()) / 10000;

  const auto row = CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(args.bulletid);
  FP value = row ? row->iAttack : 0;
  // Bare hands replace the row's attack. A player's skill adds only extraHurt to it. For all
  // others the percentage applies to the whole sum: row 10, weapon 20, attribute 5, extraHurt 5
  // and 0.5 give 40 * 1.5 = 60.
  if (args.noneWeaponMode) {
    value = shooter->Data_table ? shooter->Data_table->iAttackNoneWeapon : 0;
  } else if (player && args.isSkill) {
    value += args.extraHurt;
  } else {
    if (weapon) value += weapon->GetAttackValue();
    value = (value + attribute->AttackValue.Value() + args.extraHurt) * (1 + attribute->AttackValuePercent.Value());
  }
  attack = value.Ceil();
}

CAttackData BulletAttack::GetAttackStruct() const {
  const int64_t damage = std::max<int64_t>(attack, 0);  // a large debuff doesn't turn shots into heals
  // The change of the target's HP, before the damage formulas.
  return {.attack_Before = -damage, .type = EAttackType::Normal, .attackRatio = damageFactor};
}

void BulletAttack::AddDebuffsToTarget(Entity& target) const {
  constexpr int fullEffect = 1;  // an argument of some buffs
  for (const auto* const list : {&shootersDebuffs, &extraDebuffs}) {
    // The loop walks a copy, so it survives a change of the list while a buff is sent.
    for (const int id : std::vector<int>(*list)) {
      WorldMgr::Get()->SendBuff(&target, m_Entity.Get(), id, {fullEffect});
    }
  }
}

void BulletState::InitAtkData(Ref<BulletAttack> data, std::string_view sAttr) {
  RunningAtkData = std::move(data);
  if (!sAttr.empty()) {
    const auto copy = Make<CAttributeBase>();  // other bullets share the attributes, and mustn't change
    // Copies the values alone; the rest of the new object stays as Make() built it.
    static_cast<AttributeValues&>(*copy) = *RunningAtkData->attribute;
    RunningAtkData->attribute = copy;
  }
  for (const auto& change : CDTMgr::SpliteStrToString(sAttr, '|')) {
    const GoodData data = CDT_Goods_Goods::GetGoodData(change);  // reports texts that it can't read
    if (data.goodType.empty() || RunningAtkData->attribute->Excute(data)) continue;
    LogErrorOnce(change, Format("bullet {0} changes an unknown attribute: {1}", mBullet->IDType, change).c_str());
  }
  _ReboundWallCnt = 0;
  // Read after the changes, so that "ReboundWall + 2" in sAttr already counts.
  _ReboundWallCntMax = int(RunningAtkData->attribute->ReboundWall.Count());
  // Nothing needs this value. But reading it may make a random draw, and the battle would go on differently without it.
  static_cast<void>(RunningAtkData->attribute->ArrowEject.Value());
}

// --- repeated actions

void BulletState::AddIntervalActionData(CBulletIntervalData data) {
  mIntervalDataList.push_back(std::make_shared<CBulletIntervalData>(std::move(data)));
}

void BulletState::CheckIntervalIfEnable() {
  const auto actions = mIntervalDataList;  // an action may end the bullet, which empties the list
  for (const auto& action : actions) {
    // An empty list means that an earlier action has ended the bullet, so the rest must not run.
    if (!action->mEnable || mIntervalDataList.empty()) continue;
    action->mPastTime += LogicFrameDeltaFP;
    if (action->mPastTime <= action->mCheckInterval) continue;
    // The surplus is dropped: with an interval of 0.1 and steps of 0.04 the action runs every 0.12
    // s.
    action->mPastTime = 0;
    if (!action->mAction) continue;
    action->mAction(*mBullet);
    // This overwrites an mEnable that the action itself has set. With mTickMaxTimes 0 it still
    // runs once.
    action->mEnable = ++action->mTickTimes < action->mTickMaxTimes;
  }
}

void BulletState::OnDataDispose() {
  mIntervalDataList.clear();
  hittedTime = 0;
}

// --- effects

void BulletEffects::PlayMuzzleEffect() {
  const std::string_view effect = mBullet->WeaponCfg->sCreatePath;
  if (effect.empty() || mBullet->IsLaserBeam()) return;
  const bool isAsLongAsRange = effect == "8001";
  constexpr FP ahead = 0.5_fpf;
  X2MBridge::Post(LMEvent_PlayEffByPath{.path = Format("Effect/Prefab/Hero/CreateBullet/CreateHeroBullet_{0}", effect),
                                        .pos = mBullet->Position() + mBullet->transform->Forward() * ahead,
                                        .rota = mBullet->transform->GetRotation(),
                                        .ExtraParam = isAsLongAsRange ? mBullet->DistanceRange : FP(0)});
}

void BulletEffects::PlayEndEffect(TSVector pos, FP scale) {
  const TWeapon_weapon& row = *mBullet->WeaponCfg;
  // Without an end effect there is no camera shake either. For the shake 0 is a valid type, and a
  // negative number means none.
  if (row.iDeadEffectID < 1) return;
  PlayEffect(row.iDeadEffectID, pos, mBullet->transform->GetRotation(), scale);
  if (row.iDeadEffecCameraShakeType >= 0) {
    X2MBridge::Post(LMEvent_PlayCameraShake{.ShakeType = CameraShakeType(row.iDeadEffecCameraShakeType)});
  }
}

void BulletEffects::PlayEffect(int fxId, TSVector pos, Rotation rot, FP scale) {
  CommonFunction::PlayEffectByID(fxId, pos, rot, scale);
}
