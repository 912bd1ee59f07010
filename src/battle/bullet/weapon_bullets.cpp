// Bullets of heroes' weapons that do more than their kind.
#include <map>

#include "battle/bullet/bullet_kinds.h"
#include "battle/entity/entity.h"
#include "battle/world/entity_classes.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "platform/text.h"

namespace {

class Bullet1090001 : public BulletLaser {
  int MaxReachWallCnt() const override { return 1; }
  int MaxSubBulletCnt() const override { return 1; }
  bool CustomRotate() const override { return true; }
  FP LaunchHeight() const override { return 0.5_fp; }
};

// Hurts whoever stays in it again and again, or gives him its debuff when it has no attack.
class Bullet1090101 : public BulletBaseEntity {
  void OnInitialize() override {
    m_AtkRate = ParseFP(WeaponCfg->sAttackSpeed);
    m_AtkEntList.clear();
  }
  void HurtTouched(IAttackable& target, const CustomTSCollision& col) override {
    m_AtkEntList[col.Entity()->ID] = mWorldMgr->CurTime();
    TrigHurt(target);
  }
  void OnCustomCollisionStay(const CustomTSCollision& col) override {
    auto* const living = col.EntityAs<Entity>();
    if (!enableCol || !living) return;
    const auto hurt = m_AtkEntList.find(living->ID);
    // Only a target that HurtTouched() has recorded is hurt again, and only after more than the
    // whole interval: with a rate of 0.5 and a hurt at 2.0 s, 2.5 s is still too early.
    if (hurt == m_AtkEntList.end() || mWorldMgr->CurTime() - hurt->second <= m_AtkRate) return;
    hurt->second = mWorldMgr->CurTime();
    TrigHurt(*living);
    EndOnTouched(*living);
  }
  // With the time forgotten, staying inside hurts again only after a new HurtTouched().
  void OnCustomCollisionExit(const CustomTSCollision& col) override {
    if (const BaseEntity* const entity = col.Entity()) m_AtkEntList.erase(entity->ID);
  }
  // Both the first touch and the repeats come through here, so a weapon with an attack below 1
  // sends its debuff at the same rhythm.
  void TrigHurt(IAttackable& target, FP extraCritRate = 0, int extraHurt = 0) override {
    if (WeaponCfg->iAttack >= 1) return BulletBaseEntity::TrigHurt(target, extraCritRate, extraHurt);
    mWorldMgr->SendBuff(dynamic_cast<Entity*>(&target), EntityOwn.Get(), WeaponCfg->iDebuffID, GetBuffArgs());
  }

  FP m_AtkRate;                    // s between two hurts
  std::map<int, FP> m_AtkEntList;  // when each was hurt last
};

// The nearer, the worse: up to three times the hurt and the debuff.
class Bullet1090301 : public BulletBaseEntity {
  void HurtTouched(IAttackable& target, const CustomTSCollision& col) override {
    const auto shape = CDTMgr::SpliteStrToInt(WeaponCfg->sHurtShapeParam, '|');
    const FP radius = WeaponCfg->iHurtShapeType != 0 && shape.size() >= 3 ? FP(shape[2]) / 1000 : FP(0);
    // Roughly the gap between the surfaces: the distance minus the third shape number in
    // thousandths and the target's half width. Distance 4, 1500 and a capsule of radius 0.5 leave
    // 2, so times is 2. When they overlap, d is below 0 and times is 3.
    FP d = col.Entity()->Position().DistanceTo(Position()) - radius;
    if (const auto* const box = col.gameObject->GetComponent<CustomTSBoxCollider>()) {
      d -= box->Size().x / 2;
    } else if (const auto* const capsule = col.gameObject->GetComponent<CustomTSCapsuleCollider>()) {
      d -= capsule->Radius();
    }
    const int times = d <= 1 ? 3 : d <= 2 ? 2 : 1;
    // The extra hurt covers just the additional shares: with an attack of 40 and times 3 it is 80.
    TrigHurt(target, 0, WeaponCfg->iAttack * (times - 1));
    for (int i = 0; i < times; ++i) {
      mWorldMgr->SendBuff(dynamic_cast<Entity*>(&target), EntityOwn.Get(), WeaponCfg->iDebuffID, GetBuffArgs());
    }
  }
};

}  // namespace

void ListWeaponBullets(EntityClasses& classes) {
  classes.Add<Bullet1090001>(1090001);
  classes.Add<Bullet1090101>(1090101);
  // Two IDs share a class, which reads its rate, attack and debuff from WeaponCfg instead of
  // testing the ID.
  classes.Add<Bullet1090101>(1090201);
  classes.Add<Bullet1090301>(1090301);
  classes.Add<Bullet1090301>(1090501);
}
