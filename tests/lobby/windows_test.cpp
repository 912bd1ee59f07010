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
    GameOver_Module::gameoverEvt.emplace();
    CSoundMgr& sounds = Node::Create("SoundMgr").Add<CSoundMgr>();
    sounds.AudioMixer = Make<AudioMixer>();
    sounds.SoundGroups = {{"UI", SoundType::UISound}, {"A", SoundType::Sound}};
    RunFrame(0);
  }
  // A window with the buttons "确定" and "取消" must also have a text that says what it asks.
  static void ExpectNoEmptyQuestion(const Node& window) {
    for (const Button* const button : window.GetAllBelow<Button>(true)) {
      const Node& question = *button->GetNode().Parent();
      std::multiset<std::string> words;
      for (const Text* const text : question.GetAllBelow<Text>(true)) words.insert(text->text);
      for (const InputField* const field : question.GetAllBelow<InputField>(true)) words.insert(field->GetNode().name);
      words.erase("");
      if (words.contains("确定") && words.contains("取消")) EXPECT_GT(words.size(), 2u) << window.name;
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

// Also after all modules have lost their data.
TEST_F(AllWindowsTest, OpenCloseAndOpenAgainWithoutAFailure) {
  ErrorLog errors;
  int opened = 0;
  for (const auto& row : GamePanelList::windowClass()) {
    if (!row.ClassName || !Windows::Find(row.ClassName)) continue;
    ++opened;
    for (int round = 0; round < 2; ++round) {
      panels.ShowWindow(row.id);
      EXPECT_TRUE(panels.IsWindowOpened(row.id)) << row.ClassName;
      for (int i = 0; i < 15; ++i) RunFrame(0.02);
      EXPECT_THAT(errors.Take(), IsEmpty()) << row.ClassName;
      if (!panels.IsWindowOpened(row.id)) continue;  // it has nothing to show
      const bool isTold = row.id == PanelType::WindowID_CommonPopPanel || row.id == PanelType::WindowID_PopPanelCost;
      if (!isTold) ExpectNoEmptyQuestion(*CUIFrame::Instance().GetControl(row.ClassName)->ViewObj);
      for (const ScrollRect* const list :
           CUIFrame::Instance().GetControl(row.ClassName)->ViewObj->GetAllBelow<ScrollRect>(true)) {
        const auto& inside = list->GetNode().Children();
        EXPECT_TRUE(std::ranges::any_of(inside, [](const auto& child) { return child->template Get<LayoutGroup>(); }))
            << row.ClassName << " cannot move " << list->GetNode().name;
      }
      NotifyWithoutBody(row.ClassName);
      errors.Take(), TakeFailures();  // errors in the log are allowed
      ModuleBase::ClearAllData();
      CUIFrame::SendNotification(PUB_NOTIFICATION);
      for (int i = 0; i < 15; ++i) RunFrame(0.02);
      panels.CloseWindow(row.id);
      EXPECT_FALSE(panels.IsWindowOpened(row.id)) << row.ClassName;
    }
    EXPECT_THAT(errors.Take(), IsEmpty()) << row.ClassName;
  }
  EXPECT_GT(opened, 3);
  for (int i = 0; i < 20 * opened; ++i) RunFrame(27);  // closed windows are destroyed one after the other
  for (const char* const layer : {"UIRoot", "PanelTop"}) {
    for (const auto& left : Node::Find(layer)->Children()) ADD_FAILURE() << left->name << " is still there";
  }
  EXPECT_THAT(errors.Take(), IsEmpty());
}

TEST_F(AllWindowsTest, GuideMarksAButtonUntilItIsPressed) {
  RegisterEffectTemplates();
  using Steps = N::Mode_BattleGuide;
  panels.ShowWindow(PanelType::WindowID_BattleGuide);
  const auto glimmers = [&](const char* news, int step) {
    CUIFrame::SendNotification(news, step);
    for (int i = 0; i < 50; ++i) RunFrame(0.1);
    return !Node::Find("UIRoot")->GetAllBelow<ParticleSystem>().empty();
  };
  EXPECT_TRUE(glimmers(Steps::Step_PickAxe, 3));
  EXPECT_FALSE(glimmers(Steps::Step_PickAxe, 4));
  EXPECT_TRUE(glimmers(Steps::Step_Finish, 2));
}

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
