#include "platform/engine/widgets.h"

#include <algorithm>
#include <cmath>

#include "platform/engine/engine.h"
#include "platform/engine/input.h"
#include "platform/engine/tween.h"
#include "platform/text.h"

// --- places

static const Rectangle* ParentOf(const Rectangle& rectangle) {  // null: there is none
  const Node* const node = rectangle.GetNode().Parent();
  return node ? node->Get<Rectangle>() : nullptr;
}

Vector2 Rectangle::Size() const {
  const Rectangle* const parent = ParentOf(*this);
  return (parent ? parent->Size() : Vector2()) * (anchorMax - anchorMin) + sizeDelta;
}

Vector2 Rectangle::Anchor() const {
  const Rectangle* const parent = ParentOf(*this);
  return parent ? (anchorMin + (anchorMax - anchorMin) * pivot - parent->pivot) * parent->Size() : Vector2();
}

Vector2 Rectangle::AnchoredPosition() const {
  const Vector3 position = GetNode().local.position;
  return {position.x, position.y};
}

void Rectangle::SetAnchoredPosition(Vector2 position) {
  GetNode().local.position = {position.x, position.y, GetNode().local.position.z};
}

void Rectangle::SetSize(Vector2 size) { sizeDelta = sizeDelta + size - Size(); }

void Rectangle::SetOffsets(Vector2 min, Vector2 max) {
  sizeDelta = max - min;
  SetAnchoredPosition(min + sizeDelta * pivot);
}

// --- texts and pictures

void CrossFade(Component& owner, Color& tint, Color target, double seconds, Weak<Tween>& running) {
  if (running) running->Kill();
  const auto get = [&tint] { return tint; };
  const auto set = [&tint](Color now) { tint = now; };
  running = &Tween::Start(&owner).Unscaled().To<Color>(get, target, seconds, set, Ease::Linear);
}

// An invisible character. EscapeTags() puts it behind a "<" that a player has written, so that no tag begins there.
static constexpr std::string_view joiner = "\u2060";

std::string StripTags(std::string_view text) {
  std::string plain;
  while (!text.empty()) {
    const std::size_t begin = text.find('<');
    const bool isWritten = begin != text.npos && text.substr(begin + 1).starts_with(joiner);
    const std::size_t end = isWritten ? begin + joiner.size() : text.find('>', begin);  // its last byte
    if (end == text.npos) break;
    plain += text.substr(0, isWritten ? begin + 1 : begin);
    text.remove_prefix(end + 1);
  }
  return plain += text;
}

// The length of the tag "<sprite=12>", with any two digits, if the text begins with it. Otherwise 0.
template <class Text>
static std::size_t PictureTagLength(Text text) {
  constexpr std::string_view picture = "<sprite=00>";
  const auto fits = [](char wanted, auto c) { return wanted == '0' ? c >= '0' && c <= '9' : c == wanted; };
  return std::ranges::equal(picture, text.substr(0, picture.size()), fits) ? picture.size() : 0;
}

std::string EscapeTags(std::string_view text) {
  std::string shown;
  while (!text.empty()) {
    const std::size_t picture = PictureTagLength(text), length = std::max<std::size_t>(picture, 1);
    shown += text.substr(0, length);
    if (picture == 0 && text.front() == '<') shown += joiner;
    text.remove_prefix(length);
  }
  return shown;
}

// Some characters, such as emojis, need two units of UTF-16.
static bool IsHighSurrogate(char16_t unit) { return (unit & 0xFC00) == 0xD800; }
static bool IsLowSurrogate(char16_t unit) { return (unit & 0xFC00) == 0xDC00; }

// In the functions for texts, the unit of a width is half the height of the font.
static int WidthOf(char16_t unit) { return IsLowSurrogate(unit) ? 0 : unit > 0xFF ? 2 : 1; }

float TextWidth(std::string_view text, int fontSize) {
  int widest = 0;
  const std::string plain = StripTags(text);
  for (const std::string_view line : Split(plain, '\n')) {
    int width = 0;
    for (const char16_t unit : ToUtf16(line)) width += WidthOf(unit);
    widest = std::max(widest, width);
  }
  return float(widest * fontSize) / 2;
}

float Text::PreferredWidth() const { return TextWidth(text, fontSize); }
float Text::PreferredHeight() const { return float(int(Lines().size()) * fontSize); }

// Breaks a text into lines that are not wider than `limit`, and adds them to the list.
static void Wrap(std::u16string_view rest, int limit, std::vector<std::string>& lines) {
  while (true) {
    std::size_t end = 0;        // the first unit that has no room in this line
    std::size_t lastBreak = 0;  // where the line may be broken; 0: nowhere yet
    for (int width = 0; end < rest.size(); ++end) {
      const char16_t unit = rest[end];
      width += WidthOf(unit);
      if (width > limit && unit != u' ') break;  // spaces at the end of a line need no room
      if (unit == u' ' || WidthOf(unit) != 1) lastBreak = end + 1;
    }
    if (end == rest.size()) return lines.push_back(ToUtf8(rest));
    if (WidthOf(rest[end]) == 2) lastBreak = end;
    // A word that is longer than the line is broken anywhere. Each line gets at least one character.
    std::size_t length = std::max<std::size_t>(lastBreak > 0 ? lastBreak : end, 1);
    if (length < rest.size() && IsLowSurrogate(rest[length])) ++length;
    std::u16string_view line = rest.substr(0, length);
    while (line.ends_with(u' ')) line.remove_suffix(1);
    lines.push_back(ToUtf8(line));
    rest.remove_prefix(length);
    if (rest.empty()) return;
  }
}

std::vector<std::string> Text::Lines() const {
  const std::string plain = StripTags(text);
  const Rectangle* const place = wraps && fontSize > 0 ? GetNode().Get<Rectangle>() : nullptr;  // null: doesn't wrap
  std::vector<std::string> lines;
  for (const std::string_view line : Split(plain, '\n')) {
    if (place)
      Wrap(ToUtf16(line), int(place->Size().x * 2 / float(fontSize)), lines);
    else
      lines.emplace_back(line);
  }
  return lines;
}

void Image::SetFill(double share) { fillAmount = share > 0 ? float(std::min(share, 1.0)) : 0; }

void Image::SetNativeSize() {
  if (Rectangle* const place = GetNode().Get<Rectangle>(); place && sprite) place->SetSize(sprite->size);
}

// --- controls

// Calls a callback, if there is one. It gets a copy, since the callback may replace itself while it runs.
template <class... Args>
static void CallIfSet(const std::function<void(Args...)> callback, std::type_identity_t<Args>... args) {
  if (callback) callback(args...);
}

bool Button::OnPointerClick(const PointerEvent&) {
  if (interactable) CallIfSet(onClick);
  return true;
}

void Toggle::Set(bool on) {
  if (std::exchange(ToggleState::isOn, on) == on) return;
  if (on && group) {
    for (const auto& other : std::vector(group->toggles)) {
      if (other && other.Get() != this) other->Set(false);
    }
  }
  CallIfSet(onValueChanged, on);
}

bool Toggle::OnPointerClick(const PointerEvent&) {
  if (interactable && !(isOn && group)) Set(!isOn);
  return true;
}

void ToggleGroup::Add(Toggle& toggle) {
  if (toggle.group.Get() == this) return;
  if (toggle.group) std::erase(toggle.group->toggles, Weak(&toggle));
  std::erase_if(toggles, [](const auto& one) { return !one; });
  toggles.push_back(&toggle);
  toggle.group = this;
}

void Slider::Set(float wanted) {
  const float cut = wanted > 0 ? std::min(wanted, 1.0f) : 0;
  if (std::exchange(SliderState::value, cut) != cut) CallIfSet(onValueChanged, cut);
}

void Slider::OnDrag(const PointerEvent& event) {
  const Rectangle* const place = GetNode().Get<Rectangle>();
  const float width = place ? place->Size().x : 0;
  if (width > 0) Set(value + event.delta.x / width);
}

static Weak<InputField> selected;

static std::size_t LengthOfCharacter(std::u16string_view text) {  // of the first one, in units of UTF-16
  if (const std::size_t picture = PictureTagLength(text)) return picture;
  return text.size() > 1 && IsHighSurrogate(text[0]) ? 2 : 1;
}

static int CountCharacters(std::u16string_view text) {
  int count = 0;
  for (; !text.empty(); ++count) text.remove_prefix(LengthOfCharacter(text));
  return count;
}

void InputField::Set(std::string wanted) {
  std::u16string units = ToUtf16(wanted);
  if (characterLimit > 0 && int(units.size()) > characterLimit) {
    units.resize(std::size_t(characterLimit));
    if (IsHighSurrogate(units.back())) units.pop_back();  // no half characters
    wanted = ToUtf8(units);
  }
  const int behindCaret = std::max(CountCharacters(ToUtf16(text)) - caretPosition, 0);
  caretPosition = std::max(CountCharacters(units) - behindCaret, 0);
  if (std::exchange(InputFieldState::text, wanted) == wanted) return;
  if (textComponent) {
    textComponent->text = isPassword ? std::string(units.size(), '*') : EscapeTags(text);
    if (Rectangle* const place = textComponent->GetNode().Get<Rectangle>()) {
      place->SetSize({place->Size().x, textComponent->PreferredHeight()});
    }
  }
  CallIfSet(onValueChanged, wanted);
}

void InputField::Insert(std::string_view piece) {
  const std::u16string before = ToUtf16(text), added = ToUtf16(piece);
  if (characterLimit > 0 && int(before.size() + added.size()) > characterLimit) return;
  std::size_t caret = 0;  // in units of UTF-16
  for (int i = 0; i < caretPosition && caret < before.size(); ++i)
    caret += LengthOfCharacter(std::u16string_view(before).substr(caret));
  Set(ToUtf8(before.substr(0, caret) + added + before.substr(caret)));
}

bool InputField::IsSelected() const { return selected.Get() == this; }

void InputField::Select() {
  if (!interactable || IsSelected()) return;
  if (selected) selected->Deselect();
  selected = this;
  OnSelect();
  CallIfSet(onSelect, text);
}

void InputField::Deselect(bool submit) {
  if (!IsSelected()) return;
  selected = {};
  if (submit) CallIfSet(onSubmit, text);
  CallIfSet(onEndEdit, text);
  OnDeselect();
}

bool InputField::OnPointerClick(const PointerEvent&) {
  Select();
  return true;
}

Rectangle* ScrollRect::Content() const {
  for (const auto& child : GetNode().Children()) {
    if (child->Get<LayoutGroup>()) return child->Get<Rectangle>();
  }
  return nullptr;
}

Vector2 ScrollRect::ScrollRange() const {
  const Rectangle* const place = GetNode().Get<Rectangle>();
  const Vector2 difference = place && Content() ? Content()->Size() - place->Size() : Vector2();
  return {std::max(difference.x, 0.f), std::max(difference.y, 0.f)};
}

Vector2 ScrollRect::ScrollOffset() const {
  const Rectangle *const content = Content(), *const place = GetNode().Get<Rectangle>();
  if (!content || !place) return {};
  const Vector2 pivot = content->Anchor() + content->AnchoredPosition(), size = content->Size();
  return {size.x * content->pivot.x - pivot.x - place->Size().x * place->pivot.x,
          size.y * (1 - content->pivot.y) + pivot.y - place->Size().y * (1 - place->pivot.y)};
}

void ScrollRect::ScrollTo(Vector2 wanted) {
  Rectangle* const content = Content();
  if (!content) return;
  const Vector2 hidden = ScrollRange();
  const Vector2 way =
      Vector2{std::clamp(wanted.x, 0.f, hidden.x), std::clamp(wanted.y, 0.f, hidden.y)} - ScrollOffset();
  const Vector2 step{horizontal ? -way.x : 0, vertical ? way.y : 0};  // of the content: to the left, and up
  if (step == Vector2()) return;
  content->SetAnchoredPosition(content->AnchoredPosition() + step);
  if (!onValueChanged) return;
  Engine::CallInNextFrame([self = Weak(this)] {
    if (self) CallIfSet(self->onValueChanged, self->Position());
  });
}

Vector2 ScrollRect::Position() const {
  const Vector2 hidden = ScrollRange(), moved = ScrollOffset();
  return {hidden.x > 0 ? moved.x / hidden.x : 0, hidden.y > 0 ? 1 - moved.y / hidden.y : 1};
}

void ScrollRect::Set(Vector2 position) { ScrollTo(ScrollRange() * Vector2{position.x, 1 - position.y}); }
void ScrollRect::OnDrag(const PointerEvent& event) {
  ScrollTo(ScrollOffset() + Vector2{-event.delta.x, event.delta.y});
}

// --- lists

static std::vector<Rectangle*> CellsOf(const LayoutGroup& group) {  // hidden ones take no room
  std::vector<Rectangle*> cells;
  for (const auto& child : group.GetNode().Children()) {
    if (Rectangle* const cell = child->IsActive() ? child->Get<Rectangle>() : nullptr) cells.push_back(cell);
  }
  return cells;
}

// Moves the upper left corner of a cell to this place. That is relative to the upper left corner of the group, and y
// counts downward.
static void Place(Rectangle& cell, Vector2 corner) {
  const Vector2 size = cell.Size();
  cell.anchorMin = cell.anchorMax = {0, 1};
  cell.sizeDelta = size;
  cell.SetAnchoredPosition({corner.x + size.x * cell.pivot.x, -corner.y - size.y * (1 - cell.pivot.y)});
}

// The next two functions return the size that the group needs for its cells.
static Vector2 LayOutGrid(const LayoutGroup& group) {
  const auto cells = CellsOf(group);
  if (cells.empty()) return {group.left + group.right, group.top + group.bottom};
  const Rectangle* const place = group.GetNode().Get<Rectangle>();
  const Vector2 padding{group.left + group.right, group.top + group.bottom}, step = group.cellSize + group.spacing;
  const Vector2 room = (place ? place->Size() : Vector2()) - padding;
  const int fitting = step.x > 0 ? std::max(1, int((room.x + group.spacing.x) / step.x)) : 1;
  const int count = int(cells.size()), columns = std::min(group.columns > 0 ? group.columns : fitting, count);
  const int rows = (count + columns - 1) / columns;
  const Vector2 all = step * Vector2{float(columns), float(rows)} - group.spacing;
  // How much of the free space is on the left and above: 0, a half or all. The values of TextAnchor go row by row.
  const Vector2 shares{float(int(group.childAlignment) % 3) / 2, float(int(group.childAlignment) / 3) / 2};
  const Vector2 free{std::max(room.x - all.x, 0.f), std::max(room.y - all.y, 0.f)};
  const Vector2 corner = Vector2{group.left, group.top} + free * shares;
  for (int i = 0; i < count; ++i) {
    cells[std::size_t(i)]->SetSize(group.cellSize);
    Place(*cells[std::size_t(i)], corner + step * Vector2{float(i % columns), float(i / columns)});
  }
  return all + padding;
}

static Vector2 LayOutRow(const LayoutGroup& group) {
  Vector2 at{group.left, group.top}, end;  // the place of the next cell, and the size so far
  for (Rectangle* const cell : CellsOf(group)) {
    Place(*cell, at);
    const Vector2 size = cell->Size();
    end = {std::max(end.x, at.x + size.x + group.right), std::max(end.y, at.y + size.y + group.bottom)};
    if (group.axis == LayoutAxis::Horizontal)
      at.x += size.x + group.spacing.x;
    else
      at.y += size.y + group.spacing.y;
  }
  return end;
}

// Text::text is a plain member, so a change of it can only be noticed by comparing.
void ContentSizeFitter::LateUpdate() {
  const Text* const text = GetNode().Get<Text>();
  if (text && text->text != text->lastFitted) GetNode().RequestLayout();
}

void Node::LayOut() {
  if (!active || !std::exchange(needsLayout, false)) return;

  // The nodes below come first: their sizes decide how much room this one needs. A list that the player has scrolled
  // stays where it is, although its size may change.
  ScrollRect* const window = isList ? Get<ScrollRect>() : nullptr;
  const Vector2 moved = window ? window->ScrollOffset() : Vector2();
  for (const auto& child : children) child->LayOut();
  if (window) window->ScrollTo(moved);
  if (!isList) return;

  // Places the cells.
  const LayoutGroup* const group = Get<LayoutGroup>();
  const Vector2 content = !group ? Vector2() : group->axis == LayoutAxis::Grid ? LayOutGrid(*group) : LayOutRow(*group);

  // Fits the size of this node to its text or its cells: if it has a ContentSizeFitter, or is the content of a
  // ScrollRect.
  Text* const text = Get<Text>();
  if (text) text->lastFitted = text->text;
  if (!rectangle) return;
  const ContentSizeFitter* const fitter = Get<ContentSizeFitter>();
  const ScrollRect* const scroll = group && parent ? parent->Get<ScrollRect>() : nullptr;
  const bool fitsWidth = fitter ? fitter->horizontal : scroll && scroll->horizontal;
  const bool fitsHeight = fitter ? fitter->vertical : scroll && scroll->vertical;
  if (fitsWidth) rectangle->SetSize({std::max(content.x, text ? text->PreferredWidth() : 0), rectangle->Size().y});
  if (fitsHeight) rectangle->SetSize({rectangle->Size().x, std::max(content.y, text ? text->PreferredHeight() : 0)});
}

// --- labels

void SetLabel(Node& node, std::string text) {
  if (InputField* const field = node.Get<InputField>()) {
    field->placeholder = std::move(text);
    return;
  }
  Text* label = node.Get<Text>();
  if (!label) {
    Node* const child = node.FindChild("Text");
    Node& below = child ? *child : Node::Create("Text", &node);
    label = child ? child->Get<Text>() : nullptr;
    if (!label) label = &below.Add<Text>();
  }
  label->text = std::move(text);
}
