// Shared by the sources of this folder only.
#pragma once
#include <cstdint>

#include "engine/gfx/gl/Device.h"

namespace Qel::Engine::Gl {

enum Attribute : uint32_t { POSITION = 0, COLOR = 1, UV = 2, INSTANCE = 3 };  // INSTANCE: five in a row

// Names given out carry the number of their context, because what holds them may outlive it.
inline uint32_t Seal(uint32_t name) { return name ? Epoch() << 24 | name : 0; }
inline uint32_t Open(uint32_t sealed) { return sealed >> 24 == Epoch() ? sealed & 0xFFFFFF : 0; }

void BindVertexArray(uint32_t array);
void UseProgram(uint32_t program);
void ForgetProgram(uint32_t program);  // before it is deleted

}  // namespace Qel::Engine::Gl
