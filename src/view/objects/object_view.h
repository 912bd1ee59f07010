// The base of the views in rooms that listen to events, and that take models and labels from the pool. Unbinding the
// view detaches it from the events and destroys these models and labels.
#pragma once

#include <string>
#include <vector>

#include "shell/nodes/logic_node.h"
#include "view/base_entity_view.h"
#include "view/hud/object_label.h"

struct LMEvent_MapItemShowName;
struct LMEvent_SkillBtnPressTick;

// The events that a view listens to, and the objects that it has taken from the pool.
class ViewResources : public IGEventListener {
 protected:
  void Listen(std::vector<eFakeEventIdDefs> keys);
  Node* AddObject(const std::string& path, Node& parent);  // at the parent's centre; null: there is no such template
  template <class Label>
  Label* AddLabel(const std::string& path) {
    Node* const label = AddObject(path, ScreenRoot());
    return label ? &label->Require<Label>() : nullptr;
  }
  void ReleaseResources();  // detaches all events, and destroys all objects
  static bool IsOwnHero(int64_t uin);

 private:
  static Node& ScreenRoot();
  std::vector<eFakeEventIdDefs> eventKeys;
  std::vector<Weak<Node>> addedObjects;
};

class ObjectView : public BaseEntityView, public ViewResources {
 public:
  void UnbindView() override;
  void OnCache() override;
  bool HandleEvent(BaseEvent& event) override;  // names and presses. Overrides call this for all other events
  virtual void SetNameShow(bool show);

 protected:
  bool IsNameShown() const { return mNameCtrl && mNameCtrl->GetNode().IsActive(); }
  void Say(const std::string& text);  // a text that appears for a moment

  // Gets these events for all entities, since the name of one hides the names of all others.
  virtual void OnShowName(const LMEvent_MapItemShowName& event);
  virtual void OnPressReply(int /*code*/) {
  }  // the logic's answer to a press of the own hero. Each object has its codes

  Weak<ObjectLabel> mNameCtrl;  // the label with the name
};
