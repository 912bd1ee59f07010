#include "lobby/login/login_input.h"

#include <algorithm>

#include "config/common_text.h"
#include "config/data_table_mgr.h"
#include "platform/text.h"
#include "shell/app/common_function.h"
#include "ui/texts/float_tips.h"

using enum ECommonText;

bool LoginInput::ShowError(ECommonText text) {
  FloatTipsManager::Show(CommonText(text));
  return false;
}

static bool IsDigit(char sign) { return sign >= '0' && sign <= '9'; }
static bool IsLetter(char sign) { return (sign >= 'a' && sign <= 'z') || (sign >= 'A' && sign <= 'Z'); }

bool LoginInput::IsInputPhone(const std::string& text) {
  return text.size() == 11 && text[0] == '1' && std::ranges::all_of(text, IsDigit);
}

bool LoginInput::IsInputAccountValid(const std::string& text) {
  const std::size_t length = ToUtf16(text).size();
  if (length == 0) return ShowError(eText_nameInValid);
  if (length < 6 || length > 18) return ShowError(eText_accountLengthLimit);
  if (!IsLetter(text[0])) return ShowError(eText_accountStartWithLetter);
  return CommonFunction::IsInputAccountValid(text) || ShowError(eText_accountWithLetterAndNum);
}

bool LoginInput::IsInputPasswordValid(const std::string& text) {
  const std::size_t length = ToUtf16(text).size();
  if (length == 0) return ShowError(eText_passwordInValid);
  return (length >= 6 && length <= 20) || ShowError(eText_passwordLengthLimit);
}

bool LoginInput::IsInputPhoneNumValid(const std::string& text) {
  return (ToUtf16(text).size() == 11 && std::ranges::none_of(text, IsLetter)) || ShowError(eText_phoneNumError);
}
