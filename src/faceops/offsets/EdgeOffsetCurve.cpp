#include "faceops/offsets/EdgeOffsetCurve.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/construction/EnvelopeFace.h"
#include "faceops/offsets/OffsetBoundaryBySideFaceHelper.h"
#include "intersection/faceSurface/FaceSurfXSegToCurve.h"
#include "intersection/faceSurface/IntersectFaceWithSurface.h"
#include "intersection/surfaceSurface/IntersectSurfaces.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceOffset";

static Err project(XYZ const& pnt, GCurve const& curve, double* t, double* dist = nullptr) {
  return curve.projectPoint(pnt, /*foot=*/nullptr, t, /*normalized=*/false, dist, /*inside=*/nullptr,
                            /*extended=*/true);
}

// Intersection curves

// A plane is wanted wherever the face lies: on a round one the curve may run beside what the side face covers.
static void coverFace(Face const& face, Surface* plane) {
  Outline box;
  if (face.computeBBox(TessEpsCntrl(), &box)) return;
  for (int i = 0; i < 8; ++i) {
    UV uv;
    if (!plane->projectPntToSurf(box.getCorner(i), uv)) plane->updateEnvelopeForPnt(uv);
  }
}

// An intersection that bends by less than the vertex tolerance comes as a line. Unless the face is flat, that would miss the
// curves of the neighbouring edges, which lie on the face.
static Owner<GCurve> makeExact(Owner<GCurve> curve, FaceSurfXSeg const& xSeg, Surface const& surface) {
  if (curve->curveType() != GCT_LINE || surface.surfaceType() == SURF_TYPE_PLANE) return curve;
  Arr<XYZ> pnts;
  double bend = 0;
  for (EdgePnt const& edgePnt : xSeg.m_edgePnts) {
    XYZ& pnt = pnts.extend();
    surface.evaluate(edgePnt[1], pnt);
    bend = std::max(bend, static_cast<GLine const&>(*curve).pntLineDist(pnt));
  }
  if (bend <= DOUBLE_EPS) return curve;
  Owner<GCurve> spline(new GHermiteSpline(pnts, /*startTangent=*/nullptr, /*endTangent=*/nullptr, /*periodic=*/false));
  double range[2];
  if (spline->getGeomParamRange(range)) return curve;
  spline->boundCurve(range);
  return spline;
}

// For surfaces that have no closed form in common: what they share within the offset surface's envelope, and a little on.
static void intersectOffsetSurfaceWithFace(Surface const* offsetSurface, Face const* face, OwnerArr<GCurve>* curves) {
  curves->clear();
  TessEpsCntrl const tols;
  Geometry scratch(tols);
  Owner<Surface> surface = offsetSurface->copy(/*copyEnvelope=*/true);
  if (surface->surfaceType() == SURF_TYPE_PLANE) coverFace(*face, surface.get());
  Face const* const offsetFace = makeFaceForEnvelope(surface, &scratch);
  if (!offsetFace) return;
  Arr<FaceSurfXSeg> xSegs;
  if (intersectFaceWithSurface(*offsetFace, *face->getSurface(), tols, &xSegs)) return;
  for (int i = xSegs.size() - 1; i >= 0; --i) {
    Owner<GCurve> curve;
    if (faceSurfXSegToCurve(xSegs[i], offsetFace, face->getSurface(), curve, /*mode=*/1) || !curve) {
      return curves->clear();
    }
    curve = makeExact(std::move(curve), xSegs[i], *face->getSurface());
    constexpr double EXTENDED[2] = {-0.2, 1.2};
    (void)curve->trim(/*normalized=*/true, EXTENDED);
    curves->append(std::move(curve));
  }
}

static void unboundFullTurns(OwnerArr<GCurve> const& curves) {
  for (int i = 0; i < curves.size(); ++i) {
    double period;
    if (!curves[i]->isBound() || !curves[i]->isParamCyclic(&period)) continue;
    if (curves[i]->getEndParam(1) - curves[i]->getEndParam(0) > period - DOUBLE_EPS) curves[i]->unBoundCurve();
  }
}

// The curve of the edge

// Of several equally near curves the first counts, and so it does when no projection succeeds.
static Err takeNearestCurve(XYZ const& pnt, OwnerArr<GCurve>* curves, Owner<GCurve>* nearest) {
  int best = 0;
  if (curves->size() > 1) {
    double leastDist = UNSET_DOUBLE;
    for (int i = 0; i < curves->size(); ++i) {
      double t, dist;
      if (project(pnt, *(*curves)[i], &t, &dist) || dist >= leastDist - DOUBLE_EPS) continue;
      leastDist = dist;
      best = i;
    }
  }
  nearest->reset(curves->release(best));
  return *nearest ? ERR_SUCCESS : ERR_FAILURE;
}

// t becomes the parameter next to the point.
static Err orientAlong(XYZ const& dir, XYZ const& pnt, GCurve* curve, double* t) {
  if (Err const err = project(pnt, *curve, t)) return err;
  XYZ tangent;
  curve->evaluate(/*normalized=*/false, *t, /*P=*/nullptr, /*D1=*/nullptr, /*D2=*/nullptr, tangent);
  if (vecDot(tangent, dir) >= -0.1) return ERR_SUCCESS;
  curve->flip();
  return curve->isBound() ? ERR_SUCCESS : project(pnt, *curve, t);
}

// The parameters next to the ends of the edge. An edge that is closed on itself covers a whole period.
static Err projectEnds(Edge const& edge, Face const* face, GCurve const& curve, double const* middle, double* params) {
  double period = 0;
  bool const isCyclic = curve.isParamCyclic(&period);
  XYZ ends[2];
  for (int end : {0, 1}) {
    if (Err const err = edge.evalxyz(end, face, ends[end], /*d1=*/nullptr, /*d2=*/nullptr)) {
      return A_FAIL(err, 8, "Edge::evalxyz failed.");
    }
    if (Err const err = project(ends[end], curve, &params[end])) {
      return A_FAIL(err, 5, "projection to offset curve failed");
    }
    if (isCyclic && middle) params[end] = putInRange(params[end], *middle, period);
  }
  if (isCyclic && vecDist(ends[0], ends[1]) < TessEpsCntrl().getVertexEps()) params[1] = params[0] + period;
  return ERR_SUCCESS;
}

Err computeEdgeOffsetCurve(Surface const* offsetSurface, Edge const* edge, Face const* face, Owner<GCurve>* curve) {
  OwnerArr<GCurve> candidates;
  if (!offsetSurface) {
    Owner<GCurve> own = edge->convertToCrv(face, /*simpleCurvesOnly=*/false, /*tightFitTol=*/false,
                                           /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
    if (own) candidates.append(std::move(own));
  } else if (intersectSurfaces(face->getSurface(), offsetSurface, &candidates, /*analyticOnly=*/false)) {
    intersectOffsetSurfaceWithFace(offsetSurface, face, &candidates);
  }
  if (candidates.empty()) return ERR_NONE_FOUND;
  if (offsetSurface) unboundFullTurns(candidates);

  XYZ middle, dir;
  if (edge->evalxyz(0.5, face, middle, dir, /*d2=*/nullptr)) return A_FAIL(ERR_FAILURE, 8, "Edge::evalxyz failed.");
  if (dir.unit()) return A_FAIL(ERR_FAILURE, 8, "eDir is null.");
  if (Err const err = takeNearestCurve(middle, &candidates, curve)) return err;
  if (!offsetSurface) return ERR_SUCCESS;
  double t;
  if (Err const err = orientAlong(dir, middle, curve->get(), &t)) return err;
  if ((*curve)->isBound()) return ERR_SUCCESS;
  double params[2];
  if (Err const err = projectEnds(*edge, face, **curve, &t, params)) return err;
  std::sort(params, params + 2);
  (*curve)->boundCurve(params);
  return ERR_SUCCESS;
}

GCurve* getCurveOffsetFromEdge(Surface const* offsetSurface, Edge const* edge, Face const* face) {
  if (!offsetSurface) return nullptr;
  Owner<GCurve> curve;
  if (computeEdgeOffsetCurve(offsetSurface, edge, face, &curve)) return nullptr;
  double params[2];
  if (projectEnds(*edge, face, *curve, /*middle=*/nullptr, params)) return nullptr;
  if (params[1] < params[0] - DOUBLE_EPS) {
    double period;
    if (!curve->isParamCyclic(&period)) return nullptr;
    params[1] += period;
  }
  curve->boundCurve(params[0], std::max(params[0], params[1]));
  return curve.release();
}

// For a moving side face

// Gives a free-form surface the part where it is wanted.
static void setOffsetEnvelope(Face const& sideFace, Surface* surface) {
  if (surface->surfaceType() == SURF_TYPE_RULEDSURF) {
    double corners[2][2];
    if (surface->getWorkingCorners(corners)) {
      A_WARN(8,
             "OffsetBoundaryBySideFaceHelper::getOffsetCurve: Surface::getWorkingCorners failed for the offset "
             "surface.");
    } else {
      surface->updateEnvelopeForEnv(Envelope(corners));
    }
  } else if (surface->surfaceType() == SURF_TYPE_OFFSETSURF) {
    Envelope envelope;
    if (!sideFace.getEnvelope(&envelope) && !envelope.inflate(1.2)) surface->updateEnvelopeForEnv(envelope);
  }
}

// For a side surface without an offset: the curve moves in the tangent plane of the face, to the side to which the surface
// would have moved. signedDistance counts against the side surface's normal.
static Err offsetWithinFace(Edge const& edge, Face const& face, Surface const& sideSurface, double signedDistance,
                            Owner<GCurve>* curve) {
  XYZ middle, dir, normal, sideNormal, towards;
  UV uv, sideUV;
  if (edge.evalxyz(0.5, &face, middle, dir, /*d2=*/nullptr)) return A_FAIL(ERR_FAILURE, 8, "Edge::evalxyz failed.");
  if (face.getSurface()->projectPntToSurf(middle, uv) || sideSurface.projectPntToSurf(middle, sideUV)) {
    return A_FAIL(ERR_FAILURE, 8, "projectPntToSurf failed.");
  }
  face.getSurface()->evaluate(uv, /*P=*/nullptr, /*D1=*/nullptr, /*D2=*/nullptr, normal);
  sideSurface.evaluate(sideUV, /*P=*/nullptr, /*D1=*/nullptr, /*D2=*/nullptr, sideNormal);
  vecCross(dir, normal, towards);  // where a positive distance leads
  bool const movesBack = vecDot(towards, sideNormal) * -signedDistance < 0;
  *curve = (*curve)->offset(movesBack ? -std::abs(signedDistance) : std::abs(signedDistance), normal);
  return *curve ? ERR_SUCCESS : ERR_FAILURE;
}

Err OffsetBoundaryBySideFaceHelper::computeOffsetCurve(Edge const& edge, Face const& sideFace, double distance,
                                                       Owner<GCurve>* curve) const {
  // The face moves against its normal, the surface along its own.
  double const signedDistance = sideFace.isNormalFlipped() ? -distance : distance;
  bool const moves = std::abs(signedDistance) > DOUBLE_EPS;
  Owner<Surface> offsetSurface;
  if (moves) offsetSurface = sideFace.getSurface()->offset(-signedDistance, /*options=*/nullptr);
  if (offsetSurface) setOffsetEnvelope(sideFace, offsetSurface.get());
  Edge alone(/*geom=*/nullptr, /*hist=*/nullptr, m_pWorkFace, /*face1=*/nullptr, /*flip=*/false, /*is3DArc=*/false);
  bool const standsAlone = m_edgesWithOtherSideFace.count(&edge) > 0;
  if (standsAlone) {
    Arr<EdgePnt> pnts;
    edge.getEdgePnts(&pnts);
    alone.setEdgePnts(pnts, /*updateEnvelopes=*/false);
    alone.set3DArc(edge.is3DArc());
  }
  if (Err const err = computeEdgeOffsetCurve(offsetSurface.get(), standsAlone ? &alone : &edge, getFace(), curve)) {
    return err;
  }
  if (!moves || offsetSurface) return ERR_SUCCESS;
  return offsetWithinFace(edge, *getFace(), *sideFace.getSurface(), signedDistance, curve);
}

Err OffsetBoundaryBySideFaceHelper::getOffsetCurve(Edge const& edge, GCurve** curve, double* distance) {
  *curve = nullptr;
  *distance = -1;
  Face const* sideFace = nullptr;
  double wanted = 0;
  if (Err const err = getFaceOffset(edge, &wanted, &sideFace)) return err;
  *distance = wanted;

  auto const cached = m_offsetCurveCache.find(&edge);
  if (cached != m_offsetCurveCache.end()) {
    auto const& [lastDistance, lastCurve] = cached->second.back();
    if (almostEqual(wanted, lastDistance)) {
      *curve = lastCurve->copy().release();
      return ERR_SUCCESS;
    }
    if (wanted < lastDistance) {
      return A_FAIL(ERR_FAILURE, 8, "Problem in OffsetBoundaryBySideFaceHelper::getOffsetCurve");
    }
  }

  Owner<GCurve> made;
  if (Err const err = computeOffsetCurve(edge, *sideFace, wanted, &made)) return err;
  Owner<GCurve> copy = made->copy();
  if (m_tagCurvesWithSideFace) copy->setTag(sideFace->getTag());
  m_offsetCurveCache[&edge].append({wanted, made.get()});
  m_offsetCurves.append(std::move(made));
  *curve = copy.release();
  return ERR_SUCCESS;
}
