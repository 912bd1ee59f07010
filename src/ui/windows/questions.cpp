#include "ui/windows/questions.h"

#include <algorithm>

#include "ui/framework/app_panel.h"

int Questions::Ask(Question question) {
  static int last = 0;
  question.number = ++last;
  waiting.push_back(std::move(question));
  App_Panel::Instance().ShowWindow(window);
  return last;
}

void Questions::TakeBack(int number) {
  const auto found = std::ranges::find(waiting, number, &Question::number);
  if (found == waiting.end()) return;
  if (found == waiting.begin() && App_Panel::Instance().IsWindowOpened(window))
    App_Panel::Instance().CloseWindow(window);
  else
    waiting.erase(found);
}

const Question& Questions::Current() const {
  static const Question none;
  return waiting.empty() ? none : waiting.front();
}

void Questions::Answer(bool ok) {
  const auto action = ok ? Current().okcallback : Current().cancelcallback;
  App_Panel::Instance().CloseWindow(window);  // first: the action may ask the next one
  if (action) action();
}

void Questions::OnClose() {
  if (!waiting.empty()) waiting.pop_front();
  if (!waiting.empty()) App_Panel::Instance().ShowWindow(window);
}

// --- a text and two buttons

static Questions& Common() { return CommonPopPanel_Module::GetModule().GetModuleData(); }

void CommonPopPanel_Panel::OnInitialize() {
  Button_Sure->onClick = [] { Common().Answer(true); };
  Button_Close->onClick = [] { Common().Answer(false); };
}
void CommonPopPanel_Panel::OnOpen() { Text_Content->text = Common().Current().content; }
void CommonPopPanel_Panel::OnClose() { Common().OnClose(); }

void App_Panel::TakeBack(int question) { Common().TakeBack(question); }

int App_Panel::ShowCommonPopPanel(std::string title, std::string content, std::function<void()> ok,
                                  std::function<void()> cancel) {
  return Common().Ask({std::move(title), std::move(content), {}, std::move(ok), std::move(cancel)});
}
