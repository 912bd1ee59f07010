// Short words above the own hero, whoever they are about.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

class TextTips : public Component {
 public:
  void SetText(Weak<Node> newTarget, std::string text);  // shows it, for its time and no longer than there is a target
  void Reset();
  void Dispose();

  float offsetY = 50;     // above the hero
  float MaxShowTime = 2;  // s

 protected:
  virtual void Place();
  virtual void GiveBack();  // to where its kind waits for the next text

 private:
  void OnEnable() override { Timmer = 0; }
  void LateUpdate() override;
  void CopyFrom(const Component& original) override;
  Child<Text> TextContext{this, "TextContext"};
  Weak<Node> target;
  double Timmer = 0;
};

// A task is done. It stays where its template places it.
class TaskFinishTextTips : public TextTips {
 public:
  TaskFinishTextTips() { MaxShowTime = 3; }
  void SetText(std::string text);

 private:
  void Place() override {}
  void GiveBack() override;
};
