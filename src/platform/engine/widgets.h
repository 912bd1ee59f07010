// The parts of the user interface: texts, buttons, lists. This version draws nothing, so a widget only keeps its state.
// A copy of its node gets the same state, but not the callbacks.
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
  // The point of the widget that its position means: (0, 0) is its lower left corner.
  Vector2 pivot{0.5f, 0.5f};
  // How much larger it is than the distance of its anchors. The default isn't 0, since some code divides by the width.
  Vector2 sizeDelta{100, 100};
};
class Rectangle : public Widget<RectangleState> {
 public:
  Vector2 Size() const;
  void SetSize(Vector2 size);        // now; it still grows with its parent
  Vector2 Anchor() const;            // where position (0, 0) is, relative to the parent's pivot
  Vector2 AnchoredPosition() const;  // of the pivot. The same as local.position of its node
  void SetAnchoredPosition(Vector2 position);
  // Min is the way from the lower left anchor to the lower left corner, and Max that from the upper right anchor to the
  // upper right corner.
  Vector2 OffsetMin() const { return AnchoredPosition() - sizeDelta * pivot; }
  Vector2 OffsetMax() const { return AnchoredPosition() + sizeDelta * (Vector2{1, 1} - pivot); }
  void SetOffsets(Vector2 min, Vector2 max);
};

struct CanvasState {
  // True: the next two members decide what is in front, instead of the order of the nodes.
  bool overrideSorting = false;
  int sortingOrder = 0;
  std::string sortingLayerName;
};
class Canvas : public Widget<CanvasState> {};

struct CanvasScalerState {
  float matchWidthOrHeight = 0;  // the screen's side that scales windows: 0 width, 1 height
};
class CanvasScaler : public Widget<CanvasScalerState> {};

struct CanvasGroupState {      // for all widgets on and below its node
  float alpha = 1;             // 0: invisible
  bool blocksRaycasts = true;  // false: the pointer reaches what is behind them
};
class CanvasGroup : public Widget<CanvasGroupState> {};

class GraphicRaycaster : public Component {};  // gives the pointer to a Canvas; not needed here

// --- texts and pictures

enum class TextAnchor {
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
  Color tint;  // on top of the color; CrossFadeColor changes it
  Ref<Material> material;
};
void CrossFade(Component& owner, Color& tint, Color target, double seconds, Weak<Tween>& running);

template <class State>
class Graphic : public Widget<State> {
 public:
  // Changes the tint smoothly, also while the game stands still. A fade that is still running ends.
  void CrossFadeColor(Color target, double seconds) { CrossFade(*this, this->tint, target, seconds, fade); }

 private:
  Weak<Tween> fade;
};

struct TextState : GraphicState {
  std::string text;  // may have tags, such as "<b>bold</b>"
  int fontSize = 24;
  bool wraps = false;  // breaks lines at spaces and at Chinese characters
  TextAnchor alignment = TextAnchor::MiddleCenter;
  std::string lastFitted;  // the text that its size was last fitted to
};
// There is no font, so sizes are estimates: a character is half as wide as the font is high, and a character that isn't
// Latin is twice as wide.
class Text : public Graphic<TextState> {
 public:
  float PreferredWidth() const;  // of the longest line, without line breaks of `wraps`
  float PreferredHeight() const;
  std::vector<std::string> Lines() const;  // as the player sees them: without tags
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
  float fillAmount = 1;  // how much of it is visible; 0: nothing
};
class Image : public Graphic<ImageState> {
 public:
  void SetFill(double share);  // 0 to 1; others are cut, and NaN (as of 0 / 0) counts as 0
  void SetNativeSize();        // makes the widget as large as its sprite
};

struct TextMeshState {  // a text in the scene, among the things in it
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
  bool OnPointerDown(const PointerEvent&) override { return true; }
  bool OnPointerClick(const PointerEvent&) override;
};

struct ToggleState : SelectableState {
  bool isOn = false;
};
class ToggleGroup;
class Toggle : public Widget<ToggleState> {
 public:
  void Set(bool on);
  const bool& isOn = ToggleState::isOn;      // to read only: use Set() to change it
  std::function<void(bool)> onValueChanged;  // also called if code has changed it, and not the player
  Weak<ToggleGroup> group;                   // set by ToggleGroup::Add()

 private:
  bool OnPointerDown(const PointerEvent&) override { return true; }
  bool OnPointerClick(const PointerEvent&) override;
};

// If one of its toggles is switched on, the others are switched off. The player can't switch off the one that is on.
class ToggleGroup : public Component {
 public:
  void Add(Toggle& toggle);  // removes it from its old group

 private:
  friend Toggle;
  std::vector<Weak<Toggle>> toggles;
};

struct SliderState : SelectableState {
  float value = 0;
};
class Slider : public Widget<SliderState> {  // the player drags it from the left (0) to the right (1)
 public:
  void Set(float value);                    // 0 to 1; others are cut
  const float& value = SliderState::value;  // to read only
  std::function<void(float)> onValueChanged;

 private:
  bool OnBeginDrag(const PointerEvent&) override { return interactable; }
  void OnDrag(const PointerEvent& event) override;
};

struct InputFieldState : SelectableState {
  std::string text, placeholder;
  bool isPassword = false;
  int characterLimit = 0;  // in units of UTF-16; 0: no limit
  // How many characters are before the caret. A picture, such as "<sprite=12>", counts as one.
  int caretPosition = 0;
};
// A field in which the player types. A click selects it. At most one field is selected at a time.
class InputField : public Widget<InputFieldState> {
 public:
  // Replaces the text, and cuts it to the limit. As many characters as before stay behind the caret.
  void Set(std::string text);
  void Insert(std::string_view piece);              // at the caret; nothing if it is too long for the limit
  const std::string& text = InputFieldState::text;  // to read only
  Weak<Text> textComponent;                         // shows the text, and becomes as high as it; may be empty
  void Select();
  void Deselect(bool submit = false);  // true: the player has pressed Enter
  bool IsSelected() const;

  std::function<void(const std::string&)> onValueChanged;  // also called if code has changed it, and not the player
  std::function<void(const std::string&)> onSelect, onSubmit;
  std::function<void(const std::string&)> onEndEdit;  // with each Deselect(), after onSubmit

 protected:
  virtual void OnSelect() {}
  virtual void OnDeselect() {}
  bool OnPointerDown(const PointerEvent&) override { return true; }
  bool OnPointerClick(const PointerEvent&) override;

 private:
  void OnDisable() override { Deselect(); }
};

struct ScrollRectState {
  bool horizontal = true, vertical = true;
};
// A window onto a list that is larger than the window. The list is its child with a LayoutGroup, the "content". The
// player drags it.
class ScrollRect : public Widget<ScrollRectState> {
 public:
  // 0 to 1: (0, 1) shows the upper left end of the list, and (1, 0) the lower right one.
  Vector2 Position() const;
  void Set(Vector2 position);
  std::function<void(Vector2)> onValueChanged;  // called in the next frame, so it may change the list

 private:
  friend Node;
  Rectangle* Content() const;     // null: there is none
  Vector2 ScrollRange() const;    // how much larger than the window the content is
  Vector2 ScrollOffset() const;   // how much of the content is hidden on the left and above
  void ScrollTo(Vector2 wanted);  // a new value for ScrollOffset(), cut to what there is
  bool IsPartOfLayout() const override { return true; }
  bool OnBeginDrag(const PointerEvent&) override { return horizontal || vertical; }
  void OnDrag(const PointerEvent& event) override;
};

// --- lists. Node::RequestLayout tells when the widgets get their places

enum class LayoutAxis { Horizontal, Vertical, Grid };
struct LayoutGroupState {
  LayoutAxis axis = LayoutAxis::Vertical;
  float left = 0, right = 0, top = 0, bottom = 0;  // free space at the sides
  Vector2 spacing;                                 // between two widgets

  // These are for a grid only.
  Vector2 cellSize{100, 100};
  int columns = 0;                                    // 0: as many as fit
  TextAnchor childAlignment = TextAnchor::UpperLeft;  // where the cells are if they don't fill the grid
};
class LayoutGroup : public Widget<LayoutGroupState> {  // puts the widgets below its node side by side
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

// Sets the text that the player reads on a widget. That is the placeholder of an InputField, the Text on the node, or
// the one on its child "Text", which is created if it is missing.
void SetLabel(Node& node, std::string text);
