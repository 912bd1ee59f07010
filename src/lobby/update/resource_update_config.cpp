#include "lobby/update/resource_update_config.h"

#include <algorithm>

#include "core/files/file_util.h"
#include "core/log/diagnostic.h"
#include "platform/failure.h"
#include "platform/formats/digest.h"
#include "platform/text.h"

namespace {

bool IsBlank(char sign) { return sign == ' ' || (sign >= '\t' && sign <= '\r'); }
bool IsDigit(char sign) { return sign >= '0' && sign <= '9'; }
bool IsWordCharacter(char sign) {
  return IsDigit(sign) || sign == '_' || (sign >= 'a' && sign <= 'z') || (sign >= 'A' && sign <= 'Z');
}
bool IsLineBreak(char sign) { return sign == '\n' || sign == '\r' || sign == '|'; }  // between two lines

// Reads a section from its "[" on. As soon as the text isn't as expected, IsValid() is false, and the functions read
// nothing more.
class SectionReader {
 public:
  SectionReader(std::string_view text, std::size_t start) : text(text), position(start) {}

  SectionReader& Expect(std::string_view what) {
    isValid = isValid && text.substr(position).starts_with(what);
    position += isValid ? what.size() : 0;
    return *this;
  }
  SectionReader& SkipBlanks() {
    TakeWhile(IsBlank);
    return *this;
  }
  std::string_view ReadNumber() { return TakeOneOrMore(IsDigit); }
  std::string_view ReadNumber(std::string_view key) { return ReadKey(key).ReadNumber(); }  // the value of "key = 12"
  std::string_view ReadCheckSum(std::string_view key) {
    const std::string_view digits = ReadKey(key).TakeOneOrMore(IsWordCharacter);
    isValid = isValid && digits.size() == 8;  // 32 bits in hexadecimal digits
    return digits;
  }
  // The rest of the line. "|" separates lines, too, but may also be part of an address: so the address ends before the
  // next line's key.
  std::string_view ReadUrl(std::string_view key, std::string_view nextKey) {
    ReadKey(key);
    const std::size_t next = isValid ? text.find(nextKey, position) : text.npos;
    isValid = next != text.npos && next > position && IsLineBreak(text[next - 1]);
    if (!isValid) return {};
    const std::string_view address = text.substr(position, next - 1 - position);
    isValid = address.starts_with("http") && address.size() > 4 && address.find('\n') == address.npos;
    position = next - 1;
    return Trim(address);
  }

  bool IsValid() const { return isValid; }
  std::size_t End() const { return position; }  // of what has been read

 private:
  // Reads the line break and "key =".
  SectionReader& ReadKey(std::string_view key) {
    const std::size_t start = position;
    SkipBlanks();  // also skips line breaks, but not "|"
    if (position < text.size() && text[position] == '|')
      ++position;
    else
      isValid = isValid && position > start && IsLineBreak(text[position - 1]);
    return Expect(key).SkipBlanks().Expect("=").SkipBlanks();
  }
  // Reads all characters of one kind that follow. TakeOneOrMore() expects at least one.
  std::string_view TakeWhile(bool (*isOfKind)(char)) {
    const std::size_t start = position;
    while (isValid && position < text.size() && isOfKind(text[position])) ++position;
    return text.substr(start, position - start);
  }
  std::string_view TakeOneOrMore(bool (*isOfKind)(char)) {
    const std::string_view taken = TakeWhile(isOfKind);
    isValid = isValid && !taken.empty();
    return taken;
  }

  std::string_view text;
  std::size_t position;  // of the next character
  bool isValid = true;
};

int ToInt(std::string_view digits) {
  const auto number = ParseInt(digits);
  if (!number) throw Failure("no number of 32 bits: " + std::string(digits));
  return *number;
}

// Reads all sections of one kind. `read` returns false if the section is of another kind, or isn't complete.
template <class Config, class Read>
void ReadSections(std::string_view text, std::vector<Config>& configs, const Read& read) {
  for (std::size_t start = 0; (start = text.find('[', start)) != text.npos;) {
    SectionReader section(text, start);
    section.Expect("[");
    start = read(section, configs) ? section.End() : start + 1;
  }
}

// Reads the last three lines of a section: address, check sum and size. Then adds the record. The records of all kinds
// have the same form: three numbers, which the caller has read, and these three fields.
template <class Config>
bool ReadPackAndAdd(std::vector<Config>& configs, std::string_view first, std::string_view second,
                    std::string_view third, SectionReader& section, const std::string& kind) {
  const auto url = section.ReadUrl(kind + "ResPkgUrl", kind + "ResPkgCRC");
  const auto crc = section.ReadCheckSum(kind + "ResPkgCRC");
  const auto size = section.ReadNumber(kind + "ResPkgSize");
  if (section.IsValid())
    configs.push_back({ToInt(first), ToInt(second), ToInt(third), std::string(url), std::string(crc), ToInt(size)});
  return section.IsValid();
}

bool ReadFull(SectionReader& section, std::vector<FullConfig>& configs) {
  const auto version = section.ReadNumber();
  section.SkipBlanks().Expect("]");
  const auto min = section.ReadNumber("ResPkgMinVer"), max = section.ReadNumber("ResPkgMaxVer");
  return ReadPackAndAdd(configs, version, min, max, section, "Full");
}

bool ReadInc(SectionReader& section, std::vector<IncConfig>& configs) {
  const auto from = section.SkipBlanks().ReadNumber();
  const auto to = section.SkipBlanks().Expect("-").ReadNumber();
  section.SkipBlanks().Expect("]");
  const auto version = section.ReadNumber("BaseGameVer");
  return ReadPackAndAdd(configs, version, from, to, section, "Inc");
}

bool ReadSub(SectionReader& section, std::vector<SubConfig>& configs) {
  const auto subVersion = section.ReadNumber();
  section.SkipBlanks().Expect("]");
  const auto version = section.ReadNumber("BaseGameVer"), index = section.ReadNumber("Index");
  return ReadPackAndAdd(configs, version, subVersion, index, section, "Sub");
}

template <class Config, class Condition>
const Config* FindFirst(const std::vector<Config>& configs, const Condition& condition) {
  const auto found = std::ranges::find_if(configs, condition);
  return found == configs.end() ? nullptr : &*found;
}

}  // namespace

void ResourceUpdateConfigNew::Load(const std::string& path) {
  if (FileUtils::Exists(path)) Parse(FileUtil::FsReadAllText(path));
}
void ResourceUpdateConfigNew::Save(const std::string& path) const { FileUtil::FsWriteAllText(path, _text); }

void ResourceUpdateConfigNew::Parse(std::string text) {
  Clear();
  _text = std::move(text);
  try {
    ReadSections(_text, fullConfigList, ReadFull);
    if (fullConfigList.empty()) return;
    ReadSections(_text, IncConfigList, ReadInc);
    ReadSections(_text, SubConfigList, ReadSub);
  } catch (const Failure& failure) { Diagnostic::Error("{0}", failure.what()); }  // keeps the sections before this one
}

uint32_t ResourceUpdateConfigNew::GetConfigCrc() const {
  std::string ascii;
  for (const char16_t sign : ToUtf16(_text)) ascii += sign < 128 ? char(sign) : '?';
  return Crc32(ascii);
}

const FullConfig* ResourceUpdateConfigNew::FindFullConfig(int gameVersion) const {
  return FindFirst(fullConfigList, [=](const FullConfig& pack) { return pack.BaseGameVersion == gameVersion; });
}
const IncConfig* ResourceUpdateConfigNew::FindIncConfig(int gameVersion, int installed) const {
  const FullConfig* const newest = FindFullConfig(gameVersion);
  return FindFirst(IncConfigList, [=](const IncConfig& pack) {
    return pack.BaseGameVersion == gameVersion && pack.VersionFrom <= installed && newest &&
           pack.VersionTo == newest->MaxVersion;
  });
}
const SubConfig* ResourceUpdateConfigNew::FindSubConfig(int gameVersion, int index) const {
  return FindFirst(SubConfigList, [=](const SubConfig& pack) {
    return pack.BaseGameVersion == gameVersion && pack.nSubResIndex == index;
  });
}

int ResourceUpdateConfigNew::GetDownloadSize(int gameVersion, int installed) const {
  if (const IncConfig* const increment = FindIncConfig(gameVersion, installed)) return increment->Size;
  const FullConfig* const full = FindFullConfig(gameVersion);
  return full ? full->FullResourceSize : 0;
}
