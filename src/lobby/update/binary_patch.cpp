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

// A zip archive ends with a record of 22 bytes that begins with "PK\5\6". The last two bytes of the record are the
// length of the archive's comment, which follows.
constexpr int endRecordSize = 22, commentLengthOffset = 20;
constexpr int maxCommentSize = 65'535;

int64_t SizeOf(const std::string& path) { return int64_t(std::filesystem::file_size(path)); }

// Returns the package's comment, which may be empty, or nullopt if the file has no such record. The comment itself may
// contain "PK\5\6". So a record only counts if the length in it leads to the end of the file.
std::optional<std::string> FindComment(std::istream& package, int64_t size) {
  std::string end(std::size_t(std::min<int64_t>(size, endRecordSize + maxCommentSize)), '\0');
  package.seekg(size - int64_t(end.size()));
  if (!package.read(end.data(), std::streamsize(end.size()))) throw Failure("cannot read the package");
  for (std::size_t record = end.size(); (record = end.rfind("PK\5\6", record)) != end.npos; --record) {
    const std::size_t commentStart = record + endRecordSize;
    if (commentStart <= end.size()) {
      const auto byteAt = [&](int offset) { return std::size_t(uint8_t(end[record + std::size_t(offset)])); };
      const std::size_t commentLength = byteAt(commentLengthOffset) + 256 * byteAt(commentLengthOffset + 1);
      if (commentStart + commentLength == end.size()) return end.substr(commentStart);
    }
    if (record == 0) break;
  }
  return std::nullopt;
}

// Each store marks its copy of the package with a comment. Patches and check sums leave this mark out.

// Reads a package as it would be without a comment: it ends before the comment, and the comment's length reads 0.
class PackageWithoutMark {
 public:
  explicit PackageWithoutMark(const std::string& path)
      : comment(BinaryPatchUtility::GetComment(path)),
        stream(path, std::ios::binary),
        size(SizeOf(path) - (comment ? int64_t(comment->size()) : 0)) {}
  // Returns how many bytes it has read: less than `count` at the end. clearsLength: the last two bytes of the package,
  // which are the comment's length, read 0.
  int Read(int64_t start, char* bytes, int count, bool clearsLength) {
    count = int(std::clamp<int64_t>(size - start, 0, count));
    if (count == 0) return 0;
    stream.seekg(start);
    if (!stream.read(bytes, count)) throw Failure("cannot read the package");
    if (!clearsLength) return count;
    for (int64_t position = std::max(size - 2, start); position < start + count; ++position)
      bytes[position - start] = 0;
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
constexpr int numberSize = 8;
int64_t ToNumber(const char* bytes) {
  uint64_t number = 0;
  for (int i = numberSize - 1; i >= 0; --i) number = number << 8 | uint8_t(bytes[i]);
  const int64_t magnitude = int64_t(number & ~(uint64_t(1) << 63));
  return number >> 63 ? -magnitude : magnitude;
}

std::string ToBytes(int64_t number) {
  uint64_t bits = number < 0 ? uint64_t(1) << 63 | uint64_t(-number) : uint64_t(number);
  std::string bytes;
  for (int i = 0; i < numberSize; ++i, bits >>= 8) bytes += char(bits);
  return bytes;
}

// A part of the new package that is nearly the same in the old one.
struct CommonPart {
  std::size_t start, oldStart, length;
  std::size_t End() const { return start + length; }
  std::size_t OldEnd() const { return oldStart + length; }
};

// Returns these parts, in the order of the new package. Looks for blocks of the old package anywhere in the new one,
// and extends each match to both sides. The first part is always empty, at the beginning of both packages.
std::vector<CommonPart> FindCommonParts(std::string_view before, std::string_view after) {
  constexpr std::size_t matchSize = 32;  // bytes of a block
  // A part ends where its score is highest: the number of equal bytes, less that of different ones. The search for this
  // end stops when the score has fallen by 64.
  constexpr int maxLoss = 64;
  std::unordered_map<std::string_view, std::size_t> oldBlocks;  // the start of each block of the old package
  for (std::size_t start = 0; start + matchSize <= before.size(); start += matchSize)
    oldBlocks.try_emplace(before.substr(start, matchSize), start);

  std::vector<CommonPart> parts{{0, 0, 0}};
  for (std::size_t position = 0; position + matchSize <= after.size();) {
    const auto match = oldBlocks.find(after.substr(position, matchSize));
    if (match == oldBlocks.end()) {
      ++position;
      continue;
    }
    CommonPart part{position, match->second, 0};
    // Extends the part to the left, at most to the end of the last one.
    while (part.start > parts.back().End() && part.oldStart > 0 && after[part.start - 1] == before[part.oldStart - 1])
      --part.start, --part.oldStart;
    // And to the right.
    const std::size_t maxLength = std::min(after.size() - part.start, before.size() - part.oldStart);
    int score = 0, highestScore = 0;
    for (std::size_t i = 0; i < maxLength && score > highestScore - maxLoss; ++i) {
      score += after[part.start + i] == before[part.oldStart + i] ? 1 : -1;
      if (score > highestScore) highestScore = score, part.length = i + 1;
    }
    parts.push_back(part);
    position = part.End();
  }
  return parts;
}

}  // namespace

// --- the patch
// Its format is BSDIFF40: a header, and three blocks, each packed with bzip2.
//   header:  "BSDIFF40", and three numbers: the packed lengths of `control` and `diff`, and the new package's length
//   control: steps of three numbers (a, b, c)
//   diff:    each step takes a bytes of the old package, and adds the next a bytes of this block to them
//   extra:   then the next b bytes of this block follow
// After each step, c bytes of the old package are skipped. If c is below 0, it goes back.

void BinaryPatchUtility::Apply(const std::string& input, const std::string& patch, const std::string& output) {
  constexpr int64_t maxSize = std::numeric_limits<int>::max();
  constexpr int headerSize = 4 * numberSize;
  const auto check = [](bool isSound) {
    if (!isSound) throw Failure("Corrupt patch.");
  };
  _compositeSize = 0;
  // Opened before anything can fail: this clears an older file, which could be mistaken for the result.
  std::ofstream result(output, std::ios::binary);
  char header[headerSize] = {};
  std::ifstream(patch, std::ios::binary).read(header, headerSize);
  const int64_t controlSize = ToNumber(header + numberSize), diffSize = ToNumber(header + 2 * numberSize),
                newSize = ToNumber(header + 3 * numberSize);
  check(std::string_view(header, 8) == "BSDIFF40");
  for (const int64_t length : {controlSize, diffSize, newSize}) check(length >= 0 && length <= maxSize);

  Bzip2Reader control(patch, headerSize), diff(patch, headerSize + controlSize),
      extra(patch, headerSize + controlSize + diffSize);
  PackageWithoutMark old(input);
  std::string newData(blockSize, '\0'), oldData(blockSize, '\0');
  int64_t newPosition = 0, oldPosition = 0;
  // Appends so many bytes to the new package. `fill` puts the next `count` of them into newData.
  const auto append = [&](int64_t length, const auto& fill) {
    check(length >= 0 && length <= newSize - newPosition);
    for (int count; length > 0; length -= count) {
      count = int(std::min<int64_t>(length, blockSize));
      fill(count);
      if (!result.write(newData.data(), count)) throw Failure("cannot write " + output);
      newPosition += count;
      _compositeSize = int(newPosition);
    }
  };
  while (newPosition < newSize) {
    char step[3 * numberSize];
    control.Read(step, sizeof step);
    const int64_t diffLength = ToNumber(step), extraLength = ToNumber(step + numberSize),
                  skipped = ToNumber(step + 2 * numberSize);
    append(diffLength, [&](int count) {
      diff.Read(newData.data(), count);
      // Past the end of the old package, the bytes of the diff block stay as they are.
      const int oldCount = old.Read(oldPosition, oldData.data(), count, old.comment.has_value());
      for (int i = 0; i < oldCount; ++i)
        newData[std::size_t(i)] = char(newData[std::size_t(i)] + oldData[std::size_t(i)]);
      oldPosition += count;
    });
    append(extraLength, [&](int count) { extra.Read(newData.data(), count); });
    check(skipped >= -oldPosition && skipped <= maxSize);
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
  // Adds an empty part at the end, for the bytes behind the last common part. The list always has a first part.
  common.push_back({after.size(), common.back().OldEnd(), 0});
  std::string control, diff, extra;
  for (std::size_t i = 0; i + 1 < common.size(); ++i) {
    const CommonPart &part = common[i], &next = common[i + 1];
    for (std::size_t j = 0; j < part.length; ++j) diff += char(after[part.start + j] - before[part.oldStart + j]);
    const std::size_t extraLength = next.start - part.End();
    extra.append(after, part.End(), extraLength);
    const int64_t skipped = int64_t(next.oldStart) - int64_t(part.OldEnd());
    control += ToBytes(int64_t(part.length)) + ToBytes(int64_t(extraLength)) + ToBytes(skipped);
  }
  control = PackBzip2(std::move(control)), diff = PackBzip2(std::move(diff)), extra = PackBzip2(std::move(extra));
  const std::string header =
      "BSDIFF40" + ToBytes(int64_t(control.size())) + ToBytes(int64_t(diff.size())) + ToBytes(int64_t(after.size()));
  if (!FileUtils::SaveFile(patch, header + control + diff + extra)) throw Failure("cannot write " + patch);
}

void BsPatch::Patch(const std::vector<std::string>& args) {
  if (args.size() < 3) return Console::Write(ConsoleLevel::Error, "Patch args is NULL");
  const std::string &oldFile = args[0], &newFile = args[1], &patch = args[2];
  try {
    BinaryPatchUtility::Apply(oldFile, patch, newFile);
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
  stream.seekp(start - 2);                                        // to the comment's length
  stream << char(text.size()) << char(text.size() >> 8) << text;  // the lower byte first
  stream.close();
  if (!stream) return Diagnostic::Error("SetComment Error, Stream Cann't Write");
  std::filesystem::resize_file(package, std::uintmax_t(start) + text.size());
}

void BinaryPatchUtility::ResetComment(const std::string& localPackagePath, const std::string& uncommentPath,
                                      const std::string& fullPath) {
  const auto tryTo = [](const auto& action) {
    try {
      action();
    } catch (const std::exception& failure) { Diagnostic::Error("{0}", failure.what()); }
  };
  tryTo([&] { SetComment(uncommentPath, GetComment(localPackagePath)); });
  tryTo([&] { FileUtils::Move(uncommentPath, fullPath); });  // also without the mark, which the check sum leaves out
}

// --- check sums, and threads

uint32_t BsdiffDelegate::delegate_GetModifiedCRC(const std::string& path) {
  if (path.empty()) return 0;
  PackageWithoutMark package(path);
  std::string block(blockSize, '\0');
  uint32_t crc = 0;
  int64_t position = 0;
  constexpr bool clearsLength = true;  // also in a file that is no package
  for (int count; (count = package.Read(position, block.data(), blockSize, clearsLength)) > 0; position += count)
    crc = Crc32(std::string_view(block.data(), std::size_t(count)), crc);
  return crc;
}

uint32_t BsdiffDelegate::delegate_Patch(const Paths& pathList) {
  BsPatch::Patch(pathList);
  const std::string& newPackage = pathList.at(1);
  return delegate_GetModifiedCRC(newPackage);
}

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
