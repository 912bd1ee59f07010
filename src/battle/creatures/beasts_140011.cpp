// Monsters 140011 to 140013: Stamper, Serpent and Changeling. Each has its weapons, its bullets, its attacks, and at
// last its behaviour tree.
//
// How to read the trees: Approach(8) walks until the target is 8 m away, and Wander(3) wanders for 3 s. Attack({...})
// only runs if a hero is near, or if the monster was hit once. If an attack doesn't run, AttackOrPatrol({...}) wanders,
// but the monster stands still in Sequence({Attack({...}), Wander(2)}). After DontShootAtClipEnd(), the clip of an
// attack only plays, and the steps of the tree make the bullets.
//
// How to read the attacks: Shoot({1, 0, 2}, 45) fires 45 degrees to the right, from a place 1 m to the monster's right
// and 2 m ahead. For(2) waits 2 s. ForActingTime(2) does, too, but its time stands still while all monsters have to, as
// when a boss is introduced. A co_await NextFrame() at the end is part of the monster's timing.
#include "battle/ai/trees/monster_tree.h"
#include "battle/bullet/curving_bullets.h"
#include "battle/bullet/formations.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"

namespace {

// --- Stamper: jumps at its target, and sends out two spinning pentagons. When it is killed, it fires a ring

constexpr int stamperSmallPentagon = 14001101, stamperLargePentagon = 14001102, stamperRingShot = 14001103;

class StamperSmallPentagon : public SpinningFormationBullet {  // old name: Bullet14001101
  FP dis_Center2Vertex() const override { return 2; }
  int VerticeCnt() const override { return 5; }
};

class StamperLargePentagon : public StamperSmallPentagon {  // old name: Bullet14001102
  FP dis_Center2Vertex() const override { return 4; }
  bool ShowCenterBullet() const override { return false; }
};

struct StamperFireLastRing : MonsterRoutine {  // old name: AIBehavior_move140011_Dead
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    const FP start = (Entity->transform->GetAngle() + 180) % 360;  // the ring may begin anywhere
    EquipWeapon(stamperRingShot);
    for (int i = 1; i <= 10; ++i) Shoot({}, start + 36 * i);
    co_await NextFrame();
  }
  void Terminate() override {
    MonsterRoutine::Terminate();
    const auto tree = dynamic_cast<const AIEntity&>(*Entity).BehaviorTree;
    if (tree) tree->ReplaceRoot(nullptr);  // the dying monster does nothing more
  }
};

struct StamperTree : MonsterTree {  // old name: AIBehaviorTree_140011
  BehaviorNode Build() override {
    constexpr AttackClipSpeeds fast{.windUpSpeed = 1.5_fp, .endSpeed = 1.5_fp};
    constexpr FP timeForLastRing = 0.15_fp;
    if (auto* const self = dynamic_cast<MonsterEntity*>(Entity)) self->deadDelay = timeForLastRing;
    DontShootAtClipEnd();
    return AttackOrPatrol({PauseMs(2000), TurnToTarget(), JumpOntoTarget({.speed = 7}), PauseMs(350), TurnToTarget(),
                           PlayAttackClips(fast), PauseMs(500), ShootFormation(stamperSmallPentagon),
                           ShootFormation(stamperLargePentagon), PauseMs(1000), PauseMs(2000), Wander(2)});
  }
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override {
    AniMachine().PlayAni({.aniClipName = "Skill", .speed = 0.8_fp, .canAbort = true});
    SetDeathRoot(Leaf<StamperFireLastRing>());
  }
};

// --- Serpent: comes near, and fires rings of six bullets that wind outward

constexpr int serpentBullet = 14001201;

// Flies straight away from its monster for 5 m, then in one to five random arcs, and straight on in the end.
class SerpentBullet : public BulletBaseEntity {  // old name: Bullet14001201
  void OnInitialize() override {
    origin = EntityOwn ? EntityOwn->Position() : Position();
    const int parts = RandomMgr::Get().Range(2, 7);
    partLength = FP(30) / parts;  // 5 to 15 m
    arcsLeft = parts - 1;
    BeginPart(5, Shape::Straight);
  }
  enum class Shape { Straight, Arc };
  void BeginPart(FP length, Shape shape) {  // leads away from the monster
    const TSVector start = Position(), away{start.x - origin.x, 0, start.z - origin.z};
    const TSVector end = start + (away == TSVector::zero ? transform->Forward() : away).Normalized() * length;
    constexpr FP farthestAside = 10;  // for the middle of an arc
    const FP aside = shape == Shape::Arc ? RandomMgr::Get().Range(-farthestAside, farthestAside) : FP();
    curve = BezierCurve({start.x, start.z}, {end.x, end.z}, aside, transform->Forward());
    constexpr FP secondsPerMetre = 0.05_fp;
    partSeconds = curve.Length() * secondsPerMetre;
    partStart = mWorldMgr->CurTime();
  }
  void OnMove() override {}  // FollowCurve() moves it
  void FrameTick() override {
    if (!IsDisposed()) FollowCurve();
    BulletBaseEntity::FrameTick();
  }
  void FollowCurve() {
    const FP passed = mWorldMgr->CurTime() - partStart;
    if (passed >= partSeconds) {
      BeginPart(partLength, arcsLeft > 0 ? Shape::Arc : Shape::Straight);
      --arcsLeft;
      return;
    }
    const TSVector next = curve.GetPointFromBezierCurve(passed / partSeconds);
    transform->SetRotation(Rotation::Facing(next - Position(), transform->GetRotation()));
    SetPosition(next);
  }
  TSVector origin;   // where its monster stood
  int arcsLeft = 0;  // arcs still to come
  FP partLength;     // of each part after the first
  // The current part of its way: its curve, s that it takes, and s of the world when it began.
  BezierCurve curve;
  FP partSeconds, partStart;
};

struct SerpentTree : MonsterTree {  // old name: AIBehaviorTree_140012
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());  // some debuffs take their damage from this weapon
    DontShootAtClipEnd();
    const auto showClip = [this] { PlayAttackClipsNow(); };
    return Sequence({Approach(7),
                     Attack({TurnToTarget(), ShootRing({.weapon = serpentBullet, .bullets = 6, .showClip = showClip}),
                             PauseMs(500)}),
                     Wander(2), PauseMs(500)});
  }
};

// --- Changeling: has the attacks of the Scorcher, the Drummer and the Phantom, and chooses one by chance

constexpr int changelingBlade = 1500010201, changelingStrike = 1500010202;

struct ChangelingTree : MonsterTree {  // old name: AIBehaviorTree_140013
  BehaviorNode Build() override { return AttackOrPatrol({PauseMs(500), GetAttackMove(), Wander(3)}); }
  BehaviorNode GetAttackMove() override {
    ++AttackCount;  // boss 150011 reads this of the monsters that he calls
    return RandomOf({{1, FireBeam()}, {1, FireAimedFigures()}, {1, FireFigures()}, {1, Dash()}});
  }
  BehaviorNode FireBeam() {
    return Sequence({Approach(12), TurnToTarget(), PlayClip("Skill03"), PauseMs(300), ShootBeamAndBurnFloor(),
                     PauseMs(100), PlayClip("Idle"), PauseMs(1000)});
  }
  // Figures are shapes of bullets: an arrowhead, half a circle and a line.
  BehaviorNode FireAimedFigures() {  // turns to its target before each of them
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
                     DashUnseen({.speed = 4, .carriedWeapon = changelingBlade, .strikeWeapon = changelingStrike}),
                     PauseMs(1000)});
  }
};

}  // namespace

void RegisterBeasts140011(const CreatureClasses& all) {
  all.trees.Add<StamperTree>(140011);
  all.trees.Add<SerpentTree>(140012);
  all.trees.Add<ChangelingTree>(140013);
  all.bullets.Add<StamperSmallPentagon>(stamperSmallPentagon);
  all.bullets.Add<StamperLargePentagon>(stamperLargePentagon);
  all.bullets.Add<SerpentBullet>(serpentBullet);
}
