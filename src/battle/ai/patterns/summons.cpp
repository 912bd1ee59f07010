#include "battle/ai/patterns/summons.h"

#include <algorithm>
#include <array>

#include "battle/entity/ai_entity.h"
#include "battle/entity/animator.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"

using enum EAIBehaviorState;

Ref<MonsterEntity> SummonMonster(const Entity& boss, int id, TSVector place) {
  // The free cell has to be known first: a monster that is created outside of all rooms belongs to none, and never
  // acts.
  if (const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) {
    place = room->NearestFree({place.x, 0, place.z});
  }
  return WorldMgr::Get()->CreateEntity<MonsterEntity>(id, place, boss.transform->GetRotation());
}

TSVector RandomPosition(const CRoomInstance& room) {
  enum Band { Low, Middle, High };  // part of the room's width or height
  // Columns and rows of the eight zones around the middle of the room.
  static constexpr std::array<std::array<Band, 2>, 8> zones{{{Low, Low},
                                                             {Middle, Low},
                                                             {High, Low},
                                                             {High, Middle},
                                                             {High, High},
                                                             {Middle, High},
                                                             {Low, High},
                                                             {Low, Middle}}};
  const auto drawCell = [](Band band, int size) {
    switch (band) {
      case Low: return RandomMgr::Get().Range(2, 5);
      case Middle: return RandomMgr::Get().Range(5, size - 5);
      case High: return RandomMgr::Get().Range(size - 5, size - 2);
    }
    return 0;
  };
  const auto& [column, row] = zones[std::size_t(RandomMgr::Get().Range(0, 8))];
  const int x = drawCell(column, room.RoomWidth());
  const int y = drawCell(row, room.RoomHeight());
  return CMapMgr::GetWorldPosition(x + room.StartX(), y + room.StartY());
}

// --- around a boss

SummonAroundBoss::SummonAroundBoss(::Entity& entity, const SummonsAround& summons)
    : MonsterRoutine(entity),
      summons(summons),
      arrivals(std::size_t(summons.count), ReusableEffect(entity, arrivalEffect)) {}

bool SummonAroundBoss::CanContinue() {
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  constexpr int maxMonsters = 4;  // with the boss
  return room && room->GetCurRoomMonsterCount() <= maxMonsters;
}

Routine SummonAroundBoss::Run() {
  std::vector<TSVector> places;
  if (const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) places = DrawPlaces(*room);
  AniMachine().ChangeState("Skill01");
  co_await For(summons.delaySeconds);
  for (std::size_t i = 0; i < places.size(); ++i) {
    if (i > 0) co_await For(summons.secondsApart);
    const int kind = summons.kinds[std::size_t(RandomMgr::Get().Range(0, int(summons.kinds.size())))];
    const auto monster = SummonMonster(*Entity, kind, places[i]);
    arrivals[i].ShowForMs(1500, monster->Position() + TSVector::up * 0.2_fp);
  }
}

// Draws a place within the square for each monster. Then the place is moved along its longer axis, so that it is 4 m
// away from the boss there. Where a wall is near, the boss stands at the edge of the square: no monster comes to that
// side.
std::vector<TSVector> SummonAroundBoss::DrawPlaces(const CRoomInstance& room) const {
  constexpr FP distance = 4;
  const Vector2Int boss = room.GetRoomXY(Entity->Position());
  const FP spread = summons.metres, nearWall = spread + 2;
  const auto lowEnd = [&](int bossCell) { return FP(bossCell) < nearWall ? FP(0) : -spread; };
  const auto highEnd = [&](int bossCell, int size) { return FP(bossCell) > FP(size) - nearWall ? FP(0) : spread; };
  std::vector<TSVector> places;
  for (int i = 0; i < summons.count; ++i) {
    FP x = RandomMgr::Get().Range(lowEnd(boss.x), highEnd(boss.x, room.RoomWidth()));
    FP y = RandomMgr::Get().Range(lowEnd(boss.y), highEnd(boss.y, room.RoomHeight()));
    FP& longer = Abs(x) > Abs(y) ? x : y;
    longer = longer < 0 ? -distance : distance;
    places.push_back(Entity->Position() + TSVector{x, 0, -y});  // row numbers grow towards -z
  }
  return places;
}

// --- along the walls

Routine SummonBesideWalls::Run() {
  TurnTo(Target());
  while (!IsTurnOver()) co_await NextFrame();
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  constexpr int maxMonsters = 2;  // with the boss
  if (!room || !Target() || room->GetCurRoomMonsterCount() > maxMonsters) co_return;

  std::vector<TSVector> places;
  for (ReusableEffect& mark : marks) {
    places.push_back(room->NearestFree(RandomPosition(*room)));
    mark.ShowForMs(2000, places.back());
  }
  for (int frame = 0; frame < 3; ++frame) co_await NextFrame();  // the marks are seen before the monsters
  PlayState("Skill03");
  for (const TSVector place : places) {
    SummonMonster(*Entity, kinds[std::size_t(RandomMgr::Get().Range(0, int(kinds.size())))], place);
  }
}

// --- monsters that split

void DivideManager::Divide(bool isLastDivide, const std::vector<DivideData>& parts) {
  EventArgs args{Ref<BaseEntity>(Entity)};
  std::vector<Ref<MonsterEntity>> monsters;
  const CRoomInstance* const room = CMapMgr::Get()->GetEntityRoomInstance(Entity);
  for (const DivideData& part : parts) {
    TSVector ground{part.position.x, 0, part.position.z};
    if (room) ground = room->NearestFree(ground);  // not inside a rock
    const auto monster = WorldMgr::Get()->CreateEntity<MonsterEntity>(part.divideId, ground, part.quaternion);
    monsters.push_back(monster);
    args.push_back(monster);
  }
  for (const auto& monster : monsters) {
    monster->DispatchEvent(isLastDivide ? EntityEvent::LastDivide : EntityEvent::Divide, 0, args);
  }
}

TSVector DivideManager::DividePos(const ::Entity& entity) {
  const CMapMgr& map = *CMapMgr::Get();
  // The room in which the heroes fight, or else the entity's own.
  const CRoomInstance* room = map.GetCurRoomInstance();
  if (!room || room->RoomState() != ERoomState::eFight) room = map.GetEntityRoomInstance(&entity);
  return room ? room->RandomItemSide(entity) : entity.Position();
}

// --- quotas. uid: of a quota. idCall: config id of the summoned monsters

int CallData::NumCanCall() const {
  const int left = std::min(maxNumCall - CurNumCall, maxNumAlive - CurNumAlive);
  return left >= perNumCall ? perNumCall : 0;
}

void CallData::UpdateNumCall(int delta) {
  if (delta > 0) CurNumCall += delta;
  CurNumAlive = std::max(0, CurNumAlive + delta);
}

const CallData* CallManager::GetCalldata(int64_t uid) const {
  const auto found = quotas.find(uid);
  return found == quotas.end() ? nullptr : &found->second;
}

bool CallManager::CanCall(int64_t uid) const {
  const CallData* const calldata = GetCalldata(uid);
  return calldata && calldata->CanCall();
}

bool CallManager::GetCanCall(int idCall) const {
  const auto found = std::ranges::find(quotas, idCall, [](const auto& entry) { return entry.second.IDCall; });
  return found == quotas.end() || found->second.CanCall();  // without a quota, there is no limit
}

void CallManager::Call(int64_t uid) {
  const auto found = quotas.find(uid);
  // "The data of this summon isn't registered. Please register it with RegisterCalldata."
  if (found == quotas.end()) return Diagnostic::Error("【召唤】召唤数据未注册，请通过RegisterCalldata注册");
  CallData& calldata = found->second;
  const int count = calldata.NumCanCall();
  if (!calldata.calPosiCall) return;
  for (int i = 0; i < count; ++i) {
    Call(calldata.IDCall, calldata.calPosiCall(i));
    calldata.UpdateNumCall(1);
  }
}

void CallManager::Call(int idCall, TSVector2 position) {
  const TSVector ground{position.x, 0, position.y};
  const auto monster = WorldMgr::Get()->CreateEntity<MonsterEntity>(idCall, ground, Rotation::identity);
  monster->SetParent(Entity);  // when the monster dies, it calls Die() of its parent's manager
}

void CallManager::Die(int idCall, int numDead) {
  for (auto& [uid, calldata] : quotas) {
    if (calldata.IDCall == idCall) calldata.UpdateNumCall(-numDead);
  }
}

SummonByQuota::SummonByQuota(::Entity& entity, CallData quota) : AIBehavior_entity(entity) {
  if (!GetCallManager()) return;
  uid = quota.UID = GetCallManager()->ApplyUIDCalldata();
  GetCallManager()->RegisterCalldata(std::move(quota));
}

CallManager* SummonByQuota::GetCallManager() const {
  const auto* const self = dynamic_cast<AIEntity*>(Entity);
  return self ? self->CallManager.Get() : nullptr;
}

EAIBehaviorState SummonByQuota::FrameTick(FP) {
  if (Entity->IsDead()) return FAIL;
  if (GetCallManager()) GetCallManager()->Call(uid);
  return SUCCESS;
}

EAIBehaviorState SplitIntoSeveral::FrameTick(FP) {
  const auto* const self = dynamic_cast<AIEntity*>(Entity);
  if (!self || !self->DivideManager) return SUCCESS;
  std::vector<DivideManager::DivideData> parts;
  for (int i = 0; i < count; ++i) {
    parts.push_back({kind, DivideManager::DividePos(*Entity), Entity->transform->GetRotation()});
  }
  constexpr bool isLastDivide = false;
  self->DivideManager->Divide(isLastDivide, parts);
  return SUCCESS;
}
