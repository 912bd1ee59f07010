// Short messages that come and go above all windows, from the first screen on and while scenes change. They are shown
// one at a time; the others wait. Nobody sees them while there is no screen. Main thread.
#pragma once

#include <deque>

#include "core/framework/game_object_pool.h"
#include "platform/engine/animator.h"
#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "platform/handler.h"

class FloatTipsCtrl : public Component {
 public:
  void Init(std::string value1, std::string value2, float time);  // s
  void Destroy();                                                 // at once
  const std::string& tipValue1() const { return text1->text; }
  bool ForceEndOnce = false;  // it vanishes from the next frame on, whatever its time

 private:
  void Awake() override;
  void Update() override;
  void OnMessage(std::string_view name, std::string_view text) override;

  Child<Text> text1{this, "Image_BG/Text1"}, text2{this, "Image_BG/Text2"};
  Child<Animator> ani{this, ""};
  float tipTime = 0;
  double time = 0;         // that it has been shown
  bool bPlayMiss = false;  // it vanishes
};

class FloatTipsManager : public Component {
 public:
  static FloatTipsManager* Instance();                            // null: no screen
  static void Show(std::string value1, std::string value2 = "");  // nothing while one of that first line is shown
  static void ShowSkill(int skillId);
  static void ShowImmediately(std::string value1, std::string value2, float time);  // s; the current one goes
  static void Clear();                                                              // and nothing waits any more
  static void Destroy();  // the current one ends at once, as in every pause
  HandlerList<const std::string&> onShow;

 private:
  friend FloatTipsCtrl;
  struct TipsData {
    std::string value1, value2;
  };
  static constexpr float usualTime = 3;  // s
  void Begin(const TipsData& tip, float time);
  void OnTipMissing(const FloatTipsCtrl& tip);  // it begins to vanish
  void OnTipEnd(FloatTipsCtrl& tip);

  std::deque<TipsData> mCacheList;  // that wait
  Weak<FloatTipsCtrl> _curTip;
  int onScreen = 0;  // those that vanish, too
  Weak<GameObjectPool> pool;
};
