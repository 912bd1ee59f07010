// Functions for texts, which are UTF-8. None of them depends on the device's language, as those of the C library do.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/fixed.h"

// An argument of Format(). Any number or text becomes one.
class TextArg {
 public:
  TextArg(bool value) : text(value ? "True" : "False") {}
  TextArg(std::integral auto value) : text(std::to_string(value)), number(double(value)), isWhole(true) {}
  TextArg(double value);
  TextArg(float value);
  TextArg(FP value);
  TextArg(std::string value) : text(std::move(value)) {}
  TextArg(std::string_view value) : text(value) {}
  TextArg(const char* value) : text(value ? value : "") {}

  // The patterns, and what they make of 5.25:
  //   ""     5.25  the shortest form
  //   D2     05    a whole number of at least two digits
  //   F1     5.3   one digit behind the point, rounded. F without a number: two digits
  //   00.0   05.3  at least two digits before the point, and one behind it
  // The letters may be small, too.
  std::string Format(std::string_view pattern) const;

 private:
  std::string text;      // the shortest form
  double number = 0;     // of a text: 0
  bool isWhole = false;  // true: an integer. Only `text` is exact if it is very large
};

// Format("{0} of {1:D2}", 3, 5) returns "3 of 05". Behind the colon is a pattern of TextArg::Format. "{{" and "}}" give
// single braces. Throws a Failure if the format is malformed, or needs more arguments.
std::string FormatList(std::string_view format, const std::vector<TextArg>& args);
template <class... Args>
std::string Format(std::string_view format, const Args&... args) {
  return FormatList(format, {TextArg(args)...});
}

std::vector<std::string_view> Split(std::string_view text, char separator);  // an empty text gives one empty piece
std::string_view Trim(std::string_view text);                                // without white space at both ends
std::string LowerCase(std::string_view text);                                // changes A to Z only
bool EndsWithIgnoreCase(std::string_view text, std::string_view end);        // ignores the case of A to Z only

// Each returns nothing unless the whole text is a number, or for ParseBool "true" or "false" in any case. White space
// around it is allowed.
std::optional<int> ParseInt(std::string_view text);
std::optional<int64_t> ParseLong(std::string_view text);
std::optional<float> ParseFloat(std::string_view text);
std::optional<bool> ParseBool(std::string_view text);
FP ParseFP(std::string_view text);  // the nearest float as an FP; 0 if the text isn't a number

// Where the game limits the length of a text, it counts UTF-16 units. Invalid bytes and units become U+FFFD.
std::u16string ToUtf16(std::string_view utf8);
std::string ToUtf8(std::u16string_view utf16);

// Replaces escape sequences, such as \n and \u4e2d, by their characters. Throws a Failure for an unknown one.
std::string Unescape(std::string_view text);
