#include <gmock/gmock.h>

#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <future>

#include "platform/engine/animator.h"
#include "platform/engine/input.h"
#include "platform/engine/renderer.h"
#include "platform/engine/settings.h"
#include "platform/engine/tween.h"
#include "platform/engine/video.h"
#include "platform/engine/widgets.h"
#include "platform/failure.h"
#include "support/engine.h"
#include "support/failures.h"

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

std::string callLog;  // what the components and callbacks below have done
std::string TakeCallLog() { return std::exchange(callLog, ""); }

struct Logger : Component {
  void Awake() override { callLog += "awake " + GetNode().name + ";"; }
  bool OnPointerDown(const PointerEvent& event) override {
    callLog += GetNode().name + " takes a press on " + event.target->name + ";";
    return eventConsumed;
  }
};

struct MessageLogger : Component {
  void OnMessage(std::string_view name, std::string_view text) override {
    callLog += std::string(name) + std::string(text) + ";";
  }
};

Ref<AnimationClip> MakeSlowClip() {  // lasts 1 s
  const auto clip = Make<AnimationClip>();
  clip->events = {{.time = 0.5, .message = "half"}, {.time = 1, .message = "end"}};
  return clip;
}
Ref<AnimationClip> MakeFastLoop() {  // lasts 0.25 s
  const auto clip = Make<AnimationClip>();
  clip->length = 0.25;
  clip->loop = true;
  clip->events = {{.time = 0.25, .message = "round", .text = "!"}};
  return clip;
}

void ExpectNear(Vector3 actual, Vector3 expected) {
  EXPECT_NEAR((actual - expected).Length(), 0, 1e-5) << actual.x << " " << actual.y << " " << actual.z;
}

}  // namespace

TEST_F(EngineTest, ANodeCanKeepItsPlaceInTheWorldWhenItGetsAnotherParent) {
  // The crane is scaled by 2, and turned to the right: its +x is the world's -z.
  Node& crane = Node::Create("crane");
  crane.local = {.position = {10, 0, 0}, .rotation = Quaternion::Euler(0, 90, 0), .scale = {2, 2, 2}};
  Node& load = Node::Create("load");
  load.local.position = {10, 0, -6};

  constexpr bool keepWorld = true;
  load.SetParent(&crane, keepWorld);
  ExpectNear(load.local.position, {3, 0, 0});  // 6 / 2
  ExpectNear(load.WorldTransform().position, {10, 0, -6});
  ExpectNear(load.WorldTransform().rotation * Vector3{0, 0, 1}, {0, 0, 1});

  load.SetParent(nullptr);  // keeps the local position this time
  ExpectNear(load.WorldTransform().position, {3, 0, 0});
}

TEST_F(EngineTest, ANodeCannotMoveIntoItsOwnChild) {
  Node& crane = Node::Create("crane");
  EXPECT_THROW(crane.SetParent(&Node::Create("top", &crane)), Failure);
}

TEST(Quaternion, FacingTurnsForwardIntoTheDirection) {
  for (const Vector3 direction : {Vector3{1, 2, 3}, {-4, 0, 1}, {0, -5, -1}}) {
    ExpectNear(Quaternion::Facing(direction) * Vector3{0, 0, 1}, direction.Normalized());
  }
}

TEST_F(EngineTest, ADestroyedNodeCannotComeBackOrGetChildren) {
  Node &destroyed = Node::Create("destroyed"), &other = Node::Create("other");
  destroyed.Destroy();
  EXPECT_THROW(destroyed.Add<Rectangle>(), MissingObject);
  EXPECT_THROW(destroyed.SetParent(&other), MissingObject);
  EXPECT_THROW(destroyed.SetSiblingIndex(0), MissingObject);
  EXPECT_THROW(other.SetParent(&destroyed), MissingObject);
  EXPECT_THROW(other.Clone(&destroyed), MissingObject);
  EXPECT_THROW(Node::Create("child", &destroyed), MissingObject);
  EXPECT_TRUE(other.Children().empty());
  EXPECT_EQ(Node::Find("other"), &other);
}

// A phone may start the client again in the same process, and on another thread.
TEST_F(EngineTest, NodesBelongToTheThreadOfTheFirstOneUntilTheEngineQuits) {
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

TEST_F(EngineTest, WhileItsParentIsDestroyedANodeCanMoveOutAndLive) {
  static Weak<Node> movedOut, destroyedEarlier;
  struct Saver : Component {
    void OnDestroy() override {
      movedOut->SetParent(nullptr);
      destroyedEarlier->Destroy();
    }
  };
  Node& house = Node::Create("house");
  Node::Create("first", &house).Add<Saver>();  // is destroyed before the others
  movedOut = &Node::Create("moved out", &house);
  destroyedEarlier = &Node::Create("destroyed earlier", &house);
  house.Destroy();
  EXPECT_TRUE(movedOut);
  EXPECT_EQ(Node::Find("moved out"), movedOut.Get());
  EXPECT_FALSE(destroyedEarlier);
}

TEST_F(EngineTest, ATemplateIsBuiltOnceAndItsCopiesWakeWhenTheyAreShown) {
  Assets::AddTemplate("Prefab/Shop/", [](Node& shop) {
    shop.Add<Rectangle>().sizeDelta = {300, 200};
    Node& sign = Node::Create("sign", &shop);
    sign.Add<Logger>();
    sign.Add<Rectangle>().anchorMax = {1, 0.5f};
  });
  Node* const shop = Assets::FindTemplate("Prefab/Shop/Weapons");
  ASSERT_TRUE(shop);
  EXPECT_EQ(shop, Assets::FindTemplate("Prefab/Shop/Weapons"));
  EXPECT_FALSE(Assets::FindTemplate("Prefab/Bank"));
  Node& street = Node::Create("street");
  street.SetActive(false);
  Node& copy = shop->Clone(&street);
  EXPECT_EQ(copy.name, "Weapons(Clone)");
  EXPECT_EQ(TakeCallLog(), "");
  street.SetActive(true);
  EXPECT_EQ(TakeCallLog(), "awake sign;");
  // The anchors of the sign are half the shop's width apart, and its sizeDelta is 100 by 100.
  EXPECT_EQ(Node::Find("street/Weapons(Clone)/sign")->Get<Rectangle>()->Size(), (Vector2{300 / 2 + 100, 100}));
  shop->Clone(&street).SetSiblingIndex(0);
  EXPECT_EQ(copy.SiblingIndex(), 1);
  TakeCallLog();
}

TEST_F(EngineTest, ADestroyedComponentStillHasItsNodeWhileARefKeepsIt) {
  Node& house = Node::Create("house");
  const Ref<Logger> component(&Node::Create("door", &house).Add<Logger>());
  house.Destroy();
  RunFrame(0);
  EXPECT_EQ(component->GetNode().name, "door");
  EXPECT_EQ(component->GetNode().Parent(), nullptr);
  TakeCallLog();
}

TEST_F(EngineTest, TheClosestComponentUnderThePointerTakesThePressInTheNextFrame) {
  Node& panel = Node::Create("panel");
  panel.Add<Logger>();
  Node& label = Node::Create("label", &panel);
  TakeCallLog();
  Input::PointerDown(label);
  EXPECT_EQ(TakeCallLog(), "");
  RunFrame(0);
  EXPECT_EQ(TakeCallLog(), "panel takes a press on label;");

  label.Add<Logger>();
  TakeCallLog();
  Input::PointerDown(label);
  RunFrame(0);
  EXPECT_EQ(TakeCallLog(), "label takes a press on label;");

  Input::PointerDown(label);
  label.Destroy();  // before the frame that would handle the press
  RunFrame(0);
  EXPECT_EQ(TakeCallLog(), "");
}

TEST_F(EngineTest, DelayedCallsComeInTheOrderOfTheirTimesAndMayCancelEachOther) {
  Component& owner = Node::Create("owner").Add<Logger>();
  TakeCallLog();
  RunFrame(0);
  const auto log = [](const char* text) { return [text] { callLog += text; }; };
  owner.CallLater("after 2 s", 2, log("2 s;"));
  owner.CallLater("each second", 1, log("each second;"), 1);
  owner.CallLater("after 1 s", 1, log("1 s;"));
  owner.CallLater("after 3 s", 3, [&] { owner.CancelCalls("cancelled"), callLog += "3 s;"; });
  owner.CallLater("cancelled", 3.5, log("cancelled;"));
  owner.GetNode().SetActive(false);  // has no effect on the calls
  RunFrame(1);
  EXPECT_EQ(TakeCallLog(), "each second;1 s;");
  RunFrame(3);  // a long frame, with one call for "each second" instead of three
  EXPECT_EQ(TakeCallLog(), "2 s;each second;3 s;");
  owner.Destroy();
  RunFrame(3);
  EXPECT_EQ(TakeCallLog(), "");
}

TEST_F(EngineTest, ATweenGoesStepByStepUntilItIsKilled) {
  Node& node = Node::Create("node");
  const auto height = [&] { return node.local.position.y; };
  const auto setHeight = [&](float y) { node.local.position.y = y; };
  RunFrame(0);
  const Ref<Tween> jump(&Tween::Start(&node)
                             .To<float>(height, 4, 2, setHeight, Ease::Linear)  // up to 4 in 2 s
                             .To<float>(height, 0, 0, setHeight)                // down at once
                             .Call([] { callLog += "landed;"; })
                             .Loops(2));
  EXPECT_EQ(height(), 0);
  RunFrame(0.5);
  EXPECT_EQ(height(), 1);
  RunFrame(5);  // ends only this step, although the frame is longer
  EXPECT_EQ(height(), 4);
  RunFrame(0);
  EXPECT_EQ(height(), 0);
  EXPECT_EQ(TakeCallLog(), "");
  RunFrame(0);
  EXPECT_EQ(TakeCallLog(), "landed;");

  // The second loop.
  Time::scale = 0;  // the game stands still
  RunFrame(1);
  EXPECT_EQ(height(), 0);
  Time::scale = 1;
  RunFrame(0.5);
  EXPECT_EQ(height(), 1);
  jump->Kill();
  EXPECT_FALSE(jump->IsRunning());
  RunFrame(5);
  EXPECT_EQ(height(), 1);
}

TEST_F(EngineTest, AnUnscaledTweenGoesOnWhileTheGameStandsStill) {
  Node& node = Node::Create("node");
  const auto height = [&] { return node.local.position.y; };
  const auto setHeight = [&](float y) { node.local.position.y = y; };
  RunFrame(0);
  Time::scale = 0;
  Tween::Start(&node).Unscaled().To<float>(height, 1, 1, setHeight, Ease::OutQuint).Loops(-1);
  RunFrame(1);
  EXPECT_EQ(height(), 1);
}

TEST_F(EngineTest, ATweenEndsWithItsOwnerOrWithAFailure) {
  Node& node = Node::Create("node");
  RunFrame(0);
  Tween::Start(&node).Call([] { throw Failure("stumbled"); }).Loops(-1);
  RunFrame(1);
  RunFrame(1);
  EXPECT_THAT(TakeFailures(), ElementsAre("tween: stumbled"));  // only once
  Tween::Start(&node).Call([] { callLog += "never"; });
  node.Destroy();
  RunFrame(1);
  EXPECT_EQ(TakeCallLog(), "");
}

TEST_F(EngineTest, AnAnimatorTellsItsBehaviourWhichStateItEntersAndExits) {
  struct StateLogger : StateMachineBehaviour {
    void OnStateEnter(Animator&, const AnimatorStateInfo& state, int) override {
      callLog += "enter " + state.name + ";";
    }
    void OnStateExit(Animator&, const AnimatorStateInfo& state, int) override { callLog += "exit " + state.name + ";"; }
  };
  const auto door = Make<AnimationController>();
  door->states = {{.name = "closed"}, {.name = "open", .length = 2}};
  door->triggers = {{"push", "open"}, {"pull", "closed"}};
  door->makeBehaviour = [] { return Ref<StateMachineBehaviour>(Make<StateLogger>()); };
  Animator& animator = Node::Create("door").Add<Animator>();
  animator.SetController(door);
  RunFrame(1);
  EXPECT_EQ(TakeCallLog(), "enter closed;");

  animator.SetTrigger("push");
  animator.SetTrigger("pull");
  animator.ResetTrigger("pull");
  RunFrame(1);
  EXPECT_EQ(TakeCallLog(), "exit closed;enter open;");
  RunFrame(1);
  EXPECT_EQ(animator.CurrentState().normalizedTime, 0.5);  // 1 of 2 s

  animator.CrossFade("unknown");  // has no effect
  RunFrame(1);
  animator.CrossFade("closed");
  RunFrame(1);
  EXPECT_EQ(TakeCallLog(), "exit open;enter closed;");
}

TEST_F(EngineTest, AnAnimatorSendsTheEventsOfItsClips) {
  const auto slowClip = MakeSlowClip();
  const auto controller = Make<AnimationController>();
  controller->states = {{.name = "rest"}, {.name = "vanish", .clip = "Miss"}};
  controller->clips["Miss"] = slowClip;
  Node& node = Node::Create("tip");
  node.Add<MessageLogger>();
  Animator& animator = node.Add<Animator>();
  animator.unscaledTime = true;
  animator.SetController(controller);
  animator.Play("vanish", 0.25);
  RunFrame(0);
  Time::scale = 0;  // the game stands still, and this animator goes on
  RunFrame(0.5);    // from 0.25 to 0.75 s
  EXPECT_EQ(TakeCallLog(), "half;");
  RunFrame(5);
  EXPECT_EQ(TakeCallLog(), "end;");

  // A copy of the controller can have other clips.
  const auto copy = controller->CreateCopy();
  copy->clips["Miss"] = MakeFastLoop();
  animator.SetController(copy);
  animator.Play("vanish");
  RunFrame(0);
  RunFrame(0.5);
  EXPECT_EQ(TakeCallLog(), "round!;round!;");
  EXPECT_EQ(controller->clips["Miss"], slowClip);
}

TEST_F(EngineTest, AClipPlayerSendsTheEventsOfItsClipsAndStopsAtTheEndUnlessTheyLoop) {
  RunFrame(0);
  Node& walker = Node::Create("walker");
  walker.Add<MessageLogger>();
  walker.SetActive(false);
  ClipPlayer& player = walker.Add<ClipPlayer>();
  player.Add("idle", MakeSlowClip());
  player.Add("walk", MakeFastLoop());
  player.defaultClip = "idle";
  walker.SetActive(true);
  RunFrame(0.5);
  EXPECT_EQ(TakeCallLog(), "half;");
  EXPECT_FALSE(player.Play("swim"));  // there is no such clip
  EXPECT_TRUE(player.IsPlaying("idle"));
  RunFrame(0.6);
  EXPECT_EQ(TakeCallLog(), "end;");
  EXPECT_FALSE(player.IsPlaying());
  player.Play("walk");
  RunFrame(0.5);
  EXPECT_EQ(TakeCallLog(), "round!;round!;");
  EXPECT_TRUE(player.IsPlaying("walk"));
}

TEST_F(EngineTest, AllEventsOfAClipAreSentAlsoIfTheFirstOneReplacesTheClip) {
  struct ReplacesClip : Component {
    void OnMessage(std::string_view, std::string_view) override {
      GetNode().Get<Animator>()->Controller()->clips["Once"] = Make<AnimationClip>();
    }
  };
  const auto controller = Make<AnimationController>();
  controller->states = {{.name = "once", .clip = "Once"}};
  controller->clips["Once"] = Make<AnimationClip>();  // has no other owner
  controller->clips["Once"]->events = {{.time = 0.1, .message = "first"}, {.time = 0.2, .message = "second"}};
  Node& node = Node::Create("node");
  node.Add<Animator>().SetController(controller);
  node.Add<ReplacesClip>();
  node.Add<MessageLogger>();
  RunFrame(0);
  RunFrame(0.5);
  EXPECT_EQ(TakeCallLog(), "first;second;");
}

TEST_F(EngineTest, AChangeOfAnOwnMaterialDoesNotShowOnOtherRenderers) {
  const auto material = Make<Material>();
  material->properties["_Glow"] = 1.f;
  MeshRenderer &first = Node::Create("first").Add<MeshRenderer>(), &second = Node::Create("second").Add<MeshRenderer>();
  first.sharedMaterial = second.sharedMaterial = material;
  first.OwnMaterial().properties["_Glow"] = 2.f;
  EXPECT_EQ(std::get<float>(second.sharedMaterial->properties["_Glow"]), 1);
  EXPECT_EQ(std::get<float>(first.OwnMaterial().properties["_Glow"]), 2);
}

TEST(Assets, GivesPlaceholdersForArtAndOnlyFilesThatExistForData) {
  const auto icon = Assets::Load<Sprite>("Images/ItemIcon/7");
  ASSERT_TRUE(icon);
  EXPECT_EQ(icon->path, "Images/ItemIcon/7");
  EXPECT_EQ(icon, Assets::Load<Sprite>("Images/ItemIcon/7"));
  EXPECT_TRUE(Assets::Load<Texture>("Images/ItemIcon/7"));     // another class: another asset
  EXPECT_FALSE(Assets::Load<Sprite>("DataTable/china/data"));  // not a folder for art

  const auto folder = std::filesystem::temp_directory_path() / ("assets_test" + std::to_string(getpid()));
  std::filesystem::create_directories(folder / "root");
  for (const char* name : {"outside.txt", "root/inside.txt"}) std::ofstream(folder / name) << "text of " << name;
  Assets::SetRoot(folder / "root");
  EXPECT_EQ(Assets::ReadBytes("inside"), "text of root/inside.txt");
  EXPECT_FALSE(Assets::ReadBytes("../outside"));
  Assets::SetRoot(".");
  std::filesystem::remove_all(folder);
}

TEST(StoredSettings, ComeBackInTheNextRunAndStartEmptyIfTheFileIsDamaged) {
  const auto folder = std::filesystem::temp_directory_path() / ("stored_settings_test" + std::to_string(getpid()));
  std::filesystem::remove_all(folder);
  const std::string file = folder / "settings";
  StoredSettings::Open(file);
  StoredSettings::Set("name", "Ä \"quoted\"\n");
  StoredSettings::Set("count", int64_t(1) << 40);
  StoredSettings::Set("deleted", 1);
  StoredSettings::Delete("deleted");
  StoredSettings::Save();
  EXPECT_EQ(std::filesystem::status(file).permissions(), std::filesystem::perms(0600));  // only this user may read it
  StoredSettings::Set("name", "not saved");
  StoredSettings::Open(file);
  EXPECT_EQ(StoredSettings::Text("name"), "Ä \"quoted\"\n");
  EXPECT_EQ(StoredSettings::Number("count"), int64_t(1) << 40);
  EXPECT_FALSE(StoredSettings::Has("deleted"));
  EXPECT_EQ(StoredSettings::Text("count", "default"), "default");  // a number isn't a text

  for (const std::string damagedText : {"{\"name\": \"cut", "", "[1, 2]"}) {
    std::ofstream(file) << damagedText;
    StoredSettings::Open(file);
    EXPECT_EQ(TakeFailures().size(), 1) << damagedText;
    EXPECT_FALSE(StoredSettings::Has("name"));
    std::ostringstream renamedFile;
    renamedFile << std::ifstream(file + ".damaged").rdbuf();
    EXPECT_EQ(renamedFile.str(), damagedText);
  }
  StoredSettings::Open("");
  std::filesystem::remove_all(folder);
}

TEST(StoredSettings, AreNotSavedIfTheFileCouldNotBeOpened) {
  const auto folder = std::filesystem::temp_directory_path() / ("stored_settings_test" + std::to_string(getpid()));
  const std::string unreadable = folder / "settings";  // a folder can't be opened as a file
  std::filesystem::create_directories(unreadable);
  StoredSettings::Open(unreadable);
  EXPECT_EQ(TakeFailures().size(), 1);
  StoredSettings::Set("name", "new");
  StoredSettings::Save();
  EXPECT_TRUE(std::filesystem::is_directory(unreadable));
  StoredSettings::Open("");
  std::filesystem::remove_all(folder);
}

TEST(StoredSettings, RemoveTheTemporaryFileOfAClientThatWasKilled) {
  const pid_t killedProcess = fork();
  if (killedProcess == 0) _exit(0);
  waitpid(killedProcess, nullptr, 0);
  constexpr int runningProcess = 1;  // there always is a process 1
  const std::string abandoned = "settings." + std::to_string(killedProcess);
  const std::string beingWritten = "settings." + std::to_string(runningProcess);
  const std::string unrelated = "another." + std::to_string(killedProcess);

  const auto folder = std::filesystem::temp_directory_path() / ("stored_settings_test" + std::to_string(getpid()));
  std::filesystem::create_directories(folder);
  for (const std::string& name : {abandoned, beingWritten, unrelated, std::string("settings.damaged")}) {
    std::ofstream(folder / name) << "{}";
  }
  StoredSettings::Open(folder / "settings");
  StoredSettings::Open("");
  std::vector<std::string> names;
  for (const auto& file : std::filesystem::directory_iterator(folder)) names.push_back(file.path().filename());
  EXPECT_THAT(names, UnorderedElementsAre(beingWritten, unrelated, "settings.damaged"));
  std::filesystem::remove_all(folder);
}

TEST_F(EngineTest, AVideoNeverEndsInTheFrameOfItsStart) {
  struct PlaysVideo : Component {
    void Start() override { GetNode().Require<VideoPlayer>().Play(); }
  };
  RunFrame(0);  // the time begins with the first frame
  Node& screen = Node::Create("screen");
  VideoPlayer& video = screen.Add<VideoPlayer>();
  video.length = 0.05;
  int endCount = 0;
  video.onEnd = [&] { ++endCount; };
  screen.Add<PlaysVideo>();
  RunFrame(0.1);
  EXPECT_EQ(endCount, 0);
  RunFrame(0.1), RunFrame(0.1);
  EXPECT_EQ(endCount, 1);
}
