// A slot of the bag on the screen, with its item: in the bag's window, or in a shortcut bar. The player can press the
// item, or drag it to another slot. Then the items of both slots change places.
#pragma once

#include <functional>
#include <optional>

#include "platform/engine/children.h"
#include "shell/events/prop_data.h"
#include "ui/widgets/button_vok.h"

class BackPack_Item : public Component {
 public:
  void Show(int slot, const PropData* item);  // null: the slot is empty
  void SetSelect(bool bSelect) { masking->GetNode().SetActive(bSelect); }
  const std::optional<PropData>& Item() const { return data; }

  bool IsInBagWindow() const { return isShortcutOrBox; }

  int backboxId = 0;             // the slot's number
  bool isShortcutOrBox = false;  // true: this is in the bag's window; false: in a shortcut bar
  std::function<void()> onTap;   // not called if the slot is empty
  bool nextTapShowsUse = false;  // in a shortcut bar: see ShortcutBar::OnTap()
  Child<CButtonVok> UseBtn{this, "item/UseBtn", ""};

 private:
  void Awake() override;
  bool OnPointerDown(const PointerEvent&) override;
  bool OnPointerClick(const PointerEvent&) override;
  bool OnBeginDrag(const PointerEvent& event) override;
  void OnDrag(const PointerEvent& event) override;
  void OnEndDrag(const PointerEvent& event) override;
  bool IsShortcutSlot() const;  // the slot is one of the shortcut bar's, also in the bag's window
  void ShowTitle();
  void SetText(const PropData& item);

  Child<Node> filledMark{this, "BoxNullImage"};  // is visible if the slot is not empty
  Child<Node> shortcutMark{this, "Tlie"};        // marks the slots of the shortcut bar
  Child<CanvasGroup> canvasGroup{this, "item"};  // the item's picture, which the player drags
  Child<Image> Image_Quality{this, "item/Image_Quality"}, Icon{this, "item/Icon"};
  Child<Image> masking{this, "item/masking"};  // is visible if the item is selected
  Child<Text> numbertext{this, "item/numbertext"};
  Child<Node> Title{this, "item/Title"};  // marks an item of the shortcut bar in the bag's window
  std::optional<PropData> data;           // the slot's item
  std::optional<PropData> dragged;        // the item when the drag began. Empty: nothing is dragged
  Vector2 offset;                         // from the finger to the dragged picture
  bool wasSelected = false;               // before the drag
  bool isUsePressed = false;              // the last press on this slot was on UseBtn
};
