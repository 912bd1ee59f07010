// Monsters that summon others ("call" in names), or split into several.
#pragma once

#include <functional>
#include <map>
#include <vector>

#include "battle/ai/engine/pattern.h"

// Creates a monster on the free cell nearest to a place. Never null.
Ref<MonsterEntity> SummonMonster(const Entity& boss, int id, TSVector place);

// A random place near the walls of the room, 2 cells from them at least.
TSVector RandomPosition(const CRoomInstance& room);

// --- skills of bosses. Nobody comes while the room is full

struct SummonsAround {
  int count;
  FP secondsApart;
  FP delaySeconds = 0;     // before the first monster
  std::vector<int> kinds;  // config ids, to draw from
  FP metres = 4;           // see SummonAroundBoss
};
// Summons monsters one after the other, to random places around the boss: 4 m away from it along one axis, and up to
// `metres` along the other.
class SummonAroundBoss : public MonsterRoutine {
 public:
  SummonAroundBoss(::Entity& entity, const SummonsAround& summons);

 private:
  Routine Run() override;
  bool CanContinue() override;  // until the room is full
  std::vector<TSVector> DrawPlaces(const CRoomInstance& room) const;

  const SummonsAround summons;
  std::vector<ReusableEffect> arrivals;  // an effect for each monster
};
using AIBehavior_move15000205 = SummonAroundBoss;  // old name

struct SummonsAlongWalls {
  std::vector<int> kinds;  // config ids, to draw from
  FP markSize = 2;         // times the effect's own size
};
// Marks four places along the walls, and summons a monster to each a moment later.
class SummonBesideWalls : public MonsterRoutine {
 public:
  SummonBesideWalls(::Entity& entity, SummonsAlongWalls summons)
      : MonsterRoutine(entity),
        kinds(std::move(summons.kinds)),
        marks(4, ReusableEffect(entity, arrivalEffect, summons.markSize)) {}

 private:
  Routine Run() override;
  const std::vector<int> kinds;
  std::vector<ReusableEffect> marks;
};
using AIBehavior_move15000802 = SummonBesideWalls;  // old name

// --- monsters that split

// Splits one monster into several. Each monster has a manager, even if it never splits.
class DivideManager : public Object {
 public:
  struct DivideData {
    int divideId = 0;  // config id of the new monster
    TSVector position;
    Rotation quaternion = Rotation::identity;
  };
  explicit DivideManager(AIEntity& entity) : Object(&worldDeletionList), Entity(&entity) {}
  // Creates the parts, and tells each of them by an event about this monster and all parts. isLastDivide: this monster
  // is dying, so the parts can't become one monster again.
  void Divide(bool isLastDivide, const std::vector<DivideData>& parts);
  static TSVector DividePos(const ::Entity& entity);  // a free place beside the entity

 private:
  AIEntity* const Entity;  // owns this
};

// --- quotas. No monster of the game has one, and none uses the nodes below

// How many monsters of one kind a monster may summon.
struct CallData {
  int64_t UID = 0;                                  // of this quota, from CallManager::ApplyUIDCalldata()
  int IDCall = 0;                                   // the kind of the summoned monsters: a config id
  int maxNumAlive = 0;                              // how many of them may live at once
  int maxNumCall = 0;                               // how many may be summoned in all
  int perNumCall = 0;                               // how many come at a time. Never fewer: then none comes
  std::function<TSVector2(int index)> calPosiCall;  // the place of each monster, on the ground. Empty: none comes
  int CurNumAlive = 0, CurNumCall = 0;              // so far

  bool CanCall() const { return NumCanCall() > 0; }
  int NumCanCall() const;         // perNumCall or 0
  void UpdateNumCall(int delta);  // above 0: so many were summoned; below 0: so many have died
};

// The quotas of one monster. Each monster has a manager, even if it summons nobody.
class CallManager : public Object {
 public:
  explicit CallManager(AIEntity& entity) : Object(&worldDeletionList), Entity(&entity) {}
  int64_t ApplyUIDCalldata() { return nextUID++; }
  void RegisterCalldata(CallData calldata) { quotas[calldata.UID] = std::move(calldata); }
  const CallData* GetCalldata(int64_t uid) const;  // null: not registered
  bool CanCall(int64_t uid) const;
  void Call(int64_t uid);                     // summons as many monsters as the quota allows
  void Call(int idCall, TSVector2 position);  // summons one monster, whatever the quotas say
  void Die(int idCall, int numDead);          // to be called when summoned monsters have died

  // --- nothing here calls these
  bool GetCanCall(int idCall) const;  // true for a kind without a quota

 private:
  AIEntity* const Entity;  // owns this
  int64_t nextUID = 0;
  std::map<int64_t, CallData> quotas;  // by UID
};

// Summons once a run, as the quota allows.
class SummonByQuota : public AIBehavior_entity {
 public:
  SummonByQuota(::Entity& entity, CallData quota);

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  CallManager* GetCallManager() const;
  int64_t uid = 0;  // of the quota
};
using AIBehavior_call = SummonByQuota;  // old name

// Splits its entity into several monsters of one kind.
class SplitIntoSeveral : public AIBehavior_entity {
 public:
  SplitIntoSeveral(::Entity& entity, int kind, int count) : AIBehavior_entity(entity), kind(kind), count(count) {}

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const int kind;  // of the new monsters: a config id
  const int count;
};
using AIBehavior_divide = SplitIntoSeveral;  // old name
