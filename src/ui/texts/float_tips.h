// Tips: short messages above all windows, which vanish by themselves. They are shown one after the other, also while
// the scene changes. Main thread.
#pragma once

#include <deque>

#include "core/framework/game_object_pool.h"
#include "platform/engine/animator.h"
#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "platform/handler.h"

// A tip on the screen. "Miss" in the names: to vanish.
class FloatTipsCtrl : public Component {
 public:
  void Init(std::string value1, std::string value2, float time);  // the two lines; s until the tip vanishes
  void Destroy();                                                 // removes the tip at once
  const std::string& tipValue1() const { return text1->text; }
  bool ForceEndOnce = false;  // true: starts to vanish in the next frame

 private:
  void Awake() override;
  void Update() override;
  void OnMessage(std::string_view name, std::string_view text) override;

  Child<Text> text1{this, "Image_BG/Text1"}, text2{this, "Image_BG/Text2"};
  Child<Animator> ani{this};
  float tipTime = 0;
  double time = 0;         // s since the tip appeared
  bool bPlayMiss = false;  // the tip is vanishing
};

class FloatTipsManager : public Component {
 public:
  static FloatTipsManager* Instance();  // null: "PanelTop" doesn't exist yet
  // Ignored while the same value1 is shown. The log gets value1, so it must not contain a player's name or a secret.
  static void Show(std::string value1, std::string value2 = "");
  static void ShowSkill(int skillId);                                               // name and description
  static void ShowImmediately(std::string value1, std::string value2, float time);  // s; replaces the current tip
  static void Clear();                     // removes the current tip and all that wait
  static void Destroy();                   // removes the current tip; each pause does this
  HandlerList<const std::string&> onShow;  // value1 of each tip, also if it has to wait

 private:
  friend FloatTipsCtrl;
  struct TipsData {
    std::string value1, value2;
  };
  static constexpr float defaultSeconds = 3;  // s
  void ShowTip(const TipsData& tip, float time);
  void OnTipMissing(const FloatTipsCtrl& tip);  // the tip begins to vanish
  void OnTipEnd(FloatTipsCtrl& tip);

  std::deque<TipsData> mCacheList;  // waiting tips
  Weak<FloatTipsCtrl> _curTip;      // null while the last tip vanishes
  int visibleCount = 0;             // tips, also vanishing ones
  Weak<GameObjectPool> pool;
};
