// The views of a room's events: the merchant, the booths, the wheels and wells, and the challenges.
#pragma once

#include "config/row.h"
#include "platform/engine/animator.h"
#include "view/objects/operable_view.h"

struct TEvent_Custom_Turn;

// A merchant. If one hero of a team presses the button, his window opens on all devices.
class CRoomObjGoodView10700 : public CPlayerOprateViewBase {
 public:
  void BindView(Ref<BaseEntity> entity) override;
  std::string GetShowName() const override { return "商人"; }

 private:
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
};

// Events that answer the first press with a text. It disappears when the hero leaves, or when the event's name is shown
// again.
class RoomEventView : public CPlayerOprateViewBase {
 protected:
  void OnShowName(const LMEvent_MapItemShowName& event) override;
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
};

class CRoomObjGoodView10701 : public RoomEventView {  // the sale at some booths
 public:
  void BindView(Ref<BaseEntity> entity) override;
  std::string GetShowName() const override { return "购买物品"; }
  std::string GetTips() const override;

 private:
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
};

class CRoomObjGoodView10703 : public RoomEventView {  // the board, the wheel, the well, … See TurnEvent
 public:
  void BindView(Ref<BaseEntity> entity) override;
  std::string GetShowName() const override;
  std::string GetTips() const override;

 private:
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
  void OnPressReply(int code) override;
  void OnTriggerReward();
  void PlayAni(int event);
  void PlayWell();
  double PlayClip(const char* clip);  // returns its length in s; 0: the model lacks the clip
  void ShowEffect(bool show);

  Row<TEvent_Custom_Turn> event_Custom_Turn;
  Weak<ClipPlayer> animation;
  Weak<Node> effect;
};

class CRoomObjGoodView10705 : public RoomEventView {  // a challenge
 public:
  void BindView(Ref<BaseEntity> entity) override;
  std::string GetShowName() const override { return sName; }
  std::string GetTips() const override { return sTips; }

 private:
  std::string sName, sTips;
};
