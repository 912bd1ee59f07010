#include "ui/windows/questions.h"

#include <algorithm>

#include "config/cells.h"
#include "config/common_text.h"
#include "core/log/diagnostic.h"
#include "ui/framework/app_panel.h"

int Questions::Ask(Question question) {
  static int last = 0;
  question.number = ++last;
  waiting.push_back(std::move(question));
  App_Panel::Instance().ShowWindow(window);
  return last;
}

// The first question is on the screen: OnClose() removes it with its window.
void Questions::TakeBack(int number) {
  const auto found = std::ranges::find(waiting, number, &Question::number);
  if (found == waiting.end()) return;
  if (found == waiting.begin() && App_Panel::Instance().IsWindowOpened(window))
    App_Panel::Instance().CloseWindow(window);
  else
    waiting.erase(found);
}

void Questions::TakeBackOfScene() {
  // From the last one to the first, which is on the screen. Otherwise, each of them would be shown for a moment.
  for (std::size_t i = waiting.size(); i-- > 0;) {
    if (waiting[i].isOfScene) TakeBack(waiting[i].number);
  }
}

bool Questions::IsAsked(int number) const {
  return std::ranges::find(waiting, number, &Question::number) != waiting.end();
}

const Question& Questions::Current() const {
  static const Question none;
  return waiting.empty() ? none : waiting.front();
}

void Questions::Answer(bool ok) {
  const auto action = ok ? Current().okcallback : Current().cancelcallback;
  App_Panel::Instance().CloseWindow(window);  // first, since the action may ask another question
  if (action) action();
}

void Questions::OnClose() {
  if (!waiting.empty()) waiting.pop_front();
  if (!waiting.empty()) App_Panel::Instance().ShowWindow(window);
}

// --- the windows

void QuestionPanel::OnInitialize() {
  Button_Sure->onClick = [this] { Asked().Answer(true); };
  Button_Close->onClick = [this] { Asked().Answer(false); };
}

void QuestionPanel::SwitchLanguage() {
  Button_Sure->SetText(ECommonText::eText_ok);
  Button_Close->SetText(ECommonText::eText_cancel);
}

// --- asking

int App_Panel::ShowCommonPopPanel(std::string title, std::string content, std::function<void()> ok,
                                  std::function<void()> cancel) {
  Questions& questions = CommonPopPanel_Module::GetModule().GetModuleData();
  return questions.Ask({std::move(title), std::move(content), {}, std::move(ok), std::move(cancel)});
}

int App_Panel::AskInScene(std::string title, std::string content, std::function<void()> ok,
                          std::function<void()> cancel) {
  Questions& questions = CommonPopPanel_Module::GetModule().GetModuleData();
  return questions.Ask({std::move(title), std::move(content), {}, std::move(ok), std::move(cancel), true});
}

int App_Panel::ShowPopPanelConst(std::string title, std::vector<PropData> props, std::function<void()> ok,
                                 std::function<void()> cancel) {
  Questions& questions = PopPanelCost_Module::GetModule().GetModuleData();
  return questions.Ask({std::move(title), {}, std::move(props), std::move(ok), std::move(cancel), true});
}

int AskWhetherHePays(std::string title, std::string_view price, std::function<void()> ok,
                     std::function<void()> cancel) {
  std::vector<PropData> props;
  for (const CellItem& item : CellItems(price)) props.push_back({.Numebr = item.count, .IiD = item.id});
  if (!props.empty())
    return App_Panel::Instance().ShowPopPanelConst(std::move(title), std::move(props), std::move(ok),
                                                   std::move(cancel));
  Diagnostic::Error("FramCfg.sUpgradeCost error");
  return 0;
}

void App_Panel::TakeBack(int question) {  // only one of the two queues has this number
  CommonPopPanel_Module::GetModule().GetModuleData().TakeBack(question);
  PopPanelCost_Module::GetModule().GetModuleData().TakeBack(question);
}

bool App_Panel::IsAsked(int question) const {
  return CommonPopPanel_Module::GetModule().GetModuleData().IsAsked(question) ||
         PopPanelCost_Module::GetModule().GetModuleData().IsAsked(question);
}

void App_Panel::TakeBackOfScene() {
  CommonPopPanel_Module::GetModule().GetModuleData().TakeBackOfScene();
  PopPanelCost_Module::GetModule().GetModuleData().TakeBackOfScene();
}
