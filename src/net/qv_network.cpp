#include "net/qv_network.h"

#include <algorithm>
#include <utility>

#include "core/log/diagnostic.h"
#include "net/heartbeat_mgr.h"
#include "net/proto_controller.h"
#include "net/session.h"
#include "platform/clock.h"
#include "platform/engine/engine.h"
#include "platform/local_random.h"
#include "platform/net/network.h"
#include "proto/enums.h"
#include "proto/envelope.h"
#include "shell/app/game_boot.h"

static constexpr int64_t second = 1'000'000'000;  // ns
static constexpr int connectTimeout = 6;          // s

// --- the state

// Makes the state machine in code, since it has neither pictures nor motions.
void QVNetwork::Awake() {
  Services::AddService(this);
  constexpr const char* path = "prefab/statemachine/net_state_machine";
  const auto controller = Make<AnimationController>();
  VisualFSM::StateNames names;
  for (const char* const name : {"ENotConnected", "EToConnect", "EConnecting", "EConnected", "ERROR", "Exit"}) {
    names[int(names.size())] = name;
    controller->states.push_back({name});
    controller->triggers[name] = name;
  }
  Assets::AddAsset(path, controller);
  netFSM = &VisualFSM::StartFSM(path, "net_state_machine", names);
  netFSM->GetNode().KeepAcrossScenes();
}

void QVNetwork::OnDestroy() {
  CloseConnection(UnsentData::Drop);
  ProtoController::ClearRequests();
  for (const auto& old : closedConnections) old->Join();
  if (netFSM) netFSM->GetNode().Destroy();
  QVBehaviour::OnDestroy();
}

void QVNetwork::OnApplicationQuit() {
  CloseConnection(UnsentData::Send);
  SetState(EConnectState::Exit);
}

// Notifies netStateNotifyer at once, so that a reconnect begins in this frame. Otherwise a request of the next frame
// could begin a connection first, and would be lost when the reconnect closes that one.
void QVNetwork::SetState(EConnectState state) {
  if (netFSM) {
    netFSM->ResetTriggerState(int(ConnectState));  // the machine may not have entered that state yet
    netFSM->CrossFadeTriggerState(int(state));
  }
  ConnectState = state;
  if (const Ref watcher = netStateNotifyer) watcher->NotifyState(state);
}

void QVNetwork::OnError(const char* description) {
  Diagnostic::Log("QVNetwork error: {0}", description);
  Error = true;
  if (CGameBootState::IsBattleState() && !hasUsedFreeAttempt) {  // the attempt to connect has failed
    UseFreeAttempt();
    ++failedInBattle;
  }
  if (!DeliverKickOut()) SetState(EConnectState::ERROR);
}

// The server ends the connection if somebody else logs in to the same account, and its last notification says so. If
// there is this notification, it is delivered, and the client doesn't reconnect, which would throw out the other
// player. False: there is none.
bool QVNetwork::DeliverKickOut() {
  if (connection && unreadableCount < maxUnreadable) FetchMessages();
  const auto idOf = [](const ReceivedMessage& message) { return MsgDecoder::IdOf(message.envelope); };
  const auto kickOut = std::ranges::find(msgQueue, E_MSG_ID::E_MSG_ID_PUSH_KICKEDOUT, idOf);
  if (kickOut == msgQueue.end()) return false;
  const MsgPackage package = MsgDecoder::DecodePackage(kickOut->envelope);
  if (!package.msgBody) return false;
  DropMessages();
  ProtoController::simuRecvMsg(package.eMsgID, package.msgBody);
  return true;
}

// Subtracts the current attempt to connect from freeAttempts. Only the first call for each attempt counts.
void QVNetwork::UseFreeAttempt() {
  if (std::exchange(hasUsedFreeAttempt, true)) return;
  freeAttempts -= double(LocalRandom::NextFloat(0.5F, 1.5F));  // at random, so that a crowd of clients spreads
}

void QVNetwork::OnSocketEvent(SocketEvent event, const std::string& description) {
  switch (event) {
    case SocketEvent::onCreate: return SetState(EConnectState::EToConnect);
    case SocketEvent::onConnecting: return SetState(EConnectState::EConnecting);
    case SocketEvent::onConnected: UseFreeAttempt(); return SetState(EConnectState::EConnected);
    case SocketEvent::onReady:
      IpPollManager::Instance().SetCurrConnectIpPort(connection->Address().text, connection->Port);
      return ConnectReadyRaise();
    case SocketEvent::onError: return OnError(description.c_str());
    case SocketEvent::onClose: return SetState(EConnectState::ENotConnected);
  }
}

// --- opening and closing

void QVNetwork::RequestConnect() {
  CloseConnection(UnsentData::Drop);
  requestOpenConnect = true;
  connectStartTime = Clock::Get().MonotonicNs();
}

void QVNetwork::Close() {
  requestOpenConnect = false;
  hasTriedServer = false;
  CloseConnection(UnsentData::Drop);
}

void QVNetwork::CloseAfterSending() {
  if (IsConnected()) ++freeAttempts;  // gives this attempt back, so that the player can log in again at once
  CloseConnection(UnsentData::Send);
  Close();
}

void QVNetwork::CloseConnection(UnsentData unsent) {
  unsentFrames.clear();
  if (connection) {
    if (unsent == UnsentData::Send)
      connection->CloseAfterSending();
    else
      connection->Close();
    if (unreadableCount < maxUnreadable) FetchMessages();  // the last message may be a kick-out
  }
  ++connectionNumber;  // after FetchMessages(): these messages still have the old number
  if (!connection) return;
  sentBytesBefore += connection->SendFlowCount;
  receivedBytesBefore += connection->ReceiveFlowCount;
  closedConnections.push_back(std::exchange(connection, nullptr));
  SetState(EConnectState::ENotConnected);
}

void QVNetwork::SendData(std::string frame) {
  if (connection)
    connection->SendData(std::move(frame));
  else
    unsentFrames.push_back(std::move(frame));
}

void QVNetwork::RecvTimeOut(std::chrono::milliseconds time) {
  recv_time_out = std::max<std::chrono::milliseconds>(time, minSocketTimeout);
  if (connection) connection->SetReceiveTimeOut(recv_time_out);
}

// True in the first second after RequestConnect() while the device has no network: a phone that changes from Wi-Fi to
// mobile data has none for a moment.
bool QVNetwork::IsWaitingForNetwork() const {
  return Clock::Get().MonotonicNs() - connectStartTime < second && !IsNetworkReachable();
}

void QVNetwork::OpenConnection() {
  requestOpenConnect = Error = hasUsedFreeAttempt = false;
  unreadableCount = 0;
  silentSeconds = 0;
  SetState(EConnectState::ENotConnected);
  const IpPort address = ChooseAddress();
  // The threads of an old connection may still report events. They are ignored here.
  const auto onEvent = [self = Weak(this)](int id, SocketEvent event, const std::string& description) {
    CGameBoot::AddTaskInMainThread([=] {
      if (self && self->connection && self->connection->SocketID == id) self->OnSocketEvent(event, description);
    });
  };
  connection = Make<SocketConnection>(address.ip, address.port, onEvent);
  connection->SetReceiveTimeOut(recv_time_out);
  for (std::string& frame : std::exchange(unsentFrames, {})) connection->SendData(std::move(frame));
  connectStartTime = lastTime_CheckNetWorkReachable = Clock::Get().MonotonicNs();
  connection->ConnectServer();
}

// Chooses the address for an attempt. The first attempt goes to the configured server. If it fails, the next ones go to
// the addresses of the list in turn.
IpPort QVNetwork::ChooseAddress() {
  IpPollManager& addresses = IpPollManager::Instance();
  const bool isFirstAttempt = !hasTriedServer;
  hasTriedServer = true;
  if (isFirstAttempt || addresses.vecPollIpPortList.empty()) return {.ip = addresses.HostUrl, .port = addresses.Port};
  const IpPort next = addresses.GetNextIpPort();
  const bool isComplete = !next.ip.empty() && next.port != 0;
  return isComplete ? next : IpPort{};  // without an address, the attempt fails
}

// Once data has come, the address is known to be good. After the next loss, the first attempt goes to the configured
// server again, and the second one to this address: by then, the server's name may belong to another address, or none.
void QVNetwork::SaveCacheIpPort() {
  const bool isSaved = !hasTriedServer, hasReceived = connection->LastReceiveTime != 0;
  if (isSaved || !hasReceived) return;
  hasTriedServer = false;
  IpPollManager& addresses = IpPollManager::Instance();
  addresses.SaveIpPortToCache({.ip = addresses.connSucIpPort.ip, .port = addresses.connSucIpPort.port});
  addresses.SetIpPortConnectSuccess(addresses.connSucIpPort.ip, addresses.connSucIpPort.port);
}

// --- each frame

void QVNetwork::Update() {
  // Forgets the closed connections whose threads have ended.
  std::erase_if(closedConnections, [](const Ref<SocketConnection>& old) {
    if (old->HasEnded()) old->Join();
    return old->HasEnded();
  });

  // The player is asked whether to connect again. If his team's battle has begun since, or the battle server replies
  // again, this question would cover the fight.
  const bool isPlayerAsked = Error && !requestOpenConnect;
  if (isPlayerAsked && NetworkStateHandler::IsInTeamBattle()) NetWorkMgr::Instance()->Reconnect();

  // Opens a requested connection, and gives up an attempt that takes too long.
  constexpr double secondsForAFreeAttempt = 10;
  // After a battle, the client gets back the attempts that have failed there.
  if (!CGameBootState::IsBattleState()) freeAttempts += std::exchange(failedInBattle, 0);
  freeAttempts = std::min(freeAttempts + Time::UnscaledDelta() / secondsForAFreeAttempt, maxFreeAttempts);
  const bool mayConnect = freeAttempts >= 1 && netFSM && netFSM->Loaded() && !IsWaitingForNetwork();
  if (requestOpenConnect && mayConnect) OpenConnection();
  const bool isAttempting = connection && !Error && !connection->IsConnected();
  if (isAttempting && Clock::Get().MonotonicNs() - connectStartTime >= connectTimeout * second) {
    CloseConnection(UnsentData::Drop);  // or it might still come up, while the client has given it up
    OnError("Connected timeOut");
  }

  // Delivers messages.
  if (!Error && IsConnected()) {
    const bool isLockOver = LockTimeOut > 0 && Clock::Get().MonotonicNs() - MsgLockStartTime > LockTimeOut;
    if (isLockOver) UnlockMsgProcess();
    FetchMessages();
    SaveCacheIpPort();
    HandleMessageQueue();
  }
  if (!Error && IsConnected()) CheckConnection();  // a handler of a message may have closed the connection

  // Ends the requests of a connection after its last message, and those that wait too long for their reply.
  ProtoController::EndLostRequests(msgQueue.empty() ? connectionNumber : msgQueue.front().connectionNumber);
  if (msgQueue.empty()) {
    // If the device has slept, that time doesn't count: the replies of that time are only read now.
    const double passed = IsConnected() ? std::min(Time::UnscaledDelta(), 1.0) : 0;
    silentSeconds += passed;
    ProtoController::Update(passed, silentSeconds);
  }

  // Reports the server's speed.
  if (connection) connection->EndSpeedTest(2 * second);  // without a reply, the test ends after 2 s
  const int speed = connection ? int(connection->SpeedMsgTime) : -1;
  if (speed >= 0 && speed != SpeedMsgTime) {
    SpeedMsgTime = speed;
    SpeedMsgCallBack(speed);
  }
}

// Gives the connection up if the server is silent, or if the device has lost its network. Then NetworkStateHandler
// connects again, or asks the player. An old request is no reason: a server that replies to hellos is alive, and the
// player's login or entry is in its queue. On a new connection, he would be last.
//
// A silent server may also be slow, or hang. So after each wait in vain, the next connection has more time, until the
// server has replied to everything.
void QVNetwork::CheckConnection() {
  // After a long frame, the device may have slept. The messages of that time are only read now, and one may say that
  // the player goes on with another device. So nothing is decided before the next frame.
  constexpr double longestFrame = 1;  // s
  if (Time::UnscaledDelta() > longestFrame) return;

  const int64_t now = Clock::Get().MonotonicNs();
  lastTime_CheckNetWorkReachable = std::max<int64_t>(lastTime_CheckNetWorkReachable, connection->LastReceiveTime);
  bool hasLostNetwork = false;
  // If nothing has come for 6 s, this looks whether the device still has a network, and again every 6 s.
  if (now - lastTime_CheckNetWorkReachable > 6 * second) {
    lastTime_CheckNetWorkReachable = now;
    hasLostNetwork = !IsNetworkReachable();
  }
  constexpr int longestSilence[] = {90, 240, 360};  // s, after 0, 1 and 2 waits in vain
  int& vainWaits = netStateNotifyer->vainWaits;
  const bool isSilent = silentSeconds > longestSilence[vainWaits];
  if (!hasLostNetwork && !isSilent) return;
  if (isSilent) vainWaits = std::min(vainWaits + 1, int(std::size(longestSilence)) - 1);
  Close();
  // For the log: "no network", or "the server doesn't reply". One error, even if both are true.
  OnError(hasLostNetwork ? "没有连接网络。" : "网络异常，消息超时，请重试。");
}

// --- delivery

// From now on, received messages wait until UnlockMsgProcess(), or for `timeOut` seconds. 0: without a limit.
void QVNetwork::LockMsgProcess(float timeOut) {
  MsgLockStartTime = Clock::Get().MonotonicNs();
  LockTimeOut = int64_t(double(timeOut) * second);
  EnableMsgProcess = false;
}

void QVNetwork::UnlockMsgProcess() {
  EnableMsgProcess = true;
  MsgLockStartTime = LockTimeOut = 0;
}

void QVNetwork::DropMessages() {
  msgQueue.clear();
  msgQueueSize = 0;
}

void QVNetwork::AddParsedMsg(E_MSG_ID id, const Ref<TarsStruct>& message) {
  if (!message || !connection) return;
  const auto envelope = Make<TSCPackage>();
  envelope->iMsgID = int32_t(id);
  const std::string body = message->Encoded();
  envelope->vecMsgBody.assign(body.begin(), body.end());
  connection->decoder.AddToMsgQueue(envelope->Encoded());
}

// Moves the received messages from the decoder to msgQueue, unless that is full. If the decoder becomes full, too, it
// ends the connection.
void QVNetwork::FetchMessages() {
  if (msgQueueSize > MsgDecoder::maxQueueSize) return;
  for (std::string& envelope : connection->decoder.FetchAllMsgQueue()) {
    msgQueueSize += MsgDecoder::MemorySize(envelope);
    msgQueue.push_back({std::move(envelope), connectionNumber});
    silentSeconds = 0;
  }
}

// Before the login, notifications would open windows above that of the login. So they are dropped, except for the two
// that are about the login itself.
static bool CanDeliver(E_MSG_ID notification) {
  using enum E_MSG_ID;
  return Session::Uin != 0 || notification == E_MSG_ID_PUSH_KICKEDOUT || notification == E_MSG_ID_PUSH_RELOGIN;
}

// True for messages that this client has no record for, such as broadcasts for newer clients.
static bool IsIgnored(E_MSG_ID id) {
  constexpr E_MSG_ID unreadable{};
  return id != unreadable && !ProtobufMsgID::ServerRecordType(id);
}

// Takes the next message out of the queue, and all others that are in unlockList. They are decoded only now, because a
// record takes many times the memory of its bytes. If a notification can't be decoded, the next message follows in the
// same frame.
//
// After a reconnect, the messages of the old connection come first. Those of the new one wait for a later frame, since
// Update() first has to end the requests that were lost with the old connection.
std::vector<MsgPackage> QVNetwork::TakeDueMessages() {
  std::vector<MsgPackage> due;
  const int oldestConnection = msgQueue.empty() ? connectionNumber : msgQueue.front().connectionNumber;
  for (auto received = msgQueue.begin(); received != msgQueue.end();) {
    const bool isNext = due.empty() && EnableMsgProcess && received->connectionNumber == oldestConnection;
    if (!isNext && unlockList.empty()) break;
    const bool isDue = isNext || unlockList.contains(MsgDecoder::IdOf(received->envelope));
    if (!isDue) {
      ++received;
      continue;
    }
    const ReceivedMessage message = std::move(*received);
    received = msgQueue.erase(received);
    msgQueueSize -= MsgDecoder::MemorySize(message.envelope);
    MsgPackage package = MsgDecoder::DecodePackage(message.envelope);
    const bool isOfOldConnection = message.connectionNumber != connectionNumber;
    // The player has entered the game on the old connection, and not on the new one.
    if (isOfOldConnection && package.eMsgID == E_MSG_ID::E_MSG_ID_ENTER_GAME) continue;
    const bool isReadable = package.msgBody || IsIgnored(package.eMsgID);
    unreadableCount = isReadable ? 0 : unreadableCount + 1;
    if (package.msgBody || package.eMsgType == E_MSG_TYPE_RESPONSE) due.push_back(std::move(package));
    if (unreadableCount >= maxUnreadable) {
      DropMessages();
      OnError("no message can be read");
      break;
    }
  }
  return due;
}

void QVNetwork::HandleMessageQueue() {
  for (const auto& [id, type, record] : TakeDueMessages()) {
    const bool isReply = type == E_MSG_TYPE_RESPONSE;
    const bool isForRequest = isReply && ProtoController::HandleReply(id, record);
    const bool isDeliverable = record && (type != E_MSG_TYPE_NOTIFY || CanDeliver(id));
    if (!isForRequest && isDeliverable) ProtoController::simuRecvMsg(id, record);
    // Nothing waits for the server, so the connection works. The next error counts as the first again.
    if (isReply && netStateNotifyer && !ProtoController::HasPendingRequests())
      netStateNotifyer->ReconnectCount = netStateNotifyer->vainWaits = 0;
  }
}

// --- the facade

void NetWorkMgr::Awake() {
  instance = this;
  GetNode().Add<HeartbeatMgr>();
  // The handler is there from the beginning, because the first window already sends a request.
  GetNode().Add<QVNetwork>().netStateNotifyer = Make<NetworkStateHandler>();
}

bool NetWorkMgr::IsConnected() {
  const QVNetwork* const network = QVNetwork::Instance();
  return network && network->IsConnected();
}

void NetWorkMgr::ConnectedToServer() {
  const std::string address = SvrEnvSetting::getSvrAddress();
  const int port = SvrEnvSetting::getSvrPort();
  const QVNetwork* const network = QVNetwork::Instance();
  const IpPollManager& addresses = IpPollManager::Instance();
  const bool isConnecting =
      network && network->IsConnecting() && addresses.HostUrl == address && addresses.Port == port;
  if (!IsConnected() && !isConnecting) StartSocketConnect(address, port);
}

void NetWorkMgr::StartSocketConnect(const std::string& address, int port) {
  std::vector<IpPort> addresses = pollIPList;
  addresses.push_back({.ip = address, .port = port});  // reconnects try it last
  IpPollManager::Instance().Init(address, port, std::move(addresses));
  if (QVNetwork* const network = QVNetwork::Instance()) {
    if (!network->netStateNotifyer) network->netStateNotifyer = Make<NetworkStateHandler>();
    network->RequestConnect();
  }
}

// Drops all messages and requests, so that nothing of this account reaches the next one. Only reports of what the
// player has done wait for his next login, if they were still queued.
bool NetWorkMgr::CloseSocketConnect() {
  QVNetwork* const network = QVNetwork::Instance();
  if (!network) return false;
  network->netStateNotifyer = nullptr;
  network->CloseAfterSending();
  network->DropMessages();
  ProtoController::EndSession();
  return true;
}

NetworkStateHandler* NetWorkMgr::GetNetStateHandler() {
  const QVNetwork* const network = QVNetwork::Instance();
  return network ? network->netStateNotifyer.Get() : nullptr;
}

void NetWorkMgr::RegisterReconnection(IReconnection* listener) {
  if (NetworkStateHandler* const handler = GetNetStateHandler()) handler->AddListener(listener);
}
void NetWorkMgr::UnRegisterReconnection(IReconnection* listener) {
  if (NetworkStateHandler* const handler = GetNetStateHandler()) handler->RemoveListener(listener);
}
void NetWorkMgr::Reconnect() {
  if (NetworkStateHandler* const handler = GetNetStateHandler()) handler->ReConnect();
}

void NetWorkMgr::sendData(std::string_view envelope) {
  if (QVNetwork* const network = QVNetwork::Instance()) network->SendData(MsgEncoder::encodeNetMsg(envelope));
}
