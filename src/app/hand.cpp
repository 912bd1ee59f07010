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
void AddTextsBelow(const std::vector<Ref<Node>>& nodes, std::vector<ScreenText>& texts) {
  for (auto node = nodes.rbegin(); node != nodes.rend(); ++node) {
    if (!(*node)->IsActive()) continue;
    AddTextsBelow((*node)->Children(), texts);
    // A field with a textComponent shows its text there, and so it is read as a Text.
    if (const InputField* const field = (*node)->Get<InputField>()) {
      if (!field->text.empty() && !field->isPassword && !field->textComponent)
        texts.push_back({field->text, node->Get()});
      if (field->text.empty()) texts.push_back({field->placeholder, node->Get()});
    }
    const Text* const text = (*node)->Get<Text>();
    if (text && text->IsEnabled() && !text->text.empty()) texts.push_back({StripTags(text->text), node->Get()});
  }
}

std::vector<ScreenText> CollectTexts(const std::vector<Ref<Node>>& nodes = Node::Roots()) {
  std::vector<ScreenText> texts;
  AddTextsBelow(nodes, texts);
  return texts;
}

std::string JoinTexts(const std::vector<ScreenText>& texts) {
  std::string joined;
  for (const ScreenText& one : texts) joined += " " + one.text;
  return joined;
}

// The depth in the scene of the closest node that holds both. -1: they are in two lines of the same list. The lines of
// a list are copies of one node, so they have the same name.
int CommonParentDepth(const Node& a, const Node& b) {
  const auto pathFromRoot = [](const Node& node) {
    std::vector<const Node*> path;
    for (const Node* parent = &node; parent; parent = parent->Parent()) path.insert(path.begin(), parent);
    return path;
  };
  const auto pathToA = pathFromRoot(a), pathToB = pathFromRoot(b);
  const auto [nextToA, nextToB] = std::ranges::mismatch(pathToA, pathToB);  // the first nodes that differ
  if (nextToA != pathToA.end() && nextToB != pathToB.end() && (*nextToA)->name == (*nextToB)->name) return -1;
  return int(nextToA - pathToA.begin());
}

}  // namespace

std::vector<std::string> Hand::ReadScreen() const {
  std::vector<std::string> texts;
  for (ScreenText& reading : CollectTexts()) texts.push_back(std::move(reading.text));
  return texts;
}

Node& Hand::Find(std::string_view text, std::string_view inLine) const {
  const auto texts = CollectTexts();
  Node* found = nullptr;
  int foundDepth = 0;
  for (const ScreenText& match : texts) {
    if (match.text != text) continue;
    if (inLine.empty()) return *match.node;
    for (const ScreenText& other : texts) {
      if (other.text != inLine) continue;
      const int depth = CommonParentDepth(*match.node, *other.node);  // the deeper, the closer are the two texts
      if (depth <= foundDepth) continue;
      foundDepth = depth;
      found = match.node;
    }
  }
  if (found) return *found;
  std::string failure = "nothing reads " + std::string(text);
  if (!inLine.empty()) failure += " beside " + std::string(inLine);
  throw Failure(failure + ", only:" + JoinTexts(texts));
}

void Hand::PutFinger(Node& thing, Vector2 screenPosition) {
  const std::string name = thing.name;  // the press may remove the node
  pressedNode = &thing;
  position = screenPosition;
  Input::PointerDown(thing, position, finger);
  nextFrame();
  const Node* const target = Input::PointerTarget(finger);
  if (target && target == pressedNode.Get()) return;
  // Something covers the node. Tell which window, with its texts.
  const Node* window = target;
  while (window && window->Parent() && window->Parent()->Parent()) window = window->Parent();
  const std::string cover = window ? window->name + ":" + JoinTexts(CollectTexts(window->Children())) : "";
  LiftFinger();  // may close that window, so its texts were read before
  throw Failure(name + " lies behind " + cover);
}

void Hand::MoveFinger(Vector2 distance, Node* nodeAtEnd) {
  constexpr int steps = 4;
  const Weak<Node> lastNode(nodeAtEnd ? nodeAtEnd : pressedNode.Get());
  for (int i = 1; i <= steps; ++i) {
    const Weak<Node>& node = i == steps ? lastNode : pressedNode;
    Input::PointerMove(node.Get(), position + distance * (float(i) / steps), finger);
    nextFrame();
  }
  position = position + distance;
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

void Hand::Drag(Node& thing, Vector2 distance, Node* nodeAtEnd) {
  PutFinger(thing);
  MoveFinger(distance, nodeAtEnd);
  LiftFinger();
}

// The label is a text in the field, such as its placeholder, or a text near the field. Of several fields near the text,
// the next one behind it is meant.
void Hand::Type(std::string_view label, std::string_view text) {
  const Node& labelNode = Find(label);
  // Go up until a node has a field below it.
  const Node* area = &labelNode;
  while (area && area->GetAllBelow<InputField>().empty()) area = area->Parent();
  if (!area) throw Failure("there is no field at " + std::string(label));
  const auto components = area->GetAllBelow<Component>();
  auto next = std::ranges::find(components, &labelNode, [](const Component* one) { return &one->GetNode(); });
  while (next != components.end() && !dynamic_cast<InputField*>(*next)) ++next;
  const Weak<InputField> field(next != components.end() ? dynamic_cast<InputField*>(*next)
                                                        : area->GetAllBelow<InputField>().back());
  Press(field->GetNode());
  if (!field->IsSelected()) throw Failure("nothing can be typed into " + std::string(label));
  field->Set("");
  const std::u16string characters = ToUtf16(text);  // typed one by one
  for (std::size_t i = 0, length = 1; i < characters.size(); i += length) {
    length = (characters[i] & 0xFC00) == 0xD800 ? 2 : 1;  // 2: a surrogate pair
    field->Insert(ToUtf8(characters.substr(i, length)));
  }
  constexpr bool pressesEnter = true;
  field->Deselect(pressesEnter);
  nextFrame();
}

void Hand::WalkTo(Vector3 place) {
  Walk([place] { return place; });
}

// getGoal: called in each frame, because the goal may move.
void Hand::Walk(const std::function<Vector3()>& getGoal) {
  const MarlGameViewMgr& views = MarlGameViewMgr::Get();
  if (!views.OwnHeroView()) throw Failure("there is no hero to walk");
  constexpr float reached = 0.2f, progress = 0.01f;  // m
  constexpr int maxIdleFrames = 20;                  // frames without progress: he is stuck
  float closest = std::numeric_limits<float>::max();
  // The hero is gone if the run ends meanwhile.
  for (int idleFrames = 0; views.OwnHeroView() && idleFrames < maxIdleFrames; ++idleFrames) {
    const Vector3 toGoal = getGoal() - views.OwnHeroView()->GetNode().WorldTransform().position;
    const Vector3 direction = Vector3{toGoal.x, 0, toGoal.z}.Normalized();
    const float distance = std::hypot(toGoal.x, toGoal.z);
    if (distance < closest - progress) {
      closest = distance;
      idleFrames = 0;
    }
    if (distance < reached) break;
    Input::axes["Horizontal"] = direction.x;
    Input::axes["Vertical"] = direction.z;
    nextFrame();
  }
  Input::axes.clear();
  nextFrame();
}

// The context button belongs to the thing that is nearest to the hero.
void Hand::Use(const Node& thing) {
  Walk([goal = Weak<Node>(const_cast<Node*>(&thing))] { return goal->WorldTransform().position; });
  PressContextButton();
}

void Hand::PressContextButton() {
  const Weak<SkillBtns>& buttons = MarlGameViewMgr::Get().SkillButtons;
  if (!buttons) throw Failure("no window has the hero's buttons");
  const SkillBtn& button = (*buttons)[SkillBtns::Interaction];
  if (button.State == SkillBtnState::eNull) throw Failure("the hero can do nothing where he stands");
  Press(button.GetNode());
}
