#include "lobby/update/binary_patch.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <limits>
#include <string_view>
#include <thread>
#include <unordered_map>

#include "core/files/file_util.h"
#include "core/log/diagnostic.h"
#include "platform/engine/console.h"
#include "platform/failure.h"
#include "platform/formats/bzip2.h"
#include "platform/formats/digest.h"
#include "platform/thread.h"
#include "shell/app/game_boot.h"

namespace {

constexpr int blockSize = 1 << 20;  // bytes that are read at a time
// A zip archive ends with a record of 22 bytes that begins with "PK\5\6", and then its comment. The last two bytes of
// the record are the comment's length.
constexpr int endRecordSize = 22, commentLengthOffset = 20;
constexpr int maxCommentSize = 65'535;

int64_t SizeOf(const std::string& path) { return int64_t(std::filesystem::file_size(path)); }

// The package's comment, which may be empty. Nothing if the file has no such record. The comment itself may contain
// "PK\5\6", so its length has to fit, too.
std::optional<std::string> FindComment(std::istream& package, int64_t size) {
  std::string end(std::size_t(std::min<int64_t>(size, endRecordSize + maxCommentSize)), '\0');
  package.seekg(size - int64_t(end.size()));
  if (!package.read(end.data(), std::streamsize(end.size()))) throw Failure("cannot read the package");
  for (std::size_t at = end.size(); (at = end.rfind("PK\5\6", at)) != end.npos; --at) {
    const std::size_t comment = at + endRecordSize;
    if (comment <= end.size()) {
      const auto digit = [&](int place) { return std::size_t(uint8_t(end[at + std::size_t(place)])); };
      if (comment + digit(commentLengthOffset) + 256 * digit(commentLengthOffset + 1) == end.size())
        return end.substr(comment);
    }
    if (at == 0) break;
  }
  return std::nullopt;
}

// Reads a package as it would be without a comment: it ends before the comment, and the comment's length reads 0.
class PackageWithoutMark {
 public:
  explicit PackageWithoutMark(const std::string& path)
      : comment(BinaryPatchUtility::GetComment(path)),
        stream(path, std::ios::binary),
        size(SizeOf(path) - (comment ? int64_t(comment->size()) : 0)) {}
  // Returns how many bytes it has read: less than `count` at the end. hasLength: the last two bytes read 0, because
  // they are the comment's length.
  int Read(int64_t start, char* bytes, int count, bool hasLength) {
    count = int(std::clamp<int64_t>(size - start, 0, count));
    if (count == 0) return 0;
    stream.seekg(start);
    if (!stream.read(bytes, count)) throw Failure("cannot read the package");
    for (int64_t at = std::max(size - 2, start); hasLength && at < start + count; ++at) bytes[at - start] = 0;
    return count;
  }
  std::string ReadAll() {
    if (size > std::numeric_limits<int>::max()) throw Failure("the package is too large for a patch");
    std::string bytes(std::size_t(size), '\0');
    Read(0, bytes.data(), int(size), comment.has_value());
    return bytes;
  }
  const std::optional<std::string> comment;

 private:
  std::ifstream stream;
  const int64_t size;
};

// The numbers of a patch have 8 bytes, the lowest first. The highest bit is the sign, and the others are the magnitude.
int64_t ToNumber(const char* bytes) {
  uint64_t number = 0;
  for (int i = 7; i >= 0; --i) number = number << 8 | uint8_t(bytes[i]);
  const int64_t magnitude = int64_t(number & ~(uint64_t(1) << 63));
  return number >> 63 ? -magnitude : magnitude;
}

std::string ToBytes(int64_t number) {
  uint64_t bits = number < 0 ? uint64_t(1) << 63 | uint64_t(-number) : uint64_t(number);
  std::string bytes;
  for (int i = 0; i < 8; ++i, bits >>= 8) bytes += char(bits);
  return bytes;
}

// A part of the new package that is nearly the same in the old one.
struct CommonPart {
  std::size_t start, oldStart, length;
  std::size_t End() const { return start + length; }
  std::size_t OldEnd() const { return oldStart + length; }
};

// Finds these parts, in the order of the new package: looks for blocks of the old package anywhere in the new one, and
// extends them to both sides. The first part is always empty, at the beginning of both packages.
std::vector<CommonPart> FindCommonParts(std::string_view before, std::string_view after) {
  constexpr std::size_t block = 32;
  // A part ends at its best place: where the number of equal bytes, less that of different ones, is highest. The search
  // for this place stops when the number has fallen by 64.
  constexpr int patience = 64;
  std::unordered_map<std::string_view, std::size_t> blocks;
  for (std::size_t at = 0; at + block <= before.size(); at += block) blocks.try_emplace(before.substr(at, block), at);

  std::vector<CommonPart> all{{0, 0, 0}};
  for (std::size_t at = 0; at + block <= after.size();) {
    const auto found = blocks.find(after.substr(at, block));
    if (found == blocks.end()) {
      ++at;
      continue;
    }
    CommonPart next{at, found->second, 0};
    while (next.start > all.back().End() && next.oldStart > 0 && after[next.start - 1] == before[next.oldStart - 1])
      --next.start, --next.oldStart;
    const std::size_t most = std::min(after.size() - next.start, before.size() - next.oldStart);
    int same = 0, best = 0;
    for (std::size_t i = 0; i < most && same > best - patience; ++i) {
      same += after[next.start + i] == before[next.oldStart + i] ? 1 : -1;
      if (same > best) best = same, next.length = i + 1;
    }
    all.push_back(next);
    at = next.End();
  }
  return all;
}

}  // namespace

// --- the patch
// Its format is BSDIFF40: a header of 32 bytes, and three blocks, each packed with bzip2.
//   control: steps of three numbers (a, b, c)
//   diff:    each step takes a bytes of the old package, and adds the next a bytes of this block to them
//   extra:   then the next b bytes of this block follow
// After each step, c bytes of the old package are skipped. If c is below 0, it goes back.

void BinaryPatchUtility::Apply(const std::string& input, const std::string& patch, const std::string& output) {
  constexpr int64_t largest = std::numeric_limits<int>::max();
  constexpr int headerSize = 32;
  const auto check = [](bool isSound) {
    if (!isSound) throw Failure("Corrupt patch.");
  };
  _compositeSize = 0;
  std::ofstream result(output, std::ios::binary);  // first: clears an older file, which could pass for the result
  char header[headerSize] = {};
  std::ifstream(patch, std::ios::binary).read(header, headerSize);
  const int64_t controlLength = ToNumber(header + 8), diffLength = ToNumber(header + 16),
                newSize = ToNumber(header + 24);
  check(std::string_view(header, 8) == "BSDIFF40");
  for (const int64_t length : {controlLength, diffLength, newSize}) check(length >= 0 && length <= largest);

  Bzip2Reader control(patch, headerSize), diff(patch, headerSize + controlLength),
      extra(patch, headerSize + controlLength + diffLength);
  PackageWithoutMark old(input);
  std::string newData(blockSize, '\0'), oldData(blockSize, '\0');
  int64_t newPosition = 0, oldPosition = 0;
  const auto copy = [&](int64_t length, const auto& read) {
    check(length >= 0 && length <= newSize - newPosition);
    for (int count; length > 0; length -= count) {
      count = int(std::min<int64_t>(length, blockSize));
      read(count);
      if (!result.write(newData.data(), count)) throw Failure("cannot write " + output);
      newPosition += count;
      _compositeSize = int(newPosition);
    }
  };
  while (newPosition < newSize) {
    char step[24];
    control.Read(step, sizeof step);
    copy(ToNumber(step), [&](int count) {
      diff.Read(newData.data(), count);
      // Past the end of the old package, the bytes of the diff block stay as they are.
      const int there = old.Read(oldPosition, oldData.data(), count, old.comment.has_value());
      for (int i = 0; i < there; ++i) newData[std::size_t(i)] = char(newData[std::size_t(i)] + oldData[std::size_t(i)]);
      oldPosition += count;
    });
    copy(ToNumber(step + 8), [&](int count) { extra.Read(newData.data(), count); });
    const int64_t skipped = ToNumber(step + 16);
    check(skipped >= -oldPosition && skipped <= largest);
    oldPosition += skipped;
  }
  result.close();
  if (!result) throw Failure("cannot write " + output);
  SetComment(output, old.comment);
}

void BinaryPatchUtility::Create(const std::string& oldPackage, const std::string& newPackage,
                                const std::string& patch) {
  const std::string before = PackageWithoutMark(oldPackage).ReadAll(), after = PackageWithoutMark(newPackage).ReadAll();
  std::vector<CommonPart> common = FindCommonParts(before, after);
  common.push_back({after.size(), common.back().OldEnd(), 0});
  std::string control, diff, extra;
  for (std::size_t i = 0; i + 1 < common.size(); ++i) {
    const CommonPart &part = common[i], &next = common[i + 1];
    for (std::size_t at = 0; at < part.length; ++at) diff += char(after[part.start + at] - before[part.oldStart + at]);
    extra.append(after, part.End(), next.start - part.End());
    control += ToBytes(int64_t(part.length)) + ToBytes(int64_t(next.start - part.End())) +
               ToBytes(int64_t(next.oldStart) - int64_t(part.OldEnd()));
  }
  control = PackBzip2(std::move(control)), diff = PackBzip2(std::move(diff)), extra = PackBzip2(std::move(extra));
  const std::string header =
      "BSDIFF40" + ToBytes(int64_t(control.size())) + ToBytes(int64_t(diff.size())) + ToBytes(int64_t(after.size()));
  if (!FileUtils::SaveFile(patch, header + control + diff + extra)) throw Failure("cannot write " + patch);
}

void BsPatch::Patch(const std::vector<std::string>& args) {
  if (args.size() < 3) return Console::Write(ConsoleLevel::Error, "Patch args is NULL");
  try {
    BinaryPatchUtility::Apply(args[0], args[2], args[1]);  // old file, patch, new file
  } catch (const std::exception& failure) { Diagnostic::Error("{0}", failure.what()); }
}

// --- the comment

std::optional<std::string> BinaryPatchUtility::GetComment(const std::string& package) {
  std::ifstream stream(package, std::ios::binary);
  if (!stream) {
    Diagnostic::Error("CetComment Error, Stream Cann't Read");
    return std::nullopt;
  }
  auto comment = FindComment(stream, SizeOf(package));
  if (!comment) Diagnostic::Error("CetComment Error, EOCD Not Found");
  return comment;
}

void BinaryPatchUtility::SetComment(const std::string& package, const std::optional<std::string>& comment) {
  const std::string text = comment.value_or("");
  std::fstream stream(package, std::ios::in | std::ios::out | std::ios::binary);
  if (!stream) return Diagnostic::Error("SetComment Error, Stream Cann't Write");
  if (text.size() > maxCommentSize) return Diagnostic::Error("SetComment Error, Comment Size Overflow");
  const int64_t size = SizeOf(package);
  const auto before = FindComment(stream, size);
  if (!before) return Diagnostic::Error("SetComment Error, EOCD Not Found");
  const int64_t start = size - int64_t(before->size());
  stream.seekp(start - 2);
  stream << char(text.size()) << char(text.size() >> 8) << text;
  stream.close();
  if (!stream) return Diagnostic::Error("SetComment Error, Stream Cann't Write");
  std::filesystem::resize_file(package, std::uintmax_t(start) + text.size());
}

void BinaryPatchUtility::ResetComment(const std::string& localPackagePath, const std::string& uncommentPath,
                                      const std::string& fullPath) {
  // Without a mark the package is still moved: its check sum is the same.
  const auto report = [](const auto& action) {
    try {
      action();
    } catch (const std::exception& failure) { Diagnostic::Error("{0}", failure.what()); }
  };
  report([&] { SetComment(uncommentPath, GetComment(localPackagePath)); });
  report([&] { FileUtils::Move(uncommentPath, fullPath); });
}

// --- check sums, and threads

uint32_t BsdiffDelegate::delegate_GetModifiedCRC(const std::string& path) {
  if (path.empty()) return 0;
  PackageWithoutMark package(path);
  std::string block(blockSize, '\0');
  uint32_t crc = 0;
  int64_t at = 0;
  for (int count; (count = package.Read(at, block.data(), blockSize, true)) > 0; at += count)
    crc = Crc32(std::string_view(block.data(), std::size_t(count)), crc);
  return crc;
}

uint32_t BsdiffDelegate::delegate_Patch(const Paths& pathList) {
  BsPatch::Patch(pathList);
  return delegate_GetModifiedCRC(pathList.at(1));
}

// Always calls `result`. If the work fails, for example since a file can't be read, the check sum is 0.
static void RunInThread(std::function<uint32_t()> work, BsdiffDelegate::Result result) {
  std::thread([work = std::move(work), result = std::move(result)] {
    SetThreadName("Patch");
    uint32_t crc = 0;
    try {
      crc = work();
    } catch (const std::exception& failure) { Diagnostic::Error("{0}", failure.what()); }
    CGameBoot::AddTaskInMainThread([=] { result(crc); });
  }).detach();
}
void BsdiffDelegate::delegate_PatchInThread(Paths pathList, Result result) {
  RunInThread([paths = std::move(pathList)] { return delegate_Patch(paths); }, std::move(result));
}
void BsdiffDelegate::delegate_GetModifiedCRCInThread(std::string path, Result result) {
  RunInThread([path = std::move(path)] { return delegate_GetModifiedCRC(path); }, std::move(result));
}
