/*
 * Creates summoned monsters within a quota, and the parts of an entity that splits. A summoning
 * leaf registers its quota once, when it is built, and keeps the uid; each tick then spends from
 * that quota through the manager, and Die() gives living places back. Splitting has no quota: the
 * leaf collects the parts, and the manager creates them and then tells each one of the whole
 * group.
 */
#include "battle/ai/engine/summon.h"

#include <algorithm>

#include "battle/entity/ai_entity.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"

// All or nothing: a group comes only if it fits whole into both limits. With perNumCall 3,
// maxNumCall 10 and CurNumCall 8, only 2 are left, so the result is 0, not 2.
int CallData::NumCanCall() const {
  return maxNumCall - CurNumCall >= perNumCall && maxNumAlive - CurNumAlive >= perNumCall ? perNumCall : 0;
}

// A death lowers only the number alive; what was spent of the total stays spent. From 5 called and
// 1 alive, a delta of -2 leaves 5 and 0.
void CallData::UpdateNumCall(int delta) {
  if (delta > 0) CurNumCall += delta;
  CurNumAlive = std::max(0, CurNumAlive + delta);
}

const CallData* CallManager::GetCalldata(int64_t uid) const {
  const auto found = _dicCall.find(uid);
  return found == _dicCall.end() ? nullptr : &found->second;
}

bool CallManager::CanCall(int64_t uid) const {
  const CallData* const calldata = GetCalldata(uid);
  return calldata && calldata->CanCall();
}

bool CallManager::GetCanCall(int idCall) const {
  const auto found = std::ranges::find(_dicCall, idCall, [](const auto& entry) { return entry.second.IDCall; });
  return found == _dicCall.end() || found->second.CanCall();
}

void CallManager::Call(int64_t uid) {
  const auto found = _dicCall.find(uid);
  if (found == _dicCall.end()) return Diagnostic::Error("【召唤】召唤数据未注册，请通过RegisterCalldata注册");
  CallData& calldata = found->second;
  // Taken once before the loop, because UpdateNumCall() in the loop changes what NumCanCall()
  // would return.
  const int count = calldata.NumCanCall();
  if (!calldata.calPosiCall) return;
  for (int i = 0; i < count; ++i) {
    Call(calldata.IDCall, calldata.calPosiCall(i));
    calldata.UpdateNumCall(1);
  }
}

// Doesn't touch the quotas; the overload with a uid does the counting. The y of the flat position
// becomes z in the world.
void CallManager::Call(int idCall, TSVector2 position) {
  const TSVector ground{position.x, 0, position.y};
  const auto monster = WorldMgr::Get()->CreateEntity<MonsterEntity>(idCall, ground, Rotation::identity);
  if (monster) monster->SetParent(Entity);  // who hears of its death
}

void CallManager::Die(int idCall, int numDead) {
  for (auto& [uid, calldata] : _dicCall) {
    if (calldata.IDCall == idCall) calldata.UpdateNumCall(-numDead);
  }
}

void CallManager::Die(int64_t uid, int, int numDead) {
  if (const auto found = _dicCall.find(uid); found != _dicCall.end()) found->second.UpdateNumCall(-numDead);
}

void DivideManager::Divide(bool isLastDivide, const std::vector<DivideData>& parts) {
  EventArgs args{Ref<BaseEntity>(Entity)};
  std::vector<Ref<MonsterEntity>> monsters;
  const CRoomInstance* const room = CMapMgr::Get()->GetEntityRoomInstance(Entity);
  for (const DivideData& part : parts) {
    TSVector ground{part.position.x, 0, part.position.z};
    if (room) ground = room->NearestFree(ground);  // not inside a rock
    const auto monster = WorldMgr::Get()->CreateEntity<MonsterEntity>(part.divideId, ground, part.quaternion);
    if (!monster) continue;
    monsters.push_back(monster);
    args.push_back(monster);
  }
  // A second loop, so that the first part to hear of the split already gets the full list: the
  // parent at index 0, then each part that could be created.
  for (const auto& monster : monsters) {
    monster->DispatchEvent(isLastDivide ? EntityEvent::LastDivide : EntityEvent::Divide, 0, args);
  }
}

TSVector DivideManager::DividePos(const ::Entity& entity) {
  const CMapMgr& map = *CMapMgr::Get();
  const CRoomInstance* room = map.GetCurRoomInstance();
  // The current room counts only during a fight. Otherwise the entity's own room is searched.
  if (!room || room->RoomState() != ERoomState::eFight) room = map.GetEntityRoomInstance(&entity);
  return room ? room->RandomItemSide(entity, 2) : entity.Position();
}

// --- leaves

AIBehavior_call::AIBehavior_call(::Entity& entity, CallData quota) : AIBehavior_entity(entity) {
  if (!Calls()) return;
  // The uid must be in the quota before the move, since RegisterCalldata() uses it as the key.
  uid = quota.UID = Calls()->ApplyUIDCalldata();
  Calls()->RegisterCalldata(std::move(quota));
}

CallManager* AIBehavior_call::Calls() const {
  const auto* const self = dynamic_cast<AIEntity*>(Entity);
  return self ? self->CallManager.Get() : nullptr;
}

// A used-up quota is still a SUCCESS, so only the death of the entity makes this leaf fail.
EAIBehaviorState AIBehavior_call::FrameTick(FP) {
  if (Entity->IsDead()) return EAIBehaviorState::FAIL;
  if (Calls()) Calls()->Call(uid);
  return EAIBehaviorState::SUCCESS;
}

EAIBehaviorState AIBehavior_divide::FrameTick(FP) {
  const auto* const self = dynamic_cast<AIEntity*>(Entity);
  if (!self || !self->DivideManager) return EAIBehaviorState::SUCCESS;
  std::vector<DivideManager::DivideData> parts;
  for (int i = 0; i < _numDivide; ++i) {
    parts.push_back({_idDivide, DivideManager::DividePos(*Entity), Entity->transform->GetRotation()});
  }
  self->DivideManager->Divide(false, parts);
  return EAIBehaviorState::SUCCESS;
}
