#include "ui/windows/questions.h"

#include <algorithm>

#include "config/cells.h"
#include "config/common_text.h"
#include "core/log/diagnostic.h"
#include "ui/framework/app_panel.h"

int QuestionQueue::Add(Question question) {
  static int last = 0;
  question.number = ++last;
  questions.push_back(std::move(question));
  App_Panel::Instance().ShowWindow(window);
  return last;
}

// The first question is on the screen: OnClose() removes it with its window.
void QuestionQueue::Remove(int number) {
  const auto found = std::ranges::find(questions, number, &Question::number);
  if (found == questions.end()) return;
  if (found == questions.begin() && App_Panel::Instance().IsWindowOpened(window))
    App_Panel::Instance().CloseWindow(window);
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

void QuestionQueue::Answer(bool ok) {
  const auto action = ok ? Current().okcallback : Current().cancelcallback;
  App_Panel::Instance().CloseWindow(window);  // first, since the action may ask another question
  if (action) action();
}

void QuestionQueue::OnClose() {
  if (!questions.empty()) questions.pop_front();
  if (!questions.empty()) App_Panel::Instance().ShowWindow(window);
}

// --- the windows

void QuestionPanel::OnInitialize() {
  Button_Sure->onClick = [this] { GetQueue().Answer(true); };
  Button_Close->onClick = [this] { GetQueue().Answer(false); };
}

void QuestionPanel::SwitchLanguage() {
  Button_Sure->SetText(ECommonText::eText_ok);
  Button_Close->SetText(ECommonText::eText_cancel);
}

// --- asking

int App_Panel::ShowCommonPopPanel(std::string title, std::string content, std::function<void()> ok,
                                  std::function<void()> cancel) {
  QuestionQueue& questions = CommonPopPanel_Module::GetModule().GetModuleData();
  return questions.Add({std::move(title), std::move(content), {}, std::move(ok), std::move(cancel)});
}

int App_Panel::ShowSceneQuestion(std::string title, std::string content, std::function<void()> ok,
                                 std::function<void()> cancel) {
  QuestionQueue& questions = CommonPopPanel_Module::GetModule().GetModuleData();
  return questions.Add({std::move(title), std::move(content), {}, std::move(ok), std::move(cancel), true});
}

int App_Panel::ShowPopPanelConst(std::string title, std::vector<PropData> props, std::function<void()> ok,
                                 std::function<void()> cancel) {
  QuestionQueue& questions = PopPanelCost_Module::GetModule().GetModuleData();
  return questions.Add({std::move(title), {}, std::move(props), std::move(ok), std::move(cancel), true});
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
