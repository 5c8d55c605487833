/*
 * Feeds byte counts to SocketStats with the developer switch off, then on, and expects log lines
 * that hold only what was counted.
 */
#include "network/link/SocketStats.h"

#include <gtest/gtest.h>

#include "shell/settings/DebugContainer.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Quarvo {

TEST(SocketStats, CountsOnlyWhileADeveloperWantsIt) {
  SocketStats stats(0);
  stats.UpdateStats(1000, 0);
  stats.UpdateStats(1000, 0);
  DebugContainer::SocketStatsEnabled = true;
  const Testing::ExpectedLog first("Delta In: 2.0 Kb"), second("Total In: 3.0 Kb");
  // 2 + 1 gives the total of 3.0 Kb, without the 9.
  for (int kilobytes : {9, 2, 1}) stats.UpdateStats(kilobytes * 1024, 0);  // the first call only starts the time window
  DebugContainer::SocketStatsEnabled = false;
}

}  // namespace Qel::Quarvo
