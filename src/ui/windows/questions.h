// Questions to the player. They wait in line: each is shown once the one before it is answered, and its buttons do what
// it says.
#pragma once

#include <deque>
#include <functional>
#include <string>
#include <vector>

#include "battle/world/prop_data.h"
#include "lobby/module.h"
#include "ui/framework/panel.h"
#include "ui/framework/window_table.h"

struct Question {
  std::string title, content;
  std::vector<PropData> props;  // what it costs
  std::function<void()> okcallback, cancelcallback;
  int number = 0;
};

class Questions {
 public:
  explicit Questions(PanelType window) : window(window) {}
  int Ask(Question question);  // answers its number
  void TakeBack(int number);   // without an answer; nothing when it has been answered

  // For the window that shows them.
  const Question& Current() const;  // an empty one when somebody has opened the window without a question
  void Answer(bool ok);
  void OnClose();  // whoever closes it has done with the question that it shows

 private:
  PanelType window;
  std::deque<Question> waiting;
};

class CommonPopPanel_Module : public Module<CommonPopPanel_Module> {
 public:
  struct ModuleData : Questions {
    ModuleData() : Questions(PanelType::WindowID_CommonPopPanel) {}
  };
};

class CommonPopPanel_Panel : public CPanelBase {
  Child<Text> Text_Content{this, "Text_Content"};
  Child<Button> Button_Sure{this, "Button_Sure", "确定"}, Button_Close{this, "Button_Close", "取消"};
  void OnInitialize() override;
  void OnOpen() override;
  void OnClose() override;
};
