// Random plays of two friends: they invite each other, accept, leave, start battles, log out and lose their
// connections. At the end, the client has to have the same state as its server. Each number is one play, always the
// same:
//   TEAM_EVENINGS=1-100 build/debug/tests/test_lobby --gtest_filter=TeamEvening.*
#include <gmock/gmock.h>

#include <numeric>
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
#include "platform/net/socket.h"
#include "platform/text.h"
#include "run/leave_battle.h"
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"

using enum E_MSG_ID;
using enum PanelType;

namespace {

constexpr int64_t ming = 99;

class RandomPlay : public LobbyTest {
 public:
  explicit RandomPlay(int number) : LobbyTest(0), random(unsigned(number)) {
    SaveLocalData::DeleteKey("dorn_vok_account_number");  // forgets the account of the last play
    TownLogin{}.Run(server, hand, [this] { RunFrame(); });
    own = Login_Module::Uin;
    for (const int64_t uin : {own, ming}) GiveHero(server.Account(uin), 1001);
  }
  void TestBody() override {}

  void Play(int steps) {
    for (; steps > 0; --steps) {
      DoRandomAction();
      RunSeconds(std::array{0., 0.1, 0.5, 3., 8.}[std::size_t(RandomBelow(5))]);
    }
    story += "it gets quiet\n";
    if (server.dropsReplies) ToggleDroppedReplies();  // stops losing them
    for (int i = 0; i < 9; ++i) {
      RunSeconds(i == 0 ? 40 : 10);  // by then, the client has noticed lost replies
      if (IsOpen(WindowID_CommonPopPanel)) hand.Press("确定");
      if (CGameBoot::IsBattleState()) LeaveBattle();
    }
  }
  std::string Difference() {  // between the server's state and the client's; empty: none
    const Ref<TMatchRoomInfo> known = TeamRoomOf(server, own), believed = Rooms().myRoomInfo;
    const auto describe = [](const TMatchRoomInfo* room) -> std::string {
      if (!room) return "no room";
      const auto isMing = [](const auto& member) { return member->lMemGid == ming; };
      return Format("room {0}", room->lRoomID) +
             (std::ranges::any_of(room->vecMemInfo, isMing) ? " with a friend" : "");
    };
    const std::string truth = describe(known.Get()), belief = describe(believed.Get());
    if (truth != belief) return truth + ", and he believes in " + belief;
    const bool isSeen = WorldMgr::Get()->GetPlayerByUin(ming) != nullptr;
    if (isSeen != truth.ends_with("friend")) return truth + ", and the town shows something else";
    if (IsOpen(WindowID_MyRoomTip) != bool(known)) return truth + ", and the windows show something else";
    const auto match = Battle_Module::GetModule().match;
    return match && match->stage != TeamMatch::Stage::Over ? "a match goes on" : "";
  }
  std::string story;

 private:
  static TeamUp_Module& Rooms() { return TeamUp_Module::GetModule(); }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
  int RandomBelow(int below) { return int(random() % unsigned(below)); }

  void DoRandomAction() {
    const auto& invitations = Rooms().GetModuleData().InviteFriendPVPNotifyList;
    const bool isInTown = CGameBoot::IsLobbyState() && !CGameBoot::Instance()->IsSwitching();
    const bool leads = isInTown && Rooms().IsCaptain_ForSelf();
    const Ref<TMatchRoomInfo> his = TeamRoomOf(server, ming), mine = TeamRoomOf(server, own);
    const struct {
      const char* what;
      int weight;  // weight of the random draw; 0: not possible now
      std::function<void()> act;
    } habits[] = {
        {"accepts", invitations.empty() ? 0 : 15, [&] { Rooms().SendAcceptJoinRoomReq(true, ming); }},
        {"refuses", invitations.empty() ? 0 : 1, [&] { Rooms().SendAcceptJoinRoomReq(false, ming); }},
        {"makes a room", isInTown && !Rooms().IsInTeam() ? 2 : 0,
         [] { Rooms().SendMatchAddTempTeamReq(TeamUp_Module::OPENSTATUS_PUB); }},
        {"leaves", isInTown, [&] { Rooms().SendCancelTempTeamReq(own); }},
        {"puts his friend out", leads, [] { Rooms().SendCancelTempTeamReq(ming); }},
        {"sets out with him", leads, [] { Rooms().SendPvpMatchStartReq(); }},
        {"sets out alone", isInTown, [] { Rooms().StartSoloRun(); }},
        {"comes home", CGameBoot::IsBattleState() ? 4 : 0, LeaveBattle},
        {"loses his link", 1, [this] { server.DisconnectAll(); }},
        {"hears answers, or no more", server.dropsReplies ? 4 : 1, [this] { ToggleDroppedReplies(); }},
        {"logs out and in", RandomBelow(3) == 0, [this] { LogInAgain(); }},
        {"is invited", 3, [&] { his ? InviteToRoom(server, ming, own) : Invite(); }},
        {"is invited into another room", 1, [this] { Invite(); }},
        {"his friend comes", mine ? 2 : 0, [&] { SendAsFriend(E_MSG_ID_ACCEPT_JOIN_ROOM, MakeAcceptRequest(*mine)); }},
        {"his friend leaves", bool(his),
         [this] { SendAsFriend(E_MSG_ID_PVP_MATCH_CANCEL_TEMP_TEAM, MakeRemoveRequest()); }},
        {"his friend sets out", bool(his),
         [this] { SendAsFriend(E_MSG_ID_PVP_MATCH_START, Make<TMsgReqPvpMatchStart>()); }}};
    std::vector<int> chances;
    for (const auto& habit : habits) chances.push_back(habit.weight);
    int drawn = RandomBelow(std::accumulate(chances.begin(), chances.end(), 0));
    for (const auto& habit : habits) {
      if ((drawn -= habit.weight) >= 0) continue;
      story += std::string(habit.what) + '\n';
      return habit.act();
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
    hand.Press("确定");
    hand.Press("登录");
    while (!Login_Control::IsLogined || CGameBoot::Instance()->IsSwitching()) RunFrame();
  }
  void Invite() {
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
    const auto complaints = server.clientErrors;  // ignores complaints that the friend hasn't logged in
    TcpSocket link;
    std::atomic<bool> isThere = false;
    link.Connect({"127.0.0.1"}, server.port, [&](const SocketFailure*) { isThere = true; });
    while (!isThere) std::this_thread::yield();
    const int64_t player = Login_Module::Uin.exchange(ming);
    link.Write(MsgEncoder::encodeNetMsg(MsgEncoder::encodeRequest(*request, id)));
    Login_Module::Uin = player;
    for (int i = 0; i < 20; ++i) server.Poll(), std::this_thread::sleep_for(std::chrono::microseconds(100));
    server.clientErrors = complaints;
  }

  std::mt19937 random;
  int64_t own = 0;
};

}  // namespace

TEST(TeamEvening, EndsWithTheSameStateOnTheClientAndTheServer) {
  int first = 1, last = 3;
  if (const char* const wanted = std::getenv("TEAM_EVENINGS")) std::sscanf(wanted, "%d-%d", &first, &last);
  for (int number = first; number <= last; ++number) {
    RandomPlay evening(number);
    evening.Play(60);
    EXPECT_EQ(evening.Difference(), "") << "evening " << number << "\n" << evening.story;
  }
}
