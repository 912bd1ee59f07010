#include "shell/do.h"

#include "battle/world/battle_run.h"
#include "shell/events/windows.h"
#include "shell/post.h"

void ChangeWorld(std::function<void()> action) {
  DoOnLogicCore([action = std::move(action)] {
    if (!BattleRun::Get().team) action();
  });
}
void DoOnLogicCore(std::function<void()> action) {
  X2LBridge::SendM2LOnAdPlaySuccess(OptStatusEnum::NormalOpt,
                                    [action = std::move(action)](OptStatusEnum) { action(); });
}
void DoOnMainCore(std::function<void()> action) { X2MBridge::Send_LMEvent_Callback(std::move(action)); }
