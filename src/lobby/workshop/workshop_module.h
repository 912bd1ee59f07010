// The three workshops of the town: their levels, the formulas that the player has unlocked, and the items that he makes
// with them. Weapons from the smithy come onto the weapon rack. The other items are seen to fly into the warehouse, but
// the server puts those that the hero uses himself into his bag.
#pragma once

#include <functional>
#include <string_view>

#include "core/framework/module.h"
#include "platform/fixed.h"
#include "proto/enums.h"
#include "proto/weapon.h"

struct TFormula;

enum class eFormulaState {
  eLocked,     // the workshop's level or a person's favour is too low
  eCanUnlock,  // the player can pay to unlock it
  eUnLocked,
};

struct MakeCondition {  // of a formula
  int id;               // a workshop, or a person of the town
  int level;            // that the workshop needs, or the person's favour
  int current;          // its level now
  bool IsMet() const { return current >= level; }
};

class WorkShop_Module : public Module<WorkShop_Module> {
 public:
  struct ModuleData {
    E_WORKSHOP_TYPE CurrentType{};         // the one that the window shows
    Records<TWorkshopInfo> vWorkshopList;  // empty until the server has answered
    bool mayHaveUnlocked = false;          // a reply was lost, so a formula may be unlocked that isn't in the list yet
  };

  void Refresh() { SendGetWorkshopInfoReq(); }
  void SendGetWorkshopInfoReq();
  void SendWorkshopUpLevelReq(E_WORKSHOP_TYPE type, int level);
  // Unlocks a formula or makes its item. Both are the same request, and the server decides by the formula's state.
  void SendWorkshopMergerReq(E_WORKSHOP_TYPE type, int itemID, bool isUnlock);
  static bool IsBusy();  // a change was requested and its reply is to come

  const TWorkshopInfo* GetWorkShopInfoByType(E_WORKSHOP_TYPE type);  // null: the player has none of this type
  int GetWorkShopLv(E_WORKSHOP_TYPE type);
  bool IsUnlocked(E_WORKSHOP_TYPE type, int formula);
  std::vector<MakeCondition> ConditionsOf(const TFormula& formula);
  eFormulaState StateOf(E_WORKSHOP_TYPE type, int level, const TFormula& formula);  // in the list of this level
  eFormulaState StateOf(E_WORKSHOP_TYPE type, const TFormula& formula);
  bool HasOwnPrice(E_WORKSHOP_TYPE type, const TFormula& formula);  // true: an unlocked weapon, with a price of its own
  std::string_view PriceOf(E_WORKSHOP_TYPE type, const TFormula& formula);
  static const char* NameOf(E_WORKSHOP_TYPE type);  // "": unknown type
  static void OpenWorkShopPanel(E_WORKSHOP_TYPE type);

  // Shows the building at work for 1.3 s, with smoke, and calls `act` on the logic core after delayActTime seconds.
  void PlayWorkShopBuildingEff(E_WORKSHOP_TYPE type, FP delayActTime = 0, std::function<void()> act = {});
  void WorkshopAniFinish(E_WORKSHOP_TYPE type);     // ends the building's animation
  void OnWorkshopMergerFlyAniFinish(int unlocked);  // the item has arrived. -1: its formula wasn't new

 private:
  void OnInfo(const TMsgReqGetWorkshopInfo&, const Ref<TMsgResGetWorkshopInfo>& reply);
  void OnUpgraded(const TMsgReqWorkshopUpLevel&, const Ref<TMsgResWorkshopUpLevel>& reply);
  void OnMade(const TMsgReqWorkshopMerger&, const Ref<TMsgResWorkshopMerger>& reply);
  TWorkshopInfo& GetOrCreateInfo(int type);
};
