#include "net/game_udp_client.h"

#include <algorithm>
#include <numeric>

#include "core/log/diagnostic.h"
#include "net/session.h"
#include "platform/clock.h"
#include "platform/date_time.h"
#include "shell/app/game_boot.h"
#include "shell/events/network.h"
#include "shell/post.h"

static constexpr int64_t millisecond = 1'000'000, second = 1000 * millisecond;  // ns

static int64_t UnixMilliseconds() { return (DateTime::UtcNow().ticks - DateTime::Of(1970, 1, 1).ticks) / 10'000; }

Ref<GameUdpClient> GameUdpClient::RUdp() {
  if (Ref<GameUdpClient> client = Get()) return client;
  Ref<GameUdpClient> client = Make<GameUdpClient>();
  _rUdpClient.Set(client);
  return client;
}

float GameUdpClient::GetPing() {
  const auto client = Get();
  return client ? float(client->PingValue) : 0;
}

template <class Packet>
Ref<Packet> GameUdpClient::MakePacket() const {
  const auto packet = Make<Packet>();
  packet->check_sum = check_sum;
  packet->remote_rudp_id = server_rudp_id;
  return packet;
}

// --- connecting and closing

void GameUdpClient::RudpConnect(const std::string& host, int port) { RUdp()->Connect(host, port); }

void GameUdpClient::Connect(const std::string& host, int port) {
  // Drops everything that belongs to the previous connection. Otherwise the new server would get messages that were
  // meant for the previous one.
  IsConnectToSvr = false;
  ClearQueues();
  pingValues.clear();
  outOfOrderPackets.clear();
  lastMissingRequestTime = 0, requestedUpTo = 0;
  last_server_ack_seq_continue = 0;
  hasDisconnected = isSilenceReported = false;
  serverSendsOurIds = std::nullopt;  // unknown until the first data packet comes
  uin = uint32_t(Session::Uin);

  // Opens the socket.
  Start(host, port);
  lastCheckTime = Clock::Get().MonotonicNs();
  OnRecvPacket();  // nothing has come yet, but the server's silence counts from here

  // Begins the handshake.
  check_sum = uint16_t(CGameBoot::Randoms().Next());
  local_rudp_id = int32_t(CGameBoot::Randoms().Next() % INT32_MAX) + 1;
  server_rudp_id = -1;  // unknown until the server's handshake comes
  const auto syn = MakePacket<RUDP_CS_SynPacket>();
  syn->local_rudp_id = local_rudp_id;
  syn->start_seq = GetSeq() + 1;
  syn->local_ts = uint64_t(UnixMilliseconds());
  SendPacket(syn);
  Diagnostic::Log("RudpConnect :{0}", syn->Text());
}

// The server sends its handshake again if our confirmation got lost. Each handshake is confirmed, but only the first
// one sets the numbers: by the time of the next one, data packets may have been delivered already.
void GameUdpClient::HandleRUDP_SC_Sync2(const RUDP_SC_Syn2Packet& packet) {
  if (!IsConnectToSvr) {
    server_rudp_id = packet.local_rudp_id;
    last_server_ack_seq_continue = packet.start_seq - 1;
    IsConnectToSvr = true;
  }
  const auto confirmation = MakePacket<RUDP_CS_Syn2AckPacket>();
  confirmation->remote_ts = UnixMilliseconds();
  SendPacket(confirmation);
  Diagnostic::Log("HandleRUDP_SC_Sync2 :{0}", packet.Text());
}

void GameUdpClient::HandleAckKeepAliveClient() {
  const auto reply = MakePacket<RUDP_CS_KEEPALIVE_ACK>();
  reply->timestamp = UnixMilliseconds();
  SendPacket(reply);
}

void GameUdpClient::RudpDisConnect() {
  const auto client = Get();
  if (!client) return;
  client->hasDisconnected = true;
  client->SendPacket(client->MakePacket<RUDP_CS_FIN>());
  Diagnostic::Log("GameUdpClient RudpDisConnect:{0}", client->server_rudp_id);
}

void GameUdpClient::RudpDestroy() {
  if (const Ref<GameUdpClient> client = _rUdpClient.Exchange(nullptr)) client->Stop();
}

// The server has ended the connection. If we haven't asked for that, the battle gets no more frames, and the main core
// has to know.
void GameUdpClient::HandleAckFIN2Client() {
  if (IsConnectToSvr && !hasDisconnected) X2MBridge::Post(NMEvent_UDPOffLine{.state = NMEvent_UDPOffLine::Lost});
  Stop();
  if (Get().Get() == this) RudpDestroy();  // unless another thread has replaced this client
}

// --- the server's silence

void GameUdpClient::OnRecvPacket() {
  LastRevDataTime = Clock::Get().MonotonicNs();
  bOffLine = false;
}

void GameUdpClient::CheckOffLine() {
  const int64_t now = Clock::Get().MonotonicNs(), sinceLastCheck = now - lastCheckTime;
  lastCheckTime = now;
  // While a scene loads, the network core stands still and reads nothing. That isn't the server's silence.
  if (sinceLastCheck > second) LastRevDataTime = now;
  constexpr int64_t longestSilence = 8 * second;
  if (!IsConnectToSvr || hasDisconnected || bOffLine || now - LastRevDataTime <= longestSilence) return;
  bOffLine = true;
  if (!isSilenceReported) X2MBridge::Post(NMEvent_UDPOffLine{.state = NMEvent_UDPOffLine::Silent});
  isSilenceReported = true;
  Diagnostic::Error("CheckOffLine offline");
}

bool GameUdpClient::IsLost() {
  const auto client = Get();
  return !client || !client->IsConnectToSvr || client->isSilenceReported;
}

// --- received packets

bool GameUdpClient::HasOurIds(const PacketBase& packet) const {
  return packet.check_sum == check_sum && packet.remote_rudp_id == local_rudp_id;
}

void GameUdpClient::OnHandlePacket(PacketBase& packet) {
  // With these two, somebody else could take part in the battle or end it.
  const bool needsOurIds = packet.msg_id() == eRUDP_CS_DATA || packet.msg_id() == eRUDP_SC_FIN2;
  if (serverSendsOurIds == true && needsOurIds && !HasOurIds(packet)) throw Failure("a packet of somebody else");
  switch (packet.msg_id()) {  // PacketReader has chosen the type by this id, so the casts can't fail
    case eRUDP_SC_SYN2: return HandleRUDP_SC_Sync2(static_cast<RUDP_SC_Syn2Packet&>(packet));
    case eRUDP_SC_KEEPALIVE: return HandleAckKeepAliveClient();
    case eRUDP_SC_FIN2: return HandleAckFIN2Client();
    case eRUDP_CS_DATA: return HandleRUDP_SC_Data(static_cast<RUDP_SC_Data&>(packet));
    case eRUDP_SC_DataAck: return HandleRUDP_SC_DataAck(static_cast<RUDP_SC_DataAck&>(packet));
    case eRUDP_DataNAck: return HandleRUDP_SC_DataNAck(static_cast<RUDP_SC_DataNAck&>(packet));
  }
}

// Delivers each message once and in order. If an earlier one is missing, the packet waits in outOfOrderPackets.
void GameUdpClient::HandleRUDP_SC_Data(RUDP_SC_Data& packet) {
  if (!IsConnectToSvr) return;  // the packet has overtaken the handshake. The server will send it again
  if (!serverSendsOurIds.has_value()) serverSendsOurIds = HasOurIds(packet);
  // Only data shows that the player is still in the battle. A server that has removed him still sends acknowledgements.
  if (isSilenceReported) X2MBridge::Post(NMEvent_UDPOffLine{.state = NMEvent_UDPOffLine::Restored});
  isSilenceReported = false;
  // How many numbers the packet is ahead of the last delivered one. 1: it is the next one; 0 or less: it was delivered.
  const auto ahead = int64_t(packet.cur_seq_id - last_server_ack_seq_continue);
  if (ahead <= 0) return;
  if (ahead > 1) {
    constexpr int64_t farthest = 1000;  // limits the memory. The server will send the packet again
    if (ahead <= farthest) outOfOrderPackets.emplace(packet.cur_seq_id, &packet);
    return RequestMissing(packet.cur_seq_id);
  }
  Deliver(packet);
  while (!outOfOrderPackets.empty() && outOfOrderPackets.begin()->first == last_server_ack_seq_continue + 1) {
    Deliver(*outOfOrderPackets.extract(outOfOrderPackets.begin()).mapped());
  }
}

void GameUdpClient::Deliver(const RUDP_SC_Data& packet) {
  const uint64_t seq = last_server_ack_seq_continue = packet.cur_seq_id;
  const auto acknowledgement = MakePacket<RUDP_SC_DataAck>();
  acknowledgement->ack_seq_id = seq;
  SendPacket(acknowledgement);
  const SCRudpCorePacket& core = packet.RudpCorePacket;
  const Ref<TarsStruct> record = core.DecodeRecord();
  if (!record) {  // the message is damaged, or newer than this client. The stream goes on after it
    Diagnostic::Error("HandleRUDP_SC_Data ReadPacket error:{0}", seq);
  } else if (X2MBridge::IsValid()) {
    X2MBridge::Post(NMEvent_UDPPacket{.msgID = int(core.tars_msg_id), .msgBody = record});
  } else {
    Diagnostic::Error("X2MBridge error:{0}", record->GetString());
  }
}

void GameUdpClient::OnBeforeSend() {
  if (!outOfOrderPackets.empty() && !bOffLine) RequestMissing(outOfOrderPackets.rbegin()->first);
}

// Asks the server to send the packets again that are missing before the number `received`, which has come. The request
// names all numbers after the last delivered packet, up to `received` and at most 50, also those that have come.
//
// It is repeated only after the time that the server needs to reply. But a new gap, right before `received`, is
// reported after 5 ms, so that several losses in a row need only one request.
void GameUdpClient::RequestMissing(uint64_t received) {
  constexpr int64_t afterNewGap = 5 * millisecond;
  const int64_t now = Clock::Get().MonotonicNs();
  const bool isNewGap = int64_t(received - requestedUpTo) > 1 && !outOfOrderPackets.contains(received - 1);
  if (now - lastMissingRequestTime < (isNewGap ? afterNewGap : ExpectedRoundTrip())) return;
  lastMissingRequestTime = now;
  requestedUpTo = received;
  const uint64_t last = last_server_ack_seq_continue;
  const auto size = int16_t(std::min<int64_t>(int64_t(received - last), 50));
  const auto request = MakePacket<RUDP_SC_DataNAck>();
  request->base_seq = last;
  request->loss_ids.resize(std::size_t(size));
  std::iota(request->loss_ids.begin(), request->loss_ids.end(), int16_t(1));  // 1, 2, 3, ...
  for (int copies = 0; copies < 2; ++copies) SendPacket(request);  // a single one could get lost: another round trip
  constexpr int firstMissing = 1;                                  // counted from the last delivered packet
  Diagnostic::Trace("HandleRUDP_SC_Data req miss:{0},curSeq:{1},lost:{2},size:{3}", received, last, firstMissing, size);
}

void GameUdpClient::HandleRUDP_SC_DataAck(const RUDP_SC_DataAck& packet) {
  OnAcknowledged(packet.ack_seq_id);

  // Measures the ping, if this packet is one of those that do so.
  while (!pingValues.empty() && pingValues.front().Seq < packet.ack_seq_id) pingValues.pop_front();
  if (pingValues.empty() || pingValues.front().Seq != packet.ack_seq_id) return;
  if (pingAvg.size() >= averagedTimes) pingAvg.pop_front();
  pingAvg.push_back(double(Clock::Get().MonotonicNs() - pingValues.front().Time) / double(millisecond));
  pingValues.pop_front();
  if (pingAvg.size() < 2) return;
  float sum = 0;
  for (const double time : pingAvg) sum += float(time);
  PingValue = sum / float(pingAvg.size());
}

// The server misses some of the client's packets. ResendFrom() also sends those that follow: the server may have
// dropped them because they came before the missing ones.
void GameUdpClient::HandleRUDP_SC_DataNAck(const RUDP_SC_DataNAck& packet) {
  if (packet.loss_ids.empty()) return;
  const auto seqOf = [&](int16_t offset) { return packet.base_seq + uint64_t(int64_t(offset)); };
  const uint64_t firstMissing = seqOf(std::ranges::min(packet.loss_ids));
  const auto canResend = [&](int16_t offset) { return IsUnacknowledged(seqOf(offset)); };
  const auto unknown = std::ranges::find_if_not(packet.loss_ids, canResend);
  if (unknown != packet.loss_ids.end()) {
    Diagnostic::Error("HandleRUDP_SC_DataNAck can not find miss!! req:{0},remain:{1}", seqOf(*unknown),
                      UnacknowledgedRange());
  }
  if (std::ranges::any_of(packet.loss_ids, canResend)) ResendFrom(firstMissing);
}

// --- sent messages

void GameUdpClient::SendData(E_MSG_ID id, Ref<TarsStruct> record) {
  if (!IsConnectToSvr) return;
  const auto packet = MakePacket<RUDP_CS_Data>();
  packet->ack_seq_id = last_server_ack_seq_continue;
  packet->cur_seq_id = GetNextSeq();
  packet->RudpCorePacket = {.tars_msg_id = uint32_t(id), .uin = uin, .tarsStruct = std::move(record)};
  const bool isPingMeasured = packet->cur_seq_id % 5 == 0;
  if (isPingMeasured) pingValues.push_back({packet->cur_seq_id, Clock::Get().MonotonicNs()});
  SendPacket(packet);
}

void RUdpTarsHandler::sendMsg(E_MSG_ID id, Ref<TarsStruct> record) {
  GameUdpClient::RUdp()->SendData(id, std::move(record));
}
