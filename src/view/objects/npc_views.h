// The views of people from the town who offer something in a room, of boxes with a reward, and of cages.
#pragma once

#include "config/row.h"
#include "platform/engine/animator.h"
#include "view/objects/operable_view.h"

struct LMEvent_L2M_CreateNPCView;
struct TEvent_Custom;

// A picture above the person shows what he offers, as long as he has it. It is hidden while the person's name or his
// words ("tips") are visible.
class TownspersonView : public UsableObjectView {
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
  void OnPressReply(int code) override;
  void CreatePreview(const LMEvent_L2M_CreateNPCView& event);
  void UpdatePreview();  // shows or hides the picture
  void YellLater();      // 10 s after the last time
  void Yell();           // plays the clip of a loud call

  Row<TEvent_Custom> event_Custom;  // his offer to the own hero; null: unknown, until the hero comes near
  int price = ObjectTipsLabel::noPrice;
  Weak<OfferPictureLabel> RewardPreview;
};
using CRoomObjGoodView10721 = TownspersonView;  // old name

class RewardBoxView : public UsableObjectView {
 public:
  void BindView(Ref<BaseEntity> entity) override;
  std::string GetShowName() const override;

 private:
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
  Child<Node> meshparent{this, "meshparent"};
  Weak<Animator> Animat;
};
using CRoomObjGoodView10800 = RewardBoxView;  // old name

class PrisonerCageView : public UsableObjectView {  // disappears 1 s after the cage was opened
 public:
  void BindView(Ref<BaseEntity> entity) override;
  std::string GetShowName() const override { return "牢笼"; }  // "cage"
  void OnDestroy() override;

 private:
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
  void AskPlayer();  // whether he wants to open the cage
  void Open();       // he does
  Child<Node> effectparent{this, "effectparent"}, meshparent{this, "meshparent"};
  int question = 0;  // the id of the window that asks him, for App_Panel::RemoveQuestion()
};
using CRoomObjGoodView10900 = PrisonerCageView;  // old name
