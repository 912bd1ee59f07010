// A player's way through the whole game, from the first screen to the log-out, by the client's own buttons. Each
// feature adds its step to the table in tour.cpp. Whoever plays another way, as a team does, takes single steps.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "app/client.h"
#include "app/hand.h"
#include "ui/framework/window_table.h"

class Tour {
 public:
  // At the end the servers let nobody play any longer: there is no other way out of the game.
  Tour(Client& client, Client::Tell tell, std::function<void()> closingTime);
  void Play();  // all steps, or until the client is stopped

  std::string account = "player_1";
  std::string achievement = "初出茅庐";  // as the game's data call it
  std::function<void()> newData;         // come out while he is away

  // --- from the first screen into the town
  void TypeAccount();
  void Register();
  void LogIn();
  void ChooseHero();
  void LearnToFight();  // on the first map of his first run
  void WinRun();        // that he stands in; another one when he has lost it
  void Collect();       // and he is in the town

  // --- in the town
  void SignInForTheDay();
  void LookIntoBag();
  void Sow();
  void HatchAnimal();
  void FeedAnimal();
  void RaiseSmithy();
  void UnlockGun();
  void ForgeGun();
  void TakeGun();
  void Buy();
  void TakeOnTask();
  void SetOut();  // alone, on his next run
  void TakePay();
  void ClaimMail();
  void ClaimAchievement();
  void LogOut();
  void TakeNewData();  // at the client's next start

  // --- what steps consist of
  // A person looks again until it is there.
  void Press(std::string_view text, std::string_view inLine = {});
  void Type(std::string_view field, std::string_view text);
  void Use(const char* thing);                         // of the town, by its place in the scene
  void TalkTo(int person);                             // to the end
  void Dismiss(PanelType shown);                       // once it has come: it only tells what he was given
  void Claim(std::string_view text, PanelType shown);  // and dismisses that
  void WaitUntil(const char* what, const std::function<bool()>& isSo);
  // Presses it again now and then: a server may not have heard him.
  void PressUntil(std::string_view text, const char* what, const std::function<bool()>& isSo);

 private:
  void WaitForLogin();
  void ChooseGun(const char* todo);
  void Retry(const std::function<void()>& act);
  Client& client;
  const Client::Tell tell;
  const std::function<void()> closingTime;
  Hand hand;
};
