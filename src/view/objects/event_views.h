// The views of a room's events: the merchant, the booths, the wheels and wells, and the challenges.
#pragma once

#include <optional>

#include "config/row.h"
#include "platform/engine/animator.h"
#include "view/objects/operable_view.h"

struct TEvent_Custom_Turn;

// A merchant. His window opens only for the player who has pressed the button.
class RoomMerchantView : public UsableObjectView {
 public:
  void BindView(Ref<BaseEntity> entity) override;
  std::string GetShowName() const override { return "商人"; }  // "merchant"

 private:
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
};
using CRoomObjGoodView10700 = RoomMerchantView;  // old name

// Events that answer the first press with their tips. These disappear when the hero leaves, or when the event's name is
// shown again.
class RoomEventView : public UsableObjectView {
 protected:
  void OnShowName(const LMEvent_MapItemShowName& event) override;
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
};

class BoothSaleView : public RoomEventView {
 public:
  void BindView(Ref<BaseEntity> entity) override;
  std::string GetShowName() const override { return "购买物品"; }  // "buy things"
  std::string GetTips() const override;

 private:
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
};
using CRoomObjGoodView10701 = BoothSaleView;  // old name

class RandomEventView : public RoomEventView {  // the tips have the price
 public:
  void BindView(Ref<BaseEntity> entity) override;
  std::string GetShowName() const override;
  std::string GetTips() const override;

 private:
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
  void OnPressReply(int code) override;

  // --- the hero has paid, and the model gives him something
  struct Gift {
    const char* clip;
    std::optional<double> effectDelay;  // s; empty: no effect
    const char* clipAtRest = "Idle";    // afterwards
  };
  void PlayGift();
  void Play(const Gift& gift);
  void PlayWell();
  double PlayClip(const char* clip);  // returns its length in s; 0: the model lacks the clip
  void ShowEffect(bool show);

  Row<TEvent_Custom_Turn> event_Custom_Turn;  // null: of no use to anybody
  Weak<ClipPlayer> animation;                 // of the model
  Weak<Node> effect;                          // part of the model, which is visible while it gives something
};
using CRoomObjGoodView10703 = RandomEventView;  // old name

class MonsterChallengeView : public RoomEventView {
 public:
  void BindView(Ref<BaseEntity> entity) override;
  std::string GetShowName() const override { return sName; }
  std::string GetTips() const override { return sTips; }

 private:
  std::string sName, sTips;
};
using CRoomObjGoodView10705 = MonsterChallengeView;  // old name
