#include "topology/edges/EdgeToCurve.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/compare/CurveComparison.h"
#include "intersection/SurfaceQueries.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/edges/ExactEdgeCurves.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "Edge";

namespace {

int chooseSimplerSide(Edge const& edge) {
  Face const *const face0 = edge.getFace(0), *const face1 = edge.getFace(1);
  if (!face0 || !face1) return face1 ? 1 : 0;
  Surface const *const surface0 = face0->getSurface(), *const surface1 = face1->getSurface();
  if (!surface0 || !surface1) return A_FAIL(1, 8, "Null surface.");
  int side = 1;
  return chooseSimplerSurface(surface0, surface1, &side) ? 1 : side;
}

}

Owner<GCurve> Edge::convertToCrv(Face const* faceForDir, bool simpleCurvesOnly, bool tightFitTol, bool orientAlongEdge,
                                 bool noLineOrArcFit, int* side) const {
  if (side) *side = 0;
  if (faceForDir && orientAlongEdge) A_WARN(8, "Incompatible params: will orient along topo dir for pFaceForDir");
  auto const convert = [&](int s, int lineOnFace) {
    return Owner<GCurve>(convertEdgeToCrv(this, s, lineOnFace, simpleCurvesOnly, tightFitTol, noLineOrArcFit));
  };

  Owner<GCurve> curve;
  int curveSide = 0;
  for (int s : {0, 1}) {
    if (!m_face[s] || !lineOnFace(s)) continue;
    curveSide = s;
    curve = convert(s, /*lineOnFace=*/1);
    break;
  }
  if (!curve) {
    if (!m_face[0] && !m_face[1]) return A_FAIL(nullptr, 5, "Edge has no faces.");
    curveSide = chooseSimplerSide(*this);
    curve = convert(curveSide, /*lineOnFace=*/0);
    if (!curve) return nullptr;
  }

  if (!faceForDir) {
    if (orientAlongEdge && !runsWithLoop(curveSide)) curve->flip();
  } else if (faceForDir != m_face[curveSide]) {
    curveSide = 1 - curveSide;
    if (faceForDir != m_face[curveSide]) return A_FAIL(nullptr, 5, "Invalid input for Edge::convertToCrv");
    curve->flip();
  }
  if (side) *side = curveSide;
  curve->setFlag(GF_CUT_MARK, isFlagSet(GF_CUT_MARK));
  return curve;
}

namespace {

// The curve that a ruled surface has at the height v, over its whole width. Empty: it is no copy of a profile, or none
// that may be used.
Owner<GCurve> copyProfileAt(RuledSurf const& surface, double v, bool simpleCurvesOnly) {
  GCurve const *const first = surface.getProfileCurve(0), *const second = surface.getProfileCurve(1);
  GCurve const* profile = nullptr;
  XYZ shift;
  if (almostEqual(v, 0)) {
    profile = first;
  } else if (almostEqual(v, 1)) {
    profile = second;
  } else if (first && second) {
    bool areParallel = false;
    if (curvesAreParallel(first, second, &areParallel, shift, /*bounded=*/true) || !areParallel) return nullptr;
    profile = first;
    shift = shift * v;
  }
  if (!profile || !profile->isBound()) return nullptr;
  int const type = profile->curveType();
  if (simpleCurvesOnly && type != GCT_LINE && type != GCT_ARC && type != GCT_ELLIPSE) return nullptr;
  Owner<GCurve> copy = profile->copy();
  if (!copy) return A_FAIL(nullptr, 5, "Cannot copy curve; trying next side of edge.");
  if (!shift.isZero() && copy->move(shift)) return nullptr;
  return copy;
}

// An edge along a profile of a ruled surface, on either side, is a piece of that profile. ERR_NOT_APPLICABLE: it is none.
Err makeProfilePiece(Edge const& edge, int side, bool simpleCurvesOnly, Owner<GCurve>* curve) {
  for (int i : {0, 1}) {
    Face const* const face = edge.getFace(i);
    if (!face) continue;
    Surface const* const surface = face->getSurface();
    if (!surface) return A_FAIL(ERR_FAILURE, 5, "Null surface.");
    int fixedIndex = 0;
    double v = 0;
    if (surface->surfaceType() != SURF_TYPE_RULEDSURF || !edgeIsIsoparametric(&edge, i, &fixedIndex, &v, DOUBLE_EPS) ||
        fixedIndex != 1) {
      continue;
    }
    Owner<GCurve> piece = copyProfileAt(static_cast<RuledSurf const&>(*surface), v, simpleCurvesOnly);
    if (!piece) continue;
    double const first = edge.m_first[i][0], last = edge.m_last[i][0];
    piece->boundCurve(piece->rawParam(std::min(first, last)), piece->rawParam(std::max(first, last)));
    if (edge.runsWithLoop(side) == (first > last)) piece->flip();
    *curve = std::move(piece);
    return ERR_SUCCESS;
  }
  return ERR_NOT_APPLICABLE;
}

}

GCurve* convertEdgeToCrv(Edge const* edge, int side, int lineOnFace, bool simpleCurvesOnly, bool tightFitTol,
                         bool noLineOrArcFit) {
  if (!edge || side < 0 || side > 1) return A_FAIL(nullptr, 5, "Invalid input for convertEdgeToCrv");
  Face const* const face = edge->getFace(side);
  if (!face || !face->getSurface()) return A_FAIL(nullptr, 5, "Null face or surface.");

  Owner<GCurve> curve;
  Err err = makeExactEdgeCurve(*edge, side, lineOnFace, &curve);
  if (err == ERR_NOT_APPLICABLE) err = makeProfilePiece(*edge, side, simpleCurvesOnly, &curve);
  if (err != ERR_NOT_APPLICABLE) return curve.release();
  GCurve* const fitted = noLineOrArcFit ? nullptr : fitLineOrArcToEdge(edge, side, tightFitTol);
  return fitted || simpleCurvesOnly ? fitted : approximateEdgeByHermiteSpline(edge, side);
}
