// An object that a hero uses: he stands within reach, and presses his context button (Oprate, in names). The houses and
// boards of the town are of this kind, too.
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

class CPlayerOprateEntityBase : public BaseEntity, public Interactable, public IGEventListener {
 public:
  CPlayerOprateEntityBase();
  ~CPlayerOprateEntityBase() override;

  std::atomic<bool> bEnableOprate = true;  // false: of no use to any hero. Views on the main core read this, too
  int OprateTimes = 0;  // presses of the hero who has the button, if the object takes two; 0 again when he loses it
  bool SetNullOnOprate = true;  // the hero loses the button with this press, until his next step. Set by TriggerOprate
  void UpdateOperateEnable(bool enable) { bEnableOprate = enable; }

  virtual FP GetOprateDistance() const { return 2.5_fp; }  // the reach; 0: nobody can use the object
  void OnPlayerMove(Player& player);                       // at each step of each hero
  virtual void OnOprateStart() {}                          // a hero has got the button for this object
  virtual void SetHideName() { ReleaseButton(); }         // takes the button from its hero, and the name off his screen
  virtual void TriggerOprate(Player&) { SetHideName(); }  // a press

  // Events of the main core, for objects of any id. True: handled, and no other object gets the event.
  virtual bool OnDisableOprate(const MLEvent_DisableOprate&) { return false; }  // the player has chosen in its window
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
  // The SetHideName of objects that take two presses. It runs at each press, after OprateTimes was counted up: the name
  // goes, but the hero keeps the button.
  void SetHideNameBetweenPresses();
  // Shows the hero what the object has to say, such as its price, until he loses the button or walks away.
  void ShowTips(const Player& player, bool show);
  virtual void SendShowTips(int64_t /*uin*/, bool /*show*/) {}    // tells the object's view about this player's tips
  virtual void AddOfferToName(LMEvent_MapItemShowName&) const {}  // adds the offer and its price to the name

 private:
  std::set<int> tipViewers;  // ids of the heroes who see the tips
};

// Shows the name of a thing to the hero who has got the button for it, or hides it again. Only the player of this
// device sees names. If the thing has no view yet, the name waits for it, and is left out if he has lost the button by
// then.
void ShowName(BaseEntity& thing, const Player& hero, LMEvent_MapItemShowName name);

// Calls this at each step of the heroes who are in the world now, but not of those who come later. follow false: ends
// that.
void ListenToPlayerMoves(Handler<Player&> callback, bool follow);
