#include "app/hand.h"

#include <algorithm>

#include "platform/engine/input.h"
#include "platform/engine/widgets.h"
#include "platform/failure.h"

namespace {

struct Reading {
  std::string text;
  Node* node;
};

void ReadBelow(const std::vector<Ref<Node>>& nodes, std::vector<Reading>& readings) {
  for (auto node = nodes.rbegin(); node != nodes.rend(); ++node) {
    if (!(*node)->Active()) continue;
    ReadBelow((*node)->Children(), readings);
    if (const InputField* const field = (*node)->Get<InputField>()) {
      if (!field->text.empty() && !field->isPassword) readings.push_back({field->text, node->Get()});
      if (field->text.empty()) readings.push_back({field->placeholder, node->Get()});
    }
    const Text* const text = (*node)->Get<Text>();
    if (text && text->Enabled() && !text->text.empty()) readings.push_back({WithoutTags(text->text), node->Get()});
  }
}

std::vector<Reading> ReadAll() {
  std::vector<Reading> readings;
  ReadBelow(Node::Roots(), readings);
  return readings;
}

[[noreturn]] void FailToFind(std::string_view what) {
  std::string text = "nothing reads " + std::string(what) + ", only:";
  for (const Reading& reading : ReadAll()) text += " " + reading.text;
  throw Failure(text);
}

Node& FindText(std::string_view text) {
  const auto readings = ReadAll();
  const auto found = std::ranges::find(readings, text, &Reading::text);
  if (found == readings.end()) FailToFind(text);
  return *found->node;
}

}  // namespace

std::vector<std::string> Hand::Read() const {
  std::vector<std::string> texts;
  for (Reading& reading : ReadAll()) texts.push_back(std::move(reading.text));
  return texts;
}

void Hand::Put(Node& thing) {
  Input::PointerDown(thing);
  nextFrame();
  const Node* const under = Input::UnderPointer();
  if (under == &thing) return;
  Lift();
  std::string window;
  for (const Node* node = under; node && node->Parent(); node = node->Parent()) window = node->name;
  throw Failure(thing.name + " lies behind " + window);
}

// A button clicks in the second frame after it is let go.
void Hand::Lift() {
  Input::PointerUp();
  for (int i = 0; i < 4; ++i) nextFrame();
}

void Hand::Press(std::string_view text) { Press(FindText(text)); }
void Hand::Press(Node& thing) { Hold(thing, 0); }

void Hand::Hold(Node& thing, int frames) {
  Put(thing);
  for (; frames > 0; --frames) nextFrame();
  Lift();
}

void Hand::Drag(Node& thing, Vector2 by, Node* over) {
  Put(thing);
  constexpr int steps = 4;
  for (int i = 1; i <= steps; ++i) {
    Input::PointerMove(i == steps && over ? over : &thing, by * (float(i) / steps));
    nextFrame();
  }
  Lift();
}

// The field itself reads so, or it is the closest one to a text that does: of several side by side the next one.
void Hand::Type(std::string_view label, std::string text) {
  const Node& reading = FindText(label);
  for (const Node* node = &reading; node; node = node->Parent()) {
    const auto fields = node->Below<InputField>();
    if (fields.empty()) continue;
    const auto things = node->Below<Component>();
    auto thing = std::ranges::find(things, &reading, [](const Component* one) { return &one->GetNode(); });
    while (thing != things.end() && !dynamic_cast<InputField*>(*thing)) ++thing;
    InputField& field = thing == things.end() ? *fields.back() : dynamic_cast<InputField&>(**thing);
    Press(field.GetNode());
    if (!field.IsSelected()) throw Failure("nothing can be typed into " + std::string(label));
    field.Set(std::move(text));
    field.Deselect(true);
    return nextFrame();
  }
  throw Failure("there is no field at " + std::string(label));
}
