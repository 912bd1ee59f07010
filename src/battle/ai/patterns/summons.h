// Monsters that summon other monsters ("call" in names), or split into several. Bosses summon nobody while the room is
// full.
#pragma once

#include <functional>
#include <map>
#include <vector>

#include "battle/ai/engine/pattern.h"

// How many monsters of one kind a monster may summon.
struct CallData {
  int64_t UID = 0;                                  // of this quota, from CallManager::ApplyUIDCalldata()
  int IDCall = 0;                                   // the kind of the summoned monsters: a config id
  int maxNumAlive = 0;                              // how many of them may live at once
  int maxNumCall = 0;                               // how many may be summoned in all
  int perNumCall = 0;                               // how many come at a time. Never fewer: then none comes
  int minRadiusCall = 0, maxRadiusCall = 0;         // nothing reads these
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
  int64_t ApplyUIDCalldata() { return _uidCalldataDispatcher++; }
  void RegisterCalldata(CallData calldata) { _dicCall[calldata.UID] = std::move(calldata); }
  const CallData* GetCalldata(int64_t uid) const;  // null: not registered
  bool CanCall(int64_t uid) const;
  void Call(int64_t uid);                     // summons as many monsters as the quota allows
  void Call(int idCall, TSVector2 position);  // summons one monster, whatever the quotas say
  void Die(int idCall, int numDead);          // to be called when summoned monsters have died

  // --- nothing here calls these
  bool GetCanCall(int idCall) const;  // true for a kind without a quota

 private:
  AIEntity* const Entity;  // owns this
  int64_t _uidCalldataDispatcher = 0;
  std::map<int64_t, CallData> _dicCall;
};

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

// Summons once a run, as the quota allows. No monster uses this.
class SummonByQuota : public AIBehavior_entity {
 public:
  SummonByQuota(::Entity& entity, CallData quota);

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  CallManager* GetCallManager() const;
  int64_t uid = 0;  // of the quota
};
using AIBehavior_call = SummonByQuota;  // its name in the game

// Splits its entity into several monsters of one kind. No monster uses this.
class SplitIntoSeveral : public AIBehavior_entity {
 public:
  SplitIntoSeveral(::Entity& entity, int idDivide, int numDivide)
      : AIBehavior_entity(entity), _idDivide(idDivide), _numDivide(numDivide) {}

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const int _idDivide, _numDivide;
};
using AIBehavior_divide = SplitIntoSeveral;  // its name in the game

// --- skills of bosses

struct SummonsAround {
  int count;
  FP secondsApart;
  FP delaySeconds = 0;                                     // before the first monster
  std::vector<int> kinds{140001, 140002, 140003, 140004};  // config ids. Only the first count - 1 of them ever come
  FP spread = 4;                                           // half the side of the square
};
// Calls monsters one after the other, to random places in a square around the boss.
class SummonAroundBoss : public MonsterRoutine {
 public:
  SummonAroundBoss(::Entity& entity, const SummonsAround& summons);

 private:
  Routine Run() override;
  bool CanContinue() override;                  // until the room is full
  void SetSpawnPos(const CRoomInstance& room);  // draws the places

  const SummonsAround summons;
  std::vector<ReusableEffect> spawnEffs;
  std::vector<TSVector> spawnPos;
};
using AIBehavior_move15000205 = SummonAroundBoss;  // its name in the game

struct SummonsAlongWalls {
  std::vector<int> kinds;  // config ids, to draw from
  FP markSize = 2;         // times the effect's own size
};
// Marks four places along the walls, and calls a monster to each a moment later.
class SummonBesideWalls : public MonsterRoutine {
 public:
  SummonBesideWalls(::Entity& entity, SummonsAlongWalls summons)
      : MonsterRoutine(entity),
        kinds(std::move(summons.kinds)),
        warningEffects(4, ReusableEffect(entity, arrivalEffect, summons.markSize)) {}

 private:
  Routine Run() override;
  const std::vector<int> kinds;
  std::vector<ReusableEffect> warningEffects;
};
using AIBehavior_move15000802 = SummonBesideWalls;  // its name in the game

// A random place near the walls of the room, 2 cells from them at least.
TSVector RandomPosition(const CRoomInstance& room);

// Creates a monster on the free cell nearest to a place. Never null.
Ref<MonsterEntity> SummonMonster(const Entity& boss, int id, TSVector place);
