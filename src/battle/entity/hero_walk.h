// Walks the hero by his stick: one step each logic frame, as far as nothing is in the way, with the animations for it.
//
// The view moves the own hero ahead of the logic, so that he obeys at once. For each such move it asks this component
// how far he can go (M2L_PlayerPosDelta).
#pragma once

#include <map>
#include <string_view>

#include "battle/world/component.h"
#include "platform/handler.h"
#include "shell/nodes/logic_node.h"

enum class MoveDirType;

class MoveComp : public BaseComponent, public IGEventListener {
 public:
  HandlerList<Player&> ActionPlayerMoveCallBack;  // called at each step, even if a wall stops it, and after jumps
  void AddActionPlayerMove(Handler<Player&> callback) { ActionPlayerMoveCallBack.Add(callback); }
  void RemoveActionPlayerMove(const Handler<Player&>& callback) { ActionPlayerMoveCallBack.Remove(callback); }
  void InvokePlayerMove();

  // --- quicksand (objects/theme_hazards.cpp)
  void SetSpdAndDirTemporarily(TSVector2 newdir);  // he moves like this, whatever his stick does. Units a second
  void ResetSpdAndDir() { bIsSetTemporarily = false; }
  void SetEnablePlayRunAnim(bool enable) { isEnablePlayRunAni = enable; }  // false: he moves with the clip "Idle"

  void CallAwake() override;
  void CallDestroy() override;
  void FrameTick() override;
  bool HandleEvent(BaseEvent& inEvent) override;

  // --- nothing here calls these
  void TakeSnapShot(int frame) override;  // keeps the first one of each frame
  void RollbackTo(int frame) override;    // throws Failure if there is no snapshot

 private:
  Player& GetPlayer() const;
  TSVector AllowedStep(TSVector from, TSVector step) const;
  void UpdateAnimOnRun(TSVector step);
  void TurnLegs(std::string_view state, TSVector step);
  void UpdateAnimOnStand();
  void ChangeAni(std::string_view name);
  void ForceState(std::string_view name, bool history = false);

  bool bIsSetTemporarily = false, isEnablePlayRunAni = true;
  TSVector2 tempDir;      // of SetSpdAndDirTemporarily()
  MoveDirType legsDir{};  // the way he goes, seen from where he faces
  int legsDirFrames = 0;  // logic frames since legsDir changed
  struct Snapshot {
    TSVector2 inputDir;
    Ref<CustomTSTransform> transform;
  };
  std::map<int, Snapshot> snapshots;  // by frame
};
