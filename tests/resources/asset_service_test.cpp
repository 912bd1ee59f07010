#include "resources/service/asset_service.h"

#include <gmock/gmock.h>

#include "core/framework/timer.h"
#include "support/bundles.h"
#include "support/config.h"
#include "support/engine.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

constexpr const char* icons = "images_itemicon";
constexpr int cacheCapacity = 40;  // assets

class AssetServiceTest : public EngineTest {
 protected:
  // The owner of a callback. It records its name, the asset and the bundle of each call.
  struct Requester : Object {
    Requester(std::vector<std::string>& received, std::string name) : received(received), name(std::move(name)) {}
    void OnLoaded(const Ref<Sprite>& asset, const std::string& bundle) {
      received.push_back(name + " " + (asset ? asset->path : "none") + " " + bundle);
    }
    std::vector<std::string>& received;
    const std::string name;
  };

  // The bundle `icons` has 60 pictures, which need the shader in the bundle "shader_ui".
  AssetServiceTest() {
    std::string lines;
    for (int i = 0; i < 60; ++i) lines += "Sprite s" + std::to_string(i) + "\n";
    packed.Write(icons, lines);
    packed.Write("shader_ui", "Material ui\n");
    packed.UseManifest("Bundle images_itemicon shader_ui\n");
  }
  ~AssetServiceTest() override { LoadedAssetContainer::ClearAssetCache(); }
  static bool IsOpen(const std::string& name) { return bool(ABManager::Instance()->GetBundleInfo(name)); }
  AssetLoadCallback<Sprite> MakeCallback(const Ref<Requester>& owner) { return {owner.Get(), &Requester::OnLoaded}; }
  // Loads a picture from the bundle `icons`, for the requester `a`.
  Ref<LoadedAsset> Load(int sprite, bool cacheable = true) {
    return service.LoadAsset<Sprite>(icons, "s" + std::to_string(sprite), MakeCallback(a), cacheable);
  }
  Ref<LoadedAsset> Find(int sprite) { return service.GetLoadedAsset(icons, "s" + std::to_string(sprite)); }
  // Runs five frames at least, since Loading() doesn't count the callbacks for assets that are loaded already.
  void FinishLoading() {
    for (int i = 0; i < 5 || service.Loading(); ++i) RunFrame(0.01);
  }

  PackedBundles packed;
  AssetService& service = Node::Create("Root").Add<AssetService>();
  std::vector<std::string> received;
  Ref<Requester> a = Make<Requester>(received, "a"), b = Make<Requester>(received, "b");
};

}  // namespace

TEST_F(AssetServiceTest, CallsEachCallbackOnceUnlessItWasCancelledOrItsOwnerHasEnded) {
  auto endedOwner = Make<Requester>(received, "ended");
  const auto record = Load(1);
  service.LoadAsset<Sprite>(icons, "s1", MakeCallback(endedOwner));
  endedOwner = nullptr;
  service.LoadAssetBackground<Sprite>(icons, "s1", MakeCallback(b));
  service.LoadAsset<Sprite>(icons, "s1", MakeCallback(b))->CancelCallback(MakeCallback(b));  // one of b's two
  EXPECT_FALSE(record->IsLoaded());
  FinishLoading();
  EXPECT_THAT(received, ElementsAre("a s1 images_itemicon", "b s1 images_itemicon"));
  EXPECT_EQ(record->GetAsset<Sprite>()->path, "s1");
}

TEST_F(AssetServiceTest, ReportsAMissingAssetOrBundle) {
  Load(1);
  service.LoadAsset<Sprite>(icons, "missing", MakeCallback(b));
  service.LoadAsset<Sprite>("no_bundle", "s1", MakeCallback(b));
  FinishLoading();
  // The missing bundle is reported first. The other requests wait until the bundle with the shader is open.
  EXPECT_THAT(received, ElementsAre("b none no_bundle", "a s1 images_itemicon", "b none images_itemicon"));
}

TEST_F(AssetServiceTest, CallsBackInALaterFrameIfTheAssetIsLoadedAlready) {
  const auto record = Load(1);
  FinishLoading();
  received.clear();
  EXPECT_EQ(Load(1), record);
  EXPECT_THAT(received, IsEmpty());
  FinishLoading();
  EXPECT_THAT(received, ElementsAre("a s1 images_itemicon"));
}

TEST_F(AssetServiceTest, KeepsTheNeededBundlesOpenUntilTheirAssetsAreUnloaded) {
  Load(1);
  FinishLoading();
  EXPECT_FALSE(IsOpen(icons)) << "the picture has been loaded from it";
  EXPECT_TRUE(IsOpen("shader_ui")) << "the picture still needs its shader";
  service.UnLoadBundleAllAsset(icons);
  EXPECT_FALSE(IsOpen("shader_ui"));
}

TEST_F(AssetServiceTest, DropsTheCallbackOfAnAssetThatIsUnloadedWhileItLoads) {
  Load(1);
  RunFrame(0);
  service.UnLoadBundleAllAsset(icons);
  FinishLoading();
  EXPECT_THAT(received, IsEmpty());
  EXPECT_FALSE(IsOpen(icons) || IsOpen("shader_ui"));
}

TEST_F(AssetServiceTest, ConvertsAnAssetToTheTypeOfTheCallback) {
  ErrorLog log;
  const auto record = service.LoadAsset<Asset>(icons, "s1");
  service.LoadAsset<Sprite>(icons, "s1", MakeCallback(a));  // works, but is logged: all callers should name one type
  const auto second = record->LoadRequest->AddCallback<Sprite>(MakeCallback(b));
  record->LoadRequest->AddCallback<Sprite>(MakeCallback(b));
  record->LoadRequest->RemoveObjectCallback(second);
  FinishLoading();
  EXPECT_THAT(received, ElementsAre("a s1 images_itemicon", "b s1 images_itemicon"));
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("load asset type error")));
  const auto sprites = service.LoadAsset<Sprite>(icons, "s2");
  EXPECT_THROW(sprites->LoadRequest->AddObjectCallback({}), Failure) << "only requests for any Asset have these";
  EXPECT_THROW(sprites->LoadRequest->RemoveObjectCallback({}), Failure);
}

// Nodes and components can be assets, too. A caller may ask for any component of the node.
TEST_F(AssetServiceTest, ConvertsBetweenANodeAndItsComponents) {
  Node& node = service.GetNode();
  const auto& timer = node.Add<Timer>();
  EXPECT_EQ(AssetLoadRequest::Convert<Node>(&node).Get(), &node);
  EXPECT_EQ(AssetLoadRequest::Convert<AssetService>(&node).Get(), &service);
  EXPECT_EQ(AssetLoadRequest::Convert<Timer>(&service).Get(), &timer);
  EXPECT_EQ(AssetLoadRequest::Convert<Node>(&service).Get(), &node);
  EXPECT_EQ(AssetLoadRequest::Convert<Sprite>(&node), nullptr);
  EXPECT_THROW(AssetLoadRequest::Convert<Texture>(Make<Sprite>().Get()), Failure);
  EXPECT_THROW(AssetLoadRequest::Convert<Node>(nullptr), Failure);
}

TEST_F(AssetServiceTest, LoadsSixteenAssetsAtATimeAndTwoInTheBackground) {
  service.LoadConcurrency(false);  // stops all but background loads
  for (int i = 0; i < 20; ++i) Load(i);
  for (int i = 20; i < 25; ++i) service.LoadAssetBackground<Sprite>(icons, "s" + std::to_string(i), MakeCallback(b));
  Load(24);  // takes s24 out of the background loads
  while (received.empty()) RunFrame(0);
  EXPECT_EQ(received.size(), 2u);
  for (int i = 0; i < 30; ++i) RunFrame(0);
  EXPECT_EQ(received.size(), 4u);  // s20 to s23
  received.clear();
  service.LoadConcurrency(true);
  while (received.empty()) RunFrame(0);
  EXPECT_EQ(received.size(), 16u);
  FinishLoading();
  EXPECT_EQ(received.size(), 22u);  // s0 to s19, and both callbacks of s24
}

TEST_F(AssetServiceTest, KeepsTheAssetsThatWereUsedLast) {
  std::vector<Weak<Asset>> pictures;
  for (int i = 0; i < cacheCapacity; ++i) {
    Load(i);
    FinishLoading();  // takes time, so each picture is newer than the last
    pictures.push_back(Find(i)->GetAsset<Sprite>());
  }
  Load(0);  // so s1 is the oldest now
  FinishLoading();
  const Ref<Asset> shown(pictures[2].Get());       // as if a window still showed s2
  for (const int next : {50, 51, 52}) Load(next);  // in the cache, they replace s1, s2 and s3
  FinishLoading();
  std::vector<int> unloaded;
  for (int i = 0; i < cacheCapacity; ++i) {
    if (!pictures[std::size_t(i)]) unloaded.push_back(i);
  }
  EXPECT_THAT(unloaded, ElementsAre(1, 3));
  EXPECT_EQ(Find(2)->GetAsset<Asset>(), shown) << "it isn't loaded again";
}

TEST_F(AssetServiceTest, CallsAllCallbacksThoughTheCacheIsTooSmall) {
  constexpr int count = cacheCapacity + 5;
  for (int i = 0; i < count; ++i) Load(i);
  FinishLoading();
  EXPECT_EQ(received.size(), count);
}

TEST_F(AssetServiceTest, LoadsAnAssetAgainAfterTheCacheWasCleared) {
  Load(1);
  FinishLoading();
  const Weak<Asset> picture(Find(1)->GetAsset<Sprite>().Get());
  service.ClearCacheAssets();
  service.UnloadUnusedLoadedAsset();
  EXPECT_FALSE(picture);
  const auto record = Load(1);
  EXPECT_FALSE(record->IsLoaded());
  FinishLoading();
  EXPECT_TRUE(record->IsLoaded());
}

// If this picture was loaded again, it would be in the memory twice.
TEST_F(AssetServiceTest, ReusesAPictureThatWasInUseWhenItLeftTheCache) {
  const auto record = Load(0);
  record->Retain();  // a user of the record, besides the cache
  for (int i = 1; i < cacheCapacity; ++i) Load(i);
  FinishLoading();
  const Ref<Asset> picture = record->GetAsset<Asset>();  // as if a window still showed it
  for (const int next : {45, 46}) Load(next);  // s0 leaves the cache, and then the cache forgets unused records
  FinishLoading();
  record->Release();
  ASSERT_FALSE(record->IsLoaded());
  EXPECT_EQ(Find(0)->GetAsset<Asset>(), picture);
}

TEST_F(AssetServiceTest, UnloadsNoAssetWhoseCallbackIsPending) {
  const auto clear = [&] {
    service.ClearCacheAssets();
    service.UnloadUnusedLoadedAsset();
  };
  const auto record = Load(1, /*cacheable=*/false);
  Load(2);
  clear();  // while the requests are queued
  RunFrame(0);
  clear();  // while the assets are being loaded
  FinishLoading();
  Load(1);
  clear();  // after the asset was loaded, and before its callback
  FinishLoading();
  EXPECT_EQ(received.size(), 3u);
  clear();
  EXPECT_FALSE(record->IsLoaded());
}

TEST_F(AssetServiceTest, LogsTheMistakesOfItsCallers) {
  ErrorLog log;
  EXPECT_FALSE(service.LoadAsset<Sprite>("", "s1", MakeCallback(a)));
  EXPECT_THAT(received, ElementsAre("a none path empty"));  // this text takes the place of the bundle's name
  Load(1);
  service.LoadAsset<Texture>(icons, "s1");  // it is a Sprite
  service.UnloadAssetBundle(icons);         // does nothing while an asset of the bundle is being loaded
  EXPECT_EQ(service.LoadAssetSync<Sprite>(icons, "S1"), Find(1)) << "finds requested assets in spite of a wrong case";
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("load asset bundle path"), HasSubstr("load asset type error"),
                                      HasSubstr("in loading can not unload"), HasSubstr("Not match case")));
}

// ABManager::RemoveAll() closes all bundles, also those in use. Opening `icons` takes three frames. The test closes it
// before, during and after this.
TEST_F(AssetServiceTest, OpensABundleAgainThatOtherCodeHasClosed) {
  for (int frames = 0; frames < 5; ++frames) {
    SCOPED_TRACE(frames);
    const auto opened = service.LoadAssetBundle(icons, [](const std::string&) {});
    for (int i = 0; i < frames; ++i) RunFrame(0);
    const bool isOver = opened->Done();
    EXPECT_EQ(isOver, frames >= 3);
    ABManager::Instance()->RemoveAll();
    FinishLoading();
    if (!isOver) EXPECT_TRUE(opened->AB->Load<Sprite>("s1"));
    ABManager::Instance()->RemoveAll();  // loading an asset also opens it again
    const std::string next = "s" + std::to_string(frames);
    EXPECT_TRUE(service.LoadAssetSync<Sprite>(icons, next, /*cacheable=*/false)->IsLoaded());
    service.UnLoadAssetBundle(icons);
    EXPECT_FALSE(IsOpen(icons));
  }
}

TEST_F(AssetServiceTest, OpensABundleWithoutLoadingItsAssets) {
  std::vector<std::string> results;
  const auto addResult = [&](const std::string& result) { results.push_back(result); };
  const auto opened = service.LoadAssetBundle("shader_ui", addResult);
  const auto missing = service.LoadAssetBundle("none", addResult);
  FinishLoading();
  EXPECT_THAT(results, ElementsAre("shader_ui", "Error"));
  EXPECT_TRUE(opened->AB && !missing->AB);
  service.UnloadAssetBundle("shader_ui");
  EXPECT_FALSE(IsOpen("shader_ui"));
}

TEST_F(AssetServiceTest, LoadsASceneAfterTheAssetsThatWereBeingLoaded) {
  Scenes::Add("Cave", [] {});
  service.GetNode().KeepAcrossScenes();
  Load(1);
  RunFrame(0);
  service.loadLevel(icons, "Cave");
  service.RequestUnloadMarlUnusedAsset();
  EXPECT_FALSE(service.AssetUnloading()) << "is ignored while a scene is being loaded";
  FinishLoading();
  EXPECT_EQ(Scenes::Current(), "Cave");
  EXPECT_EQ(received.size(), 1u);
  EXPECT_FALSE(IsOpen(icons));
}

TEST_F(AssetServiceTest, UnloadsUnusedAssetsAfterThoseThatAreBeingLoaded) {
  Load(2);
  RunFrame(0);
  service.RequestUnloadMarlUnusedAsset();
  EXPECT_TRUE(service.AssetUnloading());
  FinishLoading();
  EXPECT_FALSE(service.AssetUnloading());
  EXPECT_EQ(received.size(), 1u);
}

// In this client, scenes and templates of objects are code. Their bundles are opened all the same.
TEST_F(AssetServiceTest, AddsObjectsAndScenesToTheCurrentScene) {
  Scenes::Add("Cave", [] { Node::Create("Bat"); });
  Assets::AddTemplate("Prefab/Lamp", [](Node&) {});
  service.Run(service.Load(icons, "Prefab/Lamp"));
  service.Run(service.Load(icons, "Missing"));
  FinishLoading();
  EXPECT_TRUE(Node::Find("Lamp(Clone)"));
  EXPECT_FALSE(Node::Find("Missing") || Node::Find("Missing(Clone)"));
  for (const bool asynchronous : {true, false}) {
    service.Run(service.LoadLevel(icons, "Cave", /*additive=*/true, asynchronous));
    FinishLoading();
    ASSERT_TRUE(Node::Find("Bat") && Node::Find("Lamp(Clone)"));
    EXPECT_FALSE(IsOpen(icons) || IsOpen("shader_ui"));
    Node::Find("Bat")->Destroy();
  }
}
