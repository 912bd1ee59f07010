// Monsters that multiply: how many a summoner may have, and how one splits into several.
#pragma once

#include <functional>
#include <map>
#include <vector>

#include "battle/ai/engine/entity_behavior.h"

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
  bool GetCanCall(int idCall) const;  // also for a kind without a quota
  void Call(int64_t uid);             // as many as a call brings, or nobody
  void Call(int idCall, TSVector2 position);
  void Die(int idCall, int numDead);
  void Die(int64_t uid, int idCall, int numDead);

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
