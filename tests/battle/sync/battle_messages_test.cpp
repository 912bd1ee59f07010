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
  const std::string bytes =
      "\1\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\2"_b + "\1"_b + "\0\1\0\0\0a\x63\x27"_b + "\0\0"_b;  // no TcpEnd, no users
  EXPECT_EQ(start->ToBytes(), bytes);
  const auto read = MessagePacker::DeserializeFrom(40, bytes);
  EXPECT_EQ(read->ToBytes(), bytes);
  EXPECT_EQ(MessagePacker::DeserializeFrom(44, ""), nullptr);
  EXPECT_THROW(MessagePacker::DeserializeFrom(40, bytes.substr(1)), Failure);
}

TEST(BattleMessages, LeaveOutWhatThePlaceOfAnInputTells) {
  const auto frame = Make<ServerFrame>();
  frame->tick = 40;
  frame->Inputs = {MakeInput({{{{7, 8}}}}), MakeInput({})};
  EXPECT_THAT(frame->Pack(), ElementsAre(2, 1, 2, 7, 8, 0, 0));

  const auto run = Make<Msg_ServerFrames>();
  run->startTick = 40;
  run->frames = {frame, frame};
  const auto read = Make<Msg_ServerFrames>();
  read->FromBytes(run->ToBytes());
  ASSERT_THAT(read->frames, SizeIs(2));
  const ServerFrame& second = *read->frames[1];
  ASSERT_THAT(second.Inputs, SizeIs(2));
  EXPECT_EQ(std::pair(second.Inputs[1]->Tick, int(second.Inputs[1]->ActorId)), std::pair(41, 1));
  EXPECT_EQ(second.Inputs[0]->Commands, frame->Inputs[0]->Commands);
  EXPECT_THAT(second.Inputs[1]->Commands, IsEmpty());
  EXPECT_TRUE(*read->frames[0] == *frame);
  EXPECT_FALSE(second == *frame) << "another tick";
  EXPECT_FALSE(*second.Inputs[0] == *second.Inputs[1]);
  EXPECT_FALSE(InputCmd{} == InputCmd{std::vector<uint8_t>()}) << "no content is not an empty one";

  EXPECT_EQ(frame->ToString() + " " + frame->Inputs[0]->Commands[0].ToString(), "t:40 inputNum:7 t:7 content:2");
  EXPECT_EQ(read->frames[0]->ToFullString(),
            "\nServerFrame ToFullString Start => \n"
            "inputs0 Start >= \ntick => 40, ActorId => 0, IsMiss => False\ninputs0 End <= \n"
            "inputs1 Start >= \ntick => 40, ActorId => 1, IsMiss => False\ninputs1 End <= \n"
            "ServerFrame ToFullString End <= \n");

  frame->Inputs = {MakeInput({{std::vector<uint8_t>(256)}})};
  EXPECT_THROW(run->ToBytes(), Failure);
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
    port = ntohs(address.sin_port);
  }
  ~Server() { close(client), close(listener); }
  void Accept() { client = accept(listener, nullptr, nullptr); }
  std::string Read(std::size_t size) {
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

TEST(BattleMessages, GoToADevelopmentServerAndBackUntilAPacketIsDamaged) {
  struct Handler : IBattleMsgHandler {
    void OnAllFinishedLoaded(int16_t level) override { levels.push_back(level); }
    std::vector<int> levels;
  } handler;
  Server server;
  BattleMsgMgr battle(handler, server.port);
  const auto update = [&](auto done) { return WaitFor([&] { return battle.Update(), done(); }); };
  battle.ConnectToGameServer(false);  // before there is a connection
  server.Accept();
  EXPECT_EQ(server.Read(9), "\7\0\0\x19\0\0\0\0\0"_b);  // C2L_JoinRoom

  const std::string start = Make<Msg_G2C_GameStartInfo>()->ToBytes();
  const std::string frame = std::string(1, char(start.size() + 3)) + "\0\0\x28\0"_b + start;
  server.Write(frame.substr(0, 4));  // in two pieces. Level 3 follows, as a G2C_AllFinishedLoaded
  battle.Update();
  server.Write(frame.substr(4) + "\5\0\0\x2B\0\3\0"_b);
  EXPECT_TRUE(update([&] { return !handler.levels.empty(); }));
  EXPECT_THAT(handler.levels, ElementsAre(3));
  EXPECT_EQ(battle.CurGameState, EGameState::Loading);
  EXPECT_EQ(server.Read(6), "\4\0\0\x29\0\x64"_b);  // C2G_LoadingProgress, 100 %

  server.Write("\2\0\0\0"_b);  // too short to have an id
  EXPECT_TRUE(update([] { return !TakeFailures().empty(); }));
  EXPECT_EQ(server.Read(1), "");  // closed
}

TEST(BattleMessages, AreReadFromCompressedDatagrams) {
  struct Handler : IBattleMsgHandler {
    void OnServerFrames(const Msg_ServerFrames& frames) override { first = frames.startTick; }
    int first = 0;
  } handler;
  BattleMsgMgr battle(handler, 1);  // no server listens on port 1
  const auto receive = [&](const std::string& message) {
    const std::string packed = Compressor::Compress(message);
    Deserializer reader(packed);
    battle.G2C_UdpMessage(reader);
  };
  ErrorLog errors;
  receive("\x0B\0\7\0\0\0\0\0"_b);
  EXPECT_EQ(handler.first, 7);
  receive("\x30\0"_b);
  receive("\x09\0"_b);
  receive("\x0B\0\7"_b);
  EXPECT_THAT(errors.Take(),
              ElementsAre(" send a Error msgType out of range 48", " ErrorMsg type :no msg handler or parser 9",
                          StartsWith(" Deal Msg Error :G2C_FrameData  ")));
}

}  // namespace
