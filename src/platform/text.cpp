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

std::string Shortest(auto value) {  // the fewest digits that give the same number again
  if (std::isnan(value)) return "NaN";
  if (std::isinf(value)) return value > 0 ? "Infinity" : "-Infinity";
  char buffer[64];
  const double size = std::abs(double(value));
  const bool isPlain = size == 0 || (size >= 1e-5 && size < 1e15);  // others look like 1e+15
  const auto form = isPlain ? std::chars_format::fixed : std::chars_format::scientific;
  return {buffer, std::to_chars(buffer, buffer + sizeof buffer, value, form).ptr};
}

constexpr std::size_t maxDigits = 50;  // in a format; a larger number is a mistake

// Rounds halves away from zero, as players expect: 1.005 with two digits is "1.01". But the double that is nearest to
// 1.005 is a little smaller. So the next double is written instead. Numbers from 1e9 on are written as they are.
std::string Fixed(double value, int digits) {
  char buffer[400];
  if (std::abs(value) < 1e9) value = std::nextafter(value, value * 2);
  return {buffer, std::to_chars(buffer, buffer + sizeof buffer, value, std::chars_format::fixed, digits).ptr};
}

// Puts zeros in front until there are so many digits before the point: "-7" with 3 digits is "-007".
std::string Pad(std::string text, std::size_t digits) {
  const std::size_t start = text.starts_with('-'), end = std::min(text.find('.'), text.size());
  if (end - start < digits) text.insert(start, digits - (end - start), '0');
  return text;
}

template <class T>
std::optional<T> Parse(std::string_view text) {
  text = Trim(text);
  if (text.starts_with('+') && text.size() > 1 && text[1] != '-') text.remove_prefix(1);  // from_chars takes no plus
  T value{};
  if constexpr (std::is_floating_point_v<T>) {  // libc++ 16 has no from_chars for them
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    if (text.empty() || text.find_first_not_of("+-.0123456789eE") != text.npos) return {};
    const std::string digits(text);
    char* end = nullptr;
    errno = 0;
    if constexpr (std::is_same_v<T, float>) {
      value = strtof_l(digits.c_str(), &end, plain);
    } else {
      value = strtod_l(digits.c_str(), &end, plain);
    }
    if (errno == ERANGE || end != digits.c_str() + digits.size()) return {};
  } else {
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size()) return {};
  }
  return value;
}

}  // namespace

TextArg::TextArg(double value) : text(Shortest(value)), number(value) {}
// As a double, the float 0.35f is 0.3499999940395355. The number that players know is the one in its text.
TextArg::TextArg(float value) : text(Shortest(value)), number(Parse<double>(text).value_or(value)) {}
// 0.1_fp is a little less than 0.1. Rounded to the nine digits behind the point that an FP has, it reads "0.1".
TextArg::TextArg(FP value) : TextArg(std::round(double(value.raw) * 0x1p-32 * 1e9) / 1e9) {}

std::string TextArg::Format(std::string_view pattern) const {
  if (pattern.empty()) return text;
  const char kind = pattern[0];
  const std::size_t count = std::size_t(ParseInt(pattern.substr(1)).value_or(0));
  if (std::max(count, pattern.size()) > maxDigits) throw Failure("unknown format: " + std::string(pattern));
  if (kind == 'D' || kind == 'd') return Pad(isWhole ? text : Fixed(number, 0), count);
  if (kind == 'F' || kind == 'f') return Fixed(number, pattern.size() > 1 ? int(count) : 2);
  const std::size_t point = pattern.find('.');  // of a pattern such as "00.0"
  if (pattern.find_first_not_of("0.") != pattern.npos) throw Failure("unknown format: " + std::string(pattern));
  const std::size_t before = std::min(point, pattern.size());
  return Pad(Fixed(number, point == pattern.npos ? 0 : int(pattern.size() - point - 1)), before);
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
      const std::string_view item = format.substr(i + 1, end - i - 1);
      const std::size_t colon = std::min(item.find(':'), item.size());
      const auto index = ParseInt(item.substr(0, colon));
      if (!index || *index < 0 || std::size_t(*index) >= args.size()) {
        throw Failure("no argument for {" + std::string(item) + "} in the format: " + std::string(format));
      }
      result += args[std::size_t(*index)].Format(colon < item.size() ? item.substr(colon + 1) : "");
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
  // Out of a float's range. A number that is too small for it is 0, and one that is too large counts as none.
  const auto wide = Parse<double>(text);
  return wide && std::abs(*wide) < 1 ? std::optional(0.0f) : std::nullopt;
}

std::optional<bool> ParseBool(std::string_view text) {
  text = Trim(text);
  if (text.size() == 4 && EndsWithIgnoreCase(text, "true")) return true;
  if (text.size() == 5 && EndsWithIgnoreCase(text, "false")) return false;
  return {};
}

FP ParseFP(std::string_view text) { return FP::FromFloat(ParseFloat(text).value_or(0)); }

std::u16string ToUtf16(std::string_view utf8) {
  std::u16string result;
  for (std::size_t i = 0; i < utf8.size();) {
    const auto first = uint8_t(utf8[i]);
    const int length = first < 0x80                    ? 1  // bytes of this character; 0: none begins so
                       : first >= 0xC2 && first < 0xE0 ? 2
                       : (first & 0xF0) == 0xE0        ? 3
                       : first >= 0xF0 && first < 0xF5 ? 4
                                                       : 0;
    uint32_t code = length > 1 ? first & (0x7F >> length) : first;
    int read = 1;
    while (read < length && i + std::size_t(read) < utf8.size() &&
           (uint8_t(utf8[i + std::size_t(read)]) & 0xC0) == 0x80) {
      code = code << 6 | (uint8_t(utf8[i + std::size_t(read++)]) & 0x3F);
    }
    constexpr uint32_t least[] = {0, 0, 0x80, 0x800, 0x10000};  // a smaller code has to use fewer bytes
    const bool isSurrogate = (code & ~0x7FFu) == 0xD800;        // half a pair of UTF-16
    const bool isValid = length > 0 && read == length && code >= least[length] && code < 0x110000 && !isSurrogate;
    if (!isValid) {
      result += char16_t(0xFFFD);
    } else if (code < 0x10000) {
      result += char16_t(code);
    } else {  // a pair
      result += char16_t(0xD7C0 + (code >> 10));
      result += char16_t(0xDC00 + (code & 0x3FF));
    }
    i += std::size_t(read);
  }
  return result;
}

std::string ToUtf8(std::u16string_view utf16) {
  std::string result;
  for (std::size_t i = 0; i < utf16.size(); ++i) {
    uint32_t code = utf16[i];
    if ((code & 0xFC00) == 0xD800 && i + 1 < utf16.size() && (utf16[i + 1] & 0xFC00) == 0xDC00) {  // a pair
      code = 0x10000 + ((code & 0x3FF) << 10) + (utf16[++i] & 0x3FF);
    } else if ((code & 0xF800) == 0xD800) {  // half a pair
      code = 0xFFFD;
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

std::string Unescape(std::string_view text) {
  std::u16string result;
  const std::u16string source = ToUtf16(text);
  const auto malformed = [&] { throw Failure("malformed escape in the text: " + std::string(text)); };
  // Reads a number of `least` to `most` digits, and moves `at` behind it.
  const auto number = [&](std::size_t& at, int base, std::size_t most, std::size_t least) {
    int value = 0;
    std::size_t count = 0;
    for (; count < most && at < source.size(); ++count, ++at) {
      const char16_t c = source[at];
      const int digit = c >= '0' && c <= '9'   ? c - '0'
                        : c >= 'a' && c <= 'f' ? c - 'a' + 10
                        : c >= 'A' && c <= 'F' ? c - 'A' + 10
                                               : 99;
      if (digit >= base) break;
      value = value * base + digit;
    }
    if (count < least) malformed();
    return char16_t(value);
  };
  for (std::size_t i = 0; i < source.size();) {
    if (source[i] != '\\') {
      result += source[i++];
      continue;
    }
    if (++i == source.size()) malformed();
    const char16_t kind = source[i];
    constexpr std::u16string_view letters = u"ntrfvabe", meanings = u"\n\t\r\f\v\a\b\x1B";
    if (const std::size_t letter = letters.find(kind); letter != letters.npos) {
      result += meanings[letter], ++i;
    } else if (kind >= '0' && kind <= '7') {  // \101 is A
      result += number(i, 8, 3, 1);
    } else if (kind == 'x') {  // \x41 is A
      result += number(++i, 16, 2, 2);
    } else if (kind == 'u') {  // \u0041 is A
      result += number(++i, 16, 4, 4);
    } else if (kind == 'c') {  // \cA is Ctrl+A
      if (++i == source.size() || source[i] >= 128 || !std::isalpha(source[i])) malformed();
      result += char16_t(source[i++] & 0x1F);
    } else if (kind < 128 && (std::isalnum(kind) || kind == '_')) {
      malformed();
    } else {  // \" is ", for example
      result += source[i++];
    }
  }
  return ToUtf8(result);
}
