#include "platform/engine/widgets.h"

#include <algorithm>
#include <cmath>

#include "platform/engine/engine.h"
#include "platform/engine/input.h"
#include "platform/engine/tween.h"
#include "platform/text.h"

// --- places

Vector2 Rectangle::Size() const {
  const Node* const outer = GetNode().Parent();
  const Rectangle* const around = outer ? outer->Get<Rectangle>() : nullptr;
  return (around ? around->Size() : Vector2()) * (anchorMax - anchorMin) + sizeDelta;
}

Vector2 Rectangle::Anchor() const {
  const Node* const outer = GetNode().Parent();
  const Rectangle* const around = outer ? outer->Get<Rectangle>() : nullptr;
  return around ? (anchorMin + (anchorMax - anchorMin) * pivot - around->pivot) * around->Size() : Vector2();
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

// --- what one sees

void CrossFade(Component& owner, Color& tint, Color target, double seconds, Weak<Tween>& running) {
  if (running) running->Kill();
  const auto get = [&tint] { return tint; };
  const auto set = [&tint](Color now) { tint = now; };
  running = &Tween::Start(&owner).Unscaled().To<Color>(get, target, seconds, set, Ease::Linear);
}

// Nobody sees it, and behind a "<" no tag begins with it.
static constexpr std::string_view joiner = "\u2060";

std::string WithoutTags(std::string_view text) {
  std::string plain;
  while (!text.empty()) {
    const std::size_t begin = text.find('<');
    const bool isSign = begin != text.npos && text.substr(begin + 1).starts_with(joiner);
    const std::size_t end = isSign ? begin + joiner.size() : text.find('>', begin);
    if (end == text.npos) break;
    plain += text.substr(0, isSign ? begin + 1 : begin);
    text.remove_prefix(end + 1);
  }
  return plain += text;
}

// "<sprite=12>", the only tag that players write. 0: none begins here.
template <class Text>
static std::size_t LengthOfPicture(Text text) {
  constexpr std::string_view picture = "<sprite=00>";
  const auto fits = [](char wanted, auto sign) { return wanted == '0' ? sign >= '0' && sign <= '9' : sign == wanted; };
  return std::ranges::equal(picture, text.substr(0, picture.size()), fits) ? picture.size() : 0;
}

std::string AsWritten(std::string_view text) {
  std::string shown;
  while (!text.empty()) {
    const std::size_t picture = LengthOfPicture(text), length = std::max<std::size_t>(picture, 1);
    shown += text.substr(0, length);
    if (picture == 0 && text.front() == '<') shown += joiner;
    text.remove_prefix(length);
  }
  return shown;
}

static bool IsSecondHalf(char16_t unit) { return (unit & 0xFC00) == 0xDC00; }  // of a sign that needs two units
static int HalvesOf(char16_t sign) { return IsSecondHalf(sign) ? 0 : sign > 0xFF ? 2 : 1; }

float TextWidth(std::string_view text, int fontSize) {
  int widest = 0;  // in halves of a sign
  const std::string plain = WithoutTags(text);
  for (const std::string_view line : Split(plain, '\n')) {
    int width = 0;
    for (const char16_t sign : ToUtf16(line)) width += HalvesOf(sign);
    widest = std::max(widest, width);
  }
  return float(widest * fontSize) / 2;
}

float Text::PreferredWidth() const { return TextWidth(text, fontSize); }
float Text::PreferredHeight() const { return float(int(Lines().size()) * fontSize); }

// A space that ends a line takes no room in it.
static void Wrap(std::u16string_view rest, int halves, std::vector<std::string>& lines) {
  while (true) {
    std::size_t end = 0, lastBreak = 0;
    for (int width = 0; end < rest.size(); ++end) {
      const char16_t sign = rest[end];
      width += HalvesOf(sign);
      if (width > halves && sign != u' ') break;
      if (sign == u' ' || HalvesOf(sign) != 1) lastBreak = end + 1;
    }
    if (end == rest.size()) return lines.push_back(ToUtf8(rest));
    if (HalvesOf(rest[end]) == 2) lastBreak = end;
    std::size_t length = std::max<std::size_t>(lastBreak > 0 ? lastBreak : end, 1);
    if (length < rest.size() && IsSecondHalf(rest[length])) ++length;
    std::u16string_view line = rest.substr(0, length);
    while (line.ends_with(u' ')) line.remove_suffix(1);
    lines.push_back(ToUtf8(line));
    rest.remove_prefix(length);
    if (rest.empty()) return;
  }
}

std::vector<std::string> Text::Lines() const {
  const std::string plain = WithoutTags(text);
  const Rectangle* const place = wraps && fontSize > 0 ? GetNode().Get<Rectangle>() : nullptr;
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

// --- what one touches. Callbacks are copied before they are called: they may set another one.

template <class... Args>
static void Tell(const std::function<void(Args...)> callback, std::type_identity_t<Args>... args) {
  if (callback) callback(args...);
}

bool Button::OnPointerClick(const PointerEvent&) {
  if (interactable) Tell(onClick);
  return true;
}

void Toggle::Set(bool on) {
  if (std::exchange(ToggleState::isOn, on) == on) return;
  if (on && group) {
    for (const auto& other : std::vector(group->toggles)) {
      if (other && other.Get() != this) other->Set(false);
    }
  }
  Tell(onValueChanged, on);
}

bool Toggle::OnPointerClick(const PointerEvent&) {
  if (interactable && !(isOn && group && !group->allowSwitchOff)) Set(!isOn);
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
  if (wholeNumbers) wanted = std::round(wanted);
  const float cut = wanted > minValue ? std::min(wanted, maxValue) : minValue;
  if (std::exchange(SliderState::value, cut) != cut) Tell(onValueChanged, cut);
}

void Slider::OnDrag(const PointerEvent& event) {
  const Rectangle* const place = GetNode().Get<Rectangle>();
  const float width = place ? place->Size().x : 0;
  if (width > 0) Set(value + event.delta.x / width * (maxValue - minValue));
}

static Weak<InputField> selected;

static std::size_t LengthOfSign(std::u16string_view text) {
  if (const std::size_t picture = LengthOfPicture(text)) return picture;
  return text.size() > 1 && (text[0] & 0xFC00) == 0xD800 ? 2 : 1;
}

static int CountSigns(std::u16string_view text) {
  int count = 0;
  for (; !text.empty(); ++count) text.remove_prefix(LengthOfSign(text));
  return count;
}

void InputField::Set(std::string wanted) {
  std::u16string signs = ToUtf16(wanted);
  if (characterLimit > 0 && int(signs.size()) > characterLimit) {
    signs.resize(std::size_t(characterLimit));
    if ((signs.back() & 0xFC00) == 0xD800) signs.pop_back();  // half a sign
    wanted = ToUtf8(signs);
  }
  const int behindCaret = std::max(CountSigns(ToUtf16(text)) - caretPosition, 0);
  caretPosition = std::max(CountSigns(signs) - behindCaret, 0);
  if (std::exchange(InputFieldState::text, wanted) == wanted) return;
  if (textComponent) {
    textComponent->text = isPassword ? std::string(signs.size(), '*') : AsWritten(text);
    if (Rectangle* const place = textComponent->GetNode().Get<Rectangle>()) {
      place->SetSize({place->Size().x, textComponent->PreferredHeight()});
    }
  }
  Tell(onValueChanged, wanted);
}

void InputField::Insert(std::string_view piece) {
  const std::u16string before = ToUtf16(text), added = ToUtf16(piece);
  if (characterLimit > 0 && int(before.size() + added.size()) > characterLimit) return;
  std::size_t at = 0;
  for (int i = 0; i < caretPosition && at < before.size(); ++i)
    at += LengthOfSign(std::u16string_view(before).substr(at));
  Set(ToUtf8(before.substr(0, at) + added + before.substr(at)));
}

bool InputField::IsSelected() const { return selected.Get() == this; }

void InputField::Select() {
  if (!interactable || IsSelected()) return;
  if (selected) selected->Deselect();
  selected = this;
  OnSelect();
  Tell(onSelect, text);
}

void InputField::Deselect(bool submit) {
  if (!IsSelected()) return;
  selected = {};
  if (submit) Tell(onSubmit, text);
  Tell(onEndEdit, text);
  OnDeselect();
  Tell(onDeselect, text);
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

Vector2 ScrollRect::Hidden() const {
  const Rectangle* const place = GetNode().Get<Rectangle>();
  const Vector2 more = place && Content() ? Content()->Size() - place->Size() : Vector2();
  return {std::max(more.x, 0.f), std::max(more.y, 0.f)};
}

Vector2 ScrollRect::Moved() const {
  const Rectangle *const content = Content(), *const place = GetNode().Get<Rectangle>();
  if (!content || !place) return {};
  const Vector2 pivot = content->Anchor() + content->AnchoredPosition(), size = content->Size();
  return {size.x * content->pivot.x - pivot.x - place->Size().x * place->pivot.x,
          size.y * (1 - content->pivot.y) + pivot.y - place->Size().y * (1 - place->pivot.y)};
}

void ScrollRect::MoveTo(Vector2 wanted) {
  Rectangle* const content = Content();
  if (!content) return;
  const Vector2 hidden = Hidden();
  const Vector2 way = Vector2{std::clamp(wanted.x, 0.f, hidden.x), std::clamp(wanted.y, 0.f, hidden.y)} - Moved();
  const Vector2 step{horizontal ? -way.x : 0, vertical ? way.y : 0};
  if (step == Vector2()) return;
  content->SetAnchoredPosition(content->AnchoredPosition() + step);
  if (!onValueChanged) return;
  Engine::NextFrame([self = Weak(this)] {
    if (self) Tell(self->onValueChanged, self->Position());
  });
}

Vector2 ScrollRect::Position() const {
  const Vector2 hidden = Hidden(), moved = Moved();
  return {hidden.x > 0 ? moved.x / hidden.x : 0, hidden.y > 0 ? 1 - moved.y / hidden.y : 1};
}

void ScrollRect::Set(Vector2 position) { MoveTo(Hidden() * Vector2{position.x, 1 - position.y}); }
void ScrollRect::OnDrag(const PointerEvent& event) { MoveTo(Moved() + Vector2{-event.delta.x, event.delta.y}); }

// --- what lies side by side

static std::vector<Rectangle*> CellsOf(const LayoutGroup& group) {
  std::vector<Rectangle*> cells;
  for (const auto& child : group.GetNode().Children()) {
    if (Rectangle* const cell = child->Active() ? child->Get<Rectangle>() : nullptr) cells.push_back(cell);
  }
  return cells;
}

// Its upper left corner, counted down from that of the group.
static void Place(Rectangle& cell, Vector2 corner) {
  const Vector2 size = cell.Size();
  cell.anchorMin = cell.anchorMax = {0, 1};
  cell.sizeDelta = size;
  cell.SetAnchoredPosition({corner.x + size.x * cell.pivot.x, -corner.y - size.y * (1 - cell.pivot.y)});
}

// Each answers how large the group would have to be.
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
  Vector2 at{group.left, group.top}, end;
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

// Who writes a text tells nobody.
void ContentSizeFitter::LateUpdate() {
  const Text* const text = GetNode().Get<Text>();
  if (text && text->text != text->fitted) GetNode().LayOutLater();
}

// The inner ones first: their size decides how much room the outer ones need. A list that was moved stays where it is.
void Node::LayOut() {
  if (!active || !std::exchange(isNoted, false)) return;
  ScrollRect* const list = isList ? Get<ScrollRect>() : nullptr;
  const Vector2 moved = list ? list->Moved() : Vector2();
  for (const auto& child : children) child->LayOut();
  if (list) list->MoveTo(moved);
  if (!isList) return;
  const LayoutGroup* const group = Get<LayoutGroup>();
  const Vector2 content = !group ? Vector2() : group->axis == LayoutAxis::Grid ? LayOutGrid(*group) : LayOutRow(*group);
  Text* const text = Get<Text>();
  if (text) text->fitted = text->text;
  if (!rectangle) return;
  const ContentSizeFitter* const fitter = Get<ContentSizeFitter>();
  const ScrollRect* const scroll = group && parent ? parent->Get<ScrollRect>() : nullptr;
  const bool fitsWidth = fitter ? fitter->horizontal : scroll && scroll->horizontal;  // or there is nothing to scroll
  const bool fitsHeight = fitter ? fitter->vertical : scroll && scroll->vertical;
  if (fitsWidth) rectangle->SetSize({std::max(content.x, text ? text->PreferredWidth() : 0), rectangle->Size().y});
  if (fitsHeight) rectangle->SetSize({rectangle->Size().x, std::max(content.y, text ? text->PreferredHeight() : 0)});
}

// --- texts

void Label(Node& node, std::string text) {
  if (InputField* const field = node.Get<InputField>()) {
    field->placeholder = std::move(text);
    return;
  }
  Text* label = node.Get<Text>();
  if (!label) {
    Node* const child = node.ChildIf("Text");
    Node& below = child ? *child : Node::Create("Text", &node);
    label = child ? child->Get<Text>() : nullptr;
    if (!label) label = &below.Add<Text>();
  }
  label->text = std::move(text);
}
