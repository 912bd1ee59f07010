/*
 * Carries messages over a local TCP connection, from raw bytes to callbacks and events. A detached
 * thread appends what the socket brings to a buffer; Update() cuts whole packets out of it, turns
 * each into a message object and hands it to OnNetMsg(), so handlers run on the caller's thread
 * and not on the reading one. Sending goes the other way through Send(), and packets wait in a
 * queue until the connection opens. NetworkMgr creates the link in CallAwake(), so the port must
 * be set before that; without a link its methods send nothing.
 */
#include "battle/sync/network_mgr.h"

#include <mutex>
#include <thread>
#include <vector>

#include "battle/sync/compressor.h"
#include "battle/world/event_mgr.h"
#include "battle/world/game_mgr.h"
#include "core/log/diagnostic.h"
#include "platform/failure.h"
#include "platform/net/socket.h"
#include "platform/thread.h"

// The link to a development battle server on this machine. Real team battles use the battle channel of net/.

// --- the connection

// The socket and its buffers. The reading thread shares it, so it may outlive its NetClient. That thread ends when the
// socket closes.
struct NetClient::Session {
  // In bytes. The head of a packet is its flag and the id of the message.
  static constexpr std::size_t lengthSize = 2, headSize = 3, maxPacketSize = 60000;

  TcpSocket socket;
  // Guards isOpen, received and queued: Receive() appends on its own thread while TakePacket()
  // removes.
  std::mutex mutex;
  bool isOpen = false;
  std::string received;  // not dispatched yet
  std::string queued;    // is sent once the connection is open

  void Open() {
    const std::lock_guard hold(mutex);
    isOpen = true;
    // Written under the lock, so that a Send() from another thread can't overtake the packets that
    // were queued before it.
    Write(std::exchange(queued, {}));
  }
  void Send(const std::string& packet) {
    const std::lock_guard hold(mutex);
    // isOpen stays true after the socket has closed; Write() then drops the packet.
    if (isOpen) return Write(packet);
    // The size is checked before the packet is added, so the queue may pass the limit by one
    // packet: at 59 999 bytes one more is still accepted.
    if (queued.size() < maxPacketSize) queued += packet;  // more is dropped: there may be no server at all
  }
  void Receive() {
    SetThreadName("BattleServer");
    try {
      char bytes[4096];
      // The lock is taken after Read() returns, so waiting for bytes doesn't block senders or
      // TakePacket(). A size of 0 ends the loop.
      while (const std::size_t size = socket.Read(bytes, sizeof bytes)) {
        const std::lock_guard hold(mutex);
        received.append(bytes, size);
        // 64 * 60 000 = 3 840 000 bytes.
        constexpr std::size_t maxUnreadSize = 64 * maxPacketSize;
        if (received.size() > maxUnreadSize) break;  // nothing calls Dispatch() any more
      }
    } catch (const Failure&) {}  // the socket was closed
    socket.Close();
  }
  void Abort() {
    socket.Close();
    const std::lock_guard hold(mutex);
    // The bytes of a packet with a wrong length are still in the buffer. Without this, the next
    // Dispatch() would fail on them again.
    received.clear();
  }

  // The next packet without its length: the flag, the id and the fields. Empty: no whole packet has come.
  std::optional<std::string> TakePacket() {
    const std::lock_guard hold(mutex);
    if (received.size() < lengthSize) return {};
    // Only looks at the length, which stays in the buffer until the packet is complete. A length
    // of 4 means flag, id and one byte of fields: nothing is taken until 6 bytes are there, then
    // all 6 are removed.
    const std::size_t size = Deserializer(received).ReadUInt16();
    // Checked before waiting for the rest, because a length below 3 has no room for flag and id,
    // and one above the limit would keep the reader waiting for bytes that don't belong together.
    if (size < headSize || size > maxPacketSize) throw Failure("a frame of the battle server has a wrong length");
    if (received.size() < lengthSize + size) return {};
    std::string packet = received.substr(lengthSize, size);
    received.erase(0, lengthSize + size);
    return packet;
  }

 private:
  // Callers hold the mutex, so packets don't mix. A failed write closes the socket and isn't
  // reported to the sender.
  void Write(const std::string& bytes) {
    try {
      if (!bytes.empty() && socket.IsConnected()) socket.Write(bytes);
    } catch (const Failure&) { socket.Close(); }
  }
};

NetClient::NetClient(int port) : session(std::make_shared<Session>()) {
  // The callback holds its own reference to the session, since the NetClient may be gone before
  // the connection succeeds or fails.
  session->socket.Connect({.text = "127.0.0.1"}, port, [session = session](const SocketFailure* failure) {
    if (failure) return session->socket.Close();  // no server runs on this machine
    session->Open();
    // The thread is detached, so its copy of the pointer is what keeps the socket and buffers
    // alive until Receive() returns.
    std::thread([session] { session->Receive(); }).detach();
  });
}
NetClient::~NetClient() { session->socket.Close(); }

void NetClient::SendMessage(EMsgSC type, std::string_view bytes) {
  // Keeps the 16-bit length from wrapping: the longest body has 59 997 bytes. An empty body gives
  // a length of 3 and a packet of 5 bytes.
  if (bytes.size() + Session::headSize > Session::maxPacketSize) throw Failure("a message is too long to be sent");
  Serializer head;
  head.Write(uint16_t(bytes.size() + Session::headSize));
  head.Write(uint8_t(0));  // the flag
  head.Write(uint16_t(type));
  session->Send(head.CopyData() + std::string(bytes));
}

void NetClient::Dispatch(const Receive& receive) {
  try {
    // TakePacket() has released the mutex before receive runs, so a handler may send at once, as
    // OnNetMsg() does after a game start; the mutex can't be locked twice by one thread.
    while (const auto packet = session->TakePacket()) {
      Deserializer head(*packet);
      head.ReadByte();  // the flag
      const uint16_t id = head.ReadUInt16();
      receive(MessagePacker::DeserializeFrom(id, std::string_view(*packet).substr(Session::headSize)));
    }
  } catch (...) {
    ReportFailure("battle server");
    session->Abort();
  }
}

Ref<BaseMsg> MessagePacker::DeserializeFrom(uint16_t opcode, std::string_view body) {
  // Fills the new message from the body and returns it as its base type. A failure in FromBytes()
  // is left to the caller: Dispatch() closes the connection, OnRecvMsg() only logs it.
  const auto read = [&]<class T>(const Ref<T>& message) {
    message->FromBytes(body);
    return Ref<BaseMsg>(message);
  };
  switch (EMsgSC(opcode)) {
    case EMsgSC::C2G_ReqMissFrame: return read(Make<Msg_ReqMissFrame>());
    case EMsgSC::C2G_RepMissFrameAck: return read(Make<Msg_RepMissFrameAck>());
    case EMsgSC::G2C_RepMissFrame: return read(Make<Msg_RepMissFrame>());
    case EMsgSC::C2G_HashCode: return read(Make<Msg_HashCode>());
    case EMsgSC::C2G_PlayerInput: return read(Make<Msg_PlayerInput>());
    case EMsgSC::G2C_FrameData: return read(Make<Msg_ServerFrames>());
    case EMsgSC::C2G_PlayerPing: return read(Make<Msg_C2G_PlayerPing>());
    case EMsgSC::G2C_PlayerPing: return read(Make<Msg_G2C_PlayerPing>());
    case EMsgSC::C2L_JoinRoom: return read(Make<Msg_C2L_JoinRoom>());
    case EMsgSC::L2C_JoinRoomResult: return read(Make<Msg_L2C_JoinRoomResult>());
    case EMsgSC::C2L_LeaveRoom: return read(Make<Msg_C2L_LeaveRoom>());
    case EMsgSC::G2C_Hello: return read(Make<Msg_G2C_Hello>());
    case EMsgSC::G2C_GameStartInfo: return read(Make<Msg_G2C_GameStartInfo>());
    case EMsgSC::C2G_LoadingProgress: return read(Make<Msg_C2G_LoadingProgress>());
    case EMsgSC::G2C_LoadingProgress: return read(Make<Msg_G2C_LoadingProgress>());
    case EMsgSC::G2C_AllFinishedLoaded: return read(Make<Msg_G2C_AllFinishedLoaded>());
    case EMsgSC::G2C_GameEvent: return read(Make<Msg_G2C_GameEvent>());
    default: return nullptr;
  }
}

// --- the messages

BattleMsgMgr::BattleMsgMgr(IBattleMsgHandler& msgHandler, int port)
    : handler(msgHandler), client(std::make_unique<NetClient>(port)) {}

void BattleMsgMgr::Update() {
  // After DoDestroy() there is no client and this does nothing.
  if (client) client->Dispatch([this](const Ref<BaseMsg>& message) { OnNetMsg(message); });
}

void BattleMsgMgr::OnNetMsg(const Ref<BaseMsg>& message) {
  const auto raise = [&](const char* event) { GameMgr::DispatchEvent(event, 0, {message}); };
  // A null message, as DeserializeFrom() returns for unknown ids, fails all the casts below and is
  // ignored.
  BaseMsg* const m = message.Get();
  if (const auto* missed = dynamic_cast<Msg_RepMissFrame*>(m)) {
    handler.OnMissFrames(*missed);
  } else if (const auto* frames = dynamic_cast<Msg_ServerFrames*>(m)) {
    handler.OnServerFrames(*frames);
  } else if (dynamic_cast<Msg_G2C_PlayerPing*>(m)) {
    raise(NetEvent::OnPlayerPing);
  } else if (dynamic_cast<Msg_G2C_Hello*>(m)) {
    raise(NetEvent::OnServerHello);
  } else if (auto* const start = dynamic_cast<Msg_G2C_GameStartInfo*>(m)) {
    // The start info and the state are stored before OnGameCreate is raised, so that its listeners
    // already find them here.
    GameStartInfo = Ref(start);
    HasRecvGameDta = true;
    handler.OnGameStartInfo(*start);
    CurGameState = EGameState::Loading;
    raise(NetEvent::OnGameCreate);
    constexpr int allLoaded = 100;  // percent
    // Reported right after the event, without waiting for any loading. When reconnecting,
    // SendLoadingProgress() leaves it out.
    SendLoadingProgress(allLoaded);
  } else if (const auto* progress = dynamic_cast<Msg_G2C_LoadingProgress*>(m)) {
    handler.OnLoadingProgress(progress->Progress);
  } else if (const auto* loaded = dynamic_cast<Msg_G2C_AllFinishedLoaded*>(m)) {
    curLevel = loaded->Level;
    handler.OnAllFinishedLoaded(curLevel);
  } else if (const auto* event = dynamic_cast<Msg_G2C_GameEvent*>(m)) {
    handler.OnGameEvent(event->Data);
  }
}

void BattleMsgMgr::G2C_UdpMessage(Deserializer& reader) {
  // Must stay alive as long as the reader below, which only holds a view of these bytes.
  const std::string message = Compressor::Decompress(reader.GetRemainingBytes());
  Deserializer unpacked(message);
  OnRecvMsg(unpacked);
}

void BattleMsgMgr::OnRecvMsg(Deserializer& reader) {
  const int type = reader.ReadInt16();
  // Read as a signed number, so ids from 32 768 up come out negative and are refused here.
  if (type < 0 || type >= int(EMsgSC::EnumCount)) {
    return Diagnostic::Error(" send a Error msgType out of range {0}", type);
  }
  // Datagrams only bring frames: new ones and missed ones.
  const bool isNew = type == int(EMsgSC::G2C_FrameData), isMissed = type == int(EMsgSC::G2C_RepMissFrame);
  if (!isNew && !isMissed) return Diagnostic::Error(" ErrorMsg type :no msg handler or parser {0}", type);
  // A damaged datagram is logged and dropped, and the link goes on, unlike a damaged packet in
  // Dispatch().
  try {
    OnNetMsg(MessagePacker::DeserializeFrom(uint16_t(type), reader.GetRemainingBytes()));
  } catch (const Failure& failure) {
    Diagnostic::Error(" Deal Msg Error :{0}  {1}", isMissed ? "G2C_RepMissFrame" : "G2C_FrameData", failure.what());
  }
}

void BattleMsgMgr::ConnectToGameServer(bool isReconnect) {
  HasRecvGameDta = false;
  IsReconnecting = isReconnect;
  handler.OnUdpHello();
  // May be called before the connection is open: the request waits in the session's queue. The
  // flags above are set first, so they are in place before any answer is handled.
  Send(EMsgSC::C2L_JoinRoom, *Make<Msg_C2L_JoinRoom>());
}

void BattleMsgMgr::DoDestroy() {
  // Has to come before the client is released, because that closes the socket.
  Send(EMsgSC::C2L_LeaveRoom, *Make<Msg_C2L_LeaveRoom>());
  client = nullptr;
}

void BattleMsgMgr::Send(EMsgSC msgId, const BaseMsg& body) {
  // The other Send methods end here, so after DoDestroy() they silently do nothing.
  if (client) client->SendMessage(msgId, body.ToBytes());
}
void BattleMsgMgr::SendLoadingProgress(uint8_t progress) {
  if (IsReconnecting) return;
  const auto message = Make<Msg_C2G_LoadingProgress>();
  message->Progress = progress;
  Send(EMsgSC::C2G_LoadingProgress, *message);
}
void BattleMsgMgr::SendGameEvent(ByteArray data) {
  const auto message = Make<Msg_C2G_GameEvent>();
  message->Data = std::move(data);
  Send(EMsgSC::C2G_GameEvent, *message);
}
void BattleMsgMgr::SendPing(uint8_t localId, int64_t timestamp) {
  const auto message = Make<Msg_C2G_PlayerPing>();
  message->localId = localId;
  message->sendTimestamp = timestamp;
  Send(EMsgSC::C2G_PlayerPing, *message);
}
void BattleMsgMgr::SendMissFrameReq(int missFrameTick) {
  const auto message = Make<Msg_ReqMissFrame>();
  message->StartTick = missFrameTick;
  Send(EMsgSC::C2G_ReqMissFrame, *message);
}
void BattleMsgMgr::SendMissFrameRepAck(int missFrameTick) {
  const auto message = Make<Msg_RepMissFrameAck>();
  message->MissFrameTick = missFrameTick;
  Send(EMsgSC::C2G_RepMissFrameAck, *message);
}
void BattleMsgMgr::SendHashCodes(int firstHashTick, std::vector<int32_t> hashCodes) {
  const auto message = Make<Msg_HashCode>();
  message->StartTick = firstHashTick;
  message->HashCodes = std::move(hashCodes);
  Send(EMsgSC::C2G_HashCode, *message);
}

// --- the game's manager

NetworkMgr::NetworkMgr() = default;
NetworkMgr::~NetworkMgr() = default;

void NetworkMgr::CallAwake() {
  const bool isAlone = GameMgr::ClientMode();
  if (isAlone || developmentServerPort == 0) return;
  // The handler is made first, because the message manager keeps a reference to it. Members are
  // destroyed in reverse order of declaration, so it also outlives the manager.
  mBattleHandler = std::make_unique<IBattleMsgHandler>();
  mBattleMgr = std::make_unique<BattleMsgMgr>(*mBattleHandler, developmentServerPort);
}

void NetworkMgr::CallStart() {
  constexpr bool isReconnect = false;
  if (mBattleMgr) mBattleMgr->ConnectToGameServer(isReconnect);
  // With a server, the events below are raised by OnNetMsg() when its messages arrive.
  if (!GameMgr::ClientMode()) return;
  // In a battle alone, these events take the place of the server's first messages.
  const auto start = Make<Msg_G2C_GameStartInfo>();
  start->UserCount = 1;
  // Raised directly, past BattleMsgMgr: its fields aren't filled in a battle alone.
  GameMgr::DispatchEvent(NetEvent::OnServerHello, 0, {Make<Msg_G2C_Hello>()});
  GameMgr::DispatchEvent(NetEvent::OnGameCreate, 0, {start});
}

void NetworkMgr::CallUpdate() {
  if (mBattleMgr) mBattleMgr->Update();
}
void NetworkMgr::CallDestroy() {
  // The manager itself remains, without a client, so later updates and sends have no effect.
  if (mBattleMgr) mBattleMgr->DoDestroy();
}

void NetworkMgr::SendLoadingProgress(uint8_t progress) {
  if (mBattleMgr) mBattleMgr->SendLoadingProgress(progress);
}
void NetworkMgr::SendInput(const Msg_PlayerInput& input) {
  if (mBattleMgr) mBattleMgr->SendInput(input);
}
void NetworkMgr::SendPing(uint8_t localId, int64_t timestamp) {
  if (mBattleMgr) mBattleMgr->SendPing(localId, timestamp);
}
