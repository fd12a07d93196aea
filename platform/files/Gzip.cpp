/*
 * Compresses a whole buffer in one call to zlib, and ends the program instead of returning an
 * error.
 */
#include "platform/files/Gzip.h"

#define ZLIB_CONST
#include <zlib.h>

#include "platform/base/Fatal.h"

namespace platform {

ByteString gzipped(ByteView bytes) {
  constexpr int withGzipHeader = 16;
  constexpr int memoryLevel = 8;
  z_stream stream{};
  // Adding 16 to the window bits, 15 + 16 = 31, makes zlib write a gzip header and trailer.
  if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, MAX_WBITS + withGzipHeader, memoryLevel,
                   Z_DEFAULT_STRATEGY) != Z_OK) {
    fatal("There is no memory for compressing");
  }
  // With this much room, a single `deflate` can finish.
  ByteString compressed(deflateBound(&stream, bytes.size()));
  stream.next_in = bytes.data();
  stream.avail_in = static_cast<uInt>(bytes.size());
  stream.next_out = compressed.data();
  stream.avail_out = static_cast<uInt>(compressed.size());
  if (deflate(&stream, Z_FINISH) != Z_STREAM_END) fatal("Compressed data exceed their bound");
  compressed.resize(stream.total_out);
  deflateEnd(&stream);
  return compressed;
}

}  // namespace platform
