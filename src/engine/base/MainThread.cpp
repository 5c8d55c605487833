/*
 * Remembers one thread id, first that of the thread running static initialisation, and compares
 * the calling thread with it.
 */
#include "engine/base/MainThread.h"

#include <atomic>
#include <thread>

namespace Qel::Engine {

namespace {

std::atomic<std::thread::id> mainThread{std::this_thread::get_id()};

}  // namespace

bool IsMainThread() { return mainThread.load(std::memory_order_relaxed) == std::this_thread::get_id(); }
void ClaimMainThread() { mainThread = std::this_thread::get_id(); }

}  // namespace Qel::Engine
