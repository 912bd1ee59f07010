#include "lobby/login/login_input.h"

#include <algorithm>

#include "config/data_table_mgr.h"
#include "platform/text.h"
#include "shell/app/common_function.h"
#include "ui/texts/float_tips.h"

bool LoginInput::Tell(int commonText) {
  FloatTipsManager::Show(CommonText(commonText));
  return false;
}

static bool IsDigit(char sign) { return sign >= '0' && sign <= '9'; }
static bool IsLetter(char sign) { return (sign >= 'a' && sign <= 'z') || (sign >= 'A' && sign <= 'Z'); }

bool LoginInput::IsInputPhone(const std::string& text) {
  return text.size() == 11 && text[0] == '1' && std::ranges::all_of(text, IsDigit);
}

bool LoginInput::IsInputAccountValid(const std::string& text) {
  const std::size_t length = ToUtf16(text).size();
  if (length == 0) return Tell(200015);
  if (length < 6 || length > 18) return Tell(200057);
  if (!IsLetter(text[0])) return Tell(200060);
  return CommonFunction::IsInputAccountValid(text) || Tell(200058);
}

bool LoginInput::IsInputPasswordValid(const std::string& text) {
  const std::size_t length = ToUtf16(text).size();
  if (length == 0) return Tell(200016);
  return (length >= 6 && length <= 20) || Tell(200059);
}

bool LoginInput::IsInputPhoneNumValid(const std::string& text) {
  return (ToUtf16(text).size() == 11 && std::ranges::none_of(text, IsLetter)) || Tell(200050);
}
