/*
 * Measures looking up blocks and items by id, cloning an item, and rebuilding the table of block
 * traits. The two block lookups walk through the same ids, so their times can be compared
 * directly.
 */
#include <benchmark/benchmark.h>

#include "blocks/BlockSet.h"
#include "blocks/BlockTraitsTable.h"
#include "items/ItemSet.h"

namespace Qel::Quarvo {
namespace {

void KindOfBlock(benchmark::State& state) {
  int id = 0;
  for (auto _ : state) {
    // 37 and 256 share no factor, so all 256 ids come up before one repeats: 37, 74 and so on to
    // 222, then 259 & 255 = 3.
    id = (id + 37) & 255;
    benchmark::DoNotOptimize(BlockSet::GetBlock(ItemId(id), id >> 4).LightLevel());
  }
}
BENCHMARK(KindOfBlock)->Name("lookup.block_kind");

void TraitsOfBlock(benchmark::State& state) {
  Native::BlockTraitsView traits = Traits();
  int id = 0;
  for (auto _ : state) {
    id = (id + 37) & 255;
    uint8_t light = traits.Get(id, id >> 4).LightLevel;
    benchmark::DoNotOptimize(light);
  }
}
BENCHMARK(TraitsOfBlock)->Name("lookup.block_traits");

void RebuildTraits(benchmark::State& state) {
  for (auto _ : state) RebuildBlockTraits();
}
BENCHMARK(RebuildTraits)->Name("lookup.build_block_traits")->Unit(benchmark::kMillisecond);

void PrototypeOfItem(benchmark::State& state) {
  const std::span<const Item* const> items = ItemSet::GetOtherItems();
  size_t at = 0;
  for (auto _ : state) {
    benchmark::DoNotOptimize(ItemSet::GetItem(items[at]->ItemId, 0));
    // Wraps by comparing, since the division of a remainder would weigh in so short a loop.
    if (++at == items.size()) at = 0;
  }
}
BENCHMARK(PrototypeOfItem)->Name("lookup.item");

void NewStack(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(ItemSet::GetItemClone(ItemId::Iron_Sword, 0));
}
BENCHMARK(NewStack)->Name("lookup.item_clone");

}  // namespace
}  // namespace Qel::Quarvo
