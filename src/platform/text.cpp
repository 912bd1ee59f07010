#include "platform/text.h"

#include <locale.h>
#include <stdlib.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cmath>

#include "platform/failure.h"

namespace {

bool IsSpace(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
char Lower(char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; }

std::string ShortestText(auto value) {  // the fewest digits that give the same number again
  if (std::isnan(value)) return "NaN";
  if (std::isinf(value)) return value > 0 ? "Infinity" : "-Infinity";
  const double magnitude = std::abs(double(value));
  const bool hasExponent = magnitude != 0 && (magnitude < 1e-5 || magnitude >= 1e15);  // as in "1e+15"
  const auto form = hasExponent ? std::chars_format::scientific : std::chars_format::fixed;
  char buffer[64];
  return {buffer, std::to_chars(buffer, buffer + sizeof buffer, value, form).ptr};
}

constexpr std::size_t maxDigits = 50;  // in a pattern; a larger number is a mistake

// Rounds halves away from zero, as players expect: 1.005 with two digits is "1.01". But the double that is nearest to
// 1.005 is a little smaller. So the next double is written instead. Numbers from 1e9 on are written as they are.
std::string FixedText(double value, int digitsBehindPoint) {
  char buffer[400];  // the largest double has 309 digits before the point
  if (std::abs(value) < 1e9) value = std::nextafter(value, value * 2);  // away from zero
  return {buffer,
          std::to_chars(buffer, buffer + sizeof buffer, value, std::chars_format::fixed, digitsBehindPoint).ptr};
}

// Inserts zeros until there are at least `digits` digits before the point: "-7" with 3 digits becomes "-007".
std::string PadWithZeros(std::string number, std::size_t digits) {
  const std::size_t start = number.starts_with('-'), end = std::min(number.find('.'), number.size());
  if (end - start < digits) number.insert(start, digits - (end - start), '0');
  return number;
}

template <class T>
std::optional<T> Parse(std::string_view text) {
  text = Trim(text);
  T value{};
  if constexpr (std::is_floating_point_v<T>) {  // libc++ 16 has no from_chars for these types
    static const locale_t independent = newlocale(LC_ALL_MASK, "C", nullptr);  // of the device's language
    if (text.empty() || text.find_first_not_of("+-.0123456789eE") != text.npos) return {};
    const std::string number(text);  // ends with a zero byte, as strtof_l needs
    char* end = nullptr;
    errno = 0;
    if constexpr (std::is_same_v<T, float>) {
      value = strtof_l(number.c_str(), &end, independent);
    } else {
      value = strtod_l(number.c_str(), &end, independent);
    }
    if (errno == ERANGE || end != number.c_str() + number.size()) return {};
  } else {
    // from_chars() refuses a plus, so it is removed. But "+-5" isn't a number, and would become one.
    const bool hasPlus = text.starts_with('+') && !text.starts_with("+-");
    if (hasPlus) text.remove_prefix(1);
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size()) return {};
  }
  return value;
}

}  // namespace

TextArg::TextArg(double value) : text(ShortestText(value)), number(value) {}
// As a double, the float 0.35f is 0.3499999940395355. The text is "0.35", so it gives the number that players expect.
TextArg::TextArg(float value) : text(ShortestText(value)), number(Parse<double>(text).value_or(value)) {}
// 0.1_fp is a little less than 0.1. Rounded to the nine digits behind the point that an FP has, it reads "0.1".
TextArg::TextArg(FP value) : TextArg(std::round(double(value.raw) * 0x1p-32 * 1e9) / 1e9) {}

std::string TextArg::Format(std::string_view pattern) const {
  if (pattern.empty()) return text;

  // "D2" or "F1"
  const char letter = pattern[0];
  const std::size_t digits = std::size_t(ParseInt(pattern.substr(1)).value_or(0));
  if (std::max(digits, pattern.size()) > maxDigits) throw Failure("unknown format: " + std::string(pattern));
  if (letter == 'D' || letter == 'd') return PadWithZeros(isWhole ? text : FixedText(number, 0), digits);
  if (letter == 'F' || letter == 'f') return FixedText(number, pattern.size() > 1 ? int(digits) : 2);

  // "00.0"
  if (pattern.find_first_not_of("0.") != pattern.npos) throw Failure("unknown format: " + std::string(pattern));
  const std::size_t point = std::min(pattern.find('.'), pattern.size());
  const int digitsBehindPoint = point < pattern.size() ? int(pattern.size() - point - 1) : 0;
  return PadWithZeros(FixedText(number, digitsBehindPoint), point);
}

std::string FormatList(std::string_view format, const std::vector<TextArg>& args) {
  std::string result;
  for (std::size_t i = 0; i < format.size(); ++i) {
    const char c = format[i];
    if ((c == '{' || c == '}') && i + 1 < format.size() && format[i + 1] == c) {
      result += c, ++i;
    } else if (c == '{') {
      const std::size_t end = format.find('}', i);
      if (end == format.npos) throw Failure("unclosed brace in the format: " + std::string(format));
      const std::string_view placeholder = format.substr(i + 1, end - i - 1);  // such as "0" or "1:D2"
      const std::size_t colon = std::min(placeholder.find(':'), placeholder.size());
      const auto index = ParseInt(placeholder.substr(0, colon));
      if (!index || *index < 0 || std::size_t(*index) >= args.size()) {
        throw Failure("no argument for {" + std::string(placeholder) + "} in the format: " + std::string(format));
      }
      const auto pattern = colon < placeholder.size() ? placeholder.substr(colon + 1) : "";
      result += args[std::size_t(*index)].Format(pattern);
      i = end;
    } else if (c == '}') {
      throw Failure("single brace in the format: " + std::string(format));
    } else {
      result += c;
    }
  }
  return result;
}

std::vector<std::string_view> Split(std::string_view text, char separator) {
  std::vector<std::string_view> pieces;
  for (;;) {
    const std::size_t end = text.find(separator);
    pieces.push_back(text.substr(0, end));
    if (end == text.npos) return pieces;
    text.remove_prefix(end + 1);
  }
}

std::string_view Trim(std::string_view text) {
  while (!text.empty() && IsSpace(text.front())) text.remove_prefix(1);
  while (!text.empty() && IsSpace(text.back())) text.remove_suffix(1);
  return text;
}

std::string LowerCase(std::string_view text) {
  std::string lower(text);
  std::ranges::transform(lower, lower.begin(), Lower);
  return lower;
}

bool EndsWithIgnoreCase(std::string_view text, std::string_view end) {
  return text.size() >= end.size() && std::equal(end.begin(), end.end(), text.end() - std::ptrdiff_t(end.size()),
                                                 [](char a, char b) { return Lower(a) == Lower(b); });
}

std::optional<int> ParseInt(std::string_view text) { return Parse<int>(text); }
std::optional<int64_t> ParseLong(std::string_view text) { return Parse<int64_t>(text); }
std::optional<float> ParseFloat(std::string_view text) {
  if (const auto number = Parse<float>(text)) return number;
  // A number that is too small for a float, such as 1e-50, becomes 0. A number that is too large isn't accepted.
  const auto number = Parse<double>(text);
  const bool isTooSmall = number && std::abs(*number) < 1;
  return isTooSmall ? std::optional(0.0f) : std::nullopt;
}

std::optional<bool> ParseBool(std::string_view text) {
  text = Trim(text);
  if (text.size() == 4 && EndsWithIgnoreCase(text, "true")) return true;
  if (text.size() == 5 && EndsWithIgnoreCase(text, "false")) return false;
  return {};
}

FP ParseFP(std::string_view text) { return FP::FromFloat(ParseFloat(text).value_or(0)); }

// In UTF-16, two units from this range stand for a character from U+10000 on. No character has its code there.
static bool IsSurrogate(uint32_t code) { return code >= 0xD800 && code < 0xE000; }
static constexpr char16_t replacementCharacter = 0xFFFD;  // instead of invalid bytes or units

static std::size_t CountUtf8Bytes(uint8_t first) {  // of the character that begins with this byte; 0: none can
  if (first < 0x80) return 1;
  if (first >= 0xC2 && first < 0xE0) return 2;
  if (first >= 0xE0 && first < 0xF0) return 3;
  if (first >= 0xF0 && first < 0xF5) return 4;
  return 0;
}

std::u16string ToUtf16(std::string_view utf8) {
  std::u16string result;
  for (std::size_t i = 0; i < utf8.size();) {
    // Read the bytes of a character. A first byte from C0 on tells how many there are, and each later one adds 6 bits.
    const auto first = uint8_t(utf8[i]);
    const std::size_t length = CountUtf8Bytes(first);
    uint32_t code = length > 1 ? first & (0x7F >> length) : first;
    std::size_t read = 1;
    while (read < length && i + read < utf8.size() && (uint8_t(utf8[i + read]) & 0xC0) == 0x80) {
      code = code << 6 | (uint8_t(utf8[i + read++]) & 0x3F);
    }
    i += read;

    constexpr uint32_t smallestCode[] = {0, 0, 0x80, 0x800, 0x10000};  // smaller ones have to use fewer bytes
    const bool isComplete = length > 0 && read == length;
    if (!isComplete || code < smallestCode[length] || code > 0x10FFFF || IsSurrogate(code)) {
      result += replacementCharacter;
    } else if (code < 0x10000) {
      result += char16_t(code);
    } else {  // a pair of surrogates
      result += char16_t(0xD7C0 + (code >> 10));
      result += char16_t(0xDC00 + (code & 0x3FF));
    }
  }
  return result;
}

std::string ToUtf8(std::u16string_view utf16) {
  std::string result;
  for (std::size_t i = 0; i < utf16.size(); ++i) {
    uint32_t code = utf16[i];
    const bool isPair = (code & 0xFC00) == 0xD800 && i + 1 < utf16.size() && (utf16[i + 1] & 0xFC00) == 0xDC00;
    if (isPair) {
      code = 0x10000 + ((code & 0x3FF) << 10) + (utf16[++i] & 0x3FF);
    } else if (IsSurrogate(code)) {  // without the other half
      code = replacementCharacter;
    }
    if (code < 0x80) {
      result += char(code);
    } else if (code < 0x800) {
      result += {char(0xC0 | code >> 6), char(0x80 | (code & 0x3F))};
    } else if (code < 0x10000) {
      result += {char(0xE0 | code >> 12), char(0x80 | (code >> 6 & 0x3F)), char(0x80 | (code & 0x3F))};
    } else {
      result += {char(0xF0 | code >> 18), char(0x80 | (code >> 12 & 0x3F)), char(0x80 | (code >> 6 & 0x3F)),
                 char(0x80 | (code & 0x3F))};
    }
  }
  return result;
}

static int HexDigitValue(char16_t c) {  // 16: it isn't a digit
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  return 16;
}

std::string Unescape(std::string_view text) {
  std::u16string result;
  const std::u16string source = ToUtf16(text);
  std::size_t i = 0;  // the next character of `source`
  const auto throwMalformed = [&] { throw Failure("malformed escape in the text: " + std::string(text)); };
  struct NumberFormat {
    int base;
    std::size_t minDigits, maxDigits;
  };
  const auto readNumber = [&](NumberFormat format) {
    int value = 0;
    std::size_t digits = 0;
    for (; digits < format.maxDigits && i < source.size(); ++digits, ++i) {
      const int digit = HexDigitValue(source[i]);
      if (digit >= format.base) break;
      value = value * format.base + digit;
    }
    if (digits < format.minDigits) throwMalformed();
    return char16_t(value);
  };
  while (i < source.size()) {
    if (source[i] != '\\') {
      result += source[i++];
      continue;
    }
    if (++i == source.size()) throwMalformed();
    const char16_t kind = source[i];
    constexpr std::u16string_view letters = u"ntrfvabe", meanings = u"\n\t\r\f\v\a\b\x1B";
    if (const std::size_t letter = letters.find(kind); letter != letters.npos) {
      result += meanings[letter], ++i;
    } else if (kind >= '0' && kind <= '7') {  // \101 is A
      result += readNumber({.base = 8, .minDigits = 1, .maxDigits = 3});
    } else if (kind == 'x') {  // \x41 is A
      ++i;
      result += readNumber({.base = 16, .minDigits = 2, .maxDigits = 2});
    } else if (kind == 'u') {  // \u0041 is A
      ++i;
      result += readNumber({.base = 16, .minDigits = 4, .maxDigits = 4});
    } else if (kind == 'c') {  // \cA is Ctrl+A
      if (++i == source.size() || source[i] >= 128 || !std::isalpha(source[i])) throwMalformed();
      result += char16_t(source[i++] & 0x1F);
    } else if (kind < 128 && (std::isalnum(kind) || kind == '_')) {  // an unknown letter
      throwMalformed();
    } else {  // \" is ", for example
      result += source[i++];
    }
  }
  return ToUtf8(result);
}
