// Demonstrations for developers: small nodes that work together across the cores. Their names begin with the core: L is
// the logic core, M the main core, N the network core. To run a node, attach it to its core. The game attaches none.
#pragma once

#include <map>

#include "shell/nodes/bridge_listener.h"

// clang-format off
namespace EventId {
inline constexpr eFakeEventIdDefs LogToMarl{1}, NumAccumForDemo1{2}, NumAccumForDemo2{3}, DisplayNumToUIForDemo2{4},
    ShowDisplayUIForDemo2{5}, ServerGoOneFrameForDemo3{6};
}  // namespace EventId

struct LMEvent_LogToMarl : EventKey<EventId::LogToMarl> {};
struct LMEvent_NumAccumForDemo1 : EventKey<EventId::NumAccumForDemo1> { int mNumberToAccum = 0; };
struct LMEvent_NumAccumForDemo2 : EventKey<EventId::NumAccumForDemo2> { int mNumberToAccum = 0; };
struct LMEvent_ShowDisplayUIForDemo2 : EventKey<EventId::ShowDisplayUIForDemo2> { int mNumberToAccum = 0; };
struct LMNEvent_ServerGoOneFrameForDemo3 : EventKey<EventId::ServerGoOneFrameForDemo3> { int mServerFrame = 0; };
// clang-format on

// Demo 1: a number goes back and forth between LNumAccSys and MNumAccSys, and grows by 1 each time. Demo 2: this node
// counts up another number in each pass of its core, and sends it to the main core.
class LNumAccSys : public BridgeListener<X2LBridge> {
 public:
  LNumAccSys();

 private:
  void OnAttached(IGLogicNode& parent) override;
  void OnDetached(IGLogicNode& parent) override;
  void OnNumAccumForDemo1(const LMEvent_NumAccumForDemo1& evt);
  void OnNumAccumForDemo2(const LMEvent_NumAccumForDemo2& evt);
};

// The other half of demo 1. For demo 2, it creates the text that shows the number.
class MNumAccSys : public BridgeListener<X2MBridge> {
 public:
  MNumAccSys();

 private:
  void OnNumAccumForDemo1(const LMEvent_NumAccumForDemo1& evt);
  void OnShowDisplayUIForDemo2(const LMEvent_ShowDisplayUIForDemo2& evt);
};

// Demo 3: collects the frames of a server, and steps through them, one in each second. If a frame came late, it catches
// up.
class LFrameSyncSys : public BridgeListener<X2LBridge> {
 public:
  LFrameSyncSys();
  int ClientFrame() const { return mClientFrame; }

 private:
  void OnLogicNodeUpdate(FP inDeltaTime) override;
  void OnServerGoOneFrameForDemo3(const LMNEvent_ServerGoOneFrameForDemo3& evt);

  std::map<int, LMNEvent_ServerGoOneFrameForDemo3> mFakeFrameBuffer;
  FP mTimeAccumForOnSec;
  int mClientFrame = 0;
};

class NFakeServerMgr : public ObjLogicNode {};  // does nothing: a place for a server of demo 3

// Listens to an event that nothing posts, and does nothing with it.
class MLogger : public BridgeListener<X2MBridge> {
 public:
  MLogger();
};
