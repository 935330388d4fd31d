#include "intersection/faceSurface/FaceXFaceToCurve.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/Periods.h"
#include "intersection/edgeCrossings/IntersectEdgeWithSurface.h"
#include "intersection/faceSurface/IntersectFaceWithSurface.h"
#include "intersection/surfaceSurface/IntersectSurfaces.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/Surface.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceInt";

namespace {

TessEpsCntrl const DEFAULT_TOLS;

// Where the boundary of a face meets the surface of the other one.
struct BoundaryCrossings {
  Arr<XYZ> m_pnts;
  bool m_hasCentre = false;
  XYZ m_centre;  // a place on the face in their midst
};

bool hasLength(Interval const& range) { return range.m_hi - range.m_lo >= DOUBLE_EPS; }

// The intersection of one face with the surface of the other.
void findCurvesOnFace(Face const* face, Face const* other, OwnerArr<GCurve>* curves) {
  Arr<FaceSurfXSeg> xSegs;
  if (intersectFaceWithSurface(*face, *other->getSurface(), DEFAULT_TOLS, &xSegs)) return;
  for (FaceSurfXSeg const& xSeg : xSegs) {
    Edge edge(/*geom=*/nullptr, /*hist=*/nullptr, const_cast<Face*>(face), const_cast<Face*>(other), /*flip=*/false,
              /*is3DArc=*/false);
    for (EdgePnt const& pnt : xSeg.m_edgePnts)
      (void)edge.addEdgePnt(pnt, /*updateEnvelopes=*/false, /*skipConsistencyCheck=*/false);
    Owner<GCurve> curve = edge.convertToCrv(/*faceForDir=*/nullptr, /*simpleCurvesOnly=*/false, /*tightFitTol=*/true,
                                            /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
    if (curve) curves->append(std::move(curve));
  }
}

// The source is the face whose own intersection gave the curves, -1 when the surfaces alone did.
void findCandidates(Face const* const (&faces)[2], OwnerArr<GCurve>* curves, int* source) {
  *source = -1;
  if (!intersectSurfaces(faces[0]->getSurface(), faces[1]->getSurface(), curves, /*analyticOnly=*/true) &&
      !curves->empty()) {
    return;
  }
  curves->clear();
  for (int k = 0; k < 2 && curves->empty(); ++k) {
    findCurvesOnFace(faces[k], faces[1 - k], curves);
    *source = k;
  }
}

BoundaryCrossings findBoundaryCrossings(Face const* face, Surface const* surface) {
  BoundaryCrossings crossings;
  bool liesEdgeInSurface = false;
  UV sum;
  int count = 0;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Edge const* const edge = it.data();
    int const side = edge->getFace(0) == face ? 0 : 1;
    Arr<double> params;
    Arr<EdgePnt> edgePnts;
    Arr<double[2]> surfUVs;
    CompareSetResult const result = intersectEdgeWithSurface(edge, surface, &DEFAULT_TOLS, &params, &edgePnts, &surfUVs,
                                                             /*append=*/false, /*dropTouching=*/true);
    if (result == CSR_WHOLE_A && !liesEdgeInSurface) {
      EdgePnt middle;
      if (edge->evalUV(0.5, &middle)) continue;
      // Its middle is a better place than the mean of crossings.
      sum = middle[side];
      count = 1;
      liesEdgeInSurface = true;
    }
    if (result != CSR_POINTS) continue;
    for (int i = edgePnts.size() - 1; i >= 0; --i) {
      if (!liesEdgeInSurface) {
        sum = sum + UV(edgePnts[i][side]);
        ++count;
      }
      surface->evaluate(surfUVs[i], crossings.m_pnts.extend());
    }
  }
  crossings.m_hasCentre = count > 0;
  if (count > 0) face->evaluate(sum * (1.0 / count), crossings.m_centre);
  return crossings;
}

bool isOnFace(XYZ const& pnt, Face const* face) {
  PntWithinState state;
  return !face->pntxyzWithinFace(pnt, DEFAULT_TOLS, &state) && state != PNT_OUTSIDE;
}

bool hasMiddleOnFace(GCurve const& curve, Face const* face) {
  XYZ middle;
  curve.evaluate(/*normalized=*/true, 0.5, middle);
  return isOnFace(middle, face);
}

// Where the curve may enter or leave a face, in ascending order. A closed one comes back to the first place.
Arr<double> findCrossingParams(GCurve const& curve, BoundaryCrossings const (&crossings)[2], bool isWhole) {
  Arr<double> params;
  double period, anchor = 0;  // periodic parameters are taken from the period around it
  bool const isClosed = curve.isParamCyclic(&period) && isWhole;
  if (isClosed)
    (void)curve.projectPoint(crossings[crossings[0].m_hasCentre ? 0 : 1].m_centre, /*foot=*/nullptr, &anchor);
  for (BoundaryCrossings const& ofFace : crossings) {
    for (XYZ const& pnt : ofFace.m_pnts) {
      double param, dist;
      if (!curve.projectPoint(pnt, /*foot=*/nullptr, &param, /*normalized=*/false, &dist) &&
          dist <= DEFAULT_TOLS.getVertexEps()) {
        params.append(isClosed ? putInRange(param, anchor, period) : param);
      }
    }
  }
  if (!isClosed && curve.isBound()) {
    for (int end : {0, 1}) params.append(curve.getEndParam(end));
  }
  std::sort(params.begin(), params.end());
  if (isClosed && params.size() > 1) params.append(params[0] + period);
  return params;
}

// What lies on both faces; null unless that is one stretch between neighbouring crossings.
Owner<GCurve> findOnlyStretch(OwnerArr<GCurve> const& curves, Face const* const (&faces)[2],
                              BoundaryCrossings const (&crossings)[2], bool areWhole) {
  Owner<GCurve> stretch;
  for (int i = 0; i < curves.size(); ++i) {
    GCurve const& curve = *curves[i];
    Arr<double> const params = findCrossingParams(curve, crossings, areWhole);
    for (int k = 1; k < params.size(); ++k) {
      auto const getPnt = [&](double place) {
        XYZ pnt;
        curve.evaluate(/*normalized=*/false, std::lerp(params[k - 1], params[k], place), pnt);
        return pnt;
      };
      auto const isOnBoth = [&](XYZ const& pnt) { return isOnFace(pnt, faces[0]) && isOnFace(pnt, faces[1]); };
      XYZ const middle = getPnt(0.5);
      if (vecDist(getPnt(0), middle) <= DEFAULT_TOLS.getVertexEps() || !isOnBoth(middle)) continue;
      // Where an edge only touches the other face, its crossing may be missing, and the stretch runs on beyond it.
      if (stretch || !isOnBoth(getPnt(0.001)) || !isOnBoth(getPnt(0.999))) return nullptr;
      stretch = curve.copy();
      stretch->boundCurve(params[k - 1], params[k]);
    }
  }
  return stretch;
}

// Bounds candidates to what the parameter boxes of both faces reach.
class CandidateBounder {
 public:
  CandidateBounder(Face const* const (&faces)[2], BoundaryCrossings const (&crossings)[2], int source)
      : m_faces(faces), m_crossings(crossings), m_source(source) {}

  // *isReached: false when neither face gave a range. ERR_FAILURE: the faces reach different parts of the curve.
  Err bound(GCurve& curve, bool* isReached) {
    m_curve = &curve;
    m_isPeriodic = curve.isParamCyclic(&m_period);
    m_hasAnchor = false;
    Interval const whole(curve.getEndParam(0), curve.getEndParam(1));
    Interval range;
    bool isInsideFace = false;
    for (int k = 0; k < 2; ++k) {
      if (k == m_source) {
        range = whole;
        continue;
      }
      if (liesInsideFace(k)) {
        isInsideFace = true;
        continue;
      }
      Interval reach;
      if (findReach(k, &reach)) return ERR_FAILURE;
      if (!hasLength(reach)) continue;
      if (!range.isEmpty()) {
        reach = Interval(std::max(range.m_lo, reach.m_lo), std::min(range.m_hi, reach.m_hi));
        if (!hasLength(reach)) return ERR_FAILURE;
      }
      range = reach;
    }
    if (range.isEmpty() && isInsideFace) range = whole;
    *isReached = !range.isEmpty();
    if (*isReached) curve.boundCurve(range.m_lo, range.m_hi);
    return ERR_SUCCESS;
  }

 private:
  // A closed curve that never meets the boundary of a face around it isn't bounded by its corners.
  bool liesInsideFace(int k) const {
    return m_isPeriodic && !m_crossings[k].m_hasCentre && hasMiddleOnFace(*m_curve, m_faces[k]);
  }

  // Around the corners of the face's parameter box.
  Err findReach(int k, Interval* reach) {
    Surface const* const surface = m_faces[k]->getOwnSurface();
    Envelope envelope;
    if (surface->getEnvelope(&envelope)) return ERR_FAILURE;
    for (int corner = 0; corner < 4; ++corner) {
      if (m_crossings[k].m_hasCentre && !m_hasAnchor) {
        m_hasAnchor = !m_curve->projectPoint(m_crossings[k].m_centre, /*foot=*/nullptr, &m_anchor);
        if (!m_hasAnchor) continue;
      }
      UV uv;
      envelope.getCorner(corner, uv);
      double param;
      if (projectOntoCurve(*surface, uv, &param)) continue;
      reach->add(m_hasAnchor && m_isPeriodic ? putInRange(param, m_anchor, m_period) : param);
    }
    return ERR_SUCCESS;
  }

  Err projectOntoCurve(Surface const& surface, UV const& uv, double* param) const {
    XYZ pnt;
    surface.evaluate(uv, pnt);
    return m_curve->projectPoint(pnt, /*foot=*/nullptr, param);
  }

  Face const* const (&m_faces)[2];
  BoundaryCrossings const (&m_crossings)[2];
  int const m_source;
  GCurve const* m_curve = nullptr;
  bool m_isPeriodic = false, m_hasAnchor = false;
  double m_period = 0;
  double m_anchor = 0;  // periodic parameters are taken from the period around it
};

// Whether the curve runs between crossings of a face's boundary; it is cut back to them.
bool trimToCrossings(GCurve& curve, Arr<XYZ> const& crossings) {
  Interval span;
  int count = 0;
  for (XYZ const& pnt : crossings) {
    double param, dist;
    if (curve.projectPoint(pnt, /*foot=*/nullptr, &param, /*normalized=*/true, &dist) ||
        dist > DEFAULT_TOLS.getVertexEps()) {
      continue;
    }
    span.add(param < DOUBLE_EPS ? 0 : param > 1 - DOUBLE_EPS ? 1 : param);
    ++count;
  }
  if (count < 2 || !hasLength(span)) return false;
  double const range[2] = {span.m_lo, span.m_hi};
  if (span.m_hi - span.m_lo < 1 - DOUBLE_EPS) (void)curve.trim(/*normalized=*/true, range);
  return true;
}

}

Err faceXFaceToCurve(Face const* face1, Face const* face2, Owner<GCurve>* curve, bool* confirmed) {
  if (curve) curve->reset();
  if (confirmed) *confirmed = false;
  if (!face1 || !face2 || !curve || !confirmed)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for faceXFaceToCurve.");
  if (!face1->getSurface() || !face2->getSurface())
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for faceXFaceToCurve - face has no surface.");

  Face const* const faces[2] = {face1, face2};
  OwnerArr<GCurve> candidates;
  int source;
  findCandidates(faces, &candidates, &source);
  if (candidates.empty()) return ERR_FAILURE;
  BoundaryCrossings const crossings[2] = {findBoundaryCrossings(face1, face2->getSurface()),
                                          findBoundaryCrossings(face2, face1->getSurface())};
  *curve = findOnlyStretch(candidates, faces, crossings, /*areWhole=*/source < 0);
  *confirmed = bool(*curve);
  if (*confirmed) return ERR_SUCCESS;

  CandidateBounder bounder(faces, crossings, source);
  for (int i = candidates.size() - 1; i >= 0; --i) {
    bool isReached;
    if (bounder.bound(*candidates[i], &isReached)) return ERR_FAILURE;
    if (!isReached) candidates.remove(i);
  }

  int chosen = -1, numConfirmed = 0;
  for (int i = 0; i < candidates.size(); ++i) {
    int count = 0;
    for (int k = 0; k < 2; ++k) {
      bool const isOnFace = crossings[k].m_pnts.size() < 2 ? hasMiddleOnFace(*candidates[i], faces[k])
                                                           : trimToCrossings(*candidates[i], crossings[k].m_pnts);
      if (isOnFace) ++count;
    }
    if (count < 2) continue;
    chosen = i;
    ++numConfirmed;
  }
  if (candidates.size() == 1) {
    chosen = 0;
  } else if (numConfirmed != 1) {
    return ERR_FAILURE;
  }
  curve->reset(candidates.release(chosen));
  *confirmed = numConfirmed == 1;
  return ERR_SUCCESS;
}
