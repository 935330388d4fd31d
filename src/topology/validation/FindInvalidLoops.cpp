// The searches for loops of a face that cross themselves or each other.

#include <algorithm>
#include <optional>

#include "pictor/nodes/brep/LoopEdges.h"
#include "topology/faces/Face.h"
#include "topology/faces/Face_findInvalidEdgesVersion.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"
#include "topology/loops/EdgeLoopIntersectsSelf.h"

namespace {

// Takes the loops of a face one by one and compares each with those before it. Loops that were compared before have a box,
// so that those which lie apart need no test.
class LoopComparison {
 public:
  void add(EdgeLoop const* loop) { m_loops.extend().loop = loop; }
  // The last loop crosses itself. Later ones aren't compared with it.
  void rejectLast() { m_loops.back().state = REJECTED; }

  // True, and the last loop is rejected, when it crosses an earlier one.
  template <class Crosses>
  bool compareLast(bool withOpenLoops, Crosses const& crosses) {
    Entry& last = m_loops.back();
    for (int i = 0; i < m_loops.size() - 1; ++i) {
      Entry& earlier = m_loops[i];
      if (earlier.state == REJECTED || (!withOpenLoops && earlier.loop->isOpen()) || areApart(last, earlier)) continue;
      bool const isCrossing = crosses(last.loop, earlier.loop);
      measure(earlier);
      if (isCrossing) {
        last.state = REJECTED;
        return true;
      }
      measure(last);
    }
    return false;
  }

 private:
  enum State { NEW, MEASURED, REJECTED };
  struct Entry {
    EdgeLoop const* loop = nullptr;
    State state = NEW;
    Envelope envelope;
  };

  static bool areApart(Entry const& a, Entry const& b) {
    return a.state == MEASURED && b.state == MEASURED && !a.envelope.intersect(b.envelope, /*tol=*/0);
  }

  static void measure(Entry& entry) {
    if (entry.state != NEW) return;
    for (GEdge const* edge : LoopEdges(*entry.loop)) {
      Envelope box;
      if (!edge->calculateEnvelope(edge->getSide(entry.loop->m_pFace), &box)) entry.envelope.updateEnvelopeForEnv(box);
    }
    entry.state = MEASURED;
  }

  Arr<Entry> m_loops;
};

// Empty: the present rules.
std::optional<EdgeLoop_intersectsSelfVersion> getVersionForLoops(Face_findInvalidEdgesVersion const* version) {
  if (!version || version->getVersion() > 2) return std::nullopt;
  return EdgeLoop_intersectsSelfVersion(std::max(version->getVersion(), 0));
}

}

void Face::findInvalidLoops(EdgeIntersectionCheckOptions const& options, TessEpsCntrl const& tols,
                            Arr<EdgeLoop const*>* loops) const {
  loops->clear();
  auto const cross = [&](EdgeLoop const* loop, EdgeLoop const* earlier) {
    return loop->intersectsLoop(earlier, tols, options, /*tag1=*/nullptr, /*tag2=*/nullptr);
  };
  LoopComparison comparison;
  for (EdgeLoop const* loop = getFirstLoop(); loop; loop = loop->nextLoop()) {
    comparison.add(loop);
    if (loop->intersectsSelf(options, tols, /*tag1=*/nullptr, /*tag2=*/nullptr, /*version=*/nullptr)) {
      comparison.rejectLast();
      loops->append(loop);
    } else if (!loop->isOpen() && comparison.compareLast(/*withOpenLoops=*/false, cross)) {
      loops->append(loop);
    }
  }
}

void Face::findInvalidEdges(EdgeIntersectionCheckOptions const& options, TessEpsCntrl const& tols, Arr<int>* edges,
                            Face_findInvalidEdgesVersion const* version) const {
  edges->clear();
  auto const loopVersion = getVersionForLoops(version);
  int tag1 = -1, tag2 = -1;
  auto const cross = [&](EdgeLoop const* loop, EdgeLoop const* earlier) {
    return loop->intersectsLoop(earlier, tols, options, &tag1, &tag2);
  };
  LoopComparison comparison;
  for (EdgeLoop const* loop = getFirstLoop(); loop; loop = loop->nextLoop()) {
    comparison.add(loop);
    bool const crossesItself = options.checkSelfIntersection &&
                               loop->intersectsSelf(options, tols, &tag1, &tag2, loopVersion ? &*loopVersion : nullptr);
    if (crossesItself || comparison.compareLast(/*withOpenLoops=*/true, cross)) {
      edges->append(tag1);
      edges->append(tag2);
    }
    if (crossesItself) return;
  }
}
