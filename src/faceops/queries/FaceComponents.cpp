/*
 * Splits a face into its disjoint components and serves their loops, points and edges. The
 * constructor fetches the loops and assigns each hole to an outer loop; all later queries rely on
 * that one index array, parallel to the clockwise loops. For triangulation, a ComponentBoundary
 * gathers the outer loop, cleans it of spikes and then appends the holes, in that order. The edge
 * iterator takes its loops from a FaceComponents and then follows the links between the edges
 * themselves.
 */
#include "faceops/queries/FaceComponents.h"

#include <algorithm>

#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/PixelGrid.h"
#include "faceops/queries/LoopTreeNode.h"
#include "intersection/DifferentialGeometry.h"
#include "pictor/nodes/GLod.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/faceting/FacetingInfo.h"

namespace {

char const A_SOURCE[] = "FaceComponents";

DebugModes::DebugMode const s_keepStrayHoles("DontCheckContainingLoopIdxToPreserveOldBehavior", 5,
                                             "Do not check containingLoopIdx in FaceComponents::FaceComponents in "
                                             "order to preserve old behavior in a reg test - "
                                             "See SPR 237130");

// Whether the box around the loop is at most half the least pixel size in both directions.
bool isLoopTooSmallInPixels(Face const* face, EdgeLoop const& loop, double pixelsPerUnit) {
  Envelope const* const envelope = loop.GEdgeLoop::getEnvelope();
  double center[2], dimensions[2];
  // Without a usable box the loop counts as large enough, so that it is kept and not silently
  // dropped.
  if (!envelope || envelope->getCenter(center) || envelope->getDimensions(dimensions)) return false;
  double derivs[2][3];
  face->evaluate(center, nullptr, derivs);
  // The derivative at the box's center turns a size in (u, v) into a length in space. With a
  // derivative of length 2, a size of 0.1 and 2 pixels per unit, the extent is 0.4 pixels, which
  // is below the limit of 0.5 for a pixel size of 1. Both directions must pass, so a long thin
  // loop is kept.
  for (int i = 0; i < 2; ++i)
    if (vecLength(derivs[i]) * dimensions[i] * pixelsPerUnit > 0.5 * getPixelSizeOption()) return false;
  return true;
}

// Gathers the boundary of one component for its triangulation.
struct ComponentBoundary {
  Face const* m_face;
  int m_bndPntIncrement;
  bool m_useGraphicsPnts;
  int m_lodLevel;
  bool m_skipSubPixelLoops;
  bool m_gatherFlag;
  Arr<int>* m_numPntsInLoop;
  Arr<double[2]>* m_uvs;
  TriInputBndInfo* m_bndInfo;
  // Once set, appendLoop adds no more loop sizes to m_bndInfo, so the sizes can't come to match
  // those in m_numPntsInLoop again.
  bool m_bndInfoIsVoid = false;

  // ERR_NONE_FOUND: the loop is too small to be seen, and was left out.
  Err appendLoop(EdgeLoop const& loop) {
    // Tested before anything is appended, so a loop that is left out has no entry in the outputs,
    // not even a count of 0.
    if (m_useGraphicsPnts && m_skipSubPixelLoops &&
        isLoopTooSmallInPixels(m_face, loop, LODManager::findLocalToPixelScale(m_lodLevel))) {
      return ERR_NONE_FOUND;
    }
    // Like small loops, points are left out only for a page, whose pixels are known. Else the finest level counts.
    int const numPnts = m_useGraphicsPnts
                            ? loop.appendPnts2(m_uvs, m_skipSubPixelLoops ? m_lodLevel : LODManager::getMaxLod(),
                                               m_gatherFlag, m_bndInfo)
                            : loop.appendPntsWithVirtualEdge(m_uvs, /*reverse=*/false, /*skipLastPnt=*/true,
                                                             m_bndPntIncrement, m_gatherFlag,
                                                             /*useVirtualEdges=*/true, m_bndInfo);
    // The count is recorded before it is checked, so after a failure the arrays still hold the
    // short loop and the caller must not use them.
    m_numPntsInLoop->append(numPnts);
    if (m_bndInfo && !m_bndInfoIsVoid) m_bndInfo->m_numPntsInLoop.append(numPnts);
    if (numPnts >= 3) return ERR_SUCCESS;
    return A_FAIL(ERR_FAILURE, 5,
                  "A loop with less than three vertices passed to triangulation.  please report, but not as a crash.");
  }

  // Takes the points out at which the outer loop, the only one so far, turns straight back.
  void removeSpikes() {
    Arr<double[2]>& uvs = *m_uvs;
    bool removedOne = false;
    // After a removal i stays put, because the next point has moved into its place and has a new
    // predecessor to be tested against. The limit of 4 keeps at least three points, the fewest
    // that make a polygon.
    for (int i = 0; i < uvs.size() && uvs.size() >= 4;) {
      UV const pnt(uvs[i]);
      // The neighbours wrap around, so the first point is measured against the last one and the
      // last against the first.
      UV const before = pnt - UV(uvs[i > 0 ? i - 1 : uvs.size() - 1]);
      UV const after = UV(uvs[i + 1 < uvs.size() ? i + 1 : 0]) - pnt;
      double const dot = vecDot2d(before, after), cross = vecCross2d(before, after);
      double const lengthSqr = vecLength2dSqr(before);
      // Taking out the tip of a spike can leave two equal points side by side. From (0,0), (2,0),
      // (0,0) the tip goes first; then the second (0,0) has a step of length zero before it and
      // goes too. Equal points that no removal brought together are left alone.
      if (removedOne && std::fabs(dot) < DOUBLE_EPS && lengthSqr < DOUBLE_EPS * DOUBLE_EPS) {
        A_WARN(5,
               "FaceComponents::getUVsForOneFaceComponent is removing a point (again) from a \"back-and-forth\" "
               "segment in a CCW loop.");
      } else {
        // The steps must point against each other, by the negative dot product, and be parallel,
        // by a cross product that is tiny relative to both lengths. For (0,0), (2,0), (1,0) the
        // steps are (2,0) and (-1,0): dot is -2 and cross is 0, so (2,0) is taken out. A straight
        // continuation has a positive dot and stays.
        removedOne =
            dot <= -DOUBLE_EPS && cross * cross <= lengthSqr * vecLength2dSqr(after) * (DOUBLE_EPS * DOUBLE_EPS);
        if (!removedOne) {
          ++i;
          continue;
        }
        A_WARN(5,
               "FaceComponents::getUVsForOneFaceComponent is removing a point from a \"back-and-forth\" segment in a "
               "CCW loop.");
      }
      uvs.remove(i);
      // The first count is the outer loop's. This holds only because no spike is sought in holes,
      // whose points would lie behind it.
      --m_numPntsInLoop->front();
      voidBndInfo();
    }
  }

  // Its records no longer match the points. Callers see that by the loop sizes, which stay away from now on.
  void voidBndInfo() {
    if (m_bndInfo && !m_bndInfoIsVoid) m_bndInfo->clear();
    m_bndInfoIsVoid = true;
  }
};

}

FaceComponents::FaceComponents(Face const* face, Err* err) : m_pFace(face) {
  Err ignored;
  Err& result = err ? *err : ignored;
  // Set in advance, so that the early returns below report failure without setting it again.
  result = ERR_BAD_ARGUMENTS;
  if (!face) {
    A_WARN(8, "Invalid input for FaceComponents constructor.");
    return;
  }
  face->getOuterLoops(&m_ccwLoops, &m_cwLoops);
  m_numComponents = m_ccwLoops.size();
  if (m_ccwLoops.empty()) {
    if (!m_cwLoops.empty()) A_WARN(8, "Face with no CCW loops but some CW loops.");
    return;
  }
  // With a single component the holes aren't placed, and their indices stay as resize leaves them.
  // They must be 0 there for the holes to be found under component 0.
  m_containingLoopIdx.resize(m_cwLoops.size());
  result = m_numComponents == 1 || m_cwLoops.empty() ? ERR_SUCCESS : placeHoles();
}

FaceComponents::FaceComponents(FaceComponents&& o) noexcept
    : m_pFace(o.m_pFace),
      m_ccwLoops(std::move(o.m_ccwLoops)),
      m_cwLoops(std::move(o.m_cwLoops)),
      m_containingLoopIdx(std::move(o.m_containingLoopIdx)),
      m_numComponents(o.m_numComponents) {}

FaceComponents& FaceComponents::operator=(FaceComponents&& o) noexcept {
  m_pFace = o.m_pFace;
  m_ccwLoops.swap(o.m_ccwLoops);
  m_cwLoops.swap(o.m_cwLoops);
  m_containingLoopIdx.swap(o.m_containingLoopIdx);
  m_numComponents = o.m_numComponents;
  return *this;
}

// Afterwards the count is 0, so isComponent refuses every index and the queries fail instead of
// reading empty arrays.
void FaceComponents::clear() {
  m_pFace = nullptr;
  m_ccwLoops.clear();
  m_cwLoops.clear();
  m_containingLoopIdx.clear();
  m_numComponents = 0;
}

// A hole that lies in no component empties the object.
Err FaceComponents::placeHoles() {
  LoopTreeNode root;
  // The tree nests the outer loops in each other, which lets a hole go to the innermost one around
  // it. If one component lies within a hole of another, a hole of the inner one must not go to the
  // outer one.
  buildLoopTree(m_ccwLoops, &root);
  for (int i = 0; i < m_cwLoops.size(); ++i) {
    m_containingLoopIdx[i] = findInsideIdxInLoopTree(root, m_cwLoops[i]);
    // Under the debug mode the negative index stays. It equals no component's index, so such a
    // hole is missing from all of them but still listed by getCWLoops.
    if (m_containingLoopIdx[i] >= 0 || s_keepStrayHoles.isSet()) continue;
    clear();
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Clockwise EdgeLoop is not contained in any counter-clockwise loop (possibly due to geometric "
                  "inaccuracies).");
  }
  return ERR_SUCCESS;
}

Err FaceComponents::getContainingCCWLoop(int cwLoopIdx, EdgeLoop const** ccwLoop) const {
  if (cwLoopIdx < 0 || cwLoopIdx >= m_cwLoops.size()) return ERR_BAD_ARGUMENTS;
  int const compIdx = m_containingLoopIdx[cwLoopIdx];
  // A hole that was kept without a component yields a null loop together with success, so callers
  // must test the pointer too.
  if (ccwLoop) *ccwLoop = compIdx < 0 ? nullptr : m_ccwLoops[compIdx];
  return ERR_SUCCESS;
}

Err FaceComponents::getEnvelopeForComponent(int compIdx, Envelope* env) const {
  if (!isComponent(compIdx) || !env)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for FaceComponents::getEnvelopeForComponent.");
  // The outer loop alone gives the box, since the holes lie inside it.
  return m_ccwLoops[compIdx]->getEnvelope(env) ? ERR_FAILURE : ERR_SUCCESS;
}

Err FaceComponents::getLoopsForComponent(int compIdx, EdgeLoop const** ccwLoop, Arr<EdgeLoop const*>* cwLoops) const {
  if (ccwLoop) *ccwLoop = nullptr;
  if (cwLoops) cwLoops->clear();
  if (!isComponent(compIdx) || (!ccwLoop && !cwLoops))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for FaceComponents::getLoopsForComponent.");
  if (ccwLoop) *ccwLoop = m_ccwLoops[compIdx];
  // The holes come out in the order of m_cwLoops, the same order in which
  // getUVsForOneFaceComponent appends their points.
  for (int i = 0; cwLoops && i < m_cwLoops.size(); ++i)
    if (m_containingLoopIdx[i] == compIdx) cwLoops->append(m_cwLoops[i]);
  return ERR_SUCCESS;
}

Err FaceComponents::getUVsForOneFaceComponent(int compIdx, int bndPntIncrement, bool useGraphicsPnts, int lodLevel,
                                              bool skipSubPixelLoops, bool gatherFlag, Arr<int>* numPntsInLoop,
                                              Arr<double[2]>* uvs, TriInputBndInfo* bndInfo) const {
  if (numPntsInLoop) numPntsInLoop->clear();
  if (uvs) uvs->clear();
  if (bndInfo) bndInfo->clear();
  if (!numPntsInLoop || !uvs || bndPntIncrement < 1 || !isComponent(compIdx))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to FaceComponents::getUVsForOneFaceComponent.");

  ComponentBoundary boundary{
      m_pFace, bndPntIncrement, useGraphicsPnts, lodLevel, skipSubPixelLoops, gatherFlag, numPntsInLoop, uvs, bndInfo};
  // An outer loop too small to be seen ends the work here with ERR_NONE_FOUND, since its holes are
  // smaller still.
  if (Err err = boundary.appendLoop(*m_ccwLoops[compIdx])) return err;
  // Has to come before the holes are appended, as it treats the whole point array as one closed
  // loop.
  boundary.removeSpikes();
  for (int i = 0; i < m_cwLoops.size(); ++i) {
    if (m_containingLoopIdx[i] != compIdx) continue;
    Err const err = boundary.appendLoop(*m_cwLoops[i]);
    // A hole too small to be seen is simply skipped, and the component is filled over it. Other
    // errors end the gathering.
    if (err && err != ERR_NONE_FOUND) return err;
  }
  return ERR_SUCCESS;
}

Err FaceComponents::isPntWithinComponent(int compIdx, double const uv[2], double tol, PntWithinState* state,
                                         bool usePolygons, bool ignoreCWLoops) const {
  if (!isComponent(compIdx) || !state)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for FaceComponents::isPntWithinComponent.");
  *state = PNT_OUTSIDE;
  EdgeLoop const* outer;
  Arr<EdgeLoop const*> holes;
  if (Err err = getLoopsForComponent(compIdx, &outer, &holes)) return err;
  if (ignoreCWLoops) holes.clear();

  if (usePolygons) {
    // The outer polygon decides first, so a point just beyond it is outside even when it is within
    // tol of it.
    if (!outer->pntInsidePolygon(uv)) return ERR_SUCCESS;
    *state = outer->pntOnPolygon(uv, tol) ? PNT_ON_BOUNDARY : PNT_INSIDE;
    if (*state == PNT_INSIDE &&
        std::any_of(holes.begin(), holes.end(), [&](EdgeLoop const* hole) { return hole->pntInsidePolygon(uv); })) {
      *state = PNT_OUTSIDE;
    }
    return ERR_SUCCESS;
  }

  double form[2][2];
  Surface const* const surface = m_pFace->getSurface();
  // The first fundamental form relates steps in (u, v) to lengths on the surface, which tol is
  // measured in. If it can't be computed, the loops are tested without it.
  bool const hasForm = surface && !computeFundamentalForms(surface, uv, form, nullptr);
  auto const test = [&](EdgeLoop const* loop) {
    return loop->pntWithin(uv, tol, nullptr, nullptr, hasForm ? form : nullptr, nullptr);
  };
  *state = test(outer);
  // Holes matter only to a point inside the outer loop; one on its boundary keeps that state.
  if (*state == PNT_INSIDE &&
      std::any_of(holes.begin(), holes.end(), [&](EdgeLoop const* hole) { return test(hole) != PNT_OUTSIDE; })) {
    *state = PNT_OUTSIDE;
  }
  return ERR_SUCCESS;
}

Err ConstFaceCompEdgeIter::init(FaceComponents const* comps, int compIdx) {
  if (!comps || compIdx < 0 || compIdx >= comps->numComponents())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for ConstFaceCompEdgeIter::init.");
  m_pFace = comps->getFace();
  if (!m_pFace) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for ConstFaceCompEdgeIter::init: null face.");
  // Also replaces the holes of an earlier init, so one iterator can be used for several components
  // in turn.
  if (comps->getLoopsForComponent(compIdx, &m_pCCWLoop, &m_cwLoops)) return ERR_FAILURE;
  if (!m_pCCWLoop) return A_FAIL(ERR_FAILURE, 5, "Face component has no CCW loops.");
  m_cwLoopIdx = -1;
  m_pCurEdge = m_pCCWLoop->first();
  return ERR_SUCCESS;
}

void ConstFaceCompEdgeIter::increment() {
  // An edge has a separate link for each side, so the one on this face's side must be followed;
  // the other would lead around the neighbour.
  GEdgeBase const* const next = m_pCurEdge->m_next[m_pCurEdge->getSide(m_pFace)];
  // The chain of a loop ends with a null link or with the loop object itself, which must not be
  // cast to an edge. Then the next hole's first edge follows, and holes without edges are passed
  // over.
  m_pCurEdge = next && !next->isLoop() ? static_cast<Edge const*>(next) : nullptr;
  while (!m_pCurEdge && m_cwLoopIdx + 1 < m_cwLoops.size()) m_pCurEdge = m_cwLoops[++m_cwLoopIdx]->first();
}

// The edge is null and the last hole has been entered: with two holes the index runs -1, 0, 1, and
// 1 + 1 equals 2. Without holes it stays at -1, which also satisfies the test.
bool ConstFaceCompEdgeIter::isDone() const { return !m_pCurEdge && m_cwLoopIdx + 1 == m_cwLoops.size(); }
