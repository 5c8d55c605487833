// Colours: Rgba8 is what meshes and pictures store, Color what is computed with (0..1, not premultiplied).
#pragma once
#include <cstdint>

namespace Qel::Engine {

struct Rgba8 {
  uint8_t R = 0, G = 0, B = 0, A = 255;
  bool operator==(const Rgba8&) const = default;
};

struct Color {
  float R = 0, G = 0, B = 0, A = 1;

  constexpr Color() = default;
  constexpr Color(float r, float g, float b, float a = 1) : R(r), G(g), B(b), A(a) {}
  // Converts without a cast, so stored colours can be used directly in the operators below: 255
  // becomes 1, 51 becomes 0.2.
  constexpr Color(Rgba8 c) : R(c.R / 255.0f), G(c.G / 255.0f), B(c.B / 255.0f), A(c.A / 255.0f) {}

  constexpr Rgba8 ToRgba8() const { return {ToByte(R), ToByte(G), ToByte(B), ToByte(A)}; }  // clamped, rounded
  bool operator==(const Color&) const = default;

  // The operators treat alpha like the other channels and do not clamp, so results may leave 0..1
  // until ToRgba8.
  friend constexpr Color operator*(Color a, Color b) { return {a.R * b.R, a.G * b.G, a.B * b.B, a.A * b.A}; }
  friend constexpr Color operator*(Color c, float f) { return {c.R * f, c.G * f, c.B * f, c.A * f}; }
  friend constexpr Color operator+(Color a, Color b) { return {a.R + b.R, a.G + b.G, a.B + b.B, a.A + b.A}; }

 private:
  // The ends are tested first because larger values would not fit into a byte. Adding 0.5 rounds:
  // 0.5 gives 127.5 + 0.5 = 128.
  static constexpr uint8_t ToByte(float v) { return v <= 0 ? 0 : v >= 1 ? 255 : static_cast<uint8_t>(v * 255 + 0.5f); }
};

constexpr Color Lerp(Color a, Color b, float t) {  // t is clamped to 0..1
  t = t < 0 ? 0 : t > 1 ? 1 : t;
  // From 0.2 to 0.6 at t = 0.25: 0.15 + 0.15 = 0.3.
  return a * (1 - t) + b * t;
}

inline constexpr Color WHITE{1, 1, 1}, BLACK{0, 0, 0}, CLEAR{0, 0, 0, 0};

}  // namespace Qel::Engine
