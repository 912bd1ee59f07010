// Two to four friends act at random for some minutes. Each has a client in a process of his own. They invite each
// other, press buttons twice, shop, change their heroes and weapons, lose their connection, restart the client, and
// start runs together or alone. In each team battle, all members have to arrive and to compute the same battle. In the
// end, each account must have all beans that its runs have brought. Each number is another evening:
//   FRIENDS_EVENINGS=1-20 build/debug/tests/test_app --gtest_filter=FriendsEvening.*
// FRIENDS_TELL=1 prints what happens in all evenings; otherwise, only failed ones are printed.
#include <gmock/gmock.h>

#include <cstdio>
#include <random>
#include <set>

#include "app/fast_run.h"
#include "app/lobby/battles.h"
#include "app/lobby/first_steps.h"
#include "app/lobby/friend.h"
#include "app/lobby/heroes.h"
#include "app/lobby/login.h"
#include "app/lobby/weapon_rack.h"
#include "app/team.h"
#include "battle/world/battle_context.h"
#include "battle/world/game_mgr.h"
#include "lobby/activity/active_moudle.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/coins_module.h"
#include "lobby/friend/friend_module.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/reward/game_over_module.h"
#include "lobby/team/battle_module.h"
#include "lobby/team/team_up_module.h"
#include "lobby/weapon_rack/held_weapons.h"
#include "platform/clock.h"
#include "platform/engine/console.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "run/run_earnings.h"
#include "shell/app/game_boot.h"
#include "support/sample_game.h"
#include "ui/framework/app_panel.h"

using testing::IsEmpty;
using testing::IsSupersetOf;

namespace {

constexpr int firstHero = heroes::ranger, secondHero = heroes::warden;
constexpr int beans = 10, coins = 2;  // ids of balances
constexpr const char *townPortal = "Entrance/50000", *firstRackPlace = "Entrance/50031",
                     *secondRackPlace = "Entrance/50032";

// Lines that the players report. PlayEvening(), in the process of the test, reacts to them.
constexpr const char *comes = "comes", *losesLink = "loses his link", *fights = "fights in a team of",
                     *hasEarned = "has earned";

class Friend : public TeamPlayer {
 public:
  Friend(const TeamSlot& slot, const RunOptions& options, int evening, int minutes)
      : TeamPlayer(slot, options), minutes(minutes), random(unsigned(evening * Team::maxPlayers + slot.player)) {}

  void Play() override {
    tour.Register();
    ReportLine(comes);  // PlayEvening() prepares his account before his next frame
    tour.LogIn();
    tour.UpgradeSmithy();  // before that, nobody can take a weapon off the rack
    constexpr int64_t minuteNs = 60'000'000'000;
    const auto nowNs = [] { return Clock::Get().MonotonicNs(); };
    const int64_t lastActionNs = nowNs() + minutes * minuteNs;
    for (int64_t endNs = lastActionNs + minuteNs; nowNs() < endNs;) {
      if (nowNs() < lastActionNs) DoRandomAction();
      constexpr std::array pauses{1, 2, 10, 60};  // frames
      for (int frames = pauses[std::size_t(RandomBelow(4))]; frames > 0; --frames) client.RunFrame();
      if (HasMatch()) {
        WaitForBattle();  // throws a Failure if it never comes, which ends the test
        ReportLine(Format("{0} {1}", fights, BattleContext::Get().TeamCount()));
      }
      if (!CGameBoot::IsBattleState()) continue;
      PlayRun();
      endNs = std::max(endNs, nowNs() + minuteNs);  // time to repeat lost requests
    }
    ReportLine(Format("{0} {1}", hasEarned, earnedBeans));
  }

 private:
  int RandomBelow(int below) { return int(random() % unsigned(below)); }

  void DoRandomAction() {
    static constexpr struct {
      int weight;
      const char* description;
      void (Friend::*act)();
    } actions[] = {{8, "makes a room", &Friend::CreateRoom},          {20, "invites", &Friend::Invite},
                   {20, "accepts, and again", &Friend::Accept},       {25, "uses the portal", &Friend::UsePortal},
                   {5, "looks into the shop", &Friend::LookIntoShop}, {3, "picks up an axe", &Friend::PickUpAxe},
                   {5, "is another hero", &Friend::ChangeHero},       {5, "takes a weapon", &Friend::TakeWeapon},
                   {2, losesLink, &Friend::LoseConnection},           {1, "starts his game anew", &Friend::Restart},
                   {1, "sets out alone", &Friend::StartSoloRun}};
    int sum = 0;
    for (const auto& action : actions) sum += action.weight;
    int choice = RandomBelow(sum);
    for (const auto& action : actions) {
      if ((choice -= action.weight) >= 0) continue;
      try {
        (this->*action.act)();
        ReportLine(action.description);
      } catch (const Failure&) {}  // he can't do this now, or doesn't want to
      return;
    }
  }
  void CreateRoom() {  // mostly the first player
    if (TeamUp_Module::GetModule().IsInTeam() || RandomBelow(slot.player) != 0)
      throw Failure("he waits for the others");
    hand.Use(*Node::Find(townPortal));
    hand.Press("多人游戏");  // multiplayer
    hand.Press("创建队伍");  // create a team
  }
  void Invite() {
    constexpr const char* invite = "邀请";
    if (std::ranges::count(hand.ReadScreen(), invite) == 0) hand.Press("好友");  // friends
    const auto& friends = Friend_Module::GetModule().GetModuleData().friendList;
    if (!friends.empty()) hand.Press(invite, friends[std::size_t(RandomBelow(int(friends.size())))]->sNickName);
  }
  void Accept() {
    constexpr const char* accept = "同意";
    hand.Press(accept);
    if (std::ranges::count(hand.ReadScreen(), accept) > 0) hand.Press(accept);
  }
  void UsePortal() {  // mostly the captain; sometimes another member, who can't start the battle
    const TeamUp_Module& team = TeamUp_Module::GetModule();
    const int others = team.IsInTeam() ? int(team.myRoomInfo->vecMemInfo.size()) - 1 : 0;
    const bool canStart = team.IsCaptain_ForSelf() && others > 0;
    if (!team.IsInTeam() || RandomBelow(canStart ? 2 : 9) != 0) throw Failure("he waits for the others");
    hand.Use(*Node::Find(townPortal));
    hand.PressContextButton();  // a second time. This fails if the battle has begun
  }
  void LookIntoShop() {
    hand.Press("商店");  // shop
    for (int frames = RandomBelow(60); frames > 0; --frames) client.RunFrame();
    hand.Press("返回");  // back
  }
  void PickUpAxe() { BackPack_Module::GetModule().PickUp({.Numebr = 1, .IiD = items::axe}); }
  void ChangeHero() {
    const auto& hero = RoleEditing_Module::GetModule().GetModuleData().currSelectRole;
    RoleEditing_Module::GetModule().SendSelectRoleReq(hero && hero->iRoleID == firstHero ? secondHero : firstHero);
  }
  void TakeWeapon() {
    const std::vector<int>& held = HeldWeapons_Module::GetModule().GetModuleData().held;
    const std::vector<int> before = held;
    hand.Use(*Node::Find(RandomBelow(2) ? firstRackPlace : secondRackPlace));
    constexpr int maxFrames = 120;  // the server needs up to 1 s
    for (int frames = 0; held == before && frames < maxFrames; ++frames) client.RunFrame();
    if (held == before) throw Failure("he got none");
  }
  void LoseConnection() {}  // PlayEvening() closes the connection when it reads losesLink

  // Only after the server has counted all beans: a client that ends may lose those that it hasn't reported yet.
  void Restart() {
    if (Player_Module::GetModule().GetCoinNumById(beans) < earnedBeans) throw Failure("he waits for his pay");
    client.Restart();
    tour.LogIn();
  }
  void StartSoloRun() {
    if (RandomBelow(9) != 0) throw Failure("he waits for the others");
    hand.Press("开始战斗");  // start the battle
  }

  // In one of four runs, the player loses his connection to the lobby.
  void PlayRun() {
    constexpr int never = -1;
    int framesUntilLoss = RandomBelow(4) ? never : RandomBelow(600);
    while (!client.PlayBattle([&] { return framesUntilLoss >= 0 && --framesUntilLoss < 0; })) {
      ReportLine(losesLink);
      framesUntilLoss = never;
    }
    // A player who was disconnected from the team's battle doesn't see this window, and gets nothing. BeansOf() has
    // tests of its own: this one only looks for lost and doubled rewards.
    if (CGameBoot::IsBattleState() && App_Panel::Instance().IsWindowOpened(PanelType::WindowID_GameOver))
      earnedBeans +=
          int64_t(BeansOf(*GameOver_Module::gameoverEvt, battleStatus.curMapIndex)) * Active_Moudle::RewardRadio;
    tour.Collect();
  }

  const int minutes;  // in which he acts. Afterwards he only finishes his run
  std::mt19937 random;
  int64_t earnedBeans = 0;
};

struct FriendsEvening : testing::Test {
  FriendsEvening() {
    Console::sink = [](ConsoleLevel, const std::string&) {};  // of the players
    LoadSampleGame();
  }
  ~FriendsEvening() override {
    Console::sink = formerSink;
    LoadSampleGame();
  }

  std::set<std::string> actions;  // of all players, such as "invites"
  int eveningsTogether = 0;       // in which players have come into a battle with others
  void PlayEvening(int number, int minutes) {
    joinedUins.clear();
    std::string story;
    std::map<std::string, int64_t> earned;  // by player
    bool arePlayersTogether = false;
    // Nine evenings have each number of players with each speed of the server.
    const int players = 2 + number % 3;
    const double maxReplySeconds = std::array{0.05, 0.3, 1.}[std::size_t((number + number / 3) % 3)];
    const RunOptions options = FastRun({.map = "Ruins", .seed = uint64_t(number)});
    Team friends(options, players, [&](const std::string& line) {
      story += line + '\n';
      const auto words = Split(line, ' ');  // two empty ones, and then "player_1", "has", "earned", "17"
      if (words.size() < 4) return;
      const std::string name(words[2]);
      actions.insert(line.substr(line.find(name) + name.size() + 1));
      const auto says = [&](const char* what) { return line.find(name + " " + what) != line.npos; };
      if (says(comes)) PrepareAccount(friends, AccountOf(friends.server, name));
      if (says(losesLink)) Disconnect(AccountOf(friends.server, name));
      if (says(fights) && words.back() != "1") arePlayersTogether = true;
      if (says(hasEarned)) earned[name] = ParseInt(words.back()).value();
    });
    friends.frameTimeout = std::chrono::minutes(5);  // on a busy machine, a client may be slow without hanging
    friends.server.quirks = {.notifiesAfterReply = true, .maxReplySeconds = maxReplySeconds};
    friends.makePlayer = [=](const TeamSlot& slot, const RunOptions& ownOptions) {
      return std::make_unique<Friend>(slot, ownOptions, number, minutes);
    };
    const TeamResult evening = friends.Play();  // throws a Failure if two members compute different battles
    EXPECT_THAT(evening.errors, IsEmpty());     // such as "player_2 is lost: he never sees the battle"
    eveningsTogether += arePlayersTogether;
    EXPECT_EQ(earned.size(), players);
    int64_t sum = 0;
    for (const auto& [name, earnedBeans] : earned) {
      EXPECT_EQ(AccountOf(friends.server, name).balances.at(beans), earnedBeans) << name;
      sum += earnedBeans;
    }
    EXPECT_GT(sum, 0);
    if (HasFailure() || std::getenv("FRIENDS_TELL")) std::fprintf(stderr, "evening %d\n%s", number, story.c_str());
  }

 private:
  std::set<int64_t> joinedUins;
  void PrepareAccount(Team& friends, LobbyAccount& account) {
    SkipFirstSteps(account);
    account.nick = Format("friend_{0}", joinedUins.size() + 1);
    for (const int hero : {firstHero, secondHero}) GiveHero(account, hero);
    account.balances[coins] = 10'000;
    constexpr int unused = 0;  // the places are counted from 1
    account.GetData<TownWeapons>().rack = {unused, weapons::rifle, weapons::shotgun};
    for (const int64_t other : joinedUins) MakeFriends(friends.server, other, account.uin);
    joinedUins.insert(account.uin);
  }
  static void Disconnect(LobbyAccount& account) {
    if (const Ref<LobbyClient> client(account.client.Get()); client) client->Close();
  }
  const decltype(Console::sink) formerSink = Console::sink;
};

TEST_F(FriendsEvening, BringsAllMembersIntoTheSameBattleAndHomeWithTheirRewards) {
  int first = 2, last = 2, minutes = 1;  // evening 2 has four friends and a slow server. A minute is enough for a run
  if (const char* const evenings = std::getenv("FRIENDS_EVENINGS")) {
    if (std::sscanf(evenings, "%d-%d", &first, &last) < 2) last = first;
    minutes = 5;
  }
  for (int number = first; number <= last; ++number) {
    SCOPED_TRACE(Format("evening {0}", number));
    PlayEvening(number, minutes);
  }
  EXPECT_GT(eveningsTogether, (last - first) / 2);  // in some evenings, all set out alone
  // An action that never succeeds is broken.
  EXPECT_THAT(actions, IsSupersetOf({"makes a room", "invites", "accepts, and again", "looks into the shop",
                                     "picks up an axe", "is another hero", "takes a weapon", "loses his link"}));
}

}  // namespace
