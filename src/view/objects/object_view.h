// The base of the views in rooms that hear of events themselves, and that have models and labels from the pool. All of
// it ends when the view is unbound.
#pragma once

#include <string>
#include <vector>

#include "shell/nodes/logic_node.h"
#include "view/base_entity_view.h"
#include "view/hud/object_label.h"

struct LMEvent_MapItemShowName;
struct LMEvent_SkillBtnPressTick;

// What a view hears of and has taken from the pool.
class ViewParts : public IGEventListener {
 protected:
  void Listen(std::vector<eFakeEventIdDefs> keys);
  Node* Take(const std::string& path, Node& parent);  // at its centre; null when there is no such template
  template <class Label>
  Label* TakeLabel(const std::string& path) {
    Node* const label = Take(path, ScreenRoot());
    return label ? &label->Require<Label>() : nullptr;
  }
  void LetGo();  // of all
  static bool IsOwnHero(int64_t uin);

 private:
  static Node& ScreenRoot();
  std::vector<eFakeEventIdDefs> heard;
  std::vector<Weak<Node>> taken;
};

class ObjectView : public BaseEntityView, public ViewParts {
 public:
  void UnbindView() override;
  void OnCache() override;
  bool HandleEvent(BaseEvent& event) override;  // who hears of more than names and presses asks this for the rest
  virtual void SetNameShow(bool show);

 protected:
  bool IsNameShown() const { return mNameCtrl && mNameCtrl->GetNode().Active(); }
  void Say(const std::string& text);  // above it

  virtual void OnShowName(const LMEvent_MapItemShowName& event);  // every one: one name is shown at a time
  virtual void OnPressTip(int /*code*/) {}                        // an answer to the own hero's press

  Weak<ObjectLabel> mNameCtrl;
};
