// Boss 150011 has five skills, and only uses the first:
//   01  eight bullets appear around the boss, and fly off together
//   02  it calls another boss
//   03  it calls a monster into each corner of the room
//   04  a beam that swings slowly
//   05  it hides in an orb. Each hit of a hero adds a shard that circles the orb. In the end all shards fly off
#include <vector>

#include "battle/ai/patterns/summons.h"
#include "battle/ai/patterns/volleys.h"
#include "battle/ai/trees/boss_phases.h"
#include "battle/bullet/lasers.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/boss_part.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/frame_time.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"

using enum EAIBehaviorState;

namespace {

// --- weapons. Each fires the bullet with the same id
constexpr int gatheringWeapon = 15001101;
constexpr int beamWeapon = 15001104;
constexpr int shardWeapon = 1500110503;

constexpr int orbPart = 15001105;

// --- bullets

// Skill 04: a level beam. It begins 10 degrees beside the boss's target, and turns by a degree a second.
class GathererSwingingBeam : public LaserBeam {  // in the game: Bullet15001104
  bool enableToRotate() const override { return true; }
  TSVector offset() const override { return {0, 0, 0.7_fp}; }
  FP LaunchHeight() const override { return 2.5_fp; }
  void CallAwake() override {
    LaserBeam::CallAwake();
    const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
    const TSVector from = EntityOwn ? EntityOwn->Position() : Position();
    Point(MathUtils::getAngle((target ? target->Position() : TSVector()) - from) - 10);
    targetAngle = eulerAngle.y + 90;
  }
  void OnTick() override {
    LaserBeam::OnTick();
    constexpr int degreesPerSecond = 1;
    if (eulerAngle.y < targetAngle) Point(eulerAngle.y + degreesPerSecond * LogicFrameDeltaFP);
  }
  void Point(FP yaw) {
    eulerAngle = {0, yaw, 0};
    transform->SetRotation(Rotation::Euler(0, yaw, 0));
  }
  FP targetAngle;  // the heading at which it stops
};

// Skill 05: a shard, which circles around the orb until it is launched at the boss's target.
class GathererShard : public BulletBaseEntity {  // in the game: Bullet1500110503
 public:
  void Launch() {
    isRotating = false;
    const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
    if (!target) return;
    launchDir = (target->Position() + TSVector::up * 0.5_fp - Position()).Normalized();
    transform->SetRotation(Rotation::Euler(0, MathUtils::getAngle(launchDir), 0));
  }

 private:
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    enableOverDistance = false;
    ownerPos = (EntityOwn ? EntityOwn->Position() : Position()) + TSVector::up * 0.5_fp;
    constexpr FP radius = 6;
    SetPosition(ownerPos + TSVector{0, 0, radius});
  }
  void CallStart() override {
    BulletBaseEntity::CallStart();
    MoveSpd = 4;  // m a second
  }
  void OnMove() override {}
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (!isRotating) return SetPosition(Position() + launchDir * MoveSpd * LogicFrameDeltaFP);
    constexpr FP degreesPerFrame = 6;
    SetPosition(ownerPos + Rotation::Euler(0, degreesPerFrame, 0) * (Position() - ownerPos));
    transform->Rotate({0, degreesPerFrame, 0});
  }
  TSVector ownerPos;            // the middle of its circle
  TSVector launchDir{1, 0, 0};  // without a target, it flies along +x
  bool isRotating = true;       // it hasn't been launched
};
using Shards = std::vector<Weak<GathererShard>>;

// --- skills

// Skill 01: eight bullets appear one by one at random places around the boss, and fly off together. The marks on the
// floor show their places only if the boss faces +z: unlike the bullets, the marks don't turn with the boss.
struct GathererGatherBullets : FireVolley {  // in the game: AIBehavior_move15001101
  explicit GathererGatherBullets(::Entity& entity)
      : FireVolley(entity, {.bullets = 8, .weapon = gatheringWeapon, .secondsApart = 0.8_fp}),
        WarnEff(entity, strikeMarkEffect) {}
  void Initialize() override {
    InitBulletPos();
    FireVolley::Initialize();
  }
  void InitBulletPos() {
    constexpr FP MinRadius = 3, maxRadius = 9;
    BulletsPosOffset.clear();
    int angle = 0;
    for (int i = 0; i < totalBulletCnt; ++i) {
      angle = (angle + RandomMgr::Get().Range(20, 45)) % 360;
      const FP distance = RandomMgr::Get().Range(MinRadius, maxRadius);
      BulletsPosOffset.push_back({distance * Sin(angle), 0.2_fp, distance * Cos(angle)});
    }
  }
  void CreateBulletOne(int index) override {
    const TSVector place = Entity->Position() + BulletsPosOffset[std::size_t(index)];
    WarnEff.ShowForMs(500, place + TSVector::up * 0.1_fp);
    FireVolley::CreateBulletOne(index);
  }
  BulletOffset GetBulletOffsetByIndex(int index) override { return {BulletsPosOffset[std::size_t(index)], 0}; }

  ReusableEffect WarnEff;
  std::vector<TSVector> BulletsPosOffset;  // to the boss's right, up and ahead, for each bullet
};

// Calls guests: monsters that leave when their trees have built more than maxAttacks attacks (AttackCount).
struct GathererSummonGuests : MonsterPattern {  // in the game: GuestSummon
  GathererSummonGuests(::Entity& entity, int maxAttacks) : MonsterPattern(entity), maxAttacks(maxAttacks) {}
  void Initialize() override {
    MonsterPattern::Initialize();
    std::erase_if(guests, [](const auto& guest) { return IsDeadOrRemoved(guest.Get()); });
    if (const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) SummonGuests(*room);
  }
  EAIBehaviorState FrameTick(FP) override { return SUCCESS; }
  virtual void SummonGuests(const CRoomInstance& room) = 0;
  void AddGuest(int id, TSVector place) {
    const auto guest = SummonMonster(*Entity, id, place);
    guests.push_back(guest);
    guest->BehaviorTree->AddActionPlayerAICallBack({this, &GathererSummonGuests::DismissGuests});
  }
  void DismissGuests() {  // after each tick of a guest
    for (const auto& guest : std::vector(guests)) {
      if (!IsDeadOrRemoved(guest.Get()) && guest->BehaviorTree->AttackCount > maxAttacks) guest->Disappear();
    }
  }

  const int maxAttacks;
  std::vector<Weak<MonsterEntity>> guests;
};

// in the game: AIBehavior_move15001102
struct GathererSummonBoss : GathererSummonGuests {  // skill 02: another boss
  explicit GathererSummonBoss(::Entity& entity) : GathererSummonGuests(entity, 1) {}
  void SummonGuests(const CRoomInstance& room) override {
    static constexpr int SpawnID[] = {150014, 150013, 150012};
    const int id = SpawnID[RandomMgr::Get().Range(0, 3)];
    AddGuest(id, room.RandomPositionInRoom(4));
  }
};

// in the game: AIBehavior_move15001103
struct GathererSummonIntoCorners : GathererSummonGuests {  // skill 03: monsters 120025 to 120028, one in each corner
  explicit GathererSummonIntoCorners(::Entity& entity) : GathererSummonGuests(entity, 0) {}
  void SummonGuests(const CRoomInstance& room) override {
    constexpr int toEdge = 4;  // cells
    int id = 120025;
    for (const int x : {toEdge, room.RoomWidth() - toEdge}) {
      for (const int y : {toEdge, room.RoomHeight() - toEdge})
        AddGuest(id++, CMapMgr::Get()->GetWorldPositionInRoom(x, y));
    }
  }
};

// in the game: AIBehavior_move15001104
struct GathererFireBeam : MonsterPattern {  // skill 04
  using MonsterPattern::MonsterPattern;
  void Initialize() override {
    MonsterPattern::Initialize();
    EquipWeapon(beamWeapon);
    ShootAimed();
  }
  EAIBehaviorState FrameTick(FP) override { return SUCCESS; }
};

// Skill 05: the orb. Each hit of a hero adds a shard.
class GathererOrb : public EntityComp, public IAttackable {  // in the game: EntityComp15001105
  void OnBindPhysics(int id) override {
    constexpr FP length = 5, radius = 5;
    OnCreatePhxCapsule(id, length, radius);
    Body()->SetLayer(CLayerMgr::Stone);
  }
  void BeHit(GameBattleActType, const BattleCommand& data) override {
    const auto* const record = std::get_if<CAttackData>(&data);
    const bool isFromHero = record && dynamic_cast<Player*>(record->source.Get());
    if (isFromHero && entOwner) entOwner->DispatchEvent(EntityEvent::Create150011Bullet, 0);
  }
};

// Skill 05: the boss vanishes, and the orb appears in the middle of the room. When the skill ends, the shards fly at
// the boss's target.
struct GathererHideInOrb : MonsterRoutine {  // in the game: AIBehavior_move15001105
  GathererHideInOrb(::Entity& entity, Shards& bullets) : MonsterRoutine(entity), bullets(bullets) {}
  Routine Run() override {
    bullets.clear();
    EquipWeapon(shardWeapon);  // with it, the tree makes the shards
    Hide();
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    const TSVector centerPos = room ? room->GetRoomCenterWorldPos() : Entity->Position();
    Entity->SetPosition(centerPos);
    AtEnd("shards", [this] {
      for (const auto& bullet : std::exchange(bullets, {})) {
        if (!IsDeadOrRemoved(bullet.Get())) bullet->Launch();
      }
    });
    const FP startTime = Now();
    co_await For(0.5_fp);
    CreateSpace(centerPos);
    while (!IsExpire(startTime, 4.5_fp)) co_await NextFrame();
  }
  void CreateSpace(TSVector centerPos) {  // the orb
    const auto orb = worldMgr->CreateEntityByTypeID(orbPart, ETypeEntity::EntityComp, centerPos, Rotation::identity,
                                                    {.owner = Entity});
    if (auto* const part = dynamic_cast<EntityComp*>(orb.Get())) part->SetOwner(Entity);
    if (orb) AtEnd("orb", [orb] { orb->DisposeAll(); });
  }

  Shards& bullets;  // the tree owns and fills this
};

// --- the boss. It only uses its first skill, whatever the config says: see Build()

struct GathererTree : BossTree {  // in the game: AIBehaviorTree_150011
  Skills CreateAIRoot() override {
    return {{"15001101", GatherBulletsAround()},
            {"15001102", SummonAnotherBoss()},
            {"15001103", SummonIntoCorners()},
            {"15001104", SwingBeam()},
            {"15001105", HideInOrb()}};
  }
  BehaviorNode GatherBulletsAround() { return Leaf<GathererGatherBullets>(); }
  BehaviorNode SummonAnotherBoss() { return Leaf<GathererSummonBoss>(); }
  BehaviorNode SummonIntoCorners() { return Leaf<GathererSummonIntoCorners>(); }
  BehaviorNode SwingBeam() { return Leaf<GathererFireBeam>(); }
  BehaviorNode HideInOrb() { return Leaf<GathererHideInOrb>(bullets1500110503); }

  BehaviorNode Build() override {
    BossTree::Build();
    Entity->playAttackWhenAniEnd = false;                        // the end of an attack's clip fires nothing
    return Sequence({PauseMs(2500), GetBossSkill("15001101")});  // whatever the config's phases say
  }
  EntityEventHandles DicEntityEventNHandle() override {
    auto handles = BossTree::DicEntityEventNHandle();
    handles.emplace_back(EntityEvent::Create150011Bullet, EventHandle(this, &GathererTree::CreateBullet));
    return handles;
  }
  void CreateBullet(const std::string&, int, const EventArgs&) {  // a hero has hit the orb
    constexpr std::size_t maxShards = 11;
    if (bullets1500110503.size() >= maxShards || !Entity->Weapon) return;
    const auto bullet = Entity->Weapon->BulletCreater().CreateBulletOne({0, 0.5_fp, 0});
    if (auto* const shard = dynamic_cast<GathererShard*>(bullet.Get())) bullets1500110503.push_back(shard);
  }
  Shards bullets1500110503;
};

}  // namespace

void RegisterBoss150011(const CreatureClasses& all) {
  all.bullets.Add<GathererSwingingBeam>(beamWeapon);
  all.bullets.Add<GathererShard>(shardWeapon);
  all.parts.Add<GathererOrb>(orbPart);
  all.trees.Add<GathererTree>(150011);
}
