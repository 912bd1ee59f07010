// The merchant of the town and his shelves.
#pragma once

#include "battle/town/houses.h"
#include "battle/town/people.h"
#include "battle/town/town_context.h"

class CGameObjFoodEntity4001;
struct PropData;

// The merchant. He puts new goods on his shelves: the first press shows the price for it, the second one pays. If the
// new goods cost something and ads are left for today, the first press offers an ad instead.
class NPCEntity2005 : public NPCEntity {
 public:
  void TriggerOprate(Player& player) override;

 protected:
  void OnButtonChanged(Player& player, bool gets) override;

 private:
  std::optional<TownContext::Store::Refresh> shownPrice;  // that the first press has shown; empty: none yet
};

// A shelf with something for sale. The first press asks whether to buy it, the second one buys. On the first shelf, it
// is free after an ad, as long as ads are left for today.
class CLobbyObjEntity50015 : public CLobbyObjEntityBase {
 public:
  CLobbyObjEntity50015();
  ~CLobbyObjEntity50015() override;
  static constexpr int FirstID = 50015, LastID = 50017;
  void TriggerOprate(Player& player) override;
  void ShowProp(const PropData* prop, TSVector place);  // puts this on the shelf; null: empties it

 protected:
  SkillBtnState ButtonState() const override;
  bool WantsButton() const override;
  void OnOprateStart() override;

 private:
  int GetSaleID() const;  // the sale on this shelf, an id of DT_SaleItem; 0: nothing
  int askedSaleID = 0;    // the sale that the first press has asked about; 0: none
  Ref<CGameObjFoodEntity4001> shown;
};
