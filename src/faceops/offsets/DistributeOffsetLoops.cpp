#include "faceops/offsets/DistributeOffsetLoops.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "curves/crossings/IntersectCurves.h"
#include "faceops/regions/SplitDisjointContours.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

// Where a curve lies

// By a few of its points; touching the boundary counts.
static Err curveReachesIntoFace(GCurve const& curve, Face const* face, bool* reaches) {
  *reaches = false;
  double const tol = TessEpsCntrl().getVertexEps();
  for (double t : {0.5, 0.25, 0.75, 0.125, 0.375, 0.625, 0.875}) {
    XYZ pnt;
    UV uv;
    curve.evaluate(/*normalized=*/true, t, pnt);
    PntWithinState state = PNT_OUTSIDE;
    if (face->projectPntToSurf(pnt, uv) || face->isPntWithinFace(uv, tol, &state)) return ERR_FAILURE;
    if (state == PNT_OUTSIDE) continue;
    *reaches = true;
    return ERR_SUCCESS;
  }
  return ERR_SUCCESS;
}

static Err loopReachesIntoFace(CurveLoop const& loop, Face const* face, bool* reaches) {
  *reaches = false;
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    if (curveReachesIntoFace(*curve, face, reaches)) return ERR_FAILURE;
    if (*reaches) return ERR_SUCCESS;
  }
  return ERR_SUCCESS;
}

bool curvePointOnFaceBoundary(GCurve const& curve, double t, Face const* face) {
  XYZ pnt;
  curve.evaluate(/*normalized=*/true, t, pnt);
  PntWithinState state = PNT_OUTSIDE;
  return !face->pntxyzWithinFace(pnt, TessEpsCntrl(), &state) && state == PNT_ON_BOUNDARY;
}

Err getFaceBoundaryCurves(Face const* face, OwnerArr<GCurve>* curves) {
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Owner<GCurve> curve = it.data()->convertToCrv(face, /*simpleCurvesOnly=*/false, /*tightFitTol=*/false,
                                                  /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
    if (!curve) return ERR_FAILURE;
    curves->append(std::move(curve));
  }
  return ERR_SUCCESS;
}

// Open loops cut back to the boundary

// Takes off what lies before the first crossing with the boundary (end 0), or behind the last (end 1).
static Err trimFreeEnd(GCurve* curve, int end, OwnerArr<GCurve> const& boundary) {
  double range[2] = {0, 1};
  bool found = false;
  double crossing = 1 - end;
  for (int i = 0; i < boundary.size(); ++i) {
    Arr<double> params;
    if (intersectCurves(curve, boundary[i], /*withinBounds1=*/true, /*withinBounds2=*/true, /*normalized1=*/true,
                        /*normalized2=*/true, &params, /*params2=*/nullptr, /*points=*/nullptr) != CSR_POINTS) {
      continue;
    }
    for (double t : params) crossing = end == 0 ? std::min(crossing, t) : std::max(crossing, t);
    found = true;
  }
  if (!found) return ERR_FAILURE;
  if (almostEqual(crossing, end)) return ERR_SUCCESS;
  range[end] = crossing;
  return curve->trim(/*normalized=*/true, range) ? ERR_FAILURE : ERR_SUCCESS;
}

static Err trimOpenLoop(CurveLoop* loop, Face const* face, OwnerArr<GCurve> const& boundary) {
  if (loop->numCurves() == 0) return ERR_FAILURE;
  bool const startIsFree = !curvePointOnFaceBoundary(*loop->first(), 0, face);
  bool const endIsFree = !curvePointOnFaceBoundary(*loop->last(), 1, face);
  if (startIsFree && trimFreeEnd(loop->first(), 0, boundary)) return ERR_FAILURE;
  if (endIsFree && trimFreeEnd(loop->last(), 1, boundary)) return ERR_FAILURE;
  bool const isTooShort = (startIsFree && loop->first()->isTooShort()) || (endIsFree && loop->last()->isTooShort());
  return isTooShort ? ERR_FAILURE : ERR_SUCCESS;
}

Err trimOpenLoopsToFaceBoundary(OwnerArr<CurveLoop> const& loops, Face const* face, OwnerArr<CurveLoop>* trimmed,
                                bool skipOutside) {
  if (!face || !trimmed) return ERR_BAD_ARGUMENTS;
  OwnerArr<GCurve> boundary;
  if (!loops.empty() && getFaceBoundaryCurves(face, &boundary)) return ERR_FAILURE;
  for (int i = 0; i < loops.size(); ++i) {
    Owner<CurveLoop> copy = loops[i]->copy(/*keepTags=*/true);
    if (copy->isOpen() && trimOpenLoop(copy.get(), face, boundary)) {
      bool reaches = true;
      if (!skipOutside || loopReachesIntoFace(*loops[i], face, &reaches) || reaches) return ERR_FAILURE;
      continue;
    }
    trimmed->append(std::move(copy));
  }
  return ERR_SUCCESS;
}

// Contours

static Err findLoopsOfContour(OwnerArr<CurveLoop> const& offsetLoops, bool hasOtherContours,
                              FacePieceOffsetLoops* group) {
  OwnerArr<CurveLoop> copies;
  if (trimOpenLoopsToFaceBoundary(offsetLoops, group->m_face, &copies, /*skipOutside=*/hasOtherContours)) {
    return ERR_FAILURE;
  }
  for (int i = copies.size() - 1; i >= 0; --i) {
    bool reaches = false;
    if (loopReachesIntoFace(*copies[i], group->m_face, &reaches)) return ERR_FAILURE;
    if (!reaches) continue;
    if (copies[i]->isOpen()) group->m_hasOpenLoop = true;
    group->m_loops.append(copies.release(i));
  }
  return ERR_SUCCESS;
}

Err distributeOffsetLoops(Face* face, Geometry* geom, OwnerArr<CurveLoop> const& offsetLoops,
                          Arr<FacePieceOffsetLoops>* groups) {
  bool isSplit = false;
  Arr<Face*> contours;
  if (splitDisjointContoursIntoSeparateFaces(face, geom, /*keepFirstOnFace=*/false, /*addToGeometry=*/true, &isSplit,
                                             &contours)) {
    return ERR_FAILURE;
  }
  if (!isSplit) {
    contours.clear();
    contours.append(face);
  }
  Err err = ERR_SUCCESS;
  for (int i = contours.size() - 1; i >= 0; --i) {
    FacePieceOffsetLoops& group = groups->extend();
    group.m_face = contours[i];
    if (findLoopsOfContour(offsetLoops, /*hasOtherContours=*/contours.size() > 1, &group)) err = ERR_FAILURE;
  }
  return err;
}
