// The base of the views of objects and people with which a hero can do something: he can operate them ("Oprate"). They
// show their name while the own hero is in reach, and their answer ("tips") after he has pressed his button.
#pragma once

#include "view/hud/event_name.h"
#include "view/objects/object_view.h"

struct LMEvent_OnPlalyerOprate;
struct LMEvent_OnTransmitData;

class UsableObjectView : public ObjectView {
 public:
  void BindView(Ref<BaseEntity> entity) override;
  bool HandleEvent(BaseEvent& event) override;
  virtual std::string GetShowName() const { return {}; }
  virtual std::string GetTips() const { return {}; }
  virtual void SetTipsShow(bool show);
  virtual void ResetTips();

 protected:
  // A hero has pressed his button at an object; new data of an object. If it is another one, the event is passed on to
  // the other views.
  virtual bool OnPlayerOprate(const LMEvent_OnPlalyerOprate&) { return eventPassedOn; }
  virtual bool OnTransmitData(const LMEvent_OnTransmitData&) { return eventPassedOn; }

  void CreateName();
  void ResetName();
  void CreateTips();  // they stay hidden until SetTipsShow()
  bool AreTipsShown() const { return mTips && mTips->GetNode().IsActive(); }
  void ShowTipsIfOwnPress(const LMEvent_OnPlalyerOprate& press);  // does nothing if another hero has pressed
  Node* AddModel(std::string_view path);                          // null: the path is empty, or has no template

  Weak<ObjectTipsLabel> mTips;

 private:
  Child<Node> child{this, "child"};
};
using CPlayerOprateViewBase = UsableObjectView;  // its name in the game

class NextMapPortalView : public UsableObjectView {};  // the portal to the next map
using CRoomObjGoodView10501 = NextMapPortalView;       // its name in the game
