// The main thread is the one that started the program, or the last one that claimed the role. Any thread may ask.
#pragma once

namespace Qel::Engine {

bool IsMainThread();
void ClaimMainThread();

}  // namespace Qel::Engine
