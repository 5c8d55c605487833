// Curves for animations of screens: t runs from 0 to 1.
#pragma once

#include <cmath>
#include <cstdint>

namespace Qel::Quarvo::EaseHelper {

// Turns the progress t of an animation into a value on one of several curves; an EaseType without
// a case of its own returns t itself.
enum class EaseType : int32_t {
  Linear = 0,
  Sqrt = 1,
  Sqr = 2,
  Qubic = 3,
  Quad = 4,
  QubicInQubicOut = 5,
  SqrInSqrOut = 6,
  LinearInverse = 7,  // as Linear
  NormalDistribution5 = 8,
};

inline float EaseFunc(float t, EaseType type) {
  // Runs from -1 to 0, so its powers give curves that slow down towards the end: Sqr is 0.75 at
  // 0.5.
  float back = t - 1;
  switch (type) {
    case EaseType::Sqrt:
      return std::sqrt(t);
    case EaseType::Sqr:
      return 1 - back * back;
    case EaseType::Qubic:
      return back * back * back + 1;
    case EaseType::Quad:
      return 1 - back * back * back * back;
    case EaseType::QubicInQubicOut:
      return t < 0.5f ? 4 * t * t * t : 1 + 4 * back * back * back;
    case EaseType::SqrInSqrOut:
      return t < 0.5f ? 2 * t * t : 1 - 2 * back * back;
    case EaseType::NormalDistribution5: {
      // A bell, not a path to 1: u runs from -5 to 5, with a peak of about 0.4 at t = 0.5.
      float u = (t - 0.5f) * 10;
      return std::exp(-u * u / 2) / 2.5066283f;
    }
    default:
      return t;
  }
}

}  // namespace Qel::Quarvo::EaseHelper
