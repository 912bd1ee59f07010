/*
 * Takes a new player through registration and login, typing and pressing by way of the hand while
 * the caller's `nextFrame` moves the game on. Between the presses it polls the client's state
 * frame by frame, so that each step finds the result of the one before.
 */
#include "app/town_login.h"

#include "app/hand.h"
#include "app/lobby/first_steps.h"
#include "app/lobby/login.h"
#include "lobby/login/login_module.h"
#include "platform/failure.h"
#include "shell/app/game_boot.h"
#include "ui/framework/app_panel.h"

void TownLogin::Run(LobbyServer& server, Hand& hand, const std::function<void()>& nextFrame) const {
  const auto waitUntil = [&](const char* what, const std::function<bool()>& condition) {
    constexpr int maxFrames = 2000;
    for (int frame = 0; !condition(); ++frame) {
      // The condition is tested before each frame, so a state already reached costs none.
      if (frame == maxFrames) throw Failure(std::string("on the way into the town: no ") + what);
      nextFrame();
    }
  };
  waitUntil("login window", [] {
    const auto isOpen = [](PanelType window) { return App_Panel::Instance().IsWindowOpened(window); };
    return isOpen(PanelType::WindowID_Login) && !isOpen(PanelType::WindowID_Loading);
  });
  nextFrame();
  hand.Type("账号", account);   // account
  hand.Type("密码", password);  // password
  hand.Press("注册");           // register
  waitUntil("account", [] { return bool(Login_Module::GetModule().GetModuleData()._RegistRsp); });
  // Looks the account up by name on the server, so it comes after the reply to the registration.
  if (!stopsAtIntro) SkipFirstSteps(AccountOf(server, account));
  hand.Press("登录");  // log in
  waitUntil("entry", [] { return Login_Control::IsLogined; });
  waitUntil("scene", [] { return !CGameBoot::Instance()->IsSwitching(); });
}
