/*
 * Gives a bent edge its points in one of two ways. Where the edge has two faces that are not
 * tangent, its ends are mapped and the two bent surfaces are intersected between them; otherwise
 * the edge's curve is bent, tessellated and projected onto each bent surface present. In both ways
 * BentSurfaceProjector turns bent points into surface parameters. The bent faces must be attached
 * with their surfaces first, as setBentEdgePnts reads them from the new edge.
 */
#include "solids/bending/BentEdgePnts.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/SplineApproximatorHelper.h"
#include "solids/bending/GeometryBender.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "GeometryBending";

// The output is set to false at the start, so a failure leaves it defined. Side and end must be 0
// or 1; for an edge of 5 points, end 1 reads point 4.
Err isEdgePntSingular(Edge const* edge, int side, int end, bool* isSingular) {
  if (isSingular) *isSingular = false;
  if (!edge || (side != 0 && side != 1) || (end != 0 && end != 1) || !isSingular)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for isEdgePntSingular.");
  Face const* const face = edge->getFace(side);
  if (!face || !face->getSurface()) return A_FAIL(ERR_FAILURE, 5, "Null face or surface.");
  EdgePnt const& pnt = edge->getPnt(end == 0 ? 0 : edge->numPnts() - 1);
  *isSingular = face->getSurface()->isSingularPoint(pnt[side]);
  return ERR_SUCCESS;
}

namespace {

// The bent points of an edge, over its parameter from 0 to 1.
class OneSidedBentEdgeHelper : public SplineApproximatorHelper {
 public:
  OneSidedBentEdgeHelper(GeometryBender const& bender, Edge const& edge) : m_bender(bender), m_edge(edge) {
    m_InitParamSet.append(0.0);
    m_InitParamSet.append(1.0);
  }

  Err evaluateFcn(double t, double* pnt, double* deriv) override {
    XYZ source, sourceDeriv;
    if (m_edge.evalxyz(t, source, deriv ? &sourceDeriv.x : nullptr, /*d2=*/nullptr)) return ERR_FAILURE;
    return m_bender.mapPointAndVector(source, sourceDeriv, pnt, deriv) ? ERR_FAILURE : ERR_SUCCESS;
  }

 private:
  GeometryBender const& m_bender;
  Edge const& m_edge;
};

// Finds points of a bent edge on the bent surface of one side.
class BentSurfaceProjector {
 public:
  BentSurfaceProjector(GeometryBender const& bender, Edge const& srcEdge, int side, Surface const& bentSurf)
      : m_eps(bender.getTessEpsCntrl().getVertexEps()), m_srcEdge(srcEdge), m_side(side), m_bentSurf(bentSurf) {}

  // srcEnd: the end of the source edge that the point belongs to, -1 for neither. The search starts from the guess, if any.
  Err project(XYZ const& pnt, int srcEnd, double const* guess, double* uv) const {
    double dist = 0;
    Err const err =
        guess ? m_bentSurf.projectPntToSurfwGuess(pnt, uv, &dist, guess) : m_bentSurf.projectPntToSurf(pnt, uv, &dist);
    if (err == ERR_SINGULAR) return judgeSingularPoint(srcEnd);
    if (err) return ERR_FAILURE;
    // A bent point must lie closer to the bent surface than the vertex tolerance; at that distance
    // or more, edge and surface do not match.
    if (dist >= m_eps) return A_FAIL(ERR_FAILURE, 5, "Expected point to lie on surface.");
    return ERR_SUCCESS;
  }

 private:
  // Does not return success. A point that was singular before bending gives ERR_FAILURE; one that
  // became singular, or an inner point with srcEnd -1, gives ERR_SINGULAR, which the callers pass
  // on.
  Err judgeSingularPoint(int srcEnd) const {
    bool wasSingular = false;
    if (srcEnd >= 0 && isEdgePntSingular(&m_srcEdge, m_side, srcEnd, &wasSingular)) return ERR_FAILURE;
    if (wasSingular) return A_FAIL(ERR_FAILURE, 5, "Not yet handled: bending a singular point.");
    return ERR_SINGULAR;
  }

  double m_eps;
  Edge const& m_srcEdge;
  int m_side;
  Surface const& m_bentSurf;
};

// Where two surfaces cross

Err traceEdgePnts(GeometryBender const& bender, Edge const& srcEdge, Surface const* const bentSurfs[2],
                  Edge& bentEdge) {
  // Two planes meet in one line; other surfaces need a direction in which to start.
  bool const needDir = bentSurfs[0]->surfaceType() != SURF_TYPE_PLANE || bentSurfs[1]->surfaceType() != SURF_TYPE_PLANE;
  EdgePnt ends[2];
  UV startDirs[2];
  for (int end : {0, 1}) {
    // The trace gets its direction at end 0 alone. The loop variable also serves as the edge
    // parameter, 0 at the start and 1 at the end.
    bool const withDir = needDir && end == 0;
    XYZ pnt, dir, bentPnt, bentDir;
    if (srcEdge.evalxyz(end, pnt, withDir ? &dir.x : nullptr, /*d2=*/nullptr)) return ERR_FAILURE;
    if (withDir && dir.unit()) return A_FAIL(ERR_FAILURE, 5, "Singular point at start of edge.");
    if (bender.mapPointAndVector(pnt, dir, bentPnt, withDir ? &bentDir.x : nullptr)) return ERR_FAILURE;
    for (int side : {0, 1}) {
      BentSurfaceProjector const projector(bender, srcEdge, side, *bentSurfs[side]);
      if (Err const err = projector.project(bentPnt, end, /*guess=*/nullptr, ends[end][side])) return err;
      if (withDir && bentSurfs[side]->projectVec(ends[end][side], bentDir, startDirs[side])) return ERR_FAILURE;
    }
  }
  if (bentEdge.setEdgePntsByIntersectingFaces(bender.getTessEpsCntrl(), ends[0], ends[1], needDir ? startDirs : nullptr,
                                              /*updateEnvelopes=*/false))
    return ERR_FAILURE;
  bentEdge.set3DArc(false);  // also where the trace found an arc
  return ERR_SUCCESS;
}

// At a free border, and where faces are tangent: there an intersection has no clear course

Err bendEdgeCurve(GeometryBender const& bender, Edge const& srcEdge, Owner<GCurve>& bentCurve) {
  // The curve is oriented along the edge because projectEdgePnts takes its first point for end 0
  // and its last for end 1.
  Owner<GCurve> const curve = srcEdge.convertToCrv(/*faceForDir=*/nullptr, /*simpleCurvesOnly=*/true,
                                                   /*tightFitTol=*/true, /*orientAlongEdge=*/true,
                                                   /*noLineOrArcFit=*/false);
  // No simple curve, or one that can't be bent, is no error yet: a spline is then fitted to the
  // edge's mapped points.
  if (curve && !bender.bendCurve(curve.get(), bentCurve) && bentCurve) return ERR_SUCCESS;

  OneSidedBentEdgeHelper helper(bender, srcEdge);
  Owner<GHermiteSpline> spline(new GHermiteSpline(/*tag=*/-1));
  Err evalErr = ERR_FAILURE;
  if (spline->approximateFcn(helper, &evalErr)) return evalErr == ERR_SINGULAR ? ERR_SINGULAR : ERR_FAILURE;
  bentCurve = std::move(spline);
  return ERR_SUCCESS;
}

// An arc stays one when it lies within a cross-section.
bool doesArcStayArc(GeometryBender const& bender, Edge const& srcEdge) {
  // Here the orientation is left open, as the test below accepts a normal in either sense.
  Owner<GCurve> const curve = srcEdge.convertToCrv(/*faceForDir=*/nullptr, /*simpleCurvesOnly=*/true,
                                                   /*tightFitTol=*/true, /*orientAlongEdge=*/false,
                                                   /*noLineOrArcFit=*/false);
  if (!curve || !curve->isKindOf(GArc::s_GetARunTimeClass()))
    return A_FAIL(false, 5, "Edge is marked as an arc, but Edge::convertToCrv did not return an arc.");
  XYZ normal;
  static_cast<GArc const&>(*curve).getVecs(/*x=*/nullptr, /*y=*/nullptr, normal, /*centre=*/nullptr);
  return vecsAreParallel(normal, bender.getGuideLine().getVec()) != 0;
}

// A straight edge along the guide line becomes an arc when the bending curve is one.
bool doesLineBecomeArc(GeometryBender const& bender, Edge const& srcEdge) {
  // Doubt counts as no: a failure is reported and returns false, so the edge is not marked as an
  // arc.
  static char const UNSURE[] = "Bent edge's 3D arc flag may be incorrectly set to false.";
  bool isParallel = false;
  if (bender.getTransporter()->isParallel(bender.getBendingCurve(), &isParallel)) return A_FAIL(false, 5, UNSURE);
  if (!isParallel) return false;
  XYZ ends[2];
  for (int end : {0, 1}) {
    if (srcEdge.evalxyz(end, ends[end], /*d1=*/nullptr, /*d2=*/nullptr)) return A_FAIL(false, 5, UNSURE);
  }
  XYZ const chord = ends[1] - ends[0];
  // A chord of no length has no direction to compare with the guide line.
  if (chord.length() < DOUBLE_EPS) return A_FAIL(false, 5, "Degenerate edge being bent.");
  return vecsAreParallel(chord, bender.getGuideLine().getVec()) != 0;
}

// A marked arc is judged by its plane alone. An unmarked edge must have exactly two points, so one
// with three is not marked in the result even when the bending curve is an arc.
bool isBentEdgeArc(GeometryBender const& bender, Edge const& srcEdge) {
  if (srcEdge.is3DArc()) return doesArcStayArc(bender, srcEdge);
  return srcEdge.numPnts() == 2 && bender.getBendingCurve()->curveType() == GCT_ARC &&
         doesLineBecomeArc(bender, srcEdge);
}

Err projectEdgePnts(GeometryBender const& bender, Edge const& srcEdge, Surface const* const bentSurfs[2],
                    Edge& bentEdge) {
  Owner<GCurve> bentCurve;
  if (Err const err = bendEdgeCurve(bender, srcEdge, bentCurve)) return err;
  Arr<double[3]> curvePnts;
  // Both sides use this one tessellation, so the two halves of each EdgePnt belong to the same 3D
  // point.
  if (tessellateCurve(bentCurve.get(), TessellationTols(bender.getTessEpsCntrl()), /*params=*/nullptr, &curvePnts))
    return ERR_FAILURE;
  int const numPnts = curvePnts.size();
  if (numPnts < 2) return A_FAIL(ERR_FAILURE, 5, "Too few tessellation points.");

  Arr<EdgePnt> pnts(numPnts);
  for (int side : {0, 1}) {
    if (!bentSurfs[side]) continue;
    BentSurfaceProjector const projector(bender, srcEdge, side, *bentSurfs[side]);
    for (int k = 0; k < numPnts; ++k) {
      // With 5 points, k = 0 gives end 0, k = 4 gives end 1, and 1 to 3 give -1, as they belong to
      // no end of the source.
      int const srcEnd = k == 0 ? 0 : k == numPnts - 1 ? 1 : -1;
      // Neighbours on the curve lie close together, so each search starts from the result before
      // it. The points must therefore be done in order; the first is searched without a guess.
      double const* const guess = k == 0 ? nullptr : pnts[k - 1][side];
      if (Err const err = projector.project(curvePnts[k], srcEnd, guess, pnts[k][side])) return err;
    }
  }
  bentEdge.setEdgePnts(pnts, /*updateEnvelopes=*/false);

  // Between two faces no edge is marked as an arc.
  bentEdge.set3DArc((!bentSurfs[0] || !bentSurfs[1]) && isBentEdgeArc(bender, srcEdge));
  return ERR_SUCCESS;
}

}

Err setBentEdgePnts(GeometryBender const* bender, Edge const* srcEdge, Edge* bentEdge) {
  if (!bender || !bender->constructedOk() || !srcEdge || !bentEdge)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for setBentEdgePnts.");
  // A null surface stands for a side without a face, as at a free border; at least one side must
  // have one.
  Surface const* bentSurfs[2] = {nullptr, nullptr};
  for (int side : {0, 1}) {
    Face const* const face = bentEdge->getFace(side);
    if (!face) continue;
    bentSurfs[side] = face->getSurface();
    if (!bentSurfs[side]) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Face has no surface.");
  }
  if (!bentSurfs[0] && !bentSurfs[1]) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bent edge has no faces.");
  // Tangency is asked of the source edge, since the bent one has yet to get its points. Faces
  // within a tenth of a degree count as tangent, and their edge is projected.
  bool const doFacesCross =
      bentSurfs[0] && bentSurfs[1] && !edgeFacesAreTangent(srcEdge, TENTH_DEGREE, /*ignoreOrientation=*/true);
  return doFacesCross ? traceEdgePnts(*bender, *srcEdge, bentSurfs, *bentEdge)
                      : projectEdgePnts(*bender, *srcEdge, bentSurfs, *bentEdge);
}
