#include "platform/formats/zip.h"

#include <zip.h>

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
    entries.push_back({name, info.valid & ZIP_STAT_SIZE ? info.size : 0, !name.ends_with('/')});
  }
}

ZipReader::~ZipReader() = default;

void ZipReader::Read(std::size_t index, const std::function<void(std::string_view)>& take) const {
  // zip_fopen_index would find out, too, but then libzip leaks memory.
  zip_stat_t info;
  if (zip_stat_index(archive->zip, index, 0, &info) != 0 || !zip_compression_method_supported(info.comp_method, 0) ||
      !zip_encryption_method_supported(info.encryption_method, 0)) {
    throw Failure("cannot unpack " + entries[index].name + ": packed in an unknown way");
  }
  const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(zip_fopen_index(archive->zip, index, 0), zip_fclose);
  if (!file) throw Failure("cannot open " + entries[index].name + ": " + zip_strerror(archive->zip));
  char block[4096];
  for (;;) {
    const zip_int64_t length = zip_fread(file.get(), block, sizeof block);
    if (length < 0) throw Failure("cannot unpack " + entries[index].name + ": " + zip_file_strerror(file.get()));
    if (length == 0) return;
    take({block, std::size_t(length)});
  }
}

std::string MakeZip(const std::vector<ZipFile>& files) {
  zip_error_t error;
  zip_error_init(&error);
  zip_source_t* target = zip_source_buffer_create(nullptr, 0, 0, &error);
  zip_t* zip = target ? zip_open_from_source(target, ZIP_TRUNCATE, &error) : nullptr;
  if (!zip) throw Failure("cannot start an archive");
  zip_source_keep(target);  // or zip_close would free the bytes
  const std::unique_ptr<zip_source_t, decltype(&zip_source_free)> keeper(target, zip_source_free);
  for (const ZipFile& file : files) {
    zip_source_t* source = zip_source_buffer(zip, file.bytes.data(), file.bytes.size(), 0);
    const zip_int64_t index = source ? zip_file_add(zip, file.name.c_str(), source, ZIP_FL_ENC_UTF_8) : -1;
    if (index < 0) {
      if (source) zip_source_free(source);
      const std::string reason = zip_strerror(zip);
      zip_discard(zip);
      throw Failure("cannot pack " + file.name + ": " + reason);
    }
    const auto date = file.date.GetParts();  // archives count years from 1980
    const int time = date.hour << 11 | date.minute << 5 | date.second / 2;
    const int day = (date.year < 1980 ? 0 : date.year - 1980) << 9 | date.month << 5 | date.day;
    zip_set_file_compression(zip, zip_uint64_t(index), ZIP_CM_DEFLATE, 9);
    zip_file_set_dostime(zip, zip_uint64_t(index), zip_uint16_t(time), zip_uint16_t(day), 0);
  }
  if (zip_close(zip) != 0) {
    const std::string reason = zip_strerror(zip);
    zip_discard(zip);
    throw Failure("cannot finish the archive: " + reason);
  }
  if (files.empty())
    return std::string("PK\5\6").append(18, '\0');  // an empty archive, for which libzip writes nothing
  if (zip_source_open(target) != 0) throw Failure("cannot read the archive back");
  std::string bytes;
  char block[16384];
  for (zip_int64_t length; (length = zip_source_read(target, block, sizeof block)) > 0;) {
    bytes.append(block, std::size_t(length));
  }
  zip_source_close(target);
  return bytes;
}
