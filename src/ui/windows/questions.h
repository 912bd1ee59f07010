// Questions to the player, with an ok and a cancel button. Each is shown when the one before it was answered.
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
  std::vector<PropData> props;                       // the price
  std::function<void()> okcallback, cancelcallback;  // may be empty
  bool endsWithScene = false;                        // true: RemoveSceneQuestions() removes it
  int number = 0;                                    // set by Add(); different for all questions
};

// The queue of one window.
class QuestionQueue {
 public:
  explicit QuestionQueue(PanelType window) : window(window) {}
  int Add(Question question);  // returns its number
  void Remove(int number);     // removes it, without a callback; ignored if it was answered
  void RemoveSceneQuestions();
  bool IsPending(int number) const;

  // --- for the window that shows them
  enum Choice { Ok, Cancel };
  const Question& Current() const;  // an empty one if the window was opened without a question
  void Answer(Choice choice);       // closes the window, and calls the callback. Ignores a double tap
  void OnClose();                   // removes the question, also if it has no answer, and shows the next one

 private:
  PanelType window;
  std::deque<Question> questions;
  double answerableFrom = 0;  // s, by Time::RealNow(). Answer() does nothing before
};

// Asks whether the player pays a price. The price is a cell of a table, kind;item;count|…: "1;7;20|1;8;5". Returns the
// question's number. 0: the price can't be read, and the player isn't asked.
int ShowPriceQuestion(std::string title, std::string_view price, std::function<void()> ok,
                      std::function<void()> cancel = {});

// Pauses the run of a player without a team until GameMgr::SetPauseGame(false, window). For windows that come at any
// moment, also in a fight, and cover all buttons. A team can't wait for one player.
void PauseSoloRun(const void* window);

class CommonPopPanel_Module : public Module<CommonPopPanel_Module> {
 public:
  struct ModuleData : QuestionQueue {
    ModuleData() : QuestionQueue(PanelType::WindowID_CommonPopPanel) {}
  };
};

class PopPanelCost_Module : public Module<PopPanelCost_Module> {
 public:
  struct ModuleData : QuestionQueue {
    ModuleData() : QuestionQueue(PanelType::WindowID_PopPanelCost) {}
  };
};

// The base of the windows that show a queue of questions.
class QuestionPanel : public CPanelBase {
 protected:
  virtual QuestionQueue& GetQueue() = 0;
  void OnInitBefore() override { staysInFront = true; }
  void OnInitialize() override;
  void SwitchLanguage() override;
  void OnShowAgain() override { OnOpen(); }  // shows the new question, if a logout has removed the old one
  void OnClose() override { GetQueue().OnClose(); }

 private:
  // "OK", "cancel"
  Child<CButtonVok> Button_Sure{this, "Button_Sure", "确定"}, Button_Close{this, "Button_Close", "取消"};
};

class CommonPopPanel_Panel : public QuestionPanel {
  Child<Text> Text_Content{this, "Text_Content"};
  QuestionQueue& GetQueue() override { return CommonPopPanel_Module::GetModule().GetModuleData(); }
  void OnOpen() override;
  void OnClose() override;
};
