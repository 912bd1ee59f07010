// Short texts above the own hero, even if they are about another entity.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

class TextTips : public Component {
 public:
  void SetText(Weak<Node> newTarget, std::string text);  // shows the text for MaxShowTime, or until newTarget is gone
  void Reset();
  void Dispose();  // hides the text, and returns it to its pool

  float offsetY = 50;     // above the hero
  float MaxShowTime = 2;  // s

 protected:
  virtual void UpdatePosition();
  virtual void ReturnToPool();

 private:
  void OnEnable() override { Timmer = 0; }
  void LateUpdate() override;
  void CopyFrom(const Component& original) override;
  Child<Text> TextContext{this, "TextContext"};
  Weak<Node> target;
  double Timmer = 0;  // s, since the text was shown
};

// Tells that a task is done. The text stays where its template places it.
class TaskFinishTextTips : public TextTips {
 public:
  TaskFinishTextTips() { MaxShowTime = 3; }
  void SetText(std::string text);

 private:
  void UpdatePosition() override {}
  void ReturnToPool() override;
};
