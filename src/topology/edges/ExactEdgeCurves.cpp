#include "topology/edges/ExactEdgeCurves.h"

#include <algorithm>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/ArcConstruction.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "Edge";

Err makeArcAlongEdge(Edge const& edge, Face const* face, XYZ const& centre, XYZ const& toStart, XYZ const& tangent,
                     double radius, Owner<GCurve>* arc) {
  XYZ normal, end;
  vecCross(toStart, tangent, normal);
  if (normal.unit()) return ERR_SINGULAR;
  if (edge.evalxyz(1, face, end, /*d1=*/nullptr, /*d2=*/nullptr)) return ERR_FAILURE;
  double const sweep = vecAngle(toStart, end - centre, normal);
  arc->reset(new GArc(centre, normal, toStart, radius));
  (*arc)->boundCurve(0, sweep < DOUBLE_EPS ? TWO_PI : sweep);
  return ERR_SUCCESS;
}

namespace {

struct ArcRange {
  double start, end;
  bool isReversed;  // runs from end to start
};

// The range between two angles that holds a third.
Err findArcRange(double from, double to, double through, ArcRange* range) {
  if (std::abs(to - from) >= TWO_PI - DOUBLE_EPS) {  // a full turn holds everything, whichever way it runs
    *range = {std::min(from, to), std::max(from, to), from > to};
    return ERR_SUCCESS;
  }
  *range = {from, to, !angleBetween(from, to, through, DOUBLE_EPS)};
  if (range->isReversed) std::swap(range->start, range->end);
  if (range->start > range->end) range->end += TWO_PI;
  if (range->start > range->end) return A_FAIL(ERR_FAILURE, 5, "Internal inconsistency in convertEdgeToCrv");
  return ERR_SUCCESS;
}

class EdgeOnSurface {
 public:
  EdgeOnSurface(Edge const& edge, int side, int lineOnFace)
      : m_edge(edge),
        m_side(side),
        m_lineOnFace(lineOnFace),
        m_face(*edge.getFace(side)),
        m_surface(*m_face.getSurface()) {}

  Err makeCurve(Owner<GCurve>* curve) const {
    switch (m_surface.surfaceType()) {
      case SURF_TYPE_PLANE:
        if (isStraight()) return makeLine(curve);
        return m_edge.is3DArc() ? makeArcOnPlane(curve) : ERR_NOT_APPLICABLE;
      case SURF_TYPE_CYLSURF:
      case SURF_TYPE_CONESURF:
        return isStraight() ? makeRulingOrCircle(curve) : ERR_NOT_APPLICABLE;
      case SURF_TYPE_SURFREV:
        return m_edge.is3DArc() ? makeArcOnSurfRev(static_cast<SurfRev const&>(m_surface), curve) : ERR_NOT_APPLICABLE;
      default:
        return ERR_NOT_APPLICABLE;
    }
  }

 private:
  bool isStraight() const { return m_lineOnFace == -1 ? m_edge.lineOnFace(m_side) : m_lineOnFace == 1; }
  double const* getUV(int i) const { return m_edge.getPnt(i)[m_side]; }

  Err makeLine(Owner<GCurve>* line) const {
    XYZ start, end;
    if (m_edge.evalxyz(0, &m_face, start, /*d1=*/nullptr, /*d2=*/nullptr) ||
        m_edge.evalxyz(1, &m_face, end, /*d1=*/nullptr, /*d2=*/nullptr)) {
      return ERR_FAILURE;
    }
    line->reset(new GLine(/*bounded=*/true, start, end));
    return ERR_SUCCESS;
  }

  Err makeArcOnPlane(Owner<GCurve>* arc) const {
    if (m_edge.numPnts() < 3) return A_FAIL(ERR_FAILURE, 5, "Too few EdgePnts for 3DArc.");
    Arr<double[2]> uvs;
    m_edge.appendPnts2(&uvs, /*reversed=*/false, /*lod=*/0, m_side);
    UV centreUV;
    double radius = 0;
    if (fitCircleToPoints2d(uvs, centreUV, &radius)) return ERR_FAILURE;
    XYZ centre, start, tangent;
    m_surface.evaluate(centreUV, centre);
    if (m_edge.evalxyz(0, &m_face, start, tangent, /*d2=*/nullptr)) return ERR_FAILURE;
    XYZ toStart = start - centre;
    if (toStart.unit()) return A_FAIL(ERR_FAILURE, 5, "Degenerate edge in convertEdgeToCrv");
    if (tangent.unit()) {
      if (Err const err = turnTangentFromMiddle(centre, toStart, tangent)) return err;
    }
    Err const err = makeArcAlongEdge(m_edge, &m_face, centre, toStart, tangent, radius, arc);
    if (err == ERR_SINGULAR) A_WARN(5, "Singular or degenerate edge in convertEdgeToCrv");
    return err ? ERR_FAILURE : ERR_SUCCESS;
  }

  // The tangent at the start, for an arc whose points don't show it there.
  Err turnTangentFromMiddle(XYZ const& centre, XYZ const& toStart, double* tangent) const {
    int const n = m_edge.numPnts(), middle = n / 2;
    XYZ pnt, normal;
    m_surface.evaluate(getUV(middle), pnt, /*D1=*/nullptr, /*D2=*/nullptr, normal);
    XYZ toMiddle = pnt - centre;
    if (toMiddle.unit()) return A_FAIL(ERR_FAILURE, 8, "Fail to unitize xVecAtMidPnt");
    bool isRefined = false;
    if (m_edge.evalRefinedDir(static_cast<double>(middle) / (n - 1), &m_edge.getPnt(middle), m_side, tangent,
                              /*vec=*/nullptr, &isRefined)) {
      return A_FAIL(ERR_FAILURE, 5, "evalRefinedDir() fail in convertEdgeToCrv");
    }
    if (!m_edge.runsWithLoop(m_side)) vecScale(tangent, -1, tangent);
    if (!isRefined) A_WARN(5, "The direction of the given Edge point is not refined");
    Trf middleToStart;
    if (!Trf::findRigidBodyTrf(centre, toMiddle, normal, centre, toStart, normal, &middleToStart)) return ERR_FAILURE;
    middleToStart.transformVector(tangent);
    return ERR_SUCCESS;
  }

  // For a cylinder or cone.
  Err makeRulingOrCircle(Owner<GCurve>* curve) const {
    UV start, middle, end;
    if (m_edge.evalUVAlongFaceLoop(0, m_side, start) || m_edge.evalUVAlongFaceLoop(0.5, m_side, middle) ||
        m_edge.evalUVAlongFaceLoop(1, m_side, end)) {
      return ERR_FAILURE;
    }
    if (std::abs(start.u - end.u) < DOUBLE_EPS) return makeLine(curve);
    if (std::abs(start.v - end.v) >= DOUBLE_EPS) return ERR_NOT_APPLICABLE;
    ArcRange range;
    if (findArcRange(start.u, end.u, middle.u, &range)) return ERR_FAILURE;
    if (m_surface.surfaceType() == SURF_TYPE_CYLSURF) {
      Owner<GArc> arc(new GArc);
      setCircleForCylSurf(arc.get(), static_cast<CylSurf const&>(m_surface), range.start, range.end, start.v);
      *curve = std::move(arc);
    } else if (m_surface.createIsoparametricCurve(/*varyingIndex=*/0, range.start, range.end, start.v, curve,
                                                  /*exactOnly=*/true) ||
               !*curve || (*curve)->curveType() != GCT_ARC) {
      curve->reset();
      return A_FAIL(ERR_FAILURE, 5, "Isoparametric curve on ConeSurf cannot be created or is not an arc.");
    }
    if (range.isReversed) (*curve)->flip();
    return ERR_SUCCESS;
  }

  Err makeArcOnSurfRev(SurfRev const& surface, Owner<GCurve>* arc) const {
    SurfRev::SurfRevGeomType const type = surface.getGeomType();
    if (type != SurfRev::SurfRevTorus && type != SurfRev::SurfRevSphere) {
      return staysAtOneHeight() ? makeParallel(surface, arc) : ERR_NOT_APPLICABLE;
    }
    int fixedIndex = 0;
    double value = 0;
    if (!edgeIsIsoparametric(&m_edge, m_side, &fixedIndex, &value, DOUBLE_EPS)) return ERR_NOT_APPLICABLE;
    if (fixedIndex == 1) return makeParallel(surface, arc);
    return surface.getProfileCurveType() == GCT_ARC ? makeMeridian(surface, value, arc) : ERR_NOT_APPLICABLE;
  }

  // On a flat disc there are arcs about other centres too.
  bool staysAtOneHeight() const {
    int const n = m_edge.numPnts();
    if (n < 2) return false;
    auto const [low, high] = std::minmax({getUV(0)[1], getUV(n / 2)[1], getUV(n - 1)[1]});
    return high - low <= TessEpsCntrl().getVertexEps();
  }

  Err makeMeridian(SurfRev const& surface, double angle, Owner<GCurve>* arc) const {
    double start = m_edge.m_first[m_side][1], end = m_edge.m_last[m_side][1];
    if (!m_edge.runsWithLoop(m_side)) std::swap(start, end);
    if (surface.createIsoparametricCurve(/*varyingIndex=*/1, start, end, angle, arc, /*exactOnly=*/true) || !*arc) {
      return A_FAIL(ERR_FAILURE, 5, "Cannot construct isoparametric arc representing edge.");
    }
    return ERR_SUCCESS;
  }

  Err makeParallel(SurfRev const& surface, Owner<GCurve>* arc) const {
    XYZ xDir, axis, origin, start, centre;
    surface.getVecs(xDir, /*yVec=*/nullptr, axis, origin);
    double radius = 0;
    if (m_edge.evalxyz(0, &m_face, start, /*d1=*/nullptr, /*d2=*/nullptr) ||
        GLine(/*bounded=*/false, origin, axis)
            .projectPoint(start, centre, /*t=*/nullptr, /*normalized=*/false, &radius)) {
      return ERR_FAILURE;
    }
    arc->reset(new GArc(centre, surface.isRightHanded() ? axis : -axis, xDir, radius));
    double const first = m_edge.m_first[m_side][0], last = m_edge.m_last[m_side][0];
    (*arc)->boundCurve(std::min(first, last), std::max(first, last));
    if (m_edge.runsWithLoop(m_edge.getSide(&m_face)) == (first > last)) (*arc)->flip();
    return ERR_SUCCESS;
  }

  Edge const& m_edge;
  int m_side;
  int m_lineOnFace;
  Face const& m_face;
  Surface const& m_surface;
};

}

Err makeExactEdgeCurve(Edge const& edge, int side, int lineOnFace, Owner<GCurve>* curve) {
  return EdgeOnSurface(edge, side, lineOnFace).makeCurve(curve);
}
