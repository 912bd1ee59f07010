#include "ui/windows/questions.h"

#include <algorithm>

#include "battle/world/game_mgr.h"
#include "config/cells.h"
#include "config/common_text.h"
#include "core/log/diagnostic.h"
#include "platform/engine/engine.h"
#include "shell/app/scene_state.h"
#include "ui/framework/app_panel.h"

int QuestionQueue::Add(Question question) {
  static int lastNumber = 0;  // of all queues
  question.number = ++lastNumber;
  questions.push_back(std::move(question));
  App_Panel::Instance().ShowWindow(window);
  return lastNumber;
}

void QuestionQueue::Remove(int number) {
  const auto found = std::ranges::find(questions, number, &Question::number);
  if (found == questions.end()) return;
  const bool isOnScreen = found == questions.begin() && App_Panel::Instance().IsWindowOpened(window);
  if (isOnScreen)
    App_Panel::Instance().CloseWindow(window);  // OnClose() removes the question
  else
    questions.erase(found);
}

void QuestionQueue::RemoveSceneQuestions() {
  // From the last one to the first, which is on the screen. Otherwise, each of them would be shown for a moment.
  for (std::size_t i = questions.size(); i-- > 0;) {
    if (questions[i].endsWithScene) Remove(questions[i].number);
  }
}

bool QuestionQueue::IsPending(int number) const {
  return std::ranges::find(questions, number, &Question::number) != questions.end();
}

const Question& QuestionQueue::Current() const {
  static const Question none;
  return questions.empty() ? none : questions.front();
}

static constexpr double doubleTap = 0.4;  // s. The second tap isn't meant for the next question

void QuestionQueue::Answer(Choice choice) {
  if (Time::RealNow() < answerableFrom) return;
  const auto callback = choice == Ok ? Current().okcallback : Current().cancelcallback;
  App_Panel::Instance().CloseWindow(window);  // first, since the callback may ask another question
  if (callback) callback();
  if (!questions.empty()) answerableFrom = Time::RealNow() + doubleTap;
}

void QuestionQueue::OnClose() {
  if (!questions.empty()) questions.pop_front();
  if (questions.empty()) return;
  answerableFrom = Time::RealNow() + doubleTap;
  App_Panel::Instance().ShowWindow(window);
}

// --- the windows

void QuestionPanel::OnInitialize() {
  Button_Sure->onClick = [this] { GetQueue().Answer(QuestionQueue::Ok); };
  Button_Close->onClick = [this] { GetQueue().Answer(QuestionQueue::Cancel); };
}

void QuestionPanel::SwitchLanguage() {
  Button_Sure->SetText(ECommonText::eText_ok);
  Button_Close->SetText(ECommonText::eText_cancel);
}

void PauseSoloRun(const void* window) {
  const bool isInSoloRun = CGameBootState::IsBattleState() && GameMgr::ClientMode();
  if (isInSoloRun) GameMgr::SetPauseGame(true, window);
}

// A question about the client, such as a lost connection, comes at any moment, also in a fight, and covers all buttons.
// So the battle of a player without a team stands still until he has answered. A team can't wait for him. Questions of
// the scene don't stop the battle: they come when he uses something, such as a cage.
void CommonPopPanel_Panel::OnOpen() {
  const Question& question = GetQueue().Current();
  Text_Content->text = question.content;
  GameMgr::SetPauseGame(false, this);  // or a window that is open already would pause twice
  if (!question.endsWithScene) PauseSoloRun(this);
}

void CommonPopPanel_Panel::OnClose() {
  GameMgr::SetPauseGame(false, this);
  QuestionPanel::OnClose();
}

// --- the functions of App_Panel that ask the player

int App_Panel::ShowCommonPopPanel(std::string title, std::string content, std::function<void()> ok,
                                  std::function<void()> cancel) {
  Diagnostic::Trace("question: {0}", content);
  QuestionQueue& questions = CommonPopPanel_Module::GetModule().GetModuleData();
  return questions.Add({.title = std::move(title),
                        .content = std::move(content),
                        .okcallback = std::move(ok),
                        .cancelcallback = std::move(cancel)});
}

int App_Panel::ShowSceneQuestion(std::string title, std::string content, std::function<void()> ok,
                                 std::function<void()> cancel) {
  QuestionQueue& questions = CommonPopPanel_Module::GetModule().GetModuleData();
  return questions.Add({.title = std::move(title),
                        .content = std::move(content),
                        .okcallback = std::move(ok),
                        .cancelcallback = std::move(cancel),
                        .endsWithScene = true});
}

int App_Panel::ShowPopPanelConst(std::string title, std::vector<PropData> props, std::function<void()> ok,
                                 std::function<void()> cancel) {
  QuestionQueue& questions = PopPanelCost_Module::GetModule().GetModuleData();
  return questions.Add({.title = std::move(title),
                        .props = std::move(props),
                        .okcallback = std::move(ok),
                        .cancelcallback = std::move(cancel),
                        .endsWithScene = true});
}

int ShowPriceQuestion(std::string title, std::string_view price, std::function<void()> ok,
                      std::function<void()> cancel) {
  std::vector<PropData> props;
  for (const CellItem& item : CellItems(price)) props.push_back({.Numebr = item.count, .IiD = item.id});
  if (!props.empty())
    return App_Panel::Instance().ShowPopPanelConst(std::move(title), std::move(props), std::move(ok),
                                                   std::move(cancel));
  Diagnostic::Error("FramCfg.sUpgradeCost error");
  return 0;
}

void App_Panel::RemoveQuestion(int question) {  // only one of the two queues has this number
  CommonPopPanel_Module::GetModule().GetModuleData().Remove(question);
  PopPanelCost_Module::GetModule().GetModuleData().Remove(question);
}

bool App_Panel::IsQuestionPending(int question) const {
  return CommonPopPanel_Module::GetModule().GetModuleData().IsPending(question) ||
         PopPanelCost_Module::GetModule().GetModuleData().IsPending(question);
}

void App_Panel::RemoveSceneQuestions() {
  CommonPopPanel_Module::GetModule().GetModuleData().RemoveSceneQuestions();
  PopPanelCost_Module::GetModule().GetModuleData().RemoveSceneQuestions();
}
