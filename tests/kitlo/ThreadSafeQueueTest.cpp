/*
 * Two threads fill one queue, one with positive and one with negative numbers, while the test
 * thread drains it and checks that each writer's items come out in order, none lost or repeated.
 */
#include "kitlo/ThreadSafeQueue.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <thread>
#include <vector>

namespace Qel::KitloCore {

TEST(ThreadSafeQueue, KeepsTheOrderOfEachThread) {
  constexpr int COUNT = 5000;
  ThreadSafeQueue<int> queue;
  {
    std::vector<std::jthread> writers;
    for (int sign : {1, -1}) {
      writers.emplace_back([&queue, sign] {
        for (int i = 1; i <= COUNT; ++i) queue.Enqueue(i * sign);
      });
    }
    int last[2] = {}, item = 0;
    for (int seen = 0; seen < 2 * COUNT;) {
      if (!queue.TryDequeue(item)) continue;
      // The sign picks the writer's slot, so 1, -1, 2 passes: each slot counts up by itself.
      int& previous = last[item > 0];
      ASSERT_EQ(std::abs(item), ++previous);
      ++seen;
    }
  }
  int item = 7;
  EXPECT_FALSE(queue.TryDequeue(item));
  EXPECT_EQ(item, 0);
}

}  // namespace Qel::KitloCore
