// The first steps of a new player: the intro, the choice of his first hero, and the tutorial battle. The lobby server
// keeps which of them he has done.
#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "core/framework/module.h"
#include "proto/role.h"

enum class NewbieType { Intro, FirstHero, TutorialBattle };  // indexes in the server's list

// What the client reports of a new player, for statistics (E_MSG_ID_REPORT_NEW_PLAYER).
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
    std::vector<int> finishSteps;             // the server's list, by NewbieType: 0, or 1 if the step is done
    std::set<NewbieType> reportedSteps;       // what the player has done since his login
    std::vector<std::string> recommandNames;  // the server's proposals for his name
  };
  static constexpr int GUIDE_STEPS[] = {1, 1, 1};  // by NewbieType: from this value on, a step is done
  std::optional<NewbieType> CheckToStartGuide();   // where the player has to start; empty: everything is done
  bool IsUnfinished(NewbieType type);              // the server hasn't noted this step as done

  void OnGameEntered(const std::vector<int>& steps);  // the player has entered the game; the server's list
  void SendSetNewBieStepReq(NewbieType type);         // reports that this step is done
  void ReportMissingSteps();                          // reports the steps again that the server still hasn't noted
  void SendModifyNickNameReq(const std::string& name);
  void SendGetRecommandNameReq();
  void SendReportNewPlayerReq(NewPlayerReport report);

  // --- nothing here calls these
  void SendQueryNewbieStepReq();

 private:
  void ClearData() override;
  void ReportStep(NewbieType type, bool isAgain);
  void SetNewBieStepRsp(const TSetNewbieStepReq&, const Ref<TSetNewbieStepRsp>& rsp, bool isAgain);
  void QueryNewbieStepRsp(const TQueryNewbieStepReq&, const Ref<TQueryNewbieStepRsp>& rsp);
  void ModifyNickNameRsp(const TModifyNickReq& request, const Ref<TModifyNickRsp>& rsp);
  void GetRecommandNameRsp(const TMsgReqGetRecommandName&, const Ref<TMsgRspGetRecommandName>& rsp);
};
