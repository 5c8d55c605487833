/*
 * Lets vorbisfile read from a block of memory as if it were a file. State holds the position in
 * the block, and its three static functions stand in for fread, fseek and ftell. The constructor
 * opens the stream; Read then delivers 16-bit samples from the current place on.
 */
#include "engine/audio/Decoder.h"

#include <vorbis/vorbisfile.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <stdexcept>

namespace Qel::Engine {

struct Decoder::State {
  std::shared_ptr<const std::vector<std::byte>> File;
  size_t At = 0;
  OggVorbis_File Stream{};

  static size_t Read(void* to, size_t size, size_t count, void* source) {
    auto& s = *static_cast<State*>(source);
    const size_t length = std::min(size * count, s.File->size() - s.At);
    std::memcpy(to, s.File->data() + s.At, length);
    s.At += length;
    return size == 0 ? 0 : length / size;
  }
  static int Seek(void* source, ogg_int64_t offset, int from) {
    auto& s = *static_cast<State*>(source);
    const auto size = ogg_int64_t(s.File->size());
    // The offset counts from the start, the current place or the end, as with fseek: -10 from the
    // end of 100 bytes is 90.
    const ogg_int64_t at = offset + (from == SEEK_SET ? 0 : from == SEEK_CUR ? ogg_int64_t(s.At) : size);
    if (at < 0 || at > size) return -1;
    s.At = size_t(at);
    return 0;
  }
  static long Tell(void* source) { return long(static_cast<State*>(source)->At); }
};

Decoder::Decoder(std::shared_ptr<const std::vector<std::byte>> file) : _state(new State{.File = std::move(file)}) {
  // There is no function for closing, because the shared pointer owns the bytes.
  const ov_callbacks access{&State::Read, &State::Seek, nullptr, &State::Tell};
  if (ov_open_callbacks(_state.get(), &_state->Stream, nullptr, 0, access) != 0)
    throw std::runtime_error("this is no Ogg Vorbis file");
}

Decoder::~Decoder() { ov_clear(&_state->Stream); }

int Decoder::Channels() const { return ov_info(&_state->Stream, -1)->channels; }
int Decoder::Rate() const { return int(ov_info(&_state->Stream, -1)->rate); }
void Decoder::Rewind() { ov_pcm_seek(&_state->Stream, 0); }

size_t Decoder::Read(std::span<int16_t> samples) {
  size_t done = 0;
  // A call to ov_read may return less than asked for, so it is repeated until the span is full.
  while (done < samples.size()) {
    int section = 0;
    const long bytes = ov_read(&_state->Stream, reinterpret_cast<char*>(samples.data() + done),
                               int(std::min<size_t>((samples.size() - done) * 2, 1 << 20)), 0, 2, 1, &section);
    if (bytes == OV_HOLE) continue;  // a part of the file is missing: the rest follows
    // 0 is the end; other negative values are errors and end the reading too.
    if (bytes <= 0) break;
    done += size_t(bytes) / 2;
  }
  return done;
}

}  // namespace Qel::Engine
