#include "battle/sync/compressor.h"

#include <zlib.h>

#include <memory>

#include "platform/failure.h"

namespace {

constexpr int rawDeflate = -MAX_WBITS;  // below 0: without a header and a checksum

z_stream StreamOver(std::string_view data) {
  z_stream stream{};
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));  // zlib only reads it
  stream.avail_in = uInt(data.size());
  return stream;
}

// Runs `step`, which is deflate() or inflate(), until the stream has ended. Fails if the result has more than `most`
// bytes.
std::string Run(z_stream& stream, int (*step)(z_streamp, int), std::size_t most) {
  std::string result;
  char block[16384];
  int state;
  do {
    stream.next_out = reinterpret_cast<Bytef*>(block);
    stream.avail_out = sizeof(block);
    state = step(&stream, Z_FINISH);
    result.append(block, sizeof(block) - stream.avail_out);
    if (result.size() > most) throw Failure("the data is too large when it is unpacked");
  } while (state == Z_OK || (state == Z_BUF_ERROR && stream.avail_out == 0));  // the block was full, and more follows
  if (state != Z_STREAM_END) throw Failure("the packed data is damaged");
  return result;
}

}  // namespace

std::string Compressor::Compress(std::string_view data) {
  z_stream stream = StreamOver(data);
  // 8: the usual memory level.
  if (deflateInit2(&stream, Z_BEST_COMPRESSION, Z_DEFLATED, rawDeflate, 8, Z_DEFAULT_STRATEGY) != Z_OK)
    throw Failure("cannot pack data");
  const std::unique_ptr<z_stream, int (*)(z_streamp)> end(&stream, deflateEnd);
  return Run(stream, deflate, SIZE_MAX);
}

std::string Compressor::Compress(const Serializer& serializer) {
  return Compress(std::string_view(serializer.Data()).substr(0, std::size_t(serializer.Length())));
}

std::string Compressor::Decompress(std::string_view data) {
  z_stream stream = StreamOver(data);
  if (inflateInit2(&stream, rawDeflate) != Z_OK) throw Failure("cannot unpack data");
  const std::unique_ptr<z_stream, int (*)(z_streamp)> end(&stream, inflateEnd);
  return Run(stream, inflate, maxInflatedSize);
}
