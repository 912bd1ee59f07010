// All windows of the client, also with nothing to show.
#include <gmock/gmock.h>

#include <algorithm>
#include <set>

#include "boot/client_windows.h"
#include "lobby/reward/game_over_module.h"
#include "platform/engine/renderer.h"
#include "proto/team_room.h"
#include "shell/app/sound_mgr.h"
#include "support/config.h"
#include "support/failures.h"
#include "support/recorder.h"
#include "support/ui.h"
#include "view/entity_templates.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class AllWindowsTest : public UiTest {
 protected:
  AllWindowsTest() {
    LoadSampleGame();
    RegisterWindows();
    panels.Init();
    GameOver_Module::gameoverEvt.emplace();                         // the result of a run, for the window at its end
    CSoundMgr& sounds = Node::Create("SoundMgr").Add<CSoundMgr>();  // some windows play a sound
    sounds.AudioMixer = Make<AudioMixer>();
    sounds.SoundGroups = {{"UI", SoundType::UISound}, {"A", SoundType::Sound}};
    RunFrame(0);
  }
  // If a part of a window has the buttons OK and cancel, it must also have a text or a field that says what it asks.
  static void ExpectNoEmptyQuestion(const Node& window) {
    constexpr const char *ok = "确定", *cancel = "取消";
    constexpr bool alsoHidden = true;
    for (const Button* const button : window.GetAllBelow<Button>(alsoHidden)) {
      const Node& part = *button->GetNode().Parent();
      std::set<std::string> labels, otherTexts;
      for (const Text* const text : part.GetAllBelow<Text>(alsoHidden))
        (IsOnButton(text->GetNode()) ? labels : otherTexts).insert(text->text);
      otherTexts.erase("");
      const bool isQuestion = labels.contains(ok) && labels.contains(cancel);
      const bool hasField = !part.GetAllBelow<InputField>(alsoHidden).empty();
      if (isQuestion) EXPECT_TRUE(hasField || !otherTexts.empty()) << window.name;
    }
  }
  static bool IsOnButton(const Node& text) {
    for (const Node* node = &text; node; node = node->Parent()) {
      if (node->Get<Button>()) return true;
    }
    return false;
  }
  // A player can only scroll a list whose lines have a common parent with a layout.
  static void ExpectScrollableLists(const Node& window) {
    constexpr bool alsoHidden = true;
    for (const ScrollRect* const list : window.GetAllBelow<ScrollRect>(alsoHidden)) {
      const auto& children = list->GetNode().Children();
      const bool hasContent =
          std::ranges::any_of(children, [](const auto& child) { return child->template Get<LayoutGroup>(); });
      EXPECT_TRUE(hasContent) << window.name << " cannot move " << list->GetNode().name;
    }
  }
  // Sends the window all notifications that it listens to, without their data.
  void NotifyWithoutBody(const char* window) {
    const std::vector<std::string> names = CUIFrame::Instance().GetControl(window)->GetNotifyStr();
    for (const std::string& name : names) {
      CUIFrame::SendNotification(name);
      RunFrame(0.02);
    }
  }
};

}  // namespace

// Each window also gets its notifications without their data, and stays open while all modules lose their data, as at a
// log-out.
TEST_F(AllWindowsTest, OpenCloseAndOpenAgainWithoutAFailure) {
  ErrorLog errors;
  int windowCount = 0;
  std::set<std::string> withNothingToShow;  // these close themselves
  for (const auto& row : GamePanelList::windowClass()) {
    if (!row.ClassName) continue;
    ASSERT_TRUE(Windows::Find(row.ClassName)) << row.ClassName;
    ++windowCount;
    for (int round = 0; round < 2; ++round) {
      panels.ShowWindow(row.id);
      EXPECT_TRUE(panels.IsWindowOpened(row.id)) << row.ClassName;
      for (int i = 0; i < 15; ++i) RunFrame(0.02);
      EXPECT_THAT(errors.Take(), IsEmpty()) << row.ClassName;
      if (!panels.IsWindowOpened(row.id)) {
        withNothingToShow.insert(row.ClassName);
        continue;
      }
      const Node& window = *CUIFrame::Instance().GetControl(row.ClassName)->ViewObj;
      // These two get their question from the caller, and here there is none.
      const bool hasCallersQuestion =
          row.id == PanelType::WindowID_CommonPopPanel || row.id == PanelType::WindowID_PopPanelCost;
      if (!hasCallersQuestion) ExpectNoEmptyQuestion(window);
      ExpectScrollableLists(window);
      NotifyWithoutBody(row.ClassName);
      errors.Take();
      TakeFailures();  // some windows throw without the data. Then the others must still work
      ModuleBase::ClearAllData();
      CUIFrame::SendNotification(PUB_NOTIFICATION);
      for (int i = 0; i < 15; ++i) RunFrame(0.02);
      panels.CloseWindow(row.id);
      EXPECT_FALSE(panels.IsWindowOpened(row.id)) << row.ClassName;
    }
    EXPECT_THAT(errors.Take(), IsEmpty()) << row.ClassName;
  }
  EXPECT_THAT(withNothingToShow, ElementsAre("AchieveHint_Control", "NpcAward_Control", "SkillSelect_Control",
                                             "TeamUp_NotifyInvite_Control"));
  // Every 26 s, the client destroys one of the windows that were closed long ago.
  for (int i = 0; i < 2 * windowCount; ++i) RunFrame(27);
  for (const char* const layer : {"UIRoot", "PanelTop"}) {
    for (const auto& child : Node::Find(layer)->Children()) ADD_FAILURE() << child->name << " is still there";
  }
  EXPECT_THAT(errors.Take(), IsEmpty());
}

TEST_F(AllWindowsTest, GuideMarksTheContextButtonUntilItIsPressed) {
  RegisterEffectTemplates();
  using Steps = N::Mode_BattleGuide;
  panels.ShowWindow(PanelType::WindowID_BattleGuide);
  const Node& guide = *CUIFrame::Instance().GetControl("BattleGuide_Control")->ViewObj;
  const auto marksContextButton = [&](const char* tutorialStep, int subStep) {
    CUIFrame::SendNotification(tutorialStep, subStep);
    for (int i = 0; i < 50; ++i) RunFrame(0.1);
    const auto marks = guide.GetAllBelow<ParticleSystem>();
    return !marks.empty() &&
           marks[0]->GetNode().WorldTransform().position == guide.Child("offset/pickPos").WorldTransform().position;
  };
  constexpr int canTakeAxe = 3, hasAxe = 4, canLeave = 2;  // steps within a step
  EXPECT_TRUE(marksContextButton(Steps::Step_PickAxe, canTakeAxe));
  EXPECT_FALSE(marksContextButton(Steps::Step_PickAxe, hasAxe));
  EXPECT_TRUE(marksContextButton(Steps::Step_Finish, canLeave));
}

// Many tests compare what the recorder has listed.
TEST_F(AllWindowsTest, RecorderListsActionsInTheirOrder) {
  Recorder recorder;
  Recorder::RecordPosts();
  Recorder::Take();
  ProtoController::sendMsg(E_MSG_ID{}, Make<TMatchRoomInfo>());
  panels.ShowWindow(PanelType::WindowID_Loading);
  FloatTipsManager::Show("full");
  X2LBridge::Send_MLEvent_PropPick({});
  CUIFrame::SendNotification("gold", 7);
  panels.CloseWindow(PanelType::WindowID_Loading);
  EXPECT_THAT(Recorder::Take(), ElementsAre("sends TMatchRoomInfo", "opens Loading", "tip full",
                                            "posts MLEvent_PropPick", "news gold 7", "closes Loading"));
}
