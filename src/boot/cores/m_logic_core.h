// Logic nodes on scene objects, and the main core among them.
#pragma once

#include "boot/cores/cores.h"
#include "platform/engine/node.h"

// Lives as long as its component. Whoever derives from it steps it.
class MBLogicNode : public Component, public IGLogicNode {
 protected:
  MBLogicNode() : IGLogicNode("MBLogicNode") {}
  void OnDestroy() override { TakeApart(); }
};

// Stepped once per rendered frame, on the main thread.
class MLogicCore : public MBLogicNode {
 public:
  static Weak<MLogicCore> Instance() { return mInstance; }

  // For a clock that the caller moves: steps all cores, without time, until everything that was posted is handled and
  // nothing new comes of it. False when some cores go on posting to each other without end.
  static bool Settle();

  static inline std::vector<Ref<ObjLogicNode> (*)()> MakeBattleNodes;

 private:
  void Awake() override;
  void Update() override;
  void OnDestroy() override;
  void OnLogicNodeUpdate(FP inDeltaTime) override;
  void Step(FP deltaTime);

  FP mLogicNodeGCTimeAccum;
  static constexpr int mLogicNodeGCGap = 10;  // seconds
  static inline Weak<MLogicCore> mInstance;
};
