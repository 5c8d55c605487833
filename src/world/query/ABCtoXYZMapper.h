// Turns a straight line on the ground into steps of something that can GoRight, GoLeft, GoForward and GoBack. The line
// is always walked along its longer axis a, towards larger numbers; the mapper knows which way a and b lead in the
// world.
#pragma once

#include <cstdint>

#include "engine/base/Vec.h"

namespace Qel::Quarvo {

template <class T>
class ABCtoXYZMapper {
 public:
  enum class RemapKind : uint8_t { Xp, Xn, Yp, Yn, Zp, Zn };

  explicit ABCtoXYZMapper(T mover) : _mover(mover) {}

  void MoveA() { Move(_aMap); }
  void MoveB() { Move(_bMap); }
  void MoveC() { Move(_cMap); }

  void Raycast(Engine::Vec3 start, Engine::Vec3 end) {
    const int64_t x0 = Fixed(start.x), z0 = Fixed(start.z), x1 = Fixed(end.x), z1 = Fixed(end.z);
    _cMap = RemapKind::Yp;
    // Each axis is mirrored so that it leads forwards.
    const bool isRight = x0 < x1, isAhead = z0 < z1;
    const int64_t xFrom = isRight ? x0 : -x0, xTo = isRight ? x1 : -x1;
    const int64_t zFrom = isAhead ? z0 : -z0, zTo = isAhead ? z1 : -z1;
    const RemapKind x = isRight ? RemapKind::Xp : RemapKind::Xn, z = isAhead ? RemapKind::Zp : RemapKind::Zn;
    if (zTo - zFrom < xTo - xFrom) {
      _aMap = x;
      _bMap = z;
      RaycastAB(xFrom, xTo, zFrom, zTo);
    } else {
      _aMap = z;
      _bMap = x;
      RaycastAB(zFrom, zTo, xFrom, xTo);
    }
  }

 private:
  static int64_t Fixed(float value) { return int64_t(value * 1024); }

  // At every border along a, first the step along b that is due, then the one along a.
  void RaycastAB(int64_t startA, int64_t endA, int64_t startB, int64_t endB) {
    const int64_t runA = endA - startA, runB = endB - startB;
    if (runA == 0) return;
    int64_t error = ((runB * (1024 - (startA & 1023))) >> 10) + (((startB & 1023) * runA) >> 10);
    for (int64_t next = (startA + 1024) & ~int64_t(1023); next < endA; next += 1024) {
      if (error >= runA) {
        MoveB();
        error -= runA;
      }
      MoveA();
      error += runB;
    }
    if (((runB * (endA & 1023)) >> 10) + error - runB >= runA) MoveB();
  }

  void Move(RemapKind way) {
    switch (way) {
      case RemapKind::Xp:
        return _mover.GoRight();
      case RemapKind::Xn:
        return _mover.GoLeft();
      case RemapKind::Yp:
        return _mover.GoUp();
      case RemapKind::Yn:
        return _mover.GoDown();
      case RemapKind::Zp:
        return _mover.GoForward();
      case RemapKind::Zn:
        return _mover.GoBack();
    }
  }

  T _mover;
  RemapKind _aMap = RemapKind::Xp, _bMap = RemapKind::Xp, _cMap = RemapKind::Xp;
};

}  // namespace Qel::Quarvo
