// Questions to the player. They wait in line: each is shown once the one before it is answered, and its buttons do what
// it says.
#pragma once

#include <deque>
#include <functional>
#include <string>
#include <vector>

#include "core/framework/module.h"
#include "shell/events/prop_data.h"
#include "ui/framework/panel.h"
#include "ui/framework/window_table.h"
#include "ui/widgets/button_vok.h"

struct Question {
  std::string title, content;
  std::vector<PropData> props;  // what it costs
  std::function<void()> okcallback, cancelcallback;
  bool isOfScene = false;  // else it outlives the scene in which it was asked
  int number = 0;
};

class Questions {
 public:
  explicit Questions(PanelType window) : window(window) {}
  int Ask(Question question);  // answers its number
  void TakeBack(int number);   // without an answer; nothing when it has been answered
  void TakeBackOfScene();
  bool IsAsked(int number) const;

  // For the window that shows them.
  const Question& Current() const;  // an empty one when somebody has opened the window without a question
  void Answer(bool ok);
  void OnClose();  // whoever closes it has done with the question that it shows

 private:
  PanelType window;
  std::deque<Question> waiting;
};

// Whether he pays what a cell kind;item;count|… says. Answers the question's number; 0: it can't be read, and nobody
// asks.
int AskWhetherHePays(std::string title, std::string_view price, std::function<void()> ok,
                     std::function<void()> cancel = {});

class CommonPopPanel_Module : public Module<CommonPopPanel_Module> {
 public:
  struct ModuleData : Questions {
    ModuleData() : Questions(PanelType::WindowID_CommonPopPanel) {}
  };
};

class PopPanelCost_Module : public Module<PopPanelCost_Module> {
 public:
  struct ModuleData : Questions {
    ModuleData() : Questions(PanelType::WindowID_PopPanelCost) {}
  };
};

class QuestionPanel : public CPanelBase {
 protected:
  virtual Questions& Asked() = 0;
  void OnInitBefore() override { staysInFront = true; }
  void OnInitialize() override;
  void SwitchLanguage() override;
  void OnAskedAgain() override { OnOpen(); }  // the question that it showed may have been forgotten with its player
  void OnClose() override { Asked().OnClose(); }

 private:
  Child<CButtonVok> Button_Sure{this, "Button_Sure", "确定"}, Button_Close{this, "Button_Close", "取消"};
};

class CommonPopPanel_Panel : public QuestionPanel {
  Child<Text> Text_Content{this, "Text_Content"};
  Questions& Asked() override { return CommonPopPanel_Module::GetModule().GetModuleData(); }
  void OnOpen() override { Text_Content->text = Asked().Current().content; }
};
