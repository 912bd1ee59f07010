// An object that a hero uses: he stands within reach, and presses his context button. In names, "Oprate" stands for
// this. The houses and boards of the town are such objects, too.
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

class UsableObject : public BaseEntity, public Interactable, public IGEventListener {
 public:
  UsableObject();
  ~UsableObject() override;

  std::atomic<bool> bEnableOprate = true;  // false: no hero can use the object. Views on the main core read this, too
  int OprateTimes = 0;  // presses so far, if the object takes two. 0 again when the hero loses the button
  // Set by TriggerOprate. True: the hero has no button for the object until his next step.
  bool SetNullOnOprate = true;
  void UpdateOperateEnable(bool enable) { bEnableOprate = enable; }

  virtual FP GetOprateDistance() const { return 2.5_fp; }  // the reach; 0: nobody can use the object
  void OnPlayerMove(Player& player);                       // at each step of each hero
  virtual void OnOprateStart() {}                          // a hero has got the button for this object
  virtual void SetHideName() { ReleaseButton(); }          // the hero loses the button, and his player sees no name
  virtual void TriggerOprate(Player&) { SetHideName(); }   // a press

  // Events of the main core. Each object gets them, and looks whether its own id is meant. True: handled, and no other
  // object gets the event.
  virtual bool OnDisableOprate(const MLEvent_DisableOprate&) { return false; }  // the player is done with its window
  virtual bool OnTransmitData(const MLEvent_TransmitData&) { return false; }    // a plot of the farm has changed

  bool HandleEvent(BaseEvent& inEvent) override;
  void CallAwake() override;
  void CallStart() override;
  void OnDispose() override;

 protected:
  BaseEntity& GetEntity() override { return *this; }
  SkillBtnState ButtonState() const override;
  void OnButtonChanged(Player& player, bool gets) override;
  void OnButtonPress(Player& player) override;
  void OnBindPhysics(int) override {}
  // The SetHideName() of objects that take two presses. After a press, the player sees no name, but the hero keeps the
  // button.
  void SetHideNameBetweenPresses();
  // Shows the hero what the object has to say, such as its price, until he loses the button or walks away.
  void ShowTips(const Player& player, bool show);
  virtual void SendShowTips(int64_t /*uin*/, bool /*show*/) {}    // tells the object's view about this player's tips
  virtual void AddOfferToName(LMEvent_MapItemShowName&) const {}  // adds the offer and its price to the name

 private:
  std::set<int> tipViewers;  // ids of the heroes who see the tips
};
using CPlayerOprateEntityBase = UsableObject;  // its name in the game

// Shows or hides the name of a thing, when a hero gets or loses the button for it. Only the player of this device sees
// names. If the thing has no view yet, the name is shown as soon as it has one and the hero still has the button.
void ShowName(BaseEntity& thing, const Player& hero, LMEvent_MapItemShowName name);

// From now on, calls the callback at each step of the heroes who are in the world now, but not of those who come later.
void ListenToPlayerMoves(const Handler<Player&>& callback);
void StopListeningToPlayerMoves(const Handler<Player&>& callback);
