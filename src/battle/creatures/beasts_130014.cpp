// Monsters 130014 to 130024: Harper, Forker, Marksman, Juggler, Shatterer, Lancer, Geometer, Healer, Beckoner, Brood
// Mother and Cornerer. And the Recruit (131022), whom the Beckoner calls. Each has its weapons, its bullets, its
// attacks, and at last its behaviour tree.
//
// How to read the trees: Approach(8) walks until the target is 8 m away, and Wander(3) wanders for 3 s. Attack({...})
// only runs if a hero is near, or if the monster was hit once. If an attack doesn't run, AttackOrPatrol({...}) wanders,
// but the monster stands still in Sequence({Attack({...}), Wander(2)}). After DontShootAtClipEnd(), the clip of an
// attack only plays, and the steps of the tree make the bullets.
//
// How to read the attacks: Shoot({1, 0, 2}, 45) fires 45 degrees to the right, from a place 1 m to the monster's right
// and 2 m ahead. For(2) waits 2 s. ForActingTime(2) does, too, but its time stands still while all monsters have to, as
// when a boss is introduced. A co_await NextFrame() at the end is part of the monster's timing.
#include <utility>
#include <vector>

#include "battle/ai/trees/monster_tree.h"
#include "battle/bullet/formations.h"
#include "battle/bullet/homing_bullets.h"
#include "battle/bullet/riding_blades.h"
#include "battle/bullet/splitting_bullets.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"

namespace {

// --- Harper: fires two rows of shots, one on each side

constexpr int harperShot = 12001401;

// Fires eight shots straight ahead. Their starting point swings out to one side and back again.
struct HarperFireRow : MonsterRoutine {  // old name: AIBehavior_move130014
  enum Side { Left, Right };
  HarperFireRow(::Entity& entity, Side side) : MonsterRoutine(entity), side(side) {}
  Routine Run() override {
    EquipWeapon(harperShot);
    constexpr FP farthestAside = 4;
    constexpr int swing[] = {0, 30, 45, 60, 90, 120, 135, 150};  // degrees. The sine rises up to 90, and then falls
    for (int shot = 0; shot < 8; ++shot) {
      if (shot > 0) co_await For(0.2_fp);
      const FP aside = Sin(swing[shot]) * farthestAside;
      Shoot({side == Left ? -aside : aside, 0, 0.5_fp});
    }
    co_await NextFrame();
  }
  const Side side;
};

struct HarperTree : MonsterTree {  // old name: AIBehaviorTree_130014
  BehaviorNode Build() override {
    const BehaviorNode fireBothRows = Together({Leaf<HarperFireRow>(HarperFireRow::Right),
                                                Sequence({PauseMs(500), Leaf<HarperFireRow>(HarperFireRow::Left)})});
    return AttackOrPatrol(
        {PlayClip("Attack1"), KeepFacingTarget(0.7_fp), PauseMs(150), fireBothRows, PauseMs(1000), Wander(2)});
  }
};

// --- Forker: fires a bullet that splits, until there are eight

constexpr int forkerBullet = 13001501;

struct ForkerTree : MonsterTree {  // old name: AIBehaviorTree_130015
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());  // some debuffs take their damage from this weapon
    return Sequence({Attack({ShootSplittingBullet({.weapon = forkerBullet, .maxBullets = 8}), PauseMs(500)}), Wander(2),
                     PauseMs(400)});
  }
};

// --- Marksman: fires five fans of six shots

struct MarksmanFireFans : MonsterRoutine {  // old name: AIBehavior_move130016
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    for (int fan = 0; fan < 5; ++fan) {
      // Aims for about 1.7 s. Each turn takes a frame or more, and another frame passes between two turns.
      for (int turn = 0; turn < 13; ++turn) {
        if (turn > 0) co_await NextFrame();
        co_await TurnToTarget();
      }
      PlayAttackAnimation();
      for (const int angle : {10, -10, 30, -30, 50, -50}) ShootAimed(TSVector::up, angle);
      co_await NextFrame();
    }
  }
};

struct MarksmanTree : MonsterTree {  // old name: AIBehaviorTree_130016
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());  // MarksmanFireFans fires it
    return Sequence({Attack({Leaf<MarksmanFireFans>(), PauseMs(500)}), Wander(1.4_fp), PauseMs(400)});
  }
};

// --- Juggler: surrounds itself with eight orbs, and sends them after its target one by one

constexpr int jugglerOrb = 13001701;  // the weapon of its row

// Circles around its owner until it is released, or for ten seconds. Then it hunts its owner's target.
class JugglerOrb : public HomingBullet {  // old name: Bullet13001701
 public:
  bool isReleased = false;

 private:
  void OnInitialize() override {
    HomingBullet::OnInitialize();
    constexpr FP fastest = 10, slowest = 5;  // degrees a frame
    RandomMgr& random = RandomMgr::Get();
    const bool turnsLeft = random.Range(-fastest, fastest) < 0;
    turnPerFrame = turnsLeft ? random.Range(-fastest, -slowest) : random.Range(slowest, fastest);
    SetPosition({Position().x, height, Position().z});
    fromOwner = Position() - AboveOwner();
    releaseTime = mWorldMgr->CurTime() + 10;
  }
  void FrameTick() override {
    const Ref<BulletBaseEntity> keep(this);  // the base class may dispose the orb
    HomingBullet::FrameTick();
    if (isReleased || IsDisposed()) return;
    isReleased = mWorldMgr->CurTime() >= releaseTime || IsDeadOrRemoved(EntityOwn.Get());
    if (EntityOwn) CircleAroundOwner();
  }
  void CircleAroundOwner() {
    const TSVector next = AboveOwner() + Rotation::Euler(0, turnPerFrame, 0) * fromOwner;
    transform->SetRotation(Rotation::Facing(next - Position(), transform->GetRotation()));
    SetPosition(next);
    fromOwner = next - AboveOwner();
  }
  TSVector AboveOwner() const { return {EntityOwn->Position().x, height, EntityOwn->Position().z}; }

  // The base class hunts in these two.
  void OnMove() override {
    if (isReleased) HomingBullet::OnMove();
  }
  void OnTick() override {
    if (isReleased) HomingBullet::OnTick();
  }

  static constexpr FP height = 1.5_fp;
  FP turnPerFrame;     // degrees. Below 0: to the left
  FP releaseTime;      // s, of the world: when it releases itself
  TSVector fromOwner;  // from AboveOwner() to the orb
};

struct JugglerReleaseOrbs : MonsterRoutine {  // old name: AIBehavior_move130017
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    AtEnd("orbs", [this] {  // if the monster is interrupted, it releases all orbs at once
      for (const auto& orb : std::exchange(orbs, {})) Release(orb);
    });
    for (int i = 0; i < 8; ++i) {
      co_await ForActingTime(0.3_fp);
      MakeOrb();
    }
    for (std::size_t i = 0; i < orbs.size(); ++i) {
      co_await ForActingTime(i == 0 ? 2.5_fp : 0.5_fp);
      Release(orbs[i]);
    }
    co_await NextFrame();
  }
  void MakeOrb() {
    AniMachine().ChangeState("Skill01");
    const int distance = RandomMgr::Get().Range(2, 5);
    const auto made = Shoot(Ahead(distance));
    if (auto* const orb = dynamic_cast<JugglerOrb*>(made.Get())) orbs.push_back(orb);
  }
  static void Release(const Weak<JugglerOrb>& orb) {
    if (orb) orb->isReleased = true;
  }
  std::vector<Weak<JugglerOrb>> orbs;
};

struct JugglerTree : MonsterTree {  // old name: AIBehaviorTree_130017
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());  // JugglerReleaseOrbs fires it
    return Sequence({Attack({Leaf<JugglerReleaseOrbs>()}), Wander(2.5_fp)});
  }
};

// --- Shatterer: fires a bullet that splits again and again, until there are 27

constexpr int shattererBullet = 13001801;

// Splits every 0.7 s.
class ShattererBullet : public SidewaysDividingBullet {  // old name: Bullet13001801
  FP Divide() const override { return 0.7_fp; }
};

struct ShattererFireBullet : FireBulletThatSplits {  // old name: AIBehavior_move130018
  explicit ShattererFireBullet(::Entity& entity)
      : FireBulletThatSplits(entity, {.weapon = shattererBullet, .maxBullets = 27}) {}
  Ref<BulletBaseEntity> ShootFirst() override { return Shoot({0, 1.6_fp, 1.4_fp}); }
};

struct ShattererTree : MonsterTree {  // old name: AIBehaviorTree_130018
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());  // some debuffs take their damage from this weapon
    return Sequence({Attack({Leaf<ShattererFireBullet>(), PauseMs(500)}), Wander(2), PauseMs(400)});
  }
};

// --- Lancer: runs at its target behind a blade, and strikes

constexpr int lancerBlade = 13001901, lancerStrike = 13001902;

class LancerBlade : public ChargeBlade {  // old name: Bullet13001901
 public:
  bool hasHit = false;

 private:
  FP offset() const override { return 2.25_fp; }  // ahead of the lancer
  void TrigHurt(IAttackable& target, int extraHurt) override {
    ChargeBlade::TrigHurt(target, extraHurt);
    hasHit = true;
  }
};

class LancerStrike : public RidingBlade {  // old name: Bullet13001902
  TSVector BodySize() const override { return {3.5_fp, 0.4_fp, 3}; }
};

// Runs until the blade hits somebody, or for 1.2 s. Then it winds up for the strike.
struct LancerRunBehindBlade : MonsterRoutine {  // old name: AIBehavior_move130019
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    const Weak<::Entity> target(Entity->AttackTarget());
    StartWalkWithoutClip();
    SetSpeedFactor(1.2_fp);
    EquipWeapon(lancerBlade);
    const auto made = DisposeAtEnd(Shoot(Ahead(1.25_fp)));
    const auto* const blade = dynamic_cast<const LancerBlade*>(made.Get());
    AniMachine().PlayAni({.aniClipName = "Continuous", .canAbort = true});
    AtEnd("clip", [this] {  // the clip would go on after the target is dead
      const bool isClipPlaying = AniMachine().CurStateName() == "RAW";
      if (isClipPlaying) AniMachine().ChangeState("Idle");
    });
    for (const FP start = Now();; co_await NextFrame()) {
      if (IsDeadOrRemoved(target.Get())) co_return;
      RunTowards(*target);
      const bool hasHit = blade && blade->hasHit;  // if the blade has ended at a rock, the lancer runs on
      if (hasHit || IsExpire(start, 1.2_fp)) break;
    }
    PlayAttackAnimation({.windUpSpeed = 1.5_fp});
  }
  void RunTowards(const ::Entity& target) {
    const TSVector way = target.Position() - Entity->Position();
    if (way.Length() <= 1.1_fp) return StopWalk();  // it stands beside the target
    StartWalkWithoutClip();
    SetHeading(way.Normalized());
    Walk();
  }
};

struct LancerTree : MonsterTree {  // old name: AIBehaviorTree_130019
  BehaviorNode Build() override {
    return AttackOrPatrol({Approach(9), TurnToTarget(), Leaf<LancerRunBehindBlade>(), PauseMs(600),
                           ShootOnce({.weapon = lancerStrike, .ahead = 2.5_fp}), PauseMs(2000)});
  }
};

// --- Geometer: sends out a spinning pentagon of bullets, and then a triangle

constexpr int geometerPentagon = 13002001, geometerTriangle = 13002002;

class GeometerPentagon : public SpinningFormationBullet {  // old name: Bullet13002001
  FP dis_Center2Vertex() const override { return 4; }
  int VerticeCnt() const override { return 5; }
  int BulletCntOnSegment() const override { return 2; }
  bool ShowCenterBullet() const override { return false; }
};

class GeometerTriangle : public GeometerPentagon {  // old name: Bullet13002002
  int VerticeCnt() const override { return 3; }
};

struct GeometerTree : MonsterTree {  // old name: AIBehaviorTree_130020
  BehaviorNode Build() override {
    constexpr AttackClipSpeeds fast{.windUpSpeed = 1.5_fp, .endSpeed = 1.5_fp};
    DontShootAtClipEnd();
    return AttackOrPatrol({PauseMs(1000), TurnToTarget(), PlayAttackClips(fast), PauseMs(500),
                           ShootFormation(geometerPentagon), PauseMs(1000), TurnToTarget(), PlayAttackClips(fast),
                           ShootFormation(geometerTriangle), PauseMs(2000), Wander(2)});
  }
};

// --- Healer: heals the other monsters near it

// Heals each monster within 12 m three times, by 1 HP. Monsters that come into the room meanwhile aren't healed.
struct HealerHealOthers : MonsterRoutine {  // old name: AIBehavior_move130021
  explicit HealerHealOthers(::Entity& entity)
      : MonsterRoutine(entity), ownGlow(entity, "Prefab/Monster/Bullet/Monster_130021") {}
  Routine Run() override {
    patients.clear();
    if (const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) {
      for (const auto& monster : room->GetCurRoomMonsters()) patients.push_back(monster);
    }
    PlayHealingClip();
    co_await NextFrame();
    HealAll();
    for (int again = 0; again < 2; ++again) {
      const FP healedTime = Now();
      co_await For(1);
      PlayHealingClip();
      while (!IsExpire(healedTime, 1.4_fp)) co_await NextFrame();
      HealAll();
    }
    co_await NextFrame();
  }
  void PlayHealingClip() {
    AniMachine().SetAniSpeed("Skill01", 1);
    AniMachine().ChangeState("Skill01");
  }
  void HealAll() {
    constexpr int64_t healedHP = 1;
    constexpr FP radius = 12;
    ownGlow.ShowForMs(1000, Entity->Position() + TSVector{0, 0.5_fp, 0});
    std::size_t healed = 0;
    for (const auto& monster : patients) {
      if (IsDeadOrRemoved(monster.Get()) || monster.Get() == Entity) continue;
      if (monster->Position().DistanceTo(Entity->Position()) >= radius) continue;
      monster->ChangeHP(-healedHP);  // a number above 0 would hurt it
      if (healed == glows.size()) glows.emplace_back(*Entity, "Prefab/Hero/Hero_Skill/HeroSkill_003_feed");
      if (PureEffectEntity* const glow = glows[healed].Effect()) glow->PlayFollowTarget(monster.Get(), {}, 1);
      ++healed;
    }
  }
  std::vector<Weak<MonsterEntity>> patients;  // all monsters that were in the room at the start
  ReusableEffect ownGlow;
  std::vector<ReusableEffect> glows;  // of the monsters that are healed at the same time
};

struct HealerTree : MonsterTree {  // old name: AIBehaviorTree_130021
  BehaviorNode Build() override {
    DontShootAtClipEnd();
    return AttackOrPatrol({PauseMs(1000), Leaf<HealerHealOthers>(), PauseMs(1000), Wander(2)});
  }
};

// --- Beckoner and Brood Mother: summon other monsters, which die with them

class SummonerTree : public MonsterTree {
 protected:
  void Summon(int id, TSVector place, Rotation rotation) {
    summoned.push_back(WorldMgr::Get()->CreateEntity<MonsterEntity>(id, place, rotation));
  }
  std::size_t CountLiving() {  // of the summoned monsters
    std::erase_if(summoned, [](const auto& monster) { return IsDeadOrRemoved(monster.Get()); });
    return summoned.size();
  }
  void Terminate() override {
    const WorldMgr& world = *WorldMgr::Get();
    const bool isMapEnding = world.IsMapEnding || world.IsBattleEnding;
    for (const auto& monster : std::exchange(summoned, {})) {
      if (!isMapEnding && !IsDeadOrRemoved(monster.Get())) monster->OnKillSelf();
    }
    MonsterTree::Terminate();
  }

 private:
  std::vector<Weak<MonsterEntity>> summoned;
};

// --- Beckoner: stands there, and calls up to five Recruits to its target

constexpr int recruit = 131022;
constexpr int recruitShot = 13000901;  // the Trident's

struct BeckonerTree : SummonerTree {  // old names: AIBehaviorTree_130022, AIBehavior_move130022
  BehaviorNode Build() override {
    return Selector({Attack({PauseMs(1000), Callback([this] { CallRecruit(); })}), PauseMs(1000)});
  }
  void CallRecruit() {
    const ::Entity* const target = Entity->AttackTarget();
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (CountLiving() >= 5 || !target || !room) return;
    Summon(recruit, room->NearestFree(PlaceBeside(*target, *room)), Rotation::identity);
  }
  static TSVector PlaceBeside(const ::Entity& target, const CRoomInstance& room) {  // 3 m from the target
    constexpr TSVector wallMargin{4, 0, 4};
    const TSVector center = target.Position(), ahead = target.transform->Forward() * 3,
                   right = target.transform->Right() * 3;
    for (const TSVector place : {center + ahead, center - ahead, center + right}) {
      if (room.IsPosInRoom(place, wallMargin)) return place;
    }
    return center - right;
  }
};

struct RecruitTree : MonsterTree {  // old names: AIBehaviorTree_131022, AIBehavior_move131022
  BehaviorNode Build() override {
    return Selector({Attack({PauseMs(1100), TurnToTarget(), PlayClip("Attack"), PauseMs(400),
                             ShootOnce({.weapon = recruitShot, .ahead = 0.5_fp})}),
                     PauseMs(1000)});
  }
};

// --- Brood Mother: stands there, and summons one or two whelps at a time, unless five live already

constexpr int whelp = 110031;

struct BroodMotherTree : SummonerTree {  // old name: AIBehaviorTree_130023
  BehaviorNode Build() override {
    for (int i = 0; i < 2; ++i) arrivalMarks.emplace_back(*Entity, arrivalEffect);
    return Sequence({Attack({TurnToTarget(), Callback([this] { SummonWhelps(); }), PauseMs(500)}), PauseMs(2500)});
  }
  void SummonWhelps() {
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (CountLiving() >= 5 || !room) return;
    AniMachine().ChangeState("Skill01");
    SummonWhelp(*room, arrivalMarks[0]);
    const bool isPair = RandomMgr::Get().Range(0, 10000) > 5000;
    if (isPair) SummonWhelp(*room, arrivalMarks[1]);
  }
  void SummonWhelp(const CRoomInstance& room, ReusableEffect& arrivalMark) {
    constexpr int cellsFromWalls = 2;
    const TSVector place = room.RandomPositionInRoom(cellsFromWalls);
    Summon(whelp, place, Entity->transform->GetRotation());
    arrivalMark.ShowForMs(1500, place);
  }
  std::vector<ReusableEffect> arrivalMarks;  // for two whelps
};

// --- Cornerer: stands there, and shoots at its target out of the walls

constexpr int cornererShot = 13002401;  // the weapon of its row

// Two shots come out of the two walls at the corner that is nearest to the target.
struct CornererShootOutOfWalls : MonsterRoutine {  // old name: AIBehavior_move130024
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    AniMachine().ForceState("Skill01");
    co_await ForActingTime(1);
    ShootOutOf(Wall::ClockwiseFromCorner);
    while (ActingTime() < 1.5_fp) co_await NextFrame();
    ShootOutOf(Wall::CounterclockwiseFromCorner);
  }
  bool CanContinue() override { return Entity->AttackTarget(); }
  enum class Wall { ClockwiseFromCorner, CounterclockwiseFromCorner };  // as seen on the map, where north is up
  void ShootOutOf(Wall wall) {
    const CRoomTmxInfo* const room = CMapMgr::Get()->GetCurRoomTmxInfo();
    if (!room) return;
    const TSVector target = Entity->AttackTarget()->Position(),
                   fromMiddle = target - CMapMgr::GetWorldPosition(room->CenterX(), room->CenterY());
    // Cells are counted from the north-west. The shot begins two cells behind the wall, two cells from the corner.
    const bool isEast = fromMiddle.x > 0, isNorth = fromMiddle.z > 0;
    const int cornerX = room->RoomStartX + (isEast ? room->RoomWidth : 0),
              cornerY = room->RoomStartY + (isNorth ? 0 : room->RoomHeight);
    const int clockwise = wall == Wall::ClockwiseFromCorner ? 2 : -2;
    const TSVector place = CMapMgr::GetWorldPosition(cornerX + (isNorth ? clockwise : -clockwise),
                                                     cornerY + (isEast ? clockwise : -clockwise));
    ShootFrom(place, Rotation::Facing(target - place));
  }
};

struct CornererTree : MonsterTree {  // old name: AIBehaviorTree_130024
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());  // CornererShootOutOfWalls fires it
    return Sequence({Attack({TurnToTarget(), Leaf<CornererShootOutOfWalls>(), PauseMs(500)}), PauseMs(2000)});
  }
};

}  // namespace

void RegisterBeasts130014(const CreatureClasses& all) {
  all.trees.Add<HarperTree>(130014);
  all.trees.Add<ForkerTree>(130015);
  all.trees.Add<MarksmanTree>(130016);
  all.trees.Add<JugglerTree>(130017);
  all.trees.Add<ShattererTree>(130018);
  all.trees.Add<LancerTree>(130019);
  all.trees.Add<GeometerTree>(130020);
  all.trees.Add<HealerTree>(130021);
  all.trees.Add<BeckonerTree>(130022);
  all.trees.Add<RecruitTree>(recruit);
  all.trees.Add<BroodMotherTree>(130023);
  all.trees.Add<CornererTree>(130024);
  all.bullets.Add<DividingBullet>(forkerBullet);
  all.bullets.Add<JugglerOrb>(jugglerOrb);
  all.bullets.Add<ShattererBullet>(shattererBullet);
  all.bullets.Add<LancerBlade>(lancerBlade);
  all.bullets.Add<LancerStrike>(lancerStrike);
  all.bullets.Add<GeometerPentagon>(geometerPentagon);
  all.bullets.Add<GeometerTriangle>(geometerTriangle);
  all.bullets.Add<WideBoxBullet>(cornererShot);
}
