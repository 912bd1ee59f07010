// What the player has earned and the lobby server may not have counted yet: a run's reward, an ad's tickets. It is
// asked for until it is counted, through lost connections and log-outs, and is counted once:
//   Earnings_Module::GetModule().Earn({adTickets.ItemId}, [](const Ref<Earning>& earning) {
//     ProtoController::Ask(E_MSG_ID_WATCH_AD, request, &shop, &Shop_Module::OnTickets, earning, Refusals::HandedOver);
//   });
// Whoever hears the answer passes it on:
//   Earnings_Module::GetModule().OnAnswer(earning, bool(answer));
#pragma once

#include <functional>
#include <vector>

#include "core/framework/module.h"

struct Earning : Object {
  int64_t uin = 0;         // of his account
  std::vector<int> items;  // of which he has more when it has been counted
  std::function<void(const Ref<Earning>& earning)> ask;
  std::vector<int64_t> had;  // of each, when it was asked for. Empty: it is still to be
  bool isDoubted = false;    // he has logged in to see whether it was counted
};

class Earnings_Module : public Module<Earnings_Module> {
 public:
  void Earn(std::vector<int> items, std::function<void(const Ref<Earning>& earning)> ask);
  void OnAnswer(const Ref<Earning>& earning, bool isAnswered);
  void AskAnew();  // after a login, for what the server has not counted

 private:
  void Forget() override { earnings.clear(), answered = nullptr; }
  bool StaysAtLogOut() const override { return true; }
  void AskNext();
  void LookAt(Earning& earning);
  void AwaitNews(float seconds);
  std::vector<Ref<Earning>> earnings;  // the oldest first
  Ref<Earning> answered;               // the last one, until what it has brought shows
  float patience = 0;                  // s
};
