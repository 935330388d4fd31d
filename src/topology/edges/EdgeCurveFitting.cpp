// Curves through the points of edges that their surfaces don't give exactly.

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/SplineApproximatorHelper.h"
#include "surfaces/analytic/Plane.h"
#include "topology/edges/EdgeToCurve.h"
#include "topology/edges/ExactEdgeCurves.h"
#include "topology/faces/Face.h"

namespace {

constexpr int ENOUGH_PNTS = 6;  // from here on the points alone tell how the edge runs
constexpr double MAX_RADIUS = 100;

Owner<GCurve> makeChord(Edge const& edge, int side) {
  XYZ start, end;
  if (edge.evalxyz(0, start, /*d1=*/nullptr, /*d2=*/nullptr) || edge.evalxyz(1, end, /*d1=*/nullptr, /*d2=*/nullptr)) {
    return nullptr;
  }
  Owner<GCurve> line(new GLine(/*bounded=*/true, start, end));
  if (!edge.runsWithLoop(side)) line->flip();
  return line;
}

// An edge that may be flat, along the loop of one side.
class FlatEdge {
 public:
  FlatEdge(Edge const& edge, int side, double tol)
      : m_edge(edge), m_side(side), m_tol(tol), m_face(edge.getFace(side)) {}

  Owner<GCurve> makeLineOrArc() {
    Arr<double[2]> pnts;
    if (!findPlane() || !projectPnts(&pnts)) return nullptr;
    UV centre;
    double radius = 0, deviation = 0;
    if (fitCircleToPoints2d(pnts, centre, &radius, &deviation)) return makeLine(pnts);
    if (deviation > m_tol || !areMiddlesOnCircle(centre, radius)) return nullptr;
    return radius > m_tol && radius < MAX_RADIUS ? makeArc(centre, radius) : nullptr;
  }

 private:
  bool findPlane() {
    if (!m_face || m_edge.evalxyz(0, m_face, m_start, m_startDir, /*d2=*/nullptr) ||
        m_edge.evalxyz(1, m_face, m_end, /*d1=*/nullptr, /*d2=*/nullptr)) {
      return false;
    }
    for (int side : {m_side, 1 - m_side}) {
      Face const* const face = m_edge.getFace(side);
      if (!face || face->surfaceType() != SURF_TYPE_PLANE) continue;
      XYZ unused;
      face->evaluate(m_edge.m_first[side], unused, /*d1=*/nullptr, /*d2=*/nullptr, m_normal);
      m_isOnPlane = true;
      break;
    }
    if (!m_isOnPlane) {
      XYZ const chord = m_end - m_start;
      vecCross(chord, m_startDir, m_normal);
      if (chord.isZero() || m_startDir.isZero() || m_normal.unit()) return false;
    }
    m_plane.setArbitraryPlane(m_normal, m_start);
    return true;
  }

  bool projectToPlane(double const* pnt, double* uv) const {
    double dist = 0;
    return !m_plane.projectPntToSurf(pnt, uv, &dist) && dist <= m_tol;
  }

  bool projectPnts(Arr<double[2]>* uvs) const {
    for (int i = 0, n = m_edge.numPnts(); i < n; ++i) {
      XYZ pnt;
      m_face->evaluate(m_edge.getPnt(i)[m_side], pnt);
      if (!projectToPlane(pnt, uvs->extend())) return false;
    }
    return true;
  }

  Owner<GCurve> makeLine(Arr<double[2]> const& pnts) const {
    Owner<GLine> line(new GLine(/*bounded=*/true, m_start, m_end));
    for (double const(&uv)[2] : pnts) {
      XYZ pnt;
      m_plane.evaluate(uv, pnt);
      if (line->pntLineDist(pnt) > m_tol) return nullptr;
    }
    return line;
  }

  // Few points may lie on a circle by chance. The edge's places between them then must too.
  bool areMiddlesOnCircle(UV const& centre, double radius) const {
    int const n = m_edge.numPnts();
    if (n >= ENOUGH_PNTS) return true;
    for (int k = 1; k < n; ++k) {
      XYZ pnt;
      UV uv;
      if (m_edge.evalxyz((2.0 * k - 1) / (2 * n - 2), m_face, pnt, /*d1=*/nullptr, /*d2=*/nullptr) ||
          !projectToPlane(pnt, uv) || std::abs(vecDist2d(uv, centre) - radius) > m_tol) {
        return false;
      }
    }
    return true;
  }

  Owner<GCurve> makeArc(UV const& centreUV, double radius) const {
    XYZ centre;
    m_plane.evaluate(centreUV, centre);
    XYZ toStart = m_start - centre, tangent = m_startDir;
    if (toStart.unit() || tangent.unit()) return nullptr;
    if (m_isOnPlane) {
      // The tangent comes from the other face, maybe, or from a coarse run of points: keep its sense alone.
      XYZ inPlane;
      vecCross(m_normal, toStart, inPlane);
      double const along = vecDot(inPlane, tangent);
      if (std::abs(along) >= TENTH_DEGREE && !inPlane.unit()) tangent = along > 0 ? inPlane : -inPlane;
    }
    Owner<GCurve> arc;
    if (makeArcAlongEdge(m_edge, m_face, centre, toStart, tangent, radius, &arc)) return nullptr;
    return arc;
  }

  Edge const& m_edge;
  int m_side;
  double m_tol;
  Face const* m_face;
  XYZ m_start, m_startDir, m_end;
  XYZ m_normal;
  bool m_isOnPlane = false;  // by the surface of a face
  Plane m_plane;
};

}

GCurve* fitLineOrArcToEdge(Edge const* edge, int side, bool tight) {
  if (edge->numPnts() == 2) return makeChord(*edge, side).release();
  return FlatEdge(*edge, side, tight ? DOUBLE_EPS : TessEpsCntrl().getVertexEps()).makeLineOrArc().release();
}

namespace {

// The edge as a function of the parameter along a face's loop.
class EdgeApproximatorHelper : public SplineApproximatorHelper {
 public:
  EdgeApproximatorHelper(Edge const* edge, Face const* face) : m_pEdge(edge), m_pFace(face) {}

  Err evaluateFcn(double t, double* pnt, double* deriv) override {
    return m_pEdge->evalxyz(t, m_pFace, pnt, deriv, /*d2=*/nullptr) ? ERR_FAILURE : ERR_SUCCESS;
  }

  // The stored points, but few where the edge runs evenly.
  void setInitParamSet() {
    int const n = m_pEdge->numPnts(), side = m_pFace == m_pEdge->getFace(1) ? 1 : 0;
    m_InitParamSet.clear();
    for (int i = 0; i < n; ++i) m_InitParamSet.append(static_cast<double>(i) / (n - 1));
    if (!m_pEdge->getFace(side)) return;
    Arr<XYZ> tangents;
    Arr<double> curvatures;
    for (double const t : m_InitParamSet) {
      XYZ tangent;
      double curvature = 0;
      if (evaluateFcn(t, /*pnt=*/nullptr, tangent) || tangent.unit()) return;
      if (m_pEdge->computeGeodesicCurvature(side, m_pEdge->runsWithLoop(side) ? t : 1 - t, &curvature)) return;
      tangents.append(tangent);
      curvatures.append(m_pEdge->isFlipped() ? curvature : -curvature);
    }
    (void)reduceInitParamSet(tangents, curvatures);  // the full list serves as well
  }

 private:
  Edge const* m_pEdge;
  Face const* m_pFace;
};

}

GCurve* approximateEdgeByHermiteSpline(Edge const* edge, int side) {
  EdgeApproximatorHelper helper(edge, edge->getFace(side));
  helper.setInitParamSet();
  Owner<GHermiteSpline> spline(new GHermiteSpline);
  spline->boundCurve(0, 1);
  if (spline->approximateFcn(helper)) return nullptr;
  Owner<GLine> line = spline->convertToLine();
  return line ? static_cast<GCurve*>(line.release()) : spline.release();
}
