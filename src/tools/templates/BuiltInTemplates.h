// Templates whose pieces are part of the program.
#pragma once

#include "tools/templates/BaseGenerator.h"

namespace Qel::Quarvo {

class WellGenerator : public BaseGenerator {
 public:
  WellGenerator();  // one roofed well without a door
};

class FieldGenerator : public BaseGenerator {
 public:
  FieldGenerator();  // a small field, and one that is longer than a column
};

class GardenHouseGenerator : public BaseGenerator {
 public:
  GardenHouseGenerator();  // open on all sides, under a roof of glass
};

}  // namespace Qel::Quarvo
