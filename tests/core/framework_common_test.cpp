#include <gmock/gmock.h>

#include "core/framework/game_object_pool.h"
#include "core/framework/resource_mgr.h"
#include "platform/engine/widgets.h"
#include "platform/failure.h"
#include "support/config.h"
#include "support/engine.h"

using testing::ElementsAre;
using testing::IsEmpty;

// LoadAssetSync_Control loads the asset at once, and calls back with it later.
TEST_F(EngineTest, DeliversAnAssetInTheNextFrame) {
  const auto picture = Make<Sprite>();
  Assets::AddAsset("UI/picture", picture);
  std::vector<Ref<Sprite>> delivered;
  const auto deliver = [&](Ref<Sprite> sprite) { delivered.push_back(sprite); };
  ErrorLog log;
  const Weak<LoadAssetSync_Control> loading = LoadAssetSync_Control::Load<Sprite>("UI/picture", deliver);
  LoadAssetSync_Control::Load<Sprite>("Nowhere/1", deliver);
  EXPECT_THAT(log.Take(), ElementsAre("LoadRes error path: Nowhere/1"));
  EXPECT_THAT(delivered, IsEmpty());
  RunFrame(0);
  EXPECT_THAT(delivered, ElementsAre(picture, nullptr));
  EXPECT_FALSE(loading) << "it ends with its callback";
}

TEST_F(EngineTest, LogsEachMissingAsset) {
  ErrorLog log;
  EXPECT_EQ(ResourceMgr::LoadText("Nowhere/2"), "");
  EXPECT_FALSE(ResourceMgr::LoadTextBytes("Nowhere/3"));
  EXPECT_FALSE(ResourceMgr::LoadGameObj("Nowhere/4"));
  EXPECT_THAT(log.Take(), ElementsAre("LoadText error path: Nowhere/2", "LoadTextBytes error path: Nowhere/3",
                                      "LoadGameObj error path: Nowhere/4"));
}

TEST_F(EngineTest, APoolReusesItsNodes) {
  Node& window = Node::Create("window");
  Node& original = Node::Create("line", &window);  // the pool's nodes are copies of it
  original.Add<Image>();
  original.SetActive(false);
  GameObjectPool& pool = GameObjectPool::Create(window);
  pool.CreateCache<Image>(original);
  EXPECT_THROW(pool.CreateCache<Image>(original), Failure) << "there is one already";
  EXPECT_THROW(pool.DeQueue("unknown"), Failure);

  Image *const a = pool.DeQueue<Image>("a"), *const b = pool.DeQueue<Image>(), *const c = pool.DeQueue<Image>();
  EXPECT_EQ(a->GetNode().name, "a");
  EXPECT_TRUE(a->GetNode().IsActiveInScene());
  pool.EnQueue(*c);
  pool.EnQueue(*c);  // the second time has no effect
  pool.EnQueue(*a);
  EXPECT_FALSE(a->GetNode().IsActiveInScene());
  EXPECT_EQ(pool.DeQueue<Image>(), c);
  EXPECT_EQ(pool.DeQueue<Image>(), a);
  b->GetNode().Destroy();
  pool.Collect<Image>();  // takes back all nodes that are in use, the newest first, and skips the destroyed one
  EXPECT_EQ(pool.DeQueue<Image>(), a);
  const Weak<Image> old(a);
  pool.ClearCache<Image>();
  EXPECT_FALSE(old);
  EXPECT_TRUE(pool.DeQueue<Image>());
}

// A component that calls the pool back from inside of EnQueue() and ClearCache(), which hide and destroy its node: it
// gives a hidden node back, and takes and returns other nodes when its own is destroyed.
struct Bubble : Component {
  void OnDisable() override {
    if (pool) pool->EnQueue("bubble", GetNode());
  }
  void OnDestroy() override {
    std::vector<Node*> others;
    for (; takenAtEnd > 0; --takenAtEnd) others.push_back(&pool->DeQueue("bubble"));
    for (Node* const other : others) pool->EnQueue("bubble", *other);
  }
  static inline Weak<GameObjectPool> pool;
  static inline int takenAtEnd = 0;  // how many nodes OnDestroy() takes
};

TEST_F(EngineTest, APoolWorksWhileItsNodesCallItBack) {
  Node& window = Node::Create("window");
  Node& bubble = Node::Create("bubble", &window);
  bubble.SetActive(false);
  bubble.Add<Bubble>();
  GameObjectPool& bubbles = GameObjectPool::Create(window);
  Bubble::pool = &bubbles;
  bubbles.CreateCache("bubble", window, bubble);
  Node& first = bubbles.DeQueue("bubble");
  bubbles.EnQueue("bubble", first);  // OnDisable() returns it a second time
  EXPECT_EQ(&bubbles.DeQueue("bubble"), &first);
  EXPECT_NE(&bubbles.DeQueue("bubble"), &first) << "a node must not have two users";
  Bubble::takenAtEnd = 100;  // so many that the pool's lists have to grow while it clears them
  bubbles.ClearCache("bubble");
  const Weak<Node> next(&bubbles.DeQueue("bubble"));
  RunFrame(0);
  EXPECT_TRUE(next) << "a node that is taken afterwards isn't destroyed";
}
