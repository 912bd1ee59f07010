// Who calls others, and who becomes several: how many a summoner may have, how one splits, and the skills with which
// several bosses call monsters. Nobody comes into a room that is full already.
#pragma once

#include <functional>
#include <map>
#include <vector>

#include "battle/ai/engine/pattern.h"

// How many summoned monsters of a kind may live at once, and how many there may be in all.
struct CallData {
  int64_t UID = 0;
  int IDCall = 0, maxNumAlive = 0, maxNumCall = 0, perNumCall = 0, minRadiusCall = 0, maxRadiusCall = 0;
  std::function<TSVector2(int index)> calPosiCall;
  int CurNumAlive = 0, CurNumCall = 0;

  bool CanCall() const { return NumCanCall() > 0; }
  int NumCanCall() const;
  void UpdateNumCall(int delta);
};

class CallManager : public Object {
 public:
  explicit CallManager(AIEntity& entity) : Object(&worldLeftovers), Entity(&entity) {}
  int64_t ApplyUIDCalldata() { return _uidCalldataDispatcher++; }
  void RegisterCalldata(CallData calldata) { _dicCall[calldata.UID] = std::move(calldata); }
  const CallData* GetCalldata(int64_t uid) const;
  bool CanCall(int64_t uid) const;
  void Call(int64_t uid);  // as many as a call brings, or nobody
  void Call(int idCall, TSVector2 position);
  void Die(int idCall, int numDead);

  // --- nothing here calls these
  bool GetCanCall(int idCall) const;  // also for a kind without a quota

 private:
  AIEntity* const Entity;  // owns this
  int64_t _uidCalldataDispatcher = 0;
  std::map<int64_t, CallData> _dicCall;
};

class DivideManager : public Object {
 public:
  struct DivideData {
    int divideId = 0;
    TSVector position;
    Rotation quaternion = Rotation::identity;
  };
  explicit DivideManager(AIEntity& entity) : Object(&worldLeftovers), Entity(&entity) {}
  void Divide(bool isLastDivide, const std::vector<DivideData>& parts);  // each hears of its parent and of all parts
  static TSVector DividePos(const ::Entity& entity);                     // a free place beside it

 private:
  AIEntity* const Entity;  // owns this
};

// Summons while its entity lives.
class AIBehavior_call : public AIBehavior_entity {
 public:
  AIBehavior_call(::Entity& entity, CallData quota);

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  CallManager* Calls() const;
  int64_t uid = 0;
};

// Splits its entity.
class AIBehavior_divide : public AIBehavior_entity {
 public:
  AIBehavior_divide(::Entity& entity, int idDivide, int numDivide)
      : AIBehavior_entity(entity), _idDivide(idDivide), _numDivide(numDivide) {}

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const int _idDivide, _numDivide;
};

// --- skills of bosses

// Monsters around the place where it stands, one after the other.
class AIBehavior_move15000205 : public AIBehavior_told {
 public:
  AIBehavior_move15000205(::Entity& entity, FP spawninterval, int totalcount, FP delay,
                          std::vector<int> spawnID = {140001, 140002, 140003, 140004}, FP DomainRange = 4);

 private:
  Routine Run() override;
  bool GoesOn() override;  // until the room is full
  void SetSpawnPos(const CRoomInstance& room);

  const FP spawnInterval, delayTime;  // s
  const int totalCount;
  const std::vector<int> spawnID;  // of which it draws from the first totalCount - 1
  const FP domainRange;
  std::vector<Mark> spawnEffs;
  std::vector<TSVector> spawnPos;
};

// Four circles along the walls, and a moment later a monster in each.
class AIBehavior_move15000802 : public AIBehavior_told {
 public:
  AIBehavior_move15000802(::Entity& entity, std::vector<int> MonsterIDs, FP radiusRatio = 2)
      : AIBehavior_told(entity),
        MonsterIDs(std::move(MonsterIDs)),
        warningEffects(4, Mark(entity, 4000176, radiusRatio)) {}

 private:
  Routine Run() override;
  const std::vector<int> MonsterIDs;
  std::vector<Mark> warningEffects;
};

// Somewhere along the inside of its walls.
TSVector RandomPosition(const CRoomInstance& room);

// A monster on the free cell nearest to a place. None while the world ends.
Ref<MonsterEntity> CallMonster(const Entity& boss, int id, TSVector place);
