// Demonstrations for developers. The game shows none of them. Example fills a texture atlas by buttons, and
// DisplayUIForDemo2 shows a number that the logic core counts up.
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
  void Add();                      // puts the next one of `sources` into the atlas
  void ShowNext();                 // shows the next texture of the atlas
  Routine CoroutineShowSources();  // shows all textures of the atlas, one after the other
  const std::optional<DynamicAtlas>& Atlas() const { return atlas; }

 private:
  void Awake() override;
  bool AtlasIsNull() const;
  void ShowSource(std::size_t index);

  Child<SpriteRenderer> previewAtlas{this, "previewAtlas"}, previewSource{this, "previewSource"};
  Child<Button> create{this, "create", "Create"}, show{this, "show", "Show"}, apply{this, "apply", "Apply"},
      add{this, "add", "Add"}, showNext{this, "showNext", "ShowNext"}, showAll{this, "showAll", "ShowSources"};
  std::optional<DynamicAtlas> atlas;
  std::size_t indexShowed = 0;  // the texture that ShowNext() shows next
};

class DisplayUIForDemo2 : public Component, public IGEventListener {
 public:
  bool HandleEvent(BaseEvent& inEvent) override;

 private:
  void Awake() override;
  void OnDestroy() override;
  Child<Text> mDisplayText{this};
};
