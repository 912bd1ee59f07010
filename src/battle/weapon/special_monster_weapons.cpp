// Weapons of monsters that do more than fire a plain volley: fans, rings and bursts, and leaps during the wind-up. The
// list at the end has the id of each one.
#include <functional>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "config/tables.h"
#include "config/tables/curves.h"

namespace {

// Several bullets at once. The angles are in tenths of a degree, since a template takes no fractions: 200 is 20
// degrees. firstAngle: from the owner's heading to the first bullet, to the right. step: from each bullet to the next
// one.
template <int bulletCount, int firstAngle = 0, int step = 0>
class FanWeapon : public MonsterWeapon {  // old name: WpObj_Fan
  void OnAttack() override {
    for (int i = 0; i < bulletCount; ++i) BulletCreater().CreateBulletOneInternal({}, FP(firstAngle + step * i) / 10);
  }
};
using SingleShot = FanWeapon<1>;
using NarrowFan = FanWeapon<3, -200, 200>;
using WideFan = FanWeapon<3, -450, 450>;
using Star = FanWeapon<5, 0, 720>;      // to all sides
using Ring = FanWeapon<16, -225, 225>;  // the same, with more bullets

// old name: WpObj_12000301
class ExactShot : public MonsterWeapon {  // a bullet straight ahead, without spread and target
  void OnAttack() override { BulletCreater().CreateBulletOne(); }
};

// --- leaps

// old name: WpObj_Leap
class LeapingWeapon : public DashingWeapon {  // its owner jumps forward over obstacles, and then fires a volley
 public:
  LeapingWeapon() {
    distance = 4;
    updatetime = 0.2_fpf;
  }

 protected:
  void OnUnLoad() override {  // by a stun, for example
    DashingWeapon::OnUnLoad();
    Land();
  }
  void OnAttackStartEnd() override {
    DashingWeapon::OnAttackStartEnd();
    Land();
  }
  // The leap is shortened by half a metre at a time until it ends inside the room.
  TSVector FindDashEnd(TSVector start, TSVector heading) override {
    constexpr FP distanceFromWall = 0.75_fp;  // m
    const CRoomInstance* const room = CMapMgr::Get()->GetEntityRoomInstance(EntSelf);
    const auto isOutside = [&](TSVector end) { return room && !room->IsInsideWalls(end, distanceFromWall); };
    FP length = distance;
    while (length > 0 && isOutside(start + heading * length)) length -= 0.5_fp;
    return start + heading * length;
  }
  void Advance(TSVector step, FP progress) override {
    constexpr int arcCurve = 100025;  // a curve of the game's data: 0 at both ends, and 1 at the top
    constexpr int height = 3;         // m
    const TSVector place = EntSelf->Position() + step;
    const FP y = CDTMgr::Instance().DT_Curve_Curve.GetCurve(arcCurve).SampleFP(progress) * height;
    inAir = true;
    EntSelf->SetPosition({place.x, y, place.z});
    if (progress == 1) Land();
  }

 private:
  // Puts the owner on the ground, beside an obstacle if he would stand in one.
  void Land() {
    if (std::exchange(inAir, false) && !EntSelf->IsDisposed()) CMapMgr::Get()->PutOnFreeCell(*EntSelf);
  }
  bool inAir = false;
};

// old name: WpObj_10110207
class LeapAndFan : public LeapingWeapon {  // a leap, and then a fan of three
  void OnAttack() override {
    for (const int angle : {-45, 0, 45}) BulletCreater().CreateBulletOneInternal({}, angle);
  }
};

// --- one after another

// Fires in so many frames, also if the owner has another weapon by then, or is dying. An owner who has been removed no
// longer fires.
void FireLater(MonsterWeapon& weapon, int frames, std::function<void()> fire) {
  TimerSystem::Get()->AddDelayToTrrgger(
      [weapon = Ref(&weapon), owner = Ref(weapon.EntSelf), fire = std::move(fire)](FP) {
        if (!owner->IsRemoved()) fire();
      },
      LogicFrameDeltaFP * frames);
}

// A ring of bullets around the owner, one in each frame. They fly away from the owner, whose death stops the rest.
class SpiralVolley : public MonsterWeapon {  // old name: WpObj_14000301
  void OnAttack() override {
    constexpr int bulletCount = 36, degreesApart = 15;  // one and a half times around
    constexpr int radius = 2;                           // m
    if (!EntTarget) return;
    for (int i = 0; i < bulletCount; ++i) {
      const int angle = degreesApart * i;
      FireLater(*this, i, [this, place = TSVector{radius * Cos(angle), 0, radius * Sin(angle)}] {
        if (EntSelf->IsDead()) return;
        const auto bullet = BulletCreater().CreateBulletOneInternal(place);
        bullet->direction = bullet->Position() - EntSelf->Position();
      });
    }
  }
};

// old name: WpObj_14000401
class ScatteredBurst : public MonsterWeapon {  // four bullets, one in each frame, in random directions
  void OnAttack() override {
    for (int i = 0; i < 4; ++i) {
      const FP angle = RandomMgr::Get().Range(-22.5_fp, 22.5_fp);
      FireLater(*this, i, [this, angle] { BulletCreater().CreateBulletOneInternal({}, angle); });
    }
  }
};

}  // namespace

void RegisterWeaponObjects(Classes<MonsterWeapon>& classes) {
  for (const int id : {130003, 130006}) classes.Add<SingleShot>(id);
  classes.Add<LeapAndFan>(10110207);
  classes.Add<WideFan>(10110401);
  classes.Add<Star>(10110701);
  classes.Add<LeapingWeapon>(10210701);
  classes.Add<MonsterWeapon>(10210901);  // fires a plain volley
  classes.Add<DashingWeapon>(10610501);
  for (const int id : {11000201, 11000301, 11000401, 13000501}) classes.Add<NarrowFan>(id);
  classes.Add<ExactShot>(12000301);
  classes.Add<Ring>(13000201);
  classes.Add<Star>(13000401);
  classes.Add<SpiralVolley>(14000301);
  classes.Add<ScatteredBurst>(14000401);
}
