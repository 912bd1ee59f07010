// Files and folders: FileUtil reports most of what fails and goes on, FileUtils checks, unpacks and cleans up
// downloads.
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
  static void CreateDirectory(const std::string& path);

  // Numbers are little-endian, a text follows its length in groups of 7 bits. Null, -1 and none stand for a failure.
  static Stream FileOpen(const std::string& path, std::ios::openmode mode);
  static void BwWrite(std::ostream& bw, int value);
  static void BwWrite(std::ostream& bw, std::string_view value);
  static int BrReadInt32(std::istream& br);
  static std::optional<std::string> BrReadString(std::istream& br);

  // These three fail when the file cannot be written or read.
  static void FsWriteAllText(const std::string& path, std::string_view content);
  static Lines FsReadAllLine(const std::string& path);
  static std::string FsReadAllText(const std::string& path);

  // --- nothing here calls these
  static void DeleteDirectory(const std::string& path);
  static std::ostream* CreateBinaryWriter(std::fstream* fStream);
  static std::istream* CreateBinaryReader(std::fstream* fStream);
  static void FileStreamClose(std::fstream* stream);
  static void FsWriteAllLine(const std::string& path, const Lines& content);  // fails when it cannot
  static void WriteAllBytes(const std::string& path, std::string_view data);  // a longer file keeps its end
  static Lines readStringsFromFile(const std::string& path);                  // as far as it can be read
  static void copyFileFromDirectory(const std::string& pathSrc, const std::string& pathDes);
  static std::string convertByteArrayToString(std::string_view intput);
};

class FileUtils {
 public:
  static void Delete(const std::string& path);
  static bool Exists(const std::string& path) { return FileUtil::IsExistsFile(path); }
  static void Move(const std::string& sourceFileName, const std::string& destFileName);  // onto no existing file
  static void MoveAll(const std::string& fromFolder, const std::string& toFolder);  // onto files of the same names, too
  static bool IsExistsDirectory(const std::string& path) { return FileUtil::IsExistsDirectory(path); }
  static void CreateDirectory(const std::string& path) { FileUtil::CreateDirectory(path); }
  static void DeletedDirectory(const std::string& foldPath);

  static uint32_t getCRC(const std::string& path);                                                   // 0 for no file
  static int64_t TryGetCRC(const std::string& path, uint32_t& crc, int64_t offset, int64_t length);  // bytes read
  static std::optional<std::string> getDataFromFile(const std::string& filePath);
  static bool SaveFile(const std::string& filePath, std::optional<std::string_view> bytes);  // none: deletes it

  // Nothing outside the folder is written or deleted, whatever an archive or a list names.
  static void ExtractZipFile(const std::string& archiveFilenameIn, const std::string& outFolder,
                             const std::string& password = "");
  static int64_t GetExtractedZipSize(const std::string& filePath, const std::string& password = "");
  static void removeFileList(const std::string& removeList_FileName, const std::string& destPath);

  // --- nothing here calls these
  static void DeleteFileOrDirectory(const std::string& path);
  static std::string getMD5(const std::string& path);
};
