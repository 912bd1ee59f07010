#include "ui/framework/app_panel.h"

#include <utility>

App_Panel& App_Panel::Instance() {
  static App_Panel instance;
  return instance;
}

void App_Panel::ShowCommonPopPanel(std::string title, std::string content, std::function<void()> confirm,
                                   std::function<void()> cancel) {
  this->title = std::move(title);
  this->content = std::move(content);
  this->confirm = std::move(confirm);
  this->cancel = std::move(cancel);
  ShowWindow(PanelType::WindowID_CommonPopPanel);
}

void App_Panel::Answer(bool confirmed) {
  CloseWindow(PanelType::WindowID_CommonPopPanel);
  const auto action = confirmed ? confirm : cancel;  // a copy: it may open the next pop-up
  if (action) action();
}
