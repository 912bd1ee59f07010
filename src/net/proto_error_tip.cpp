/*
 * Looks up the text for an error code, with a fallback that contains the number.
 */
#include "net/proto_error_tip.h"

#include "config/common_text.h"
#include "net/network_state_handler.h"
#include "platform/text.h"

std::string ProtoErrorTip::GetErrorText(int code) {
  const std::string text = CommonText(ECommonText(code));
  return text.empty() ? Format("{0}错误码未配置", code) : text;  // "there is no text for the error code"
}

void ProtoErrorTip::ShowTips(int code) {
  // The hook may be unset; then no tip appears.
  if (PlayerDialogs::ShowTip) PlayerDialogs::ShowTip(GetErrorText(code));
}
