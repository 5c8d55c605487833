#include "core/signals/Signal.h"

#include <algorithm>
#include <stdexcept>

#include "core/DebugQel.h"

namespace Qel::Core {

namespace {

constexpr int FIRST_BLOCK = 8;  // most signals have few handlers, whatever capacity they were given

}  // namespace

void SignalBase::Slot::Write(Handler handler) {
  uint32_t version = _version.load(std::memory_order_relaxed);
  _version.store(version + 1, std::memory_order_relaxed);
  _target.store(handler.Target, std::memory_order_release);
  _call.store(handler.Call, std::memory_order_release);
  _version.store(version + 2, std::memory_order_release);
}

SignalBase::SignalBase(int capacity) : _capacity(capacity) {
  if (capacity < 1) throw std::out_of_range("capacity");
}

int SignalBase::Begin() {
  std::lock_guard lock(_lock);
  _wasCalled.store(true, std::memory_order_relaxed);
  return _maxIndex + 1;
}

SignalBase::Slot& SignalBase::At(int index) {
  std::unique_ptr<Block>* block = &_blocks;
  for (int total = 0;; block = &(*block)->Next) {
    if (!*block) *block = std::make_unique<Block>(std::max(total, FIRST_BLOCK));
    if (index < total + (*block)->Size) return (*block)->Slots[index - total];
    total += (*block)->Size;
  }
}

void SignalBase::Add(Handler handler) {
  std::lock_guard lock(_lock);
  int index = _maxIndex + 1;
  if (_firstEmpty < _emptyIndexes.size()) {
    index = _emptyIndexes[_firstEmpty++];
    if (_firstEmpty == _emptyIndexes.size()) {
      _emptyIndexes.clear();
      _firstEmpty = 0;
    } else if (_firstEmpty * 2 > _emptyIndexes.size()) {  // removes used indexes once they outnumber the free ones
      _emptyIndexes.erase(_emptyIndexes.begin(), _emptyIndexes.begin() + std::ptrdiff_t(_firstEmpty));
      _firstEmpty = 0;
    }
  }
  At(index).Write(handler);
  _maxIndex = std::max(_maxIndex, index);
  if (_count++ >= _capacity) _capacity *= 2;
}

void SignalBase::RemoveFirst(Handler handler) {
  std::lock_guard lock(_lock);
  int index = 0;
  for (Block* block = _blocks.get(); block; block = block->Next.get())
    for (int i = 0; i < block->Size && index <= _maxIndex; i++, index++) {
      Handler found = block->Slots[i].Read();
      if (found.Call != handler.Call || found.Target != handler.Target) continue;
      block->Slots[i].Write({});
      if (index == _maxIndex)
        _maxIndex--;
      else
        _emptyIndexes.push_back(index);
      _count--;
      return;
    }
}

void SignalBase::Clear() {
  std::lock_guard lock(_lock);
  for (Block* block = _blocks.get(); block; block = block->Next.get())
    for (int i = 0; i < block->Size; i++) block->Slots[i].Write({});
  _emptyIndexes.clear();
  _firstEmpty = 0;
  _maxIndex = -1;
  _count = 0;
  _wasCalled = false;
}

void SignalBase::LogFailure() { DebugQel::LogCaught("Signal handler"); }

void BufferedSignal::Subscribe(Delegate handler) {
  if (!handler) return;
  std::lock_guard lock(_signal.SyncRoot());
  _signal.Subscribe(handler);
  if (_signal.WasCalled()) handler();
}

}  // namespace Qel::Core
