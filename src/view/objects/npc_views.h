// People of the town who offer something in a level, the gift box, and the cage with somebody in it.
#pragma once

#include "config/row.h"
#include "platform/engine/animator.h"
#include "view/objects/operable_view.h"

struct LMEvent_L2M_CreateNPCView;
struct TEvent_Custom;

// While he shows neither his name nor a line of his, a picture tells what he gives. It goes with the gift.
class CRoomObjGoodView10721 : public CPlayerOprateViewBase {
 public:
  void BindView(Ref<BaseEntity> entity) override;
  bool HandleEvent(BaseEvent& event) override;
  std::string GetShowName() const override;
  std::string GetTips() const override;
  void SetActive(bool active) override;
  void SetNameShow(bool show) override;
  void SetTipsShow(bool show) override;
  void ResetTips() override;

 private:
  void OnShowName(const LMEvent_MapItemShowName& event) override;
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
  void OnPressTip(int code) override;
  void CreatePreview(const LMEvent_L2M_CreateNPCView& event);
  void SetPreviewShow(bool show);
  void YellLater();
  void Yell();

  Row<TEvent_Custom> event_Custom;  // what he offers to the own hero
  int price = CRoomObjEventTips::noPrice;
  Weak<CRoomObjEventPreview> RewardPreview;
};

class CRoomObjGoodView10800 : public CPlayerOprateViewBase {  // a box
 public:
  void BindView(Ref<BaseEntity> entity) override;
  std::string GetShowName() const override;

 private:
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
  Child<Node> meshparent{this, "meshparent"};
  Weak<Animator> Animat;
};

class CRoomObjGoodView10900 : public CPlayerOprateViewBase {  // a cage, which goes a moment after it was opened
 public:
  void BindView(Ref<BaseEntity> entity) override;
  std::string GetShowName() const override { return "牢笼"; }
  void OnDestroy() override;

 private:
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
  void PopConfirmBreakPanel();
  void Release();
  Child<Node> effectparent{this, "effectparent"}, meshparent{this, "meshparent"};
  int question = 0;  // whether to open it
};
