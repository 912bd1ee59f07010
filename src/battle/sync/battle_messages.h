// The messages between a development battle server and its clients. Players never use this server: see network_mgr.h. A
// record travels as its fields, one after the other, and the packet around it names the kind of message.
#pragma once

#include "battle/sync/serializer.h"

// The kinds of messages, as numbers that travel. The letters say who sends to whom: C is the client, G the battle
// server, L the lobby server, I the login server, S any server. The messages before EnumEndOfUdpMessage are meant for
// datagrams.
enum class EMsgSC : uint16_t {
  C2G_UdpHello,
  G2C_UdpHello,
  C2G_UdpMessage,
  G2C_UdpMessage,
  C2G_TcpMessage,
  G2C_TcpMessage,
  C2G_ReqMissFrame,
  C2G_RepMissFrameAck,
  G2C_RepMissFrame,
  C2G_HashCode,
  C2G_PlayerInput,
  G2C_FrameData,
  C2G_PlayerPing,
  G2C_PlayerPing,
  EnumEndOfUdpMessage,
  S2C_TickPlayer,
  C2I_UserLogin,
  I2C_LoginResult,
  C2L_RoomChatInfo,
  L2C_RoomChatInfo,
  I2L_UserLogin,
  C2L_UserLogin,
  C2L_ReqRoomList,
  L2C_RoomList,
  L2C_RoomInfoUpdate,
  C2L_JoinRoom,
  L2C_JoinRoom,
  L2C_JoinRoomResult,
  C2L_ReadyInRoom,
  L2C_ReadyInRoom,
  C2L_LeaveRoom,
  L2C_LeaveRoom,
  C2L_CreateRoom,
  L2C_CreateRoomResult,
  C2L_StartGame,
  L2C_StartGame,
  L2G_CreateGame,
  L2G_UserReconnect,
  C2G_Hello,
  G2C_Hello,
  G2C_GameStartInfo,
  C2G_LoadingProgress,
  G2C_LoadingProgress,
  G2C_AllFinishedLoaded,
  C2G_FinishedLevel,
  G2C_GameStatu,
  C2G_GameEvent,
  G2C_GameEvent,
  EnumCount
};
enum class EGameState { Idle, Loading, PartLoaded, Playing, PartFinished, FinishAll };  // the client only sets Loading

// --- nothing here uses these: results and ports of a server, and limits for the link to its clients

enum class ELoginResult { Success, Reconnect, PasswordMissMatch, ErrorHash, NotLogin };
enum class ERoomOperatorResult { Succ, Full, NotExist, AlreadyExist };
enum class EServerDetailPortType { ServerPort, TcpPort, UdpPort };
struct NetworkDefine {
  static constexpr int MAX_DELAY_TIME_MS = 300, NORMAL_PLAYER_MAX_DELAY = 100, MAX_FRAME_DATA_DELAY = 460;  // ms
  static constexpr int FRAME_RATE = 33;        // frames per second
  static constexpr int UPDATE_DELTATIME = 30;  // ms
};

// --- how messages are written and read

// The base of all messages, and of the records inside them.
class BaseMsg : public Object, public ISerializable {
 public:
  std::string ToBytes() const {
    Serializer writer;
    Serialize(writer);
    return writer.CopyData();
  }
  void FromBytes(std::string_view data) {
    Deserializer reader(data);
    Deserialize(reader);
  }
};

template <class T>
using MsgList = std::optional<std::vector<Ref<T>>>;  // an empty list is read as an absent one

template <Arithmetic T>
void ReadField(Deserializer& reader, T& field) {
  field = reader.Read<T>();
}
inline void ReadField(Deserializer& reader, std::string& field) { field = reader.ReadString(); }
inline void ReadField(Deserializer& reader, ByteArray& field) { field = reader.ReadBytes(); }
inline void ReadField(Deserializer& reader, std::vector<int32_t>& field) { field = reader.ReadArray<int32_t>(); }
template <class T>
void ReadField(Deserializer& reader, Ref<T>& field) {
  field = reader.ReadRef<T>();
}
template <class T>
void ReadField(Deserializer& reader, MsgList<T>& field) {
  field = reader.ReadList<T>();
}

// Writes and reads a record by the fields that its class T lists in FIELDS.
template <class T>
class MsgRecord : public BaseMsg {
 public:
  void Serialize(Serializer& writer) const override {
    static_cast<const T&>(*this).Visit([&](const auto&... fields) { (writer.Write(fields), ...); });
  }
  void Deserialize(Deserializer& reader) override {
    static_cast<T&>(*this).Visit([&](auto&... fields) { (ReadField(reader, fields), ...); });
  }
};

// Lists the fields of a record in the order in which they travel. JsonUtil uses their names, too.
#define FIELDS(...)                                       \
  static constexpr const char* fieldNames = #__VA_ARGS__; \
  void Visit(auto visit) { visit(__VA_ARGS__); }          \
  void Visit(auto visit) const { visit(__VA_ARGS__); }

// clang-format off

// --- records inside of messages

struct GamePlayerInfo : MsgRecord<GamePlayerInfo> {
  std::string Account, LoginHash; int64_t UserId = 0;
  FIELDS(Account, LoginHash, UserId)
};
struct GameProperty : MsgRecord<GameProperty> {
  std::string Name; int16_t Type = 0; ByteArray Data;
  FIELDS(Name, Type, Data)
};
struct GameData : MsgRecord<GameData> {
  int64_t UserId = 0; std::string Username; MsgList<GameProperty> Datas;
  FIELDS(UserId, Username, Datas)
};
struct IPEndInfo : MsgRecord<IPEndInfo> {
  std::string Ip; uint16_t Port = 0;
  FIELDS(Ip, Port)
};
struct MessageHello : MsgRecord<MessageHello> {
  std::string GameHash; int32_t GameId = 0, GameType = 0; bool IsReconnect = false; Ref<GamePlayerInfo> UserInfo;
  FIELDS(GameHash, GameId, GameType, IsReconnect, UserInfo)
};
struct AccountData : MsgRecord<AccountData> {
  std::string Email; bool IsAdmin = false, IsEmailConfirmed = false, IsGuest = false;
  std::string Password, Token; int64_t UserId = 0; std::string Username;
  FIELDS(Email, IsAdmin, IsEmailConfirmed, IsGuest, Password, Token, UserId, Username)
};
struct RoomChangedInfo : MsgRecord<RoomChangedInfo> {
  uint8_t CurPlayerCount = 0; int32_t RoomId = 0;
  FIELDS(CurPlayerCount, RoomId)
};
struct RoomChatInfo : MsgRecord<RoomChatInfo> {
  uint8_t Channel = 0; int64_t DstUserId = 0, SrcUserId = 0; ByteArray Message;
  FIELDS(Channel, DstUserId, SrcUserId, Message)
};
struct RoomInfo : MsgRecord<RoomInfo> {
  uint8_t CurPlayerCount = 0; int32_t GameType = 0, MapId = 0; uint8_t MaxPlayerCount = 0;
  std::string Name, OwnerName; int32_t RoomId = 0; uint8_t State = 0;
  FIELDS(CurPlayerCount, GameType, MapId, MaxPlayerCount, Name, OwnerName, RoomId, State)
};
struct RoomPlayerInfo : MsgRecord<RoomPlayerInfo> {
  std::string Name; uint8_t Status = 0; int64_t UserId = 0;
  FIELDS(Name, Status, UserId)
};
struct UserGameInfo : MsgRecord<UserGameInfo> {
  std::string Name; ByteArray Data;
  FIELDS(Name, Data)
};

// --- a battle

struct Msg_C2G_Hello : MsgRecord<Msg_C2G_Hello> { Ref<MessageHello> Hello; FIELDS(Hello) };
struct Msg_C2G_UdpHello : MsgRecord<Msg_C2G_UdpHello> { Ref<MessageHello> Hello; FIELDS(Hello) };
struct Msg_G2C_Hello : MsgRecord<Msg_G2C_Hello> {
  int32_t GameId = 0; uint8_t LocalId = 0; int32_t MapId = 0, Seed = 0; uint8_t UserCount = 0; Ref<IPEndInfo> UdpEnd;
  FIELDS(GameId, LocalId, MapId, Seed, UserCount, UdpEnd)
};
struct Msg_G2C_GameStartInfo : MsgRecord<Msg_G2C_GameStartInfo> {
  uint8_t LocalId = 0; int32_t MapId = 0, RoomId = 0, Seed = 0, SimulationSpeed = 0; uint8_t UserCount = 0;
  Ref<IPEndInfo> TcpEnd, UdpEnd; MsgList<GameData> UserInfos;
  FIELDS(LocalId, MapId, RoomId, Seed, SimulationSpeed, UserCount, TcpEnd, UdpEnd, UserInfos)
};
struct Msg_C2G_LoadingProgress : MsgRecord<Msg_C2G_LoadingProgress> { uint8_t Progress = 0; FIELDS(Progress) };
struct Msg_G2C_LoadingProgress : MsgRecord<Msg_G2C_LoadingProgress> { ByteArray Progress; FIELDS(Progress) };
struct Msg_G2C_AllFinishedLoaded : MsgRecord<Msg_G2C_AllFinishedLoaded> { int16_t Level = 0; FIELDS(Level) };
struct Msg_G2C_GameStatu : MsgRecord<Msg_G2C_GameStatu> { uint8_t Status = 0; FIELDS(Status) };
struct Msg_C2G_GameEvent : MsgRecord<Msg_C2G_GameEvent> { ByteArray Data; FIELDS(Data) };
struct Msg_G2C_GameEvent : MsgRecord<Msg_G2C_GameEvent> { ByteArray Data; FIELDS(Data) };
struct Msg_C2G_PlayerPing : MsgRecord<Msg_C2G_PlayerPing> {
  uint8_t localId = 0; int64_t sendTimestamp = 0;
  FIELDS(localId, sendTimestamp)
};
struct Msg_G2C_PlayerPing : MsgRecord<Msg_G2C_PlayerPing> {
  uint8_t localId = 0; int64_t sendTimestamp = 0, timeSinceServerStart = 0;
  FIELDS(localId, sendTimestamp, timeSinceServerStart)
};
struct Msg_HashCode : MsgRecord<Msg_HashCode> {
  int32_t StartTick = 0; std::vector<int32_t> HashCodes;
  FIELDS(StartTick, HashCodes)
};
struct Msg_ReqMissFrame : MsgRecord<Msg_ReqMissFrame> { int32_t StartTick = 0; FIELDS(StartTick) };
struct Msg_RepMissFrameAck : MsgRecord<Msg_RepMissFrameAck> { int32_t MissFrameTick = 0; FIELDS(MissFrameTick) };
struct Msg_S2C_TickPlayer : MsgRecord<Msg_S2C_TickPlayer> { uint8_t Reason = 0; FIELDS(Reason) };

// --- login and rooms

struct Msg_C2I_UserLogin : MsgRecord<Msg_C2I_UserLogin> {
  std::string Account, EncryptHash; int32_t GameType = 0; std::string Password;
  FIELDS(Account, EncryptHash, GameType, Password)
};
struct Msg_I2C_LoginResult : MsgRecord<Msg_I2C_LoginResult> {
  std::string LoginHash; uint8_t LoginResult = 0; int64_t UserId = 0; Ref<IPEndInfo> LobbyEnd;
  FIELDS(LoginHash, LoginResult, UserId, LobbyEnd)
};
struct Msg_C2L_UserLogin : MsgRecord<Msg_C2L_UserLogin> {
  std::string LoginHash; int64_t UserId = 0;
  FIELDS(LoginHash, UserId)
};
struct Msg_C2L_ReqRoomList : MsgRecord<Msg_C2L_ReqRoomList> { int16_t StartIdx = 0; FIELDS(StartIdx) };
struct Msg_L2C_RoomList : MsgRecord<Msg_L2C_RoomList> {
  int32_t GameType = 0; MsgList<RoomInfo> Rooms;
  FIELDS(GameType, Rooms)
};
struct Msg_L2C_RoomInfoUpdate : MsgRecord<Msg_L2C_RoomInfoUpdate> {
  MsgList<RoomInfo> AddInfo; MsgList<RoomChangedInfo> ChangedInfo; std::vector<int32_t> DeleteInfo;
  FIELDS(AddInfo, ChangedInfo, DeleteInfo)
};
struct Msg_C2L_CreateRoom : MsgRecord<Msg_C2L_CreateRoom> {
  int32_t GameType = 0, MapId = 0; uint8_t MaxPlayerCount = 0; std::string Name;
  FIELDS(GameType, MapId, MaxPlayerCount, Name)
};
struct Msg_L2C_CreateRoom : MsgRecord<Msg_L2C_CreateRoom> {
  Ref<RoomInfo> Info; MsgList<RoomPlayerInfo> PlayerInfos;
  FIELDS(Info, PlayerInfos)
};
struct Msg_C2L_JoinRoom : MsgRecord<Msg_C2L_JoinRoom> { int32_t RoomId = 0; FIELDS(RoomId) };
struct Msg_L2C_JoinRoom : MsgRecord<Msg_L2C_JoinRoom> { Ref<RoomPlayerInfo> PlayerInfo; FIELDS(PlayerInfo) };
struct Msg_L2C_JoinRoomResult : MsgRecord<Msg_L2C_JoinRoomResult> {
  MsgList<RoomPlayerInfo> PlayerInfos;
  FIELDS(PlayerInfos)
};
struct Msg_C2L_ReadyInRoom : MsgRecord<Msg_C2L_ReadyInRoom> { uint8_t State = 0; FIELDS(State) };
struct Msg_L2C_ReadyInRoom : MsgRecord<Msg_L2C_ReadyInRoom> {
  uint8_t State = 0; int64_t UserId = 0;
  FIELDS(State, UserId)
};
struct Msg_C2L_LeaveRoom : MsgRecord<Msg_C2L_LeaveRoom> { uint8_t Reason = 0; FIELDS(Reason) };
struct Msg_L2C_LeaveRoom : MsgRecord<Msg_L2C_LeaveRoom> { int64_t UserId = 0; FIELDS(UserId) };
struct Msg_C2L_RoomChatInfo : MsgRecord<Msg_C2L_RoomChatInfo> { Ref<RoomChatInfo> ChatInfo; FIELDS(ChatInfo) };
struct Msg_L2C_RoomChatInfo : MsgRecord<Msg_L2C_RoomChatInfo> { Ref<RoomChatInfo> ChatInfo; FIELDS(ChatInfo) };
struct Msg_C2L_StartGame : MsgRecord<Msg_C2L_StartGame> { uint8_t Reason = 0; FIELDS(Reason) };
struct Msg_L2C_StartGame : MsgRecord<Msg_L2C_StartGame> {
  std::string GameHash; int32_t GameId = 0; bool IsReconnect = false; uint8_t Result = 0; int32_t RoomId = 0;
  Ref<IPEndInfo> GameServerEnd;
  FIELDS(GameHash, GameId, IsReconnect, Result, RoomId, GameServerEnd)
};
struct Msg_L2G_CreateGame : MsgRecord<Msg_L2G_CreateGame> {
  std::string GameHash; int32_t GameType = 0, MapId = 0, RoomId = 0; MsgList<GamePlayerInfo> Players;
  FIELDS(GameHash, GameType, MapId, RoomId, Players)
};
struct Msg_L2G_UserLeave : MsgRecord<Msg_L2G_UserLeave> {
  int32_t GameId = 0; int64_t UserId = 0;
  FIELDS(GameId, UserId)
};
struct Msg_L2G_UserReconnect : MsgRecord<Msg_L2G_UserReconnect> {
  Ref<GamePlayerInfo> PlayerInfo;
  FIELDS(PlayerInfo)
};
struct Msg_G2L_OnGameFinished : MsgRecord<Msg_G2L_OnGameFinished> {
  int32_t GameId = 0, RoomId = 0;
  FIELDS(GameId, RoomId)
};

// --- accounts and saved data. In these names, D is the database

struct Msg_CreateAccount : MsgRecord<Msg_CreateAccount> {
  std::string account, password;
  FIELDS(account, password)
};
struct Msg_RepCreateResult : MsgRecord<Msg_RepCreateResult> {
  uint8_t result = 0; int64_t userId = 0;
  FIELDS(result, userId)
};
struct Msg_ReqAccountData : MsgRecord<Msg_ReqAccountData> {
  std::string account, password;
  FIELDS(account, password)
};
struct Msg_RepAccountData : MsgRecord<Msg_RepAccountData> { Ref<AccountData> accountData; FIELDS(accountData) };
struct Msg_S2D_ReqGameData : MsgRecord<Msg_S2D_ReqGameData> { std::string account; FIELDS(account) };
struct Msg_D2S_RepGameData : MsgRecord<Msg_D2S_RepGameData> { Ref<GameData> data; FIELDS(data) };
struct Msg_S2D_SaveGameData : MsgRecord<Msg_S2D_SaveGameData> { Ref<GameData> data; FIELDS(data) };
struct Msg_D2S_SaveGameData : MsgRecord<Msg_D2S_SaveGameData> { uint8_t result = 0; FIELDS(result) };

// clang-format on

// --- inputs and frames: these write and read their fields themselves

struct InputCmd {
  ByteArray content;  // a serialized PlayerInput, at most 255 bytes
  FIELDS(content)
  bool operator==(const InputCmd&) const = default;
  std::string ToString() const;  // for the log: the first byte, and the number of bytes
};

// What a player does in one frame.
class Msg_PlayerInput : public BaseMsg {
 public:
  float timeSinceStartUp = 0;
  bool IsMiss = false;  // true: the input didn't reach the server in time
  uint8_t ActorId = 0;  // the player's number in the battle, from 0 on
  int32_t Tick = 0;     // the frame
  std::vector<InputCmd> Commands;
  FIELDS(timeSinceStartUp, IsMiss, ActorId, Tick, Commands)

  bool operator==(const Msg_PlayerInput& other) const { return Tick == other.Tick && Commands == other.Commands; }
  void Serialize(Serializer& writer) const override;
  void Deserialize(Deserializer& reader) override;
  void WriteCommands(Serializer& writer) const;
  void ReadCommands(Deserializer& reader);
};

// The inputs of all players in one frame. Of each input only the commands travel: its index in the list is the ActorId,
// and its Tick is that of the frame.
class ServerFrame : public BaseMsg {
 public:
  int32_t tick = 0;
  std::vector<Ref<Msg_PlayerInput>> Inputs;
  ByteArray serverInputs;  // something that the server adds, at most 255 bytes. The client doesn't read it
  FIELDS(tick, Inputs, serverInputs)

  std::string ToString() const;       // for the log
  std::vector<uint8_t> Pack() const;  // the frame as it travels, without its tick
  void Unpack(const ByteArray& inputDatas);
  bool operator==(const ServerFrame& other) const { return tick == other.tick && Pack() == other.Pack(); }
  void Serialize(Serializer& writer) const override;
  void Deserialize(Deserializer& reader) override;

  // --- nothing here calls these
  std::string ToFullString() const;  // with a line for each input
};

// Consecutive frames: only the number of the first one travels.
class MutilFrames : public BaseMsg {
 public:
  int32_t startTick = 0;
  std::vector<Ref<ServerFrame>> frames;
  FIELDS(startTick, frames)

  void Serialize(Serializer& writer) const override;
  void Deserialize(Deserializer& reader) override;
};
class Msg_ServerFrames : public MutilFrames {};
class Msg_RepMissFrame : public MutilFrames {};

// Frames with gaps between them: each travels with its own number. No message uses this record.
class MutilDiscFrames : public BaseMsg {
 public:
  int32_t startTick = 0;
  MsgList<ServerFrame> frames;
  FIELDS(startTick, frames)

  void Serialize(Serializer& writer) const override { writer.Write(startTick), writer.Write(frames); }
  void Deserialize(Deserializer& reader) override {
    startTick = reader.ReadInt32();
    frames = reader.ReadList<ServerFrame>();
  }
};
#undef FIELDS
