#include "net/rudp_client.h"

#include <algorithm>
#include <thread>

#include "core/log/diagnostic.h"
#include "net/socket_connection.h"
#include "platform/clock.h"
#include "platform/thread.h"
#include "shell/nodes/bridges.h"

// --- the socket

struct RUdpClient::Socket : Object {
  Socket(const std::string& host, int port) : host(host), port(port) {}
  enum Stage { Searching, Open, Failed };
  bool IsOpen() const { return stage == Open; }

  void OpenAt(const std::string& address) {
    udp = std::make_unique<UdpSocket>(address, port);
    stage = Open;
  }
  void Find(const SocketConnection::Resolver& resolve) {
    try {
      const std::vector<IpAddress> found = resolve(host);
      const auto address = std::ranges::find(found, false, &IpAddress::isV6);
      if (address == found.end()) throw SocketFailure(SocketProblem::NoHost, 0, "no address");
      OpenAt(address->text);
    } catch (const std::exception& failure) {
      stage = Failed;
      Diagnostic::Error("RUdpClient connect {0}: {1}", host, failure.what());
    }
  }

  const std::string host;
  const int port;
  std::unique_ptr<UdpSocket> udp;  // once it is open
  std::atomic<Stage> stage = Searching;
};

// Who tries again while the host is still being looked for joins that search.
void RUdpClient::Start(const std::string& host, int port) {
  if (IsRunning()) Diagnostic::Error("RUdpClient Init m_client is not null");
  Stop();
  if (!search || search->stage != Socket::Searching || search->host != host || search->port != port) {
    const auto socket = Make<Socket>(host, port);
    if (IsNumericHost(host)) {
      socket->OpenAt(host);
    } else {
      std::thread([socket, resolve = SocketConnection::Resolve] {
        NameThread("Finder");
        socket->Find(resolve);
        if (const auto core = X2NBridge::Instance()) core->WakeUp();  // without a channel it sleeps for long
      }).detach();
    }
    search = socket;
  }
  m_client.Set(search);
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

// --- what waits for an acknowledgement

void RUdpClient::Forget() {
  SendQueue.clear();
  ReliablePackets.clear();
  newest = 0;
}

void RUdpClient::SendPacket(Ref<PacketBase> packet) {
  if (const Ref<RUDP_CS_Data> data(dynamic_cast<RUDP_CS_Data*>(packet.Get())); data && !IsWaiting(data->cur_seq_id)) {
    const int64_t now = Clock::Get().Monotonic();
    ReliablePackets.push_back({data, now, now});
    newest = data->cur_seq_id;
  }
  SendQueue.push_back(std::move(packet));
}

// The first one that is not before this number.
std::size_t RUdpClient::Find(uint64_t seq) const {
  const auto number = [](const Sent& sent) { return sent.packet->cur_seq_id; };
  return std::size_t(std::ranges::lower_bound(ReliablePackets, seq, {}, number) - ReliablePackets.begin());
}

bool RUdpClient::IsWaiting(uint64_t seq) const {
  const std::size_t place = Find(seq);
  return place < ReliablePackets.size() && ReliablePackets[place].packet->cur_seq_id == seq;
}

void RUdpClient::Acknowledge(uint64_t seq) {
  if (!IsWaiting(seq)) return;
  const auto place = ReliablePackets.begin() + std::ptrdiff_t(Find(seq));
  // Nobody knows which one of several was answered: a long time says little, and never that the next may wait so long.
  constexpr int64_t shortest = 30'000'000, longest = 300'000'000;  // ns. Peers work in frames
  const int64_t longer = Clock::Get().Monotonic() - place->firstTime - roundTrip;
  roundTrip = std::clamp(roundTrip + longer / (longer < 0 ? 4 : 64), shortest, longest);
  ReliablePackets.erase(place);
}

int64_t RUdpClient::AnswerTime() const { return std::max(roundTrip, (Clock::Get().Monotonic() - LastRevDataTime) / 6); }

void RUdpClient::AcknowledgeUpTo(uint64_t seq) {
  if (seq > newest) return;  // nobody can have it
  ReliablePackets.erase(ReliablePackets.begin(), ReliablePackets.begin() + std::ptrdiff_t(Find(seq + 1)));
}

std::string RUdpClient::WaitingSeqs() const {
  if (ReliablePackets.empty()) return "none";
  return Format("{0}-{1}", ReliablePackets.front().packet->cur_seq_id, ReliablePackets.back().packet->cur_seq_id);
}

void RUdpClient::Repeat(Sent& sent, int copies) {
  sent.time = Clock::Get().Monotonic();
  SendQueue.insert(SendQueue.end(), std::size_t(copies), sent.packet);
}

void RUdpClient::RepeatOldest() {
  const int64_t now = Clock::Get().Monotonic(), after = AnswerTime() * 2 / 3;
  const std::size_t few = std::min<std::size_t>(16, ReliablePackets.size());
  for (std::size_t i = 0; i < few; ++i) {
    if (now - ReliablePackets[i].time >= after) Repeat(ReliablePackets[i], 1);
  }
}

void RUdpClient::PushReliablePktoQueue() {
  for (Sent& sent : ReliablePackets) Repeat(sent, 1);
}

// Twice each: one more loss among them would cost another round. Requests come in swarms, and few answers are enough;
// with only one in a round, a server that drops what has overtaken something would never catch up.
void RUdpClient::SendAgainFrom(uint64_t seq) {
  const int64_t now = Clock::Get().Monotonic();
  if (now - lastAnswer < std::max<int64_t>(roundTrip / 6, 15'000'000)) return;
  lastAnswer = now;
  const std::size_t first = Find(seq), end = std::min(first + 32, ReliablePackets.size());
  for (std::size_t i = first; i < end; ++i) Repeat(ReliablePackets[i], 2);
}

// --- the two steps

// A refused or unreachable peer may be there again a moment later: what is lost meanwhile is as lost as any datagram.
void RUdpClient::RunSenderSync() {
  const Ref<Socket> socket = m_client.Get();
  if (!socket || !socket->IsOpen()) return;
  OnSendStep();
  if (!bOffLine) RepeatOldest();
  for (const auto& packet : std::exchange(SendQueue, {})) {
    RawPacket bytes;
    packet->WritePacket(bytes);
    try {
      socket->udp->Send(bytes.Bytes());
    } catch (const SocketFailure& failure) { Diagnostic::Log("RUdpClient send: {0}", failure.what()); }
  }
  CheckOffLine();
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
