// The base of the views in rooms that listen to events, or that take models and labels from the pool.
#pragma once

#include <string>
#include <vector>

#include "shell/nodes/logic_node.h"
#include "view/base_entity_view.h"
#include "view/hud/object_label.h"

struct LMEvent_MapItemShowName;
struct LMEvent_SkillBtnPressTick;

// The events that a view listens to, and the models and labels that it has taken from the pool. When the view is
// unbound, ReleaseResources() gives up all of them.
class ViewResources : public IGEventListener {
 protected:
  void Listen(std::vector<eFakeEventIdDefs> keys);
  Node* AddObject(const std::string& path, Node& parent);  // at the parent's centre; null: there is no such template
  template <class Label>
  Label* AddLabel(const std::string& path) {
    Node* const label = AddObject(path, ScreenRoot());
    return label ? &label->Require<Label>() : nullptr;
  }
  void ReleaseResources();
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
  // Calls OnShowName() and OnPressReply(). Overrides handle other events, and call this for the rest.
  bool HandleEvent(BaseEvent& event) override;
  virtual void SetNameShow(bool show);

 protected:
  bool IsNameShown() const { return mNameCtrl && mNameCtrl->GetNode().IsActive(); }
  void Say(const std::string& text);  // a text that appears for a moment

  // The own hero has got or lost the button for an entity. This is called for all entities: when one shows its name,
  // the others hide theirs.
  virtual void OnShowName(const LMEvent_MapItemShowName& event);
  // The own hero has pressed his button, and the logic tells the player something. Each kind of objects has its codes.
  virtual void OnPressReply(int /*code*/) {}

  Weak<ObjectLabel> mNameCtrl;  // the label with the name
};
