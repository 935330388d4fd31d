/*
 * Times storing, loading, copying and comparing a tree of objects whose fields are described by
 * the table at the end. makeRings builds one head that owns n rings, each with points of its own
 * and a pointer back to the head. The four operations thus meet plain values, arrays, owned
 * objects and a reference to an object already visited.
 */
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "basalt/geometry/XYZ.h"
#include "basalt/objects/Archive.h"

namespace {
class Ring : public AObject {
  A_RUNTIME(Ring, AObject)
  int m_tag = 0;
  // Does not own: it points back at the ring that holds this one and stays null in the head.
  Ring* m_head = nullptr;
  double m_box[2][2] = {};
  Arr<XYZ> m_points;
  OwnerArr<Ring> m_rings;
};

// One head with n rings of 20 points.
Owner<Ring> makeRings(int n) {
  Owner<Ring> head(new Ring);
  for (int i = 0; i < n; ++i) {
    head->m_rings.append(new Ring);
    head->m_rings[i]->m_head = head.get();
    head->m_rings[i]->m_points.resize(20);
  }
  return head;
}

void store(benchmark::State& state) {
  Owner<Ring> const rings = makeRings(state.range(0));
  std::vector<uint8_t> bytes;
  for (auto _ : state)
    if (storeObject(rings.get(), Ring::s_GetARunTimeClass(), &bytes)) state.SkipWithError("not stored");
  state.SetBytesProcessed(state.iterations() * bytes.size());
}
BENCHMARK(store)->Arg(1)->Arg(100000)->Unit(benchmark::kMicrosecond);

void load(benchmark::State& state) {
  std::vector<uint8_t> bytes;
  // Stored once before the clock starts. Without these bytes there would be nothing to load, hence
  // the abort.
  if (storeObject(makeRings(state.range(0)).get(), Ring::s_GetARunTimeClass(), &bytes)) std::abort();
  for (auto _ : state) {
    void* object = nullptr;
    if (loadObject(bytes, Ring::s_GetARunTimeClass(), &object)) state.SkipWithError("not loaded");
    // The caller owns the loaded object, and the cast must match the class passed to loadObject.
    // Freeing it is part of the measured time.
    delete static_cast<Ring*>(object);
  }
  state.SetBytesProcessed(state.iterations() * bytes.size());
}
BENCHMARK(load)->Arg(1)->Arg(100000)->Unit(benchmark::kMicrosecond);

void copy(benchmark::State& state) {
  Owner<Ring> const rings = makeRings(state.range(0));
  for (auto _ : state) delete copyObject(rings.get());
}
BENCHMARK(copy)->Arg(0)->Arg(100000)->Unit(benchmark::kMicrosecond);

void compare(benchmark::State& state) {
  Owner<Ring> const a = makeRings(state.range(0));
  Owner<Ring> const b = makeRings(state.range(0));
  for (auto _ : state) benchmark::DoNotOptimize(areObjectsSame(*a, *b, Ring::s_GetARunTimeClass(), 1e-9));
}
BENCHMARK(compare)->Arg(0)->Arg(100000)->Unit(benchmark::kMicrosecond);
}
// The list is kept by hand, so a member added to Ring must be named here too for the table to know
// it.
A_CLASS(Ring, ADDTable{8,
                       0,
                       {A_FIELD(Ring, m_tag), A_FIELD(Ring, m_head), A_FIELD(Ring, m_box), A_FIELD(Ring, m_points),
                        A_FIELD(Ring, m_rings)}})
