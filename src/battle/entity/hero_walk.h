// Walks a hero by his player's stick: one step in each logic frame, as far as nothing is in the way. Then it chooses
// his animation state: "Run" or "Idle", or the state of an attack for his direction, such as "BackAttackPrev".
//
// The view moves the own hero ahead of the logic, so that he obeys at once. For each of these moves, the view asks this
// component how far he can go (M2L_PlayerPosDelta).
#pragma once

#include <map>
#include <string_view>

#include "battle/world/component.h"
#include "platform/handler.h"
#include "shell/nodes/logic_node.h"

enum class MoveDirType;

class MoveComp : public BaseComponent, public IGEventListener {
 public:
  HandlerList<Player&> ActionPlayerMoveCallBack;  // called at each step, even if a wall stops the hero
  void AddActionPlayerMove(Handler<Player&> callback) { ActionPlayerMoveCallBack.Add(callback); }
  void RemoveActionPlayerMove(const Handler<Player&>& callback) { ActionPlayerMoveCallBack.Remove(callback); }
  void InvokePlayerMove();  // calls the callbacks without a step, as after a jump or a revival

  // --- quicksand (objects/theme_hazards.cpp)
  void SetSpdAndDirTemporarily(TSVector2 velocity);  // m a second. Moves the hero, whatever his stick does
  void ResetSpdAndDir() { isInQuicksand = false; }
  void SetEnablePlayRunAnim(bool enable) { showsRun = enable; }  // false: the hero moves in the state "Idle"

  void CallAwake() override;
  void CallDestroy() override;
  void FrameTick() override;
  bool HandleEvent(BaseEvent& inEvent) override;

  // --- nothing here calls these
  void TakeSnapShot(int frame) override;  // keeps the first one of each frame
  void RollbackTo(int frame) override;    // throws Failure if there is no snapshot

 private:
  Player& GetPlayer() const;
  TSVector AllowedStep(TSVector from, TSVector step) const;  // what obstacles leave of it
  void Walk();
  void ChooseWalkingState(TSVector step);
  void ChooseStandingState();
  void TurnLegs(std::string_view state, TSVector step);
  void SetStance(std::string_view name);
  void ForceState(std::string_view name);

  bool showsRun = true;  // see SetEnablePlayRunAnim()
  bool isInQuicksand = false;
  TSVector2 quicksandVelocity;  // m a second. Moves the hero in place of his stick
  MoveDirType legsDir{};        // whether the last step led ahead or back, seen from where the hero faces
  int legsDirFrames = 0;        // logic frames for which legsDir has been the same
  struct Snapshot {
    TSVector2 inputDir;
    Ref<CustomTSTransform> transform;
  };
  std::map<int, Snapshot> snapshots;  // by frame
};
