/*
 * Tests containers that hold changes back until Save, along with lists, values made late or
 * watched, views of another's collection, text output and random numbers. The tests of the
 * held-back kind share one pattern: change something, compare what shows now with what is pending,
 * call Save and look again. The clock and the seed of RandomManager are shared by the whole
 * program, so the test that sets the clock also resets it.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include <glm/geometric.hpp>
#include "core/RandomManager.h"
#include "core/ToStr.h"
#include "core/collections/CollectionWrapper.h"
#include "core/collections/CollectionsExtension.h"
#include "core/collections/DeferredContainer.h"
#include "core/collections/DuckTypedList.h"
#include "core/collections/HistoryContainer.h"
#include "core/collections/InMemoryHashSet.h"
#include "core/collections/InMemoryList.h"
#include "core/collections/InMemoryTable.h"
#include "core/collections/IndexContainer.h"
#include "core/collections/ReactiveValue.h"
#include "core/collections/ResizableArray.h"
#include "core/collections/WeakRefCache.h"
#include "engine/frame/Time.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Core {
namespace {

TEST(InMemoryTable, AppliesChangesAfterTheWalk) {
  // Each letter is an operation on one key: (a)dd, (u)pdate, (d)elete, (r)emove, (s)ave; the value is its position.
  struct Case {
    const char* Operations;
    // Now is what a reader sees before Save, and Later is what Save will leave.
    int Now, Later, ClearCount;  // -1: absent
  };
  // In "au" the added 0 shows at once and the update to 1 waits, so Now is 0 and Later is 1. In
  // "u" the key doesn't exist yet, so nothing shows until Save turns the update into an entry.
  for (const Case& c : {Case{"a", 0, 0, 1}, Case{"ad", 0, -1, 0}, Case{"ada", 2, 2, 1}, Case{"u", -1, 0, 1},
                        Case{"ud", -1, -1, 1}, Case{"au", 0, 1, 1}, Case{"adr", -1, -1, 0}, Case{"aus", 1, 1, 1},
                        Case{"uds", -1, -1, 0}, Case{"aur", -1, -1, 0}}) {
    ThreadSafeInMemoryTable<std::string, int> table;
    for (int i = 0; c.Operations[i]; i++) {
      switch (c.Operations[i]) {
        case 'a':
          table.Add("key", i);
          break;
        case 'u':
          table.Update("key", i);
          break;
        case 'd':
          table.Delete("key");
          break;
        case 'r':
          // Remove acts at once and also drops what was pending: after "aur" neither the 0 nor the
          // waiting 1 comes back with Save.
          EXPECT_TRUE(table.Remove("key"));
          break;
        case 's':
          table.Save();
          break;
      }
    }
    EXPECT_EQ(table.TryGetValue("key").value_or(-1), c.Now) << c.Operations;
    EXPECT_EQ(table.TryGetClearValue("key").value_or(-1), c.Later) << c.Operations;
    EXPECT_EQ(table.GetClearCount(), c.ClearCount) << c.Operations;
    // Whatever the operations were, Save must turn the pending value into the visible one.
    table.Save();
    EXPECT_EQ(table.TryGetValue("key").value_or(-1), c.Later) << c.Operations;
  }
  InMemoryTable<int, int> table;
  table.Add(1, 1);
  // A second Add of a live key fails. In "ada" above it is allowed, because the key is waiting for
  // its deletion.
  EXPECT_THROW(table.Add(1, 2), std::invalid_argument);
}

TEST(InMemoryHashSet, ChangesAfterTheWalk) {
  InMemoryHashSet<int> set;
  std::vector<int> added;
  const auto heard = set.AddedToMainCollection.Subscribe([&](int key) { added.push_back(key); });
  set.Add(1);
  // Contains and Members know only what is saved, while ContainsRaw also finds what waits.
  EXPECT_TRUE(!set.Contains(1) && set.ContainsRaw(1) && set.Members().empty());
  set.Save();
  set.Add(1);
  // One saved key plus one waiting key makes 2, although both are the same 1. The next Save merges
  // them and raises no second event.
  EXPECT_EQ(set.Count(), 2) << "until it is saved";
  set.Save();
  EXPECT_EQ(added, std::vector{1});
  // Both changes wait for Save, so the collection being walked stays as it is during the loop.
  for (const int key : set.Members()) {
    set.Add(2);
    EXPECT_TRUE(set.Remove(key));
  }
  // Remove reports false for a key that was never saved, yet it cancels the waiting addition, or
  // the last count would be 1.
  EXPECT_FALSE(set.Remove(2)) << "it was only going to be added";
  // A removed key is hidden at once but stays in the raw set until Save.
  EXPECT_TRUE(!set.Contains(1) && set.ContainsRaw(1) && set.Members().empty());
  set.Save();
  EXPECT_EQ(set.RawCount(), 0);
}

TEST(InMemoryList, ChangesInOrderAfterTheWalk) {
  InMemoryList<char> list;
  for (const char value : {'a', 'b'}) list.Update(value);
  // This takes back the waiting update of 'a', so Save stores 'b' alone.
  list.Delete('a');
  EXPECT_EQ(list.RawCount(), 0);
  list.Save();
  EXPECT_EQ(list.GetValues(), std::vector{'b'});
  list.Delete('b');
  // Remove must also forget the deletion asked for on the line before, or the next Save would take
  // out the 'b' that is added again below.
  EXPECT_TRUE(list.Remove('b'));
  list.Add('b');
  list.Save();
  EXPECT_EQ(list[0], 'b') << "a removed element has no pending changes";
}

TEST(DuckTypedList, BehavesLikeAnyList) {
  DuckTypedList<int> list;
  // In an empty list 0 is the only place to insert at.
  EXPECT_THROW(list.Insert(1, 5), std::out_of_range);
  list.Add(7);
  EXPECT_TRUE(list.IsSingle());
  list.Insert(0, 5);
  list.AddRange(std::vector{9, 5});
  EXPECT_EQ(std::vector(list.begin(), list.end()), (std::vector{5, 7, 9, 5}));
  EXPECT_EQ(list.IndexOf(9), 2);
  // Only the first 5 goes: 5, 7, 9, 5 becomes 7, 9, 5. That leaves index 3 just past the end.
  EXPECT_TRUE(list.Remove(5));
  EXPECT_FALSE(list.Remove(6));
  EXPECT_EQ(list[0], 7);
  EXPECT_THROW(list[3], std::out_of_range);
  list.Clear();
  list.Add(1);
  EXPECT_EQ(list.Count(), 1);
  EXPECT_TRUE(DuckTypedList<int>(std::vector{3}).IsSingle());
}

TEST(ReactiveValue, TellsWhatChanges) {
  ReactiveValue<int> value;
  std::string heard;
  auto hear = [&](const int& now) { heard += std::to_string(now) + " "; };
  auto early = value.Subscribe(hear);
  value.SetValue(0);  // its value already
  auto late = value.Subscribe(hear);
  value.SetValue(5);
  value.SetValue(5);
  // One 0 is heard, then one 5 by each of the two subscribers. Setting 5 again adds nothing.
  EXPECT_EQ(heard, "0 5 5 ");
}

TEST(DeferredContainer, MakesItsValueOnce) {
  int calls = 0;
  // The counter is shared by all containers below, so each result shows which call made it. The
  // second call is the one that throws.
  auto make = [&] { return ++calls == 2 ? throw std::runtime_error("broken") : calls; };
  DeferredContainer<int> once(make), never(make);
  // Call 1 gives 1, and the second read reuses it: 1 + 1 = 2.
  EXPECT_EQ(once.Value() + once.Value(), 2);
  EXPECT_THROW(never.Value(), std::runtime_error);
  // After a failure the maker isn't tried again, as that would give 3. The container answers with
  // the default value.
  EXPECT_EQ(never.Value(), 0);
  LateInit<int> late(make);
  // Call 3 gives 3, read twice. Reinit then forces call 4.
  EXPECT_EQ(late.Value() + late.Value(), 6);
  EXPECT_EQ(late.Reinit(), 4);
  // The two arguments are kept and handed to the maker when the value is first asked for.
  DeferredContainer<std::string, int, char> filled([](int count, char c) { return std::string(size_t(count), c); }, 3,
                                                   'a');
  EXPECT_EQ(filled.Value(), "aaa");
}

TEST(WeakRefCache, ForgetsWhatNobodyHolds) {
  // The message expected below has to get through the log level.
  DebugQel::SetLevel(DebugQel::LogLevel::All);
  WeakRefCache<int> cache;
  auto kept = std::make_shared<int>(1), dropped = std::make_shared<int>(2);
  cache.Add("kept", kept);
  cache.Add("dropped", dropped);
  EXPECT_THROW(cache.Add("kept", dropped), std::invalid_argument);
  EXPECT_EQ(cache.Count(), 2);
  // The cache owns no share, so this ends the object, and Keys leaves its name out from then on.
  dropped.reset();
  EXPECT_EQ(cache.Keys(), std::vector<std::string>{"kept"});
  // Has to stand before the lookups, since one of them finds the dead entry, logs this and forgets
  // it.
  Testing::ExpectedLog gone("Isnt alive anymore.");
  EXPECT_FALSE(cache.ContainsKey("dropped"));
  EXPECT_FALSE(cache.Remove("dropped")) << "it is forgotten already";
  EXPECT_EQ(cache.At("kept"), kept);
  EXPECT_THROW(cache.At("dropped"), std::out_of_range);
}

TEST(CollectionWrapper, ShowsAnothersCollection) {
  std::vector<int> owned{1, 2};
  // The wrapper works on the vector itself, so owned becomes 2, 3 and the closed view below sees
  // that.
  CollectionWrapper<std::vector<int>> open(owned);
  open.Add(3);
  EXPECT_TRUE(open.Remove(1));
  QuarvoReadOnlyCollection<std::vector<int>> closed(owned);
  EXPECT_TRUE(closed.Contains(3) && !closed.Contains(1));
  EXPECT_THROW(closed.Add(4), std::logic_error);
  EXPECT_THROW(closed.Remove(2), std::logic_error);
  int copy[3] = {};
  closed.CopyTo(copy, 1);
  // Two elements from index 2 would need four places. The copy is unchanged afterwards, so the
  // room is checked before anything is written.
  EXPECT_THROW(closed.CopyTo(copy, 2), std::out_of_range);
  EXPECT_EQ(ToStr(copy), "[ '0', '2', '3' ]");

  InMemoryHashSet<int> set;
  const ReadOnlyInMemoryHashSet<int> seen(set);
  set.Add(1);
  EXPECT_TRUE(seen.Count() == 1 && !seen.Contains(1) && seen.Members().empty()) << "until it is saved";
}

TEST(IndexContainer, FindsByEachKindOfKey) {
  struct Letters : IIndexable<char, int>, IIndexable<char, std::string> {
    char IndexGet(const int& place) const override { return char('a' + place); }
    char IndexGet(const std::string& word) const override { return word[0]; }
    void Walk(const IIndexable<char, int>::Visitor& visit) const override { visit(0, 'a'), visit(1, 'b'); }
    void Walk(const IIndexable<char, std::string>::Visitor& visit) const override { visit("cat", 'c'); }
  } letters;
  const IndexContainer<char, std::string, int> both(letters);
  // 'a' + 2 is 'c'. The walk visits only 0 and 1, so a lookup goes to IndexGet and not through the
  // walk.
  EXPECT_EQ(both[2], 'c');
  EXPECT_EQ(both[std::string("dog")], 'd');
  // Two pairs as in the walk by int; the walk by word visits one.
  EXPECT_EQ(both.Count(), 2);
  EXPECT_EQ(both.AllData<int>(), (std::vector<int>{'a', 'b'}));
  EXPECT_TRUE(both.WithKeyAs<std::string>());
  EXPECT_FALSE(both.WithKeyAs<float>());
}

TEST(CollectionsExtension, StacksRowsAndCallbacks) {
  std::vector<int> stack{1, 2};
  EXPECT_EQ(TryPeek(stack), 2);
  EXPECT_EQ(TryPop(stack), 2);
  EXPECT_EQ(TryPop(stack), 1);
  // An empty stack gives an empty answer and doesn't throw.
  EXPECT_TRUE(!TryPop(stack) && !TryPeek(stack));
  const std::vector<std::vector<int>> rows{{1, 2, 3}, {4, 5, 6}};
  const auto all = ToOneDimArray(rows);
  EXPECT_EQ(all, (std::vector{1, 2, 3, 4, 5, 6}));
  EXPECT_EQ(ToByteArray(std::vector{0, 255}), (std::vector<uint8_t>{0, 255}));
  // -1 and 256 lie just outside what a byte holds, and neither is cut down to fit.
  for (const int number : {-1, 256}) EXPECT_THROW(ToByteArray(std::vector{number}), std::out_of_range) << number;
  EXPECT_TRUE(DoElementsEqual(&all, &all));
  EXPECT_FALSE(DoElementsEqual(&all, &rows[0]));
  EXPECT_FALSE(DoElementsEqual(&all, static_cast<const std::vector<int>*>(nullptr)));
  int sum = 0;
  // The empty callback in the middle is skipped, and the other two add 4 each.
  RaiseActions(std::vector<std::function<void(int)>>{[&](int a) { sum += a; }, nullptr, [&](int a) { sum += a; }}, 4);
  EXPECT_EQ(sum, 8);
}

TEST(ToStr, WritesValuesAndLists) {
  const int five = 5;
  const int* none = nullptr;
  EXPECT_EQ(ToStr(five, "|"), "|5|");
  // A pointer is written as what it points to. A null pointer gives a bare word without the marks
  // around it.
  EXPECT_EQ(ToStr(&five, "|"), "|5|");
  EXPECT_EQ(ToStr(none, "|"), "null");
  EXPECT_EQ(ToStr(static_cast<const char*>(nullptr)), "null");
  EXPECT_EQ(ToStr(static_cast<const std::vector<int>*>(nullptr)), "[]");
  EXPECT_EQ(ToStr(true), "True");
  EXPECT_EQ(ToStr(std::vector<std::optional<int>>{1, {}}), "[ '1', 'null' ]");
  // An empty list keeps the two inner spaces, which sets it apart from the null list above.
  EXPECT_EQ(ToStr(std::vector<std::string>()), "[  ]");
  // Only the file name of a path is written, without its folder.
  EXPECT_EQ(ToStr(std::filesystem::path("a/b.txt"), "|"), "|b.txt|");
}

TEST(HistoryContainer, KeepsTheNewest) {
  // No frame runs here, so the virtual time stays at zero and the time stamps can be compared as
  // text.
  Engine::Time::UseVirtualClock(1);
  HistoryContainer history(3), off(-1, false);
  for (const char* message : {"a", "b", "c", "d"}) history.Add(message), off.Add(message);
  // With room for three, "a" is pushed out by "d". Get(2) returns the newest two, "c" and "d",
  // numbered from 0000 again.
  std::string text = history.Get(2);
  EXPECT_TRUE(text.starts_with("0000 ")) << text;
  EXPECT_NE(text.find(" 00:00:00.0000000: c;\n0001 "), std::string::npos) << text;
  // Line breaks stand between entries and not after the last, so three entries have two.
  EXPECT_EQ(std::ranges::count(history.Get(), '\n'), 2);
  EXPECT_EQ(off.Get(), "");
  history.Add("e", true);
  EXPECT_NE(history.Get(1).find(": e\n"), std::string::npos) << "then who called";
  Engine::Time::Reset();
}

TEST(RandomManager, StaysInItsRanges) {
  auto draw = [](int seed) {
    RandomManager::SetSeed(seed);
    std::vector<int> list{0, 1, 2, 3, 4, 5, 6, 7, 8, 9};
    return Shuffle(list);
  };
  EXPECT_EQ(draw(1), draw(1));
  EXPECT_NE(draw(1), draw(2));
  std::vector<int> one{7};
  EXPECT_EQ(GetRandom(one), 7);
  EXPECT_EQ(RandomManager::Next(0), 0);
  EXPECT_EQ(RandomManager::Next(5, 5), 5);
  EXPECT_THROW(RandomManager::Next(-1), std::out_of_range);
  EXPECT_THROW(RandomManager::Next(5, 4), std::out_of_range);
  EXPECT_THROW(RandomManager::RandomPointInsideCircle(1, -1), std::invalid_argument);
  // A radius of 0 gives the centre even though the least distance asked for is larger.
  EXPECT_EQ(RandomManager::RandomPointInsideCircle(0, 5), Engine::Vec2(0));
  int signs[3] = {};
  for (int i = 0; i < 1000; i++) {
    // The sign -1 lands in place 0 and +1 in place 2.
    signs[RandomManager::RandomSign() + 1]++;
    float x = RandomManager::NextFloat();
    EXPECT_TRUE(x >= 0 && x < 1);
    // With the least distance equal to the radius, the point must lie on the edge.
    EXPECT_NEAR(glm::length(RandomManager::RandomPointInsideCircle(3, 3)), 3, 1e-5);
    float distance = glm::length(RandomManager::RandomPointInsideSphere(3, 2));
    EXPECT_TRUE(distance > 1.999f && distance < 3.001f);
    EXPECT_EQ(RandomManager::NextVector3Normalized(true).y, 0);
  }
  // About 500 of each sign are expected in 1000 draws, so 400 leaves wide room for chance.
  EXPECT_GT(signs[0], 400);
  EXPECT_GT(signs[2], 400);
}

TEST(ResizableArray, DoublesWhenItIsFull) {
  ResizableArray<int> array, empty(0);
  for (int i = 0; i < 9; ++i) {
    // The array starts with 4 places and grows when an element finds it full: the fifth makes it 8
    // and the ninth 16.
    EXPECT_EQ(array.InternalArray().size(), i <= 4 ? 4u : 8u) << i;
    array.Add(i);
  }
  EXPECT_EQ(array.Count(), 9);
  EXPECT_EQ(array.InternalArray().size(), 16u);
  EXPECT_EQ(array.InternalArray()[8], 8);
  // Doubling 0 would stay 0, so growth from an empty array needs a step of its own.
  empty.Add(1);
  EXPECT_EQ(empty.Count(), 1);
}

}  // namespace
}  // namespace Qel::Core
