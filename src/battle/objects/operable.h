// An object that a hero operates: he stands within reach, and his context button acts on it. The town's objects are of
// this kind, too.
#pragma once

#include <atomic>
#include <set>

#include "battle/entity/context_button.h"
#include "battle/world/base_entity.h"
#include "battle/world/event_mgr.h"
#include "shell/nodes/logic_node.h"

struct LMEvent_MapItemShowName;
struct MLEvent_DisableOprate;
struct MLEvent_TransmitData;

class CPlayerOprateEntityBase : public BaseEntity, public ContextThing, public IGEventListener {
 public:
  CPlayerOprateEntityBase();
  ~CPlayerOprateEntityBase() override;

  std::atomic<bool> bEnableOprate = true;  // windows of the town switch it, too
  int OprateTimes = 0;                     // presses, where it takes two; they end with the button
  bool SetNullOnOprate = true;             // a press gives the button back; read right after TriggerOprate
  void UpdateOperateEnable(bool enable) { bEnableOprate = enable; }

  virtual FP GetOprateDistance() const { return 2.5_fp; }
  void OnPlayerMove(Player& player);
  virtual void OnOprateStart() {}
  virtual void SetHideName() { Withdraw(); }
  virtual void TriggerOprate(Player&) { SetHideName(); }
  virtual bool OnDisableOprate(const MLEvent_DisableOprate&) { return false; }
  virtual bool OnTransmitData(const MLEvent_TransmitData&) { return false; }

  bool HandleEvent(BaseEvent& inEvent) override;
  void CallAwake() override;
  void CallStart() override;
  void OnDispose() override;

 protected:
  BaseEntity& Thing() override { return *this; }
  SkillBtnState Use() const override;
  void OnButton(Player& player, bool gets) override;
  void OnPress(Player& player) override;
  void OnBindPhysics(int) override {}
  // For objects that take two presses: the hero and his button stay until he leaves or the sequence is over.
  void SetHideNameBetweenPresses();
  void ShowTips(const Player& player, bool show);           // until he leaves
  virtual void SendShowTips(int64_t, bool) {}               // whose, and whether they show
  virtual void Describe(LMEvent_MapItemShowName&) const {}  // what it offers to the hero in reach

 private:
  std::set<int> readers;  // heroes who read what their presses have shown
};

// Tells a thing's view that the own hero has its button now, or no longer. It may come later than he.
void ShowName(BaseEntity& thing, const Player& hero, LMEvent_MapItemShowName name);

// Tells an object of every step of the heroes who are in the world now, or no longer.
void FollowPlayerMoves(Handler<Player&> callback, bool follow);
