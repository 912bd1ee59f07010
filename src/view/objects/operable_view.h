// The base of the views of objects and people that a hero uses with his button ("Oprate"). Above the object, the player
// sees its name as long as his hero has the button for it. After a press he sees its tips: a text such as the price.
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
  // These events come to the views of all objects. An object consumes its own, and passes on the others.
  virtual bool OnPlayerOprate(const LMEvent_OnPlalyerOprate&) { return eventPassedOn; }  // a hero has pressed
  virtual bool OnTransmitData(const LMEvent_OnTransmitData&) { return eventPassedOn; }   // a farm field has changed

  void CreateName();
  void ResetName();
  void CreateTips();  // hidden until SetTipsShow()
  bool AreTipsShown() const { return mTips && mTips->GetNode().IsActive(); }
  void ShowTipsIfOwnPress(const LMEvent_OnPlalyerOprate& press);  // does nothing if another hero has pressed
  Node* AddModel(std::string_view path);                          // null: the path is empty, or has no template

  Weak<ObjectTipsLabel> mTips;  // null: without CreateTips()

 private:
  Child<Node> child{this, "child"};
};
using CPlayerOprateViewBase = UsableObjectView;  // old name

class NextMapPortalView : public UsableObjectView {};
using CRoomObjGoodView10501 = NextMapPortalView;  // old name
