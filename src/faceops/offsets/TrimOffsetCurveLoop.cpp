// Makes the offset curves of neighbouring edges meet.
#include <algorithm>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/compare/CurveOverlaps.h"
#include "curves/crossings/IntersectCurves.h"
#include "faceops/offsets/OffsetBoundaryHelper.h"
#include "topology/edges/Edge.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "FaceOffset";

// Curves that go

// They keep their places until all have been trimmed.
static void drop(GCurve* curve) { curve->setVisibleType(VT_HIDDEN); }
static bool isDropped(GCurve const* curve) { return curve->getVisibleType() == VT_HIDDEN; }

static Err dropShorterCurve(GCurve* a, GCurve* b) {
  if (!a->isBound() || !b->isBound()) return ERR_FAILURE;
  drop(a->approxLength() < b->approxLength() - DOUBLE_EPS ? a : b);
  return ERR_SUCCESS;
}

static void removeDroppedCurves(CurveLoop* loop, double tol) {
  for (CurveLoopIter it(*loop); !it.isDone();) {
    if (isDropped(it.data()) || it.data()->isDegenerate(tol)) {
      loop->removeCurveFromLoop(it);
    } else {
      it.increment();
    }
  }
}

static void dropOverlappingNeighbours(CurveLoop* loop, double tol) {
  int const count = loop->numCurves();
  if (count < 2) return;
  for (int i = 0; i < count; ++i) {
    GCurve* const curve = loop->getCurves()[i].get();
    GCurve* const next = loop->getCurves()[(i + 1) % count].get();
    if (isDropped(curve) || !curvesOverlap(curve, next, /*viewDir=*/nullptr, /*reversed=*/nullptr, tol)) continue;
    drop(next->approxLength() < curve->approxLength() - DOUBLE_EPS ? next : curve);
  }
  removeDroppedCurves(loop, tol);
}

// Curves that meet

namespace {

// Which ends of a curve lie where a neighbour has cut it, so that they no longer give way.
struct CutEnds {
  bool m_start = false, m_end = false;
};

struct OffsetCurve {
  Edge const* m_edge;
  GCurve* m_curve;
};

class NeighbourTrimmer {
 public:
  NeighbourTrimmer(Face const* face, double tol) : m_face(face), m_tol(tol) {}

  // Ends the curve of one edge, and starts that of the next, where they meet.
  Err trim(OffsetCurve const& prev, OffsetCurve const& next) {
    XYZ start;
    bool hasDirection = false;
    if (Err const err = evaluateEnd(*next.m_edge, 0, &start, &hasDirection)) return err;
    if (!hasDirection) return ERR_SUCCESS;
    double prevParam, nextParam;
    if (!intersectCurvesNearPnt(prev.m_curve, next.m_curve, start, /*nearestPnt=*/nullptr, &prevParam, &nextParam,
                                /*withinBounds1=*/false, /*withinBounds2=*/false)) {
      XYZ end;
      if (Err const err = evaluateEnd(*prev.m_edge, 1, &end, &hasDirection)) return err;
      if (!hasDirection) return ERR_SUCCESS;
      XYZ const corner = (start + end) * 0.5;
      if (vecDist(start, corner) > m_tol) return dropShorterCurve(prev.m_curve, next.m_curve);
      XYZ prevFoot, nextFoot;
      if (Err const err = project(corner, *next.m_curve, &nextFoot, &nextParam)) return err;
      if (Err const err = project(corner, *prev.m_curve, &prevFoot, &prevParam)) return err;
      if (vecDist(prevFoot, nextFoot) > m_tol) return dropShorterCurve(prev.m_curve, next.m_curve);
    }
    endAt(prevParam, prev.m_curve);
    startAt(nextParam, next.m_curve);
    return ERR_SUCCESS;
  }

 private:
  // t along the loop of the face.
  Err evaluateEnd(Edge const& edge, double t, XYZ* pnt, bool* hasDirection) const {
    XYZ dir;
    if (Err const err = edge.evalxyz(t, m_face, *pnt, dir, /*d2=*/nullptr)) return err;
    *hasDirection = dir.unit() == ERR_SUCCESS;
    return ERR_SUCCESS;
  }

  static Err project(XYZ const& pnt, GCurve const& curve, XYZ* foot, double* t) {
    return curve.projectPoint(pnt, *foot, t, /*normalized=*/false, /*dist=*/nullptr, /*inside=*/nullptr,
                              /*extended=*/true);
  }

  // An unbound curve gets a length of 1 for now: its other neighbour cuts it on the other side.
  void endAt(double t, GCurve* curve) {
    CutEnds& cuts = m_cuts[curve];
    double start = curve->isBound() ? curve->rawParam(0) : t - 1;
    if (start > t + DOUBLE_EPS && !cuts.m_start) start = t;
    if (start > t + DOUBLE_EPS) return drop(curve);
    curve->boundCurve(std::min(start, t), t);
    cuts.m_end = true;
  }
  void startAt(double t, GCurve* curve) {
    CutEnds& cuts = m_cuts[curve];
    double end = curve->isBound() ? curve->rawParam(1) : t + 1;
    if (end < t - DOUBLE_EPS && !cuts.m_end) end = t;
    if (end < t - DOUBLE_EPS) return drop(curve);
    curve->boundCurve(t, std::max(end, t));
    cuts.m_start = true;
  }

  Face const* const m_face;
  double const m_tol;
  crs::Map<GCurve const*, CutEnds> m_cuts;
};

}

Err OffsetBoundaryHelper::trimOffsetCurveLoop(CurveLoop* loop, OffsetCurveOrigins const& origins) const {
  if (!loop) return ERR_BAD_ARGUMENTS;
  if (loop->numCurves() == 1) return loop->first()->isBound() ? ERR_SUCCESS : ERR_FAILURE;
  double const tol = m_pGeom->getVertexTol();
  NeighbourTrimmer trimmer(getFace(), tol);
  for (int count = loop->numCurves(), before = count + 1; count > 1 && count < before;) {
    std::vector<OffsetCurve> curves;
    for (Owner<GCurve> const& curve : loop->getCurves()) {
      auto const origin = origins.find(curve.get());
      if (origin == origins.end()) return ERR_FAILURE;
      curves.push_back({origin->second.first, curve.get()});
    }
    for (int i = 1; i < count; ++i) {
      if (trimmer.trim(curves[i - 1], curves[i])) return A_FAIL(ERR_FAILURE, 5, "trimTwoCurves failed.");
    }
    if (curves.back().m_curve->getVisibleType() == VT_VISIBLE && trimmer.trim(curves.back(), curves.front())) {
      return A_FAIL(ERR_FAILURE, 5, "trimTwoCurves failed.");
    }
    before = count;
    removeDroppedCurves(loop, tol);
    dropOverlappingNeighbours(loop, tol);
    count = loop->numCurves();
  }
  if (loop->numCurves() == 1 && !loop->first()->isBound()) return ERR_FAILURE;
  loop->updateOpenStatus(TessEpsCntrl());
  return ERR_SUCCESS;
}
