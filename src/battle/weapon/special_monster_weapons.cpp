// Weapons of monsters that do more than to fire a volley: fans, rings and bursts, and leaps before them.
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

// From left to right, all at once. Angles in tenths of degrees.
template <int count, int first = 0, int step = 0>
class WpObj_Fan : public WpObj_Base {
  void OnAttack() override {
    for (int i = 0; i < count; ++i) BulletCreater().CreateBulletOneInternal({}, FP(first + step * i) / 10);
  }
};

class WpObj_12000301 : public WpObj_Base {  // straight ahead, without spread and at nobody
  void OnAttack() override { BulletCreater().CreateBulletOne(); }
};

// --- leaps

class WpObj_Leap : public WpObj_SprintBase {  // jumps over whatever is in the way
 public:
  WpObj_Leap() {
    distance = 4;
    updatetime = 0.2_fpf;
  }

 protected:
  void OnUnLoad() override {
    WpObj_SprintBase::OnUnLoad();
    Land();
  }
  void OnAttackStartEnd() override {
    WpObj_SprintBase::OnAttackStartEnd();
    Land();
  }
  // As far as the room reaches.
  TSVector FindEnd(TSVector start, TSVector heading) override {
    const CRoomInstance* const room = CMapMgr::Get()->GetEntityRoomInstance(EntSelf);
    const auto leaves = [&](TSVector end) { return room && !room->IsInside(end, 0.75_fp); };
    FP length = distance;
    while (length > 0 && leaves(start + heading * length)) length -= 0.5_fp;
    return start + heading * Max(length, 0);
  }
  void Advance(TSVector step, FP percent) override {
    constexpr int arc = 100025, height = 3;
    const TSVector place = EntSelf->Position() + step;
    const FP share = CDTMgr::Instance().DT_Curve_Curve.GetCurve(arc).SampleFP(percent);
    inAir = true;
    EntSelf->SetPosition({place.x, share * height, place.z});
    if (percent == 1) Land();
  }

 private:
  void Land() {
    if (std::exchange(inAir, false) && !EntSelf->IsDisposed()) CMapMgr::Get()->PutOnFreeCell(*EntSelf);
  }
  bool inAir = false;
};

class WpObj_10110207 : public WpObj_Leap {
  void OnAttack() override {
    for (const int angle : {-45, 0, 45}) BulletCreater().CreateBulletOneInternal({}, angle);
  }
};

// --- one after another

// The weapon may have been changed by then. Who lies dying still fires.
void FireLater(WpObj_Base& weapon, int frames, std::function<void()> fire) {
  TimerSystem::Get()->AddDelayToTrrgger(
      [weapon = Ref(&weapon), owner = Ref(weapon.EntSelf), fire = std::move(fire)](FP) {
        if (!owner->IsDeleate() && !owner->IsDisposed()) fire();
      },
      LogicFrameDeltaFP * frames);
}

class WpObj_14000301 : public WpObj_Base {  // a ring around him, which flies apart
  void OnAttack() override {
    if (!EntTarget) return;
    for (int i = 0; i < 36; ++i) {
      constexpr int radius = 2;
      const int angle = 15 * i;
      FireLater(*this, i, [this, place = TSVector{radius * Cos(angle), 0, radius * Sin(angle)}] {
        if (EntSelf->IsDead()) return;
        const auto bullet = BulletCreater().CreateBulletOneInternal(place);
        bullet->direction = bullet->Position() - EntSelf->Position();
      });
    }
  }
};

class WpObj_14000401 : public WpObj_Base {  // four, wherever they go
  void OnAttack() override {
    for (int i = 0; i < 4; ++i) {
      const FP angle = RandomMgr::Get().Range(-22.5_fp, 22.5_fp);
      FireLater(*this, i, [this, angle] { BulletCreater().CreateBulletOneInternal({}, angle); });
    }
  }
};

}  // namespace

void ListWeaponObjects(Classes<WpObj_Base>& classes) {
  classes.Add<WpObj_Fan<1>>(130003);
  classes.Add<WpObj_Fan<1>>(130006);
  classes.Add<WpObj_10110207>(10110207);
  classes.Add<WpObj_Fan<3, -450, 450>>(10110401);
  classes.Add<WpObj_Fan<5, 0, 720>>(10110701);
  classes.Add<WpObj_Leap>(10210701);
  classes.Add<WpObj_Base>(10210901);
  classes.Add<WpObj_SprintBase>(10610501);
  for (const int id : {11000201, 11000301, 11000401, 13000501}) classes.Add<WpObj_Fan<3, -200, 200>>(id);
  classes.Add<WpObj_12000301>(12000301);
  classes.Add<WpObj_Fan<16, -225, 225>>(13000201);
  classes.Add<WpObj_Fan<5, 0, 720>>(13000401);
  classes.Add<WpObj_14000301>(14000301);
  classes.Add<WpObj_14000401>(14000401);
}
