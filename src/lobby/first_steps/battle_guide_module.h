// The first steps of a new player: the intro, the choice of his first hero, and the tutorial battle. The lobby server
// notes which steps he has done.
#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "core/framework/module.h"
#include "proto/role.h"

enum class NewbieType { Intro, FirstHero, TutorialBattle };  // the first steps. Indexes in the server's list

// Events that the client reports for statistics (E_MSG_ID_REPORT_NEW_PLAYER).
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
    std::vector<int> finishSteps;             // the server's list, by NewbieType: 1 if the step is done; 0: not done
    std::set<NewbieType> reportedSteps;       // the steps that the player has done since his login
    std::vector<std::string> recommandNames;  // the server's proposals for his name
  };
  static constexpr int GUIDE_STEPS[] = {1, 1, 1};  // by NewbieType: the value in `finishSteps` of a step that is done
  std::optional<NewbieType> CheckToStartGuide();   // the step with which the player has to start; empty: all are done
  bool IsUnfinished(NewbieType type);              // the server hasn't noted this step as done

  void OnGameEntered(const std::vector<int>& finishSteps);  // after a login, with the server's list
  void SendSetNewBieStepReq(NewbieType type);               // reports that this step is done
  void ReportMissingSteps();                                // repeats the reports that the server hasn't noted
  void SendModifyNickNameReq(const std::string& name);
  void SendGetRecommandNameReq();
  void SendReportNewPlayerReq(NewPlayerReport report);

  // --- nothing here calls these
  void SendQueryNewbieStepReq();

 private:
  void ClearData() override;
  void ReportStep(NewbieType type, bool isRepeated);
  void SetNewBieStepRsp(const TSetNewbieStepReq&, const Ref<TSetNewbieStepRsp>& reply, bool isRepeated);
  void QueryNewbieStepRsp(const TQueryNewbieStepReq&, const Ref<TQueryNewbieStepRsp>& reply);
  void ModifyNickNameRsp(const TModifyNickReq& request, const Ref<TModifyNickRsp>& reply);
  void GetRecommandNameRsp(const TMsgReqGetRecommandName&, const Ref<TMsgRspGetRecommandName>& reply);
};
