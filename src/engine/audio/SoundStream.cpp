/*
 * Passes decoded pieces from the worker to the main thread through a short queue under a lock. Ask
 * adds a job when the queue is not full; Decode fills it up, and Take empties it from the front.
 */
#include "engine/audio/SoundStream.h"

#include <exception>
#include <span>

#include "engine/audio/Decoder.h"
#include "engine/audio/SoundWorker.h"
#include "engine/base/Log.h"

namespace Qel::Engine {
namespace {

constexpr size_t PIECES_AHEAD = 3;

}  // namespace

SoundStream::SoundStream(AudioClipPtr clip) : _clip(std::move(clip)) {}
SoundStream::~SoundStream() = default;

void SoundStream::Ask(SoundWorker& worker, bool isLoop) {
  std::lock_guard lock(_lock);
  _isLoop = isLoop;
  if (_isAsked || _isOver || _pieces.size() >= PIECES_AHEAD) return;
  _isAsked = true;
  // The job shares ownership of the stream, so the voice may drop it while it is being decoded.
  worker.Add([self = shared_from_this()] { self->Decode(); });
}

std::optional<SoundStream::Piece> SoundStream::Take() {
  std::lock_guard lock(_lock);
  if (_pieces.empty()) return {};
  Piece piece = std::move(_pieces.front());
  _pieces.pop_front();
  return piece;
}

bool SoundStream::IsOver() {
  std::lock_guard lock(_lock);
  return _isOver && _pieces.empty();
}

void SoundStream::Decode() {
  std::unique_lock lock(_lock);
  while (!_isOver && _pieces.size() < PIECES_AHEAD) {
    const bool isLoop = _isLoop;
    // Decoding runs unlocked so that Take need not wait. The decoder has one user at a time,
    // because _isAsked allows one job per stream.
    lock.unlock();
    Piece piece;
    // Stays true when something is thrown, which ends the stream.
    bool isLast = true;
    try {
      if (!_decoder) _decoder = std::make_unique<Decoder>(_clip->File);
      piece = {{}, _decoder->Channels(), _decoder->Rate()};
      piece.Samples.resize(size_t(piece.Rate / 2 * piece.Channels));
      size_t done = _decoder->Read(piece.Samples);
      isLast = done < piece.Samples.size();
      if (isLast && isLoop) {  // goes on from the start without a gap
        _decoder->Rewind();
        done += _decoder->Read(std::span(piece.Samples).subspan(done));
        // A clip that yields nothing even after rewinding ends, or this would loop forever.
        isLast = done == 0;
      }
      piece.Samples.resize(done);
    } catch (const std::exception& error) {
      Log::Error("The sound " + _clip->Name + " cannot be played: " + error.what());
    }
    lock.lock();
    if (!piece.Samples.empty()) _pieces.push_back(std::move(piece));
    _isOver = isLast;
  }
  _isAsked = false;
}

}  // namespace Qel::Engine
