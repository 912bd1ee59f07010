#include "net/heartbeat_mgr.h"

#include "net/proto_controller.h"
#include "net/qv_network.h"
#include "net/session.h"
#include "platform/clock.h"
#include "platform/date_time.h"

// The local time in ms since the year 1. If the player sets the device's clock meanwhile, that has no effect here:
// otherwise the next hello might be sent years later, and the measured times would be wrong.
static int64_t LocalMilliseconds() {
  static const int64_t start = DateTime::Now().ticks / 10'000 - Clock::Get().MonotonicNs() / 1'000'000;
  return start + Clock::Get().MonotonicNs() / 1'000'000;
}

void HeartbeatMgr::Awake() {
  _lastRTT = LocalMilliseconds() % 1000;  // has no meaning. The hellos report it until a reply has come
  if (Instance) return;
  Instance = this;
  ProtoController::addRecvCallback(E_MSG_ID::E_MSG_ID_HELLO, this, &HeartbeatMgr::recvPack);
}

void HeartbeatMgr::Update() {
  if (!running || !Login_Control::IsLogined) return;
  const int64_t now = LocalMilliseconds() / 1000;
  if (float(now - LastSendTime) <= interval) return;  // 20 s, in whole seconds: so a hello is sent every 21 s
  LastSendTime = now;
  if (!Login_Control::IsReconnLogining) sendPack();
}

void HeartbeatMgr::SendIfConnected() {
  if (Instance && NetWorkMgr::IsConnected()) Instance->sendPack();
}

void HeartbeatMgr::sendPack() {
  const auto hello = Make<TMsgReqHello>();
  hello->iSeq = ++nIndex_hello;
  hello->lEchoMS = LocalMilliseconds();
  hello->lRtt = _lastRTT;
  ProtoController::sendMsg(E_MSG_ID::E_MSG_ID_HELLO, hello);
}

void HeartbeatMgr::recvPack(const Ref<TMsgResHello>& rsp) {
  if (running && Login_Control::IsLogined && rsp->iRet == 0) _lastRTT = LocalMilliseconds() - rsp->lEchoMS;
}
