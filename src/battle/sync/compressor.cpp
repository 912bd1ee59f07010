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

// Calls deflate() or inflate() until the stream has ended. Throws a Failure if the result is longer than maxSize.
std::string Run(z_stream& stream, int (*step)(z_streamp, int), std::size_t maxSize) {
  std::string result;
  char block[16384];
  int state;  // Z_OK, or the reason why the step has stopped
  do {
    stream.next_out = reinterpret_cast<Bytef*>(block);
    stream.avail_out = sizeof(block);
    state = step(&stream, Z_FINISH);
    result.append(block, sizeof(block) - stream.avail_out);
    if (result.size() > maxSize) throw Failure("the data is too large when it is unpacked");
    const bool isBlockFull = stream.avail_out == 0;
    if (state == Z_BUF_ERROR && isBlockFull) state = Z_OK;  // more follows
  } while (state == Z_OK);
  if (state != Z_STREAM_END) throw Failure("the packed data is damaged");
  return result;
}

}  // namespace

std::string Compressor::Compress(std::string_view data) {
  z_stream stream = StreamOver(data);
  constexpr int usualMemoryLevel = 8;
  const int state =
      deflateInit2(&stream, Z_BEST_COMPRESSION, Z_DEFLATED, rawDeflate, usualMemoryLevel, Z_DEFAULT_STRATEGY);
  if (state != Z_OK) throw Failure("cannot pack data");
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
