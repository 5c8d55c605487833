// The samples of a long clip, half a second at a time: a worker decodes ahead, the main thread takes them.
#pragma once
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "engine/audio/AudioClip.h"

namespace Qel::Engine {

class Decoder;
class SoundWorker;

class SoundStream : public std::enable_shared_from_this<SoundStream> {
 public:
  struct Piece {
    std::vector<int16_t> Samples;  // interleaved channels
    int Channels, Rate;
  };

  explicit SoundStream(AudioClipPtr clip);
  ~SoundStream();

  void Ask(SoundWorker& worker, bool isLoop);  // decodes more when there is not enough
  std::optional<Piece> Take();
  bool IsOver();  // nothing is left, and nothing will come

 private:
  void Decode();

  const AudioClipPtr _clip;
  std::unique_ptr<Decoder> _decoder;  // used by the worker alone
  std::mutex _lock;
  std::deque<Piece> _pieces;
  bool _isAsked = false, _isLoop = false, _isOver = false;
};

}  // namespace Qel::Engine
