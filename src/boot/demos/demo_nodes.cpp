/*
 * Implements the demonstration nodes, whose constructors name the handlers for the events of their
 * bridge. The number of demo 1 alternates between X2LBridge and X2MBridge, while demo 2 keeps
 * itself going with events to its own node. Both rest until a first event arrives from elsewhere.
 * Demo 3 separates receiving from stepping: the handler fills a buffer, and the update takes
 * frames from it by time.
 */
#include "boot/demos/demo_nodes.h"

#include "boot/cores/cores.h"
#include "boot/demos/demos.h"
#include "core/log/diagnostic.h"
#include "platform/engine/node.h"
#include "shell/post.h"

LNumAccSys::LNumAccSys()
    : BridgeListener{Handlers<&LNumAccSys::OnNumAccumForDemo1, &LNumAccSys::OnNumAccumForDemo2>()} {}

void LNumAccSys::OnAttached(IGLogicNode& parent) {
  BridgeListener::OnAttached(parent);               // hears the events that come through the bridge
  AttachListener(EventId::NumAccumForDemo2, this);  // hears the ones that this node sends to itself
}

void LNumAccSys::OnDetached(IGLogicNode& parent) {
  BridgeListener::OnDetached(parent);
  DetachListener(EventId::NumAccumForDemo2, this);
}

void LNumAccSys::OnNumAccumForDemo1(const LMEvent_NumAccumForDemo1& evt) {
  // Without the main core's bridge, the number isn't passed on, and the exchange ends. Otherwise a
  // received 4 goes back as 5.
  if (!X2MBridge::IsValid()) return;
  X2MBridge::Post(LMEvent_NumAccumForDemo1{.mNumberToAccum = evt.mNumberToAccum + 1});
  Diagnostic::Log("LNumAccSys.OnNumAccum: LFrame {0}, from {1} to {2}", LMDataOcean::mLogicThreadFrameCounter.load(),
                  evt.mNumberToAccum, evt.mNumberToAccum + 1);
}

void LNumAccSys::OnNumAccumForDemo2(const LMEvent_NumAccumForDemo2& evt) {
  const LMEvent_NumAccumForDemo2 next{.mNumberToAccum = evt.mNumberToAccum + 1};
  // Queued instead of handled within this call, so the count doesn't recurse. A received 5 sends 6
  // to this node and 6 to the main core.
  SendEventAsync(FakeObjPoolMgr::FetchAutoRecycleObj(next));
  X2MBridge::Post(next);
}

MNumAccSys::MNumAccSys()
    : BridgeListener{Handlers<&MNumAccSys::OnNumAccumForDemo1, &MNumAccSys::OnShowDisplayUIForDemo2>()} {}

void MNumAccSys::OnNumAccumForDemo1(const LMEvent_NumAccumForDemo1& evt) {
  if (!X2LBridge::IsValid()) return;
  X2LBridge::Post(LMEvent_NumAccumForDemo1{.mNumberToAccum = evt.mNumberToAccum + 1});
  Diagnostic::Log("MNumAccSys.OnNumAccum: MFrame {0}, from {1} to {2}", LMDataOcean::mMainThreadFrameCounter.load(),
                  evt.mNumberToAccum, evt.mNumberToAccum + 1);
}

// Puts the text that shows the number on the demonstration's canvas.
void MNumAccSys::OnShowDisplayUIForDemo2(const LMEvent_ShowDisplayUIForDemo2&) {
  Node::Create("TextForDemo2", Node::Find("Demo2Canvas")).Add<DisplayUIForDemo2>();
}

LFrameSyncSys::LFrameSyncSys() : BridgeListener{Handlers<&LFrameSyncSys::OnServerGoOneFrameForDemo3>()} {}

// If a frame comes twice, the first one counts.
void LFrameSyncSys::OnServerGoOneFrameForDemo3(const LMNEvent_ServerGoOneFrameForDemo3& evt) {
  mFakeFrameBuffer.emplace(evt.mServerFrame, evt);
}

void LFrameSyncSys::OnLogicNodeUpdate(FP inDeltaTime) {
  BridgeListener::OnLogicNodeUpdate(inDeltaTime);
  mTimeAccumForOnSec += inDeltaTime;
  // Frames count from 1, and none is skipped: at client frame 2, a buffered 4 has to wait for 3.
  // The time keeps growing meanwhile. With 3.5 seconds saved up, the next three passes take one
  // frame each, if they are there, and leave 0.5 plus the time of those passes.
  if (mTimeAccumForOnSec < 1 || !mFakeFrameBuffer.contains(mClientFrame + 1)) return;
  mTimeAccumForOnSec -= 1;
  ++mClientFrame;
  Diagnostic::Warn("LFrameSyncSys.OnLogicNodeUpdate: now client entered SyncFrame -> {0}", mClientFrame);
}

static void OnLogToMarl(const LMEvent_LogToMarl&) {}
MLogger::MLogger() : BridgeListener{Handlers<OnLogToMarl>()} {}
