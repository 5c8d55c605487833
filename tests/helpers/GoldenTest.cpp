/*
 * Compares two texts of "name: value" lines and checks the report of their differences.
 */
#include "tests/support/Golden.h"

namespace Qel::Testing {
namespace {

TEST(Golden, NamesWhatIsNewMissingAndChanged) {
  const std::string written = "Clay: soft\nLamp: shines\nSand: falls\n";
  struct Case {
    const char *Name, *Now, *Differences;
  };
  // Lines are paired by the name before the colon, so a new value for Lamp is one change, not a
  // missing and a new line. If only the order differs, one sentence replaces the list.
  constexpr Case CASES[] = {
      {"equal", "Clay: soft\nLamp: shines\nSand: falls\n", ""},
      {"a line in the middle", "Clay: soft\nGlass: breaks\nLamp: shines\nSand: falls\n", "  new:     Glass: breaks\n"},
      {"one gone", "Clay: soft\nSand: falls\n", "  missing: Lamp: shines\n"},
      {"one changed", "Clay: soft\nLamp: dark\nSand: falls\n", "  changed: Lamp: shines\n      now: Lamp: dark\n"},
      {"moved", "Lamp: shines\nClay: soft\nSand: falls\n", "  the same lines in another order\n"},
  };
  for (const Case& c : CASES) EXPECT_EQ(Differences(written, c.Now), c.Differences) << c.Name;
}

}  // namespace
}  // namespace Qel::Testing
