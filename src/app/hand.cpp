#include "app/hand.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "battle/entity/player.h"
#include "platform/engine/input.h"
#include "platform/engine/widgets.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "view/base_entity_view.h"
#include "view/controls/skill_btns.h"
#include "view/marl_game_view_mgr.h"

namespace {

struct ScreenText {
  std::string text;
  Node* node;
};

// Front to back: the last child is in front of its siblings, and children are in front of their parent.
void AddTextsBelow(const std::vector<Ref<Node>>& nodes, std::vector<ScreenText>& readings) {
  for (auto node = nodes.rbegin(); node != nodes.rend(); ++node) {
    if (!(*node)->IsActive()) continue;
    AddTextsBelow((*node)->Children(), readings);
    // A field with a textComponent shows its text there, and so it is read as a Text.
    if (const InputField* const field = (*node)->Get<InputField>()) {
      if (!field->text.empty() && !field->isPassword && !field->textComponent)
        readings.push_back({field->text, node->Get()});
      if (field->text.empty()) readings.push_back({field->placeholder, node->Get()});
    }
    const Text* const text = (*node)->Get<Text>();
    if (text && text->IsEnabled() && !text->text.empty()) readings.push_back({StripTags(text->text), node->Get()});
  }
}

std::vector<ScreenText> CollectTexts(const std::vector<Ref<Node>>& nodes = Node::Roots()) {
  std::vector<ScreenText> readings;
  AddTextsBelow(nodes, readings);
  return readings;
}

std::string JoinTexts(const std::vector<ScreenText>& readings) {
  std::string all;
  for (const ScreenText& reading : readings) all += " " + reading.text;
  return all;
}

// The depth in the scene of the closest node that holds both. -1: they are in two lines of the same list. The lines of
// a list are copies of one node, so they have the same name.
int CommonParentDepth(const Node& a, const Node& b) {
  const auto wayTo = [](const Node& node) {
    std::vector<const Node*> way;
    for (const Node* at = &node; at; at = at->Parent()) way.insert(way.begin(), at);
    return way;
  };
  const auto toA = wayTo(a), toB = wayTo(b);
  const auto [inA, inB] = std::ranges::mismatch(toA, toB);
  if (inA != toA.end() && inB != toB.end() && (*inA)->name == (*inB)->name) return -1;
  return int(inA - toA.begin());
}

}  // namespace

std::vector<std::string> Hand::ReadScreen() const {
  std::vector<std::string> texts;
  for (ScreenText& reading : CollectTexts()) texts.push_back(std::move(reading.text));
  return texts;
}

Node& Hand::Find(std::string_view text, std::string_view inLine) const {
  const auto readings = CollectTexts();
  Node* found = nullptr;
  int deepest = 0;
  for (const ScreenText& reading : readings) {
    if (reading.text != text) continue;
    if (inLine.empty()) return *reading.node;
    for (const ScreenText& other : readings) {
      const int depth = other.text == inLine ? CommonParentDepth(*reading.node, *other.node) : -1;
      if (depth > deepest) deepest = depth, found = reading.node;
    }
  }
  if (found) return *found;
  std::string failure = "nothing reads " + std::string(text);
  if (!inLine.empty()) failure += " beside " + std::string(inLine);
  throw Failure(failure + ", only:" + JoinTexts(readings));
}

void Hand::PutFinger(Node& thing, Vector2 at) {
  const std::string name = thing.name;  // the press may remove the node
  pressedNode = &thing;
  Input::PointerDown(thing, position = at, finger);
  nextFrame();
  const Node* const under = Input::PointerTarget(finger);
  if (under && under == pressedNode.Get()) return;
  // Something covers the node. Tell which window, with its texts.
  const Node* window = under;
  while (window && window->Parent() && window->Parent()->Parent()) window = window->Parent();
  const std::string front = window ? window->name + ":" + JoinTexts(CollectTexts(window->Children())) : "";
  LiftFinger();  // may close that window, so its texts were read before
  throw Failure(name + " lies behind " + front);
}

void Hand::MoveFinger(Vector2 by, Node* over) {
  constexpr int steps = 4;
  const Weak<Node> last(over ? over : pressedNode.Get());
  for (int i = 1; i <= steps; ++i) {
    Input::PointerMove((i == steps ? last : pressedNode).Get(), position + by * (float(i) / steps), finger);
    nextFrame();
  }
  position = position + by;
}

// Also waits for the click, which a button raises in the second frame after it was released.
void Hand::LiftFinger() {
  Input::PointerUp(finger);
  for (int i = 0; i < 4; ++i) nextFrame();
}

void Hand::Press(std::string_view text, std::string_view inLine) { Press(Find(text, inLine)); }
void Hand::Press(Node& thing) { Hold(thing, 0); }

void Hand::Hold(Node& thing, int frames) {
  PutFinger(thing);
  for (; frames > 0; --frames) nextFrame();
  LiftFinger();
}

void Hand::Drag(Node& thing, Vector2 by, Node* over) {
  PutFinger(thing);
  MoveFinger(by, over);
  LiftFinger();
}

// The label is a text in the field, such as its placeholder, or a text near the field. Of several fields near the text,
// the next one behind it is meant.
void Hand::Type(std::string_view label, std::string_view text) {
  const Node& reading = Find(label);
  for (const Node* node = &reading; node; node = node->Parent()) {
    const auto fields = node->GetAllBelow<InputField>();
    if (fields.empty()) continue;
    const auto things = node->GetAllBelow<Component>();
    auto thing = std::ranges::find(things, &reading, [](const Component* one) { return &one->GetNode(); });
    while (thing != things.end() && !dynamic_cast<InputField*>(*thing)) ++thing;
    const Weak<InputField> field(thing == things.end() ? fields.back() : dynamic_cast<InputField*>(*thing));
    Press(field->GetNode());
    if (!field->IsSelected()) throw Failure("nothing can be typed into " + std::string(label));
    field->Set("");
    const std::u16string characters = ToUtf16(text);  // typed one by one
    for (std::size_t i = 0, length = 1; i < characters.size(); i += length) {
      length = (characters[i] & 0xFC00) == 0xD800 ? 2 : 1;  // 2: a surrogate pair
      field->Insert(ToUtf8(characters.substr(i, length)));
    }
    field->Deselect(true);
    return nextFrame();
  }
  throw Failure("there is no field at " + std::string(label));
}

void Hand::WalkTo(Vector3 place) {
  Walk([place] { return place; });
}

// to: called in each frame, because the goal may move.
void Hand::Walk(const std::function<Vector3()>& to) {
  const MarlGameViewMgr& views = MarlGameViewMgr::Get();
  if (!views.OwnHeroView()) throw Failure("there is no hero to walk");
  constexpr int patience = 20;  // frames without coming closer
  float closest = std::numeric_limits<float>::max();
  for (int idle = 0; views.OwnHeroView() && idle < patience; ++idle) {  // the hero is gone if the run ends meanwhile
    const Vector3 way = to() - views.OwnHeroView()->GetNode().WorldTransform().position;
    const Vector3 heading = Vector3{way.x, 0, way.z}.Normalized();
    const float distance = std::hypot(way.x, way.z);
    if (distance < closest - 0.01f) closest = distance, idle = 0;
    if (distance < 0.2f) break;
    Input::axes["Horizontal"] = heading.x;
    Input::axes["Vertical"] = heading.z;
    nextFrame();
  }
  Input::axes.clear();
  nextFrame();
}

// The context button belongs to the thing that is nearest to the hero.
void Hand::Use(const Node& thing) {
  Walk([there = Weak<Node>(const_cast<Node*>(&thing))] { return there->WorldTransform().position; });
  PressContextButton();
}

void Hand::PressContextButton() {
  const Weak<SkillBtns>& buttons = MarlGameViewMgr::Get().SkillButtons;
  if (!buttons) throw Failure("no window has the hero's buttons");
  const SkillBtn& button = (*buttons)[SkillBtns::Interaction];
  if (button.State == SkillBtnState::eNull) throw Failure("the hero can do nothing where he stands");
  Press(button.GetNode());
}
