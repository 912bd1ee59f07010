#include "net/rudp_client.h"

#include <algorithm>

#include "core/log/diagnostic.h"
#include "platform/clock.h"

void RUdpClient::Start(const std::string& host, int port) {
  if (IsRunning()) Diagnostic::Error("RUdpClient Init m_client is not null");
  Stop();
  m_client.Set(Make<Socket>(host, port));
}

void RUdpClient::Stop() {
  if (const Ref<Socket> socket = m_client.Exchange(nullptr)) socket->udp.Close();
}

void RUdpClient::Forget() {
  SendQueue.clear();
  ReliablePackets.clear();
}

void RUdpClient::SendPacket(Ref<PacketBase> packet) {
  if (const Ref<RUDP_CS_Data> data(dynamic_cast<RUDP_CS_Data*>(packet.Get())); data) {
    const auto place = Find(data->cur_seq_id);
    const int64_t now = Clock::Get().Monotonic();
    if (place != ReliablePackets.end() && place->packet == data)
      place->time = now;
    else
      ReliablePackets.insert(place, {data, now});
  }
  SendQueue.push_back(std::move(packet));
}

// The first one that is not before this number.
std::deque<RUdpClient::Sent>::iterator RUdpClient::Find(uint64_t seq) {
  return std::ranges::lower_bound(ReliablePackets, seq, {}, [](const Sent& sent) { return sent.packet->cur_seq_id; });
}

void RUdpClient::Acknowledge(uint64_t seq) {
  const auto place = Find(seq);
  if (place != ReliablePackets.end() && place->packet->cur_seq_id == seq) ReliablePackets.erase(place);
}

void RUdpClient::AcknowledgeUpTo(uint64_t seq) { ReliablePackets.erase(ReliablePackets.begin(), Find(seq + 1)); }

bool RUdpClient::SendAgain(uint64_t seq) {
  const auto place = Find(seq);
  if (place == ReliablePackets.end() || place->packet->cur_seq_id != seq) return false;
  if (Clock::Get().Monotonic() - place->time >= onItsWay) SendPacket(place->packet);
  return true;
}

std::vector<uint64_t> RUdpClient::WaitingSeqs() const {
  std::vector<uint64_t> seqs;
  for (const Sent& sent : ReliablePackets) seqs.push_back(sent.packet->cur_seq_id);
  return seqs;
}

// A refused or unreachable peer may be there again a moment later: what is lost meanwhile is as lost as any datagram.
void RUdpClient::RunSenderSync() {
  const Ref<Socket> socket = m_client.Get();
  if (!socket) return;
  const int64_t now = Clock::Get().Monotonic();
  for (Sent& sent : ReliablePackets) {
    if (now - sent.time < resendAfter) continue;
    sent.time = now;
    SendQueue.push_back(sent.packet);
  }
  for (const auto& packet : std::exchange(SendQueue, {})) {
    RawPacket bytes;
    packet->WritePacket(bytes);
    try {
      socket->udp.Send(bytes.Bytes());
    } catch (const SocketFailure& failure) { Diagnostic::Log("RUdpClient send: {0}", failure.what()); }
  }
  CheckOffLine();
}

void RUdpClient::RunReciveSync(std::chrono::milliseconds wait) {
  const Ref<Socket> socket = m_client.Get();
  if (!socket) return;
  try {
    std::string datagram;
    if (!socket->udp.Receive(datagram, wait) || datagram.empty()) return;
    OnHandlePacket(*PacketReader::GetPacket(datagram));
    OnRecvPacket();
  } catch (const SocketFailure& failure) {
    Diagnostic::Log("RUdpClient receive: {0}", failure.what());
  } catch (const Failure& failure) { Diagnostic::Error("RUdpClient receive: {0}", failure.what()); }
}
