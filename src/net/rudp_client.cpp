#include "net/rudp_client.h"

#include <algorithm>
#include <thread>

#include "core/log/diagnostic.h"
#include "net/socket_connection.h"
#include "platform/clock.h"
#include "platform/thread.h"
#include "shell/nodes/bridges.h"

static constexpr int64_t millisecond = 1'000'000;  // ns

// --- the socket

struct RUdpClient::Socket : Object {
  Socket(const std::string& host, int port) : host(host), port(port) {}
  enum Stage { LookingUpHost, Open, Failed };
  bool IsOpen() const { return stage == Open; }

  void OpenAt(const std::string& address) {
    udp = std::make_unique<UdpSocket>(address, port);
    stage = Open;
  }
  void LookUpHostAndOpen(const SocketConnection::Resolver& resolve) {
    try {
      const std::vector<IpAddress> addresses = resolve(host);
      const auto firstV4 = std::ranges::find(addresses, false, &IpAddress::isV6);
      if (firstV4 == addresses.end()) throw SocketFailure(SocketProblem::NoHost, 0, "no address");
      OpenAt(firstV4->text);
    } catch (const std::exception& failure) {
      stage = Failed;
      Diagnostic::Error("RUdpClient connect {0}: {1}", host, failure.what());
    }
  }

  const std::string host;
  const int port;
  std::unique_ptr<UdpSocket> udp;  // null until the stage is Open
  std::atomic<Stage> stage = LookingUpHost;
};

// While there is no connection, the client calls Start() again every few seconds. If the same host is still being
// looked up, the new attempt waits for that result, and doesn't begin another lookup.
void RUdpClient::Start(const std::string& host, int port) {
  if (IsRunning()) Diagnostic::Error("RUdpClient Init m_client is not null");
  Stop();
  const bool isBeingLookedUp =
      lastSocket && lastSocket->stage == Socket::LookingUpHost && lastSocket->host == host && lastSocket->port == port;
  if (!isBeingLookedUp) {
    const auto socket = Make<Socket>(host, port);
    if (IsNumericHost(host)) {
      socket->OpenAt(host);
    } else {
      std::thread([socket, resolve = SocketConnection::Resolve] {
        SetThreadName("Finder");
        socket->LookUpHostAndOpen(resolve);
        if (const auto core = X2NBridge::Instance()) core->WakeUp();  // it sleeps for long while no socket is open
      }).detach();
    }
    lastSocket = socket;
  }
  m_client.Set(lastSocket);
}

void RUdpClient::Stop() {
  const Ref<Socket> socket = m_client.Exchange(nullptr);
  if (socket && socket->IsOpen()) socket->udp->Close();
}

bool RUdpClient::IsRunning() const {
  const Ref<Socket> socket = m_client.Get();
  return socket && socket->IsOpen();
}

std::optional<IpEndPoint> RUdpClient::EndPoint() const {
  const Ref<Socket> socket = m_client.Get();
  if (!socket || !socket->IsOpen()) return {};
  return socket->udp->LocalEndPoint();
}

// --- data packets that the server hasn't acknowledged

void RUdpClient::ClearQueues() {
  SendQueue.clear();
  ReliablePackets.clear();
  newestAcknowledged = 0;
}

void RUdpClient::SendPacket(Ref<PacketBase> packet) {
  // Data packets are kept until the server has acknowledged them.
  const Ref<RUDP_CS_Data> data(dynamic_cast<RUDP_CS_Data*>(packet.Get()));
  if (data && !IsUnacknowledged(data->cur_seq_id)) {
    const int64_t now = Clock::Get().MonotonicNs();
    ReliablePackets.push_back({data, now, now});
  }
  SendQueue.push_back(std::move(packet));
}

// The index of the first unacknowledged packet with this number or a higher one; if there is none, the list's size.
std::size_t RUdpClient::FirstIndexFrom(uint64_t seq) const {
  const auto number = [](const SentData& sent) { return sent.packet->cur_seq_id; };
  return std::size_t(std::ranges::lower_bound(ReliablePackets, seq, {}, number) - ReliablePackets.begin());
}

bool RUdpClient::IsUnacknowledged(uint64_t seq) const {
  const std::size_t index = FirstIndexFrom(seq);
  return index < ReliablePackets.size() && ReliablePackets[index].packet->cur_seq_id == seq;
}

void RUdpClient::OnAcknowledged(uint64_t seq) {
  if (!IsUnacknowledged(seq)) return;
  const auto sent = ReliablePackets.begin() + std::ptrdiff_t(FirstIndexFrom(seq));
  const int64_t time = Clock::Get().MonotonicNs() - sent->firstSentTime;
  ReliablePackets.erase(sent);
  if (seq < newestAcknowledged) return;  // the first acknowledgement got lost, so the time says nothing
  newestAcknowledged = seq;
  const int64_t difference = time - averageRoundTrip;
  // If the packet was sent several times, the server may have acknowledged a later copy. Then the round trip was
  // shorter than the time since the first sending. So the average falls fast and rises slowly.
  const int64_t smoothing = difference < 0 ? 4 : 64;
  constexpr int64_t shortest = 30 * millisecond, longest = 300 * millisecond;  // a server may reply once a frame only
  averageRoundTrip = std::clamp(averageRoundTrip + difference / smoothing, shortest, longest);
}

int64_t RUdpClient::ExpectedRoundTrip() const {
  const int64_t silence = Clock::Get().MonotonicNs() - LastRevDataTime;
  return std::max(averageRoundTrip, silence / 6);
}

std::string RUdpClient::UnacknowledgedRange() const {
  if (ReliablePackets.empty()) return "none";
  return Format("{0}-{1}", ReliablePackets.front().packet->cur_seq_id, ReliablePackets.back().packet->cur_seq_id);
}

void RUdpClient::Resend(SentData& sent, int copies) {
  sent.lastSentTime = Clock::Get().MonotonicNs();
  SendQueue.insert(SendQueue.end(), std::size_t(copies), sent.packet);
}

// Sends the oldest unacknowledged packets again, each after two thirds of the expected round trip. That is early: some
// packets arrive twice, but a lost one delays the battle less.
//
// Perhaps only the acknowledgement got lost, and some servers never repeat it. So a packet is sent more and more
// rarely. If a later one was acknowledged, this one has probably come. Then its pauses get longer much faster, and it
// doesn't keep others from being sent.
void RUdpClient::ResendOverdue() {
  const int64_t now = Clock::Get().MonotonicNs(), overdueAfter = ExpectedRoundTrip() * 2 / 3;
  constexpr int maxMissing = 16;
  int missing = 0;
  for (SentData& sent : ReliablePackets) {
    const bool hasProbablyCome = sent.packet->cur_seq_id < newestAcknowledged;
    if (!hasProbablyCome && ++missing > maxMissing) return;
    const int64_t age = sent.lastSentTime - sent.firstSentTime;  // when it was last sent
    const int64_t pause = std::max(overdueAfter, hasProbablyCome ? age : age / 64);
    if (now - sent.lastSentTime >= pause) Resend(sent);
  }
}

void RUdpClient::PushReliablePktoQueue() {
  for (SentData& sent : ReliablePackets) Resend(sent);
}

// Sends up to 32 packets again, each of them twice: if one got lost again, that would cost another round trip.
//
// The server reports the same gap many times, so at most six reports in a round trip have an effect. A single one would
// be too few: some servers drop each packet that arrives before an earlier one, and would never catch up.
void RUdpClient::ResendFrom(uint64_t seq) {
  const int64_t now = Clock::Get().MonotonicNs();
  if (now - lastResendFromTime < std::max(averageRoundTrip / 6, 15 * millisecond)) return;
  lastResendFromTime = now;
  const std::size_t first = FirstIndexFrom(seq), end = std::min(first + 32, ReliablePackets.size());
  for (std::size_t i = first; i < end; ++i) Resend(ReliablePackets[i], 2);
}

// --- sending and receiving

// A datagram that can't be sent is only logged: the server may be reachable again a moment later, and lost data is sent
// again anyway.
void RUdpClient::RunSenderSync() {
  const Ref<Socket> socket = m_client.Get();
  if (!socket || !socket->IsOpen()) return;
  OnBeforeSend();
  if (!bOffLine) ResendOverdue();
  for (const auto& packet : std::exchange(SendQueue, {})) {
    RawPacket bytes;
    packet->WritePacket(bytes);
    try {
      socket->udp->Send(bytes.Bytes());
    } catch (const SocketFailure& failure) { Diagnostic::Log("RUdpClient send: {0}", failure.what()); }
  }
  CheckOffLine();
  FollowNetwork(*socket);
}

// If the server is silent, the phone may have changed from Wi-Fi to mobile data. So the client looks for that once a
// second. The connection keeps its port and its numbers, and the server sends its next packets to the new address.
void RUdpClient::FollowNetwork(Socket& socket) {
  const int64_t now = Clock::Get().MonotonicNs();
  if (now - std::max(LastRevDataTime, lastNetworkCheckTime) < 1000 * millisecond) return;
  lastNetworkCheckTime = now;
  socket.udp->FollowNetwork();
}

bool RUdpClient::RunReciveSync(std::chrono::milliseconds wait) {
  const Ref<Socket> socket = m_client.Get();
  if (!socket || !socket->IsOpen()) return false;
  try {
    std::string datagram;
    if (!socket->udp->Receive(datagram, wait) || datagram.empty()) return false;
    OnHandlePacket(*PacketReader::GetPacket(datagram));
    OnRecvPacket();
  } catch (const SocketFailure& failure) {
    Diagnostic::Log("RUdpClient receive: {0}", failure.what());
    return false;
  } catch (const Failure& failure) { Diagnostic::Error("RUdpClient receive: {0}", failure.what()); }
  return true;
}
