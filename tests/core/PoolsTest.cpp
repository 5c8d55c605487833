/*
 * Checks which objects the pools lend, keep and destroy. `View` writes its pool hooks to `journal`
 * and counts live instances in `alive`; both are shared by the tests, and `Take()` empties the
 * journal so that an expectation covers just the steps since the last one. A `Pooled` handle gives
 * its object back when it is reset or leaves its scope, so the order in which handles end decides
 * what the next `Get()` finds.
 */
#include <gtest/gtest.h>

#include <stdexcept>
#include <string>
#include <vector>

#include "core/pools/ByteArrayPool.h"
#include "core/pools/ObjectPool.h"
#include "core/pools/PoolBuffer.h"
#include "engine/base/Log.h"
#include "tests/core/JobLoop.h"

namespace Qel::Core {
namespace {

std::string journal;
int alive = 0;

struct View {
  View() { alive++; }
  ~View() { alive--; }
  void OnPoolInitialize() { journal += "new "; }
  void OnGetFromPool() { journal += "get "; }
  void OnPutToPool() { journal += ThreadProcessor::IsInMainThread() ? "put " : "put on a worker "; }
  int Name = 0;
};

std::string Take() { return std::exchange(journal, {}); }

TEST(ObjectPool, UsesObjectsAgain) {
  journal.clear();
  // Declared ahead of the pool, so that a handle can still hold a view when the pool is gone.
  Pooled<View> first, second;
  {
    ObjectPool<View> pool;
    first = pool.Get(), second = pool.Get();
    first->Name = 1, second->Name = 2;
    EXPECT_EQ(Take(), "new get new get ");
    // View 2 goes back first and 1 after it. GetMatching() picks 2 from beneath, and when its
    // temporary handle ends, 2 is the last one returned, so the plain Get() finds it.
    second.reset();
    first.reset();
    EXPECT_EQ(pool.GetMatching([](const View& view) { return view.Name == 2; })->Name, 2);
    EXPECT_EQ(pool.Get()->Name, 2);  // the view that was returned last
    EXPECT_EQ(Take(), "put put get put get put ");
    first = pool.Get();
    // Destroys just the idle view. The one still out was lent before the clearing, so its return
    // destroys it too and `alive` falls from 1 to 0.
    pool.Clear();
    EXPECT_EQ(alive, 1);
    first.reset();
    EXPECT_EQ(alive, 0);
    second = pool.Get();
  }
  EXPECT_EQ(alive, 1);  // the view outlives its pool
  second.reset();
  EXPECT_EQ(alive, 0);
}

TEST(ObjectPool, ShedsWhatItMayNotKeep) {
  struct Case {
    const char* Name;
    PoolOptions Options;
    int Returned, Kept;
  };
  // Without overflow a limit of 10 keeps 10 of 12, but a limit of 40 leaves 8 after 41 returns,
  // not 40.
  for (const Case& c : {Case{"no limit", {.MaxCapacity = 5}, 41, 41},
                        Case{"small and full", {.MaxCapacity = 10, .OverflowEnabled = false}, 12, 10},
                        Case{"large and full", {.MaxCapacity = 40, .OverflowEnabled = false}, 41, 8}}) {
    ObjectPool<View> pool(c.Options);
    std::vector<Pooled<View>> out;
    for (int i = 0; i < c.Returned; i++) out.push_back(pool.Get());
    out.clear();
    EXPECT_EQ(pool.Count(), c.Kept) << c.Name;
    EXPECT_EQ(alive, c.Kept) << c.Name;
    pool.Resize(4);
    EXPECT_EQ(pool.Count(), c.Options.OverflowEnabled ? c.Kept : 4) << c.Name;
  }
}

TEST(ObjectPool, OfTheMainThreadTakesViewsBackThere) {
  JobLoop loop;
  ObjectPool<View> pool({.IsForMainThreadOnly = true});
  // Drops hook entries that earlier tests may have left, as not all of them take their own.
  Take();
  // The closure owns the view, so the view is released wherever the job is destroyed; its hook
  // must run on the main thread all the same.
  loop.Jobs.AddTask([view = pool.Get()] {}, Priority::Low);
  ASSERT_TRUE(loop.RunUntil([&] { return pool.Count() == 1; }));
  EXPECT_EQ(Take(), "new get put ");
}

TEST(ObjectPool, TellsADeveloperWhatItDoes) {
  std::string heard;
  const Engine::Subscription lines = Engine::Log::OnAny.Subscribe([&](Engine::Log::Level, std::string_view line) {
    heard += std::string(line.substr(line.find("::View") + 6)) + "; ";
  });
  // Off comes first: `heard` is not emptied between the rounds, so it must still be blank when the
  // second begins.
  for (const bool isOn : {false, true}) {
    DebugPoolsEnabled = isOn;
    ObjectPool<View> pool({.MaxCapacity = 1, .OverflowEnabled = false});
    Pooled<View> late = pool.Get();
    pool.Get();
    pool.Resize(3);
    pool.Clear();
    late.reset();
    EXPECT_EQ(heard, isOn ? ": InitCacheContainer. MaxCapacity=1; : Resizing to 3; : Clearing 1 objects; "
                            ": Put() during clearing; "
                          : "");
  }
  DebugPoolsEnabled = false;
}

TEST(ConditionalObjectPool, GivesTheSmallestThatIsLargeEnough) {
  ConditionalObjectPool<ByteArray> pool([](int size) { return std::make_unique<ByteArray>(size); });
  {
    std::vector<Pooled<ByteArray>> out;
    for (int size : {200, 100, 300, 200}) {
      out.push_back(pool.GetAtLeast(size));
      out.back()->Data()[0] = std::byte(out.size());
    }
  }
  struct Case {
    int Asked, Size;
  };
  // Get() makes nothing new: 150 gets the array of 200, and 500, for which none is large enough,
  // gets the one of 100. GetAtLeast(500) makes a fifth instead.
  for (Case c : {Case{150, 200}, Case{300, 300}, Case{500, 100}, Case{0, 100}})
    EXPECT_EQ(pool.Get(c.Asked)->Size(), c.Size) << c.Asked;
  EXPECT_EQ(pool.TotalCount(), 4);
  EXPECT_EQ(pool.GetAtLeast(500)->Size(), 500);
  EXPECT_EQ(pool.TotalCount(), 5);

  ByteArrayPool bytes;
  EXPECT_EQ(bytes.Get(ByteArraySize::S400K)->Size(), 409600);
  // The array of 400 * 1024 bytes has just come back and serves the smaller request too.
  EXPECT_EQ(bytes.Get(ByteArraySize::S32K)->Size(), 409600);
  EXPECT_THROW(bytes.Get(ByteArraySize(4)), std::out_of_range);
  EXPECT_EQ(ByteArrayPool().Get(-1)->Size(), 409600);
}

TEST(PoolBuffer, KeepsObjectsForTheirOwnThread) {
  struct Owned {
    std::thread::id PoolThread;
  };
  ObjectPool<Owned> pool;
  const std::thread::id here = std::this_thread::get_id();
  int collected = 0;
  std::function<void(Pooled<Owned>)> collect = [&](Pooled<Owned>) { collected++; };
  PoolBuffer<Owned> buffer([&](Pooled<Owned> object) { collect(std::move(object)); });

  Pooled<Owned> object = pool.Get();
  EXPECT_FALSE(buffer.InsertToBuffer(here, object)) << "it belongs to no thread";
  object->PoolThread = here;
  EXPECT_FALSE(buffer.InsertToBuffer(here, object)) << "it is at home";
  std::thread([&] { EXPECT_TRUE(buffer.InsertToBuffer(std::this_thread::get_id(), object)); }).join();
  EXPECT_EQ(pool.Count(), 0);
  buffer.ExtractFromBuffer(here);
  // Finds nothing left. The count of 1 in the pool also shows that InsertToBuffer() emptied
  // `object`, which would otherwise still hold it.
  buffer.ExtractFromBuffer(here);
  EXPECT_EQ(collected, 1);
  EXPECT_EQ(pool.Count(), 1);

  collect = [&](Pooled<Owned> returned) {
    // `{}` differs from `here`, so outside a collector this insert succeeds; during an extraction
    // it is refused. The second round shows that the refusal ends even when the collector throws.
    EXPECT_FALSE(buffer.InsertToBuffer({}, returned)) << "it would go round for ever";
    throw std::runtime_error("broken");
  };
  for (int i = 0; i < 2; i++) {
    object = pool.Get();
    object->PoolThread = here;
    EXPECT_TRUE(buffer.InsertToBuffer({}, object)) << "also after a collector that failed";
    EXPECT_THROW(buffer.ExtractFromBuffer(here), std::runtime_error);
  }
}

}  // namespace
}  // namespace Qel::Core
