/*
 * Checks that SlotMap reuses freed places without letting old handles reach the new values, that
 * removing twice does no harm, and that pointers to values stay valid while the map grows.
 */
#include "engine/base/SlotMap.h"

#include <gtest/gtest.h>

#include <string>

namespace Qel::Engine {
namespace {

TEST(SlotMap, AReusedPlaceDoesNotAnswerToItsOldHandle) {
  SlotMap<std::string> map;
  EXPECT_EQ(map.Find({}), nullptr);
  Handle<std::string> a = map.Add("a"), b = map.Add("b");
  std::string* kept = map.Find(b);
  map.Remove(a);
  map.Remove(a);
  Handle<std::string> c = map.Add("c");
  // The index is the same again, so something else in the handle must tell a from c.
  EXPECT_EQ(c.Index, a.Index);
  EXPECT_EQ(map.Find(a), nullptr);
  EXPECT_EQ(*map.Find(c), "c");
  for (int i = 0; i < 1000; ++i) map.Add("more");
  EXPECT_EQ(map.Find(b), kept) << "values do not move";
  EXPECT_EQ(map.Count(), 1002u);
  map.Clear();
  EXPECT_EQ(map.Count(), 0u);
  EXPECT_EQ(map.Find(b), nullptr);
}

}  // namespace
}  // namespace Qel::Engine
