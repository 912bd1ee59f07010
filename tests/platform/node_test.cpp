// The nodes of a scene: their places, parents and children, their end, and the templates that the game copies.
#include "platform/engine/node.h"

#include <gmock/gmock.h>

#include <future>

#include "platform/call_log.h"
#include "platform/engine/assets.h"
#include "platform/engine/renderer.h"
#include "platform/engine/widgets.h"
#include "platform/failure.h"

using testing::ElementsAre;

namespace {

class NodeTest : public LoggedEngineTest {};

void ExpectNear(Vector3 actual, Vector3 expected) {
  EXPECT_NEAR((actual - expected).Length(), 0, 1e-5) << actual.x << " " << actual.y << " " << actual.z;
}

}  // namespace

// --- places

TEST_F(NodeTest, CanKeepItsPlaceInTheWorldWhenItGetsAnotherParent) {
  // The crane is scaled by 2, and turned to the right: its +x is the world's -z.
  Node& crane = Node::Create("crane");
  crane.local = {.position = {10, 0, 0}, .rotation = Quaternion::Euler(0, 90, 0), .scale = {2, 2, 2}};
  Node& load = Node::Create("load");
  load.local.position = {10, 0, -6};

  constexpr bool keepWorld = true;
  load.SetParent(&crane, keepWorld);
  ExpectNear(load.local.position, {3, 0, 0});  // 6 / 2
  const Transform world = load.WorldTransform();
  ExpectNear(world.position, {10, 0, -6});
  ExpectNear(world.Forward(), {0, 0, 1});
  ExpectNear(world.scale, {1, 1, 1});

  load.SetParent(nullptr);  // keeps the local position this time
  ExpectNear(load.WorldTransform().position, {3, 0, 0});
}

TEST_F(NodeTest, IsMirroredWithItsParent) {
  Node& mirror = Node::Create("mirror");
  mirror.local = {.position = {5, 0, 0}, .scale = {-1, 1, 1}};
  Node& hand = Node::Create("hand", &mirror);
  hand.local = {.position = {1, 0, 0}, .rotation = Quaternion::Euler(0, 0, 90)};
  const Vector3 fingertip{2, 3, 4};
  ExpectNear(hand.local * fingertip, {-2, 2, 4});            // turned to (-3, 2, 4), and moved by 1
  ExpectNear(hand.WorldTransform() * fingertip, {7, 2, 4});  // 5 - -2
  const Transform world = hand.WorldTransform();
  hand.SetWorldTransform(world);
  ExpectNear(hand.local * fingertip, {-2, 2, 4});
}

TEST(Quaternion, FacingTurnsForwardIntoTheDirectionWithoutARoll) {
  for (const Vector3 direction : {Vector3{1, 2, 3}, {-4, 0, 1}, {0, -5, -1}}) {
    const Quaternion rotation = Quaternion::Facing(direction);
    ExpectNear(rotation * Vector3{0, 0, 1}, direction.Normalized());
    EXPECT_NEAR((rotation * Vector3{1, 0, 0}).y, 0, 1e-5);  // the right side stays level
    EXPECT_GT((rotation * Vector3{0, 1, 0}).y, 0);
  }
}

// --- parents

TEST_F(NodeTest, CannotMoveIntoItselfOrANodeBelowIt) {
  Node &crane = Node::Create("crane"), &arm = Node::Create("arm", &crane), &hook = Node::Create("hook", &arm);
  for (Node* const parent : {&crane, &arm, &hook}) EXPECT_THROW(crane.SetParent(parent), Failure) << parent->name;
  EXPECT_THAT(Node::Roots(), ElementsAre(Ref(&crane)));
}

TEST_F(NodeTest, MovesToAnotherPlaceAmongItsSiblings) {
  Node &street = Node::Create("street"), &shop = Node::Create("shop", &street), &bank = Node::Create("bank", &street);
  bank.SetSiblingIndex(0);
  EXPECT_THAT(street.Children(), ElementsAre(Ref(&bank), Ref(&shop)));
  EXPECT_EQ(shop.SiblingIndex(), 1);
  bank.SetSiblingIndex(99);  // too large: to the end
  EXPECT_THAT(street.Children(), ElementsAre(Ref(&shop), Ref(&bank)));
}

// --- the end of a node

// The memory stays until the end of the frame, so code may still have a reference to a destroyed node. If it came back
// into the scene, it would never be removed again.
TEST_F(NodeTest, CannotComeBackOrGetChildrenAfterItWasDestroyed) {
  Node &destroyed = Node::Create("destroyed"), &other = Node::Create("other");
  destroyed.Destroy();
  EXPECT_THROW(destroyed.Add<Rectangle>(), MissingObject);
  EXPECT_THROW(destroyed.SetParent(&other), MissingObject);
  EXPECT_THROW(destroyed.SetSiblingIndex(0), MissingObject);
  EXPECT_THROW(other.SetParent(&destroyed), MissingObject);
  EXPECT_THROW(other.Clone(&destroyed), MissingObject);
  EXPECT_THROW(Node::Create("child", &destroyed), MissingObject);
  EXPECT_THAT(Node::Roots(), ElementsAre(Ref(&other)));  // none of these calls has moved the other node
  EXPECT_TRUE(other.Children().empty());
}

TEST_F(NodeTest, CanMoveOutAndLiveWhileItsParentIsDestroyed) {
  static Weak<Node> movedOut;
  struct MovesNodeOut : Component {
    void OnDestroy() override { movedOut->SetParent(nullptr); }
  };
  Node& house = Node::Create("house");
  Node::Create("first", &house).Add<MovesNodeOut>();  // is destroyed before the others
  movedOut = &Node::Create("moved out", &house);
  house.Destroy();
  ASSERT_TRUE(movedOut);
  EXPECT_EQ(Node::Find("moved out"), movedOut.Get());
}

TEST_F(NodeTest, IsDestroyedOnlyOnceIfASiblingDestroysItWhileTheirParentIsDestroyed) {
  static Weak<Node> sibling;
  struct DestroysSibling : Component {
    void OnDestroy() override { sibling->Destroy(); }
  };
  struct LogsEnd : Component {
    void OnDestroy() override { callLog += "destroyed;"; }
  };
  Node& house = Node::Create("house");
  Node::Create("first", &house).Add<DestroysSibling>();
  sibling = &Node::Create("sibling", &house);
  sibling->Add<LogsEnd>();
  house.Destroy();
  EXPECT_EQ(TakeCallLog(), "destroyed;");
}

// A hook such as OnEndDrag() may run when the node is gone, and asks GetNode().StillExists().
TEST_F(NodeTest, CanStillBeReadThroughARefToItsDestroyedComponent) {
  Node& house = Node::Create("house");
  const Ref<Rectangle> component(&Node::Create("door", &house).Add<Rectangle>());
  house.Destroy();
  RunFrame(0);  // frees the memory of all that nobody keeps
  EXPECT_FALSE(component->GetNode().StillExists());
  EXPECT_EQ(component->GetNode().name, "door");
  EXPECT_EQ(component->GetNode().Parent(), nullptr);
}

// --- threads

// A phone may start the client again in the same process, and on another thread.
TEST_F(NodeTest, BelongsToTheThreadOfTheFirstNodeUntilTheEngineQuits) {
  const auto onAnotherThread = [](const auto& action) { std::async(std::launch::async, action).get(); };
  const Ref first(&Node::Create("first"));
  onAnotherThread([] { EXPECT_THROW(Node::Create("second"), Failure); });
  first->Destroy();
  onAnotherThread([] { EXPECT_THROW(Node::Create("second"), Failure); });  // this is still the main thread
  Engine::Quit();
  first->Destroy();  // does nothing, and doesn't make this the main thread again
  onAnotherThread([&] {
    Node::Create("second");
    RunFrame(0);
    EXPECT_TRUE(Node::Find("second"));
    onAnotherThread([] { EXPECT_THROW(Node::Create("third"), Failure); });
    Engine::Quit();
  });
}

// --- templates

TEST_F(NodeTest, IsBuiltOnceAsATemplateForAllItsCopies) {
  static int buildCount;
  buildCount = 0;
  // The slash at the end: builds each template in this folder.
  Assets::AddTemplate("Prefab/Shop/", [](Node& shop) {
    ++buildCount;
    Node::Create("sign", &shop);
  });
  Node* const shop = Assets::FindTemplate("Prefab/Shop/Weapons");
  ASSERT_TRUE(shop);
  EXPECT_EQ(Assets::FindTemplate("Prefab/Shop/Weapons"), shop);
  EXPECT_EQ(buildCount, 1);
  EXPECT_FALSE(Assets::FindTemplate("Prefab/Bank"));
  Node& copy = shop->Clone();
  EXPECT_EQ(copy.name, "Weapons(Clone)");
  EXPECT_TRUE(copy.FindChild("sign"));
}

TEST_F(NodeTest, WakesInACopyOfATemplateWhenTheCopyIsShown) {
  struct LogsAwake : Component {
    void Awake() override { callLog += "awake " + GetNode().name + ";"; }
  };
  Assets::AddTemplate("Prefab/Sign", [](Node& sign) { sign.Add<LogsAwake>(); });
  Node& street = Node::Create("street");
  street.SetActive(false);
  Assets::FindTemplate("Prefab/Sign")->Clone(&street);
  EXPECT_EQ(TakeCallLog(), "");
  street.SetActive(true);
  EXPECT_EQ(TakeCallLog(), "awake Sign(Clone);");
}

// --- renderers

TEST_F(NodeTest, CanChangeItsOwnMaterialWithoutAnEffectOnOthers) {
  const auto material = Make<Material>();
  material->properties["_Glow"] = 1.f;
  MeshRenderer &first = Node::Create("first").Add<MeshRenderer>(), &second = Node::Create("second").Add<MeshRenderer>();
  first.sharedMaterial = second.sharedMaterial = material;
  first.OwnMaterial().properties["_Glow"] = 2.f;
  EXPECT_EQ(std::get<float>(second.sharedMaterial->properties["_Glow"]), 1);
  EXPECT_EQ(std::get<float>(first.OwnMaterial().properties["_Glow"]), 2);
}
