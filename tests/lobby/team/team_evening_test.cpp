// Random plays of two friends: they invite each other, accept, leave, start battles, log out and lose their
// connections. At the end, the client has to have the same state as its server. Only the player has a client: the test
// sends his friend's requests itself. A play has a number, with which its random numbers begin. So it is the same in
// each run:
//   TEAM_EVENINGS=1-100 build/debug/tests/test_lobby --gtest_filter=TeamEvening.*
#include <gmock/gmock.h>

#include <random>
#include <thread>

#include "app/lobby/heroes.h"
#include "app/lobby/team.h"
#include "app/town_login.h"
#include "battle/world/world_mgr.h"
#include "core/config/save_local_data.h"
#include "lobby/team/battle_module.h"
#include "lobby/team/team_up_module.h"
#include "net/lobby_codec.h"
#include "platform/failure.h"
#include "platform/net/socket.h"
#include "platform/text.h"
#include "run/leave_battle.h"
#include "support/lobby_test.h"
#include "support/sample_game.h"
#include "support/wait_for.h"
#include "ui/framework/app_panel.h"

using enum E_MSG_ID;
using enum PanelType;

namespace {

constexpr int64_t ming = 99;  // the friend's account

// A test fixture, so that a play has its own server and client. One test has several plays.
class RandomPlay : public LobbyTest {
 public:
  explicit RandomPlay(int number) : LobbyTest(0), random(unsigned(number)) {
    SaveLocalData::DeleteKey("dorn_vok_account_number");  // forgets the account of the last play
    TownLogin{}.Run(server, hand, [this] { RunFrame(); });
    own = Login_Module::Uin;
    for (const int64_t uin : {own, ming}) GiveHero(server.Account(uin), heroes::ranger);
  }
  void TestBody() override {}  // unused

  void Play(int steps) {
    constexpr std::array pauseSeconds{0.,   // in the same frame
                                      0.1,  // before the reply
                                      0.5,  // while a window opens
                                      3.,   // while a scene loads
                                      8.};  // when the client is idle again
    for (; steps > 0; --steps) {
      DoRandomAction();
      RunSeconds(pauseSeconds[std::size_t(RandomBelow(int(pauseSeconds.size())))]);
    }
    story += "nothing more happens\n";
    if (server.dropsReplies) ToggleDroppedReplies();  // stops losing them
    RunSeconds(40);                                   // by then, the client has noticed lost replies
    // The player answers all questions, and comes home from battles. An answer may lead to the next question.
    constexpr int maxQuestions = 8;
    for (int i = 0; i < maxQuestions; ++i) {
      if (IsOpen(WindowID_CommonPopPanel)) hand.Press(ok);
      if (CGameBoot::IsBattleState()) LeaveBattle();
      RunSeconds(10);
    }
  }
  std::string Difference() {  // between the server's state and the client's; empty: none
    const Ref<TMatchRoomInfo> serversRoom = TeamRoomOf(server, own), clientsRoom = Rooms().myRoomInfo;
    const auto isMing = [](const auto& member) { return member->lMemGid == ming; };
    const auto hasFriend = [&](const TMatchRoomInfo* room) {
      return room && std::ranges::any_of(room->vecMemInfo, isMing);
    };
    const auto describe = [&](const TMatchRoomInfo* room) -> std::string {
      if (!room) return "no room";
      return Format("room {0} of {1}", room->lRoomID, room->lRoomOwner) + (hasFriend(room) ? " with a friend" : "");
    };
    const std::string expected = describe(serversRoom.Get()), actual = describe(clientsRoom.Get());
    if (actual != expected) return expected + ", and the client has " + actual;
    const bool isFriendInTown = WorldMgr::Get()->GetPlayerByUin(ming) != nullptr;
    if (isFriendInTown != hasFriend(serversRoom.Get())) return expected + ", and the town shows something else";
    const bool isRoomShown = IsOpen(WindowID_MyRoomTip);
    if (isRoomShown != bool(serversRoom)) return expected + ", and the windows show something else";
    if (!Rooms().GetModuleData().InviteFriendPVPNotifyList.empty()) return "an old invitation is still there";
    const auto match = Battle_Module::GetModule().match;
    return match && match->stage != TeamMatch::Stage::Over ? "a match goes on" : "";
  }
  std::string story;  // what has happened, one line for each action

 private:
  static TeamUp_Module& Rooms() { return TeamUp_Module::GetModule(); }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
  int RandomBelow(int below) { return int(random() % unsigned(below)); }

  void DoRandomAction() {
    const auto& invitations = Rooms().GetModuleData().InviteFriendPVPNotifyList;
    const bool isInTown = CGameBoot::IsLobbyState() && !CGameBoot::Instance()->IsSwitching();
    const bool isCaptain = isInTown && Rooms().IsCaptain_ForSelf();
    const Ref<TMatchRoomInfo> friendsRoom = TeamRoomOf(server, ming), ownRoom = TeamRoomOf(server, own);
    const struct {
      const char* name;
      int weight;  // an action with weight 2 is drawn twice as often as one with weight 1; 0: not possible now
      std::function<void()> act;
    } actions[] = {{"accepts", invitations.empty() ? 0 : 15, [&] { Rooms().AcceptInvitation(ming); }},
                   {"refuses", invitations.empty() ? 0 : 1, [&] { Rooms().RefuseInvitation(ming); }},
                   {"creates a room", isInTown && !Rooms().IsInTeam() ? 2 : 0,
                    [] { Rooms().SendMatchAddTempTeamReq(TeamUp_Module::OPENSTATUS_PUB); }},
                   {"leaves his room", isInTown, [] { Rooms().LeaveRoom(); }},
                   {"removes his friend", isCaptain, [] { Rooms().RemoveMember(ming); }},
                   {"starts the team's battle", isCaptain, [] { Rooms().SendPvpMatchStartReq(); }},
                   {"starts a run alone", isInTown, [] { Rooms().StartSoloRun(); }},
                   {"leaves the battle", CGameBoot::IsBattleState() ? 4 : 0, LeaveBattle},
                   {"loses his connection", 1, [this] { server.DisconnectAll(); }},
                   {"gets no replies any more, or gets them again", server.dropsReplies ? 4 : 1,
                    [this] { ToggleDroppedReplies(); }},
                   // Possible only in a third of the steps, since it ends most situations.
                   {"logs out and in", RandomBelow(3) == 0, [this] { LogInAgain(); }},
                   {"is invited", 3, [&] { friendsRoom ? InviteToRoom(server, ming, own) : InviteToNewRoom(); }},
                   {"is invited into another room", 1, [this] { InviteToNewRoom(); }},
                   {"his friend joins him", ownRoom ? 2 : 0,
                    [&] { SendAsFriend(E_MSG_ID_ACCEPT_JOIN_ROOM, MakeAcceptRequest(*ownRoom)); }},
                   {"his friend leaves", bool(friendsRoom),
                    [this] { SendAsFriend(E_MSG_ID_PVP_MATCH_CANCEL_TEMP_TEAM, MakeRemoveRequest()); }},
                   {"his friend starts the team's battle", bool(friendsRoom),
                    [this] { SendAsFriend(E_MSG_ID_PVP_MATCH_START, Make<TMsgReqPvpMatchStart>()); }}};
    int totalWeight = 0;
    for (const auto& action : actions) totalWeight += action.weight;
    int drawn = RandomBelow(totalWeight);
    for (const auto& action : actions) {
      drawn -= action.weight;
      if (drawn >= 0) continue;
      story += std::string(action.name) + '\n';
      return action.act();
    }
  }

  void ToggleDroppedReplies() {
    server.dropsReplies = !server.dropsReplies;
    if (!server.dropsReplies) server.DisconnectAll();  // the lost replies never come
  }
  void LogInAgain() {
    server.dropsReplies = false;
    Login_Module::GetModule().LogOut();
    RunSeconds(3);
    hand.Press(ok);      // closes the message about the log-out
    hand.Press("登录");  // log in
    while (!Login_Control::IsLogined || CGameBoot::Instance()->IsSwitching()) RunFrame();
  }
  void InviteToNewRoom() {
    CreateTeamRoom(server, ming);
    InviteToRoom(server, ming, own);
  }

  // --- the friend's requests, as his client would send them

  static Ref<TarsStruct> MakeAcceptRequest(const TMatchRoomInfo& room) {
    const auto request = Make<TMsgReqAcceptJoinRoom>();
    request->lRoomID = room.lRoomID;
    return request;
  }
  static Ref<TarsStruct> MakeRemoveRequest() {
    const auto request = Make<TMsgReqCancelPVPMatchTempTeam>();
    request->lKickGid = ming;
    return request;
  }
  void SendAsFriend(E_MSG_ID id, const Ref<TarsStruct>& request) {
    const auto errorsBefore = server.clientErrors;
    TcpSocket connection;
    std::atomic<bool> isConnected = false;
    connection.Connect({"127.0.0.1"}, server.port, [&](const SocketFailure*) { isConnected = true; });
    while (!isConnected) std::this_thread::yield();
    const int64_t player = Login_Module::Uin.exchange(ming);  // the encoder writes this number into the message
    connection.Write(MsgEncoder::encodeNetMsg(MsgEncoder::encodeRequest(*request, id)));
    Login_Module::Uin = player;
    // The server complains that the friend hasn't logged in, but handles his request.
    const auto isHandled = [&] { return server.clientErrors.size() > errorsBefore.size(); };
    if (!WaitFor(isHandled, [&] { server.Poll(), SleepBriefly(); })) throw Failure("the friend's request is lost");
    server.clientErrors = errorsBefore;
  }

  static constexpr const char* ok = "确定";  // a button
  std::mt19937 random;
  int64_t own = 0;  // the player's account
};

}  // namespace

TEST(TeamEvening, EndsWithTheSameStateOnTheClientAndTheServer) {
  int firstPlay = 1, lastPlay = 3;
  if (const char* const wanted = std::getenv("TEAM_EVENINGS")) std::sscanf(wanted, "%d-%d", &firstPlay, &lastPlay);
  for (int number = firstPlay; number <= lastPlay; ++number) {
    RandomPlay play(number);
    constexpr int steps = 60;
    play.Play(steps);
    EXPECT_EQ(play.Difference(), "") << "play " << number << "\n" << play.story;
  }
}
