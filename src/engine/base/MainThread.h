#pragma once

namespace Qel::Engine {

// The main thread is the one that started the program, or the last one that claimed the role.
bool IsMainThread();
void ClaimMainThread();

}  // namespace Qel::Engine
