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
bool IsWord(char sign) {
  return IsDigit(sign) || sign == '_' || (sign >= 'a' && sign <= 'z') || (sign >= 'A' && sign <= 'Z');
}
bool IsLineBreak(char sign) { return sign == '\n' || sign == '\r' || sign == '|'; }  // between two lines

// Reads a section from its "[" on. As soon as something isn't as expected, Fits() is false, and the functions read
// nothing more.
class SectionReader {
 public:
  SectionReader(std::string_view text, std::size_t start) : text(text), at(start) {}

  SectionReader& Expect(std::string_view what) {
    isValid = isValid && text.substr(at).starts_with(what);
    at += isValid ? what.size() : 0;
    return *this;
  }
  SectionReader& SkipBlanks() {
    TakeWhile(IsBlank);
    return *this;
  }
  std::string_view ReadNumber() { return TakeOneOrMore(IsDigit); }
  std::string_view ReadNumber(std::string_view key) { return ReadKey(key).ReadNumber(); }  // the value of "key = 12"
  std::string_view ReadCheckSum(std::string_view key) {
    const std::string_view digits = ReadKey(key).TakeOneOrMore(IsWord);
    isValid = isValid && digits.size() == 8;
    return digits;
  }
  // The rest of the line. "|" separates lines, too, but may also be part of an address: so the address ends before the
  // next line's key.
  std::string_view ReadUrl(std::string_view key, std::string_view nextKey) {
    ReadKey(key);
    const std::size_t next = isValid ? text.find(nextKey, at) : text.npos;
    isValid = next != text.npos && next > at && IsLineBreak(text[next - 1]);
    if (!isValid) return {};
    const std::string_view address = text.substr(at, next - 1 - at);
    isValid = address.starts_with("http") && address.size() > 4 && address.find('\n') == address.npos;
    at = next - 1;
    return Trim(address);
  }

  bool IsValid() const { return isValid; }
  std::size_t End() const { return at; }

 private:
  // Reads the line break and "key =".
  SectionReader& ReadKey(std::string_view key) {
    const std::size_t before = at;
    SkipBlanks();
    if (at < text.size() && text[at] == '|')
      ++at;
    else
      isValid = isValid && at > before && IsLineBreak(text[at - 1]);
    return Expect(key).SkipBlanks().Expect("=").SkipBlanks();
  }
  // All signs of this kind that follow. TakeOneOrMore() wants at least one.
  std::string_view TakeWhile(bool (*belongs)(char)) {
    const std::size_t start = at;
    while (isValid && at < text.size() && belongs(text[at])) ++at;
    return text.substr(start, at - start);
  }
  std::string_view TakeOneOrMore(bool (*belongs)(char)) {
    const std::string_view taken = TakeWhile(belongs);
    isValid = isValid && !taken.empty();
    return taken;
  }

  std::string_view text;
  std::size_t at;
  bool isValid = true;
};

int ToInt(std::string_view digits) {
  const auto number = ParseInt(digits);
  if (!number) throw Failure("no number of 32 bits: " + std::string(digits));
  return *number;
}

// Reads all sections of one kind. `read` returns false at a section of another kind.
template <class Config, class Read>
void ReadSections(std::string_view text, std::vector<Config>& configs, const Read& read) {
  for (std::size_t at = 0; (at = text.find('[', at)) != text.npos;) {
    SectionReader section(text, at);
    section.Expect("[");
    at = read(section, configs) ? section.End() : at + 1;
  }
}

// Reads the last three lines of a section: address, check sum and size. The records of all kinds begin with three
// numbers, and have these three fields after them.
template <class Config>
bool Add(std::vector<Config>& configs, std::string_view first, std::string_view second, std::string_view third,
         SectionReader& section, const std::string& kind) {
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
  return Add(configs, version, min, max, section, "Full");
}

bool ReadInc(SectionReader& section, std::vector<IncConfig>& configs) {
  const auto from = section.SkipBlanks().ReadNumber();
  const auto to = section.SkipBlanks().Expect("-").ReadNumber();
  section.SkipBlanks().Expect("]");
  const auto version = section.ReadNumber("BaseGameVer");
  return Add(configs, version, from, to, section, "Inc");
}

bool ReadSub(SectionReader& section, std::vector<SubConfig>& configs) {
  const auto subVersion = section.ReadNumber();
  section.SkipBlanks().Expect("]");
  const auto version = section.ReadNumber("BaseGameVer"), index = section.ReadNumber("Index");
  return Add(configs, version, subVersion, index, section, "Sub");
}

template <class Config, class Fits>
const Config* FindFirst(const std::vector<Config>& configs, const Fits& fits) {
  const auto found = std::ranges::find_if(configs, fits);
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
  } catch (const Failure& failure) { Diagnostic::Error("{0}", failure.what()); }  // what has been read so far holds
}

uint32_t ResourceUpdateConfigNew::GetConfigCrc() const {
  std::string ascii;
  for (const char16_t sign : ToUtf16(_text)) ascii += sign < 128 ? char(sign) : '?';
  return Crc32(ascii);
}

const FullConfig* ResourceUpdateConfigNew::FindFullConfig(int gameVersion) const {
  return FindFirst(fullConfigList, [=](const FullConfig& pack) { return pack.BaseGameVersion == gameVersion; });
}
const IncConfig* ResourceUpdateConfigNew::FindIncConfig(int gameVersion) const {
  return FindFirst(IncConfigList, [=](const IncConfig& pack) { return pack.BaseGameVersion == gameVersion; });
}
const SubConfig* ResourceUpdateConfigNew::FindSubConfig(int gameVersion, int index) const {
  return FindFirst(SubConfigList, [=](const SubConfig& pack) {
    return pack.BaseGameVersion == gameVersion && pack.nSubResIndex == index;
  });
}

int ResourceUpdateConfigNew::GetDownloadSize(int gameVersion) const {
  if (const IncConfig* const changes = FindIncConfig(gameVersion)) return changes->Size;
  const FullConfig* const full = FindFullConfig(gameVersion);
  return full ? full->FullResourceSize : 0;
}
