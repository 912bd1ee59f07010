#include "platform/formats/zip.h"

#include <zip.h>

#include <algorithm>

#include "platform/failure.h"

struct ZipReader::Archive {
  zip_t* zip;
  ~Archive() { zip_discard(zip); }
};

ZipReader::ZipReader(const std::string& path, const std::string& password) {
  int error = 0;
  zip_t* zip = zip_open(path.c_str(), ZIP_RDONLY, &error);
  if (!zip) {
    zip_error_t text;
    zip_error_init_with_code(&text, error);
    const std::string reason = zip_error_strerror(&text);
    zip_error_fini(&text);
    throw Failure("cannot read the archive " + path + ": " + reason);
  }
  archive.reset(new Archive{zip});
  if (!password.empty()) zip_set_default_password(zip, password.c_str());
  const zip_int64_t count = zip_get_num_entries(zip, 0);
  for (zip_int64_t i = 0; i < count; ++i) {
    zip_stat_t info;
    if (zip_stat_index(zip, zip_uint64_t(i), 0, &info) != 0 || !(info.valid & ZIP_STAT_NAME)) {
      throw Failure("damaged entry in the archive " + path);
    }
    const std::string name = info.name;
    const uint64_t size = info.valid & ZIP_STAT_SIZE ? info.size : 0;
    entries.push_back({.name = name, .size = size, .isFile = !name.ends_with('/')});
  }
}

ZipReader::~ZipReader() = default;

void ZipReader::Read(std::size_t index, const std::function<void(std::string_view)>& onBlock) const {
  // zip_fopen_index() would refuse an unknown method, too, but then it leaks memory.
  constexpr int toUnpack = 0;
  zip_stat_t info;
  const bool isKnownMethod = zip_stat_index(archive->zip, index, 0, &info) == 0 &&
                             zip_compression_method_supported(info.comp_method, toUnpack) &&
                             zip_encryption_method_supported(info.encryption_method, toUnpack);
  if (!isKnownMethod) throw Failure("cannot unpack " + entries[index].name + ": packed in an unknown way");
  const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(zip_fopen_index(archive->zip, index, 0), zip_fclose);
  if (!file) throw Failure("cannot open " + entries[index].name + ": " + zip_strerror(archive->zip));
  char block[4096];
  for (;;) {
    const zip_int64_t length = zip_fread(file.get(), block, sizeof block);
    if (length < 0) throw Failure("cannot unpack " + entries[index].name + ": " + zip_file_strerror(file.get()));
    if (length == 0) return;
    onBlock({block, std::size_t(length)});
  }
}

static void AddFile(zip_t* zip, const ZipFile& file) {  // zip_close() then reads file.bytes
  zip_source_t* source = zip_source_buffer(zip, file.bytes.data(), file.bytes.size(), 0);
  const zip_int64_t added = source ? zip_file_add(zip, file.name.c_str(), source, ZIP_FL_ENC_UTF_8) : -1;
  if (added < 0) {
    if (source) zip_source_free(source);
    throw Failure("cannot pack " + file.name + ": " + zip_strerror(zip));
  }
  const auto index = zip_uint64_t(added);
  constexpr int bestCompression = 9;
  zip_set_file_compression(zip, index, ZIP_CM_DEFLATE, bestCompression);
  // An archive stores the time in units of 2 s, and years from 1980 on.
  const DateTime::Parts date = file.date.GetParts();
  const int time = date.hour << 11 | date.minute << 5 | date.second / 2;
  const int day = std::max(date.year - 1980, 0) << 9 | date.month << 5 | date.day;
  zip_file_set_dostime(zip, index, zip_uint16_t(time), zip_uint16_t(day), 0);
}

std::string MakeZip(const std::vector<ZipFile>& files) {
  if (files.empty()) return std::string("PK\5\6").append(18, '\0');  // an empty archive; libzip would write nothing

  zip_error_t error;
  zip_error_init(&error);
  zip_source_t* target = zip_source_buffer_create(nullptr, 0, 0, &error);  // the archive's bytes
  zip_t* opened = target ? zip_open_from_source(target, ZIP_TRUNCATE, &error) : nullptr;
  if (!opened) throw Failure("cannot start an archive");
  zip_source_keep(target);  // or zip_close would free the bytes
  const std::unique_ptr<zip_source_t, decltype(&zip_source_free)> targetOwner(target, zip_source_free);
  std::unique_ptr<zip_t, decltype(&zip_discard)> zip(opened, zip_discard);

  for (const ZipFile& file : files) AddFile(zip.get(), file);
  if (zip_close(zip.get()) != 0) throw Failure(std::string("cannot finish the archive: ") + zip_strerror(zip.get()));
  zip.release();  // zip_close has freed it

  if (zip_source_open(target) != 0) throw Failure("cannot read the archive back");
  std::string bytes;
  char block[16384];
  for (zip_int64_t length; (length = zip_source_read(target, block, sizeof block)) > 0;) {
    bytes.append(block, std::size_t(length));
  }
  zip_source_close(target);
  return bytes;
}
