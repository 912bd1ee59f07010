// The icons of a hero's buffs, side by side. Buffs of food show the seconds that are left.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "view/battle_watch.h"

class BuffIconItem : public Component {
 public:
  void Init(int buffId, int level);  // the level is part of the node's name only
  void StartCountdown(int seconds);
  void Reset(int seconds);  // a running countdown goes on from this number
  int BuffId = 0;

 private:
  void Update() override;
  Child<Image> bg{this, "bg"}, buffIconItem{this, "buffIconItem"};
  Child<Text> TxtCountdown{this, "TxtCountdown"};
  bool bShowCountdown = false;
  int Countdown = 0;    // the number that is shown next, in s
  float untilNext = 0;  // s until it is shown
  BattleStopwatch watch;
};

class BuffIcons : public Component {
 public:
  void OnAddBuff(int buffID, int level) { IconItem.Add().Init(buffID, level); }
  void OnAddFoodBuff(int buffID, int countdown);  // countdown: s. If the icon exists, it goes on from this number
  void OnRemoveBuff(int buffID);
  void Clear() { IconItem.Clear(); }

 private:
  void Awake() override { icons->axis = LayoutAxis::Horizontal; }
  BuffIconItem* Find(int buffID) const;
  Child<LayoutGroup> icons{this, "icons"};
  ChildList<BuffIconItem> IconItem{this, "icons/IconItem"};
};
