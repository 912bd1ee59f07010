#include "app/companion.h"

#include <sys/socket.h>

#include <algorithm>
#include <thread>

#include "core/config/frame_game_config.h"
#include "lobby/friend/friend_module.h"
#include "lobby/login/login_module.h"
#include "lobby/team/battle_module.h"
#include "lobby/team/team_up_module.h"
#include "net/qv_network.h"
#include "platform/failure.h"
#include "shell/app/game_boot.h"
#include "shell/nodes/m_logic_core.h"
#include "ui/framework/app_panel.h"

// --- with the team's process

void Seat::Report(const PlayerReport& report, const std::string& text) const {
  const std::string message = std::string(reinterpret_cast<const char*>(&report), sizeof report) + text;
  send(socket, message.data(), message.size(), MSG_NOSIGNAL);  // without a team he ends at his next picture
}

void Companion::Settle() {
  PlayerReport report{.time = Clock::Get().Monotonic(), .uin = Login_Module::Uin, .isDone = isDone};
  if (Battle_Module::IsTeamMode()) {
    report.battle = battles;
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
  MLogicCore::Settle();  // what they have sent is here, for every core
}

// --- his way

Companion::Companion(const Seat& seat, const RunOptions& options)
    : seat(seat),
      client(
          options,
          [&seat](const std::string& line) {
            seat.Report({.kind = PlayerReport::Tells}, "  " + seat.Name() + " " + line);
          },
          [this] { Settle(); }),
      tour(client, {},
           [this] {
             isDone = true;
             WaitUntil("closing time", [this] { return Reads("确定") > 0; });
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
  }
}

void Companion::Fight() {
  while (client.Fight() && client.Result().result == "lost") {
    tour.Collect();
    SetOut();
  }
  ofTeam.result = client.Result().result;
  ofTeam.maps = client.Played().maps;
}

void Companion::ChooseHero() {
  tour.Press(seat.player % 2 == 1 ? "妮妮" : "卡卡");  // after the film
  hand.Type("名字", seat.Name());
  tour.Press("进入游戏");
  tour.WaitUntil("first run", [] { return CGameBoot::IsBattleState() && !CGameBoot::Instance()->IsSwitching(); });
}

// For what others do, who may still be on their way.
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
  tour.Use("Entrance/50004");
  tour.Press("添加好友");
}

// The first tells the others his number, by which they find him.
void Companion::Befriend() {
  if (word.first != seat.player) {
    LookForFriends();
    hand.Type("请输入账号ID", std::to_string(word.uin));
    tour.Press("搜索");
    tour.Press("添加");
    return tour.Press("返回");
  }
  const auto& friends = Friend_Module::GetModule().GetModuleData().friendList;
  while (int(friends.size()) + 1 < word.players) {
    LookForFriends();
    for (int left = Reads("同意"); left > 0; --left) {
      tour.Press("同意");
      WaitUntil("a friend", [&] { return Reads("同意") < left; });
    }
    tour.Press("返回");
    WaitUntil("the town", [this] { return Reads("添加好友") == 0; });
  }
}

void Companion::GatherFriends() {
  const TeamUp_Module& team = TeamUp_Module::GetModule();
  tour.Use("Entrance/50000");
  tour.Press("多人游戏");
  tour.Press("创建队伍");
  tour.Press("好友");
  for (const auto& player : Records<TSimpleProfile>(Friend_Module::GetModule().GetModuleData().friendList)) {
    if (player->iState != 0) tour.Press("邀请", player->sNickName);
  }
  WaitUntil("his friends", [&] { return int(team.myRoomInfo->vecMemInfo.size()) == word.players; });
}

void Companion::SetOut() {
  ++battles;
  if (word.first == seat.player) {
    GatherFriends();
    tour.Use("Entrance/50000");
  } else {
    WaitUntil("an invitation", [this] { return Reads("同意") > 0; });
    tour.Press("同意");
  }
  WaitUntil("the battle", [] {
    return CGameBoot::IsBattleState() && !CGameBoot::Instance()->IsSwitching() &&
           !App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading);
  });
}
