// Monsters 140011 to 140013. The behaviour trees at the end tell what each of them does.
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

// in the game: Bullet14001101
class StamperSmallPentagon : public SpinningFormationBullet {  // a spinning pentagon of bullets, with one in its middle
  FP dis_Center2Vertex() const override { return 2; }
  int VerticeCnt() const override { return 5; }
};
// in the game: Bullet14001102
class StamperLargePentagon : public StamperSmallPentagon {  // a larger pentagon without a bullet in its middle
  FP dis_Center2Vertex() const override { return 4; }
  bool ShowCenterBullet() const override { return false; }
};

// Flies straight away from its monster for 5 m, then in one to five random arcs, and straight on in the end.
class SerpentBullet : public BulletBaseEntity {  // in the game: Bullet14001201
  void OnInitialize() override {
    m_Center = EntityOwn ? EntityOwn->Position() : Position();
    const int parts = RandomMgr::Get().Range(2, 7);
    m_MoveLength = FP(30) / parts;  // 5 to 15 m
    arcsLeft = parts - 1;
    CreateCure(5, Shape::Straight);
  }
  enum class Shape { Straight, Arc };
  void CreateCure(FP length, Shape shape) {  // begins the next part of its way, which leads away from the monster
    const TSVector start = Position(), away{start.x - m_Center.x, 0, start.z - m_Center.z};
    const TSVector end = start + (away == TSVector::zero ? transform->Forward() : away).Normalized() * length;
    const FP aside = shape == Shape::Arc ? RandomMgr::Get().Range(-maxBulge, maxBulge) : FP();
    curve = BezierCurve({start.x, start.z}, {end.x, end.z}, aside, transform->Forward());
    constexpr FP secondsPerMetre = 0.05_fp;
    m_MaxMoveTime = curve.Length() * secondsPerMetre;
    m_Timer = mWorldMgr->CurTime();
  }
  void OnMove() override {}
  void FrameTick() override {
    if (!IsDisposed()) FollowCurve();
    BulletBaseEntity::FrameTick();
  }
  void FollowCurve() {
    const FP passed = mWorldMgr->CurTime() - m_Timer;
    if (m_MaxMoveTime <= passed) return CreateCure(m_MoveLength, arcsLeft-- > 0 ? Shape::Arc : Shape::Straight);
    const TSVector next = curve.GetPointFromBezierCurve(passed / m_MaxMoveTime);
    transform->SetRotation(Rotation::Facing(next - Position(), transform->GetRotation()));
    SetPosition(next);
  }
  static constexpr FP maxBulge = 10;        // the farthest that an arc's middle lies aside
  TSVector m_Center;                        // the place from which it flies away
  int arcsLeft = 0;                         // arcs still to come
  BezierCurve curve;                        // the present part of its way
  FP m_MoveLength, m_MaxMoveTime, m_Timer;  // of a part: m, s, the world time at which the present one began
};

// --- patterns: the steps that only these trees have

// The last act of 140011 when it is killed: a ring of ten bullets. Then its tree does nothing more.
struct StamperLastRing : FireVolley {  // in the game: AIBehavior_move140011_Dead
  explicit StamperLastRing(::Entity& entity) : FireVolley(entity, {.bullets = 10, .weapon = 14001103}) {}
  void Initialize() override {
    startAngle = (Entity->transform->GetAngle() + 180) % 360;
    FireVolley::Initialize();
  }
  void Terminate() override {
    FireVolley::Terminate();
    const auto* const self = dynamic_cast<AIEntity*>(Entity);
    if (const auto tree = self ? self->BehaviorTree : nullptr) tree->ReplaceRoot(nullptr);
  }
  bool bLaunchAfterAllCreated() const override { return false; }
  bool bCreateBulletsPerFrame() const override { return true; }
  BulletOffset GetBulletOffsetByIndex(int index) override {
    return {.offset = {}, .angle = startAngle + 36 * (index + 1)};
  }
  FP startAngle;  // degrees: the direction behind the monster
};

// --- behaviour trees: what each monster does
// Approach(8) walks until the target is 8 m away. Wander(3) wanders for 3 s.

// Jumps at its target, and sends out two spinning pentagons. When it is killed, it fires a ring of ten bullets.
struct StamperTree : MonsterTree {  // in the game: AIBehaviorTree_140011
  BehaviorNode Build() override {
    constexpr AttackClipSpeeds fast{.windUpSpeed = 1.5_fp, .endSpeed = 1.5_fp};
    constexpr int smallPentagonWeapon = 14001101, largePentagonWeapon = 14001102;
    constexpr FP timeForLastRing = 0.15_fp;
    if (auto* const self = dynamic_cast<MonsterEntity*>(Entity)) self->deadDelay = timeForLastRing;
    DontShootAtClipEnd();
    return AttackOrPatrol({PauseMs(2000), TurnToTarget(), JumpOntoTarget({.speed = 7}), PauseMs(350), TurnToTarget(),
                           PlayAttackClips(fast), PauseMs(500), ShootFormation(smallPentagonWeapon),
                           ShootFormation(largePentagonWeapon), PauseMs(1000), PauseMs(2000), Wander(2)});
  }
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override {
    AniMachine().PlayAni({.aniClipName = "Skill", .speed = 0.8_fp, .canAbort = true});
    SetDeathRoot(FireLastRing());
  }
  BehaviorNode FireLastRing() { return Leaf<StamperLastRing>(); }
};

// in the game: AIBehaviorTree_140012
struct SerpentTree : MonsterTree {  // comes near, and fires rings of six bullets that wind outward
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    DontShootAtClipEnd();
    const auto showClip = [this] { PlayAttackClipsNow(); };
    return Sequence(
        {Approach(7),
         Attack({TurnToTarget(), ShootRing({.weapon = 14001201, .bullets = 6, .showClip = showClip}), PauseMs(500)}),
         Wander(2), PauseMs(500)});
  }
};

// Attacks like 120025, 120026 or 120028, by chance, and wanders. "Figures" are shapes of bullets: an arrowhead, half a
// circle and a line. FireAimedFigures turns to its target before each of them.
struct ChangelingTree : MonsterTree {  // in the game: AIBehaviorTree_140013
  BehaviorNode Build() override { return AttackOrPatrol({PauseMs(500), GetAttackMove(), Wander(3)}); }
  BehaviorNode GetAttackMove() override {
    ++AttackCount;  // only boss 150011 reads this, and he doesn't call this monster
    return RandomOf({{1, FireBeam()}, {1, FireAimedFigures()}, {1, FireFigures()}, {1, Dash()}});
  }
  BehaviorNode FireBeam() {
    return Sequence({Approach(12), TurnToTarget(), PlayClip("Skill03"), PauseMs(300), ShootBeamAndBurnFloor(),
                     PauseMs(100), PlayClip("Idle"), PauseMs(1000)});
  }
  BehaviorNode FireAimedFigures() {
    const auto playShotClip = PlayClip("Skill01", 1.5_fp);
    return Sequence({Approach(12), TurnToTarget(), playShotClip, PauseMs(400), TurnToTarget(), ShootArrowhead(),
                     playShotClip, PauseMs(400), TurnToTarget(), ShootHalfCircle(), playShotClip, PauseMs(400),
                     TurnToTarget(), ShootLineAcross(10), PauseMs(1000)});
  }
  BehaviorNode FireFigures() {
    return Sequence({Approach(12), TurnToTarget(), PlayClipOnce("AttackPrev"), PauseMs(500), ShootArrowhead(),
                     PauseMs(400), ShootHalfCircle(), PauseMs(400), ShootLineAcross(5), PauseMs(1000)});
  }
  BehaviorNode Dash() {
    return Sequence({Approach(12), PlayClipOnce("AttackPrev"), PauseMs(500),
                     DashUnseen({.speed = 4, .carriedWeapon = 1500010201, .strikeWeapon = 1500010202}), PauseMs(1000)});
  }
};

}  // namespace

void RegisterBeasts140011(const CreatureClasses& all) {
  all.bullets.Add<StamperSmallPentagon>(14001101);
  all.bullets.Add<StamperLargePentagon>(14001102);
  all.bullets.Add<SerpentBullet>(14001201);
  all.trees.Add<StamperTree>(140011);
  all.trees.Add<SerpentTree>(140012);
  all.trees.Add<ChangelingTree>(140013);
}
