#include "shell/do.h"

#include "shell/events/windows.h"
#include "shell/post.h"

void DoOnLogicCore(std::function<void()> action) {
  X2LBridge::SendM2LOnAdPlaySuccess(OptStatusEnum::NormalOpt,
                                    [action = std::move(action)](OptStatusEnum) { action(); });
}
void DoOnMainCore(std::function<void()> action) { X2MBridge::Send_LMEvent_Callback(std::move(action)); }
