// The messages of the development server, which only developers of servers use. Players never connect to it: see
// network_mgr.h.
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

// A text that may contain zeros.
std::string operator""_b(const char* bytes, std::size_t size) { return {bytes, size}; }

// --- messages as bytes

TEST(BattleMessages, TravelAsTheirFieldsInOrder) {
  const auto start = Make<Msg_G2C_GameStartInfo>();
  start->LocalId = 1;
  start->UserCount = 2;
  start->UdpEnd = Make<IPEndInfo>();
  start->UdpEnd->Ip = "a";
  start->UdpEnd->Port = 10083;
  const std::string bytes = "\1"_b + std::string(16, '\0') + "\2"_b +  // LocalId, four numbers, UserCount
                            "\1"_b +                                   // TcpEnd: 1 means that it is null
                            "\0"_b + "\1\0\0\0a"_b + "\x63\x27"_b +    // UdpEnd: not null, its text "a", and its port
                            "\0\0"_b;                                  // no users
  EXPECT_EQ(start->ToBytes(), bytes);

  const auto startInfo = uint16_t(EMsgSC::G2C_GameStartInfo), finishedLevel = uint16_t(EMsgSC::C2G_FinishedLevel);
  EXPECT_EQ(MessagePacker::DeserializeFrom(startInfo, bytes)->ToBytes(), bytes);
  const std::string cutOff = bytes.substr(0, bytes.size() - 1);
  EXPECT_THROW(MessagePacker::DeserializeFrom(startInfo, cutOff), Failure);
  EXPECT_EQ(MessagePacker::DeserializeFrom(finishedLevel, ""), nullptr);  // null: clients only send it
}

// The inputs of two players in frame 40. The first one has a command of two bytes, and the second has none.
struct ServerFrameTest : testing::Test {
  ServerFrameTest() {
    frame->tick = 40;
    frame->Inputs = {MakeInput({{{{7, 8}}}}), MakeInput({})};
  }
  static Ref<Msg_PlayerInput> MakeInput(std::vector<InputCmd> commands) {
    const auto input = Make<Msg_PlayerInput>();
    input->Commands = std::move(commands);
    return input;
  }
  const Ref<ServerFrame> frame = Make<ServerFrame>();
};

TEST_F(ServerFrameTest, PacksOnlyTheCommandsOfItsInputs) {
  EXPECT_THAT(frame->Pack(), ElementsAre(2,           // inputs
                                         1, 2, 7, 8,  // one command of two bytes
                                         0,           // no command
                                         0));         // nothing from the server
}

// The reader finds out the rest: the frames of a message follow each other, and so do the players of a frame.
TEST_F(ServerFrameTest, GivesEachInputItsTickAndItsPlayerWhenItIsRead) {
  const auto sent = Make<Msg_ServerFrames>();
  sent->startTick = 40;
  sent->frames = {frame, frame};
  const auto read = Make<Msg_ServerFrames>();
  read->FromBytes(sent->ToBytes());
  ASSERT_THAT(read->frames, SizeIs(2));
  const auto& inputs = read->frames[1]->Inputs;
  ASSERT_THAT(inputs, SizeIs(2));
  EXPECT_EQ(inputs[0]->Commands, frame->Inputs[0]->Commands);
  EXPECT_THAT(inputs[1]->Commands, IsEmpty());
  EXPECT_EQ(inputs[1]->Tick, 41);
  EXPECT_EQ(inputs[1]->ActorId, 1);
}

TEST_F(ServerFrameTest, IsEqualIfItsTickAndItsCommandsAre) {
  const auto copy = [&] {
    const auto other = Make<ServerFrame>();
    other->tick = frame->tick;
    other->Unpack(frame->Pack());
    return other;
  };
  EXPECT_TRUE(*copy() == *frame);
  const auto later = copy();
  ++later->tick;
  EXPECT_FALSE(*later == *frame);
  const auto otherCommand = copy();
  otherCommand->Inputs[0]->Commands[0].content->back() = 9;
  EXPECT_FALSE(*otherCommand == *frame);
  EXPECT_FALSE(InputCmd{} == InputCmd{std::vector<uint8_t>()}) << "no content is not an empty one";
}

TEST_F(ServerFrameTest, RefusesACommandOfMoreThan255Bytes) {
  frame->Inputs = {MakeInput({{std::vector<uint8_t>(255)}})};
  EXPECT_NO_THROW(frame->Pack());
  frame->Inputs = {MakeInput({{std::vector<uint8_t>(256)}})};
  EXPECT_THROW(frame->Pack(), Failure);
}

// Developers compare these texts with the log of their server, so the old words stay.
TEST_F(ServerFrameTest, DescribesItselfInTheLog) {
  for (std::size_t i = 0; i < 2; ++i) frame->Inputs[i]->Tick = 40, frame->Inputs[i]->ActorId = uint8_t(i);
  EXPECT_EQ(frame->ToString(), "t:40 inputNum:7");                       // in fact, the number of bytes
  EXPECT_EQ(frame->Inputs[0]->Commands[0].ToString(), "t:7 content:2");  // the first byte, and the number of bytes
  EXPECT_EQ(frame->ToFullString(),
            "\nServerFrame ToFullString Start => \n"
            "inputs0 Start >= \ntick => 40, ActorId => 0, IsMiss => False\ninputs0 End <= \n"
            "inputs1 Start >= \ntick => 40, ActorId => 1, IsMiss => False\ninputs1 End <= \n"
            "ServerFrame ToFullString End <= \n");
}

// --- the connection

// A server on this machine, for one client.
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
               allFinishedLoaded = 0x2B;
std::string IDBytes(char message) { return {message, 0}; }

// A length of what follows, a flag that is always 0, the number of the message, and its fields.
std::string Packet(char message, const std::string& fields) {
  const std::string body = "\0"_b + IDBytes(message) + fields;
  return std::string{char(body.size()), 0} + body;
}

struct DevelopmentServerTest : testing::Test {
  struct Handler : IBattleMsgHandler {
    void OnAllFinishedLoaded(int16_t level) override { levels.push_back(level); }
    std::vector<int> levels;
  } handler;
  Server server;
  BattleMsgMgr battle{handler, server.port};

  DevelopmentServerTest() {
    constexpr bool isReconnect = false;
    battle.ConnectToGameServer(isReconnect);  // the request to join is sent as soon as there is a connection
    server.Accept();
    const std::string join = Packet(joinRoom, "\0\0\0\0"_b);  // the number of the room
    EXPECT_EQ(server.Read(join.size()), join);
  }
  template <class Test>
  bool UpdateUntil(Test isDone) {
    return WaitFor([&] { return battle.Update(), isDone(); });
  }
};

TEST_F(DevelopmentServerTest, GetsTheProgressWhenItHasStartedTheBattle) {
  server.Write(Packet(gameStartInfo, Make<Msg_G2C_GameStartInfo>()->ToBytes()));
  EXPECT_TRUE(UpdateUntil([&] { return battle.CurGameState == EGameState::Loading; }));
  const std::string progress = Packet(loadingProgress, "\x64");  // 100 %: this client has nothing to load
  EXPECT_EQ(server.Read(progress.size()), progress);
}

TEST_F(DevelopmentServerTest, CanSendAPacketInTwoPieces) {
  const std::string first = Packet(allFinishedLoaded, "\1\0"_b), second = Packet(allFinishedLoaded, "\2\0"_b);
  server.Write(first + second.substr(0, 4));
  EXPECT_TRUE(UpdateUntil([&] { return !handler.levels.empty(); }));
  EXPECT_THAT(handler.levels, ElementsAre(1));
  server.Write(second.substr(4));
  EXPECT_TRUE(UpdateUntil([&] { return handler.levels.size() > 1; }));
  EXPECT_THAT(handler.levels, ElementsAre(1, 2));
}

TEST_F(DevelopmentServerTest, LosesTheClientByADamagedPacket) {
  server.Write("\2\0\0\0"_b);  // two bytes follow, but the flag and the number of the message have three
  EXPECT_TRUE(UpdateUntil([] { return !TakeFailures().empty(); }));
  EXPECT_EQ(server.Read(1), "");  // the client has closed the connection
}

TEST(BattleMessages, CanBeReadFromCompressedDatagramsIfTheyBringFrames) {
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
  receive(hashCode, "");
  constexpr char unknown = 0x30;
  receive(unknown, "");
  receive(frameData, "\7");  // cut off
  EXPECT_THAT(errors.Take(),
              ElementsAre(" ErrorMsg type :no msg handler or parser 9", " send a Error msgType out of range 48",
                          StartsWith(" Deal Msg Error :G2C_FrameData  ")));
}

}  // namespace
