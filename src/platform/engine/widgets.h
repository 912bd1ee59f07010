// What the user interface consists of. Nothing is drawn, so widgets only hold their state, and a copy of a node takes
// it over. Whoever must hear of a change sets its callback, which copies don't get.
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

// A place on the screen. (0, 0) is the lower left corner of what it stands in, (1, 1) the upper right one.
struct RectangleState {
  Vector2 anchorMin{0.5f, 0.5f}, anchorMax{0.5f, 0.5f}, pivot{0.5f, 0.5f};
  Vector2 sizeDelta{100, 100};  // never 0 from the start: widths are divided by
};
class Rectangle : public Widget<RectangleState> {
 public:
  Vector2 Size() const;    // grows with what it stands in, as far as its anchors lie apart
  Vector2 Anchor() const;  // what its pivot's place counts from, seen from the pivot of what it stands in
  Vector2 AnchoredPosition() const;
  void SetAnchoredPosition(Vector2 position);  // the same as that of its node
  Vector2 OffsetMin() const { return AnchoredPosition() - sizeDelta * pivot; }
  Vector2 OffsetMax() const { return AnchoredPosition() + sizeDelta * (Vector2{1, 1} - pivot); }
  void SetSize(Vector2 size);  // as it stands now
  void SetOffsets(Vector2 min, Vector2 max);
};

struct CanvasState {
  bool overrideSorting = false;
  int sortingOrder = 0;
  std::string sortingLayerName;
};
class Canvas : public Widget<CanvasState> {};

struct CanvasScalerState {
  Vector2 referenceResolution{1280, 720};
  float matchWidthOrHeight = 0;
};
class CanvasScaler : public Widget<CanvasScalerState> {};

struct CanvasGroupState {
  float alpha = 1;
  bool interactable = true, blocksRaycasts = true;  // false: the pointer goes through
};
class CanvasGroup : public Widget<CanvasGroupState> {};

class GraphicRaycaster : public Component {};  // a canvas with an order of its own needs one to be touched

// --- what one sees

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
  Color color, tint;  // the tint is what a cross-fade changes, on top of the color
  Ref<Material> material;
};
// In unscaled seconds; a newer fade takes the place of the running one.
void CrossFade(Component& owner, Color& tint, Color target, double seconds, Weak<Tween>& running);

template <class State>
class Graphic : public Widget<State> {
 public:
  void CrossFadeColor(Color target, double seconds) { CrossFade(*this, this->tint, target, seconds, fade); }
  void CrossFadeAlpha(float alpha, double seconds) {
    CrossFadeColor({this->tint.r, this->tint.g, this->tint.b, alpha}, seconds);
  }

 private:
  Weak<Tween> fade;
};

struct TextState : GraphicState {
  std::string text;
  int fontSize = 24;
  bool wraps = false;  // at the end of its rectangle, between words or behind a wide sign
  TextAnchor alignment = TextAnchor::MiddleCenter;
  std::string fitted;  // what it was when it was laid out
};
// A wide sign is as wide as the font is high, any other half of that. Tags in <> count nothing.
class Text : public Graphic<TextState> {
 public:
  float PreferredWidth() const;  // of the longest line, if it does not wrap
  float PreferredHeight() const;
  std::vector<std::string> Lines() const;  // as they are read
};
float TextWidth(std::string_view text, int fontSize);
std::string WithoutTags(std::string_view text);  // as it is read
// What players write, for a label: no tag but the chat's pictures, "<sprite=12>". Never to be typed or sent.
std::string AsWritten(std::string_view text);

struct OutlineState {
  Color color{0, 0, 0, 0.5f};
};
class Outline : public Widget<OutlineState> {};  // of the text on its node

struct ImageState : GraphicState {
  Ref<Sprite> sprite;
  float fillAmount = 1;  // the share that is shown
};
class Image : public Graphic<ImageState> {
 public:
  void SetFill(double share);  // cut to 0 to 1; 0 for what is no number
  void SetNativeSize();        // as large as its sprite
};

struct TextMeshState {  // a text among the things of the scene
  std::string text;
  Color color;
  int fontSize = 24, sortingOrder = 0;
};
class TextMesh : public Widget<TextMeshState> {};

// --- what one touches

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
  void Set(bool on);                     // tells, whoever changes it, but only of a change
  const bool& isOn = ToggleState::isOn;  // changed by Set alone, like what one types and where a slider stands
  std::function<void(bool)> onValueChanged;
  Weak<ToggleGroup> group;

 private:
  bool OnPointerDown(const PointerEvent&) override { return true; }
  bool OnPointerClick(const PointerEvent&) override;
};

struct ToggleGroupState {
  bool allowSwitchOff = false;  // by the player, so that none is on
};
class ToggleGroup : public Widget<ToggleGroupState> {  // at most one of them is on
 public:
  void Add(Toggle& toggle);  // who is in it already stays as he is

 private:
  friend Toggle;
  std::vector<Weak<Toggle>> toggles;
};

struct SliderState : SelectableState {
  float value = 0, minValue = 0, maxValue = 1;
  bool wholeNumbers = false;
};
class Slider : public Widget<SliderState> {
 public:
  void Set(float value);  // cut to what is allowed; tells of a change
  const float& value = SliderState::value;
  std::function<void(float)> onValueChanged;

 private:
  bool OnBeginDrag(const PointerEvent&) override { return interactable; }
  void OnDrag(const PointerEvent& event) override;
};

struct InputFieldState : SelectableState {
  std::string text, placeholder;
  bool isPassword = false;
  int characterLimit = 0;  // 0: none
  int caretPosition = 0;   // in signs; a picture such as "<sprite=12>" is one
};
// Selected by a click; a client has one selected field at most.
class InputField : public Widget<InputFieldState> {
 public:
  // Cut to what is allowed; tells, whoever changes it, but only of a change. What stands behind the caret stays there.
  void Set(std::string text);
  void Insert(std::string_view piece);  // at the caret, as far as there is room
  Weak<Text> textComponent;             // that shows it, if one does, and is as high as its lines
  void Select();
  void Deselect(bool submit = false);  // ends the edit
  bool IsSelected() const;
  const std::string& text = InputFieldState::text;
  std::function<void(const std::string&)> onValueChanged, onEndEdit, onSubmit, onSelect, onDeselect;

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
// Moves the group of widgets in it: "scroll/content/item".
class ScrollRect : public Widget<ScrollRectState> {
 public:
  Vector2 Position() const;  // the share of the way; (0, 1) is the upper left end
  void Set(Vector2 position);
  std::function<void(Vector2)> onValueChanged;  // told in the next frame: a list that is laid out must not change

 private:
  friend Node;
  Rectangle* Content() const;
  Vector2 Hidden() const;       // how much larger that is
  Vector2 Moved() const;        // how far its upper left corner lies to the left and above
  void MoveTo(Vector2 wanted);  // as far as there is something to see
  bool IsPartOfLayout() const override { return true; }
  bool OnBeginDrag(const PointerEvent&) override { return horizontal || vertical; }
  void OnDrag(const PointerEvent& event) override;
};

// --- what lies side by side

enum class LayoutAxis { Horizontal, Vertical, Grid };
struct LayoutGroupState {
  LayoutAxis axis = LayoutAxis::Vertical;
  float left = 0, right = 0, top = 0, bottom = 0;     // padding
  Vector2 spacing, cellSize{100, 100};                // the cells are a grid's
  int columns = 0;                                    // of a grid; 0: as many as fit
  TextAnchor childAlignment = TextAnchor::UpperLeft;  // of all cells of a grid together
};
class LayoutGroup : public Widget<LayoutGroupState> {
  bool IsPartOfLayout() const override { return true; }
};

struct ContentSizeFitterState {
  bool horizontal = true, vertical = true;
};
class ContentSizeFitter : public Widget<ContentSizeFitterState> {  // as large as its text or its cells
  void LateUpdate() override;
  bool IsPartOfLayout() const override { return true; }
};

// --- texts

// What a player reads on it: a field's placeholder, else the text on it or its child "Text", which is made when
// missing.
void Label(Node& node, std::string text);
