// Boss 150008 and his five skills: rings that spiral out, monsters whom he calls, a burst, a bullet that splits, and a
// flight through the room.
#include "battle/ai/patterns/shots.h"
#include "battle/ai/patterns/summons.h"
#include "battle/ai/patterns/vanishing.h"
#include "battle/ai/patterns/volleys.h"
#include "battle/ai/trees/boss_phases.h"
#include "battle/bullet/splitting_bullets.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/entity.h"
#include "battle/entity/facing.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"

using enum EAIBehaviorState;

namespace {

// --- bullets

class Bullet15000801 : public BulletBaseEntity {  // circles farther and farther out, around where its owner stood
 public:
  bool RotateDir = true;  // to the right. Whoever makes it sets this

  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    if (EntityOwn) m_CenterPos = {EntityOwn->Position().x, 1, EntityOwn->Position().z};
    m_oldPos = transform->Forward();
  }
  void OnMove() override {}
  void FrameTick() override {
    BulletBaseEntity::FrameTick();
    if (IsDisposed()) return;
    m_oldPos = Rotation::Euler(0, RotateDir ? 2 : -2, 0) * m_oldPos;
    SetPosition(m_CenterPos + m_oldPos);
    m_oldPos += m_oldPos.Normalized() * 0.2_fp;
  }

 private:
  TSVector m_CenterPos, m_oldPos;  // the second from the first
};

class Bullet15000804 : public BulletDivide {  // sooner, and wider apart
  FP Divide() const override { return 0.35_fp; }
  void OnInitialize() override {
    BulletDivide::OnInitialize();
    offsetAngle = 20;
  }
};

// Wanders unseen from place to place, and tells its owner where that has ended.
class Bullet15000805 : public BulletBaseEntity {
  void OnBindPhysics(int) override {}
  void OnMove() override {}
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    m_TargetPosition = Position();
  }
  void FrameTick() override {
    BulletBaseEntity::FrameTick();
    if (IsDisposed()) return;
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (room && Position().DistanceTo(m_TargetPosition) < 0.5_fp) {
      m_TargetPosition = room->RandomPositionInRoom(2);
      m_MoveDir = (m_TargetPosition - Position()).Normalized();
      transform->LookAt(m_TargetPosition);
    }
    const FP left = Position().DistanceTo(m_TargetPosition);  // or a fast one would fly on, out of the room
    SetPosition(Position() + m_MoveDir * Min(MoveSpd / 15, left));
  }
  void OnDispose() override {
    if (EntityOwn) EntityOwn->DispatchEvent(EntityEvent::BulletDestory, 0, {Position(), transform->GetRotation()});
    BulletBaseEntity::OnDispose();
  }
  TSVector m_TargetPosition, m_MoveDir;
};

// --- skills

struct AIBehavior_move15000801 : AIBehavior_told {  // three rings, the second turning the other way
  using AIBehavior_told::AIBehavior_told;
  Routine Run() override {
    TakeUp(15000801);
    Turning().RotateUpdate(Target());
    PlayAttackAnimation();
    for (Rotate(); !isRotateFinish; Rotate()) co_await NextFrame();
    for (const bool toTheRight : {true, false, true}) {
      for (int frame = 0; frame < 8; ++frame) co_await NextFrame();  // half a second
      for (int i = 0; i < 8; ++i) {
        const auto made = ShootAimed(TSVector::up, 45 * i);
        if (auto* const bullet = dynamic_cast<Bullet15000801*>(made.Get())) bullet->RotateDir = toTheRight;
      }
    }
    co_await NextFrame();
  }
};

struct AIBehavior_move15000803 : AIBehavior_move15000602 {
  explicit AIBehavior_move15000803(::Entity& entity) : AIBehavior_move15000602(entity, 15000803, 24) {}
  void Fire() override {
    const int angle = RandomMgr::Get().Range(-45, 45);
    ShootAimed(TSVector::up, angle);
  }
};

struct AIBehavior_move15000804 : AIBehvaior_move13001501 {  // ends with its last bullet
  explicit AIBehavior_move15000804(::Entity& entity) : AIBehvaior_move13001501(entity, 15000804, 8) {}
  EAIBehaviorState FrameTick(FP deltaTime) override {
    return bulletCount == maxBulletCount ? SUCCESS : AIBehvaior_move13001501::FrameTick(deltaTime);
  }
};

struct AIBehavior_move15000805 : AIBehavior_vanish {  // flies as a bullet, and comes back where that ends
  explicit AIBehavior_move15000805(::Entity& entity) : AIBehavior_vanish(entity, Mark(entity, 4000344)) {}
  EntityEventHandles DicEntityEventNHandle() override {
    auto all = AIBehavior_vanish::DicEntityEventNHandle();
    all.emplace_back(EntityEvent::BulletDestory, EventHandle{this, &AIBehavior_move15000805::OnBulletDestroy});
    return all;
  }
  Routine Run() override {
    Vanish();
    Show = false;
    // What is asked for last comes first: it still stands on the ground.
    LaterInRun(0.28_fp, [this] {
      TakeUp(15000805);
      landing = Entity->Position();
      Show = !Carry(ShootFrom(landing, Entity->transform->GetRotation()));
    });
    while (!Show) co_await NextFrame();
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    ComeBack(room ? room->NearestFree(landing) : landing);
  }
  void OnBulletDestroy(const std::string&, int, const EventArgs& args) {
    landing = args[0].As<TSVector>();
    Entity->transform->SetRotation(args[1].As<Rotation>());
    Show = true;
  }

  TSVector landing;
  bool Show = false;  // the bullet has ended
};

struct AIBehaviorTree_150008 : AIBehaviorTree_skilledBoss {
  Skills CreateAIRoot() override {
    return {{"15000801", Leaf<AIBehavior_move15000801>()},
            {"15000802", Leaf<AIBehavior_move15000802>(
                             std::vector{110018, 110019, 110020, 120015, 120016, 130017, 130018, 140009})},
            {"15000803", Leaf<AIBehavior_move15000803>()},
            {"15000804", Leaf<AIBehavior_move15000804>()},
            {"15000805", Leaf<AIBehavior_move15000805>()}};
  }
};

}  // namespace

void ListBoss150008(const CreatureClasses& all) {
  all.bullets.Add<Bullet15000801>(15000801);
  all.bullets.Add<Bullet15000804>(15000804);
  all.bullets.Add<Bullet15000805>(15000805);
  all.trees.Add<AIBehaviorTree_150008>(150008);
}
