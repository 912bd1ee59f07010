// The parts of the user interface: texts, buttons, lists. This version draws nothing, so a widget only keeps its state.
// If its node is copied, the new widget gets the same state, but not the callbacks.
#pragma once

#include <functional>
#include <string>

#include "platform/engine/assets.h"
#include "platform/engine/node.h"

class Tween;

template <class State>
class Widget : public Component, public State {
  void CopyFrom(const Component& original) override {
    static_cast<State&>(*this) = dynamic_cast<const Widget&>(original);
  }
};

// --- places

// The place and size of a widget. Its parent is the rectangle of the node above it.
//
// The anchors are two points of the parent: (0, 0) is its lower left corner, and (1, 1) the upper right one. If they
// are the same point, the widget keeps its size, and its distance to that point. If they are apart, it grows and
// shrinks with the parent: with (0, 0) and (1, 1), it keeps its distance to all four sides.
struct RectangleState {
  Vector2 anchorMin{0.5f, 0.5f}, anchorMax{0.5f, 0.5f};
  // A point of the widget: (0, 0) is its lower left corner, and (1, 1) the upper right one. The widget's position is
  // the place of its pivot.
  Vector2 pivot{0.5f, 0.5f};
  // The widget's size, minus the distance between its anchors. The default isn't 0: some code divides by the width.
  Vector2 sizeDelta{100, 100};
};
class Rectangle : public Widget<RectangleState> {
 public:
  Vector2 Size() const;
  void SetSize(Vector2 size);  // if the anchors are apart, the widget still grows and shrinks with its parent later
  Vector2 Anchor() const;      // the place of position (0, 0), relative to the parent's pivot
  Vector2 AnchoredPosition() const;  // the same as local.position of the node
  void SetAnchoredPosition(Vector2 position);
  // The distances of the widget's corners from its anchors: OffsetMin() from the lower left anchor to the lower left
  // corner, and OffsetMax() from the upper right anchor to the upper right corner.
  Vector2 OffsetMin() const { return AnchoredPosition() - sizeDelta * pivot; }
  Vector2 OffsetMax() const { return AnchoredPosition() + sizeDelta * (Vector2{1, 1} - pivot); }
  void SetOffsets(Vector2 min, Vector2 max);
};

struct CanvasState {
  // True: the layer and the order in it decide which widgets are in front. False: the order of the nodes does.
  bool overrideSorting = false;
  int sortingOrder = 0;  // the highest one is in front
  std::string sortingLayerName;
};
class Canvas : public Widget<CanvasState> {};  // a part of the user interface that is drawn together

struct CanvasScalerState {
  float matchWidthOrHeight = 0;  // windows grow with the screen's width (0) or height (1)
};
class CanvasScaler : public Widget<CanvasScalerState> {};

struct CanvasGroupState {      // for all widgets on and below the node
  float alpha = 1;             // 0: invisible
  bool blocksRaycasts = true;  // false: the pointer ignores these widgets, and reaches the nodes behind them
};
class CanvasGroup : public Widget<CanvasGroupState> {};

class GraphicRaycaster : public Component {};  // has no effect in this version, in which each Canvas gets the pointer

// --- texts and pictures

enum class TextAnchor {  // row by row; LayOutGrid() computes with the values
  UpperLeft,
  UpperCenter,
  UpperRight,
  MiddleLeft,
  MiddleCenter,
  MiddleRight,
  LowerLeft,
  LowerCenter,
  LowerRight
};

struct GraphicState {
  Color color;
  Color tint;  // applied on top of the color, for example to fade the widget out. CrossFadeColor() changes it
  Ref<Material> material;
};
void CrossFade(Component& owner, Color& tint, Color target, double seconds, Weak<Tween>& fade);

template <class State>
class Graphic : public Widget<State> {
 public:
  // Changes the tint smoothly, also while the game stands still. This ends an earlier fade that is still running.
  void CrossFadeColor(Color target, double seconds) { CrossFade(*this, this->tint, target, seconds, fade); }

 private:
  Weak<Tween> fade;
};

struct TextState : GraphicState {
  std::string text;  // may have tags, such as "<b>bold</b>"
  int fontSize = 24;
  bool wraps = false;  // true: lines that are too long are broken, at spaces and at Chinese characters
  TextAnchor alignment = TextAnchor::MiddleCenter;
  std::string lastFitted;  // the text at the last Node::LayOut(), for ContentSizeFitter
};
// There is no font, so sizes are estimates: a Latin character is half as wide as the font is high, and other characters
// are as wide as the font is high.
class Text : public Graphic<TextState> {
 public:
  float PreferredWidth() const;  // of the longest line, if no lines are broken
  float PreferredHeight() const;
  std::vector<std::string> Lines() const;  // as the player sees them: broken if needed, and without tags
};
float TextWidth(std::string_view text, int fontSize);
std::string StripTags(std::string_view text);
// Prepares a text that a player has written for a Text widget: tags in it are shown as they are written, and do
// nothing. Only "<sprite=12>" stays a tag, for the small pictures of the chat. The result is for showing only: don't
// send it, and don't put it into an InputField.
std::string EscapeTags(std::string_view text);

struct OutlineState {
  Color color{0, 0, 0, 0.5f};
};
class Outline : public Widget<OutlineState> {};  // of the text on its node

struct ImageState : GraphicState {
  Ref<Sprite> sprite;
  float fillAmount = 1;  // the visible share of the picture, for progress bars; 0: nothing
};
class Image : public Graphic<ImageState> {
 public:
  void SetFill(double share);  // cut to 0 to 1. NaN, as from 0 / 0, counts as 0
  void SetNativeSize();        // makes the widget as large as its sprite
};

struct TextMeshState {  // a text that stands in the scene, and not in a window
  std::string text;
  Color color;
  int fontSize = 24, sortingOrder = 0;
};
class TextMesh : public Widget<TextMeshState> {};

// --- controls

struct SelectableState {
  bool interactable = true;
};

class Button : public Widget<SelectableState> {
 public:
  std::function<void()> onClick;

 private:
  bool OnPointerDown(const PointerEvent&) override { return eventConsumed; }
  bool OnPointerClick(const PointerEvent&) override;
};

struct ToggleState : SelectableState {
  bool isOn = false;
};
class ToggleGroup;
class Toggle : public Widget<ToggleState> {
 public:
  void Set(bool on);
  const bool& isOn = ToggleState::isOn;      // read-only; call Set() to change it
  std::function<void(bool)> onValueChanged;  // called for changes by the player and by code
  Weak<ToggleGroup> group;                   // set by ToggleGroup::Add(); may be empty

 private:
  bool OnPointerDown(const PointerEvent&) override { return eventConsumed; }
  bool OnPointerClick(const PointerEvent&) override;
};

// Several toggles, of which at most one is on. If a toggle is switched on, the others are switched off. The player
// can't switch a toggle off himself.
class ToggleGroup : public Component {
 public:
  void Add(Toggle& toggle);  // a toggle can be in one group; this removes it from the old one

 private:
  friend Toggle;
  std::vector<Weak<Toggle>> toggles;
};

struct SliderState : SelectableState {
  float value = 0;
};
class Slider : public Widget<SliderState> {  // the player drags it from the left (0) to the right (1)
 public:
  void Set(float value);                    // cut to 0 to 1
  const float& value = SliderState::value;  // read-only; call Set() to change it
  std::function<void(float)> onValueChanged;

 private:
  bool OnBeginDrag(const PointerEvent&) override { return interactable; }
  void OnDrag(const PointerEvent& event) override;
};

struct InputFieldState : SelectableState {
  std::string text, placeholder;
  bool isPassword = false;
  int characterLimit = 0;  // in units of UTF-16; 0: no limit
  // The number of characters before the caret. A picture, such as "<sprite=12>", counts as one character.
  int caretPosition = 0;
};
// A field in which the player types. A click selects it. At most one field is selected at a time.
class InputField : public Widget<InputFieldState> {
 public:
  // Replaces the text, and cuts it to the limit. The caret moves, so that as many characters as before are behind it.
  void Set(std::string text);
  void Insert(std::string_view piece);              // at the caret. Does nothing if the text would exceed the limit
  const std::string& text = InputFieldState::text;  // read-only; call Set() to change it
  Weak<Text> textComponent;                         // shows the text, and gets the height that it needs; may be empty
  void Select();
  void Deselect(bool submit = false);  // true: the player has pressed Enter
  bool IsSelected() const;

  std::function<void(const std::string&)> onValueChanged;  // called for changes by the player and by code
  std::function<void(const std::string&)> onSelect, onSubmit;
  std::function<void(const std::string&)> onEndEdit;  // with each Deselect(), after onSubmit

 protected:
  virtual void OnSelect() {}
  virtual void OnDeselect() {}
  bool OnPointerDown(const PointerEvent&) override { return eventConsumed; }
  bool OnPointerClick(const PointerEvent&) override;

 private:
  void OnDisable() override { Deselect(); }
};

struct ScrollRectState {
  bool horizontal = true, vertical = true;
};
// Shows a part of a list that is larger than this widget. The list is a child with a LayoutGroup, or is in a frame,
// which is then the child. It is called the content. The player drags the content.
class ScrollRect : public Widget<ScrollRectState> {
 public:
  // 0 to 1: (0, 1) shows the upper left end of the content, and (1, 0) the lower right one.
  Vector2 Position() const;
  void Set(Vector2 position);
  std::function<void(Vector2)> onValueChanged;  // called in the next frame, so it may change the list

 private:
  friend Node;
  Rectangle* Content() const;     // null: there is none
  Vector2 ScrollRange() const;    // the size of the content, minus that of this widget; not below 0
  Vector2 ScrollOffset() const;   // the size of the hidden parts on the left of this widget and above it
  void ScrollTo(Vector2 offset);  // a new value for ScrollOffset(), which is cut to ScrollRange()
  bool IsPartOfLayout() const override { return true; }
  bool OnBeginDrag(const PointerEvent&) override { return horizontal || vertical; }
  void OnDrag(const PointerEvent& event) override;
};

// --- lists. See Node::RequestLayout() for when the widgets get their places

enum class LayoutAxis { Horizontal, Vertical, Grid };
struct LayoutGroupState {
  LayoutAxis axis = LayoutAxis::Vertical;
  float left = 0, right = 0, top = 0, bottom = 0;  // free space at the sides
  Vector2 spacing;                                 // between two widgets

  // For a grid only:
  Vector2 cellSize{100, 100};
  int columns = 0;                                    // 0: as many as fit
  TextAnchor childAlignment = TextAnchor::UpperLeft;  // the place of the cells if they don't fill the widget
};
class LayoutGroup : public Widget<LayoutGroupState> {  // places the children of its node in a row, a column or a grid
  bool IsPartOfLayout() const override { return true; }
};

struct ContentSizeFitterState {
  bool horizontal = true, vertical = true;
};
class ContentSizeFitter : public Widget<ContentSizeFitterState> {  // makes its node as large as the text or list on it
  void LateUpdate() override;
  bool IsPartOfLayout() const override { return true; }
};

// --- labels

// Returns the Text on the node, or on its child "Text". If the art has renamed or moved this child, returns the first
// Text below the node. Without any, the child is created.
Text& LabelOf(Node& node);
// Sets the text that the player reads on a widget: the placeholder of an InputField, or the text of LabelOf().
void SetLabel(Node& node, std::string text);
