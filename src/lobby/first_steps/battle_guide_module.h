// The first steps of a new player, as the lobby server counts them: the intro, his first hero, and the tutorial battle.
#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "core/framework/module.h"
#include "proto/role.h"

enum class NewbieType { Intro, FirstHero, TutorialBattle };  // places in the server's list

// What message 19 tells of a new player.
enum class NewPlayerReport {
  IntroWatched = 1003,
  NameAccepted = 1005,
  JoystickUsed = 2001,
  Attacked = 2002,
  SkillUsed = 2003,
  TutorialOver = 2004
};

class BattleGuide_Module : public Module<BattleGuide_Module> {
 public:
  struct ModuleData {
    std::vector<int> finishSteps;  // by NewbieType: the server's own list, which counts
    std::set<NewbieType> done;     // since the player logged in
    std::vector<std::string> recommandNames;
  };
  static constexpr int GUIDE_STEPS[] = {1, 1, 1};  // what counts as done, by NewbieType
  std::optional<NewbieType> CheckToStartGuide();   // the first one that is left
  bool IsLeft(NewbieType type);                    // the server has not counted it

  void OnEntered(const std::vector<int>& steps);  // the game, with what the server knows
  void SendSetNewBieStepReq(NewbieType type);     // it is done
  void TellAgain();                               // what the server has refused or never heard
  void SendModifyNickNameReq(const std::string& name);
  void SendGetRecommandNameReq();
  void SendReportNewPlayerReq(NewPlayerReport report);

  // --- nothing here calls these
  void SendQueryNewbieStepReq();

 private:
  void Forget() override;
  void Tell(NewbieType type, bool isAgain);
  void SetNewBieStepRsp(const TSetNewbieStepReq&, const Ref<TSetNewbieStepRsp>& rsp, bool isAgain);
  void QueryNewbieStepRsp(const TQueryNewbieStepReq&, const Ref<TQueryNewbieStepRsp>& rsp);
  void ModifyNickNameRsp(const TModifyNickReq& request, const Ref<TModifyNickRsp>& rsp);
  void GetRecommandNameRsp(const TMsgReqGetRecommandName&, const Ref<TMsgRspGetRecommandName>& rsp);
};
