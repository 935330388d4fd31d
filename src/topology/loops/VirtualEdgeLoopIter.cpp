/*
 * Steps through a loop's edges and compares, at each step, the parameters where one edge ends with
 * those where the next begins. If both are the same singular point of the surface, it inserts a
 * temporary edge that joins them in the parameter plane. The underlying iterator has moved on by
 * then, so leaving the temporary edge only reads its position again. Call init first, and
 * increment only while isDone is false.
 */
#include "topology/loops/VirtualEdgeLoopIter.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceRefinement.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "VirtualEdgeLoopIter";

VirtualEdgeLoopIter::VirtualEdgeLoopIter(double step) : m_step(step) { A_REQUIRE(step > DOUBLE_EPS); }

void VirtualEdgeLoopIter::init(EdgeLoop const* loop) {
  loop->initIter(&m_iter);
  m_artificial.reset();
  m_current = m_first = m_iter.data();
  m_face = loop->m_pFace;
  m_onArtificial = false;
}

Edge* VirtualEdgeLoopIter::nonConstData() const {
  if (m_onArtificial) {
    return A_FAIL(nullptr, 8, "VirtualEdgeLoopIter::nonConstData() called on artificial edge.");
  }
  return const_cast<Edge*>(m_current);
}

void VirtualEdgeLoopIter::increment() {
  if (m_onArtificial) {
    m_onArtificial = false;
    m_current = m_iter.data();
    return;
  }
  Edge const* const left = m_current;
  m_iter.increment();
  m_current = m_iter.data();
  // After the last edge the iterator has no data, so the junction back to the first edge is
  // examined too. An artificial edge found there keeps isDone false for one more step.
  Edge const* const entered = m_current ? m_current : m_first;

  int const leftSide = left->getSide(m_face), enteredSide = entered->getSide(m_face);
  A_REQUIRE(leftSide >= 0 && enteredSide >= 0);
  UV from, to;
  left->getEndUV(leftSide, 1, from);
  entered->getEndUV(enteredSide, 0, to);
  Surface const* const surface = m_face->getSurface();
  A_REQUIRE(surface);
  if (sameSingularPoint(surface, from, to, DOUBLE_EPS)) bridge(from, to);
}

void VirtualEdgeLoopIter::bridge(double const* from, double const* to) {
  m_artificial.reset(new Edge(/*geom=*/nullptr, /*hist=*/nullptr, asFace(const_cast<GFace*>(m_face)),
                              /*face1=*/nullptr, /*flip=*/false, /*is3DArc=*/false));
  // A step of 1 gives 6 points with t rising by 0.2; a step of 4 would give 1 and is raised to 2,
  // which also keeps the divisor numPnts - 1 above zero.
  int const numPnts = std::max(2, static_cast<int>(TWO_PI / m_step));
  double t = 0;
  for (int i = 0; i < numPnts; ++i, t += 1.0 / (numPnts - 1)) {
    UV uv;
    vecLinCom2d(1 - t, from, t, to, uv);
    if (m_artificial->addEdgePnt(EdgePnt(uv, nullptr), /*updateEnvelopes=*/false, /*skipConsistencyCheck=*/false)) {
      A_WARN(8, "addEdgePnt failed in VirtualEdgeLoopIter::increment.");
    }
  }
  m_current = m_artificial.get();
  m_onArtificial = true;
  for (int i : {0, 1}) {
    m_isConstant[i] = almostEqual(from[i], to[i]);
    // Written only for a parameter that is the same at both ends, so getConstant has a meaning
    // only where isConstant is true.
    if (m_isConstant[i]) m_constant[i] = from[i];
  }
}
