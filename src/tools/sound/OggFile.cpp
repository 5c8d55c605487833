/*
 * Turns samples into a whole Ogg Vorbis file in memory, and such a file back into samples, with
 * libvorbis and libogg. On the way in, samples become blocks, blocks become packets and packets
 * become pages, whose bytes are appended to one vector behind the three header packets. On the way
 * out, vorbisfile fetches the bytes through a callback, and its separate channels are interleaved
 * again.
 */
#include "tools/sound/OggFile.h"

#include <vorbis/vorbisenc.h>
#include <vorbis/vorbisfile.h>

#include <algorithm>
#include <cstring>
#include <stdexcept>

namespace Qel::SoundTool {
namespace {

// The number is written into each page, so a random one would change the bytes of an unchanged
// sound.
constexpr int STREAM = 1;  // any number: there is only one stream in a file
constexpr size_t AT_ONCE = 4096;

// Copies at once, since a page only points into memory of its stream, which later calls use again.
void Append(std::vector<std::byte>& file, const ogg_page& page) {
  const auto* head = reinterpret_cast<const std::byte*>(page.header);
  const auto* body = reinterpret_cast<const std::byte*>(page.body);
  file.insert(file.end(), head, head + page.header_len);
  file.insert(file.end(), body, body + page.body_len);
}

// Refers to the bytes without owning them, so the vector must outlive the decoding.
struct Memory {
  const std::vector<std::byte>& File;
  size_t At = 0;
};
// Works like fread. At never passes the end, so the subtraction cannot wrap, and at the end the
// result is 0.
size_t ReadMemory(void* to, size_t size, size_t count, void* source) {
  auto& memory = *static_cast<Memory*>(source);
  const size_t length = std::min(size * count, memory.File.size() - memory.At);
  std::memcpy(to, memory.File.data() + memory.At, length);
  memory.At += length;
  return length / size;
}

}  // namespace

std::vector<std::byte> EncodeOgg(const Samples& samples, float quality) {
  vorbis_info info;
  vorbis_comment comment;
  vorbis_dsp_state encoder;
  vorbis_block block;
  ogg_stream_state stream;
  vorbis_info_init(&info);
  if (vorbis_encode_init_vbr(&info, samples.Channels, RATE, quality / 10) != 0)
    throw std::runtime_error("Sound of this kind cannot be encoded");
  vorbis_comment_init(&comment);
  vorbis_analysis_init(&encoder, &info);
  vorbis_block_init(&encoder, &block);
  ogg_stream_init(&stream, STREAM);

  std::vector<std::byte> file;
  ogg_packet packets[3];
  ogg_page page;
  vorbis_analysis_headerout(&encoder, &comment, &packets[0], &packets[1], &packets[2]);
  // The headers are flushed to pages of their own, because Vorbis wants the sound to begin on a
  // fresh page.
  for (ogg_packet& packet : packets) ogg_stream_packetin(&stream, &packet);
  while (ogg_stream_flush(&stream, &page)) Append(file, page);

  // With <= the end is told just once for any length, even 0. 5000 samples take rounds of 4096 and
  // 904, the second of which tells it; 4096 samples take one full round and an empty one that
  // does.
  for (size_t at = 0; at <= samples.Count(); at += AT_ONCE) {
    const size_t count = std::min(AT_ONCE, samples.Count() - at);
    if (count > 0) {
      float** to = vorbis_analysis_buffer(&encoder, int(count));
      // Takes the channels apart: in stereo, value 5 of a round goes to channel 1, place 2.
      for (size_t i = 0; i < count * size_t(samples.Channels); ++i)
        to[i % size_t(samples.Channels)][i / size_t(samples.Channels)] =
            samples.Values[at * size_t(samples.Channels) + i];
      vorbis_analysis_wrote(&encoder, int(count));
    }
    if (at + AT_ONCE > samples.Count()) vorbis_analysis_wrote(&encoder, 0);  // tells the encoder that this is the end
    ogg_packet packet;
    // One round can complete several blocks or none, so everything that is ready is drained before
    // more samples go in.
    while (vorbis_analysis_blockout(&encoder, &block) == 1) {
      vorbis_analysis(&block, nullptr);
      vorbis_bitrate_addblock(&block);
      while (vorbis_bitrate_flushpacket(&encoder, &packet)) {
        ogg_stream_packetin(&stream, &packet);
        while (ogg_stream_pageout(&stream, &page)) Append(file, page);
      }
    }
  }
  while (ogg_stream_flush(&stream, &page)) Append(file, page);

  // What refers to other parts is cleared before them; info goes last, since the encoder was set
  // up with it.
  ogg_stream_clear(&stream);
  vorbis_block_clear(&block);
  vorbis_dsp_clear(&encoder);
  vorbis_comment_clear(&comment);
  vorbis_info_clear(&info);
  return file;
}

Samples DecodeOgg(const std::vector<std::byte>& file) {
  Memory memory{file};
  OggVorbis_File stream;
  if (ov_open_callbacks(&memory, &stream, nullptr, 0, {&ReadMemory, nullptr, nullptr, nullptr}) != 0)
    throw std::runtime_error("This is no Ogg Vorbis file");
  Samples samples;
  samples.Channels = ov_info(&stream, -1)->channels;
  float** from;
  int section;
  // The count is per channel and may be less than was asked for, so reading goes on until it is no
  // longer positive.
  for (long count; (count = ov_read_float(&stream, &from, int(AT_ONCE), &section)) > 0;)
    for (long i = 0; i < count; ++i)
      for (int c = 0; c < samples.Channels; ++c) samples.Values.push_back(from[c][i]);
  ov_clear(&stream);
  return samples;
}

}  // namespace Qel::SoundTool
