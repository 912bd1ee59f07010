// How nodes on different cores work together, in small. Attaching one to its core is enough to run it.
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

// A number goes back and forth between the logic and the main core, growing by one at each crossing. Another is counted
// up here, loop by loop, and shown on the main core.
class LNumAccSys : public BridgeListener<X2LBridge> {
 public:
  LNumAccSys();

 private:
  void OnAttached(IGLogicNode& parent) override;
  void OnDetached(IGLogicNode& parent) override;
  void OnNumAccumForDemo1(const LMEvent_NumAccumForDemo1& evt);
  void OnNumAccumForDemo2(const LMEvent_NumAccumForDemo2& evt);
};

class MNumAccSys : public BridgeListener<X2MBridge> {
 public:
  MNumAccSys();

 private:
  void OnNumAccumForDemo1(const LMEvent_NumAccumForDemo1& evt);
  void OnShowDisplayUIForDemo2(const LMEvent_ShowDisplayUIForDemo2& evt);
};

// Steps through the frames of a server once a second, and faster while it is behind.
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

class NFakeServerMgr : public ObjLogicNode {};

class MLogger : public BridgeListener<X2MBridge> {
 public:
  MLogger();
};
