// What a gun does with a shot, by the attack type of its row: volleys, fans and rings of bullets, hits without a
// bullet, and bullets from the sky.
#include <algorithm>

#include "battle/bullet/ballistic_kinds.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_creater.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/skill/skill_util.h"
#include "battle/weapon/hero_weapon.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/bullets.h"

namespace {

constexpr FP secondsBetweenShots = 0.1_fpf;  // s, of shots that repeat

// `angle` as MathUtils::getAngle returns it: 0 is +z, and 90 is +x.
Rotation Heading(FP angle) { return Rotation::Euler(0, angle, 0); }

}  // namespace

// The action also runs if the hero has lost the weapon by then, but not in another map. What it fires has the charge of
// this moment: by then, he may charge the next shot.
void HeroGun::Later(FP delay, std::function<void()> action) {
  TimerSystem::Get()->AddDelayToTrrgger(
      [this, keepsAlive = Ref<WeaponData>(weapon), map = CMapMgr::Get()->CurMapIndex,
       charged = player->LastCumulatedTime, action = std::move(action)](FP) {
        if (!player || CMapMgr::Get()->CurMapIndex != map) return;
        const FP chargedSince = std::exchange(player->LastCumulatedTime, charged);
        action();
        player->LastCumulatedTime = chargedSince;
      },
      delay);
}

void HeroGun::OnPickUp() {
  for (std::size_t i = 0; i < CreatedBullets.size(); ++i) CreatedBullets[i]->OnWeaponPickUp();
}

void HeroGun::OnLost() {
  HeroWeapon::OnLost();
  for (std::size_t i = 0; i < CreatedBullets.size(); ++i) CreatedBullets[i]->OnWeaponBeThrow();
}

void HeroGun::OnChosen() {
  if (weapon->GetPickWeaponAttack()) Attack();  // some guns fire when the player changes to them
}

void HeroGun::OnAttack() {
  CWeaponComp& comp = *player->WeaponComp;
  switch (weapon->GetRemoteAttackType()) {
    case WeaponRemoteAttackType::Bullet:
    case WeaponRemoteAttackType::Boomerang:
      ChooseBullets();
      bulletsOfLastAttack = weapon->BulletsPerShot();
      FireVolley(bulletsOfLastAttack);
      weapon->UpdateCumulateVal(weapon->GetBulletNum());  // a shot without a charge has the usual number of bullets
      break;
    case WeaponRemoteAttackType::Magic: AttackMagic(); break;
    case WeaponRemoteAttackType::CumulateBulletNotAttack:  // fires all stored bullets
      bulletsOfLastAttack = std::max(weapon->CumulateVal, 1);
      FireVolley(bulletsOfLastAttack);
      comp.SetCumulateInfo(*weapon, 1);  // one bullet is always stored
      break;
    case WeaponRemoteAttackType::CummulateBulletAttack: AttackCumulate(); break;
    case WeaponRemoteAttackType::CustomBullets: AttackListedBullets(); break;
    case WeaponRemoteAttackType::CumulateBulletNotAttack_OnceOne:  // uses up one stored shot
      bulletsOfLastAttack = 0;
      if (weapon->CumulateVal < 1) break;
      bulletsOfLastAttack = weapon->BulletsPerShot();
      FireVolley(bulletsOfLastAttack);
      comp.SetCumulateInfo(*weapon, weapon->CumulateVal - 1);
      break;
    case WeaponRemoteAttackType::CenterSeparateBullet: AttackRing(); break;
    case WeaponRemoteAttackType::CenterAroundCumulate: AttackCustom(); break;  // the weapon's class decides
    case WeaponRemoteAttackType::SpecialAction:
      if (weapon->IsInvisibleWeapon()) player->SetInvisible();
      break;
    case WeaponRemoteAttackType::CallBullet:
      PlayCastEffect();
      AttackCallBullets();
      break;
  }
}

ShotOrigin HeroGun::GetShotOrigin() const {
  const CustomTSTransform& transform = *player->transform;
  return {transform.Right(), transform.Up(), transform.Forward(), transform.Position()};
}

FP HeroGun::GetAngleOffset(int index) const {
  const auto& attribute = *player->DataEntity->attribute;
  const FP reduction = weapon->GetDecRandAngleByTime(player->LastCumulatedTime);  // a charge makes him aim better
  const auto bullet = CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(weapon->GetBulletID(index));
  const FP base = bullet ? ParseFP(bullet->sRandomAngle) : FP(0);
  FP spread = Max(base + attribute.HitOffset.ValueCount() - reduction, 0);
  const FP accuracy = Min(attribute.AccuracyAddPercent.Value(), 1);
  if (accuracy > 0) spread = Max(spread - spread * accuracy, 0);
  return RandomMgr::Get().Range(-spread, spread);
}

// How far beside its path a bullet still hits.
static FP BulletRadius(const TWeapon_weapon& bullet) {
  if (bullet.iBallistic == BulletMover::eRaycast) return 0;  // its ray is thin
  const auto shape = CellNumbers(bullet.sHurtShapeParam, '|');
  if (bullet.iHurtShapeType == 0 || shape.empty()) return 0.5_fp;  // BaseEntity gives it a capsule of this radius
  constexpr int box = 2;
  const FP size = FP(shape[0]) / 1000;  // the width of a box, or the radius of a capsule
  return bullet.iHurtShapeType == box ? size / 2 : size;
}

// A fan with an even number of bullets has none in its middle, and passes a distant target on both sides. Then it is
// turned by half a step, so that one bullet flies straight to the target.
static FP TurnToDistantTarget(Player& player, int count, FP step, FP bulletRadius) {
  const Entity* const target = player.AttackTarget();
  if (!target || count % 2 != 0) return 0;
  const FP halfStep = step / 2, aside = player.Position().DistanceTo(target->Position()) * Sin(halfStep);
  return aside > target->GetRadius() + bulletRadius ? halfStep : FP(0);
}

void HeroGun::FireVolley(int bulletNum) {
  const ShotOrigin origin = GetShotOrigin();
  const auto& attribute = *player->DataEntity->attribute;
  int count = bulletNum;
  if (weapon->GetSubType() == WeaponSubType::Cast) count += int(attribute.CastNumAdd.ValueCount());
  count = weapon->AddSideBullets(count);
  fanStep = usualFanStep;

  if (count == 1) {  // no series, so Bullet_Continue adds nothing
    const FP spread = GetAngleOffset(0);
    FireBullet(origin, {.rot = Heading(MathUtils::getAngle(origin.forward) + spread)});
  } else {
    const int interval = weapon->GetBulletInterval();
    const bool isShuffled = weapon->IsRandomOrder();
    if (isShuffled && interval > 0) fanStep = 0;  // one after another, in one direction
    const FP bulletRadius = firstBulletRow ? BulletRadius(*firstBulletRow) : FP(0);
    const FP startAngle = FirstFanAngle(count, fanStep) + TurnToDistantTarget(*player, count, fanStep, bulletRadius);
    if (interval > 0) count += int(attribute.Bullet_Continue.Value());  // these fly to the right of the fan

    std::vector<int> freePlaces;  // in the fan, from left to right
    for (int place = 0; place < count; ++place) freePlaces.push_back(place);
    for (int i = 0; i < count; ++i) {
      int place = i;
      // The bullets take their places in a random order. If all fly in one direction, the place still decides where a
      // bullet starts.
      if (isShuffled) {
        const auto drawn = freePlaces.begin() + RandomMgr::Get().Range(0, count - i);
        place = *drawn;
        freePlaces.erase(drawn);
      }
      const FanBullet bullet{.startAngle = startAngle, .index = place, .showEff = i == 0};
      if (interval <= 0) {
        FireFanBullet(origin, bullet);
      } else {
        Later(FP(i * interval) / 1000, [=, this] { FireFanBullet(origin, bullet); });
      }
    }
  }
  player->LastCumulatedTime = 0;  // the charge is used up
}

void HeroGun::FireFanBullet(const ShotOrigin& origin, const FanBullet& bullet) {
  const FP spread = GetAngleOffset(0);  // that of the weapon's first bullet counts for all
  const FP angle = MathUtils::getAngle(origin.forward) + bullet.startAngle + fanStep * bullet.index + spread;
  FireBullet(origin,
             {.rot = Heading(angle), .index = bullet.index, .showEff = bullet.showEff, .onCreate = bullet.onCreate});
}

Ref<BulletBaseEntity> HeroGun::MakeBullet(const ShotOrigin& origin, const Bullet& bullet) {
  auto made = WorldMgr::Get()->WeaponCreateBullet({.weapon = *weapon,
                                                   .player = *player,
                                                   .rot = bullet.rot,
                                                   .from = origin,
                                                   .showEffect = bullet.showEff,
                                                   .hitEffectID = bullet.hitEffectID.value_or(FirstBulletHitEffect()),
                                                   .index = bullet.index,
                                                   .bulletID = bullet.customBulletID,
                                                   .bullets = &volleyBullets});
  if (made && RecordBullets()) CreatedBullets.push_back(made);
  if (made && bullet.onCreate) bullet.onCreate(*made);
  return made;
}

void HeroGun::FireBullet(const ShotOrigin& origin, const Bullet& bullet) {
  if (player->IsContinusAttackState) return;  // a laser beam burns
  MakeBullet(origin, bullet);
  if (!weapon->EnableContinue()) return;
  const int64_t repeats = player->DataEntity->attribute->Bullet_QuickShoot.ValueCount();
  for (int i = 1; i <= repeats; ++i) {
    Later(secondsBetweenShots * i, [=, this] { MakeBullet(origin, bullet); });
  }
}

Ref<BulletBaseEntity> HeroGun::FireSingleBullet(const Bullet& bullet) {
  return player->IsContinusAttackState ? nullptr : MakeBullet(GetShotOrigin(), bullet);
}

// --- the types of attack

void HeroGun::PlayCastEffect() { player->PlayEffectAhead(weapon->GetMagicCastFxID(), 0.5_fp); }

int GetMulTargetHurt(std::string_view sMultipleTargetAttact, int targetNum) {
  for (const auto& entry : CellEntries(sMultipleTargetAttact, 2)) {
    const int leastTargets = entry[0], damage = entry[1];
    if (targetNum >= leastTargets) return damage;
  }
  return 0;
}

// Hits the nearest enemies at once.
void HeroGun::AttackMagic() {
  PlayCastEffect();
  WorldMgr& world = *WorldMgr::Get();
  const auto targets = EnemiesInRange();
  const std::size_t count = std::min(std::size_t(std::max(weapon->GetMaxAttackNum(), 0)), targets.size());
  BulletHurtArgs hurt{.HittedFxID = FirstBulletHitEffect()};
  if (firstBulletRow) hurt.baseDamage = GetMulTargetHurt(firstBulletRow->sMultipleTargetAttact, int(count));
  for (std::size_t i = 0; i < count; ++i) world.TrigBulletHurt(*player, *targets[i], hurt);
}

// Each shot adds 1 to the charge. With a full charge, one special bullet leaves instead, and the charge starts again.
void HeroGun::AttackCumulate() {
  const auto data = weapon->chargeByShooting;
  if (!data) return;
  CWeaponComp& comp = *player->WeaponComp;
  const bool isFullyCharged = weapon->CumulateVal >= data->GridNum;
  if (isFullyCharged) {
    bulletsOfLastAttack = 1;
    FireSingleBullet({.rot = player->transform->GetRotation(), .customBulletID = data->FullBulletID});
    comp.SetCumulateInfoByCumulateAttack(*weapon, 1);
    return;
  }
  bulletsOfLastAttack = data->BulletNumOnce + int(player->DataEntity->attribute->Bullet_Continue.ValueCount());
  for (int i = 0; i < bulletsOfLastAttack; ++i) {
    Later(secondsBetweenShots * i, [this] { FireSingleBullet({.rot = player->transform->GetRotation()}); });
  }
  comp.SetCumulateInfoByCumulateAttack(*weapon, weapon->CumulateVal + 1);
}

// A fan of different bullets. The weapon's row lists their ids: "9900001|9900002".
void HeroGun::AttackListedBullets() {
  bulletsOfLastAttack = weapon->BulletsPerShot();
  const auto ids = CellNumbers(weapon->GetAttackExtraParam(), '|');
  const FP step = usualFanStep, firstAngle = FirstFanAngle(bulletsOfLastAttack, step);
  const int64_t count = bulletsOfLastAttack + player->DataEntity->attribute->Bullet_Continue.ValueCount();
  for (int i = 0; i < count && std::size_t(i) < ids.size(); ++i) {  // no more than there are ids
    const int id = ids[std::size_t(i)];
    const auto row = CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(id);
    const FP angle = MathUtils::getAngle(player->transform->Forward()) + firstAngle + step * i;
    FireSingleBullet({.rot = Heading(angle), .customBulletID = id, .hitEffectID = row ? row->iHittedEffectID : 0});
  }
}

// Bullets in all directions.
void HeroGun::AttackRing() {
  const int count = weapon->BulletsPerShot() + int(player->DataEntity->attribute->Bullet_Continue.ValueCount());
  if (count <= 0) return;                                // a step of 360 degrees / 0 would be no number
  const FP step = FP::FromFloat(360.0f / float(count));  // a float: FP(360) / count would differ in the last bits
  for (int i = 0; i < count; ++i) {
    FireSingleBullet({.rot = Heading(MathUtils::getAngle(player->transform->Forward()) + step * i)});
  }
}

// Random places on the ground, each 3 m from the centre.
static std::vector<TSVector> DrawPlacesAround(TSVector center, int count) {
  constexpr int distance = 3;
  std::vector<TSVector> places;
  RandomMgr& random = RandomMgr::Get();
  for (int i = 0; i < count; ++i) {
    const int signX = random.Range(FP(-1), FP(1)) > 0 ? 1 : -1;
    const int signZ = random.Range(FP(-1), FP(1)) > 0 ? 1 : -1;
    const int x = random.Range(1, 1000);
    const int z = random.Range(1, 1000);
    places.push_back(center + TSVector{signX * x, 0, signZ * z}.Normalized() * distance);
  }
  return places;
}

// Bullets fly down from one point in the sky to places around the nearest enemy. Without an enemy, they come down as
// far ahead as the weapon reaches.
void HeroGun::AttackCallBullets() {
  const int count = weapon->BulletsPerShot();
  const FP range = weapon->GetAttackRange();
  const auto enemies = EnemiesInRange();
  const TSVector center =
      enemies.empty() ? player->Position() + player->GetOffsetPos({0, 0, range}) : enemies[0]->Position();
  const TSVector sky = center + TSVector{8, 8, 0};  // 8 m high, and as far to the side
  const std::vector<TSVector> places = DrawPlacesAround(center, count);
  constexpr int warningFx = 8100005;
  for (const TSVector& ground : places) ShowEffect(warningFx, ground);
  for (int i = 0; i < count; ++i) {
    const TSVector ground = places[std::size_t(i)];
    Later(secondsBetweenShots * i, [=, this] {
      const auto bullet = WorldMgr::Get()->BulletCreater().GenerateBullet(
          {.EntSelf = player.Get(), .BulletID = firstBulletID, .pos = sky});
      if (!bullet) return;
      bullet->SetPosition(sky);
      bullet->SetEndPos(ground);
    });
  }
}

void HeroGun::ShowEffect(int fxID, TSVector at) {
  constexpr int duration = 2000;  // ms
  WorldMgr::Get()->CreateEffect<PureEffectEntity>(
      {.pos = at, .effPath = CSkillUtil::EffectPath(fxID), .caller = player.Get(), .AutoDeletLogic = duration});
}

std::vector<Ref<Entity>> HeroGun::EnemiesInRange() const {
  return WorldMgr::Get()->GetRoundMonstersByPos(player->Position(), weapon->GetAttackRange(), nullptr);
}

int HeroGun::FirstBulletHitEffect() const { return firstBulletRow ? firstBulletRow->iHittedEffectID : 0; }
