// Files and folders. FileUtil logs most failures and goes on. FileUtils checks, unpacks and cleans up downloads, and
// most of its functions throw.
#pragma once

#include <cstdint>
#include <fstream>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class FileUtil {
 public:
  using Stream = std::unique_ptr<std::fstream>;
  using Lines = std::vector<std::string>;

  static bool IsExistsFile(const std::string& path);
  static bool IsExistsDirectory(const std::string& path);
  static void CreateDirectory(const std::string& path);  // with its parents

  // Binary files. A number has 4 bytes, the lowest first. A text follows its length, which is written in groups of 7
  // bits. After a failure they return null, -1 and nullopt.
  static Stream FileOpen(const std::string& path, std::ios::openmode mode);
  static void BwWrite(std::ostream& bw, int value);
  static void BwWrite(std::ostream& bw, std::string_view value);
  static int BrReadInt32(std::istream& br);
  static std::optional<std::string> BrReadString(std::istream& br);

  // These three throw if the file can't be written or read.
  static void FsWriteAllText(const std::string& path, std::string_view content);
  static Lines FsReadAllLine(const std::string& path);
  static std::string FsReadAllText(const std::string& path);

  // --- nothing here calls these
  static void DeleteDirectory(const std::string& path);
  static std::ostream* CreateBinaryWriter(std::fstream* fStream);
  static std::istream* CreateBinaryReader(std::fstream* fStream);
  static void FileStreamClose(std::fstream* stream);
  static void FsWriteAllLine(const std::string& path, const Lines& content);  // throws on failure
  static void WriteAllBytes(const std::string& path, std::string_view data);
  static Lines readStringsFromFile(const std::string& path);  // up to the first read error
  static void copyFileFromDirectory(const std::string& pathSrc, const std::string& pathDes);
  static std::string convertByteArrayToString(std::string_view intput);
};

class FileUtils {
 public:
  static void Delete(const std::string& path);
  static bool Exists(const std::string& path) { return FileUtil::IsExistsFile(path); }
  static void Move(const std::string& sourceFileName, const std::string& destFileName);  // throws if the target exists
  static void MoveAll(const std::string& fromFolder, const std::string& toFolder);       // replaces existing files
  static bool IsExistsDirectory(const std::string& path) { return FileUtil::IsExistsDirectory(path); }
  static void CreateDirectory(const std::string& path) { FileUtil::CreateDirectory(path); }
  static void DeletedDirectory(const std::string& foldPath);

  static uint32_t getCRC(const std::string& path);  // 0: no file
  // The checksum of `length` bytes from `offset` on. Returns how many bytes were read; logs a failure, with crc 0.
  static int64_t TryGetCRC(const std::string& path, uint32_t& crc, int64_t offset, int64_t length);
  static std::optional<std::string> getDataFromFile(const std::string& filePath);
  // nullopt: deletes the file. Returns false if the file can't be created, and throws if it can't be written.
  static bool SaveFile(const std::string& filePath, std::optional<std::string_view> bytes);

  // ExtractZipFile and removeFileList skip names that lead out of the folder, such as "../x".
  static void ExtractZipFile(const std::string& archiveFilenameIn, const std::string& outFolder,
                             const std::string& password = "");
  static int64_t GetExtractedZipSize(const std::string& filePath, const std::string& password = "");
  // Deletes the files in destPath that the list names, one a line.
  static void removeFileList(const std::string& removeList_FileName, const std::string& destPath);

  // --- nothing here calls these
  static void DeleteFileOrDirectory(const std::string& path);
  static std::string getMD5(const std::string& path);
};
