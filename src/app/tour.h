// Leads a scripted player through the whole game, from the first screen to the log-out, by the client's own buttons.
// The table in tour.cpp has the steps: each feature adds its own. The players of a team call single steps instead.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "app/hand.h"
#include "app/headless_client.h"
#include "ui/framework/window_table.h"

class Tour {
 public:
  // endPlayTime: lets the lobby server end the playing time of the day. The game has no button for logging out.
  Tour(HeadlessClient& client, HeadlessClient::Reporter reportLine, std::function<void()> endPlayTime);
  void Play();  // all steps, or until the client is stopped

  std::string account = "player_1";
  std::string achievement = "初出茅庐";    // the name of the achievement that he claims
  std::function<void()> publishNewTables;  // publishes new tables of the game, while the player is logged out

  // --- from the first screen into the town
  void TypeAccount();
  void Register();
  void LogIn();
  void ChooseHero();
  void PlayTutorial();  // on the first map of his first run
  void WinRun();        // plays the run that has begun, and others until he wins
  void Collect();       // takes the rewards of a run, and returns to the town

  // --- in the town
  void ClaimDailySignIn();
  void LookIntoBag();
  void Sow();
  void HatchAnimal();
  void FeedAnimal();
  void UpgradeSmithy();
  void UnlockGun();
  void ForgeGun();
  void TakeGun();
  void BuyBread();
  void AcceptTask();
  void StartRun();  // begins the next run, alone
  void ClaimTaskReward();
  void ClaimMail();
  void ClaimAchievement();
  void LogOut();
  void DownloadNewTables();  // starts the client again, which then downloads the new tables

  // --- the parts of steps. They try again in each frame until they succeed, and throw a Failure in the end
  void Press(std::string_view text, std::string_view inLine = {});
  void Type(std::string_view field, std::string_view text);
  void Use(const char* thing);           // a thing of the town, such as "Entrance/50010" in the scene
  void TalkTo(int personID);             // goes there, and reads the talk to its end
  void Dismiss(PanelType rewardWindow);  // waits for a window that shows rewards, and closes it
  void Claim(std::string_view text, PanelType rewardWindow);  // presses a button, and dismisses the rewards
  // goal: for the Failure, such as "the login window never comes".
  void WaitUntil(const char* goal, const std::function<bool()>& isReached);
  // Presses the button again now and then, because a request may get lost.
  void PressUntil(std::string_view text, const char* goal, const std::function<bool()>& isReached);

 private:
  void WaitForLogin();
  void ChooseGun(const char* button);
  void CloseSignIn();                            // a window that opens by itself after a login, and covers all buttons
  void Retry(const std::function<void()>& act);  // calls `act` in each frame until it throws no Failure
  HeadlessClient& client;
  const HeadlessClient::Reporter reportLine;
  const std::function<void()> endPlayTime;
  Hand hand;
};
