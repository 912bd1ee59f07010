// Bars that fill: a plain one, one with a counter, and one that runs through levels.
#pragma once

#include <functional>
#include <map>

#include "platform/engine/children.h"
#include "platform/engine/tween.h"
#include "platform/engine/widgets.h"

class ProgressEvent : public Component {  // the plain bar
 public:
  Weak<Slider> slider;  // gets the same value; may be null
  float Value() const { return value; }
  void SetValue(float share);  // 0 is empty, 1 is full; limited to that

 protected:
  virtual void OnAwake() {}

 private:
  void Awake() override;
  void InitFill();
  void RefreshSize();
  void UpdateFill();
  Child<Rectangle> fill{this, "Slider/Fill"};
  float width = 0, height = 0;  // of the full bar
  float value = 0;
  bool isMeasured = false;  // width and height are known
};

// A bar with a counter, such as "3/10". Its animations also run while the game is paused.
class ProgressLabelEvent : public ProgressEvent {
 public:
  std::function<void(int current, int max)> OnValueChanged;
  int Current() const { return current; }
  void SetCurrent(int count);
  int Max() const { return max; }
  void SetText(std::string value) { text->text = std::move(value); }

  // --- nothing here calls these
  void SetCurrentCount(int count);  // changes the counter, and not the bar. Ignores a count below 0
  void SetMax(int count);           // ignores a count below 1
  // Counts up or down to the number `after`, in alltime seconds or less, while the text is larger. The returned tween
  // ends when the text has its normal size again.
  Weak<Tween> PlayCount(int after, float alltime);
  void PlayPercent(float after, float time);    // moves the bar alone, to a value from 0 to 1; s
  void PlayTextScale(float scale, float time);  // s

 private:
  void UpdateValue();
  Child<Text> text{this, "Slider/Text"};
  int current = 0, max = 10;
  Weak<Tween> running;  // moves the bar; a new animation replaces it
};

// Animates a bar that is filled level by level, like experience. Nothing here uses it. Values from the game's data are
// multiplied by 100: a level that needs 2 is full at 200.
class ProgressAnimationControl : public Object {
 public:
  using Levels = std::map<int, float>;  // what each level needs, before the multiplication
  struct ProgressTransfer {             // what the bar shows now
    float currentvalue = 0;             // within the level
    float changevalue = 0;              // shown since the last Play()
    int currentlevel = 1;
    bool islevelup = false;  // true in the one callback that reports a new level
    bool isend = true;       // the animation is over
    Levels levellist;

    void SetValue(float value);
    float getcurrentmax() const { return MaxOf(levellist, currentlevel); }
    float percent() const;
    void init(int level, float value);
    void init();
    void clear() { changevalue = 0; }
    void levelup() { ++currentlevel; }
    std::string ToString() const;
  };

  void Init(int level, float value, Levels levels);
  Weak<Tween> Play(float add);  // also adds what the last Play() has not shown yet
  void KillSequence();          // stops the bar where it is
  void Dispose() { KillSequence(); }

  float progresstime = 1;  // s for a whole level

  // --- nothing here calls these
  void SetUpdate(std::function<void(ProgressTransfer&)> callback) { updatecallback = std::move(callback); }

 private:
  static float MaxOf(const Levels& levels, int level);  // multiplied by 100. -1: no such level
  enum class Step { Filling, LevelUp, End };
  void NotifyStep(Step step);

  static constexpr int topLevel = 10;  // in this level, each Play() fills the bar to its end
  ProgressTransfer mTransfer;
  float currentaddvalue = 0;  // what the last Play() adds in all
  Weak<Tween> seq;
  std::function<void(ProgressTransfer&)> updatecallback;
};
