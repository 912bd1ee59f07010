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

std::string callLog;
std::string TakeCallLog() { return std::exchange(callLog, ""); }

struct Speaker : Component {
  void Awake() override { callLog += "awake " + GetNode().name + ";"; }
  bool OnPointerDown(const PointerEvent& event) override {
    callLog += event.target->name + " at " + GetNode().name + ";";
    return true;
  }
};

void ExpectNear(Vector3 actual, Vector3 wanted) {
  EXPECT_NEAR((actual - wanted).Length(), 0, 1e-5) << actual.x << " " << actual.y << " " << actual.z;
}

}  // namespace

TEST_F(EngineTest, ANodeCanKeepItsPlaceInTheWorldWhenItGetsAnotherParent) {
  Node& crane = Node::Create("crane");
  crane.local = {{10, 0, 0}, Quaternion::Euler(0, 90, 0), {2, 2, 2}};
  Node& load = Node::Create("load");
  load.local.position = {10, 0, -6};
  load.SetParent(&crane, true);
  ExpectNear(load.local.position, {3, 0, 0});
  ExpectNear(load.WorldTransform().position, {10, 0, -6});
  ExpectNear(load.WorldTransform().rotation * Vector3{0, 0, 1}, {0, 0, 1});
  load.SetParent(nullptr);
  ExpectNear(load.WorldTransform().position, {3, 0, 0});
  EXPECT_THROW(crane.SetParent(&Node::Create("top", &crane)), Failure);
  for (const Vector3 direction : {Vector3{1, 2, 3}, {-4, 0, 1}, {0, -5, -1}}) {
    ExpectNear(Quaternion::Facing(direction) * Vector3{0, 0, 1}, direction.Normalized());
  }
}

TEST_F(EngineTest, ADestroyedNodeCannotComeBackOrGetChildren) {
  Node &gone = Node::Create("gone"), &other = Node::Create("other");
  gone.Destroy();
  EXPECT_THROW(gone.Add<Rectangle>(), MissingObject);
  EXPECT_THROW(gone.SetParent(&other), MissingObject);
  EXPECT_THROW(gone.SetSiblingIndex(0), MissingObject);
  EXPECT_THROW(other.SetParent(&gone), MissingObject);
  EXPECT_THROW(other.Clone(&gone), MissingObject);
  EXPECT_THROW(Node::Create("child", &gone), MissingObject);
  EXPECT_TRUE(other.Children().empty());
  EXPECT_EQ(Node::Find("other"), &other);
}

// A phone may start the client again in the same process, and on another thread.
TEST_F(EngineTest, NodesBelongToTheThreadOfTheFirstOneUntilTheEngineQuits) {
  const auto onAnotherThread = [](const auto& act) { std::async(std::launch::async, act).get(); };
  const Ref held(&Node::Create("first"));
  onAnotherThread([] { EXPECT_THROW(Node::Create("second"), Failure); });
  held->Destroy();
  onAnotherThread([] { EXPECT_THROW(Node::Create("second"), Failure); });  // the first one is still in memory
  Engine::Quit();
  held->Destroy();  // does nothing, and doesn't make this the main thread again
  onAnotherThread([&] {
    Node::Create("second");
    RunFrame(0);
    EXPECT_TRUE(Node::Find("second"));
    onAnotherThread([] { EXPECT_THROW(Node::Create("third"), Failure); });
    Engine::Quit();
  });
}

TEST_F(EngineTest, WhileItsParentIsDestroyedANodeCanMoveOutAndLive) {
  static Weak<Node> saved, lost;
  struct Keeper : Component {
    void OnDestroy() override {
      saved->SetParent(nullptr);
      lost->Destroy();
    }
  };
  Node& house = Node::Create("house");
  Node::Create("first", &house).Add<Keeper>();
  saved = &Node::Create("saved", &house);
  lost = &Node::Create("lost", &house);
  house.Destroy();
  EXPECT_EQ(Node::Find("saved"), saved.Get());
  EXPECT_TRUE(saved);
  EXPECT_FALSE(lost);
}

TEST_F(EngineTest, ATemplateIsBuiltOnceAndItsCopiesWakeWhenTheyAreShown) {
  Assets::AddTemplate("Prefab/Shop/", [](Node& shop) {
    shop.Add<Rectangle>().sizeDelta = {300, 200};
    Node& sign = Node::Create("sign", &shop);
    sign.Add<Speaker>();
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
  EXPECT_EQ(Node::Find("street/Weapons(Clone)/sign")->Get<Rectangle>()->Size(), (Vector2{250, 100}));
  shop->Clone(&street).SetSiblingIndex(0);
  EXPECT_EQ(copy.SiblingIndex(), 1);
  TakeCallLog();
}

TEST_F(EngineTest, ADestroyedComponentStillHasItsNodeWhileARefKeepsIt) {
  Node& house = Node::Create("house");
  const Ref<Speaker> kept(&Node::Create("door", &house).Add<Speaker>());
  house.Destroy();
  RunFrame(0);
  EXPECT_EQ(kept->GetNode().name, "door");
  EXPECT_EQ(kept->GetNode().Parent(), nullptr);
  TakeCallLog();
}

TEST_F(EngineTest, TheClosestComponentUnderThePointerTakesThePressInTheNextFrame) {
  Node& panel = Node::Create("panel");
  panel.Add<Speaker>();
  Node& label = Node::Create("label", &panel);
  TakeCallLog();
  Input::PointerDown(label);
  EXPECT_EQ(TakeCallLog(), "");
  RunFrame(0);
  EXPECT_EQ(TakeCallLog(), "label at panel;");
  label.Add<Speaker>();
  TakeCallLog();
  Input::PointerDown(label);
  RunFrame(0);
  EXPECT_EQ(TakeCallLog(), "label at label;");
  Input::PointerDown(label);
  label.Destroy();
  RunFrame(0);
  EXPECT_EQ(TakeCallLog(), "");
}

TEST_F(EngineTest, DelayedCallsComeInTheOrderOfTheirTimesAndMayCancelEachOther) {
  Component& owner = Node::Create("owner").Add<Speaker>();
  TakeCallLog();
  RunFrame(0);
  owner.CallLater("late", 2, [] { callLog += "late "; });
  owner.CallLater(
      "tick", 1, [&] { callLog += "tick "; }, 1);
  owner.CallLater("tick", 1, [&] { callLog += "tock "; });
  owner.CallLater("end", 3, [&] { owner.CancelCalls("never"), callLog += "end "; });
  owner.CallLater("never", 3.5, [] { callLog += "never "; });
  owner.GetNode().SetActive(false);
  RunFrame(1);
  EXPECT_EQ(TakeCallLog(), "tick tock ");
  RunFrame(3);
  EXPECT_EQ(TakeCallLog(), "late tick end ");
  owner.Destroy();
  RunFrame(3);
  EXPECT_EQ(TakeCallLog(), "");
}

TEST_F(EngineTest, ATweenGoesStepByStepAndEndsWithItsOwner) {
  Node& node = Node::Create("node");
  const auto height = [&] { return node.local.position.y; };
  const auto setHeight = [&](float y) { node.local.position.y = y; };
  RunFrame(0);
  const Ref<Tween> jump(&Tween::Start(&node)
                             .To<float>(height, 4, 2, setHeight, Ease::Linear)
                             .To<float>(height, 0, 0, setHeight)
                             .Call([] { callLog += "landed;"; })
                             .Loops(2));
  EXPECT_EQ(height(), 0);
  RunFrame(0.5);
  EXPECT_EQ(height(), 1);
  RunFrame(5);
  EXPECT_EQ(height(), 4);
  RunFrame(0);
  EXPECT_EQ(height(), 0);
  EXPECT_EQ(TakeCallLog(), "");
  RunFrame(0);
  EXPECT_EQ(TakeCallLog(), "landed;");
  Time::scale = 0;
  RunFrame(1);
  EXPECT_EQ(height(), 0);
  Time::scale = 1;
  RunFrame(0.5);
  EXPECT_EQ(height(), 1);  // the second loop
  jump->Kill();
  EXPECT_FALSE(jump->IsRunning());
  RunFrame(5);
  EXPECT_EQ(height(), 1);
  Time::scale = 0;

  setHeight(0);
  Tween::Start(&node).Unscaled().To<float>(height, 1, 1, setHeight, Ease::OutQuint).Loops(-1);
  RunFrame(1);
  EXPECT_EQ(height(), 1);
  Tween::Start(&node).Call([] { throw Failure("stumbled"); });
  RunFrame(1);
  EXPECT_THAT(TakeFailures(), ElementsAre("tween: stumbled"));
  Tween::Start(&node).Call([] { callLog += "never"; });
  node.Destroy();
  RunFrame(1);
  EXPECT_EQ(TakeCallLog(), "");
}

TEST_F(EngineTest, AnAnimatorTellsItsBehaviourWhichStateItEntersAndExits) {
  struct Listener : StateMachineBehaviour {
    void OnStateEnter(Animator&, const AnimatorStateInfo& state, int) override { callLog += "+" + state.name; }
    void OnStateExit(Animator&, const AnimatorStateInfo& state, int) override { callLog += "-" + state.name; }
  };
  const auto door = Make<AnimationController>();
  door->states = {{"closed"}, {"open", 2}};
  door->triggers = {{"push", "open"}, {"pull", "closed"}};
  door->makeBehaviour = [] { return Ref<StateMachineBehaviour>(Make<Listener>()); };
  Animator& animator = Node::Create("door").Add<Animator>();
  animator.SetController(door);
  RunFrame(1);
  animator.SetTrigger("push");
  animator.SetTrigger("pull");
  animator.ResetTrigger("pull");
  EXPECT_EQ(TakeCallLog(), "+closed");
  RunFrame(1);
  RunFrame(1);
  EXPECT_EQ(TakeCallLog(), "-closed+open");
  EXPECT_EQ(animator.CurrentState().normalizedTime, 0.5);
  animator.CrossFade("unknown");
  RunFrame(1);
  animator.CrossFade("closed");
  RunFrame(1);
  EXPECT_EQ(TakeCallLog(), "-open+closed");
}

TEST_F(EngineTest, AnimationsSendTheEventsOfTheirClipsAlsoIfAClipIsReplaced) {
  struct MessageListener : Component {
    void OnMessage(std::string_view name, std::string_view text) override {
      callLog += std::string(name) + std::string(text) + ";";
    }
  };
  const auto slow = Make<AnimationClip>(), fast = Make<AnimationClip>();
  slow->events = {{0.5, "half"}, {1, "end"}};
  fast->length = 0.25;
  fast->loop = true;
  fast->events = {{0.25, "round", "!"}};
  const auto tip = Make<AnimationController>();
  tip->states = {{.name = "rest"}, {.name = "vanish", .clip = "Miss"}};
  tip->clips["Miss"] = slow;
  Node& node = Node::Create("tip");
  node.Add<MessageListener>();
  Animator& animator = node.Add<Animator>();
  animator.unscaledTime = true;
  animator.SetController(tip);
  animator.Play("vanish", 0.25);
  RunFrame(0);
  Time::scale = 0;
  RunFrame(0.5);
  EXPECT_EQ(TakeCallLog(), "half;");
  RunFrame(5);
  EXPECT_EQ(TakeCallLog(), "end;");
  const auto changed = tip->CreateCopy();
  changed->clips["Miss"] = fast;
  animator.SetController(changed);
  animator.Play("vanish");
  RunFrame(0);
  RunFrame(0.5);
  EXPECT_EQ(TakeCallLog(), "round!;round!;");
  EXPECT_EQ(tip->clips["Miss"], slow);

  Time::scale = 1;
  Node& walker = Node::Create("walker");
  walker.Add<MessageListener>();
  walker.SetActive(false);
  ClipPlayer& player = walker.Add<ClipPlayer>();
  player.Add("idle", slow);
  player.Add("walk", fast);
  player.defaultClip = "idle";
  walker.SetActive(true);
  animator.Destroy();
  RunFrame(0.5);
  EXPECT_TRUE(player.IsPlaying("idle"));
  EXPECT_FALSE(player.Play("swim"));
  RunFrame(0.6);
  EXPECT_FALSE(player.IsPlaying());
  player.Play("walk");
  RunFrame(0.5);
  EXPECT_TRUE(player.IsPlaying("walk"));
  EXPECT_EQ(TakeCallLog(), "half;end;round!;round!;");

  // The first event replaces the clip, which nobody else keeps. The second one still has to come.
  struct Changer : Component {
    void OnMessage(std::string_view, std::string_view) override {
      GetNode().Get<Animator>()->Controller()->clips["Once"] = Make<AnimationClip>();
    }
  };
  const auto once = Make<AnimationController>();
  once->states = {{.name = "once", .clip = "Once"}};
  once->clips["Once"] = Make<AnimationClip>();
  once->clips["Once"]->events = {{0.1, "first"}, {0.2, "second"}};
  Node& changer = Node::Create("changer");
  changer.Add<Animator>().SetController(once);
  changer.Add<Changer>();
  changer.Add<MessageListener>();
  RunFrame(0);
  RunFrame(0.5);
  EXPECT_EQ(TakeCallLog(), "round!;round!;first;second;");
}

TEST_F(EngineTest, AChangeOfAnOwnMaterialDoesNotShowOnOtherRenderers) {
  const auto gold = Make<Material>();
  gold->properties["_Glow"] = 1.f;
  MeshRenderer &first = Node::Create("first").Add<MeshRenderer>(), &second = Node::Create("second").Add<MeshRenderer>();
  first.sharedMaterial = second.sharedMaterial = gold;
  first.OwnMaterial().properties["_Glow"] = 2.f;
  EXPECT_EQ(std::get<float>(second.sharedMaterial->properties["_Glow"]), 1);
  EXPECT_EQ(std::get<float>(first.OwnMaterial().properties["_Glow"]), 2);
}

TEST(Assets, GivesPlaceholdersForArtAndOnlyFilesThatExistForData) {
  const auto icon = Assets::Load<Sprite>("Images/ItemIcon/7");
  ASSERT_TRUE(icon);
  EXPECT_EQ(icon->path, "Images/ItemIcon/7");
  EXPECT_EQ(icon, Assets::Load<Sprite>("Images/ItemIcon/7"));
  EXPECT_TRUE(Assets::Load<Texture>("Images/ItemIcon/7"));
  EXPECT_FALSE(Assets::Load<Sprite>("DataTable/china/data"));

  const auto folder = std::filesystem::temp_directory_path() / ("assets_test" + std::to_string(getpid()));
  std::filesystem::create_directories(folder / "in");
  for (const char* name : {"out.txt", "in/a.txt"}) std::ofstream(folder / name) << name;
  Assets::SetRoot(folder / "in");
  EXPECT_EQ(Assets::ReadBytes("a"), "in/a.txt");
  EXPECT_FALSE(Assets::ReadBytes("../out"));  // exists, but outside of the root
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
  StoredSettings::Set("gone", 1);
  StoredSettings::Delete("gone");
  StoredSettings::Save();
  EXPECT_EQ(std::filesystem::status(file).permissions(), std::filesystem::perms(0600));
  StoredSettings::Set("name", "not saved");
  StoredSettings::Open(file);
  EXPECT_EQ(StoredSettings::Text("name"), "Ä \"quoted\"\n");
  EXPECT_EQ(StoredSettings::Number("count"), int64_t(1) << 40);
  EXPECT_FALSE(StoredSettings::Has("gone"));
  EXPECT_EQ(StoredSettings::Text("count", "other"), "other");

  for (const std::string damaged : {"{\"name\": \"cut", "", "[1, 2]"}) {
    std::ofstream(file) << damaged;
    StoredSettings::Open(file);
    EXPECT_EQ(TakeFailures().size(), 1) << damaged;
    EXPECT_FALSE(StoredSettings::Has("name"));
    std::ostringstream kept;
    kept << std::ifstream(file + ".damaged").rdbuf();
    EXPECT_EQ(kept.str(), damaged);
  }

  const std::string locked = folder / "locked";  // can't be opened as a file
  std::filesystem::create_directory(locked);
  StoredSettings::Open(locked);
  EXPECT_EQ(TakeFailures().size(), 1);
  StoredSettings::Set("name", "new");
  StoredSettings::Save();
  EXPECT_TRUE(std::filesystem::is_directory(locked));
  StoredSettings::Open("");
  std::filesystem::remove_all(folder);
}

TEST(StoredSettings, RemoveTheTemporaryFileOfAClientThatWasKilled) {
  const auto folder = std::filesystem::temp_directory_path() / ("stored_settings_test" + std::to_string(getpid()));
  const pid_t killed = fork();
  if (killed == 0) _exit(0);
  waitpid(killed, nullptr, 0);
  const std::string left = "settings." + std::to_string(killed), another = "another." + std::to_string(killed);
  const std::string beingWritten = "settings.1";  // process 1 always runs
  std::filesystem::create_directories(folder);
  for (const std::string& name : {left, another, beingWritten, std::string("settings.damaged")})
    std::ofstream(folder / name) << "{}";
  StoredSettings::Open(folder / "settings");
  StoredSettings::Open("");
  std::vector<std::string> names;
  for (const auto& file : std::filesystem::directory_iterator(folder)) names.push_back(file.path().filename());
  EXPECT_THAT(names, UnorderedElementsAre(another, beingWritten, "settings.damaged"));
  std::filesystem::remove_all(folder);
}

TEST_F(EngineTest, AVideoNeverEndsInTheFrameOfItsStart) {
  struct Cinema : Component {
    void Start() override { GetNode().Require<VideoPlayer>().Play(); }
  };
  Node& screen = Node::Create("screen");
  VideoPlayer& film = screen.Add<VideoPlayer>();
  film.length = 0.05;
  int ends = 0;
  film.onEnd = [&] { ++ends; };
  screen.Add<Cinema>();
  RunFrame(0.1);
  EXPECT_EQ(ends, 0);
  RunFrame(0.1), RunFrame(0.1);
  EXPECT_EQ(ends, 1);
}
