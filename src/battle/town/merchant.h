// The merchant of the town. He sells new offers for his shelves: the first press shows what that costs, the second one
// pays. As long as there are ads for it, he offers one first.
#pragma once

#include "battle/town/houses.h"
#include "battle/town/people.h"
#include "battle/town/town_run.h"

class CGameObjFoodEntity4001;
struct PropData;

class NPCEntity2005 : public NPCEntity {
 public:
  void TriggerOprate(Player& player) override;

 protected:
  void OnButton(Player& player, bool gets) override;

 private:
  std::optional<TownRun::Store::Refresh> asked;  // what the hero has been told that they cost
};

// A shelf with one of his goods. The first press asks whether to buy it, the second one buys. What lies on the first
// shelf is free for who watches an ad, as long as there are ads for it.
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
  int asked = 0;      // the offer that the hero has been asked about
  Ref<CGameObjFoodEntity4001> shown;
};
