// What works on a hero, side by side. Food says for how long.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "view/battle_watch.h"

class BuffIconItem : public Component {
 public:
  void Init(int buffId, int level);
  void StartCountdown(int seconds);
  void Reset(int seconds);
  int BuffId = 0;

 private:
  void Update() override;
  Child<Image> bg{this, "bg"}, buffIconItem{this, "buffIconItem"};
  Child<Text> TxtCountdown{this, "TxtCountdown"};
  bool bShowCountdown = false;
  int Countdown = 0;    // s
  float untilNext = 0;  // s: then it shows one less
  BattleWatch watch;
};

class BuffIcons : public Component {
 public:
  void OnAddBuff(int buffID, int level) { IconItem.Add().Init(buffID, level); }
  void OnAddFoodBuff(int buffID, int countdown);  // s; more of the same goes on from there
  void OnRemoveBuff(int buffID);
  void Clear() { IconItem.Clear(); }

 private:
  void Awake() override { icons->axis = LayoutAxis::Horizontal; }
  BuffIconItem* Find(int buffID) const;
  Child<LayoutGroup> icons{this, "icons"};
  Rows<BuffIconItem> IconItem{this, "icons/IconItem"};
};
