// A box of the bag with what lies in it, in the bag's window or at hand in town and run. It is pressed, and dragged
// over another box: what lies there then comes here.
#pragma once

#include <functional>
#include <optional>

#include "platform/engine/children.h"
#include "shell/events/prop_data.h"
#include "ui/widgets/button_vok.h"

class BackPack_Item : public Component {
 public:
  void Show(int slot, const PropData* item);  // null: it is empty
  void SetSelect(bool bSelect) { masking->GetNode().SetActive(bSelect); }
  const std::optional<PropData>& Item() const { return data; }

  int backboxId = 0;             // its slot
  bool isShortcutOrBox = false;  // it stands in the bag's window
  std::function<void()> onTap;   // of something in it
  bool isTwoClicks = false;      // the next press shows the button that uses it
  Child<CButtonVok> UseBtn{this, "item/UseBtn", ""};

 private:
  void Awake() override;
  bool OnPointerDown(const PointerEvent&) override { return data.has_value(); }
  bool OnPointerClick(const PointerEvent&) override;
  bool OnBeginDrag(const PointerEvent& event) override;
  void OnDrag(const PointerEvent& event) override;
  void OnEndDrag(const PointerEvent& event) override;
  void ShowTitle();
  void SetText(const PropData& item);

  Child<Node> BoxNullImage{this, "BoxNullImage"}, Tlie{this, "Tlie"};  // something lies in it; it is at hand
  Child<CanvasGroup> canvasGroup{this, "item"};                        // what lies in it, and is dragged
  Child<Image> Image_Quality{this, "item/Image_Quality"}, Icon{this, "item/Icon"}, masking{this, "item/masking"};
  Child<Text> numbertext{this, "item/numbertext"};
  Child<Node> Title{this, "item/Title"};  // of what is at hand
  std::optional<PropData> data, dragged;
  Vector2 offset;            // of what is dragged from the finger
  bool wasSelected = false;  // before that
};
