// The battle's link to a development battle server on this machine. Team battles run over the battle channel of net/;
// this one is for those who build servers, and stays closed unless the host asks for it.
#pragma once

#include <functional>
#include <memory>

#include "battle/sync/battle_messages.h"
#include "battle/world/life_cycle.h"

// Frames of a 16-bit length, a flag, the message's id and its fields.
class NetClient {
 public:
  using Receive = std::function<void(const Ref<BaseMsg>& message)>;

  explicit NetClient(int port);  // connects
  ~NetClient();
  void SendMessage(EMsgSC type, std::string_view bytes);  // waits for the connection; nothing once that has ended
  void Dispatch(const Receive& receive);                  // what has come since, in order; a damaged frame ends it

 private:
  struct Session;
  std::shared_ptr<Session> session;
};

struct MessagePacker {
  static Ref<BaseMsg> DeserializeFrom(uint16_t opcode, std::string_view body);  // none for an id that nobody reads
};

// What a battle server's front end hears.
class IBattleMsgHandler {
 public:
  virtual ~IBattleMsgHandler() = default;
  virtual void OnUdpHello() {}
  virtual void OnGameStartInfo(const Msg_G2C_GameStartInfo&) {}
  virtual void OnLoadingProgress(const ByteArray&) {}
  virtual void OnAllFinishedLoaded(int16_t) {}
  virtual void OnServerFrames(const Msg_ServerFrames&) {}
  virtual void OnMissFrames(const Msg_RepMissFrame&) {}
  virtual void OnGameEvent(const ByteArray&) {}

  // --- nothing here calls these
  virtual void OnTcpHello(const Msg_G2C_Hello&) {}
  virtual void OnGameStartFailed() {}
};

class BattleMsgMgr {
 public:
  BattleMsgMgr(IBattleMsgHandler& msgHandler, int port);

  EGameState CurGameState = EGameState::Idle;
  bool IsReconnecting = false, HasRecvGameDta = false;
  Ref<Msg_G2C_GameStartInfo> GameStartInfo;
  int16_t curLevel = 0;

  void ConnectToGameServer(bool isReconnect);
  void Update();  // hands on what has come
  void OnNetMsg(const Ref<BaseMsg>& message);
  void G2C_UdpMessage(Deserializer& reader);  // a packed message of the group that may also come in datagrams
  void OnRecvMsg(Deserializer& reader);       // the same, unpacked
  void DoDestroy();

  void Send(EMsgSC msgId, const BaseMsg& body);
  void SendLoadingProgress(uint8_t progress);
  void SendInput(const Msg_PlayerInput& input) { Send(EMsgSC::C2G_PlayerInput, input); }
  void SendPing(uint8_t localId, int64_t timestamp);

  // --- nothing here calls these
  void SendGameEvent(ByteArray data);
  void SendMissFrameReq(int missFrameTick);
  void SendMissFrameRepAck(int missFrameTick);
  void SendHashCodes(int firstHashTick, std::vector<int32_t> hashCodes);

 private:
  IBattleMsgHandler& handler;
  std::unique_ptr<NetClient> client;
};

class NetworkMgr : public IMgr {
 public:
  static inline int developmentServerPort = 0;  // 10083 as a rule; 0: there is none

  NetworkMgr();
  ~NetworkMgr() override;
  void CallAwake() override;
  void CallStart() override;
  void CallUpdate() override;
  void CallDestroy() override;
  void SendLoadingProgress(uint8_t progress);
  void SendInput(const Msg_PlayerInput& input);
  void SendPing(uint8_t localId, int64_t timestamp);

 private:
  std::unique_ptr<IBattleMsgHandler> mBattleHandler;
  std::unique_ptr<BattleMsgMgr> mBattleMgr;
};
