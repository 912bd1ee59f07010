// Monsters 130014 to 130024 and 131022. The behaviour trees at the end tell what each of them does.
#include <iterator>
#include <utility>
#include <vector>

#include "battle/ai/patterns/dashes.h"
#include "battle/ai/patterns/shots.h"
#include "battle/ai/patterns/volleys.h"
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
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"

using enum EAIBehaviorState;

namespace {

using Monsters = std::vector<Weak<MonsterEntity>>;
void RemoveDead(Monsters& monsters) {  // removes the dead ones from the list
  std::erase_if(monsters, [](const auto& monster) { return IsDeadOrRemoved(monster.Get()); });
}

// --- bullets

// An orb of 130017. It circles around its owner until CanAtk is set, or for ten seconds. Then it hunts its owner's
// target.
class JugglerOrb : public HomingBullet {  // in the game: Bullet13001701
 public:
  bool CanAtk = false;  // it may hunt

 private:
  static constexpr FP height = 1.5_fp;
  TSVector Center() const { return {EntityOwn->Position().x, height, EntityOwn->Position().z}; }
  void OnInitialize() override {
    HomingBullet::OnInitialize();
    constexpr FP fastest = 10, slowest = 5;  // degrees a frame
    const bool turnsLeft = RandomMgr::Get().Range(-fastest, fastest) < 0;
    roteteSpeedY = turnsLeft ? RandomMgr::Get().Range(-fastest, -slowest) : RandomMgr::Get().Range(slowest, fastest);
    SetPosition({Position().x, height, Position().z});
    oldPos = Position() - Center();
    m_Timmer = mWorldMgr->CurTime() + 10;
  }
  void FrameTick() override {
    const Ref<BulletBaseEntity> keep(this);
    HomingBullet::FrameTick();
    if (CanAtk || IsDisposed()) return;
    CanAtk = mWorldMgr->CurTime() >= m_Timmer || IsDeadOrRemoved(EntityOwn.Get());
    if (EntityOwn) WaitAttack();
  }
  void WaitAttack() {
    const TSVector next = Center() + Rotation::Euler(0, roteteSpeedY, 0) * oldPos;
    transform->SetRotation(Rotation::Facing(next - Position(), transform->GetRotation()));
    SetPosition(next);
    oldPos = next - Center();
  }
  void OnMove() override {
    if (CanAtk) HomingBullet::OnMove();
  }
  void OnTick() override {
    if (CanAtk) HomingBullet::OnTick();
  }
  FP roteteSpeedY;  // degrees a frame. Below 0: to the left
  FP m_Timmer;      // the world time at which it attacks by itself
  TSVector oldPos;  // as seen from its owner
};

// in the game: Bullet13001801
class ShattererBullet : public SidewaysDividingBullet {  // splits every 0.7 s
  FP Divide() const override { return 0.7_fp; }
};

// in the game: Bullet13001901
class LancerBlade : public ChargeBlade {  // the blade in front of the running 130019
 public:
  bool isTrigHurt = false;  // it has hit somebody, so the run may end

 private:
  FP offset() const override { return 2.25_fp; }
  void TrigHurt(IAttackable& target, int extraHurt) override {
    ChargeBlade::TrigHurt(target, extraHurt);
    isTrigHurt = true;
  }
};

// in the game: Bullet13001902
class LancerStrike : public RidingBlade {  // the strike of 130019
  TSVector BodySize() const override { return {3.5_fp, 0.4_fp, 3}; }
};

// in the game: Bullet13002001
class GeometerPentagon : public SpinningFormationBullet {  // a spinning pentagon of bullets
  FP dis_Center2Vertex() const override { return 4; }
  int VerticeCnt() const override { return 5; }
  int BulletCntOnSegment() const override { return 2; }
  bool ShowCenterBullet() const override { return false; }
};
// in the game: Bullet13002002
class GeometerTriangle : public GeometerPentagon {  // a triangle
  int VerticeCnt() const override { return 3; }
};

// --- patterns: the steps that only these trees have

enum class Side { Left, Right };

// Eight shots one after the other, all straight ahead. Their starting point swings out to one side and back again.
struct HarpistRow : FireVolley {  // in the game: AIBehavior_move130014
  HarpistRow(::Entity& entity, Side side)
      : FireVolley(entity, {.bullets = 8, .weapon = 12001401, .secondsApart = 0.2_fp}), side(side) {}
  bool bLaunchAfterAllCreated() const override { return false; }
  BulletOffset GetBulletOffsetByIndex(int index) override {
    constexpr FP farthestAside = 4;
    constexpr int swing[] = {0, 30, 45, 60, 90, 120, 135, 150};  // degrees of half a turn
    const FP aside = Sin(swing[index]) * farthestAside;
    return {.offset = {side == Side::Left ? -aside : aside, 0, 0.5_fp}, .angle = 0};
  }
  const Side side;
};

// in the game: AIBehavior_move130016
struct MarksmanFans : MonsterRoutine {  // five fans of six shots. It aims for about 1.6 s before each
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    TurnToIfStanding(Target());
    for (int fans = 0; fans < 5; ++fans) {
      // This takes twice as long as the 0.8 s: only every second frame counts, since each turn takes one more.
      for (FP aimed = 0; aimed < 0.8_fp; aimed += LogicFrameDeltaFP) {
        if (fans > 0 || aimed > 0) co_await NextFrame();
        co_await TurnToTarget();
      }
      PlayAttackAnimation();
      for (const int angle : {10, -10, 30, -30, 50, -50}) ShootAimed(TSVector::up, angle);
    }
    co_await NextFrame();
  }
};

// Makes eight orbs that circle it, and then releases them one by one.
struct JugglerAct : MonsterRoutine {  // in the game: AIBehavior_move130017
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    AtEnd("orbs", [this] {  // if it is interrupted, it releases the others at once
      while (!m_bullets.empty()) ReleaseOrb();
    });
    for (int i = 0; i < 8; ++i) {
      co_await ForActingTime(0.3_fp);
      CreateOrb();
    }
    for (FP rest = 2.5_fp; !m_bullets.empty(); rest = 0.5_fp) {
      co_await ForActingTime(rest);
      ReleaseOrb();
    }
    co_await NextFrame();
  }
  void CreateOrb() {
    AniMachine().ChangeState("Skill01");
    const int distance = RandomMgr::Get().Range(2, 5);
    const auto bullet = Shoot(Ahead(distance));
    if (auto* const orb = dynamic_cast<JugglerOrb*>(bullet.Get())) m_bullets.push_back(orb);
  }
  void ReleaseOrb() {
    if (const auto& oldest = m_bullets.front()) oldest->CanAtk = true;
    m_bullets.erase(m_bullets.begin());
  }
  std::vector<Weak<JugglerOrb>> m_bullets;
};

// in the game: AIBehavior_move130018
struct ShattererShot : FireBulletThatSplits {  // one bullet splits again and again, until there were 27
  explicit ShattererShot(::Entity& entity) : FireBulletThatSplits(entity, {.weapon = 13001801, .maxBullets = 27}) {}
  Ref<BulletBaseEntity> ShootFirst() override { return Shoot({0, 1.6_fp, 1.4_fp}); }
};

// Runs at its target with a blade ahead, until the blade hits somebody or 1.2 s are over.
struct LancerRun : RunAfterTargetAndStrike {  // in the game: AIBehavior_move130019
  explicit LancerRun(::Entity& entity) : RunAfterTargetAndStrike(entity, speedFactor, seconds) {}
  void Initialize() override {
    constexpr int bladeWeapon = 13001901;
    RunAfterTargetAndStrike::Initialize();
    EquipWeapon(bladeWeapon);
    dashBullet = DisposeAtEnd(Shoot(Ahead(1.25_fp)));
    AniMachine().PlayAni({.aniClipName = "Continuous", .canAbort = true});
    AtEnd("clip", [this] {  // the running clip would go on after the target is dead
      if (AniMachine().CurStateName() == "RAW") AniMachine().ChangeState("Idle");
    });
  }
  EAIBehaviorState FrameTick(FP deltaTime) override {
    const auto* const blade = dynamic_cast<const LancerBlade*>(dashBullet.Get());
    if (blade && blade->isTrigHurt) isAborted = true;  // if the blade ended on a rock, the run goes on
    return RunAfterTargetAndStrike::FrameTick(deltaTime);
  }
  void Attack() override { PlayAttackAnimation({.windUpSpeed = 1.5_fp}); }
  static constexpr FP speedFactor = 1.2_fp, seconds = 1.2_fp;
  Ref<BulletBaseEntity> dashBullet;
};

// Heals the other monsters within 12 m, three times by 1 HP. Monsters that come into the room meanwhile aren't healed.
struct HealerPulses : MonsterRoutine {  // in the game: AIBehavior_move130021
  explicit HealerPulses(::Entity& entity)
      : MonsterRoutine(entity), doRecoverEff(entity, "Prefab/Monster/Bullet/Monster_130021") {}
  Routine Run() override {
    Monsters monsters;
    if (const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) {
      for (const auto& monster : room->GetCurRoomMonsters()) monsters.push_back(monster);
    }
    PlayHealingClip();
    co_await NextFrame();
    Recover(monsters);
    for (int again = 0; again < 2; ++again) {
      const FP healed = Now();
      co_await For(1);
      PlayHealingClip();
      while (!IsExpire(healed, 1.4_fp)) co_await NextFrame();
      Recover(monsters);
    }
    co_await NextFrame();
  }
  void PlayHealingClip() {
    AniMachine().SetAniSpeed("Skill01", 1);
    AniMachine().ChangeState("Skill01");
  }
  void Recover(const Monsters& monsters) {
    constexpr int64_t healedHP = 1;
    constexpr FP radius = 12;
    doRecoverEff.ShowForMs(1000, Entity->Position() + TSVector{0, 0.5_fp, 0});
    std::size_t healed = 0;
    for (const auto& monster : monsters) {
      if (IsDeadOrRemoved(monster.Get()) || monster.Get() == Entity) continue;
      if (monster->Position().DistanceTo(Entity->Position()) >= radius) continue;
      monster->ChangeHP(-healedHP);
      if (healed == recoverEffs.size()) recoverEffs.emplace_back(*Entity, "Prefab/Hero/Hero_Skill/HeroSkill_003_feed");
      if (PureEffectEntity* const glow = recoverEffs[healed++].Effect()) glow->PlayFollowTarget(monster.Get(), {}, 1);
    }
  }
  ReusableEffect doRecoverEff;
  std::vector<ReusableEffect> recoverEffs;  // a glow for each monster that is healed at the same time
};

// Calls a monster 131022 to a place 3 m from its target, unless five of them live already.
struct BeckonerCall : MonsterPattern {  // in the game: AIBehavior_move130022
  BeckonerCall(::Entity& entity, Monsters& calledMonsters) : MonsterPattern(entity), StandMonsters(calledMonsters) {}
  void Initialize() override {
    constexpr int standingShooter = 131022;
    MonsterPattern::Initialize();
    RemoveDead(StandMonsters);
    const ::Entity* const target = Entity->AttackTarget();
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (StandMonsters.size() >= 5 || !target || !room) return;
    const TSVector place = room->NearestFree(PlaceBeside(*target, *room));
    StandMonsters.push_back(worldMgr->CreateEntity<MonsterEntity>(standingShooter, place, Rotation::identity));
  }
  EAIBehaviorState FrameTick(FP) override { return SUCCESS; }
  static TSVector PlaceBeside(const ::Entity& target, const CRoomInstance& room) {
    constexpr TSVector wallMargin{4, 0, 4};
    const TSVector center = target.Position(), ahead = target.transform->Forward() * 3,
                   right = target.transform->Right() * 3;
    for (const TSVector place : {center + ahead, center - ahead, center + right}) {
      if (room.IsPosInRoom(place, wallMargin)) return place;
    }
    return center - right;
  }
  Monsters& StandMonsters;  // the called ones. The tree owns this
};

// Two shots at its target out of the walls beside the corner that is nearest to the target, one from each wall.
struct AmbusherWallShots : MonsterRoutine {  // in the game: AIBehavior_move130024
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    AniMachine().ForceState("Skill01");
    co_await ForActingTime(1);
    CreateBullet(Wall::First);
    while (ActingTime() < 1.5_fp) co_await NextFrame();
    CreateBullet(Wall::Second);
  }
  bool CanContinue() override { return Entity->AttackTarget(); }
  enum class Wall { First, Second };
  void CreateBullet(Wall wall) {
    const CRoomTmxInfo* const room = CMapMgr::Get()->GetCurRoomTmxInfo();
    if (!room) return;
    const TSVector target = Entity->AttackTarget()->Position(),
                   fromMiddle = target - CMapMgr::GetWorldPosition(room->CenterX(), room->CenterY());
    const bool areCornersEquallyNear = fromMiddle.x == 0 || fromMiddle.z == 0;
    if (wall == Wall::First && areCornersEquallyNear) return;
    const bool isEast = fromMiddle.x > 0, isNorth = fromMiddle.z > 0 || (fromMiddle.z == 0 && isEast);
    const int aside = wall == Wall::First ? 2 : -2;  // cells from the corner, along each axis
    const int x = room->RoomStartX + (isEast ? room->RoomWidth : 0) + (isNorth ? aside : -aside);
    const int y = room->RoomStartY + (isNorth ? 0 : room->RoomHeight) + (isEast ? aside : -aside);
    const TSVector place = CMapMgr::GetWorldPosition(x, y);
    ShootFrom(place, Rotation::Facing(target - place));
  }
};

// in the game: AIBehavior_move131022
struct RecruitShot : ShootWithoutTurning {  // a single shot
  explicit RecruitShot(::Entity& entity) : ShootWithoutTurning(entity, {.weapon = 13000901, .ahead = 0.5_fp}) {}
};

// --- behaviour trees: what each monster does
// Approach(8) walks until the target is 8 m away. Wander(3) wanders for 3 s.

// in the game: AIBehaviorTree_130014
struct HarpistTree : MonsterTree {  // fires two rows of shots, one on each side, half a second apart
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {PlayClip("Attack1"), KeepFacingTarget(0.7_fp), GetAIBhaviorShoot(), PauseMs(1000), Wander(2)});
  }
  BehaviorNode GetAIBhaviorShoot() {
    return Sequence({PauseMs(150), Together({FireRow(Side::Right), Sequence({PauseMs(500), FireRow(Side::Left)})})});
  }
  BehaviorNode FireRow(Side side) { return Leaf<HarpistRow>(side); }
};

// in the game: AIBehaviorTree_130015
struct ForkerTree : MonsterTree {  // fires a bullet that splits, until there were eight
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence(
        {Attack({ShootSplittingBullet({.weapon = 13001501, .maxBullets = 8}), PauseMs(500)}), Wander(2), PauseMs(400)});
  }
};

// in the game: AIBehaviorTree_130016
struct MarksmanTree : MonsterTree {  // fires five fans of six shots
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({FireFiveFans(), PauseMs(500)}), Wander(1.4_fp), PauseMs(400)});
  }
  BehaviorNode FireFiveFans() { return Leaf<MarksmanFans>(); }
};

// in the game: AIBehaviorTree_130017
struct JugglerTree : MonsterTree {  // surrounds itself with eight orbs, and sends them after its target
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({MakeAndReleaseOrbs()}), Wander(2.5_fp)});
  }
  BehaviorNode MakeAndReleaseOrbs() { return Leaf<JugglerAct>(); }
};

// in the game: AIBehaviorTree_130018
struct ShattererTree : MonsterTree {  // fires a bullet that splits again and again, until there were 27
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({FireSplittingBullet(), PauseMs(500)}), Wander(2), PauseMs(400)});
  }
  BehaviorNode FireSplittingBullet() { return Leaf<ShattererShot>(); }
};

// in the game: AIBehaviorTree_130019
struct LancerTree : MonsterTree {  // comes near, runs at its target with a blade ahead, and strikes
  BehaviorNode Build() override {
    return AttackOrPatrol({Approach(9), TurnToTarget(), RunAtTargetBehindBlade(), PauseMs(600),
                           ShootOnce({.weapon = 13001902, .ahead = 2.5_fp}), PauseMs(2000)});
  }
  BehaviorNode RunAtTargetBehindBlade() { return Leaf<LancerRun>(); }
};

// in the game: AIBehaviorTree_130020
struct GeometerTree : MonsterTree {  // sends out a spinning pentagon of bullets, and then a triangle
  BehaviorNode Build() override {
    constexpr AttackClipSpeeds fast{.windUpSpeed = 1.5_fp, .endSpeed = 1.5_fp};
    constexpr int pentagonWeapon = 13002001, triangleWeapon = 13002002;
    DontShootAtClipEnd();
    return AttackOrPatrol({PauseMs(1000), TurnToTarget(), PlayAttackClips(fast), PauseMs(500),
                           ShootFormation(pentagonWeapon), PauseMs(1000), TurnToTarget(), PlayAttackClips(fast),
                           ShootFormation(triangleWeapon), PauseMs(2000), Wander(2)});
  }
};

// in the game: AIBehaviorTree_130021
struct HealerTree : MonsterTree {  // heals the other monsters near it, and wanders
  BehaviorNode Build() override {
    DontShootAtClipEnd();
    return AttackOrPatrol({PauseMs(1000), HealOthersThreeTimes(), PauseMs(1000), Wander(2)});
  }
  BehaviorNode HealOthersThreeTimes() { return Leaf<HealerPulses>(); }
};

struct SummonerTree : MonsterTree {  // the monsters that it has called die with it
  void Terminate() override {
    const WorldMgr& world = *WorldMgr::Get();
    RemoveDead(calledMonsters);
    for (const auto& monster : std::exchange(calledMonsters, {})) {
      if (!world.IsMapEnding && !world.IsBattleEnding) monster->OnKillSelf();
    }
    MonsterTree::Terminate();
  }
  Monsters calledMonsters;
};

// in the game: AIBehaviorTree_130022
struct BeckonerTree : SummonerTree {  // stands there, and calls up to five monsters to its target
  BehaviorNode Build() override { return Selector({Attack({PauseMs(1000), CallMonsterToTarget()}), PauseMs(1000)}); }
  BehaviorNode CallMonsterToTarget() { return Leaf<BeckonerCall>(calledMonsters); }
};

// in the game: AIBehaviorTree_131022
struct RecruitTree : MonsterTree {  // the monster that 130022 calls: it stands there and shoots
  BehaviorNode Build() override {
    return Selector(
        {Attack({PauseMs(1100), TurnToTarget(), PlayClip("Attack"), PauseMs(400), FireShot()}), PauseMs(1000)});
  }
  BehaviorNode FireShot() { return Leaf<RecruitShot>(); }
};

// Stands there, and calls monsters 110031 into the room, one or two at a time. It stops while more than four of them
// live.
struct BroodMotherTree : SummonerTree {  // in the game: AIBehaviorTree_130023
  BehaviorNode Build() override {
    for (int i = 0; i < 2; ++i) appearEffects.emplace_back(*Entity, arrivalEffect);
    return Sequence({Attack({TurnToTarget(), Callback([this] { Summon(); }), PauseMs(500)}), PauseMs(2500)});
  }
  void Summon() {
    RemoveDead(calledMonsters);
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (calledMonsters.size() > 4 || !room) return;
    AniMachine().ChangeState("Skill01");
    SummonOne(*room, appearEffects[0]);
    const bool isPair = RandomMgr::Get().Range(0, 10000) > 5000;
    if (isPair) SummonOne(*room, appearEffects[1]);
  }
  void SummonOne(const CRoomInstance& room, ReusableEffect& appearEffect) {
    constexpr int whelp = 110031, cellsFromWalls = 2;
    const TSVector place = room.RandomPositionInRoom(cellsFromWalls);
    const auto monster = WorldMgr::Get()->CreateEntity<MonsterEntity>(whelp, place, Entity->transform->GetRotation());
    calledMonsters.push_back(monster);
    appearEffect.ShowForMs(1500, place);
  }
  std::vector<ReusableEffect> appearEffects;
};

// in the game: AIBehaviorTree_130024
struct AmbusherTree : MonsterTree {  // stands there, and shoots at its target out of the walls
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({TurnToTarget(), ShootOutOfWalls(), PauseMs(500)}), PauseMs(2000)});
  }
  BehaviorNode ShootOutOfWalls() { return Leaf<AmbusherWallShots>(); }
};

}  // namespace

void RegisterBeasts130014(const CreatureClasses& all) {
  all.bullets.Add<DividingBullet>(13001501);
  all.bullets.Add<JugglerOrb>(13001701);
  all.bullets.Add<ShattererBullet>(13001801);
  all.bullets.Add<LancerBlade>(13001901);
  all.bullets.Add<LancerStrike>(13001902);
  all.bullets.Add<GeometerPentagon>(13002001);
  all.bullets.Add<GeometerTriangle>(13002002);
  all.bullets.Add<WideBoxBullet>(13002401);
  all.trees.Add<HarpistTree>(130014);
  all.trees.Add<ForkerTree>(130015);
  all.trees.Add<MarksmanTree>(130016);
  all.trees.Add<JugglerTree>(130017);
  all.trees.Add<ShattererTree>(130018);
  all.trees.Add<LancerTree>(130019);
  all.trees.Add<GeometerTree>(130020);
  all.trees.Add<HealerTree>(130021);
  all.trees.Add<BeckonerTree>(130022);
  all.trees.Add<BroodMotherTree>(130023);
  all.trees.Add<AmbusherTree>(130024);
  all.trees.Add<RecruitTree>(131022);
}
