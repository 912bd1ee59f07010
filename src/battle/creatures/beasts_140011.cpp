// Monsters 140011 to 140013.
#include "battle/ai/patterns/dashes.h"
#include "battle/ai/patterns/shots.h"
#include "battle/ai/patterns/volleys.h"
#include "battle/ai/trees/monster_tree.h"
#include "battle/bullet/curving_bullets.h"
#include "battle/bullet/formations.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"

namespace {

// --- bullets

class Bullet14001101 : public BulletSpinningForm {  // a pentagon around its middle
  FP dis_Center2Vertex() const override { return 2; }
  int VerticeCnt() const override { return 5; }
};
class Bullet14001102 : public Bullet14001101 {  // a larger one, which is hollow
  FP dis_Center2Vertex() const override { return 4; }
  bool ShowCenterBullet() const override { return false; }
};

class Bullet14001201 : public BulletBaseEntity {  // snakes outward, and straight on in the end
  void OnInitialize() override {
    m_Center = EntityOwn ? EntityOwn->Position() : Position();
    legs = RandomMgr::Get().Range(2, 7);
    m_MoveLength = FP(30) / legs;
    CreateCure(5, false);
  }
  void CreateCure(FP length, bool isBent) {
    const TSVector at = Position(), away{at.x - m_Center.x, 0, at.z - m_Center.z};
    const TSVector to = at + (away == TSVector::zero ? transform->Forward() : away).Normalized() * length;
    const FP aside = isBent ? RandomMgr::Get().Range(-bulge, bulge) : FP();
    curve = BezierCurve({at.x, at.z}, {to.x, to.z}, aside, transform->Forward());
    m_MaxMoveTime = curve.Length() * 0.05_fp;
    m_Timer = mWorldMgr->CurTime();
    --legs;
  }
  void OnMove() override {}
  void FrameTick() override {
    if (!IsDisposed()) Snake();
    BulletBaseEntity::FrameTick();
  }
  void Snake() {
    const FP passed = mWorldMgr->CurTime() - m_Timer;
    if (m_MaxMoveTime <= passed) return CreateCure(m_MoveLength, legs > 0);
    const TSVector next = curve.GetPointFromBezierCurve(passed / m_MaxMoveTime);
    transform->SetRotation(Rotation::Facing(next - Position(), transform->GetRotation()));
    SetPosition(next);
  }
  static constexpr FP bulge = 10;
  TSVector m_Center;
  int legs = 0;  // still to come that are not straight
  BezierCurve curve;
  FP m_MoveLength, m_MaxMoveTime, m_Timer;
};

// --- patterns

struct AIBehavior_move140011_Dead : AIBehavior_move_MultipleBullets {  // a ring in one frame: the last that it does
  AIBehavior_move140011_Dead(::Entity& entity, int totalbullet, FP radinterval)
      : AIBehavior_move_MultipleBullets(entity, totalbullet, 14001103), radInterval(radinterval) {}
  void Initialize() override {
    startAngle = (Entity->transform->GetAngle() + 180) % 360;
    AIBehavior_move_MultipleBullets::Initialize();
  }
  void Terminate() override {
    AIBehavior_move_MultipleBullets::Terminate();
    const auto* const self = dynamic_cast<AIEntity*>(Entity);
    if (const auto tree = self ? self->BehaviorTree : nullptr) tree->ReplaceRoot(nullptr);
  }
  bool bLaunchAfterAllCreated() const override { return false; }
  bool bCreateBulletsPerFrame() const override { return true; }
  BulletOffset GetBulletOffsetByIndex(int index) override { return {{}, startAngle + radInterval * (index + 1)}; }
  const FP radInterval;  // degrees
  FP startAngle;
};

// --- minds

struct AIBehaviorTree_140011 : MonsterTree {  // jumps at its target and sends out two pentagons. A ring is its last act
  BehaviorNode Build() override {
    if (auto* const self = dynamic_cast<MonsterEntity*>(Entity)) self->deadDelay = 0.15_fp;
    Entity->playAttackWhenAniEnd = false;
    return AttackOrPatrol({Pause(2000), Turn(), Leaf<AIBehavior_move120023>(7), Pause(350), Turn(),
                           ToAttack(1.5_fp, 1.5_fp), Pause(500), Leaf<AIBehavior_move130020>(14001101),
                           Leaf<AIBehavior_move130020>(14001102), Pause(1000), Pause(2000), Wander(2)});
  }
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override {
    Entity->AnimComp->AniFSMMachine->PlayAni({.aniClipName = "Skill", .speed = 0.8_fp, .canAbort = true});
    SetLastWords(Leaf<AIBehavior_move140011_Dead>(10, 36));
  }
};

struct AIBehaviorTree_140012 : MonsterTree {  // fires rings of snakes
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    const auto pose = [this] {
      Entity->playAttackWhenAniEnd = false;
      ShowAttack();
    };
    return Sequence({Approach(7), Attack({Turn(), Leaf<AIBehavior_move14001002>(6, 14001201, pose), Pause(500)}),
                     Wander(2), Pause(500)});
  }
};

struct AIBehaviorTree_140013 : MonsterTree {  // knows the attacks of 120025 to 120028
  BehaviorNode Build() override { return AttackOrPatrol({Pause(500), GetAttackMove(), Wander(3)}); }
  BehaviorNode GetAttackMove() override {
    ++AttackCount;
    return RandomOf({{1, Beam()}, {1, AimedFigures()}, {1, Figures()}, {1, Dash()}});
  }
  BehaviorNode Beam() {
    return Sequence({Approach(12), Turn(), PlayClip("Skill03"), Pause(300), Leaf<AIBehavior_move120025>(), Pause(100),
                     PlayClip("Idle"), Pause(1000)});
  }
  BehaviorNode AimedFigures() {
    const auto pose = PlayClip("Skill01", 1.5_fp);
    return Sequence({Approach(12), Turn(), pose, Pause(400), Turn(), Leaf<AIBehavior_move12002601>(), pose, Pause(400),
                     Turn(), Leaf<AIBehavior_move12002602>(), pose, Pause(400), Turn(),
                     Leaf<AIBehavior_move12002603>(10), Pause(1000)});
  }
  BehaviorNode Figures() {
    return Sequence({Approach(12), Turn(), Leaf<AIBehavior_ani>("AttackPrev"), Pause(500),
                     Leaf<AIBehavior_move12002601>(), Pause(400), Leaf<AIBehavior_move12002602>(), Pause(400),
                     Leaf<AIBehavior_move12002603>(5), Pause(1000)});
  }
  BehaviorNode Dash() {
    const auto dash = Leaf<AIBehavior_move120028>(4, 1500010201, 1500010202);
    return Sequence({Approach(12), Leaf<AIBehavior_ani>("AttackPrev"), Pause(500), dash->Plan(), dash, Pause(1000)});
  }
};

}  // namespace

void ListBeasts140011(const CreatureClasses& all) {
  all.bullets.Add<Bullet14001101>(14001101);
  all.bullets.Add<Bullet14001102>(14001102);
  all.bullets.Add<Bullet14001201>(14001201);
  all.trees.Add<AIBehaviorTree_140011>(140011);
  all.trees.Add<AIBehaviorTree_140012>(140012);
  all.trees.Add<AIBehaviorTree_140013>(140013);
}
