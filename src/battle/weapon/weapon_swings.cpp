// Melee attacks: single swings, combos, blows with bare hands, what they hit, and the bullets that some weapons throw.
#include <algorithm>

#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/skill/attack_actions.h"
#include "battle/weapon/hero_weapon.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "config/tables/effects.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"

static constexpr FP minChargeSeconds = 0.1_fpf;  // s of a charge from which a swing counts as charged

// The main weapon attacks, if it is a melee weapon: a swing, or the clips and the charge that come before it.
bool CWeaponComp::NearAttack(WeaponData& weapon) {
  if (!CheckMP(&weapon)) return false;
  if (weapon.IsCumulateWeapon() && !weapon.mXuliInited) CreateXuliEffect(weapon);
  if (StartCharge(weapon)) return false;
  if (!weapon.NeedPrepare()) return AttackSword(&weapon);
  const AniFSMMachine_entity& machine = *EntSelf->AnimComp->AniFSMMachine;
  if (!machine.IsPreparing() && !machine.IsNearAttacking() && !machine.IsCumulating()) ForceAnim("Prepare");
  return false;
}

bool CWeaponComp::AttackSword(WeaponData* weapon, bool ignoreCD) {
  if (!weapon) return false;
  if (weapon->WpType != WeaponType::Sword) {
    Diagnostic::Error("[CWeaponComp] AttackSword WpType error, WpType => {0}", int(weapon->WpType));
    return false;
  }
  if (!ignoreCD && weapon->isOnCD) return false;
  // These bullets leave even if no swing follows: the hero may be held, or the weapon calls a helper instead.
  if (const auto bullets = weapon->GetExtraBulletID()) NearAttackBullet(*bullets, *weapon);
  FP speed = EntSelf->DataEntity->attribute->AttackSpeedPercent.Value() + GetAttackSpeed(weapon);
  if (speed == 0) speed = 1;
  if (!weapon->HeroWeapon->AttackCondition()) return false;
  return weapon->GetPhaseCnt() > 1 ? AttackPhase(*weapon) : AttackNonePhase(*weapon, speed, ignoreCD);
}

bool CWeaponComp::AttackNonePhase(WeaponData& weapon, FP speed, bool ignoreCD) {
  if (!EntSelf->AllowMove()) return false;
  const int startTime = ignoreCD ? 0 : (100 / speed).Floor();  // ms: a tenth of the cooldown
  WeaponData& swing = IsInHandMode() && HandWeaponData() ? *HandWeaponData() : weapon;
  AttackAllFx(swing, startTime, weapon.IsCumulateWeapon() ? weapon.GetFxScaleByTime(EntSelf->CumulatedTime) : FP(1));
  const std::string_view state = EntSelf->AnimComp->AniFSMMachine->CurStateName();
  const bool moving = state == "Run" || state == "FowardSkill" || state == "BackSkill";
  ForceAnim(moving ? GetPlayer().GetMoveAttackStateName().c_str() : "Skill");
  weapon.isOnCD = true;
  weapon.SetCd(GetCD(&weapon));
  CostMP(&weapon);
  return true;
}

// Only starts the combo: its state plays the phases, and adds their hits (entity/melee_states.cpp).
bool CWeaponComp::AttackPhase(WeaponData& weapon) {
  if (!EntSelf->AllowMove()) return false;
  EntSelf->BlockMove(BlockReason::MeleeStrike, !weapon.IsAllowMove());
  ForceAnim("Skill");
  weapon.isOnCD = true;
  weapon.SetCd(GetCD(&weapon));
  CostMP(&weapon);
  return true;
}

std::vector<PhaseData> CWeaponComp::GetPhaseDatas(const WeaponData* weapon) const {
  if (!weapon || IsInHandMode() || !weapon->NearCfg || weapon->GetPhaseCnt() <= 1) return {};
  return PhaseData::ParseList(*weapon->NearCfg);
}

// Replaces the hits of the last swing by those of a new one, which begins in `startTime` ms.
void CWeaponComp::AttackAllFx(WeaponData& weapon, int startTime, FP scale) {
  const bool charged = EntSelf->CumulatedTime >= minChargeSeconds;
  if (charged) OnCumulateTriggerAttack(weapon);
  ClearHitInfos(weapon);
  const bool ownRow = charged && weapon.mCumulateAtkFxBean;  // it has an effect for charged swings
  AttackFx(weapon, {.fxBean = ownRow ? weapon.mCumulateAtkFxBean : weapon.mFxBean,
                    .startTime = startTime,
                    .duration = weapon.GetNonePhaseFxDuration(),
                    .scale = scale,
                    .isCumulateAtk = ownRow});
  for (std::size_t i = 0; i < weapon.MoreFxBean.size(); ++i) {
    const SwingFx& more = weapon.MoreFxBean[i];
    AttackFx(weapon, {.fxBean = more.row,
                      .startTime = startTime + more.delay,
                      .duration = more.duration,
                      .scale = scale,
                      .isCumulateAtk = ownRow,
                      .fxIdx = i + 1});
  }
}

void CWeaponComp::AttackFx(WeaponData& weapon, const SwingHit& swingHit) {
  const auto& [fxBean, startTime, duration, ownScale, isCumulateAtk, fxIdx] = swingHit;
  if (!fxBean) return Diagnostic::Error("【CWeaponComp】AttackFx fxBean == null");
  PlayAtkBodyEffect();
  const CAttributeBase& attribute = *EntSelf->DataEntity->attribute;
  const EffectShapeData shape(*fxBean);

  // The hit's scale, place and size. With bare hands, the hero's bonus for the range doesn't count.
  const FP wider = attribute.NearAttackRangeAddPercent.Value();
  const FP scale = !IsInHandMode() && wider > 0.001_fpf ? ownScale * (1 + wider) : ownScale;
  const WeaponData& swing = IsInHandMode() && HandWeaponData() ? *HandWeaponData() : weapon;
  const EffectShapeData* place = &shape;
  if (!NearData.empty()) {
    place = &NearData[fxIdx < NearData.size() ? fxIdx : 0];
  } else if (HandNearData) {
    place = HandNearData.get();
  }
  const EffectShapeData& size = isCumulateAtk && NearCumulateAtkData ? *NearCumulateAtkData
                                : IsInHandMode() && HandNearData     ? *HandNearData
                                                                     : shape;

  const auto hit = Make<SkillHitAction>();
  hit->AutoRelease = hit->ThroughEntity = true;
  hit->FxID = fxBean->iFxID;
  hit->ResistBullet = weapon.IsResistBullet();
  hit->ReboundBullet = swing.IsReboundBullet() && attribute.ReboundBullet.ValueCount() > 0;
  hit->offsetPos = place->offsetPos;
  hit->center = place->center;
  hit->hitEffectName = fxBean->sPath;
  hit->Scale = scale;
  hit->TargetMask = EffectEntity::Enemies;
  QVSkillEditor::SkillShapeNew area;
  area.shapeType = ShapeType(fxBean->iHurtShapeType);
  area.Width = size.width * scale;
  area.Height = size.height * scale;
  area.Radius = size.radius * scale;
  area.Angle = size.angle;
  hit->skillShape = SkillShape::CreateSkillShape(area).value_or(SkillShape());  // unknown: a mere point
  hit->hittedFxID = swing.GetHittedFxID();
  if (!IsInHandMode()) {
    hit->CritDebuffID = weapon.GetCritDebuffID();
    hit->DebuffID = std::max(weapon.GetDebuffID(), 0);
  }
  const FP start = mTimerSys->AliveTime() + FP(startTime) / 1000;
  weapon.skillData.push_back({.mStartTime = start, .mEndTime = start + FP(duration) / 1000, .mHitAction = hit});
}

// Starts and ends the hits of a swing that are due.
void CWeaponComp::UpdateWeaponDataAction(WeaponData& weapon) {
  const FP now = mTimerSys->AliveTime();
  const auto due = [now](FP& time) {
    if (time < 0 || now < time) return false;
    time = -1;
    return true;
  };
  for (std::size_t i = 0; i < weapon.skillData.size(); ++i) {
    const auto hit = weapon.skillData[i].mHitAction;
    if (due(weapon.skillData[i].mStartTime)) hit->Start(*EntSelf);
    // What a hit causes may have ended the whole swing.
    if (i >= weapon.skillData.size() || !due(weapon.skillData[i].mEndTime)) continue;
    hit->Stop(*EntSelf);
    std::erase_if(weapon.skillData, [&](const auto& entry) { return entry.mHitAction == hit; });
    --i;
  }
}

void CWeaponComp::ClearHitInfos(WeaponData& weapon) {
  for (const auto& entry : std::exchange(weapon.skillData, {})) entry.mHitAction->Stop(*EntSelf);
}

void CWeaponComp::PlayAtkBodyEffect() {
  const auto effects = CurData() ? CurData()->GetAttackBodyFx() : std::vector<std::string>();
  const auto id = effects.empty() ? std::nullopt : ParseInt(effects[0]);
  if (id) EntSelf->CreateEffectAutoRelease(*id, EntSelf->transform->GetRotation(), {}, 2000);  // ms
}

void CWeaponComp::NearAttackBullet(const ExtraBulletData& data, WeaponData& weapon) {
  if (data.AttackNumFireBullet > 0) {  // not with each swing
    if (++NearAttackFireBulletCounter < data.AttackNumFireBullet) return;
    NearAttackFireBulletCounter = 0;
  }
  const auto row = CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(data.BulletID);
  const int hitEffect = row ? row->iHittedEffectID : 0, n = data.BulletNum;
  const CustomTSTransform& at = *EntSelf->transform;
  const FP facing = MathUtils::getAngle(at.Forward());
  const FP first = FirstFanAngle(n, data.Angle);
  for (int i = 0; i < n; ++i) {
    const Rotation rot = n == 1 ? at.GetRotation() : Rotation::Euler(0, facing + first + data.Angle * i, 0);
    WorldMgr::Get()->WeaponCreateBullet(
        {.weapon = weapon, .player = GetPlayer(), .rot = rot, .hitEffectID = hitEffect, .bulletID = data.BulletID});
  }
}

// Throws the weapon's extra bullets after a long charge. Weapons with a combo have none.
void CWeaponComp::OnCumulateTriggerAttack(WeaponData& weapon) {
  if (!IsMainWeapon(&weapon) || weapon.GetPhaseCnt() != 1) return;
  if (!weapon.ReachCumulateMaxTime(EntSelf->CumulatedTime)) return;
  if (const auto bullets = weapon.GetExtraBulletOnCumulateFinish()) NearAttackBullet(*bullets, weapon);
}
