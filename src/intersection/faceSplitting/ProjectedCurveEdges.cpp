/*
 * Trims each projected curve to the part between its outermost crossings, makes an edge of each
 * stretch inside the face and marks on the shared vertices where edges end or have to be split.
 * findIntersections hands the curves in order to one IntersectionFinder, whose addCurve collects
 * the crossings, bounds the curve, makes its edges and then crosses it with the curves that came
 * before. The finder keeps those earlier curves with their stretches, so a pair is looked at once,
 * when its second curve arrives. Curves are bounded in place, so the caller's own objects end up
 * shortened.
 */
#include "intersection/faceSplitting/ProjectedCurveEdges.h"

#include <vector>

#include "basalt/diagnostics/Reports.h"
#include "basalt/system/AProgressCtrl.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/faceSplitting/SplitFaceWithCurvesEdgeHistGenerator.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "SplitFaceWithCurves";

namespace {

// Counted over all curves of one run, not for each curve.
constexpr int MAX_EDGES = 199999;

// The part of a curve that an edge covers.
struct Stretch {
  Edge* m_edge;
  double m_start, m_end;

  // A stretch from 2 to 6 maps curve parameter 3 to (3 - 2) / (6 - 2) = 0.25. The stretch must
  // have a length, which addStretchToVertex checks first.
  double getEdgeParam(double curveParam) const { return (curveParam - m_start) / (m_end - m_start); }
};

struct CurveWithEdges {
  GCurve const* m_curve;
  std::vector<Stretch> m_stretches;  // in the order of their parameters
};

class IntersectionFinder {
 public:
  IntersectionFinder(CurvesOfEdges const& curvesOfEdges, Geometry* geom, VerticesOnFace& vertices,
                     SplitFaceWithCurvesEdgeHistGenerator const* histGenerator,
                     ProjectedCurveIntersectionRefiner const* refiner)
      : m_curvesOfEdges(curvesOfEdges),
        m_geom(geom),
        m_face(vertices.getFace()),
        m_vertices(vertices),
        m_histGenerator(histGenerator),
        m_refiner(refiner) {}

  Err addCurve(GCurve* curve, int curveIdx) {
    if (!curve->isBound()) return A_FAIL(ERR_FAILURE, 5, "Null or unbounded splitting curve.");
    ProjectedCurveCrossings crossings;
    // Both steps need the curve as it came in: bounding it earlier could move its ends before they
    // were tested against the face.
    if (intersectCurveWithFaceEdges(curve, m_curvesOfEdges, m_vertices, m_refiner, &crossings) ||
        addEndsInsideFace(curve, &crossings))
      return ERR_FAILURE;
    // One crossing or none leaves no stretch between two places. Vertices recorded so far stay.
    if (crossings.get().size() < 2) return ERR_SUCCESS;
    double const* const range = crossings.getRange();
    if (range[1] - range[0] < DOUBLE_EPS) return ERR_SUCCESS;
    curve->boundCurve(range);

    // The entry must exist before makeEdges, which adds its stretches to the last one. It is
    // dropped again if no part of the curve gave an edge.
    m_curves.push_back({curve, {}});
    if (makeEdges(curve, curveIdx, crossings.get())) return ERR_FAILURE;
    if (!m_curves.back().m_stretches.empty()) return intersectCurveWithPreviousSplittingEdges();
    m_curves.pop_back();
    return ERR_SUCCESS;
  }

 private:
  Err addEndsInsideFace(GCurve const* curve, ProjectedCurveCrossings* crossings) {
    XYZ ends[2];
    curve->getEnds(ends[0], ends[1]);
    PntWithinState states[2];
    for (int end : {0, 1}) {
      if (m_face->pntxyzWithinFace(ends[end], m_vertices.getTols(), &states[end]))
        return A_FAIL(ERR_FAILURE, 5, "pntxyzWithinFace failed in findIntersections.");
    }
    for (int end : {0, 1}) {
      if (states[end] == PNT_INSIDE && addVertexAtEndOfCurve(curve, end, m_vertices, crossings)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  // Edges

  Err makeEdges(GCurve const* curve, int curveIdx, std::vector<ProjectedCurveCrossings::Crossing> const& crossings) {
    std::vector<Stretch>& stretches = m_curves.back().m_stretches;
    for (size_t i = 0; i + 1 < crossings.size(); ++i) {
      auto const &start = crossings[i], &end = crossings[i + 1];
      XYZ middle;
      // No boundary crossing was found between two neighbours, so the middle speaks for the whole
      // stretch. With crossings at 1, 4, 6 and 9 and a notch in the face from 4 to 6, the middles
      // 2.5 and 7.5 give edges and 5 gives none.
      curve->evaluate(/*normalized=*/false, (start.param + end.param) * 0.5, middle);
      PntWithinState state;
      if (m_face->pntxyzWithinFace(middle, m_vertices.getTols(), &state))
        return A_FAIL(ERR_FAILURE, 5, "Face::pntxyzWithinFace failed in findIntersections.");
      if (state != PNT_INSIDE) continue;

      // Numbered by the edges already made, so a gap leaves no hole: with the notch above, the
      // edge from 6 to 9 gets index 1.
      EdgeHist const hist = makeHist(curveIdx, static_cast<int>(stretches.size()));
      bool const isArc = curve->curveType() == GCT_ARC;
      auto* const edge = new Edge(m_geom, &hist, m_face, m_face, /*flip=*/false, isArc);
      if (++m_numEdges > MAX_EDGES)
        return A_FAIL(ERR_FAILURE, 5, "Too many intersection edges: aborting roof construction.");
      // Of four crossings, i = 0 gets the parameters of the first vertex and i = 2 those of the
      // last; ends in between keep what the projection gives. The pointers lead into the array of
      // the vertices and hold only until a vertex is added.
      UV const* const firstUV = i == 0 ? &m_vertices.getUV(start.vertexIdx) : nullptr;
      UV const* const lastUV = i + 2 == crossings.size() ? &m_vertices.getUV(end.vertexIdx) : nullptr;
      if (setEdgePnts(edge, curve, start.param, end.param, firstUV, lastUV)) return ERR_FAILURE;
      edge->set3DArc(isArc);
      stretches.push_back({edge, start.param, end.param});
      if (m_vertices.addPntOnInnerEdge(start.vertexIdx, edge, 0) ||
          m_vertices.addPntOnInnerEdge(end.vertexIdx, edge, 1))
        return A_FAIL(ERR_FAILURE, 5, "addPntOnEdge failed in findIntersections.");
    }
    return ERR_SUCCESS;
  }

  EdgeHist makeHist(int curveIdx, int edgeIdx) const {
    EdgeHist hist;
    if (m_histGenerator) {
      // Zero means success. A failed generator doesn't stop the split; the edge then gets the
      // default key.
      if (!m_histGenerator->generateEdgeHist(curveIdx, edgeIdx, &hist)) return hist;
      A_WARN(5, "Edge history generator failed; using default history.");
    }
    return EdgeHist(SplitWithCurvesEdge, curveIdx, edgeIdx, -1);
  }

  // The ends of the whole curve are those of its vertices, if given.
  Err setEdgePnts(Edge* edge, GCurve const* curve, double start, double end, UV const* firstUV,
                  UV const* lastUV) const {
    double const range[2] = {start, end};
    Arr<double[2]> uvs;
    if (m_face->getSurface()->projectCurve(curve, range, /*dir=*/nullptr, m_vertices.getTols(), &uvs))
      return A_FAIL(ERR_FAILURE, 5, "projectCurve failed in findIntersections.");
    if (uvs.size() < 2) return A_FAIL(ERR_FAILURE, 5, "Too few uv values.");
    Arr<EdgePnt> pnts;
    for (double const* uv : uvs) pnts.append(EdgePnt(uv, uv));
    if (firstUV) pnts.front() = EdgePnt(*firstUV, *firstUV);
    if (lastUV) pnts.back() = EdgePnt(*lastUV, *lastUV);
    edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
    return ERR_SUCCESS;
  }

  // Crossings of two splitting curves

  Err intersectCurveWithPreviousSplittingEdges() {
    CurveWithEdges const& current = m_curves.back();
    // Stops before the current curve, so crossings of a curve with itself aren't looked for.
    for (size_t i = 0; i + 1 < m_curves.size(); ++i) {
      CurveWithEdges const& previous = m_curves[i];
      CurveCurveCrossings found;
      if (intersectAndRefineCurves(previous.m_curve, current.m_curve, m_refiner,
                                   "intersectCurveWithPreviousSplittingEdges", &found))
        return ERR_FAILURE;
      for (int k = 0; k < found.points.size(); ++k) {
        if (addCrossing(current, found.params2[k], previous, found.params1[k], found.points[k])) return ERR_FAILURE;
      }
    }
    return ERR_SUCCESS;
  }

  // Nothing happens where one of the curves runs outside of the face.
  Err addCrossing(CurveWithEdges const& current, double currentParam, CurveWithEdges const& previous,
                  double previousParam, XYZ const& pnt) {
    Stretch const *currentStretches[2], *previousStretches[2];
    if (findStretches(current, currentParam, currentStretches) ||
        findStretches(previous, previousParam, previousStretches))
      return ERR_FAILURE;
    // The bounds of a curve also span its gaps outside the face, so a crossing may lie on no
    // stretch. It is dropped before a vertex is made for it.
    if (!currentStretches[0] || !previousStretches[0]) return ERR_SUCCESS;
    int vertexIdx;
    if (m_vertices.findOrAdd(pnt, &vertexIdx))
      return A_FAIL(ERR_FAILURE, 5, "projectPntToSurf failed in intersectCurveWithPreviousSplittingEdges.");
    for (Stretch const* currentStretch : currentStretches) {
      for (Stretch const* previousStretch : previousStretches) {
        if (!currentStretch || !previousStretch) continue;
        if (addStretchToVertex(*currentStretch, currentParam, vertexIdx) ||
            addStretchToVertex(*previousStretch, previousParam, vertexIdx))
          return ERR_FAILURE;
      }
    }
    return ERR_SUCCESS;
  }

  // Two where one edge ends and the next begins. What isn't found is null.
  Err findStretches(CurveWithEdges const& curve, double param, Stretch const* (&found)[2]) const {
    double const tol = getParamTol(curve.m_curve, param);
    int numFound = 0;
    found[0] = found[1] = nullptr;
    for (Stretch const& stretch : curve.m_stretches) {
      // With tolerance 0.01, parameter 4.005 lies both on a stretch from 1 to 4 and on one from 4
      // to 9, so both edges are recorded at their joint.
      if (param < stretch.m_start - tol || param > stretch.m_end + tol) continue;
      if (numFound == 2) return A_FAIL(ERR_FAILURE, 5, "More than two adjacent edges on a splitting curve?");
      found[numFound++] = &stretch;
    }
    return ERR_SUCCESS;
  }

  double getParamTol(GCurve const* curve, double param) const {
    double const eps = m_vertices.getVertexEps();
    // The raw parameter of a line is taken as a length, so the tolerance serves unchanged.
    if (curve->curveType() == GCT_LINE) return eps;
    XYZ derivative;
    curve->evaluate(/*normalized=*/false, param, /*P=*/nullptr, derivative);
    double const speed = derivative.length();
    // Dividing by the speed turns a length into a parameter step: at speed 5, a tolerance of 0.01
    // becomes 0.002.
    if (speed >= DOUBLE_EPS) return eps / speed;
    return A_FAIL(eps, 5, "Singular point of projected splitting curve; result may be incorrect.");
  }

  Err addStretchToVertex(Stretch const& stretch, double param, int vertexIdx) {
    if (stretch.m_end - stretch.m_start <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Degenerate edge.");
    // The edge parameter may fall slightly outside 0 to 1, since findStretches allows a tolerance:
    // 4.005 on a stretch from 1 to 4 gives about 1.0017.
    if (m_vertices.addPntOnInnerEdge(vertexIdx, stretch.m_edge, stretch.getEdgeParam(param)))
      return A_FAIL(ERR_FAILURE, 5, "addPntOnEdge failed in intersectCurveWithPreviousSplittingEdges.");
    return ERR_SUCCESS;
  }

  CurvesOfEdges const& m_curvesOfEdges;
  Geometry* const m_geom;
  Face* const m_face;
  VerticesOnFace& m_vertices;
  SplitFaceWithCurvesEdgeHistGenerator const* const m_histGenerator;
  ProjectedCurveIntersectionRefiner const* const m_refiner;
  std::vector<CurveWithEdges> m_curves;  // those that have edges
  int m_numEdges = 0;
};

}

Err findIntersections(OwnerArr<GCurve> const& projectedCurves, CurvesOfEdges const& curvesOfEdges, Geometry* geom,
                      VerticesOnFace& vertices, SplitFaceWithCurvesEdgeHistGenerator const* histGenerator,
                      ProjectedCurveIntersectionRefiner const* refiner, AProgressCtrl* progress) {
  IntersectionFinder finder(curvesOfEdges, geom, vertices, histGenerator, refiner);
  int const numCurves = projectedCurves.size();
  if (progress) {
    // Curve i is crossed with up to i earlier ones, so the work grows with the square: for 10
    // curves the range is 100, and it stands at 25 before the curve with index 5.
    progress->setRange(0, numCurves * numCurves);
    progress->setPos(0);
  }
  for (int i = 0; i < numCurves; ++i) {
    if (progress) {
      progress->setPos(i * i);
      // Asked between curves, so a curve once begun is finished first.
      if (progress->shouldStop()) return ERR_STOPPED;
    }
    if (finder.addCurve(projectedCurves[i], i)) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}
