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

void CrossFade(Component& owner, Color& tint, Color target, double seconds, Weak<Tween>& fade) {
  if (fade) fade->Kill();
  // `tint` is a member of the owner, and the tween ends with the owner. So the references stay valid.
  const auto get = [&tint] { return tint; };
  const auto set = [&tint](Color newTint) { tint = newTint; };
  fade = &Tween::Start(&owner).Unscaled().To<Color>(get, target, seconds, set, Ease::Linear);
}

// An invisible character. EscapeTags() inserts it behind a "<" that a player has written, so that no tag begins there.
static constexpr std::string_view joiner = "\u2060";

std::string StripTags(std::string_view text) {
  std::string plainText;
  while (!text.empty()) {
    const std::size_t start = text.find('<');
    const bool isEscaped = start != text.npos && text.substr(start + 1).starts_with(joiner);
    // Remove the joiner, or else the whole tag.
    const std::size_t removeFrom = isEscaped ? start + 1 : start;
    const std::size_t lastToRemove = isEscaped ? start + joiner.size() : text.find('>', start);
    if (lastToRemove == text.npos) break;  // no more tags, or a "<" without ">"
    plainText += text.substr(0, removeFrom);
    text.remove_prefix(lastToRemove + 1);
  }
  return plainText += text;
}

// Returns the length of the tag "<sprite=12>", with any two digits, if the text begins with it. Otherwise returns 0.
template <class Text>
static std::size_t PictureTagLength(Text text) {
  constexpr std::string_view pattern = "<sprite=00>";  // 0 stands for any digit
  const auto matches = [](char p, auto c) { return p == '0' ? c >= '0' && c <= '9' : c == p; };
  return std::ranges::equal(pattern, text.substr(0, pattern.size()), matches) ? pattern.size() : 0;
}

std::string EscapeTags(std::string_view text) {
  std::string escaped;
  while (!text.empty()) {
    const std::size_t pictureLength = PictureTagLength(text);
    const std::size_t length = pictureLength > 0 ? pictureLength : 1;
    escaped += text.substr(0, length);
    if (pictureLength == 0 && text.front() == '<') escaped += joiner;
    text.remove_prefix(length);
  }
  return escaped;
}

// Some characters, such as emojis, need two units of UTF-16: a high and a low surrogate.
static bool IsHighSurrogate(char16_t unit) { return (unit & 0xFC00) == 0xD800; }
static bool IsLowSurrogate(char16_t unit) { return (unit & 0xFC00) == 0xDC00; }

// Returns the width of a character, in halves of the font's height: 1 for a Latin character, and 2 for others. A low
// surrogate has width 0, since the high one before it has the width of both.
static int WidthOf(char16_t unit) { return IsLowSurrogate(unit) ? 0 : unit > 0xFF ? 2 : 1; }

float TextWidth(std::string_view text, int fontSize) {
  int maxWidth = 0;
  const std::string plainText = StripTags(text);
  for (const std::string_view line : Split(plainText, '\n')) {
    int width = 0;
    for (const char16_t unit : ToUtf16(line)) width += WidthOf(unit);
    maxWidth = std::max(maxWidth, width);
  }
  return float(maxWidth * fontSize) / 2;
}

float Text::PreferredWidth() const { return TextWidth(text, fontSize); }
float Text::PreferredHeight() const { return float(int(Lines().size()) * fontSize); }

// Returns how many units of the text fit into a line. The line is broken at a space or beside a character of width 2.
// `maxWidth` is in halves of the font's height, like WidthOf().
static std::size_t FirstLineLength(std::u16string_view text, int maxWidth) {
  std::size_t end = 0;        // the first unit that has no room in the line
  std::size_t lastBreak = 0;  // where the line may be broken; 0: nowhere yet
  for (int width = 0; end < text.size(); ++end) {
    const char16_t unit = text[end];
    width += WidthOf(unit);
    if (width > maxWidth && unit != u' ') break;  // spaces at the end of a line need no room
    if (unit == u' ' || WidthOf(unit) != 1) lastBreak = end + 1;
  }
  if (end == text.size()) return end;
  if (WidthOf(text[end]) == 2) lastBreak = end;  // right before this character

  // A word that is longer than the line is broken anywhere. Each line gets at least one whole character.
  const std::size_t length = std::max<std::size_t>(lastBreak > 0 ? lastBreak : end, 1);
  const bool splitsCharacter = length < text.size() && IsLowSurrogate(text[length]);
  return splitsCharacter ? length + 1 : length;
}

// Breaks a text into lines, and appends them to the list.
static void BreakLines(std::u16string_view text, int maxWidth, std::vector<std::string>& lines) {
  for (;;) {
    const std::size_t length = FirstLineLength(text, maxWidth);
    if (length == text.size()) return lines.push_back(ToUtf8(text));
    std::u16string_view line = text.substr(0, length);
    while (line.ends_with(u' ')) line.remove_suffix(1);
    lines.push_back(ToUtf8(line));
    text.remove_prefix(length);
  }
}

std::vector<std::string> Text::Lines() const {
  const std::string plainText = StripTags(text);
  const Rectangle* const widget = GetNode().Get<Rectangle>();
  const bool breaksLines = wraps && fontSize > 0 && widget;
  std::vector<std::string> lines;
  for (const std::string_view line : Split(plainText, '\n')) {
    if (breaksLines)
      BreakLines(ToUtf16(line), int(widget->Size().x * 2 / float(fontSize)), lines);
    else
      lines.emplace_back(line);
  }
  return lines;
}

void Image::SetFill(double share) { fillAmount = share > 0 ? float(std::min(share, 1.0)) : 0; }

void Image::SetNativeSize() {
  if (Rectangle* const widget = GetNode().Get<Rectangle>(); widget && sprite) widget->SetSize(sprite->size);
}

// --- controls

// Calls a callback, unless it is empty. The parameter is a copy, since the callback may replace itself while it runs.
template <class... Args>
static void CallIfSet(const std::function<void(Args...)> callback, std::type_identity_t<Args>... args) {
  if (callback) callback(args...);
}

bool Button::OnPointerClick(const PointerEvent&) {
  if (interactable) CallIfSet(onClick);
  return eventConsumed;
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
  const bool mustStayOn = isOn && group;  // the player switches on another toggle of the group instead
  if (interactable && !mustStayOn) Set(!isOn);
  return eventConsumed;
}

void ToggleGroup::Add(Toggle& toggle) {
  if (toggle.group.Get() == this) return;
  if (toggle.group) std::erase(toggle.group->toggles, Weak(&toggle));
  std::erase_if(toggles, [](const auto& other) { return !other; });  // has ended
  toggles.push_back(&toggle);
  toggle.group = this;
}

void Slider::Set(float newValue) {
  const float validValue = newValue > 0 ? std::min(newValue, 1.0f) : 0;
  const float oldValue = std::exchange(SliderState::value, validValue);
  if (oldValue != validValue) CallIfSet(onValueChanged, validValue);
}

void Slider::OnDrag(const PointerEvent& event) {
  const Rectangle* const widget = GetNode().Get<Rectangle>();
  const float width = widget ? widget->Size().x : 0;
  if (width > 0) Set(value + event.delta.x / width);
}

// Returns the length of the first character in units of UTF-16. A picture, such as "<sprite=12>", is one character.
static std::size_t FirstCharacterLength(std::u16string_view text) {
  if (const std::size_t pictureLength = PictureTagLength(text)) return pictureLength;
  return text.size() > 1 && IsHighSurrogate(text[0]) ? 2 : 1;
}

static int CountCharacters(std::u16string_view text) {
  int count = 0;
  for (; !text.empty(); ++count) text.remove_prefix(FirstCharacterLength(text));
  return count;
}

void InputField::Set(std::string newText) {
  std::u16string newUnits = ToUtf16(newText);
  if (characterLimit > 0 && int(newUnits.size()) > characterLimit) {
    newUnits.resize(std::size_t(characterLimit));
    if (IsHighSurrogate(newUnits.back())) newUnits.pop_back();  // without its other half, it isn't a character
    newText = ToUtf8(newUnits);
  }
  const int charactersBehindCaret = std::max(CountCharacters(ToUtf16(text)) - caretPosition, 0);
  caretPosition = std::max(CountCharacters(newUnits) - charactersBehindCaret, 0);

  const std::string oldText = std::exchange(InputFieldState::text, newText);
  if (oldText == newText) return;
  if (textComponent) {
    textComponent->text = isPassword ? std::string(newUnits.size(), '*') : EscapeTags(text);
    if (Rectangle* const shownText = textComponent->GetNode().Get<Rectangle>()) {
      shownText->SetSize({shownText->Size().x, textComponent->PreferredHeight()});
    }
  }
  CallIfSet(onValueChanged, newText);
}

void InputField::Insert(std::string_view piece) {
  const std::u16string oldUnits = ToUtf16(text), newUnits = ToUtf16(piece);
  if (characterLimit > 0 && int(oldUnits.size() + newUnits.size()) > characterLimit) return;
  std::size_t caret = 0;  // caretPosition, in units of UTF-16
  for (int i = 0; i < caretPosition && caret < oldUnits.size(); ++i) {
    caret += FirstCharacterLength(std::u16string_view(oldUnits).substr(caret));
  }
  Set(ToUtf8(oldUnits.substr(0, caret) + newUnits + oldUnits.substr(caret)));
}

bool InputField::IsSelected() const { return Input::selectedField.Get() == this; }

void InputField::Select() {
  if (!interactable || IsSelected()) return;
  if (Input::selectedField) Input::selectedField->Deselect();
  Input::selectedField = this;
  OnSelect();
  CallIfSet(onSelect, text);
}

void InputField::Deselect(bool submit) {
  if (!IsSelected()) return;
  Input::selectedField = {};
  if (submit) CallIfSet(onSubmit, text);
  CallIfSet(onEndEdit, text);
  OnDeselect();
}

bool InputField::OnPointerClick(const PointerEvent&) {
  Select();
  return eventConsumed;
}

static Rectangle* FindList(const Node& parent) {
  for (const auto& child : parent.Children()) {
    if (child->Get<LayoutGroup>()) return child->Get<Rectangle>();
  }
  return nullptr;
}

Rectangle* ScrollRect::Content() const {
  if (Rectangle* const list = FindList(GetNode())) return list;
  for (const auto& frame : GetNode().Children()) {
    if (Rectangle* const list = FindList(*frame)) return list;
  }
  return nullptr;
}

Vector2 ScrollRect::ScrollRange() const {
  const Rectangle* const window = GetNode().Get<Rectangle>();
  const Vector2 difference = window && Content() ? Content()->Size() - window->Size() : Vector2();
  return {std::max(difference.x, 0.f), std::max(difference.y, 0.f)};
}

Vector2 ScrollRect::ScrollOffset() const {
  const Rectangle *const content = Content(), *const window = GetNode().Get<Rectangle>();
  if (!content || !window) return {};
  // The upper left corners of both, relative to the pivot of the window.
  Vector2 pivot = content->Anchor() + content->AnchoredPosition();
  const Node* const parent = content->GetNode().Parent();
  const Rectangle* const frame = parent == &GetNode() ? nullptr : parent->Get<Rectangle>();
  if (frame) pivot = pivot + frame->Anchor() + frame->AnchoredPosition();
  const Vector2 contentCorner = pivot + content->Size() * Vector2{-content->pivot.x, 1 - content->pivot.y};
  const Vector2 windowCorner = window->Size() * Vector2{-window->pivot.x, 1 - window->pivot.y};
  return {windowCorner.x - contentCorner.x, contentCorner.y - windowCorner.y};
}

void ScrollRect::ScrollTo(Vector2 offset) {
  Rectangle* const content = Content();
  if (!content) return;
  const Vector2 range = ScrollRange();
  const Vector2 validOffset{std::clamp(offset.x, 0.f, range.x), std::clamp(offset.y, 0.f, range.y)};
  const Vector2 change = validOffset - ScrollOffset();
  const Vector2 move{horizontal ? -change.x : 0, vertical ? change.y : 0};  // a larger offset moves it left and up
  if (move == Vector2()) return;
  content->SetAnchoredPosition(content->AnchoredPosition() + move);
  if (!onValueChanged) return;
  Engine::CallInNextFrame([self = Weak(this)] {
    if (self) CallIfSet(self->onValueChanged, self->Position());
  });
}

Vector2 ScrollRect::Position() const {
  const Vector2 range = ScrollRange(), offset = ScrollOffset();
  return {range.x > 0 ? offset.x / range.x : 0, range.y > 0 ? 1 - offset.y / range.y : 1};
}

void ScrollRect::Set(Vector2 position) { ScrollTo(ScrollRange() * Vector2{position.x, 1 - position.y}); }
void ScrollRect::OnDrag(const PointerEvent& event) {
  ScrollTo(ScrollOffset() + Vector2{-event.delta.x, event.delta.y});
}

// --- lists

static std::vector<Rectangle*> VisibleCells(const LayoutGroup& group) {
  std::vector<Rectangle*> cells;
  for (const auto& child : group.GetNode().Children()) {
    if (Rectangle* const cell = child->IsActive() ? child->Get<Rectangle>() : nullptr) cells.push_back(cell);
  }
  return cells;
}

// Moves a cell. `corner` is its upper left corner, relative to that of the group. y counts downward.
static void PlaceCell(Rectangle& cell, Vector2 corner) {
  const Vector2 size = cell.Size();
  cell.anchorMin = cell.anchorMax = {0, 1};  // the upper left corner of the group
  cell.sizeDelta = size;
  cell.SetAnchoredPosition({corner.x + size.x * cell.pivot.x, -corner.y - size.y * (1 - cell.pivot.y)});
}

// Places the cells, and returns the size that the group needs for them, with the free space at its sides.
static Vector2 LayOutGrid(const LayoutGroup& group) {
  const Vector2 padding{group.left + group.right, group.top + group.bottom};
  const auto cells = VisibleCells(group);
  if (cells.empty()) return padding;

  const Rectangle* const widget = group.GetNode().Get<Rectangle>();
  const Vector2 room = (widget ? widget->Size() : Vector2()) - padding;
  const Vector2 step = group.cellSize + group.spacing;  // from one cell to the next
  const int fittingColumns = step.x > 0 ? std::max(1, int((room.x + group.spacing.x) / step.x)) : 1;
  const int count = int(cells.size()), columns = std::min(group.columns > 0 ? group.columns : fittingColumns, count);
  const int rows = (count + columns - 1) / columns;  // rounded up
  const Vector2 gridSize = step * Vector2{float(columns), float(rows)} - group.spacing;

  // If there is more room than the grid needs, childAlignment decides how much of the rest is on the left of the grid
  // and above it: 0, a half or all. The values of TextAnchor go row by row, with three in each row.
  const int alignmentColumn = int(group.childAlignment) % 3, alignmentRow = int(group.childAlignment) / 3;
  const Vector2 restShares{float(alignmentColumn) / 2, float(alignmentRow) / 2};
  const Vector2 rest{std::max(room.x - gridSize.x, 0.f), std::max(room.y - gridSize.y, 0.f)};
  const Vector2 gridCorner = Vector2{group.left, group.top} + rest * restShares;

  for (int i = 0; i < count; ++i) {
    const int column = i % columns, row = i / columns;
    Rectangle& cell = *cells[std::size_t(i)];
    cell.SetSize(group.cellSize);
    PlaceCell(cell, gridCorner + step * Vector2{float(column), float(row)});
  }
  return gridSize + padding;
}

// The same for a row (LayoutAxis::Horizontal) or a column (Vertical), whose cells keep their sizes.
static Vector2 LayOutRow(const LayoutGroup& group) {
  Vector2 corner{group.left, group.top};  // of the next cell
  Vector2 neededSize;
  for (Rectangle* const cell : VisibleCells(group)) {
    PlaceCell(*cell, corner);
    const Vector2 size = cell->Size();
    neededSize = {std::max(neededSize.x, corner.x + size.x + group.right),
                  std::max(neededSize.y, corner.y + size.y + group.bottom)};
    if (group.axis == LayoutAxis::Horizontal)
      corner.x += size.x + group.spacing.x;
    else
      corner.y += size.y + group.spacing.y;
  }
  return neededSize;
}

// Text::text is a plain member. So a change of it can only be noticed by comparing.
void ContentSizeFitter::LateUpdate() {
  const Text* const text = GetNode().Get<Text>();
  if (text && text->text != text->lastFitted) GetNode().RequestLayout();
}

void Node::LayOut() {
  if (!active || !std::exchange(needsLayout, false)) return;

  // The nodes below come first, since their sizes decide how much room this node needs. If this node is a ScrollRect,
  // the size of its content may change. The player still sees the same part of it afterwards.
  ScrollRect* const scrollRect = isList ? Get<ScrollRect>() : nullptr;
  const Vector2 scrollOffset = scrollRect ? scrollRect->ScrollOffset() : Vector2();
  for (const auto& child : children) child->LayOut();
  if (scrollRect) scrollRect->ScrollTo(scrollOffset);
  if (!isList) return;

  const LayoutGroup* const group = Get<LayoutGroup>();
  Vector2 contentSize;
  if (group) contentSize = group->axis == LayoutAxis::Grid ? LayOutGrid(*group) : LayOutRow(*group);

  Text* const text = Get<Text>();
  if (text) text->lastFitted = text->text;
  if (!rectangle) return;

  // Does the size of this node follow its text or its cells? That needs a ContentSizeFitter, or a ScrollRect above.
  const ContentSizeFitter* const fitter = Get<ContentSizeFitter>();
  const ScrollRect* scrollRectAbove = group && parent ? parent->Get<ScrollRect>() : nullptr;
  if (group && parent && parent->parent && !scrollRectAbove) {  // there may be a frame between them
    const ScrollRect* const outer = parent->parent->Get<ScrollRect>();
    if (outer && outer->Content() == rectangle) scrollRectAbove = outer;
  }
  const bool fitsWidth = fitter ? fitter->horizontal : scrollRectAbove && scrollRectAbove->horizontal;
  const bool fitsHeight = fitter ? fitter->vertical : scrollRectAbove && scrollRectAbove->vertical;
  if (fitsWidth) {
    rectangle->SetSize({std::max(contentSize.x, text ? text->PreferredWidth() : 0), rectangle->Size().y});
  }
  if (fitsHeight) {
    rectangle->SetSize({rectangle->Size().x, std::max(contentSize.y, text ? text->PreferredHeight() : 0)});
  }
}

// --- labels

Text& LabelOf(Node& node) {
  if (Text* const own = node.Get<Text>()) return *own;
  Node* const child = node.FindChild("Text");
  constexpr bool inactiveToo = true;
  const auto texts = child ? std::vector<Text*>() : node.GetAllBelow<Text>(inactiveToo);
  if (!texts.empty()) return *texts.front();
  Node& labelNode = child ? *child : Node::Create("Text", &node);
  Text* const label = labelNode.Get<Text>();
  return label ? *label : labelNode.Add<Text>();
}

void SetLabel(Node& node, std::string text) {
  if (InputField* const field = node.Get<InputField>())
    field->placeholder = std::move(text);
  else
    LabelOf(node).text = std::move(text);
}
