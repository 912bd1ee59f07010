// The three workshops of the town: how far the player has raised each, which formulas he has unlocked, and what comes
// of making one. The smithy's weapons go onto the rack, all else flies into the warehouse.
#pragma once

#include <functional>
#include <string_view>

#include "core/framework/module.h"
#include "platform/fixed.h"
#include "proto/enums.h"
#include "proto/weapon.h"

struct TFormula;

enum class eFormulaState { eLocked, eCanUnlock, eUnLocked };

struct MakeCondition {
  int id, level;  // of a workshop, or how well somebody in the town likes the player
  int current;    // what he has reached
  bool IsMet() const { return current >= level; }
};

class WorkShop_Module : public Module<WorkShop_Module> {
 public:
  struct ModuleData {
    E_WORKSHOP_TYPE CurrentType{};         // that the window shows. Told before it opens
    Records<TWorkshopInfo> vWorkshopList;  // empty until the server has answered
    bool mayHaveUnlocked = false;          // an answer was lost: the next list tells
  };

  void Refresh() { SendGetWorkshopInfoReq(); }
  void SendGetWorkshopInfoReq();
  void SendWorkshopUpLevelReq(E_WORKSHOP_TYPE type, int level);
  void SendWorkshopMergerReq(E_WORKSHOP_TYPE type, int itemID, bool isUnlock);  // one request for both
  static bool IsBusy();                                                         // with what he has asked for

  const TWorkshopInfo* GetWorkShopInfoByType(E_WORKSHOP_TYPE type);  // null: the server has none
  int GetWorkShopLv(E_WORKSHOP_TYPE type);
  bool IsUnlocked(E_WORKSHOP_TYPE type, int formula);
  std::vector<MakeCondition> ConditionsOf(const TFormula& formula);
  eFormulaState StateOf(E_WORKSHOP_TYPE type, int level, const TFormula& formula);  // of those that a level brings
  eFormulaState StateOf(E_WORKSHOP_TYPE type, const TFormula& formula);
  bool IsBought(E_WORKSHOP_TYPE type, const TFormula& formula);  // and no longer made
  std::string_view PriceOf(E_WORKSHOP_TYPE type, const TFormula& formula);
  static const char* NameOf(E_WORKSHOP_TYPE type);  // "" for none
  static void OpenWorkShopPanel(E_WORKSHOP_TYPE type);

  // The building is at work, and after so many seconds the logic core does what comes of it.
  void PlayWorkShopBuildingEff(E_WORKSHOP_TYPE type, FP delayActTime = 0, std::function<void()> act = {});  // s
  void WorkshopAniFinish(E_WORKSHOP_TYPE type);
  void OnWorkshopMergerFlyAniFinish(int unlocked);  // the product has arrived; -1: its formula was known before

 private:
  void OnInfo(const TMsgReqGetWorkshopInfo&, const Ref<TMsgResGetWorkshopInfo>& answer);
  void OnRaised(const TMsgReqWorkshopUpLevel&, const Ref<TMsgResWorkshopUpLevel>& answer);
  void OnMade(const TMsgReqWorkshopMerger&, const Ref<TMsgResWorkshopMerger>& answer);
  TWorkshopInfo& InfoOf(int type);
};
