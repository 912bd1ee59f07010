// The Gatherer, boss 150011. It has five skills, but only uses the first:
//   01  eight bullets appear around the boss, and fly off together
//   02  it calls another boss
//   03  it calls a monster into each corner of the room
//   04  a beam that swings slowly
//   05  it hides in an orb. Each hit of a hero adds a shard that circles the orb. In the end all shards fly off
#include <array>
#include <vector>

#include "battle/ai/patterns/summons.h"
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

namespace {

// --- skill 01: bullets appear around the boss, and fly off together

constexpr int gatheringWeapon = 15001101;

struct GathererGatherBullets : MonsterRoutine {  // old name: AIBehavior_move15001101
  explicit GathererGatherBullets(::Entity& entity) : MonsterRoutine(entity), mark(entity, strikeMarkEffect) {}
  Routine Run() override {
    const auto places = DrawPlaces();
    EquipWeapon(gatheringWeapon);
    for (std::size_t i = 0; i < places.size(); ++i) {
      if (i > 0) co_await For(0.8_fp);
      mark.ShowForMs(500, Entity->Position() + Entity->GetOffsetPos(places[i] + TSVector::up * 0.1_fp));
      HoldBullet(Shoot(places[i]));
    }
    co_await NextFrame();
    ReleaseBullets();
  }
  static std::array<TSVector, 8> DrawPlaces() {  // to the boss's right, up and ahead
    std::array<TSVector, 8> places;
    int angle = 0;
    for (TSVector& place : places) {
      angle = (angle + RandomMgr::Get().Range(20, 45)) % 360;
      const FP distance = RandomMgr::Get().Range(FP(3), FP(9));
      place = {distance * Sin(angle), 0.2_fp, distance * Cos(angle)};
    }
    return places;
  }

  ReusableEffect mark;
};

// --- skills 02 and 03: calls guests

// The base of both skills. A guest leaves when its tree has counted more than maxAttacks attacks (AttackCount). But few
// trees count them, so most guests stay.
struct GathererSummonGuests : MonsterRoutine {
  GathererSummonGuests(::Entity& entity, int maxAttacks) : MonsterRoutine(entity), maxAttacks(maxAttacks) {}
  Routine Run() override {
    std::erase_if(guests, [](const auto& guest) { return IsDeadOrRemoved(guest.Get()); });
    if (const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) SummonGuests(*room);
    co_return;
  }
  virtual void SummonGuests(const CRoomInstance& room) = 0;
  void AddGuest(int id, TSVector place) {
    const auto guest = SummonMonster(*Entity, id, place);
    guests.push_back(guest);
    guest->BehaviorTree->AddActionPlayerAICallBack({this, &GathererSummonGuests::DismissGuests});
  }
  void DismissGuests() {  // after each tick of a guest
    for (const auto& guest : guests) {
      if (!IsDeadOrRemoved(guest.Get()) && guest->BehaviorTree->AttackCount > maxAttacks) guest->Disappear();
    }
  }

  const int maxAttacks;
  std::vector<Weak<MonsterEntity>> guests;
};

// The other boss stays, since none of these three counts its attacks.
struct GathererSummonBoss : GathererSummonGuests {  // old name: AIBehavior_move15001102
  explicit GathererSummonBoss(::Entity& entity) : GathererSummonGuests(entity, 1) {}
  void SummonGuests(const CRoomInstance& room) override {
    static constexpr int bosses[] = {150014, 150013, 150012};
    const int boss = bosses[RandomMgr::Get().Range(0, 3)];
    AddGuest(boss, room.RandomPositionInRoom(4));  // if possible, 4 cells or more from the walls
  }
};

// Calls one monster into each corner. Monster 120026 leaves at once, since its AttackCount is 1 from the start.
struct GathererSummonIntoCorners : GathererSummonGuests {  // old name: AIBehavior_move15001103
  explicit GathererSummonIntoCorners(::Entity& entity) : GathererSummonGuests(entity, 0) {}
  void SummonGuests(const CRoomInstance& room) override {
    constexpr int toEdge = 4;  // cells
    int id = 120025;           // the first of four monsters, one for each corner
    for (const int x : {toEdge, room.RoomWidth() - toEdge}) {
      for (const int y : {toEdge, room.RoomHeight() - toEdge})
        AddGuest(id++, CMapMgr::Get()->GetWorldPositionInRoom(x, y));
    }
  }
};

// --- skill 04: a beam that swings slowly

constexpr int beamWeapon = 15001104;

// A level beam. It begins 10 degrees beside the boss's target, and turns by a degree a second.
class GathererSwingingBeam : public LaserBeam {  // old name: Bullet15001104
  bool enableToRotate() const override { return true; }
  TSVector offset() const override { return {0, 0, 0.7_fp}; }
  FP LaunchHeight() const override { return 2.5_fp; }
  void CallAwake() override {
    LaserBeam::CallAwake();
    const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
    const TSVector from = EntityOwn ? EntityOwn->Position() : Position();
    PointAt(MathUtils::getAngle((target ? target->Position() : TSVector()) - from) - 10);
    lastHeading = eulerAngle.y + 90;
  }
  void OnTick() override {
    LaserBeam::OnTick();
    constexpr int degreesPerSecond = 1;
    if (eulerAngle.y < lastHeading) PointAt(eulerAngle.y + degreesPerSecond * LogicFrameDeltaFP);
  }
  void PointAt(FP heading) {
    eulerAngle = {0, heading, 0};
    transform->SetRotation(Rotation::Euler(0, heading, 0));
  }
  FP lastHeading;  // where it stops
};

struct GathererFireBeam : MonsterRoutine {  // old name: AIBehavior_move15001104
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(beamWeapon);
    ShootAimed();
    co_return;
  }
};

// --- skill 05: hides in an orb, and each hit adds a shard

constexpr int shardWeapon = 1500110503;
constexpr int orbPart = 15001105;

// Circles around the orb until it is launched at the boss's target.
class GathererShard : public BulletBaseEntity {  // old name: Bullet1500110503
 public:
  void Launch() {
    isLaunched = true;
    const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
    if (!target) return;
    direction = (target->Position() + TSVector::up * 0.5_fp - Position()).Normalized();
    transform->SetRotation(Rotation::Euler(0, MathUtils::getAngle(direction), 0));
  }

 private:
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    enableOverDistance = false;
    center = (EntityOwn ? EntityOwn->Position() : Position()) + TSVector::up * 0.5_fp;
    constexpr FP radius = 6;
    SetPosition(center + TSVector{0, 0, radius});
  }
  void CallStart() override {
    BulletBaseEntity::CallStart();
    MoveSpd = 4;  // m a second
  }
  void OnMove() override {}
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (isLaunched) return SetPosition(Position() + direction * MoveSpd * LogicFrameDeltaFP);
    constexpr FP degreesPerFrame = 6;
    SetPosition(center + Rotation::Euler(0, degreesPerFrame, 0) * (Position() - center));
    transform->Rotate({0, degreesPerFrame, 0});
  }
  TSVector center;              // of its circle
  TSVector direction{1, 0, 0};  // after the launch. Without a target, it flies along +x
  bool isLaunched = false;
};
using Shards = std::vector<Weak<GathererShard>>;

class GathererOrb : public EntityComp, public IAttackable {  // old name: EntityComp15001105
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

// The boss vanishes, and the orb appears in the middle of the room. When the skill ends, the shards fly at the boss's
// target.
struct GathererHideInOrb : MonsterRoutine {  // old name: AIBehavior_move15001105
  GathererHideInOrb(::Entity& entity, Shards& shards) : MonsterRoutine(entity), shards(shards) {}
  Routine Run() override {
    shards.clear();
    EquipWeapon(shardWeapon);  // with it, the tree makes the shards
    Hide();
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    const TSVector middle = room ? room->GetRoomCenterWorldPos() : Entity->Position();
    Entity->SetPosition(middle);
    AtEnd("shards", [this] {
      for (const auto& shard : shards) {
        if (!IsDeadOrRemoved(shard.Get())) shard->Launch();
      }
      shards.clear();
    });
    const FP start = Now();
    co_await For(0.5_fp);
    const auto orb =
        worldMgr->CreateEntityByTypeID(orbPart, ETypeEntity::EntityComp, middle, Rotation::identity, {.owner = Entity});
    AtEnd("orb", [orb] { orb->DisposeAll(); });
    while (!IsExpire(start, 4.5_fp)) co_await NextFrame();
  }

  Shards& shards;  // the tree owns and fills this
};

// --- the boss. It only uses its first skill, whatever the config says: see Build()

struct GathererTree : BossTree {  // old name: AIBehaviorTree_150011
  Skills CreateAIRoot() override {
    return {{"15001101", Leaf<GathererGatherBullets>()},
            {"15001102", Leaf<GathererSummonBoss>()},
            {"15001103", Leaf<GathererSummonIntoCorners>()},
            {"15001104", Leaf<GathererFireBeam>()},
            {"15001105", Leaf<GathererHideInOrb>(shards)}};
  }
  BehaviorNode Build() override {
    BossTree::Build();
    DontShootAtClipEnd();
    return Sequence({PauseMs(2500), GetBossSkill("15001101")});
  }
  EntityEventHandles DicEntityEventNHandle() override {
    auto handles = BossTree::DicEntityEventNHandle();
    handles.emplace_back(EntityEvent::Create150011Bullet, EventHandle(this, &GathererTree::AddShard));
    return handles;
  }
  void AddShard(const std::string&, int, const EventArgs&) {  // a hero has hit the orb
    constexpr std::size_t maxShards = 11;
    if (shards.size() >= maxShards || !Entity->Weapon) return;
    const auto bullet = Entity->Weapon->BulletCreater().CreateBulletOne({0, 0.5_fp, 0});
    if (auto* const shard = dynamic_cast<GathererShard*>(bullet.Get())) shards.push_back(shard);
  }
  Shards shards;  // of skill 05
};

}  // namespace

void RegisterBoss150011(const CreatureClasses& all) {
  all.bullets.Add<GathererSwingingBeam>(beamWeapon);
  all.bullets.Add<GathererShard>(shardWeapon);
  all.parts.Add<GathererOrb>(orbPart);
  all.trees.Add<GathererTree>(150011);
}
