// Verification codes for phones, and how long the player has to wait until he may request another one.
#include <algorithm>

#include "lobby/login/login_module.h"
#include "net/proto_controller.h"
#include "platform/clock.h"

int Login_Module::SecondsToNextCode() {
  constexpr int64_t secondsBetweenCodes = 120, second = 1'000'000'000;  // second: in ns
  const auto requestTime = GetModuleData().codeRequestTime;
  if (!requestTime) return 0;
  const int64_t begunSeconds = (Clock::Get().MonotonicNs() - *requestTime) / second + 1;  // with the current second
  return int(std::max<int64_t>(secondsBetweenCodes - begunSeconds, 0));
}

void Login_Module::sendIdentifyCodeReq(const std::string&, std::function<void(bool)> callback) {
  Connect();
  GetModuleData().codeRequestTime = Clock::Get().MonotonicNs();
  _onIdetifyCodeRsp = std::move(callback);
}

// After a refusal the player may request another code at once.
void Login_Module::ParseIdentifyCodeRsp(const TMsgRspVerificationCode& rsp) {
  if (rsp.iRet == 0) return;
  ProtoErrorTip::ShowTips(rsp.iRet);
  GetModuleData().codeRequestTime = std::nullopt;
  if (const auto callback = std::exchange(_onIdetifyCodeRsp, nullptr)) callback(false);
}
