#include "battle/bullet/bullet_data.h"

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
    : m_Entity(args.entity), CritFac(args.critFac), ExtraHurt(args.extraHurt), HitEffectID(args.hitEffectID) {
  Entity* const shooter = args.entity;
  const int character = shooter && shooter->Data_table ? shooter->Data_table->iID : 0;
  const bool withBonuses = shooter && !args.clear;
  attribute = withBonuses ? shooter->DataEntity->attribute->Snapshot(character) : Make<CAttributeBase>(character);
  if (!shooter) return;
  auto* const player = dynamic_cast<Player*>(shooter);
  const Ref<CarriedWeapon> weapon = CWeaponComp::CurWeaponOf(shooter);  // null: not a player, or he has none

  if (args.clear) {
    ExtraHurt = HitEffectID = 0;
  } else {
    CritRate = attribute->CritRatePercent.Value();
    CritSuperRate = attribute->CritSuperRate.Value();
    mDebuffList = shooter->GetDebuffList();
    if (weapon && !player->WeaponComp->IsInHandMode()) CritRate += FP(weapon->GetCritValue()) / 10000;
  }

  const auto row = CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(args.bulletid);
  FP attack = row ? row->iAttack : 0;
  if (args.noneWeaponMode) {
    attack = shooter->Data_table ? shooter->Data_table->iAttackNoneWeapon : 0;
  } else if (player && args.isSkill) {
    attack += ExtraHurt;
  } else {
    if (weapon) attack += weapon->GetAttackValue();
    attack = (attack + attribute->AttackValue.Value() + ExtraHurt) * (1 + attribute->AttackValuePercent.Value());
  }
  _attackValue = attack.Ceil();
}

CAttackData BulletAttack::GetAttackStruct() const {
  return {.attack_Before = -_attackValue, .type = EAttackType::Normal, .attackRatio = _attackPercent};
}

void BulletAttack::AddDebuffsToTarget(Entity& target) const {
  for (const auto* const list : {&mDebuffList, &mExtraDebuffList}) {
    for (const int id : std::vector<int>(*list)) {
      WorldMgr::Get()->SendBuff(&target, m_Entity.Get(), id, {mThunderRatio});
    }
  }
}

// --- counts and repeated actions

void BulletState::InitByID(int id, int deadDelay) {
  _BulletID = id;
  _BInit = true;
  _EntThroughCnt = 0;
  DeadDelay = FP(deadDelay) / 1000;
  DeadDelayLeftTime = -1;
}

void BulletState::InitAtkData(Ref<BulletAttack> data, std::string_view sAttr) {
  RunningAtkData = std::move(data);
  if (sAttr.empty()) return;
  const auto copy = Make<CAttributeBase>();  // other bullets share the attributes, and mustn't change
  static_cast<AttributeValues&>(*copy) = *RunningAtkData->attribute;
  RunningAtkData->attribute = copy;
  for (const auto& change : CDTMgr::SpliteStrToString(sAttr, '|')) {
    const GoodData data = CDT_Goods_Goods::GetGoodData(change);  // reports texts that it can't read
    if (data.goodType.empty() || RunningAtkData->attribute->Excute(data)) continue;
    LogErrorOnce(change, Format("bullet {0} changes an unknown attribute: {1}", _BulletID, change).c_str());
  }
}

void BulletState::RefreshAttr() {
  _ReboundWallCnt = _ArrowEjectCnt = 0;
  _ReboundWallCntMax = int(RunningAtkData->attribute->ReboundWall.Count());
  _ArrowEjectCntMax = int(RunningAtkData->attribute->ArrowEject.Value());
}

void BulletState::AddIntervalActionData(CBulletIntervalData data) {
  mIntervalDataList.push_back(std::make_shared<CBulletIntervalData>(std::move(data)));
}

void BulletState::CheckIntervalIfEnable() {
  const auto actions = mIntervalDataList;  // an action may end the bullet, which empties the list
  for (const auto& action : actions) {
    if (!action->mEnable || mIntervalDataList.empty()) continue;
    action->mPastTime += LogicFrameDeltaFP;
    if (action->mPastTime <= action->mCheckInterval) continue;
    action->mPastTime = 0;
    if (!action->mAction) continue;
    action->mAction(*mBullet);
    action->mEnable = ++action->mTickTimes < action->mTickMaxTimes;
  }
}

void BulletState::OnDataDispose() {
  mIntervalDataList.clear();
  hittedTime = 0;
}

// --- effects

void BulletEffects::CheckBulletEffCreate() {
  if (mBullet->DataMgr().mShowCreateEff) BulletEffCreate();
}

void BulletEffects::BulletEffCreate() { ShowCreateEffect(mBullet->transform->Forward() * 0.5_fpf); }

void BulletEffects::ShowCreateEffect(TSVector offset) {
  const std::string_view effect = mBullet->WeaponCfg->sCreatePath;
  if (effect.empty() || mBullet->IsLaserBeam()) return;
  const bool isAsLongAsRange = effect == "8001";
  X2MBridge::Post(LMEvent_PlayEffByPath{.path = Format("Effect/Prefab/Hero/CreateBullet/CreateHeroBullet_{0}", effect),
                                        .pos = mBullet->Position() + offset,
                                        .rota = mBullet->transform->GetRotation(),
                                        .ExtraParam = isAsLongAsRange ? mBullet->DistanceRange : FP(0)});
}

void BulletEffects::BulletDeadEffCreate() {
  const auto& row = mBullet->WeaponCfg;
  if (row->iDeadEffectID < 1) return;
  BulletDeadEffCreate(row, row->iDeadEffectID, mBullet->Position(), mBullet->transform->GetRotation(), HitEffectScale);
}

void BulletEffects::BulletDeadEffCreate(Row<TWeapon_weapon> row, int fxId, TSVector pos, Rotation rot, FP scale) {
  PlayEffect(fxId, pos, rot, scale);
  if (row && row->iDeadEffecCameraShakeType >= 0) {
    X2MBridge::Post(LMEvent_PlayCameraShake{.ShakeType = CameraShakeType(row->iDeadEffecCameraShakeType)});
  }
}

void BulletEffects::PlayEffect(int fxId, TSVector pos, Rotation rot, FP scale) {
  CommonFunction::PlayEffectByID(fxId, pos, rot, scale);
}
