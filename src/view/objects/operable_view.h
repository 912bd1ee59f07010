// The base of the views of whatever a hero operates: a name while he is in reach, and what it says once he has pressed.
// Names and tips are there for one's own hero only.
#pragma once

#include "view/hud/event_name.h"
#include "view/objects/object_view.h"

struct LMEvent_OnPlalyerOprate;
struct LMEvent_OnTransmitData;

class CPlayerOprateViewBase : public ObjectView {
 public:
  void BindView(Ref<BaseEntity> entity) override;
  bool HandleEvent(BaseEvent& event) override;
  virtual std::string GetShowName() const { return {}; }
  virtual std::string GetTips() const { return {}; }
  virtual void SetTipsShow(bool show);
  virtual void ResetTips();

 protected:
  // What they answer ends the event.
  virtual bool OnPlayerOprate(const LMEvent_OnPlalyerOprate&) { return false; }
  virtual bool OnTransmitData(const LMEvent_OnTransmitData&) { return false; }

  void CreateName();
  void ResetName();
  void CreateTips();  // hidden
  bool AreTipsShown() const { return mTips && mTips->GetNode().Active(); }
  void ShowTipsTo(const LMEvent_OnPlalyerOprate& press);  // if it was the own hero's
  Node* TakeModel(std::string_view path);                 // into its middle; null when there is none

  Weak<CRoomObjEventTips> mTips;

 private:
  Child<Node> child{this, "child"};
};

class CRoomObjGoodView10501 : public CPlayerOprateViewBase {};  // the portal to the next map
