// Demonstrations for developers: an atlas that one fills by buttons, and a number that comes from the logic core.
#pragma once

#include <optional>

#include "platform/engine/children.h"
#include "platform/engine/renderer.h"
#include "platform/engine/widgets.h"
#include "shell/nodes/logic_node.h"
#include "ui/models/dynamic_atlas.h"

class Example : public Component {
 public:
  int sizeAtlas = 256;
  std::string nameAtlas = "atlas";
  DynamicPack::FreeRectChoiceHeuristic method = DynamicPack::RectBestShortSideFit;
  std::vector<Ref<Texture>> sources;

  void Create();
  void Show();
  void Apply();
  void Add();  // the next one
  void ShowNext();
  Routine CoroutineShowSources();  // one after the other
  const std::optional<DynamicAtlas>& Atlas() const { return atlas; }

 private:
  void Awake() override;
  bool AtlasIsNull() const;
  void ShowSource(std::size_t index);

  Child<SpriteRenderer> previewAtlas{this, "previewAtlas"}, previewSource{this, "previewSource"};
  Child<Button> create{this, "create", "Create"}, show{this, "show", "Show"}, apply{this, "apply", "Apply"},
      add{this, "add", "Add"}, showNext{this, "showNext", "ShowNext"}, showAll{this, "showAll", "ShowSources"};
  std::optional<DynamicAtlas> atlas;
  std::size_t indexShowed = 0;  // the next one
};

class DisplayUIForDemo2 : public Component, public IGEventListener {
 public:
  bool HandleEvent(BaseEvent& inEvent) override;

 private:
  void Awake() override;
  void OnDestroy() override;
  Child<Text> mDisplayText{this, ""};
};
