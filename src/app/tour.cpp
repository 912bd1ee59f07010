#include "app/tour.h"

#include "app/lobby/sign_in.h"
#include "core/config/frame_game_config.h"
#include "lobby/login/login_module.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "shell/app/game_boot.h"
#include "ui/framework/app_panel.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"
#include "view/town/town_scene.h"

static constexpr int gunsmith = 2006;

Tour::Tour(std::function<void()> nextFrame, std::function<void(const std::string&)> tell)
    : nextFrame(nextFrame), tell(std::move(tell)), hand(std::move(nextFrame)) {
  ListAnswers(server);
  FrameGameConfig::releaseSvr = {"127.0.0.1", server.port};
}
Tour::~Tour() {
  FrameGameConfig::releaseSvr = {};
  Login_Module::Uin = 0;
}

void Tour::ComeIn() {
  SignIn{}.Play(server, hand, nextFrame);
  WaitForScene();
  if (!CGameBoot::IsLobbyState()) throw Failure("the way in does not lead into the town");
  tell("stands in the town");
}

void Tour::WaitForScene() {
  constexpr int patience = 2000;  // frames
  for (int frame = 0;
       CGameBoot::Instance()->IsSwitching() || App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading);
       ++frame) {
    if (frame == patience) throw Failure("the next scene never comes");
    nextFrame();
  }
}

void Tour::LookIn() {
  Visit("背包", "关闭");
  Visit("商店", "返回");
}

void Tour::Visit(const char* opens, const char* closes) {
  hand.Press(opens);
  nextFrame();
  hand.Press(closes);
  nextFrame();
  tell(Format("looks into {0}", opens));
}

void Tour::Work() {
  constexpr int seed = 1001, plot = 1;
  server.Change(server.Account(Login_Module::Uin), {{seed, 1}}, NotifyType_Store);
  hand.Use(*LandOf(plot));
  nextFrame();
  hand.Press("Wheat seed");
  hand.Press("种植");
  nextFrame();
  tell("sows a plot");
  FeedAnimal();
}

// It comes out of its egg hungry, and eats from the store.
void Tour::FeedAnimal() {
  constexpr int egg = 60001, hay = 21002;
  server.Change(server.Account(Login_Module::Uin), {{egg, 1}, {hay, 1}}, NotifyType_Store);
  hand.WalkTo({-12, 0, 7});  // into the ranch
  hand.PressButton();
  nextFrame();
  hand.Press("Egg");
  hand.Press("放养");
  hand.Use(*Node::Find("Entrance/50014"));  // its store
  nextFrame();
  hand.Press("+", "确定");
  hand.Press("确定");
  tell("feeds an animal");
}

void Tour::Wait(int frames) {
  for (; frames > 0; --frames) nextFrame();
}

// The smithy is raised, unlocks the formula and makes the weapon; each time its window closes.
void Tour::Forge() {
  constexpr int coins = 2, timber = 30202, hammering = 150;  // frames
  const Node &smithy = *Node::Find("Entrance/50012"), &rack = *Node::Find("Entrance/50031");
  server.Change(server.Account(Login_Module::Uin), {{coins, 100}, {timber, 5}}, NotifyType_Store);
  for (const char* const step : {"升级", "解锁", "购买"}) {
    hand.Use(smithy);
    Wait(10);
    if (step != std::string_view("升级")) {
      hand.Press("配方");
      Wait(2);
      hand.Press("Ranger's gun");
      Wait(2);
    }
    hand.Press(step);
    Wait(hammering);
  }
  hand.Use(rack);
  Wait(30);
  tell("forges a weapon");
}

void Tour::SetOut() {
  TalkTo(gunsmith);
  tell("promises to fell chasers");
  hand.Press("开始战斗");
  nextFrame();
  WaitForScene();
  if (!CGameBoot::IsBattleState()) throw Failure("no run begins");
  tell("sets out");
}

void Tour::ComeBack() {
  WaitForScene();
  tell("stands in the town again");
  TalkTo(gunsmith);
  nextFrame();
  hand.Press("返回");
  tell("is paid for the chasers");
  ClaimAchievement();
}

void Tour::TalkTo(int person) {
  constexpr float street = -8.5f;
  const MarlGameViewMgr& views = MarlGameViewMgr::Get();
  const Node& body = views.ViewOfConfig(person)->GetNode();
  hand.WalkTo({views.HostView()->GetNode().World().position.x, 0, street});
  hand.WalkTo({body.World().position.x, 0, street});
  hand.Use(body);
  for (nextFrame(); App_Panel::Instance().IsWindowOpened(PanelType::WindowID_NpcTaskPanel); nextFrame())
    hand.Press("继续");
}

void Tour::ClaimAchievement() {
  hand.Use(*Node::Find("Entrance/50010"));  // where they hang
  nextFrame();
  hand.Press("First steps");
  hand.Press("激活");
  nextFrame();
  hand.Press("返回");  // what it has brought
  hand.Press("返回");
  tell("claims what the run has achieved");
}
