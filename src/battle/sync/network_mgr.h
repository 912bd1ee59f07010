// The link to a development battle server on this machine, for developers of servers. It stays closed unless
// developmentServerPort is set. Real team battles use the battle channel of net/.
#pragma once

#include <functional>
#include <memory>

#include "battle/sync/battle_messages.h"
#include "battle/world/life_cycle.h"

// The connection. A packet has a 16-bit length of what follows, a flag of one byte that is always 0, the 16-bit id of
// the message (EMsgSC) and its fields.
class NetClient {
 public:
  using Receive = std::function<void(const Ref<BaseMsg>& message)>;

  explicit NetClient(int port);  // connects in the background
  ~NetClient();
  // Sends the message as soon as the connection is open. Drops it if the connection has ended.
  void SendMessage(EMsgSC type, std::string_view bytes);
  // Hands on the messages that have come since the last call, in order. A damaged packet closes the connection.
  void Dispatch(const Receive& receive);

 private:
  struct Session;
  std::shared_ptr<Session> session;
};

struct MessagePacker {
  // Null: the client reads no messages of this kind. opcode: an EMsgSC.
  static Ref<BaseMsg> DeserializeFrom(uint16_t opcode, std::string_view body);
};

// Callbacks for the messages of a development server. The game itself uses this class, which ignores them.
class IBattleMsgHandler {
 public:
  virtual ~IBattleMsgHandler() = default;
  virtual void OnUdpHello() {}  // the client begins to connect
  virtual void OnGameStartInfo(const Msg_G2C_GameStartInfo&) {}
  virtual void OnLoadingProgress(const ByteArray&) {}  // of each player, in percent
  virtual void OnAllFinishedLoaded(int16_t) {}         // with the number of the level
  virtual void OnServerFrames(const Msg_ServerFrames&) {}
  virtual void OnMissFrames(const Msg_RepMissFrame&) {}
  virtual void OnGameEvent(const ByteArray&) {}

  // --- nothing here calls these
  virtual void OnTcpHello(const Msg_G2C_Hello&) {}
  virtual void OnGameStartFailed() {}
};

// Sends and handles the messages, and stores what the server has sent about the battle.
class BattleMsgMgr {
 public:
  BattleMsgMgr(IBattleMsgHandler& msgHandler, int port);

  EGameState CurGameState = EGameState::Idle;
  bool IsReconnecting = false, HasRecvGameDta = false;
  Ref<Msg_G2C_GameStartInfo> GameStartInfo;
  int16_t curLevel = 0;

  void ConnectToGameServer(bool isReconnect);
  void Update();  // handles the messages that have come
  void OnNetMsg(const Ref<BaseMsg>& message);
  void DoDestroy();

  void Send(EMsgSC msgId, const BaseMsg& body);
  void SendLoadingProgress(uint8_t progress);  // percent

  // --- nothing here calls these
  void G2C_UdpMessage(Deserializer& reader);  // handles a compressed message that came as a datagram
  void OnRecvMsg(Deserializer& reader);       // the same, after it was unpacked
  void SendInput(const Msg_PlayerInput& input) { Send(EMsgSC::C2G_PlayerInput, input); }
  void SendPing(uint8_t localId, int64_t timestamp);
  void SendGameEvent(ByteArray data);
  void SendMissFrameReq(int missFrameTick);
  void SendMissFrameRepAck(int missFrameTick);
  void SendHashCodes(int firstHashTick, std::vector<int32_t> hashCodes);

 private:
  IBattleMsgHandler& handler;
  std::unique_ptr<NetClient> client;
};

// The manager of this link in a battle. In a battle alone there is no server: then it only raises the events with which
// a server begins a battle.
class NetworkMgr : public IMgr {
 public:
  static inline int developmentServerPort = 0;  // usually 10083; 0: no server

  NetworkMgr();
  ~NetworkMgr() override;
  void CallAwake() override;
  void CallStart() override;
  void CallUpdate() override;
  void CallDestroy() override;

  // --- nothing here calls these
  void SendLoadingProgress(uint8_t progress);
  void SendInput(const Msg_PlayerInput& input);
  void SendPing(uint8_t localId, int64_t timestamp);

 private:
  std::unique_ptr<IBattleMsgHandler> mBattleHandler;
  std::unique_ptr<BattleMsgMgr> mBattleMgr;
};
