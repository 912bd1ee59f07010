#include "app/team_player.h"

#include <sys/socket.h>

#include <algorithm>
#include <thread>

#include "boot/cores/m_logic_core.h"
#include "core/config/frame_game_config.h"
#include "lobby/friend/friend_module.h"
#include "lobby/login/login_module.h"
#include "lobby/team/battle_module.h"
#include "lobby/team/team_up_module.h"
#include "net/qv_network.h"
#include "platform/failure.h"
#include "proto/enums.h"
#include "shell/app/game_boot.h"
#include "ui/framework/app_panel.h"

// --- with the team's process

void TeamSlot::Report(const PlayerReport& report, const std::string& text) const {
  const std::string message = std::string(reinterpret_cast<const char*>(&report), sizeof report) + text;
  send(socket, message.data(), message.size(), MSG_NOSIGNAL);  // if the team is gone, SyncWithTeam() fails
}

// The times in the reports differ by a nanosecond from player to player. So the players render one after the other, and
// the lobby server gets their requests in the same order each time.
void TeamPlayer::SyncWithTeam() {
  PlayerReport report{.timeNs = Clock::Get().MonotonicNs() + slot.player, .uin = Login_Module::Uin, .isDone = isDone};
  if (Battle_Module::IsTeamMode()) {
    report.battleSeed = Battle_Module::GetModule().match->room->Seed;
    report.frame = client.GetPilot().hashedFrame;
    report.stateHash = client.GetPilot().stateHash;
  }
  for (;; std::this_thread::yield()) {
    const QVNetwork* const network = QVNetwork::Instance();
    if (const Ref connection = network ? network->Connection() : nullptr) {
      report.port = connection->HasEnded() ? 0 : connection->LocalPort();
      report.bytesSent = connection->SendFlowCount;
      report.bytesReceived = connection->ReceiveFlowCount;
      report.isIdle = connection->IsIdle(report.bytesSent, report.bytesReceived);
    }
    slot.Report(report);
    if (recv(slot.socket, &teamReply, sizeof teamReply, 0) != sizeof teamReply) throw Failure("the others are gone");
    if (teamReply.canContinue) break;
  }
  MLogicCore::RunUntilIdle();  // all cores handle what has arrived
}

// Indented, because the line belongs to the step that was reported before.
void TeamPlayer::ReportLine(const std::string& line) const {
  slot.Report({.kind = PlayerReport::LogLine}, "  " + slot.Name() + " " + line);
}

// --- the steps

TeamPlayer::TeamPlayer(const TeamSlot& slot, const RunOptions& options)
    : slot(slot),
      client(
          options, [this](const std::string& line) { ReportLine(line); }, [this] { SyncWithTeam(); }),
      tour(client, {},  // Play() below reports the steps
           [this] {     // the lobby server ends the day when all players are done
             isDone = true;
             WaitUntil("closing time",
                       [] { return App_Panel::Instance().IsWindowOpened(PanelType::WindowID_RealNameVerifyTips); });
           }),
      hand([this] { client.RunFrame(); }) {
  tour.account = slot.Name();
}
TeamPlayer::~TeamPlayer() { Login_Module::Uin = 0; }

void TeamPlayer::Play() {
  const struct {
    const char* description;
    std::function<void()> act;
  } steps[] = {
      {"registers", [this] { tour.Register(); }},
      {"logs in", [this] { tour.LogIn(); }},
      {"chooses a hero", [this] { ChooseHero(); }},
      {"learns to fight", [this] { tour.PlayTutorial(); }},
      {"wins a run", [this] { tour.WinRun(); }},
      {"collects what it has brought", [this] { tour.Collect(); }},
      {"signs in for the day", [this] { tour.ClaimDailySignIn(); }},
      {"finds his friends", [this] { Befriend(); }},
      {"sets out with them", [this] { StartTeamRun(); }},
      {"wins a run at their side", [this] { WinTeamRun(); }},
      {"collects what it has brought", [this] { tour.Collect(); }},
      {"logs out", [this] { tour.LogOut(); }},
  };
  for (const auto& [description, act] : steps) {
    slot.Report({.kind = PlayerReport::LogLine}, slot.Name() + " " + description);
    act();
    if (client.Result().result == "stopped") return;
  }
}

void TeamPlayer::WinTeamRun() {
  while (client.PlayBattle() && client.Result().result == "lost") {
    ReportLine("loses, and sets out again");
    tour.Collect();
    StartTeamRun();
  }
  teamResult.result = client.Result().result;
  teamResult.maps = client.GetPilot().maps;
}

void TeamPlayer::ChooseHero() {
  tour.Press(slot.player % 2 == 1 ? "妮妮" : "卡卡");  // names of heroes, after the intro
  tour.Type("名字", slot.Name());                      // name
  tour.PressUntil("进入游戏", "first run",             // enter the game
                  [] { return CGameBoot::IsBattleState() && !CGameBoot::Instance()->IsSwitching(); });
}

// Waits for something that the other players do. They may be far behind, so this waits for up to an hour of the game.
void TeamPlayer::WaitUntil(const char* goal, const std::function<bool()>& isReached) {
  constexpr int maxFrames = 50'000;
  for (int frame = 0; !isReached(); ++frame) {
    if (frame == maxFrames) throw Failure(std::string("he never sees ") + goal);
    client.RunFrame();
  }
}

int TeamPlayer::CountOnScreen(std::string_view text) const { return int(std::ranges::count(hand.ReadScreen(), text)); }

// --- in the town

static bool IsOnline(const Ref<TSimpleProfile>& player) { return player->iState != E_CS_TYPE_OFFLINE; }

void TeamPlayer::OpenAddFriends() {
  tour.Use("Entrance/50004");  // the friends' board
  tour.Press("添加好友");      // add friends
}

// All players make friends with the first one. They know his account's number from the TeamReply.
void TeamPlayer::Befriend() {
  befriendedLeader = teamReply.leader;
  const int64_t leaderUin = teamReply.leaderUin;  // each frame may bring another leader
  if (befriendedLeader != slot.player) {
    OpenAddFriends();
    tour.Type("请输入账号ID", std::to_string(leaderUin));  // enter an account id
    tour.Press("搜索");                                    // search
    tour.Press("添加");                                    // add
    return tour.Press("返回");                             // back
  }
  const auto& data = Friend_Module::GetModule().GetModuleData();
  // The leader accepts the requests, until all others are his friends.
  while (std::ranges::count_if(data.friendList, IsOnline) + 1 < teamReply.players) {
    OpenAddFriends();
    for (const auto& player : Records<TSimpleProfile>(data.applyList)) tour.Press("同意", player->sNickName);  // accept
    tour.Press("返回");                                                                                        // back
    WaitUntil("the town", [this] { return CountOnScreen("添加好友") == 0; });  // the window is closed
  }
}

// --- into the battle

bool TeamPlayer::HasMatch() {
  const auto& match = Battle_Module::GetModule().match;
  return match && match->stage != TeamMatch::Stage::Over;
}

// If the leader is lost on the way, the next player leads.
void TeamPlayer::StartTeamRun() {
  while (!HasMatch()) {
    if (teamReply.leader != befriendedLeader) {
      Befriend();
      LeaveRoom();  // only now: at first, the player may still be on his way into the last leader's room
    } else if (befriendedLeader == slot.player) {
      Lead();
    } else {
      Follow();
    }
  }
  WaitForBattle();
}

void TeamPlayer::WaitForBattle() {
  WaitUntil("the battle", [] {
    return CGameBoot::IsBattleState() && !CGameBoot::Instance()->IsSwitching() &&
           !App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading);
  });
}

static constexpr const char* townPortal = "Entrance/50000";

void TeamPlayer::LeaveRoom() {
  if (!TeamUp_Module::GetModule().IsInTeam()) return;
  tour.Press("退出队伍");  // leave the team
  tour.Press("确定");      // OK
  WaitUntil("the door", [] { return !TeamUp_Module::GetModule().IsInTeam(); });
}

// Opens a room, invites the friends until all are in it, and starts the battle. Invitations are repeated: a friend who
// comes to the town more than 20 s later no longer sees them.
void TeamPlayer::Lead() {
  constexpr int framesPerTry = 100;
  const TeamUp_Module& team = TeamUp_Module::GetModule();
  tour.Use(townPortal);
  tour.Press("多人游戏");  // multiplayer
  tour.Press("创建队伍");  // create a team
  tour.Press("好友");      // friends
  const auto isInRoom = [&](int64_t uin) {
    return std::ranges::count(team.myRoomInfo->vecMemInfo, uin, [](const auto& member) { return member->lMemGid; }) > 0;
  };
  for (int frame = 0; int(team.myRoomInfo->vecMemInfo.size()) < teamReply.players; ++frame) {
    if (frame % framesPerTry == 0) {
      for (const auto& player : Records<TSimpleProfile>(Friend_Module::GetModule().GetModuleData().friendList)) {
        if (IsOnline(player) && !isInRoom(player->uUin)) tour.Press("邀请", player->sNickName);  // invite
      }
    }
    client.RunFrame();
  }
  ReportLine("has them around him");
  int frame = 0;
  WaitUntil("the way into the battle", [&] {
    if (!HasMatch() && frame++ % framesPerTry == 0) tour.Use(townPortal);  // repeats a request that may be lost
    return HasMatch();
  });
}

// Accepts the leader's invitation, and waits for the battle. Also returns if another player leads now.
void TeamPlayer::Follow() {
  const auto hasBattleOrNewLeader = [this] { return HasMatch() || teamReply.leader != befriendedLeader; };
  const auto needsNoInvitation = [&] { return hasBattleOrNewLeader() || TeamUp_Module::GetModule().IsInTeam(); };
  while (!needsNoInvitation()) {  // his reply may get lost. Then he is invited again
    WaitUntil("an invitation", [&] {
      const auto& invitations = TeamUp_Module::GetModule().GetModuleData().InviteFriendPVPNotifyList;
      return needsNoInvitation() ||
             std::ranges::count(invitations, teamReply.leaderUin, &TeamUp_Module::Invitation::InviterUin) > 0;
    });
    if (!needsNoInvitation()) tour.Press("同意", TeamSlot{.player = befriendedLeader}.Name());  // accept
  }
  if (hasBattleOrNewLeader()) return;
  ReportLine("follows " + TeamSlot{.player = befriendedLeader}.Name());
  WaitUntil("the battle", hasBattleOrNewLeader);
}
