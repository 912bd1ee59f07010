// An object that a hero operates: he stands within reach, and his context button acts on it. It serves one hero at a
// time. The town's objects are of this kind, too.
#pragma once

#include <atomic>

#include "battle/entity/base_entity.h"
#include "battle/world/event_mgr.h"
#include "shell/events/screen.h"
#include "shell/nodes/logic_node.h"

enum class SkillBtnState;

class CPlayerOprateEntityBase : public BaseEntity, public IGEventListener {
 public:
  CPlayerOprateEntityBase();
  ~CPlayerOprateEntityBase() override;

  Ref<Player> playerObj;                   // whom it serves, with or without his button
  std::atomic<bool> bEnableOprate = true;  // windows of the town switch it, too
  int OprateTimes = 0;                     // presses, where it takes two
  bool SetNullOnOprate = true;             // a press gives the button back; read right after TriggerOprate
  void UpdateOperateEnable(bool enable) { bEnableOprate = enable; }

  virtual FP GetOprateDistance() const { return 2.5_fp; }
  virtual void OnPlayerMove(Player& player);
  virtual void InInteractiveDistance(Player& player);
  virtual void OnOprateStart() {}
  virtual void SetHideName();  // lets go of the hero
  virtual void TriggerOprate(Player&) { SetHideName(); }
  virtual bool OnDisableOprate(const MLEvent_DisableOprate&) { return false; }
  virtual bool OnTransmitData(const MLEvent_TransmitData&) { return false; }

  bool HandleEvent(BaseEvent& inEvent) override;
  void CallAwake() override;
  void CallStart() override;
  void OnDispose() override;
  void LetGo() override;

 protected:
  void OnBindPhysics(int) override {}
  // For objects that take two presses: the hero and his button stay until he leaves or the sequence is over.
  void SetHideNameBetweenPresses();
  virtual void SendShowTips(int64_t, bool) {}  // whose, and whether they show

 private:
  void OnPlayerDetroyed(const std::string& eventKey, int nType, const EventArgs& args);
};

// Tells an object of every step of the heroes who are in the world now, or no longer.
void FollowPlayerMoves(Handler<Player&> callback, bool follow);

// The hero forgets an object that has ended, and his button what it did to it.
void ForgetTarget(Player* player, const BaseEntity& target, SkillBtnState own);
