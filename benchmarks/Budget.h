// A table of what was measured beside what it may take.
#pragma once

#include <cstdio>

namespace Qel::Quarvo {

inline void PrintBudgetHead() { std::printf("\n%-46s %10s %10s\n", "", "measured", "budget"); }

inline void PrintBudget(const char* what, double measured, double budget, const char* unit) {
  std::printf("%-46s %10.2f %10.2f  %-6s %s\n", what, measured, budget, unit, measured > budget ? "over" : "");
  std::fflush(stdout);
}

}  // namespace Qel::Quarvo
