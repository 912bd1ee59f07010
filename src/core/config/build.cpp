/*
 * Turns version names into numbers and back, with a fixed weight for each part. The numbers sort
 * like the versions, and convert back correctly, only while the minor version is below 1000 and
 * the build below 100000.
 */
#include "core/config/build.h"

#include "platform/failure.h"
#include "platform/text.h"

int Build::ResloveVersionNumber(std::string_view versionName) {
  int parts[3] = {};
  const auto texts = Split(versionName, '.');
  // Parts after the third are ignored.
  for (std::size_t i = 0; i < 3 && i < texts.size(); ++i) parts[i] = ParseInt(texts[i]).value_or(0);
  return SpellVersion(parts[0], parts[1], parts[2]);
}

// Version 2.13.45 has the number 201300045.
int Build::SpellVersion(int mainVersion, int subVersion, int buildNo) {
  return int(int64_t(mainVersion) * SegGfx + int64_t(subVersion) * SegMinor + buildNo);
}

int Build::ParseVersionPart(int versionNumber, int modulus, int divisor) {
  // For 201300045 with 100000000 and 100000, the remainder is 1300045, and the division gives 13.
  const int64_t part = modulus != 0 ? int64_t(versionNumber) % modulus : versionNumber;
  return int(divisor != 0 ? part / divisor : part);
}

std::string Build::ParseVersionName_IOS(int versionNumber) {
  return Format("{0}.{1}.{2}", versionNumber / SegGfx, versionNumber % SegGfx / SegMinor, versionNumber % SegMinor);
}

std::string Build::ParseVersionNameIOS(std::string_view versionNumber) {
  const auto number = ParseInt(versionNumber);
  if (!number) throw Failure("no version number: " + std::string(versionNumber));
  return ParseVersionName_IOS(*number);
}
