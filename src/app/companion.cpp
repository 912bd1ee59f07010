#include "app/companion.h"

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
#include "shell/app/game_boot.h"
#include "ui/framework/app_panel.h"

// --- with the team's process

void Seat::Report(const PlayerReport& report, const std::string& text) const {
  const std::string message = std::string(reinterpret_cast<const char*>(&report), sizeof report) + text;
  send(socket, message.data(), message.size(), MSG_NOSIGNAL);  // if the team is gone, Settle() fails
}

void Companion::Settle() {
  PlayerReport report{.time = Clock::Get().MonotonicNs(), .uin = Login_Module::Uin, .isDone = isDone};
  if (Battle_Module::IsTeamMode()) {
    report.battle = Battle_Module::GetModule().match->room->Seed;
    report.frame = client.Played().tick;
    report.state = client.Played().state;
  }
  for (;; std::this_thread::yield()) {
    const QVNetwork* const network = QVNetwork::Instance();
    if (const Ref connection = network ? network->Connection() : nullptr) {
      report.port = connection->HasEnded() ? 0 : connection->OwnPort();
      report.sent = connection->SendFlowCount;
      report.received = connection->ReceiveFlowCount;
      report.isQuiet = connection->HasSettled(report.sent, report.received);
    }
    seat.Report(report);
    if (recv(seat.socket, &word, sizeof word, 0) != sizeof word) throw Failure("the others are gone");
    if (word.goesOn) break;
  }
  MLogicCore::Settle();  // all cores handle what has arrived
}

// Indented, because the line belongs to the step that was told before.
void Companion::Tell(const std::string& line) const {
  seat.Report({.kind = PlayerReport::Tells}, "  " + seat.Name() + " " + line);
}

// --- the steps

Companion::Companion(const Seat& seat, const RunOptions& options)
    : seat(seat),
      client(
          options, [this](const std::string& line) { Tell(line); }, [this] { Settle(); }),
      tour(client, {},
           [this] {
             isDone = true;
             WaitUntil("closing time", [this] { return Reads("确定") > 0; });  // a message with "OK"
           }),
      hand([this] { client.Frame(); }) {
  tour.account = seat.Name();
}
Companion::~Companion() { Login_Module::Uin = 0; }

void Companion::Play() {
  const struct {
    const char* what;
    std::function<void()> act;
  } steps[] = {
      {"registers", [this] { tour.Register(); }},
      {"logs in", [this] { tour.LogIn(); }},
      {"chooses a hero", [this] { ChooseHero(); }},
      {"learns to fight", [this] { tour.LearnToFight(); }},
      {"wins a run", [this] { tour.WinRun(); }},
      {"collects what it has brought", [this] { tour.Collect(); }},
      {"signs in for the day", [this] { tour.SignInForTheDay(); }},
      {"finds his friends", [this] { Befriend(); }},
      {"sets out with them", [this] { SetOut(); }},
      {"wins a run at their side", [this] { Fight(); }},
      {"collects what it has brought", [this] { tour.Collect(); }},
      {"logs out", [this] { tour.LogOut(); }},
  };
  for (const auto& [what, act] : steps) {
    seat.Report({.kind = PlayerReport::Tells}, seat.Name() + " " + what);
    act();
    if (client.Result().result == "stopped") return;
  }
}

void Companion::Fight() {
  while (client.Fight() && client.Result().result == "lost") {
    Tell("loses, and sets out again");
    tour.Collect();
    SetOut();
  }
  ofTeam.result = client.Result().result;
  ofTeam.maps = client.Played().maps;
}

void Companion::ChooseHero() {
  tour.Press(seat.player % 2 == 1 ? "妮妮" : "卡卡");  // names of heroes, after the intro
  tour.Type("名字", seat.Name());
  tour.PressUntil("进入游戏", "first run",
                  [] { return CGameBoot::IsBattleState() && !CGameBoot::Instance()->IsSwitching(); });
}

// Waits for something that the other players do. They may be far behind, so this waits for up to an hour of the game.
void Companion::WaitUntil(const char* what, const std::function<bool()>& isSo) {
  constexpr int patience = 50'000;  // frames
  for (int frame = 0; !isSo(); ++frame) {
    if (frame == patience) throw Failure(std::string("he never sees ") + what);
    client.Frame();
  }
}

int Companion::Reads(std::string_view text) const { return int(std::ranges::count(hand.Read(), text)); }

// --- in the town

void Companion::LookForFriends() {
  tour.Use("Entrance/50004");  // the friends' board
  tour.Press("添加好友");      // add friends
}

// All players make friends with the first one. They know his account's number from the TeamWord.
void Companion::Befriend() {
  leader = word.first;
  if (leader != seat.player) {
    LookForFriends();
    tour.Type("请输入账号ID", std::to_string(word.uin));  // enter an account id
    tour.Press("搜索");                                   // search
    tour.Press("添加");                                   // add
    return tour.Press("返回");                            // back
  }
  const auto& data = Friend_Module::GetModule().GetModuleData();
  const auto isHere = [](const auto& player) { return player->iState != 0; };  // 0: offline
  while (std::ranges::count_if(data.friendList, isHere) + 1 < word.players) {
    LookForFriends();
    for (const auto& player : Records<TSimpleProfile>(data.applyList)) tour.Press("同意", player->sNickName);
    tour.Press("返回");                                                // back
    WaitUntil("the town", [this] { return Reads("添加好友") == 0; });  // the window is closed
  }
}

// --- into the battle

bool Companion::HasMatch() {
  const auto& match = Battle_Module::GetModule().match;
  return match && match->stage != TeamMatch::Stage::Over;
}

// If the leader is lost on the way, the next player leads.
void Companion::SetOut() {
  while (!HasMatch()) {
    if (word.first != leader) {
      LeaveRoom();
      Befriend();
    } else if (leader == seat.player) {
      Lead();
    } else {
      Follow();
    }
  }
  WaitForBattle();
}

void Companion::WaitForBattle() {
  WaitUntil("the battle", [] {
    return CGameBoot::IsBattleState() && !CGameBoot::Instance()->IsSwitching() &&
           !App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading);
  });
}

void Companion::LeaveRoom() {
  if (!TeamUp_Module::GetModule().IsInTeam()) return;
  tour.Press("退出队伍");  // leave the team
  tour.Press("确定");      // OK
  WaitUntil("the door", [] { return !TeamUp_Module::GetModule().IsInTeam(); });
}

// Opens a room, invites the friends until all are in it, and starts the battle. Invitations are repeated: a friend who
// comes to the town more than 20 s later no longer sees them.
void Companion::Lead() {
  constexpr int again = 100;  // frames
  const TeamUp_Module& team = TeamUp_Module::GetModule();
  tour.Use("Entrance/50000");  // the portal
  tour.Press("多人游戏");      // multiplayer
  tour.Press("创建队伍");      // create a team
  tour.Press("好友");          // friends
  const auto isThere = [&](int64_t uin) {
    return std::ranges::count(team.myRoomInfo->vecMemInfo, uin, [](const auto& member) { return member->lMemGid; }) > 0;
  };
  for (int frame = 0; int(team.myRoomInfo->vecMemInfo.size()) < word.players; ++frame) {
    if (frame % again == 0) {
      for (const auto& player : Records<TSimpleProfile>(Friend_Module::GetModule().GetModuleData().friendList)) {
        if (player->iState != 0 && !isThere(player->uUin)) tour.Press("邀请", player->sNickName);  // invite
      }
    }
    client.Frame();
  }
  Tell("has them around him");
  int frame = 0;
  WaitUntil("the way into the battle", [&] {
    if (!HasMatch() && frame++ % again == 0) tour.Use("Entrance/50000");  // repeats a request that may be lost
    return HasMatch();
  });
}

// Accepts the leader's invitation, and waits for the battle. Also returns if another player leads now.
void Companion::Follow() {
  const auto isOver = [this] { return HasMatch() || word.first != leader; };
  const auto isIn = [&] { return isOver() || TeamUp_Module::GetModule().IsInTeam(); };
  while (!isIn()) {  // his reply may get lost. Then he is invited again
    WaitUntil("an invitation", [&] {
      const auto& invitations = TeamUp_Module::GetModule().GetModuleData().InviteFriendPVPNotifyList;
      return isIn() || std::ranges::count(invitations, word.uin, &TeamUp_Module::Invitation::From) > 0;
    });
    if (!isIn()) tour.Press("同意", Seat{.player = leader}.Name());  // accept
  }
  if (isOver()) return;
  Tell("follows " + Seat{.player = leader}.Name());
  WaitUntil("the battle", isOver);
}
