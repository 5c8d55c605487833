/*
 * Steps routines by hand, mostly without a loop, to check nesting, shared ownership, exceptions
 * and waits on a test. Step resumes the routine up to its next wait and returns false once it has
 * ended; it does not check whether the wait is over, so Seconds(5) passes at once. Most routines
 * take a shared pointer by value, whose use count shows whether the routine has let go of it.
 */
#include "engine/frame/Routine.h"

#include <gtest/gtest.h>

#include <memory>
#include <stdexcept>
#include <string>

#include "engine/frame/FrameLoop.h"
#include "engine/frame/RoutineRunner.h"

namespace Qel::Engine {
namespace {

using Text = std::shared_ptr<std::string>;  // what the routines did, in order

Routine Inner(Text done) {
  *done += "a";
  co_await NextFrame();
  *done += "b";
  co_await Seconds(5);
  *done += "c";
}

Routine Outer(Text done) {
  *done += "1";
  co_await Inner(done);
  *done += "2";
}

Routine Outermost(Text done) {
  // Writes nothing before it waits, so the first step leaves the text empty.
  co_await Outer(done);
  *done += "!";
}

TEST(Routine, StepsNestedRoutinesToTheirEndBeforeTheWaiterGoesOn) {
  auto done = std::make_shared<std::string>();
  Routine routine = Outermost(done);
  EXPECT_EQ(*done, "");
  // Entering a nested routine, and going back from it, each take a step of their own. "1abc" is
  // the inner end, and only the next step lets Outer add its 2.
  const char* AFTER_STEP[] = {"", "1", "1a", "1ab", "1abc", "1abc2"};
  for (const char* expected : AFTER_STEP) {
    EXPECT_TRUE(routine.Step());
    EXPECT_EQ(*done, expected);
  }
  EXPECT_FALSE(routine.Step());
  EXPECT_EQ(*done, "1abc2!");
  EXPECT_TRUE(routine.IsDone());
  EXPECT_FALSE(routine.Step());
}

TEST(Routine, CopiesShareTheRunAndReleaseItOnce) {
  auto done = std::make_shared<std::string>();
  {
    // Both handles share one run: b goes on after the "a" that a.Step() wrote. The parameter
    // exists once, so the use count is 2 with the local pointer.
    Routine a = Inner(done), b = a;
    a.Step();
    a = {};
    b.Step();
    EXPECT_EQ(*done, "ab");
    EXPECT_EQ(b.Current().For, Wait::Kind::Seconds);
    EXPECT_EQ(b.Current().Amount, 5);
    EXPECT_EQ(done.use_count(), 2);
  }
  EXPECT_EQ(done.use_count(), 1);  // an unfinished run lets go of its parameters
}

Routine Fail() {
  co_await NextFrame();
  throw std::runtime_error("broken");
}

Routine Catch(Text done) {
  try {
    co_await Fail();
  } catch (const std::runtime_error& e) {
    *done += e.what();
  }
  // C++ allows no co_await inside a catch block, so the wait stands after it.
  co_await NextFrame();
  *done += "!";
}

TEST(Routine, ExceptionsReachTheWaiterOrTheOneWhoSteps) {
  auto done = std::make_shared<std::string>();
  Routine caught = Catch(done);
  while (caught.Step()) {
  }
  EXPECT_EQ(*done, "broken!");

  Routine loose = Fail();
  EXPECT_TRUE(loose.Step());
  EXPECT_THROW(loose.Step(), std::runtime_error);
  EXPECT_TRUE(loose.IsDone());
  EXPECT_FALSE(loose.Step());
}

Routine WaitInVain(Text done) {
  try {
    // The return type must be written out, since a lambda that only throws would be taken to
    // return void.
    co_await Until([]() -> bool { throw std::runtime_error("broken test"); });
  } catch (const std::runtime_error& e) {
    *done += e.what();
  }
}

TEST(Routine, WhatATestThrowsArrivesWhereItIsAwaited) {
  FrameLoop loop;
  RoutineRunner runner(loop);
  auto done = std::make_shared<std::string>();
  runner.Start(WaitInVain(done));
  for (int i = 0; i < 2; ++i) loop.RunFrame();
  EXPECT_EQ(*done, "broken test");
}

Routine WaitFor(Text text) {
  // Passed on as a named object, so the captured pointer is copied. Each copy raises the use count
  // and must be given up exactly once for it to end at 1.
  auto isLonger = [text] { return text->size() > 3; };
  co_await Until(isLonger);
  co_await Until([raw = text.get()] { return !raw->empty(); });
}

TEST(Routine, WhatATestCapturedIsReleasedOnce) {
  auto text = std::make_shared<std::string>("ab");
  {
    Routine routine = WaitFor(text);
    routine.Step();
    // Asked by hand, as Step would not ask: "ab" has 2 letters, which is not more than 3, while
    // "abcd" has 4.
    EXPECT_FALSE(routine.Current().Test());
    *text += "cd";
    EXPECT_TRUE(routine.Current().Test());
    routine.Step();
    EXPECT_TRUE(routine.Current().Test());
    routine.Step();
    EXPECT_TRUE(routine.IsDone());
  }
  EXPECT_EQ(text.use_count(), 1);
}

}  // namespace
}  // namespace Qel::Engine
