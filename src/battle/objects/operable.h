// Objects that a hero uses: he stands within reach, and presses his context button. The portal, merchants and cages are
// such objects, and so are the houses of the town. In names, "Oprate" stands for using them.
#pragma once

#include <atomic>
#include <vector>

#include "battle/entity/context_button.h"
#include "battle/world/base_entity.h"
#include "battle/world/event_mgr.h"
#include "shell/nodes/logic_node.h"

struct LMEvent_MapItemShowName;

class UsableObject : public BaseEntity, public Interactable, public IGEventListener {
 public:
  UsableObject();
  ~UsableObject() override;

  std::atomic<bool> bEnableOprate = true;  // false: no hero can use the object. Views on the main core read this, too
  void UpdateOperateEnable(bool enable) { bEnableOprate = enable; }
  virtual FP GetOprateDistance() const { return 2.5_fp; }  // the reach; 0: nobody can use the object

  // A hero has pressed his button. ReleaseButton() takes the button from all heroes until their next step, and
  // StopServing() only from this hero. Without these calls, he can press again at once.
  virtual void TriggerOprate(Player&) { ReleaseButton(); }
  virtual void OnPlayerMove(Player& player);  // at each step of each hero

  bool HandleEvent(BaseEvent&) override { return eventPassedOn; }
  void CallAwake() override;
  void CallStart() override;
  void OnDispose() override;

  // --- nothing here calls this: the old name of ReleaseButton()
  void SetHideName() { ReleaseButton(); }

 protected:
  // The events of the main core that HandleEvent() gets. They come to each object that listens, so HandleEvent() has to
  // look whether this object is meant.
  virtual std::vector<eFakeEventIdDefs> EventKeys() const { return {}; }

  BaseEntity& GetEntity() override { return *this; }
  SkillBtnState ButtonState() const override;
  void OnButtonChanged(Player& player, bool gets) override;  // shows NameToShow(), or hides it
  virtual LMEvent_MapItemShowName NameToShow() const;        // the name, and what else the player sees with it
  void OnButtonPress(Player& player) override { TriggerOprate(player); }
  void OnBindPhysics(int) override {}
};
using CPlayerOprateEntityBase = UsableObject;  // old name

// Shows the name of a thing, or hides it if name.bShow is false. Only the player of this device sees names. If the
// thing has no view yet, the name is shown as soon as it has one and the hero still has the button.
void ShowName(BaseEntity& thing, const Player& hero, LMEvent_MapItemShowName name);

// From now on, calls the callback at each step of the heroes who are in the world now, but not of those who come later.
void ListenToPlayerMoves(const Handler<Player&>& callback);
void StopListeningToPlayerMoves(const Handler<Player&>& callback);
