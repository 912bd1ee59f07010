#include "net/socket_connection.h"

#include <utility>

#include "platform/clock.h"
#include "platform/thread.h"

static std::atomic<int> IDCounter = 0;

SocketConnection::SocketConnection(std::string ip, int port, Listener listener)
    : SocketID(++IDCounter), Port(port), ip(std::move(ip)), resolve(Resolve), listener(std::move(listener)) {}

// The sender or the receiver may have the last Ref, and a thread can't wait for itself.
SocketConnection::~SocketConnection() {
  if (Sender_Thread.joinable()) Sender_Thread.detach();
  if (Receiver_Thread.joinable()) Receiver_Thread.detach();
}

void SocketConnection::ConnectServer() {
  StartSpeedTest();
  connecting = true;
  std::thread([self = Ref(this)] {
    SetThreadName("Connector");
    if (!self->BeginConnect()) self->connecting = false;
  }).detach();  // nobody waits for this thread, because a lookup can take long
}

int SocketConnection::LocalPort() const {
  const std::lock_guard hold(lock);
  return TCP_Client ? TCP_Client->LocalPort() : 0;
}

bool SocketConnection::IsIdle(int64_t receivedByServer, int64_t sentByServer) const {
  if (connecting) return false;
  if (HasEnded()) return true;
  const std::lock_guard hold(lock);
  return !closed && sendQueue.empty() && SendFlowCount == receivedByServer && ReceiveFlowCount == sentByServer;
}

IpAddress SocketConnection::Address() const {
  const std::lock_guard hold(lock);
  return connecedIpAddress;
}

bool SocketConnection::IsConnected() const {
  const std::lock_guard hold(lock);
  return !closed && TCP_Client && TCP_Client->IsConnected();
}

// --- connecting

// For the log, like all texts of this file.
static const char* ErrorPrefix(SocketProblem problem) {
  switch (problem) {
    case SocketProblem::NoHost: return "host为空:";
    case SocketProblem::SocketError: return "访问套接字时发生错误:";
    case SocketProblem::AlreadyClosed: return "Socket 已关闭:";
    case SocketProblem::NoPermission: return "调用方无权执行:";
    case SocketProblem::BadPort: return "端口号无效:";
    default: return "错误:";
  }
}

// Connects to the first address of the host. If there is none, no error is reported: the owner's time limit ends the
// attempt.
bool SocketConnection::BeginConnect() {
  try {
    if (ip.empty()) throw SocketFailure(SocketProblem::NoHost, 0, "no host");
    const std::vector<IpAddress> addresses = resolve(ip);
    if (addresses.empty()) return false;
    const auto client = std::make_shared<TcpSocket>(addresses[0].isV6);
    {
      const std::lock_guard hold(lock);
      if (closed) return false;
      connecedIpAddress = addresses[0];
      TCP_Client = client;
      client->SetReadTimeout(recv_time_out);
    }
    Report(SocketEvent::onCreate, "create TcpClient");
    Report(SocketEvent::onConnecting, "BeginConnect");
    client->Connect(addresses[0], Port, [self = Ref(this)](const SocketFailure* failure) {
      self->OnConnectCompleted(failure);
      self->connecting = false;
    });
    return true;
  } catch (const SocketFailure& failure) {
    Fail(ErrorPrefix(failure.problem) + std::string(failure.what()));
  } catch (const std::exception& failure) { Fail(ErrorPrefix(SocketProblem::Other) + std::string(failure.what())); }
  return false;
}

void SocketConnection::OnConnectCompleted(const SocketFailure* failure) {
  if (failure) return Fail(std::string("Exception:") + failure->what());
  Report(SocketEvent::onConnected, "EndConnect");
  {
    const std::lock_guard hold(lock);
    if (closed) return;
    TCP_Client->SetNoDelay(true);
    TCP_Client->SetAckTimeout(std::chrono::seconds(10));  // if sent data stays unconfirmed for longer, the link is dead
    runningThreads = 2;
    Receiver_Thread = std::thread([self = Ref(this), client = TCP_Client] { self->RunReceiver(*client); });
    Sender_Thread = std::thread([self = Ref(this), client = TCP_Client] { self->RunSender(*client); });
  }
  EndSpeedTest();
  Report(SocketEvent::onReady, "Ready");
}

// --- the connection

void SocketConnection::SendData(std::string frame) {
  const std::lock_guard hold(lock);
  if (closed) return;
  sendQueue.push_back(std::move(frame));
  signalEvent.notify_one();
}

void SocketConnection::SetReceiveTimeOut(std::chrono::milliseconds time) {
  const std::lock_guard hold(lock);
  recv_time_out = time;
  if (TCP_Client) TCP_Client->SetReadTimeout(time);
}

void SocketConnection::RunSender(TcpSocket& client) {
  SetThreadName("Sender");
  try {
    for (std::unique_lock hold(lock);;) {
      signalEvent.wait(hold, [this] { return closed || closesAfterSending || !sendQueue.empty(); });
      if (closed || sendQueue.empty()) break;
      const std::string frame = std::move(sendQueue.front());
      sendQueue.pop_front();
      SendFlowCount += int(frame.size());
      hold.unlock();
      StartSpeedTest();
      client.Write(frame);
      hold.lock();
    }
    client.Close();  // for CloseAfterSending(); Close() does it itself
  } catch (const Failure& failure) { Fail(std::string("发送数据异常:") + failure.what()); }  // "sending has failed"
  --runningThreads;
}

void SocketConnection::RunReceiver(TcpSocket& client) {
  SetThreadName("Receiver");
  char recBuf[10240];
  try {
    while (client.IsConnected()) {
      const std::size_t size = client.Read(recBuf, sizeof recBuf);
      if (size == 0) throw Failure("网络异常，读取数据失败。");  // the server has closed the connection
      decoder.DecoderFromByteArray({recBuf, size});
      LastReceiveTime = Clock::Get().MonotonicNs();
      EndSpeedTest();
      ReceiveFlowCount += int(size);  // must come last, or IsIdle() might be true too early
    }
  } catch (const Failure& failure) { Fail(std::string("接收数据异常:") + failure.what()); }  // "receiving has failed"
  --runningThreads;
}

void SocketConnection::StartSpeedTest() { speedTestStart = std::max<int64_t>(Clock::Get().MonotonicNs(), 1); }

void SocketConnection::EndSpeedTest(int64_t minTimeNs) {
  int64_t start = speedTestStart;
  const int64_t time = Clock::Get().MonotonicNs() - start;
  if (start == 0 || time < minTimeNs) return;
  const bool isSameTest = speedTestStart.compare_exchange_strong(start, 0);  // no other thread has ended or begun one
  if (isSameTest) SpeedMsgTime = int(time / 1'000'000);
}

// --- the end

// Reports nothing after Close().
void SocketConnection::Report(SocketEvent event, const char* description) {
  {
    const std::lock_guard hold(lock);
    if (closed) return;
  }
  listener(SocketID, event, description);
}

// Reports an error, and closes the connection. If the client has closed it itself, failures are no errors.
void SocketConnection::Fail(const std::string& description) {
  {
    const std::lock_guard hold(lock);
    if (closed || closesAfterSending || failed) return;
    failed = true;
  }
  EndSpeedTest();
  listener(SocketID, SocketEvent::onError, description);
  Close();
}

void SocketConnection::Close() {
  std::shared_ptr<TcpSocket> client;
  {
    const std::lock_guard hold(lock);
    if (closed) return;
    closed = true;
    sendQueue.clear();
    client = std::exchange(TCP_Client, nullptr);  // the threads still keep it
  }
  signalEvent.notify_all();
  if (client) client->Abort();
  listener(SocketID, SocketEvent::onClose, "关闭连接");  // "closed"
}

void SocketConnection::CloseAfterSending() {
  {
    const std::lock_guard hold(lock);
    closesAfterSending = runningThreads > 0;
  }
  if (!closesAfterSending) return Close();  // not connected, so nothing can be sent
  signalEvent.notify_all();
}

void SocketConnection::Join() {
  if (Sender_Thread.joinable()) Sender_Thread.join();
  if (Receiver_Thread.joinable()) Receiver_Thread.join();
}
