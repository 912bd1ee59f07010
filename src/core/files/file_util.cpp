/*
 * Reads, writes, moves and checks files, and unpacks archives. Whole files are written through
 * AtomicFile, so a target changes only when its new content is complete; streams from FileOpen
 * write in place instead. Failures travel as exceptions: TryCall and a few catch blocks turn them
 * into log entries, and the other functions pass them on to the caller. Names from archives and
 * lists go through PathInside before a file is written or deleted.
 */
#include "core/files/file_util.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>

#include "core/log/diagnostic.h"
#include "platform/failure.h"
#include "platform/formats/digest.h"
#include "platform/formats/zip.h"
#include "platform/text.h"
#include "platform/thread.h"

namespace fs = std::filesystem;

namespace {

constexpr int64_t crcBlock = 1 << 20;  // bytes that are read at once

// Runs the action, and logs its failure with the prefix.
template <class Action>
void TryCall(const char* prefix, Action action) {
  try {
    action();
  } catch (const std::exception& failure) { Diagnostic::Error(std::string(prefix) + failure.what()); }
}

// Writes a file beside its place, and moves it there when it is complete. So a failed write never destroys the old
// file.
class AtomicFile {
 public:
  // The temporary file lies in the target's folder, so that the rename stays within one file
  // system. For "a/b.txt", process 12 and thread 3 it is "a/b.txt.new12-3". One thread must
  // therefore not have two of these open for the same path. The folder has to exist already.
  explicit AtomicFile(const std::string& path)
      : path(path),
        temporaryPath(path + ".new" + std::to_string(getpid()) + "-" +
                      std::to_string(ThreadId())),  // other threads and processes may write it, too
        stream(temporaryPath, std::ios::binary) {
    if (!stream) throw Failure("cannot create " + path);
  }
  // Runs during exceptions, too, so it must not throw; hence the error code. After a failure it
  // leaves only the old file.
  ~AtomicFile() {
    std::error_code ignored;
    if (!done) fs::remove(temporaryPath, ignored);
  }
  AtomicFile(const AtomicFile&) = delete;
  AtomicFile& operator=(const AtomicFile&) = delete;

  void Write(std::string_view bytes) {
    if (!stream.write(bytes.data(), std::streamsize(bytes.size()))) throw Failure("cannot write " + path);
  }
  void Finish() {
    // Closing writes out the buffered bytes, so a full disk may show only now. The check has to
    // come after it and before the rename, which replaces the old file.
    stream.close();
    if (!stream) throw Failure("cannot write " + path);
    fs::rename(temporaryPath, path);
    done = true;
  }

 private:
  // Initialised in this order: the stream needs temporaryPath.
  std::string path, temporaryPath;
  std::ofstream stream;
  // Set after the rename, so that a failed rename still deletes the temporary file.
  bool done = false;
};

void WriteAtomically(const std::string& path, std::string_view bytes) {
  AtomicFile file(path);
  file.Write(bytes);
  file.Finish();
}

std::ifstream OpenToRead(const std::string& path) {
  std::ifstream stream(path, std::ios::binary);
  // Some systems open a folder like a file, and only reading it fails.
  if (!stream || fs::is_directory(path)) throw Failure("cannot read " + path);
  return stream;
}

// Appends the file to `bytes`, and throws on a read error; `bytes` then has the part before it. This doesn't use a
// stream, since some C++ libraries take a read error for the end of the file.
void ReadAll(const std::string& path, std::string& bytes) {
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "rb"), std::fclose);
  if (!file) throw Failure("cannot read " + path);
  char block[65536];
  while (const std::size_t size = std::fread(block, 1, sizeof block, file.get())) bytes.append(block, size);
  // fread returns 0 both at the end and on an error; only ferror tells them apart.
  if (std::ferror(file.get())) throw Failure("cannot read " + path);
}
std::string ReadAll(const std::string& path) {
  std::string bytes;
  ReadAll(path, bytes);
  return bytes;
}

std::string WithoutByteOrderMark(std::string text) {
  if (text.starts_with("\xEF\xBB\xBF")) text.erase(0, 3);
  return text;
}

// Lines end with \n, \r or \r\n.
FileUtil::Lines SplitLines(std::string_view text) {
  FileUtil::Lines lines;
  // "a\r\n\nb" gives "a", "" and "b". A break at the very end adds no empty line: "a\n" gives just
  // "a", and an empty text gives no lines.
  while (!text.empty()) {
    const std::size_t end = std::min(text.find_first_of("\r\n"), text.size());
    lines.emplace_back(text.substr(0, end));
    const std::size_t breakLength = text.substr(end, 2) == "\r\n" ? 2 : 1;
    text.remove_prefix(std::min(end + breakLength, text.size()));
  }
  return lines;
}

// The path of a file in the folder, or nullopt if the name leads out of it: archives and lists may name any path.
std::optional<fs::path> PathInside(const std::string& folder, const std::string& name) {
  // Normalising first resolves inner "..": "a/../b" becomes "b" and passes, while "a/../../x"
  // becomes "../x" and is refused. The test for an empty path must come before the one that looks
  // at its first part.
  const fs::path inner = fs::path(name).lexically_normal();
  if (inner.empty() || inner.is_absolute() || inner == "." || *inner.begin() == "..") return std::nullopt;
  return fs::path(folder) / inner;
}

// Reads bytes and adds them to `crc`, until `readBytes` is `length`. If it throws, both have the part before the
// failure.
void AddCrc(std::ifstream& stream, int64_t length, uint32_t& crc, int64_t& readBytes) {
  std::string block(std::size_t(std::min(length, crcBlock)), '\0');
  while (readBytes < length) {
    stream.read(block.data(), std::min(length - readBytes, crcBlock));
    // Short reads are fine, as the loop asks for the rest. No bytes at all means that `length`
    // can't be reached, and without the exception the loop would never end.
    if (stream.gcount() == 0) throw Failure("the file became shorter while it was read");
    // Passing the sum so far continues it, so the blocks give the same result as one pass over all
    // the bytes.
    crc = Crc32(std::string_view(block).substr(0, std::size_t(stream.gcount())), crc);
    readBytes += stream.gcount();
  }
}

// The length of a text in a binary file has up to 5 bytes with 7 bits each, the lowest first. The highest bit of a byte
// tells that another one follows.
constexpr int moreFollow = 128;

// 300 becomes the bytes 172 and 2: its low 7 bits are 44, plus 128 for "another follows", and 300
// >> 7 is 2. ReadLength adds them up again: 44 + (2 << 7) = 300.
void WriteLength(std::ostream& stream, std::size_t length) {
  for (; length >= moreFollow; length >>= 7) stream.put(char(length | moreFollow));
  stream.put(char(length));
}

std::optional<uint64_t> ReadLength(std::istream& stream) {  // nullopt: the data end or are damaged
  uint64_t length = 0;
  // Shifts of 0 to 28 allow five bytes. If the fifth still announces another one, the data are
  // damaged.
  for (int shift = 0; shift < 35; shift += 7) {
    const int byte = stream.get();
    if (byte == EOF) return std::nullopt;
    length |= uint64_t(byte & ~moreFollow) << shift;
    if (!(byte & moreFollow)) return length;
  }
  return std::nullopt;
}

}  // namespace

// Uses error codes, so a path that can't be examined counts as missing instead of throwing.
bool FileUtil::IsExistsFile(const std::string& path) {
  std::error_code none;
  return fs::exists(path, none) && !fs::is_directory(path, none);
}
bool FileUtil::IsExistsDirectory(const std::string& path) {
  std::error_code none;
  return fs::is_directory(path, none);
}
void FileUtil::CreateDirectory(const std::string& path) {
  TryCall("", [&] { fs::create_directories(path); });
}
void FileUtil::DeleteDirectory(const std::string& path) {
  TryCall("", [&] {
    // remove_all accepts a missing path silently and would delete a plain file, so both are turned
    // into a logged failure here.
    if (!IsExistsDirectory(path)) throw Failure("no folder " + path);
    fs::remove_all(path);
  });
}

// The mode must contain in or out. With out alone, an existing file is emptied.
FileUtil::Stream FileUtil::FileOpen(const std::string& path, std::ios::openmode mode) {
  Stream stream = std::make_unique<std::fstream>(path, mode | std::ios::binary);
  if (*stream) return stream;
  Diagnostic::Error("FileUtil FileOpen:cannot open " + path);
  return nullptr;
}

// Returns the same object as its base class. The caller's stream still owns it and has to outlive
// the result.
std::ostream* FileUtil::CreateBinaryWriter(std::fstream* fStream) {
  if (!fStream) Diagnostic::Error("FileUtil CreateBinaryWriter fStream is null");
  return fStream;
}
std::istream* FileUtil::CreateBinaryReader(std::fstream* fStream) {
  if (!fStream) Diagnostic::Error("FileUtil CreateBinaryReader fStream is null");
  return fStream;
}
void FileUtil::FileStreamClose(std::fstream* stream) {
  if (stream) stream->close();
}

void FileUtil::BwWrite(std::ostream& bw, int value) {
  // The unsigned shift also splits negative numbers: 258 gives 2, 1, 0, 0, and -1 gives four times
  // 255.
  for (int i = 0; i < 4; ++i) bw.put(char(uint32_t(value) >> 8 * i));
  if (!bw) Diagnostic::Error("FileUtil BwWriteInt32:cannot write");
}
void FileUtil::BwWrite(std::ostream& bw, std::string_view value) {
  WriteLength(bw, value.size());
  if (!bw.write(value.data(), std::streamsize(value.size()))) Diagnostic::Error("FileUtil BwWriteString:cannot write");
}

int FileUtil::BrReadInt32(std::istream& br) {
  unsigned char bytes[4];
  if (br.read(reinterpret_cast<char*>(bytes), 4)) {
    return int(bytes[0] | bytes[1] << 8 | bytes[2] << 16 | uint32_t(bytes[3]) << 24);
  }
  // A stored -1 looks the same to the caller; only the state of the stream tells the difference.
  Diagnostic::Error("FileUtil BrReadInt32:the data ends");
  return -1;
}

std::optional<std::string> FileUtil::BrReadString(std::istream& br) {
  const std::optional<uint64_t> length = ReadLength(br);
  // Reads in blocks, so that a damaged length doesn't take more memory than the file has bytes.
  std::string text;
  char block[4096];
  while (br && length && text.size() < *length) {
    br.read(block, std::streamsize(std::min<uint64_t>(sizeof block, *length - text.size())));
    text.append(block, std::size_t(br.gcount()));
  }
  // A short read puts the stream into a failed state, so a partial text is dropped. A length of 0
  // gives an empty text, not nullopt.
  if (br && length) return text;
  Diagnostic::Error("FileUtil BrReadString:the data ends or is damaged");
  return std::nullopt;
}

void FileUtil::FsWriteAllText(const std::string& path, std::string_view content) { WriteAtomically(path, content); }
void FileUtil::FsWriteAllLine(const std::string& path, const Lines& content) {
  std::string text;
  // The last line gets a break, too. SplitLines makes no extra line of it.
  for (const std::string& line : content) text += line + "\n";
  WriteAtomically(path, text);
}
FileUtil::Lines FileUtil::FsReadAllLine(const std::string& path) { return SplitLines(FsReadAllText(path)); }
std::string FileUtil::FsReadAllText(const std::string& path) { return WithoutByteOrderMark(ReadAll(path)); }

void FileUtil::WriteAllBytes(const std::string& path, std::string_view data) {
  TryCall("FileUtil FsWriteByte:", [&] { WriteAtomically(path, data); });
}

// Unlike FsReadAllLine, gives no lines for a missing file, and logs nothing.
FileUtil::Lines FileUtil::readStringsFromFile(const std::string& path) {
  std::string text;
  try {
    ReadAll(path, text);
  } catch (const std::exception&) {}  // the lines before the read error are returned
  return SplitLines(WithoutByteOrderMark(std::move(text)));
}

// Reads the whole source into memory before it touches the target, so a missing source leaves the
// target as it is.
void FileUtil::copyFileFromDirectory(const std::string& pathSrc, const std::string& pathDes) {
  TryCall("FileUtil copyFileFromDirectory error :", [&] { WriteAtomically(pathDes, ReadAll(pathSrc)); });
}

std::string FileUtil::convertByteArrayToString(std::string_view intput) { return ToUtf8(ToUtf16(intput)); }

// A missing file is no error; a folder with content is one.
void FileUtils::Delete(const std::string& path) { fs::remove(path); }
void FileUtils::Move(const std::string& sourceFileName, const std::string& destFileName) {
  // rename alone would replace the existing file silently.
  if (fs::exists(destFileName)) throw Failure("there is a file already: " + destFileName);
  fs::rename(sourceFileName, destFileName);
}
// Moving "a" to "z" turns "a/b/c.txt" into "z/b/c.txt". A folder is visited before its content, so
// its counterpart exists when the files come. toFolder must exist if files lie directly in
// fromFolder. The emptied source folders stay.
void FileUtils::MoveAll(const std::string& fromFolder, const std::string& toFolder) {
  for (const auto& entry : fs::recursive_directory_iterator(fromFolder)) {
    const fs::path place = fs::path(toFolder) / entry.path().lexically_relative(fromFolder);
    if (entry.is_directory()) {
      fs::create_directories(place);
    } else {
      fs::rename(entry.path(), place);
    }
  }
}
void FileUtils::DeletedDirectory(const std::string& foldPath) {
  if (IsExistsDirectory(foldPath)) fs::remove_all(foldPath);
}
void FileUtils::DeleteFileOrDirectory(const std::string& path) {
  if (IsExistsDirectory(path)) return DeletedDirectory(path);
  fs::remove(path);
}

// An empty file gives 0, too, like a missing one.
uint32_t FileUtils::getCRC(const std::string& path) {
  if (!Exists(path)) return 0;
  std::ifstream stream = OpenToRead(path);
  uint32_t crc = 0;
  int64_t readBytes = 0;
  AddCrc(stream, int64_t(fs::file_size(path)), crc, readBytes);
  return crc;
}

int64_t FileUtils::TryGetCRC(const std::string& path, uint32_t& crc, int64_t offset, int64_t length) {
  crc = 0;
  int64_t readBytes = 0;
  try {
    if (!Exists(path)) return 0;
    std::ifstream stream = OpenToRead(path);
    // A negative offset counts as 0. With 100 bytes, offset 90 and length 20, only the last 10 are
    // read, and 10 is returned. After a read error the result can be above 0 although `crc` is 0.
    const int64_t size = int64_t(fs::file_size(path)), start = std::max<int64_t>(offset, 0);
    if (length <= 0 || start >= size) return 0;
    stream.seekg(start);
    uint32_t sum = 0;  // `crc` stays 0 if the file can't be read to the end
    AddCrc(stream, std::min(length, size - start), sum, readBytes);
    crc = sum;
  } catch (const std::exception& failure) { Diagnostic::Error("FileUtils.TryGetCRC() error : {0}", failure.what()); }
  return readBytes;
}

std::string FileUtils::getMD5(const std::string& path) {
  constexpr bool upperCase = true;
  return ToHex(Md5(ReadAll(path)), upperCase);
}

std::optional<std::string> FileUtils::getDataFromFile(const std::string& filePath) {
  if (!Exists(filePath)) return std::nullopt;
  return ReadAll(filePath);
}

bool FileUtils::SaveFile(const std::string& filePath, std::optional<std::string_view> bytes) {
  if (!bytes) {
    if (Exists(filePath)) Delete(filePath);
    return true;
  }
  // Lives outside the try block, because only a failure to create the file returns false; one
  // while writing goes to the caller, and the old file survives.
  std::optional<AtomicFile> file;
  try {
    if (IsExistsDirectory(filePath)) throw Failure("there is a folder: " + filePath);
    file.emplace(filePath);
  } catch (const std::exception& failure) {
    Diagnostic::Error(std::string(failure.what()));
    return false;
  }
  file->Write(*bytes);
  file->Finish();
  return true;
}

// Creates folders only as parents of files, so an empty folder in the archive is left out. Each
// file is replaced on its own: if a later entry fails, the earlier ones stay unpacked.
void FileUtils::ExtractZipFile(const std::string& archiveFilenameIn, const std::string& outFolder,
                               const std::string& password) {
  const ZipReader archive(archiveFilenameIn, password);
  for (std::size_t i = 0; i < archive.Entries().size(); ++i) {
    const ZipReader::Entry& entry = archive.Entries()[i];
    const std::optional<fs::path> target = PathInside(outFolder, entry.name);
    if (!entry.isFile || !target) continue;
    if (target->has_parent_path()) fs::create_directories(target->parent_path());
    AtomicFile file(target->string());
    archive.Read(i, [&](std::string_view block) { file.Write(block); });
    file.Finish();
  }
}

// Adds up the sizes that the archive states, without unpacking. Entries that ExtractZipFile skips
// for their names count as well.
int64_t FileUtils::GetExtractedZipSize(const std::string& filePath, const std::string& password) {
  uint64_t sum = 0;
  const ZipReader archive(filePath, password);
  for (const ZipReader::Entry& entry : archive.Entries()) sum += entry.isFile ? entry.size : 0;
  return int64_t(sum);
}

void FileUtils::removeFileList(const std::string& removeList_FileName, const std::string& destPath) {
  if (!Exists(removeList_FileName)) return;
  for (const std::string& line : FileUtil::FsReadAllLine(removeList_FileName)) {
    if (line.starts_with('\0')) return;  // the list has ended, and is filled up with zeros
    const std::optional<fs::path> target = PathInside(destPath, line);
    // Exists is false for folders, so a line that names one deletes nothing. Empty lines already
    // fail in PathInside.
    if (target && Exists(target->string())) fs::remove(*target);
  }
}
