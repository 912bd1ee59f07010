#include "platform/engine/widgets.h"

#include <algorithm>
#include <cmath>

#include "platform/engine/input.h"
#include "platform/engine/tween.h"
#include "platform/text.h"

// --- places

Vector2 Rectangle::Size() const {
  const Node* const outer = GetNode().Parent();
  const Rectangle* const around = outer ? outer->Get<Rectangle>() : nullptr;
  return (around ? around->Size() : Vector2()) * (anchorMax - anchorMin) + sizeDelta;
}

void Rectangle::SetSize(Vector2 size) { sizeDelta = sizeDelta + size - Size(); }

void Rectangle::SetOffsets(Vector2 min, Vector2 max) {
  sizeDelta = max - min;
  anchoredPosition = min + sizeDelta * pivot;
}

// --- what one sees

void CrossFade(Component& owner, Color& tint, Color target, double seconds, Weak<Tween>& running) {
  if (running) running->Kill();
  const auto get = [&tint] { return tint; };
  const auto set = [&tint](Color now) { tint = now; };
  running = &Tween::Start(&owner).Unscaled().To<Color>(get, target, seconds, set, Ease::Linear);
}

std::string WithoutTags(std::string_view text) {
  std::string plain;
  while (!text.empty()) {
    const std::size_t begin = text.find('<'), end = text.find('>', begin);
    if (end == text.npos) break;
    plain += text.substr(0, begin);
    text.remove_prefix(end + 1);
  }
  return plain += text;
}

float TextWidth(std::string_view text, int fontSize) {
  int widest = 0;  // in halves of a sign
  const std::string plain = WithoutTags(text);
  for (const std::string_view line : Split(plain, '\n')) {
    int width = 0;
    for (const char16_t sign : ToUtf16(line)) width += sign > 0xFF ? 2 : 1;
    widest = std::max(widest, width);
  }
  return float(widest * fontSize) / 2;
}

float Text::PreferredWidth() const { return TextWidth(text, fontSize); }
float Text::PreferredHeight() const { return float((std::ranges::count(text, '\n') + 1) * fontSize); }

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

void InputField::Set(std::string wanted) {
  if (const std::u16string signs = ToUtf16(wanted); characterLimit > 0 && int(signs.size()) > characterLimit) {
    std::u16string_view kept = std::u16string_view(signs).substr(0, std::size_t(characterLimit));
    if ((kept.back() & 0xFC00) == 0xD800) kept.remove_suffix(1);  // half a sign
    wanted = ToUtf8(kept);
  }
  caretPosition = int(ToUtf16(wanted).size());
  if (std::exchange(InputFieldState::text, wanted) != wanted) Tell(onValueChanged, wanted);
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

void ScrollRect::OnDrag(const PointerEvent& event) {
  const Rectangle* const place = GetNode().Get<Rectangle>();
  const Vector2 size = place ? place->Size() : Vector2();
  const auto moved = [](float now, float by, float length) {
    return length > 0 ? std::clamp(now - by / length, 0.f, 1.f) : now;
  };
  const Vector2 before = position;
  if (horizontal) position.x = moved(position.x, event.delta.x, size.x);
  if (vertical) position.y = moved(position.y, event.delta.y, size.y);
  if (position != before) Tell(onValueChanged, position);
}

// --- what lies side by side

// The inner ones first: their size decides how much room the outer ones need.
void ForceRebuildLayout(Node& node) {
  for (const auto& child : node.Children()) {
    if (child->Active()) ForceRebuildLayout(*child);
  }
  Vector2 content;
  if (const Text* const text = node.Get<Text>()) content = {text->PreferredWidth(), text->PreferredHeight()};
  if (const LayoutGroup* const group = node.Get<LayoutGroup>()) {
    const Rectangle* const place = node.Get<Rectangle>();
    const float width = place ? place->Size().x - group->left - group->right : 0;
    const float step = group->cellSize.x + group->spacing.x;
    const int fitting = step > 0 ? std::max(1, int((width + group->spacing.x) / step)) : 1;
    const int columns = group->columns > 0 ? group->columns : fitting;
    Vector2 at{group->left, group->top};
    int count = 0;
    for (const auto& child : node.Children()) {
      Rectangle* const cell = child->Active() ? child->Get<Rectangle>() : nullptr;
      if (!cell) continue;
      if (group->axis == LayoutAxis::Grid) {
        cell->SetSize(group->cellSize);
        at = {group->left + float(count % columns) * step,
              group->top + float(count / columns) * (group->cellSize.y + group->spacing.y)};
      }
      const Vector2 size = cell->Size();
      cell->anchorMin = cell->anchorMax = {0, 1};
      cell->sizeDelta = size;
      cell->anchoredPosition = {at.x + size.x * cell->pivot.x, -at.y - size.y * (1 - cell->pivot.y)};
      content = {std::max(content.x, at.x + size.x + group->right), std::max(content.y, at.y + size.y + group->bottom)};
      if (group->axis == LayoutAxis::Horizontal) at.x += size.x + group->spacing.x;
      if (group->axis == LayoutAxis::Vertical) at.y += size.y + group->spacing.y;
      ++count;
    }
  }
  const ContentSizeFitter* const fitter = node.Get<ContentSizeFitter>();
  Rectangle* const place = node.Get<Rectangle>();
  if (!fitter || !place) return;
  const Vector2 size = place->Size();
  place->SetSize({fitter->horizontal ? content.x : size.x, fitter->vertical ? content.y : size.y});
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
