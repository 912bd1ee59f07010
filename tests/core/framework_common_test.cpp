#include <gmock/gmock.h>

#include "core/framework/game_object_pool.h"
#include "core/framework/resource_mgr.h"
#include "platform/engine/widgets.h"
#include "platform/failure.h"
#include "support/config.h"
#include "support/engine.h"

using testing::ElementsAre;

TEST_F(EngineTest, DeliversAnAssetInTheNextFrame) {
  int calls = 0;
  ErrorLog log;
  const Weak<LoadAssetSync_Control> loading = LoadAssetSync_Control::Load<Sprite>("Nowhere/1", [&](Ref<Sprite> sprite) {
    EXPECT_FALSE(sprite);
    ++calls;
  });
  EXPECT_THAT(log.Take(), ElementsAre("LoadRes error path: Nowhere/1"));
  EXPECT_EQ(calls, 0);
  RunFrame(0);
  RunFrame(0);
  EXPECT_EQ(calls, 1);
  EXPECT_FALSE(loading);
  EXPECT_EQ(ResourceMgr::LoadText("Nowhere/2"), "");
  EXPECT_FALSE(ResourceMgr::LoadTextBytes("Nowhere/3"));
  EXPECT_FALSE(ResourceMgr::LoadGameObj("Nowhere/4"));
  EXPECT_THAT(log.Take(), ElementsAre("LoadText error path: Nowhere/2", "LoadTextBytes error path: Nowhere/3",
                                      "LoadGameObj error path: Nowhere/4"));
}

TEST_F(EngineTest, APoolReusesItsNodes) {
  Node& window = Node::Create("window");
  Node& line = Node::Create("line", &window);
  line.Add<Image>();
  line.SetActive(false);
  GameObjectPool& pool = GameObjectPool::Create(window);
  pool.CreateCache<Image>(line);
  EXPECT_THROW(pool.CreateCache<Image>(line), Failure);
  EXPECT_THROW(pool.DeQueue("unknown"), Failure);

  Image *const a = pool.DeQueue<Image>("a"), *const b = pool.DeQueue<Image>(), *const c = pool.DeQueue<Image>();
  EXPECT_EQ(a->GetNode().name, "a");
  EXPECT_TRUE(a->GetNode().IsActiveInScene());
  pool.EnQueue(*c);
  pool.EnQueue(*c);  // has no effect
  pool.EnQueue(*a);
  EXPECT_FALSE(a->GetNode().IsActiveInScene());
  EXPECT_EQ(pool.DeQueue<Image>(), c);
  EXPECT_EQ(pool.DeQueue<Image>(), a);
  b->GetNode().Destroy();
  pool.Collect<Image>();  // skips the destroyed node
  EXPECT_EQ(pool.DeQueue<Image>(), a);
  const Weak<Image> old(a);
  pool.ClearCache<Image>();
  EXPECT_FALSE(old);
  EXPECT_TRUE(pool.DeQueue<Image>());
}

// Uses the pool while the pool hides or destroys its node: it gives the node back when that is hidden, and takes and
// returns more nodes when it is destroyed.
struct Bubble : Component {
  void OnDisable() override {
    if (pool) pool->EnQueue("bubble", GetNode());
  }
  void OnDestroy() override {
    std::vector<Node*> others;
    for (; takesAtEnd > 0; --takesAtEnd) others.push_back(&pool->DeQueue("bubble"));
    for (Node* const other : others) pool->EnQueue("bubble", *other);
  }
  static inline Weak<GameObjectPool> pool;
  static inline int takesAtEnd = 0;  // so many nodes
};

TEST_F(EngineTest, APoolWorksWhileItsNodesUseItThemselves) {
  Node& window = Node::Create("window");
  Node& bubble = Node::Create("bubble", &window);
  bubble.SetActive(false);
  bubble.Add<Bubble>();
  GameObjectPool& bubbles = GameObjectPool::Create(window);
  Bubble::pool = &bubbles;
  bubbles.CreateCache("bubble", window, bubble);
  Node& first = bubbles.DeQueue("bubble");
  bubbles.EnQueue("bubble", first);  // the node is returned twice, but must not get two users
  EXPECT_EQ(&bubbles.DeQueue("bubble"), &first);
  EXPECT_NE(&bubbles.DeQueue("bubble"), &first);
  Bubble::takesAtEnd = 100;
  bubbles.ClearCache("bubble");
  const Weak<Node> next(&bubbles.DeQueue("bubble"));
  RunFrame(0);
  EXPECT_TRUE(next) << "a node that is taken afterwards isn't destroyed";
}
