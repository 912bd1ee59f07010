// The merchant's three shelves, each with one of his offers. The first press asks whether to buy it, the second one
// buys. The first shelf's offer is free for who watches an ad, as long as there are ads for it.
#pragma once

#include "battle/town/houses.h"

class CGameObjFoodEntity4001;
struct PropData;

class CLobbyObjEntity50015 : public CLobbyObjEntityBase {
 public:
  CLobbyObjEntity50015();
  ~CLobbyObjEntity50015() override;
  static constexpr int First = 50015, Last = 50017;
  void TriggerOprate(Player& player) override;
  void ShowProp(const PropData* prop, TSVector place);  // that lies on it; none takes the last one away

 protected:
  SkillBtnState Use() const override;
  bool WantsButton() const override;
  void OnOprateStart() override;

 private:
  int Offer() const;  // what is for sale on it; 0 for nothing
  Ref<CGameObjFoodEntity4001> shown;
};
