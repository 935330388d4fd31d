#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>
#include <tbb/task_arena.h>

#include <algorithm>
#include <optional>

#include "basalt/diagnostics/Reports.h"
#include "basalt/system/HandOver.h"
#include "topology/faces/Face.h"
#include "topology/faces/FaceGetOuterLoopsMonitor.h"
#include "topology/geometry/NormalizeGeometryPredicate.h"

static char const A_SOURCE[] = "Face";

bool FaceGetOuterLoopsMonitor::getPerformanceOptimizationsSetting(AString* value) const {
  if (value) *value = getPerformanceOptimizationsSettingImpl("ParallelFaceContainmentCheck");
  return true;
}

FaceGetOuterLoopsMonitor& getFaceGetOuterLoopsMonitor() {
  static FaceGetOuterLoopsMonitor monitor;
  return monitor;
}

namespace {

constexpr int NUM_LOOPS_WORTH_THREADS = 32;

// The closed loops of the face; open and empty ones are null.
Arr<EdgeLoop const*> listClosedLoops(Face const* face) {
  Arr<EdgeLoop const*> loops;
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (!loop->first()) A_WARN(8, "Empty edge loop for active face in draw.");
    loops.append(loop->first() && !loop->isOpen() ? loop : nullptr);
  }
  return loops;
}

// Each index may be asked on a thread of its own.
class FaceGetOuterLoopsTask {
 public:
  FaceGetOuterLoopsTask(Arr<EdgeLoop const*> const& loops, Arr<char>& shouldBeCCW)
      : m_loops(&loops), m_shouldBeCCW(&shouldBeCCW) {}

  void operator()(tbb::blocked_range<int> const& range) const {
    takeOver(m_loops);
    for (int i = range.begin(); i != range.end(); ++i)
      (*m_shouldBeCCW)[i] = (*m_loops)[i] && (*m_loops)[i]->shouldBeCCW(nullptr);
    handOver(m_shouldBeCCW);
  }

 private:
  Arr<EdgeLoop const*> const* m_loops;
  Arr<char>* m_shouldBeCCW;
};

void runOnThreads(tbb::blocked_range<int> const& range, FaceGetOuterLoopsTask const& task) {
  std::optional<MultiThreadedScope> scope;
  if (!accessedBy_isMultithreadedScope()) scope.emplace(true);
  tbb::task_group_context context;
  // While it waits, this thread must not take up unrelated tasks of the host: they would use the scratch memory that our
  // callers on this thread are using.
  tbb::this_task_arena::isolate([&] { tbb::parallel_for(range, task, tbb::auto_partitioner(), context); });
}

template <class Loop>
void getOuterLoopsOf(Face const* face, Arr<Loop*>* outer, Arr<Loop*>* inner) {
  if (outer) outer->clear();
  if (inner) inner->clear();
  if (face->getFirstLoop() && !face->isEnvelopeCurrent()) A_WARN(8, "Envelope should be up to date.");

  Arr<EdgeLoop const*> const loops = listClosedLoops(face);
  Arr<char> shouldBeCCW(loops.size());
  FaceGetOuterLoopsTask const task(loops, shouldBeCCW);
  tbb::blocked_range<int> const range(0, loops.size());
  if (loops.size() >= NUM_LOOPS_WORTH_THREADS && getFaceGetOuterLoopsMonitor().okForParallel()) {
    handOver(&loops);
    runOnThreads(range, task);
    takeOver(&shouldBeCCW);
  } else {
    task(range);
  }

  for (int i = 0; i < loops.size(); ++i)
    if (Arr<Loop*>* const group = shouldBeCCW[i] ? outer : inner; group && loops[i])
      group->append(const_cast<Loop*>(loops[i]));
}

}

void Face::getOuterLoops(Arr<EdgeLoop const*>* outer, Arr<EdgeLoop const*>* inner) const {
  getOuterLoopsOf(this, outer, inner);
}

void Face::getOuterLoops(Arr<EdgeLoop*>* outer, Arr<EdgeLoop*>* inner) { getOuterLoopsOf(this, outer, inner); }

bool Face::loopsOrientOk(Arr<EdgeLoop const*>* wrongLoops, bool* allWrong) const {
  if (wrongLoops) wrongLoops->clear();
  if (allWrong) *allWrong = false;
  Arr<EdgeLoop const*> groups[2];
  getOuterLoops(&groups[0], &groups[1]);
  if (groups[0].empty() && groups[1].empty()) return true;

  bool foundRight = false, foundWrong = false;
  for (Arr<EdgeLoop const*> const& group : groups) {
    for (EdgeLoop const* loop : group) {
      if (loop->isCCW() == (&group == groups)) {
        foundRight = true;
        continue;
      }
      foundWrong = true;
      if (wrongLoops)
        wrongLoops->append(loop);
      else if (!allWrong || foundRight)
        return false;
    }
  }
  if (allWrong) *allWrong = !foundRight;
  return !foundWrong;
}

void Face::normalize(NormalizeGeometryPredicate const& predicate) {
  if (numLoops() < 2) return;
  predicate.setSortEdgeLoops();
  Arr<GEdgeLoop*> loops;
  for (GEdgeLoop* loop = m_pFirstLoop; loop; loop = loop->m_pNextLoop) loops.append(loop);
  std::sort(loops.begin(), loops.end(), [&](GEdgeLoop const* a, GEdgeLoop const* b) { return predicate(a, b); });
  GEdgeLoop** link = &m_pFirstLoop;
  for (GEdgeLoop* loop : loops) {
    *link = loop;
    link = &loop->m_pNextLoop;
  }
  *link = nullptr;
}
