// The first steps of a new player, as the lobby server counts them: the intro, his first hero, and the tutorial battle.
#pragma once

#include <map>
#include <optional>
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
    std::vector<int> finishSteps;      // by NewbieType
    std::map<NewbieType, int> untold;  // steps whose answers have not come
    std::vector<std::string> recommandNames;
  };
  static constexpr int GUIDE_STEPS[] = {1, 1, 1};  // what counts as done, by NewbieType
  std::optional<NewbieType> CheckToStartGuide();   // the first one that is left
  bool IsDone(NewbieType type);

  void OnEntered(const std::vector<int>& steps);  // the game, with what the server knows
  void SendSetNewBieStepReq(int step, NewbieType type);
  void SendModifyNickNameReq(const std::string& name);
  void SendGetRecommandNameReq();
  void SendReportNewPlayerReq(NewPlayerReport report);

  // --- nothing here calls these
  void SendQueryNewbieStepReq();

 private:
  void Forget() override;
  void SetNewBieStepRsp(const TSetNewbieStepReq&, const Ref<TSetNewbieStepRsp>& rsp);
  void QueryNewbieStepRsp(const TQueryNewbieStepReq&, const Ref<TQueryNewbieStepRsp>& rsp);
  void ModifyNickNameRsp(const TModifyNickReq& request, const Ref<TModifyNickRsp>& rsp);
  void GetRecommandNameRsp(const TMsgReqGetRecommandName&, const Ref<TMsgRspGetRecommandName>& rsp);
};
