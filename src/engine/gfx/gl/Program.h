// A compiled shader and the values it takes.
#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "engine/base/Vec.h"

namespace Qel::Engine::Gl {

enum class UniformKind : uint8_t { Number, Integer, Picture };

struct Uniform {
  std::string Name;  // without "[0]"
  UniformKind Kind = UniformKind::Number;
  int Width = 1;  // numbers in one value: 1..4, 9, 16
  int Count = 1;  // of an array
  int Location = -1;
  int Unit = 0;  // texture unit of a sampler
};

struct Program {
  uint32_t Name = 0;
  int EntryLocation = -1;
  int BonesLocation = -1, PiecesLocation = -1;  // of bodies
  std::vector<Uniform> Uniforms;                // all others
};

inline constexpr int ENTRY_VALUES = 6;  // Vec4 each: three rows of the pose, tint, fog, custom
inline constexpr int FRAME_BLOCK = 0;   // where the block "Frame" is bound

// Returns an empty Name, and why in `problem`, when the source is refused.
Program CompileProgram(const std::string& vertex, const std::string& fragment, std::string& problem);
void DeleteProgram(Program& program);

void Use(const Program& program);  // the calls below are for the program in use
void Send(const Uniform& uniform, std::span<const float> values);
void Send(const Uniform& uniform, int value);
void SendEntry(const Program& program, const Vec4 (&values)[ENTRY_VALUES]);
void SendBody(const Program& program, std::span<const Vec4> bones, std::span<const Vec4> pieces);

}  // namespace Qel::Engine::Gl
