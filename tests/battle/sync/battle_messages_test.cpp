#include "battle/sync/battle_messages.h"

#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <sys/socket.h>
#include <unistd.h>

#include "battle/sync/compressor.h"
#include "battle/sync/network_mgr.h"
#include "support/config.h"
#include "support/failures.h"
#include "support/wait_for.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using testing::StartsWith;

std::string operator""_b(const char* bytes, std::size_t size) { return {bytes, size}; }

Ref<Msg_PlayerInput> MakeInput(std::vector<InputCmd> commands) {
  const auto input = Make<Msg_PlayerInput>();
  input->Commands = std::move(commands);
  return input;
}

TEST(BattleMessages, TravelAsTheirFieldsInOrder) {
  const auto start = Make<Msg_G2C_GameStartInfo>();
  start->LocalId = 1;
  start->UserCount = 2;
  start->UdpEnd = Make<IPEndInfo>();
  start->UdpEnd->Ip = "a";
  start->UdpEnd->Port = 10083;
  const std::string bytes = "\1"_b + std::string(16, '\0') + "\2"_b +  // LocalId, four numbers, UserCount
                            "\1"_b +                                   // no TcpEnd
                            "\0"_b + "\1\0\0\0a"_b + "\x63\x27"_b +    // UdpEnd: its text "a", and its port
                            "\0\0"_b;                                  // no users
  EXPECT_EQ(start->ToBytes(), bytes);

  const auto startInfo = uint16_t(EMsgSC::G2C_GameStartInfo), finishedLevel = uint16_t(EMsgSC::C2G_FinishedLevel);
  EXPECT_EQ(MessagePacker::DeserializeFrom(startInfo, bytes)->ToBytes(), bytes);
  EXPECT_THROW(MessagePacker::DeserializeFrom(startInfo, bytes.substr(1)), Failure);
  EXPECT_EQ(MessagePacker::DeserializeFrom(finishedLevel, ""), nullptr);  // clients only send it
}

TEST(BattleMessages, PackInputsWithoutTheirTickAndTheirPlayer) {
  const auto frame = Make<ServerFrame>();
  frame->tick = 40;
  frame->Inputs = {MakeInput({{{{7, 8}}}}), MakeInput({})};
  EXPECT_THAT(frame->Pack(), ElementsAre(2,           // inputs
                                         1, 2, 7, 8,  // the first has one command of two bytes
                                         0,           // the second has none
                                         0));         // nothing from the server

  const auto sent = Make<Msg_ServerFrames>();
  sent->startTick = 40;
  sent->frames = {frame, frame};
  const auto read = Make<Msg_ServerFrames>();
  read->FromBytes(sent->ToBytes());
  ASSERT_THAT(read->frames, SizeIs(2));
  const ServerFrame &first = *read->frames[0], &second = *read->frames[1];
  ASSERT_THAT(second.Inputs, SizeIs(2));
  const Msg_PlayerInput &inputOfFirstPlayer = *second.Inputs[0], &inputOfSecondPlayer = *second.Inputs[1];
  EXPECT_EQ(inputOfSecondPlayer.Tick, 41);  // the frame after 40
  EXPECT_EQ(inputOfSecondPlayer.ActorId, 1);
  EXPECT_EQ(inputOfFirstPlayer.Commands, frame->Inputs[0]->Commands);
  EXPECT_THAT(inputOfSecondPlayer.Commands, IsEmpty());

  EXPECT_TRUE(first == *frame);
  EXPECT_FALSE(second == *frame) << "another tick";
  EXPECT_FALSE(inputOfFirstPlayer == inputOfSecondPlayer);
  EXPECT_FALSE(InputCmd{} == InputCmd{std::vector<uint8_t>()}) << "no content is not an empty one";

  frame->Inputs = {MakeInput({{std::vector<uint8_t>(256)}})};  // a command has at most 255 bytes
  EXPECT_THROW(sent->ToBytes(), Failure);
}

TEST(BattleMessages, DescribeFramesInTheLog) {
  const auto frame = Make<ServerFrame>();
  frame->tick = 40;
  frame->Inputs = {MakeInput({{{{7, 8}}}}), MakeInput({})};
  for (std::size_t i = 0; i < 2; ++i) frame->Inputs[i]->Tick = 40, frame->Inputs[i]->ActorId = uint8_t(i);
  EXPECT_EQ(frame->ToString(), "t:40 inputNum:7");                       // in fact, the number of bytes
  EXPECT_EQ(frame->Inputs[0]->Commands[0].ToString(), "t:7 content:2");  // the first byte, and the number of bytes
  EXPECT_EQ(frame->ToFullString(),
            "\nServerFrame ToFullString Start => \n"
            "inputs0 Start >= \ntick => 40, ActorId => 0, IsMiss => False\ninputs0 End <= \n"
            "inputs1 Start >= \ntick => 40, ActorId => 1, IsMiss => False\ninputs1 End <= \n"
            "ServerFrame ToFullString End <= \n");
}

// A battle server on this machine, for one client.
class Server {
 public:
  Server() {
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    bind(listener, reinterpret_cast<sockaddr*>(&address), size);
    listen(listener, 1);
    getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
    port = ntohs(address.sin_port);  // the system has chosen it
  }
  ~Server() { close(client), close(listener); }
  void Accept() { client = accept(listener, nullptr, nullptr); }
  std::string Read(std::size_t size) {  // shorter: the client has closed the connection
    std::string bytes(size, 0);
    bytes.resize(std::size_t(std::max<ssize_t>(recv(client, bytes.data(), size, MSG_WAITALL), 0)));
    return bytes;
  }
  void Write(const std::string& bytes) {
    EXPECT_EQ(send(client, bytes.data(), bytes.size(), 0), ssize_t(bytes.size()));
  }
  int port = 0;

 private:
  int listener = socket(AF_INET, SOCK_STREAM, 0), client = -1;
};

// The numbers of some messages. They travel, so they must not change.
constexpr char hashCode = 0x09, frameData = 0x0B, joinRoom = 0x19, gameStartInfo = 0x28, loadingProgress = 0x29,
               allFinishedLoaded = 0x2B, enumCount = 0x30;
std::string IDBytes(char message) { return {message, 0}; }

// A length of what follows, a flag, the number of the message, and its fields.
std::string Packet(char message, const std::string& fields) {
  const std::string body = "\0"_b + IDBytes(message) + fields;
  return std::string{char(body.size()), 0} + body;
}

TEST(BattleMessages, GoToADevelopmentServerAndBackUntilAPacketIsDamaged) {
  struct Handler : IBattleMsgHandler {
    void OnAllFinishedLoaded(int16_t level) override { levels.push_back(level); }
    std::vector<int> levels;
  } handler;
  Server server;
  BattleMsgMgr battle(handler, server.port);
  const auto updateUntil = [&](auto isDone) { return WaitFor([&] { return battle.Update(), isDone(); }); };
  constexpr bool isReconnect = false;
  battle.ConnectToGameServer(isReconnect);  // queues its message, since there is no connection yet
  server.Accept();
  const std::string join = Packet(joinRoom, "\0\0\0\0"_b);  // the number of the room
  EXPECT_EQ(server.Read(join.size()), join);

  const std::string start = Packet(gameStartInfo, Make<Msg_G2C_GameStartInfo>()->ToBytes());
  server.Write(start.substr(0, 4));  // a packet may come in two pieces
  battle.Update();
  server.Write(start.substr(4) + Packet(allFinishedLoaded, "\3\0"_b));  // level 3
  EXPECT_TRUE(updateUntil([&] { return !handler.levels.empty(); }));
  EXPECT_THAT(handler.levels, ElementsAre(3));
  EXPECT_EQ(battle.CurGameState, EGameState::Loading);
  const std::string progress = Packet(loadingProgress, "\x64");  // 100 %
  EXPECT_EQ(server.Read(progress.size()), progress);

  server.Write("\2\0\0\0"_b);  // too short to have a number
  EXPECT_TRUE(updateUntil([] { return !TakeFailures().empty(); }));
  EXPECT_EQ(server.Read(1), "");  // the client has closed the connection
}

TEST(BattleMessages, AreReadFromCompressedDatagramsIfTheyBringFrames) {
  struct Handler : IBattleMsgHandler {
    void OnServerFrames(const Msg_ServerFrames& frames) override { startTick = frames.startTick; }
    int startTick = 0;
  } handler;
  constexpr int portWithoutServer = 1;
  BattleMsgMgr battle(handler, portWithoutServer);
  const auto receive = [&](char message, const std::string& fields) {
    const std::string packed = Compressor::Compress(IDBytes(message) + fields);
    Deserializer reader(packed);
    battle.G2C_UdpMessage(reader);
  };
  ErrorLog errors;
  receive(frameData, "\7\0\0\0\0\0"_b);  // from frame 7 on, and no frames
  EXPECT_EQ(handler.startTick, 7);
  receive(enumCount, "");
  receive(hashCode, "");
  receive(frameData, "\7");  // cut off
  EXPECT_THAT(errors.Take(),
              ElementsAre(" send a Error msgType out of range 48", " ErrorMsg type :no msg handler or parser 9",
                          StartsWith(" Deal Msg Error :G2C_FrameData  ")));
}

}  // namespace
