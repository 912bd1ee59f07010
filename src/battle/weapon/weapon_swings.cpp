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

// The main weapon attacks, if it is a melee weapon: a swing, or the clips and the charge that come before it.
bool CWeaponComp::StartMeleeAttack(WeaponData& weapon) {
  if (!CheckMP(&weapon)) return false;
  if (weapon.IsCumulateWeapon() && !weapon.isChargeEffectShown) ShowChargeEffect(weapon);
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
  // These bullets leave even if no swing follows: the hero may be unable to move, or the weapon calls a helper instead.
  if (const auto bullets = weapon->GetExtraBulletID()) ThrowBullets(*bullets, *weapon);
  const FP speed = GetFinalSpeed(weapon);
  if (!weapon->HeroWeapon->AttackCondition()) return false;
  return weapon->GetPhaseCnt() > 1 ? StartCombo(*weapon) : StartSwing(*weapon, speed, ignoreCD);
}

bool CWeaponComp::StartSwing(WeaponData& weapon, FP speed, bool ignoreCD) {
  if (!EntSelf->AllowMove()) return false;
  // A swing hits after a tenth of its cooldown, but at once if it ignores the cooldown.
  const int startTime = ignoreCD ? 0 : (100 / speed).Floor();  // ms
  const FP scale = weapon.IsCumulateWeapon() ? weapon.GetFxScaleByTime(EntSelf->CumulatedTime) : FP(1);
  WeaponData& striking = IsInHandMode() && BareHands() ? *BareHands() : weapon;
  AddSwingHits(striking, startTime, scale);
  // A blow that ignores the cooldown begins at once, and hurts in the next frame. A new press in that frame replaces it
  // only after it has hurt.
  if (ignoreCD) TickSwing(striking);
  const AniFSMMachine_entity& machine = *EntSelf->AnimComp->AniFSMMachine;
  const std::string_view state = machine.CurStateName();
  const bool isWalking = state == "Run" || state == "FowardSkill" || state == "BackSkill" ||
                         (machine.IsPreparing() && GetPlayer().Input.IsMove());
  ForceAnim(isWalking ? GetPlayer().GetMoveAttackStateName().c_str() : "Skill");
  weapon.isOnCD = true;
  weapon.SetCd(GetCD(&weapon));
  CostMP(&weapon);
  return true;
}

// Only starts the combo: its state plays the phases, and adds their hits (entity/melee_states.cpp).
bool CWeaponComp::StartCombo(WeaponData& weapon) {
  if (!EntSelf->AllowMove()) return false;
  if (!weapon.IsAllowMove()) EntSelf->BlockMove(BlockReason::MeleeStrike);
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

// Replaces the hits of the last swing by those of a new one, which begin in `startTime` ms.
void CWeaponComp::AddSwingHits(WeaponData& weapon, int startTime, FP scale) {
  constexpr FP shortestCharge = 0.1_fpf;  // s
  const bool isCharged = EntSelf->CumulatedTime >= shortestCharge;
  if (isCharged) ThrowBulletsOfLongCharge(weapon);
  ClearHitInfos(weapon);
  const bool hasChargedEffect = isCharged && weapon.chargedSwingFx;
  AttackFx(weapon, {.fx = hasChargedEffect ? weapon.chargedSwingFx : weapon.swingFx,
                    .startTime = startTime,
                    .duration = weapon.GetNonePhaseFxDuration(),
                    .scale = scale,
                    .isCharged = hasChargedEffect});
  for (std::size_t i = 0; i < weapon.moreSwingFx.size(); ++i) {
    const SwingFx& more = weapon.moreSwingFx[i];
    AttackFx(weapon, {.fx = more.row,
                      .startTime = startTime + more.delay,
                      .duration = more.duration,
                      .scale = scale,
                      .isCharged = hasChargedEffect,
                      .fxIndex = i + 1});
  }
}

void CWeaponComp::AttackFx(WeaponData& weapon, const SwingHit& swingHit) {
  const auto& fx = swingHit.fx;
  if (!fx) return Diagnostic::Error("【CWeaponComp】AttackFx fxBean == null");
  ShowSwingOnHero();
  const CAttributeBase& attribute = *EntSelf->DataEntity->attribute;
  const WeaponData& striking = IsInHandMode() && BareHands() ? *BareHands() : weapon;

  // The hero's bonus for the range doesn't count for his bare hands.
  const FP rangeBonus = attribute.NearAttackRangeAddPercent.Value();
  const bool isWidened = !IsInHandMode() && rangeBonus > 0.001_fpf;
  const FP scale = isWidened ? swingHit.scale * (1 + rangeBonus) : swingHit.scale;

  // Where the hit hurts. The place may come from another effect than the size: a combo has an effect for each hit, but
  // the places of the weapon's usual swing. The numbers in the tables are made for that.
  const EffectShapeData shape(*fx);
  const EffectShapeData* place = &shape;
  if (!swingShapes.empty()) {
    place = &swingShapes[swingHit.fxIndex < swingShapes.size() ? swingHit.fxIndex : 0];
  } else if (punchShape) {
    place = punchShape.get();
  }
  const EffectShapeData* size = &shape;
  if (swingHit.isCharged && chargedSwingShape) {
    size = chargedSwingShape.get();
  } else if (IsInHandMode() && punchShape) {
    size = punchShape.get();
  }

  // What the hit does.
  const auto hit = Make<SkillHitAction>();
  hit->AutoRelease = hit->ThroughEntity = true;
  hit->FxID = fx->iFxID;
  hit->ResistBullet = weapon.IsResistBullet();
  hit->ReboundBullet = striking.IsReboundBullet() && attribute.ReboundBullet.ValueCount() > 0;
  hit->offsetPos = place->offsetPos;
  hit->center = place->center;
  hit->hitEffectName = fx->sPath;
  hit->Scale = scale;
  hit->TargetMask = EffectEntity::Enemies;
  QVSkillEditor::SkillShapeNew area;
  area.shapeType = ShapeType(fx->iHurtShapeType);
  area.Width = size->width * scale;
  area.Height = size->height * scale;
  area.Radius = size->radius * scale;
  area.Angle = size->angle;
  hit->skillShape = SkillShape::CreateSkillShape(area).value_or(SkillShape());  // a capsule or an unknown type: a point
  hit->hittedFxID = striking.GetHittedFxID();
  if (!IsInHandMode()) {
    hit->CritDebuffID = weapon.GetCritDebuffID();
    hit->DebuffID = std::max(weapon.GetDebuffID(), 0);
  }

  // When it hits: TickSwing() waits for these times.
  const FP start = mTimerSys->AliveTime() + FP(swingHit.startTime) / 1000;
  const FP end = start + FP(swingHit.duration) / 1000;
  weapon.swingHits.push_back({.startTime = start, .endTime = end, .action = hit});
}

// Starts and ends the hits of a swing that are due.
void CWeaponComp::TickSwing(WeaponData& weapon) {
  const FP now = mTimerSys->AliveTime();
  const auto hasCome = [now](FP& time) {  // true only once for each time
    if (time < 0 || now < time) return false;
    time = -1;
    return true;
  };
  for (std::size_t i = 0; i < weapon.swingHits.size(); ++i) {
    const auto hit = weapon.swingHits[i].action;
    if (hasCome(weapon.swingHits[i].startTime)) hit->Start(*EntSelf);
    const bool swingHasEnded = i >= weapon.swingHits.size();  // by what the hit has caused
    if (swingHasEnded || !hasCome(weapon.swingHits[i].endTime)) continue;
    hit->Stop(*EntSelf);
    std::erase_if(weapon.swingHits, [&](const auto& entry) { return entry.action == hit; });
    --i;
  }
}

void CWeaponComp::ClearHitInfos(WeaponData& weapon) {
  for (const auto& entry : std::exchange(weapon.swingHits, {})) entry.action->Stop(*EntSelf);
}

void CWeaponComp::ShowSwingOnHero() {
  const auto effects = MainWeapon() ? MainWeapon()->GetAttackBodyFx() : std::vector<std::string>();
  const auto id = effects.empty() ? std::nullopt : ParseInt(effects[0]);
  if (id) EntSelf->CreateEffectAutoRelease(*id, EntSelf->transform->GetRotation(), {}, 2000);  // ms
}

void CWeaponComp::ThrowBullets(const ExtraBulletData& data, WeaponData& weapon) {
  if (data.AttackNumFireBullet > 0) {  // not with each swing
    if (++swingsSinceBullets < data.AttackNumFireBullet) return;
    swingsSinceBullets = 0;
  }
  const auto row = CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(data.BulletID);
  const int hitEffect = row ? row->iHittedEffectID : 0;
  const CustomTSTransform& transform = *EntSelf->transform;
  const FP firstAngle = MathUtils::getAngle(transform.Forward()) + FirstFanAngle(data.BulletNum, data.Angle);
  for (int i = 0; i < data.BulletNum; ++i) {
    const Rotation rot =
        data.BulletNum == 1 ? transform.GetRotation() : Rotation::Euler(0, firstAngle + data.Angle * i, 0);
    WorldMgr::Get()->WeaponCreateBullet(
        {.weapon = weapon, .player = GetPlayer(), .rot = rot, .hitEffectID = hitEffect, .bulletID = data.BulletID});
  }
}

// Throws the weapon's extra bullets after a long charge. Weapons with a combo have none.
void CWeaponComp::ThrowBulletsOfLongCharge(WeaponData& weapon) {
  if (!IsMainWeapon(&weapon) || weapon.GetPhaseCnt() != 1) return;
  if (!weapon.ReachCumulateMaxTime(EntSelf->CumulatedTime)) return;
  if (const auto bullets = weapon.GetExtraBulletOnCumulateFinish()) ThrowBullets(*bullets, weapon);
}
