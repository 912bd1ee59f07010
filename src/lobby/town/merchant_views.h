// The merchant and his shelves: what they offer, the question before a purchase, and what lies there.
#pragma once

#include "battle/town/town_run.h"
#include "lobby/town/people_views.h"
#include "lobby/town/shop_labels.h"
#include "view/objects/operable_view.h"

class CLobbyObjViewDiQi : public CPlayerOprateViewBase {  // a shelf
 public:
  void BindView(Ref<BaseEntity> entity) override;
  bool HandleEvent(BaseEvent& event) override;
  std::string GetTips() const override { return "确认购买？"; }
  void SetNameShow(bool show) override;

 private:
  void OnShowName(const LMEvent_MapItemShowName& event) override;
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
  void ResetTips() override;
  void OnShopOrInfoRefresh();
  std::size_t Place() const;  // among the shelves
  int Sale() const;           // 0: nothing
  Weak<CLobbyObjEventNPCTips> offer;
  Weak<Node> lockObj;
  int lies = 0;   // the item on it
  int asked = 0;  // the sale that he is asked about
};

class NPCView2005 : public NPCView {
 public:
  void BindView(Ref<BaseEntity> entity) override;
  bool HandleEvent(BaseEvent& event) override;

 private:
  void OnShowName(const LMEvent_MapItemShowName& event) override;
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
  Weak<CLobbyObjEventNPCTips> mNPCTips;
  std::optional<TownRun::Store::Refresh> asked;  // what he reads that new goods cost: the next press pays it
};
