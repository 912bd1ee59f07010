#include "battle/ai/patterns/summons.h"

#include <array>

#include "battle/entity/ai_entity.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "core/log/diagnostic.h"

using enum EAIBehaviorState;

// --- vanishing

void AIBehavior_move15000604::Initialize() {
  AIBehavior_move::Initialize();
  skillTime = Now() + 2;
  Vanish();
}

EAIBehaviorState AIBehavior_move15000604::FrameTick(FP) {
  if (skillTime > Now()) return RUNNING;
  if (const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) ComeBack(room->RandomPositionInRoom(2));
  return SUCCESS;
}

void AIBehavior_move15000604::Vanish() {
  away = true;
  AtEnd("away", [this, home = Entity->Position()] {  // interrupted while it was gone: it is back where it vanished
    if (!away) return;
    AppearAt({home.x, 0, home.z});
    Entity->SetActive(true);
  });
  LaterInRun(0.28_fp, [this] { AppearAt(Entity->Position() + TSVector::up * 100); });
  Flash(left, false);
}

void AIBehavior_move15000604::ComeBack(TSVector position) {
  AppearAt(position);
  away = false;
  Flash(entered, true);
}

void AIBehavior_move15000604::Flash(Mark& mark, bool isSeen) {
  mark.Show(Entity->Position(), 1250);
  LaterInRun(0.28_fp, [this, isSeen] { Entity->SetActive(isSeen); });
}

// --- monsters around it

AIBehavior_move15000205::AIBehavior_move15000205(::Entity& entity, FP spawninterval, int totalcount, FP delay,
                                                 std::vector<int> spawnID, FP DomainRange)
    : AIBehavior_move(entity),
      spawnInterval(spawninterval),
      delayTime(delay),
      totalCount(totalcount),
      spawnID(std::move(spawnID)),
      domainRange(DomainRange),
      spawnEffs(std::size_t(totalcount), Mark(entity, 4000176)) {}

void AIBehavior_move15000205::Initialize() {
  AIBehavior_move::Initialize();
  curSpawnCount = 0;
  if (const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) SetSpawnPos(*room);
  Machine().ChangeState("Skill01");
  startTime = Now();
}

// On a square around it, but on no side where a wall is near.
void AIBehavior_move15000205::SetSpawnPos(const CRoomInstance& room) {
  constexpr FP half = 4;
  const Vector2Int cell = room.GetRoomXY(Entity->Position());
  const FP margin = domainRange + 2;
  const auto low = [&](int at) { return FP(at) < margin ? FP(0) : -domainRange; };
  const auto high = [&](int at, int size) { return FP(at) > FP(size) - margin ? FP(0) : domainRange; };
  spawnPos.clear();
  for (int i = 0; i < totalCount; ++i) {
    FP x = RandomMgr::Get().Range(low(cell.x), high(cell.x, room.RoomWidth()));
    FP y = RandomMgr::Get().Range(low(cell.y), high(cell.y, room.RoomHeight()));
    FP& longer = Abs(x) > Abs(y) ? x : y;
    longer = longer < 0 ? -half : half;
    spawnPos.push_back(Entity->Position() + TSVector{x, 0, -y});
  }
}

EAIBehaviorState AIBehavior_move15000205::FrameTick(FP) {
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  if (!room || room->GetCurRoomMonsterCount() > 4) return SUCCESS;
  if (!IsExpire(startTime, delayTime)) return RUNNING;
  if (curSpawnCount == 0 || IsExpire(startSpawnTime, spawnInterval)) Spawn();
  return curSpawnCount == totalCount ? SUCCESS : RUNNING;
}

void AIBehavior_move15000205::Spawn() {
  const auto i = std::size_t(curSpawnCount++);
  const int id = spawnID[std::size_t(RandomMgr::Get().Range(0, totalCount - 1))];
  if (const auto monster = CallMonster(*Entity, id, spawnPos[i])) {
    spawnEffs[i].Show(monster->Position() + TSVector::up * 0.2_fp, 1500);
  }
  startSpawnTime = Now();
}

// --- monsters along the walls

void AIBehavior_move15000802::Initialize() {
  AIBehavior_move::Initialize();
  waitTime = 0;
  Turning().RotateHero(Target());
}

EAIBehaviorState AIBehavior_move15000802::FrameTick(FP deltaTime) {
  if (!TurnOver()) return RUNNING;
  if (waitTime == 0) {
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room || !Target() || room->GetCurRoomMonsterCount() > 2) return SUCCESS;
    Warning(*room);
  }
  waitTime += deltaTime;
  if (waitTime < 0.2_fp) return RUNNING;
  GenerateMonster();
  return SUCCESS;
}

void AIBehavior_move15000802::Warning(const CRoomInstance& room) {
  tSVectorPos.clear();
  for (Mark& mark : warningEffects) mark.Show(tSVectorPos.emplace_back(room.NearestFree(RandomPosition(room))), 2000);
}

void AIBehavior_move15000802::GenerateMonster() {
  PlayState("Skill03");
  for (const TSVector place : tSVectorPos) {
    CallMonster(*Entity, MonsterIDs[std::size_t(RandomMgr::Get().Range(0, int(MonsterIDs.size())))], place);
  }
}

// --- a burst

void AIBehavior_move15000602::Initialize() {
  AIBehavior_move::Initialize();
  bulletCount = shots;
  atkTime = Now() + atkCDTime;
  Entity->ChangeWeapon(weapon);
  Turning().RotateHero(Target());
  PlayState("Skill02");
}

EAIBehaviorState AIBehavior_move15000602::FrameTick(FP) {
  if (!TurnOver()) return RUNNING;
  if (bulletCount <= 0) return SUCCESS;
  if (atkTime <= Now()) {
    atkTime = Now() + atkCDTime;
    Fire();
    --bulletCount;
  }
  return RUNNING;
}

// --- what they need

FP AliveTime(int bulletID) {
  if (const auto row = CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(bulletID)) return FP(row->iAliveTime) / 1000;
  Diagnostic::Error("bullet {0} has no row", bulletID);
  return 0;
}

TSVector GetVerticalDir(TSVector vec) {
  if (vec.z == 0) return TSVector{0, vec.y, 1}.Normalized();
  const FP z = Abs(vec.z);  // no quotient: it would overflow where the way runs almost along x
  return TSVector{z, vec.y * z, vec.z < 0 ? vec.x : -vec.x}.Normalized();
}

TSVector RandomPosition(const CRoomInstance& room) {
  enum Band { Low, Middle, High };
  static constexpr std::array<std::array<Band, 2>, 8> zones{{{Low, Low},
                                                             {Middle, Low},
                                                             {High, Low},
                                                             {High, Middle},
                                                             {High, High},
                                                             {Middle, High},
                                                             {Low, High},
                                                             {Low, Middle}}};
  const auto draw = [](Band band, int size) {
    return band == Low      ? RandomMgr::Get().Range(2, 5)
           : band == Middle ? RandomMgr::Get().Range(5, size - 5)
                            : RandomMgr::Get().Range(size - 5, size - 2);
  };
  const auto& [column, row] = zones[std::size_t(RandomMgr::Get().Range(0, 8))];
  const int x = draw(column, room.RoomWidth());
  const int y = draw(row, room.RoomHeight());
  return CMapMgr::GetWorldPosition(x + room.StartX(), y + room.StartY());
}

Ref<MonsterEntity> CallMonster(const Entity& boss, int id, TSVector place) {
  const auto monster = WorldMgr::Get()->CreateEntity<MonsterEntity>(id, place, boss.transform->GetRotation());
  if (monster) CMapMgr::Get()->PutOnFreeCell(*monster);
  return monster;
}
