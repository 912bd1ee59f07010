// Texts: filling of composite formats, splitting, strict and lenient reading of numbers. Nothing here depends on the
// device's language.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/fixed.h"

// One argument of a format.
class TextArg {
 public:
  TextArg(bool value) : text(value ? "True" : "False") {}
  TextArg(std::integral auto value) : text(std::to_string(value)), number(double(value)), whole(true) {}
  TextArg(double value);
  TextArg(float value);
  TextArg(FP value);
  TextArg(std::string value) : text(std::move(value)) {}
  TextArg(std::string_view value) : text(value) {}
  TextArg(const char* value) : text(value ? value : "") {}

  std::string Format(std::string_view pattern) const;  // "", D2, F2, f1, 00, 00.00

 private:
  std::string text;
  double number = 0;
  bool whole = false;
};

// "{0} of {1:D2}": a missing argument fails, a surplus one is ignored, doubled braces stand for single ones.
std::string FormatList(std::string_view format, const std::vector<TextArg>& args);
template <class... Args>
std::string Format(std::string_view format, const Args&... args) {
  return FormatList(format, {TextArg(args)...});
}

std::vector<std::string_view> Split(std::string_view text, char separator);  // "" is one empty piece
std::string_view Trim(std::string_view text);                                // of white space
std::string LowerCase(std::string_view text);                                // of A to Z alone
bool EndsWithIgnoreCase(std::string_view text, std::string_view end);

std::optional<int> ParseInt(std::string_view text);  // surrounding white space allowed
std::optional<int64_t> ParseLong(std::string_view text);
std::optional<float> ParseFloat(std::string_view text);  // the float next to the decimal
std::optional<bool> ParseBool(std::string_view text);
FP ParseFP(std::string_view text);  // through float; 0 for no number

// UTF-16 is what lengths of texts are counted in.
std::u16string ToUtf16(std::string_view utf8);  // what is damaged becomes U+FFFD
std::string ToUtf8(std::u16string_view utf16);

std::string Unescape(std::string_view text);  // the signs that a text writes with a backslash; a malformed one fails
