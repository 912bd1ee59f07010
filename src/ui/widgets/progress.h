// Bars that fill.
#pragma once

#include <functional>
#include <map>

#include "platform/engine/children.h"
#include "platform/engine/tween.h"
#include "platform/engine/widgets.h"

class ProgressEvent : public Component {
 public:
  Weak<Slider> slider;  // follows, if there is one
  float Value() const { return value; }
  void SetValue(float share);  // cut to 0 to 1

 protected:
  virtual void OnAwake() {}

 private:
  void Awake() override;
  void InitFill();
  void RefreshSize();
  void UpdateFill();
  Child<Rectangle> fill{this, "Slider/Fill"};
  float width = 0, height = 0;  // of the full one
  float value = 0;
  bool isMeasured = false;
};

// With a counter, as in 3/10. Its animations run on while the game stands still.
class ProgressLabelEvent : public ProgressEvent {
 public:
  std::function<void(int current, int max)> OnValueChanged;
  int Current() const { return current; }
  void SetCurrent(int count);
  int Max() const { return max; }
  void SetText(std::string value) { text->text = std::move(value); }

  void PlayTextScale(float scale, float time);  // s

  // --- nothing here calls these
  void SetCurrentCount(int count);  // changes the text alone; a negative one nothing
  void SetMax(int count);           // below 1 nothing changes
  // One by one, in that time or faster. Answers what is over when the text has its size again.
  Weak<Tween> PlayCount(int after, float alltime);
  void PlayPercent(float after, float time);

 private:
  void UpdateValue();
  Child<Text> text{this, "Slider/Text"};
  int current = 0, max = 10;
  Weak<Tween> running;  // moves the bar; a newer one takes its place
};

// Fills a bar level by level, as experience does. Levels and values come from the game's data; the bar counts in
// hundredths of them.
class ProgressAnimationControl : public Object {
 public:
  using Levels = std::map<int, float>;        // how much each takes
  struct ProgressTransfer {                   // what is shown now
    float currentvalue = 0, changevalue = 0;  // within the level; since the last Play
    int currentlevel = 1;
    bool islevelup = false, isend = true;  // the first for a single step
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
  Weak<Tween> Play(float add);  // together with what the last one has not shown yet
  void KillSequence();          // where it stands
  void Dispose() { KillSequence(); }

  float progresstime = 1;  // s for a whole level

  // --- nothing here calls these
  void SetUpdate(std::function<void(ProgressTransfer&)> callback) { updatecallback = std::move(callback); }

 private:
  static float MaxOf(const Levels& levels, int level);  // -1: there is no such level
  enum class Step { Fills, LevelUp, End };
  void Tell(Step step);

  static constexpr int topLevel = 10;  // is always full
  ProgressTransfer mTransfer;
  float currentaddvalue = 0;
  Weak<Tween> seq;
  std::function<void(ProgressTransfer&)> updatecallback;
};
