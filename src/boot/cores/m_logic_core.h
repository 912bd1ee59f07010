// The main core, a logic node that is a component of a scene object.
#pragma once

#include "boot/cores/cores.h"
#include "platform/engine/node.h"

// A logic tree that ends with its scene object. The derived class runs its updates.
class MBLogicNode : public Component, public IGLogicNode {
 protected:
  MBLogicNode() : IGLogicNode("MBLogicNode") {}
  void OnDestroy() override { DetachWithSubNodes(); }
};

// Runs once per rendered frame, on the main thread.
class MLogicCore : public MBLogicNode {
 public:
  static Weak<MLogicCore> Instance() { return mInstance; }

  // For callers that move the clock themselves, such as tests: runs all cores, without any time passing, until all
  // events are handled. False: some cores post events to each other without end.
  static bool RunUntilIdle();

  static inline std::vector<Ref<ObjLogicNode> (*)()> MakeBattleNodes;

 private:
  void Awake() override;
  void Update() override;
  void OnDestroy() override;
  void OnLogicNodeUpdate(FP inDeltaTime) override;
  void RunPass(FP deltaTime);

  FP mLogicNodeGCTimeAccum;
  static constexpr int mLogicNodeGCGap = 10;  // seconds
  static inline Weak<MLogicCore> mInstance;
};
