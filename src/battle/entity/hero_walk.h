// Walks the hero by his stick: one step each logic frame, limited by what stands in the way, and the animations with
// it. Between the frames it tells the view, which moves the own hero ahead of the logic, how far it may go.
#pragma once

#include <map>
#include <string_view>

#include "battle/world/component.h"
#include "platform/handler.h"
#include "shell/nodes/logic_node.h"

enum class MoveDirType;

class MoveComp : public BaseComponent, public IGEventListener {
 public:
  HandlerList<Player&> ActionPlayerMoveCallBack;  // told of each step, also one that leads nowhere
  void AddActionPlayerMove(Handler<Player&> callback) { ActionPlayerMoveCallBack.Add(callback); }
  void RemoveActionPlayerMove(const Handler<Player&>& callback) { ActionPlayerMoveCallBack.Remove(callback); }
  void InvokePlayerMove();

  void SetSpdAndDirTemporarily(TSVector2 newdir);  // he walks so, whatever the stick says; units a second
  void ResetSpdAndDir() { bIsSetTemporarily = false; }
  void SetEnablePlayRunAnim(bool enable) { isEnablePlayRunAni = enable; }

  void CallAwake() override;
  void CallDestroy() override;
  void FrameTick() override;
  void TakeSnapShot(int frame) override;  // the first one of a frame stays
  void RollbackTo(int frame) override;    // a Failure when it was not saved
  bool HandleEvent(BaseEvent& inEvent) override;

 private:
  Player& GetPlayer() const;
  TSVector AllowedStep(TSVector from, TSVector step) const;
  void UpdateAnimOnRun(TSVector step);
  void TurnLegs(std::string_view state, TSVector step);
  void UpdateAnimOnStand();
  void ChangeAni(std::string_view name);
  void ForceState(std::string_view name, bool history = false);

  bool bIsSetTemporarily = false, isEnablePlayRunAni = true;
  TSVector2 tempDir;
  MoveDirType lastDir{};
  int sameDir = 0;  // frames
  struct Snapshot {
    TSVector2 inputDir;
    Ref<CustomTSTransform> transform;
  };
  std::map<int, Snapshot> snapshots;  // by frame
};
