// Sections of ruled surfaces with planes that have no closed form.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/faceSurface/IntersectFaceWithSurface.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "RuledSurf";

namespace {

// A side of the parameter box: one coordinate is fixed, the other runs through the box.
struct BoxSide {
  int fixedIndex;
  double value;
  double range[2];
};

void getProfileEnd(RuledSurf const& surface, int profile, int end, double* pnt) {
  if (GCurve const* const curve = surface.getProfileCurve(profile)) {
    curve->getEnd(end, pnt);
  } else {
    (void)surface.getProfilePoint(profile, pnt);
  }
}

// Sides that are one point in space bound nothing. `end`: the first ruling or profile, or the second.
bool isDegenerateSide(RuledSurf const& surface, BoxSide const& side, int end, double vertexEps) {
  if (side.fixedIndex == 1) {
    GCurve const* const profile = surface.getProfileCurve(end);
    return !profile || profile->isDegenerate(DOUBLE_EPS);
  }
  XYZ ends[2];
  for (int i = 0; i < 2; ++i) getProfileEnd(surface, i, end, ends[i]);
  return vecDist(ends[0], ends[1]) < vertexEps;
}

// Whether the isoline at that v is an arc.
Err isProfileSideArc(RuledSurf const& surface, double v, bool* isArc) {
  GCurve const* const profiles[2] = {surface.getProfileCurve(0), surface.getProfileCurve(1)};
  bool areArcs[2];
  for (int i = 0; i < 2; ++i) areArcs[i] = profiles[i] && profiles[i]->curveType() == GCT_ARC;
  *isArc = (areArcs[0] && (v == 0 || !profiles[1])) || (areArcs[1] && (v == 1 || !profiles[0]));
  if (*isArc || !areArcs[0] || !areArcs[1]) return ERR_SUCCESS;

  XYZ normals[2];
  for (int i = 0; i < 2; ++i) {
    if (!profiles[i]->isKindOf(GArc::s_GetARunTimeClass()))
      return A_FAIL(ERR_FAILURE, 5, "Inconsistency between curveType() and downcast().");
    static_cast<GArc const*>(profiles[i])->getVecs(nullptr, nullptr, normals[i], nullptr);
  }
  RuledSurf::RuledSurfGeomType const type = surface.getGeomType();
  *isArc = vecsAreParallel(normals[0], normals[1]) &&
           (type == RuledSurf::RuledSurfCylinder || type == RuledSurf::RuledSurfCone);
  return ERR_SUCCESS;
}

Err addSide(RuledSurf const& surface, BoxSide const& side, int end, TessEpsCntrl const& tols, Geometry& geometry,
            Face* face, EdgeLoop* loop) {
  int numPnts;
  if (surface.getNumTessPntsForIsoline(TessellationTols(tols, tols.getTessAngleTol()), side.fixedIndex, side.value,
                                       side.range, &numPnts)) {
    return ERR_FAILURE;
  }
  bool isArc = false;
  if (side.fixedIndex == 1 && isProfileSideArc(surface, side.value, &isArc)) return ERR_FAILURE;
  if (isDegenerateSide(surface, side, end, tols.getVertexEps())) return ERR_SUCCESS;

  // The first ruling and the second profile are followed backwards.
  auto* const edge =
      new Edge(&geometry, /*hist=*/nullptr, face, /*face1=*/nullptr, /*flip=*/side.fixedIndex == end, isArc);
  Arr<EdgePnt> pnts(numPnts);
  for (int i = 0; i < numPnts; ++i) {
    pnts[i][0][side.fixedIndex] = side.value;
    pnts[i][0][1 - side.fixedIndex] = side.range[0] + i / (numPnts - 1.0) * (side.range[1] - side.range[0]);
  }
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  edge->set3DArc(isArc);
  loop->append(edge, /*updateEnvelopes=*/true);
  return ERR_SUCCESS;
}

Err makeSectionCurve(FaceSurfXSeg const& xSeg, Plane const& plane, Owner<GCurve>* curve) {
  Arr<XYZ> pnts;
  for (EdgePnt const& pnt : xSeg.m_edgePnts) plane.evaluate(pnt[1], pnts.extend());
  Owner<GHermiteSpline> spline(new GHermiteSpline(pnts, /*startTangent=*/nullptr, /*endTangent=*/nullptr,
                                                  /*periodic=*/false));
  if (!spline->isConstructed()) return A_FAIL(ERR_FAILURE, 5, "Cannot create a Hermite spline.");
  if (spline->compute(/*startDeriv=*/nullptr, /*endDeriv=*/nullptr)) return ERR_FAILURE;
  *curve = std::move(spline);
  return ERR_SUCCESS;
}

Err intersectBoxWithPlane(RuledSurf const& surface, double const (*corners)[2], Plane const& plane,
                          OwnerArr<GCurve>* curves) {
  TessEpsCntrl const tols;
  Geometry geometry(tols);
  // The loop runs counter-clockwise in the parameter plane, so the normal of the face has to be Su x Sv.
  auto* const face = new Face(/*hist=*/nullptr, surface.copy(/*copyEnvelope=*/false).release(), &geometry,
                              /*normalFlipped=*/!surface.getOrientFlag());
  EdgeLoop* const loop = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  for (int s = 0; s < 4; ++s) {
    int const fixed = s % 2, end = s / 2;
    BoxSide const side{fixed, corners[end][fixed], {corners[0][1 - fixed], corners[1][1 - fixed]}};
    if (Err const err = addSide(surface, side, end, tols, geometry, face, loop)) return err;
  }

  Arr<FaceSurfXSeg> xSegs;
  if (intersectFaceWithSurface(*face, plane, tols, &xSegs)) return ERR_FAILURE;
  for (FaceSurfXSeg const& xSeg : xSegs) {
    if (xSeg.m_edgePnts.size() < 2) {
      A_WARN(5, "Too few intersection points.");
      continue;
    }
    Owner<GCurve> curve;
    if (Err const err = makeSectionCurve(xSeg, plane, &curve)) return err;
    curves->append(std::move(curve));
  }
  return ERR_SUCCESS;
}

// Whether the first ruling is the last one too.
bool isClosed(RuledSurf const& surface, double const (*corners)[2]) {
  for (int end : {0, 1}) {
    XYZ first, last;
    surface.evaluate(UV(corners[0][0], corners[end][1]), first);
    surface.evaluate(UV(corners[1][0], corners[end][1]), last);
    if (vecDist(first, last) > TessEpsCntrl().getVertexEps()) return false;
  }
  return true;
}

}

Err RuledSurf::intersectFaceWithPlane(Plane const& plane, OwnerArr<GCurve>* curves) const {
  double corners[2][2];
  if (getWorkingCorners(corners)) return ERR_FAILURE;
  if (Err const err = intersectBoxWithPlane(*this, corners, plane, curves)) return err;
  if (!curves->empty() || !isClosed(*this, corners)) return ERR_SUCCESS;

  // All around, the section ends where it begins. It has to be followed in two halves.
  double const middle = (corners[0][0] + corners[1][0]) / 2;
  double const halves[2][2][2] = {{{corners[0][0], corners[0][1]}, {middle, corners[1][1]}},
                                  {{middle, corners[0][1]}, {corners[1][0], corners[1][1]}}};
  for (auto const& half : halves)
    if (Err const err = intersectBoxWithPlane(*this, half, plane, curves)) return err;
  return ERR_SUCCESS;
}
