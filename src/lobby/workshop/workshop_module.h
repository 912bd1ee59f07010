// The three workshops of the town: their levels, the formulas that the player has unlocked, and the items that he makes
// with them. Weapons from the smithy come onto the weapon rack. All other items seem to fly into the warehouse, but the
// server puts those that the hero uses himself into his bag.
#pragma once

#include <functional>
#include <string_view>

#include "core/framework/module.h"
#include "platform/fixed.h"
#include "proto/enums.h"
#include "proto/weapon.h"

struct TFormula;

enum class eFormulaState {
  eLocked,     // a workshop's level or a person's favour is too low
  eCanUnlock,  // the player can pay to unlock it
  eUnLocked,
};

struct MakeCondition {  // a level that a formula needs
  int id;               // a workshop (E_WORKSHOP_TYPE), or a person of the town, who has to like the player
  int level;            // that the workshop or the person's favour must have
  int current;          // that it has now
  bool IsMet() const { return current >= level; }
};

class WorkShop_Module : public Module<WorkShop_Module> {
 public:
  struct ModuleData {
    E_WORKSHOP_TYPE CurrentType{};         // the one that the window shows
    Records<TWorkshopInfo> vWorkshopList;  // empty until the server has answered
    // The list may lack a formula that is unlocked: no list has come yet, or an unlocking got no reply since.
    bool mayHaveUnlocked = true;
  };

  void Refresh() { SendGetWorkshopInfoReq(); }
  void SendGetWorkshopInfoReq();
  void SendWorkshopUpLevelReq(E_WORKSHOP_TYPE type, int level);
  // Unlocks a formula or makes its item. Both are the same request, and the server decides by the formula's state.
  void SendWorkshopMergerReq(E_WORKSHOP_TYPE type, int itemID, bool isUnlock);
  static bool IsBusy();  // a level, a formula or an item was requested, and the reply is still to come

  const TWorkshopInfo* GetWorkShopInfoByType(E_WORKSHOP_TYPE type);  // null: the player has none of this type
  int GetWorkShopLv(E_WORKSHOP_TYPE type);
  bool IsUnlocked(E_WORKSHOP_TYPE type, int formula);
  std::vector<MakeCondition> ConditionsOf(const TFormula& formula);
  eFormulaState StateOf(E_WORKSHOP_TYPE type, const TFormula& formula);
  bool HasOwnPrice(E_WORKSHOP_TYPE type, const TFormula& formula);  // true: an unlocked weapon, with a price of its own
  std::string_view PriceOf(E_WORKSHOP_TYPE type, const TFormula& formula);
  static const char* NameOf(E_WORKSHOP_TYPE type);  // "": unknown type
  static void OpenWorkShopPanel(E_WORKSHOP_TYPE type);

  // Shows the building at work for 1.3 s, with smoke. After delayActTime seconds, calls onEvent on the logic core.
  void PlayWorkShopBuildingEff(E_WORKSHOP_TYPE type, FP delayActTime = 0, std::function<void()> onEvent = {});
  void WorkshopAniFinish(E_WORKSHOP_TYPE type);  // ends the building's animation
  // The new item has arrived. unlockedFormula: -1 if its formula was unlocked before.
  void OnWorkshopMergerFlyAniFinish(int unlockedFormula);

 private:
  void OnInfo(const TMsgReqGetWorkshopInfo&, const Ref<TMsgResGetWorkshopInfo>& reply);
  void OnUpgraded(const TMsgReqWorkshopUpLevel&, const Ref<TMsgResWorkshopUpLevel>& reply);
  void OnMade(const TMsgReqWorkshopMerger&, const Ref<TMsgResWorkshopMerger>& reply);
  TWorkshopInfo& GetOrCreateInfo(int type);
};
