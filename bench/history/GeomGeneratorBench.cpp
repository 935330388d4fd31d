// Giving tags and finding them again must grow no faster than n log n, in whatever order the keys come.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <algorithm>
#include <random>
#include <vector>

#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "topology/edges/Edge.h"

namespace {

std::vector<EdgeHist> makeKeys(int count, bool isShuffled) {
  std::vector<EdgeHist> keys;
  // Each key is distinct and the keys ascend field by field: 5123 becomes 5, 30, 3, since 5123 / 4
  // = 1280 and 1280 % 250 = 30.
  for (int i = 0; i < count; ++i) keys.emplace_back(BooleanEdge, i / 1000, i / 4 % 250, i % 4);
  if (isShuffled) std::shuffle(keys.begin(), keys.end(), std::mt19937(1));
  return keys;
}

size_t getHeapSize() {
  struct mallinfo2 const info = mallinfo2();
  // Large blocks that malloc maps directly are counted in hblkhd and not in uordblks, so a big
  // table would be missed without the second term.
  return info.uordblks + info.hblkhd;
}

void insertAndFind(benchmark::State& state, bool isShuffled) {
  std::vector<EdgeHist> const keys = makeKeys(static_cast<int>(state.range(0)), isShuffled);
  // One edge serves all keys, so the memory measured is that of the generator and not of edges.
  Edge edge;
  size_t bytes = 0;
  for (auto _ : state) {
    size_t const before = getHeapSize();
    LocalGeomGenerator generator;
    for (EdgeHist const& key : keys) generator.updateForEdge(&edge, key);
    // Taken while the generator is alive and before the searches. Each iteration overwrites it, so
    // the counter below shows the last one.
    bytes = getHeapSize() - before;
    for (EdgeHist const& key : keys) benchmark::DoNotOptimize(generator.getEdgeForHist(key));
  }
  state.counters["bytesPerKey"] = static_cast<double>(bytes) / keys.size();
  state.SetComplexityN(state.range(0));
}

BENCHMARK_CAPTURE(insertAndFind, inOrder, false)
    ->RangeMultiplier(10)
    ->Range(1000, 1000000)
    ->Unit(benchmark::kMillisecond)
    ->Complexity(benchmark::oNLogN);
BENCHMARK_CAPTURE(insertAndFind, shuffled, true)
    ->RangeMultiplier(10)
    ->Range(1000, 1000000)
    ->Unit(benchmark::kMillisecond)
    ->Complexity(benchmark::oNLogN);

}
