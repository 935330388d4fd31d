#include "intersection/edgeEditing/ExtendOrTrimEdge.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "basalt/diagnostics/Journal.h"
#include "basalt/diagnostics/Reports.h"
#include "history/GeomGenerator.h"
#include "history/HistTypes.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/edgeCrossings/RefineEdgeSurfaceIntersection.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "intersection/surfaceSurface/IntersectSurfacesThroughPoint.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "EdgeUtils";

// The continuation of a curve

static constexpr double MIN_REACH = 5;

// A bent curve may arrive at the border of a free-form surface though its tangent passes that by. Both values carry the
// start in and the solution out.
static bool meetsWithinBorder(GCurve const& curve, Surface const& target, UV* uv, double* t) {
  double corners[2][2];
  bool isInside = false;
  return !target.getWorkingCorners(corners) && !refineSurfCurveIntersection(&target, &curve, *uv, t) &&
         !target.isPntWithinEnvelope(*uv, TessDefaults::VertexEps, &isInside) && isInside;
}

Err extendRayToTargetSurf(GCurve const* curve, bool atStart, bool normalized, Surface const* target,
                          Arr<double[2]>* surfUVs, Arr<double>* curveParams, Arr<double[3]>* pnts) {
  if (surfUVs) surfUVs->clear();
  if (curveParams) curveParams->clear();
  if (pnts) pnts->clear();
  if (!curve || !curve->isBound() || !target) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for extendRayToTargetSurf.");
  }
  double const endParam = curve->getEndParam(atStart ? 0 : 1);
  XYZ end, d1, tangent;
  curve->evaluate(/*normalized=*/false, endParam, end, d1, nullptr, tangent);
  if (!tangent.isUnit()) return A_FAIL(ERR_FAILURE, 5, "Cannot evaluate unit tangent of curve.");
  double const speed = d1.length();
  if (speed <= DOUBLE_EPS) return A_FAIL(ERR_SINGULAR, 5, "Singualar curve.");

  double reach = std::max(MIN_REACH, curve->approxLength() / 2), dist;
  UV uv;
  bool const hasFoot = !target->projectPntToSurf(end, uv, &dist);
  if (hasFoot) reach = std::max(reach, 1.5 * dist);
  double const sign = atStart ? -1 : 1;
  GLine const ray(end, end + tangent * (sign * reach));
  Arr<double[2]> rayUVs;
  Arr<double> rayParams;
  Arr<double[3]> rayPnts;
  (void)intersectSurfWithCurve(target, &ray, /*bounded=*/true, /*normalized=*/false, &rayUVs, &rayParams, &rayPnts);
  auto const append = [&](double const* meetingUV, double t) {
    XYZ pnt;
    curve->evaluate(/*normalized=*/false, t, pnt);
    if (surfUVs) surfUVs->append(meetingUV);
    if (curveParams) curveParams->append(normalized ? curve->normalizeParam(t) : t);
    if (pnts) pnts->append(pnt);
  };
  for (int i = 0; i < rayParams.size(); ++i) {
    if (vecDist(rayPnts[i], end) < TessDefaults::VertexEps) continue;
    double t = endParam + sign * rayParams[i] / speed;
    if (!refineSurfCurveIntersection(target, curve, rayUVs[i], &t)) append(rayUVs[i], t);
  }
  if (rayParams.empty() && hasFoot) {
    double t = endParam + sign * dist / speed;
    bool const meets = meetsWithinBorder(*curve, *target, &uv, &t);
    double const way = sign * (t - endParam) * speed;
    if (meets && way >= TessDefaults::VertexEps && way <= reach) append(uv, t);
  }
  return ERR_SUCCESS;
}

// The curve of the edge

// An edge without length continues along the line where its faces meet, to the side to which the face behind the edge before
// it looks.
static Err curveThroughDegenerateEdge(Edge const* edge, TessEpsCntrl const& tols, Owner<GCurve>* out) {
  Face const* const face = edge->getFace(0);
  Edge const* const before = edge->prev(face);
  if (!before) return ERR_FAILURE;
  int const side = before->getSide(face);
  if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Corrupt topology.");
  Face const* const faceBehind = before->getFace(1 - side);
  if (!faceBehind) return ERR_FAILURE;
  XYZ vertex, normal;
  faceBehind->evaluate(before->getEdgePntAlongFaceLoop(face, before->numPnts() - 1)[1 - side], vertex, nullptr, nullptr,
                       normal);

  Surface const *const surf0 = face->getSurface(), *const surf1 = edge->getFace(1)->getSurface();
  if (!surf0 || !surf1) return A_FAIL(ERR_FAILURE, 5, "Missing surface");
  Owner<GCurve> curve;
  double t;
  if (intersectSurfacesThroughPoint(surf0, surf1, vertex, tols, /*bAnalyticOnly=*/false, &curve, &t)) {
    return ERR_FAILURE;
  }
  curve->boundCurve(t, t);
  XYZ tangent;
  curve->evaluate(/*normalized=*/false, t, nullptr, nullptr, nullptr, tangent);
  double const rise = vecDot(tangent, normal);
  if (std::abs(rise) <= DOUBLE_EPS) return ERR_FAILURE;
  if (rise < 0) curve->flip();
  *out = std::move(curve);
  return ERR_SUCCESS;
}

namespace {

// What the history of an edge tells about its end.
struct EdgeKind {
  bool m_isDegenerate = false;
  bool m_mayGoBeyond = false;  // sewing made it as a mere place for a side edge

  EdgeKind(Geometry const* geom, Edge const* edge) {
    GeomGenerator const* const generator = geom ? geom->getCurGeomGenerator() : nullptr;
    if (!generator) return;
    for (int side : {0, 1})
      if (!edge->getFace(side) || !edge->getFace(side)->isActive()) return;
    EdgeHist hist;
    if (generator->getEdgeHistForId(edge->getTag(), &hist)) return;
    int const type = hist.getKeys()[0];
    m_isDegenerate = edgeIsDegenerate(edge, geom->getTessEpsCntrl());
    m_mayGoBeyond = type == DegenSideJoinFaceEdge || (type == DegenEdgeForCoincFaces && m_isDegenerate);
  }
};

}

// Runs towards the end that moves.
static Err makeCurve(Geometry const* geom, Edge const* edge, bool isDegenerate, bool moveStart, bool tightFitTol,
                     Owner<GCurve>* curve) {
  if (isDegenerate) {
    if (curveThroughDegenerateEdge(edge, geom->getTessEpsCntrl(), curve)) return ERR_FAILURE;
  } else {
    int const side = edge->getFace(0) ? 0 : 1;
    *curve = edge->convertToCrv(edge->getFace(side), /*simpleCurvesOnly=*/false, tightFitTol, /*orientAlongEdge=*/false,
                                /*noLineOrArcFit=*/false);
    if (!*curve) return ERR_FAILURE;
    if (edge->runsWithLoop(side) == moveStart) (*curve)->flip();
  }
  if (!(*curve)->isBound()) return A_FAIL(ERR_FAILURE, 5, "Expected pCurve to be bounded.");
  return ERR_SUCCESS;
}

// Places on the target

namespace {

struct Meeting {
  UV m_uv;  // on the target
  double m_param;
  XYZ m_pnt;
};

struct Choice {
  Meeting const* m_meeting = nullptr;
  bool m_isBeyond = false;
};

class MeetingFinder {
 public:
  MeetingFinder(GCurve const& curve, Surface const& target) : m_curve(curve), m_target(target) {}

  Err find(Arr<Meeting>* meetings) const {
    Arr<double[2]> uvs;
    Arr<double> params;
    Arr<double[3]> pnts;
    bool const meets = intersectSurfWithCurve(&m_target, &m_curve, /*bounded=*/false, /*normalized=*/false, &uvs,
                                              &params, &pnts) == CSR_POINTS;
    if (meets) append(uvs, params, pnts, meetings);
    int const type = m_curve.curveType();
    bool const hasWholeCarrier = type == GCT_LINE || type == GCT_ARC || type == GCT_ELLIPSE;
    if (meets && hasWholeCarrier) return ERR_SUCCESS;

    if (extendRayToTargetSurf(&m_curve, /*atStart=*/false, /*normalized=*/false, &m_target, &uvs, &params, &pnts) &&
        extendRayToTargetSurf(&m_curve, /*atStart=*/true, /*normalized=*/false, &m_target, &uvs, &params, &pnts)) {
      return hasWholeCarrier ? ERR_FAILURE : ERR_SUCCESS;
    }
    append(uvs, params, pnts, meetings);
    return ERR_SUCCESS;
  }

 private:
  // Leaves out what is known already.
  static void append(Arr<double[2]> const& uvs, Arr<double> const& params, Arr<double[3]> const& pnts,
                     Arr<Meeting>* meetings) {
    int const numKnown = meetings->size();
    for (int i = 0; i < params.size(); ++i) {
      auto const isSame = [&](Meeting const& m) { return vecDist(m.m_pnt, pnts[i]) <= TessDefaults::VertexEps; };
      if (std::none_of(meetings->begin(), meetings->begin() + numKnown, isSame))
        meetings->append({uvs[i], params[i], pnts[i]});
    }
  }

  GCurve const& m_curve;
  Surface const& m_target;
};

}

static bool enterExitIsCorrect(GCurve const& curve, Surface const& target, Meeting const& meeting,
                               ProjEdgeDirFlag direction) {
  XYZ tangent, pnt, normal;
  curve.evaluate(/*normalized=*/false, meeting.m_param, nullptr, nullptr, nullptr, tangent);
  target.evaluate(meeting.m_uv, pnt, nullptr, nullptr, normal);
  double const rise = vecDot(tangent, normal);
  return direction == PED_AGAINST_NORMAL ? rise < DOUBLE_EPS : direction != PED_WITH_NORMAL || rise > -DOUBLE_EPS;
}

static double distanceFromBox(UV const& uv, Envelope const& box) {
  double excess[2];
  for (int i : {0, 1}) excess[i] = std::max({box[0][i] - uv[i], uv[i] - box[1][i], 0.0});
  return std::hypot(excess[0], excess[1]);
}

template <class Predicate>
static void keepOnly(Arr<Meeting>* meetings, Predicate isWanted) {
  Meeting* const end = std::remove_if(meetings->begin(), meetings->end(), std::not_fn(isWanted));
  meetings->resize(static_cast<int>(end - meetings->begin()));
}

static Err keepNearestToBox(Envelope const& box, Arr<Meeting>* meetings) {
  if (meetings->empty()) return A_FAIL(ERR_FAILURE, 5, "extendOrTrimEdgeToSurface did not set minEnvIdx.");
  double least = UNSET_DOUBLE;
  for (Meeting const& m : *meetings) least = std::min(least, distanceFromBox(m.m_uv, box));
  keepOnly(meetings, [&](Meeting const& m) { return distanceFromBox(m.m_uv, box) <= least + DOUBLE_EPS; });
  return ERR_SUCCESS;
}

// The choice among them

namespace {

// With allowBeyond places on the forbidden side count too, and the choice tells whether it went there.
class MeetingChooser {
 public:
  MeetingChooser(Arr<Meeting> const& meetings, GCurve const& curve, bool forbidBeyondEnd)
      : m_meetings(meetings),
        m_start(curve.getEndParam(0)),
        m_end(curve.getEndParam(1)),
        m_forbidBeyondEnd(forbidBeyondEnd) {}

  bool isBeyond(Meeting const& m) const {
    return m_forbidBeyondEnd ? m.m_param > m_end + DOUBLE_EPS : m.m_param < m_start - DOUBLE_EPS;
  }

  Choice chooseFirst(bool allowBeyond) const {
    Choice choice;
    for (Meeting const& m : m_meetings) {
      if (isBeyond(m) && !allowBeyond) continue;
      if (choice.m_meeting && m.m_param >= choice.m_meeting->m_param) continue;
      choice.m_meeting = &m;
      choice.m_isBeyond = choice.m_isBeyond || isBeyond(m);
    }
    return choice;
  }

  Choice chooseNearestToEnd(bool allowBeyond) const {
    Choice choice;
    auto const distance = [&](Meeting const& m) { return std::abs(m.m_param - m_end); };
    for (Meeting const& m : m_meetings) {
      if (isBeyond(m) && !allowBeyond) continue;
      if (choice.m_meeting && distance(m) >= distance(*choice.m_meeting) - DOUBLE_EPS) continue;
      choice.m_meeting = &m;
      choice.m_isBeyond = choice.m_isBeyond || (allowBeyond && m.m_param < m_start - DOUBLE_EPS);
    }
    return choice;
  }

 private:
  Arr<Meeting> const& m_meetings;
  double m_start, m_end;
  bool m_forbidBeyondEnd;
};

struct Choices {
  Choice m_first, m_nearest;                  // along the curve, and to its end
  Choice m_fallbackFirst, m_fallbackNearest;  // if there is none of the others

  Choices(MeetingChooser const& chooser, bool mayGoBeyond, bool hasFallbacks) {
    if (hasFallbacks) {
      m_first = chooser.chooseFirst(mayGoBeyond);
      m_nearest = chooser.chooseNearestToEnd(mayGoBeyond);
      m_fallbackFirst = chooser.chooseFirst(/*allowBeyond=*/true);
      m_fallbackNearest = chooser.chooseNearestToEnd(/*allowBeyond=*/true);
    } else {
      m_first.m_meeting = chooser.chooseFirst(/*allowBeyond=*/true).m_meeting;
      m_first.m_isBeyond = mayGoBeyond && m_first.m_meeting && chooser.isBeyond(*m_first.m_meeting);
      m_nearest.m_meeting = chooser.chooseNearestToEnd(/*allowBeyond=*/true).m_meeting;
    }
  }

  Choice const& select(bool nearestToEnd, bool* isFallback) const {
    if (!nearestToEnd) {
      noteDifference(m_first, m_nearest);
      noteDifference(m_fallbackFirst, m_fallbackNearest);
    }
    noteDifference(m_first, m_nearest.m_meeting ? m_nearest : m_fallbackNearest);
    Choice const& wanted = nearestToEnd ? m_nearest : m_first;
    *isFallback = !wanted.m_meeting;
    return wanted.m_meeting ? wanted : nearestToEnd ? m_fallbackNearest : m_fallbackFirst;
  }

 private:
  static void noteDifference(Choice const& first, Choice const& nearest) {
    if (first.m_meeting != nearest.m_meeting) {
      FYI::fyiComment("An edge meets a surface first at another place than nearest to its end.");
    }
  }
};

}

// The new end

static Err makeEdgePnt(Edge const* edge, GCurve const& curve, Surface const* target, XYZ const& xyz, EdgePnt* pnt,
                       UV* surfUV) {
  for (int side : {0, 1})
    if (Face const* const face = edge->getFace(side))
      if (face->projectPntToSurf(xyz, (*pnt)[side])) return ERR_FAILURE;
  bool const isExact =
      curve.curveType() == GCT_LINE && edge->numPnts() == 2 && target->surfaceType() == SURF_TYPE_PLANE;
  if (!isExact && refineEdgeSurfaceIntersection(edge, target, pnt, *surfUV)) return ERR_FAILURE;
  return ERR_SUCCESS;
}

Err extendOrTrimEdgeToSurface(Geometry const* geom, Edge const* edge, Surface const* target, bool moveStart,
                              bool forbidBeyondEnd, ProjEdgeDirFlag direction, bool useEnvelope, EdgePnt* pnt,
                              double* surfUV, double* dir, bool* isBeyond, bool tightFitTol, bool nearestToEnd) {
  if (isBeyond) *isBeyond = false;
  if (dir) vecZero(dir);
  if (!edge || !target) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to extendOrTrimEdgeToSurface.");
  if (!edge->getFace(0) && !edge->getFace(1)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Edge has no faces.");

  EdgeKind const kind(geom, edge);
  Owner<GCurve> curve;
  if (makeCurve(geom, edge, kind.m_isDegenerate, moveStart, tightFitTol, &curve)) return ERR_FAILURE;

  Arr<Meeting> meetings;
  if (MeetingFinder(*curve, *target).find(&meetings) || meetings.empty()) return ERR_FAILURE;
  bool const hadSeveral = meetings.size() > 1;
  keepOnly(&meetings, [&](Meeting const& m) { return enterExitIsCorrect(*curve, *target, m, direction); });
  bool const isAmbiguous = meetings.size() > 1;
  Envelope box;
  bool const hasBox = useEnvelope && target->isEnvelopeSet() && !target->getEnvelope(&box);
  if (hasBox && hadSeveral && keepNearestToBox(box, &meetings)) return ERR_FAILURE;

  bool isFallback;
  Choice const choice =
      Choices(MeetingChooser(meetings, *curve, forbidBeyondEnd), kind.m_mayGoBeyond, /*hasFallbacks=*/hasBox)
          .select(nearestToEnd, &isFallback);
  if (!choice.m_meeting) return ERR_FAILURE;

  EdgePnt newEnd;
  UV newUV = choice.m_meeting->m_uv;
  if (makeEdgePnt(edge, *curve, target, choice.m_meeting->m_pnt, &newEnd, &newUV)) return ERR_FAILURE;
  if (pnt) *pnt = newEnd;
  if (surfUV) std::copy_n(&newUV[0], 2, surfUV);
  if (dir) curve->evaluate(/*normalized=*/false, choice.m_meeting->m_param, nullptr, nullptr, nullptr, dir);
  if (isBeyond) *isBeyond = choice.m_isBeyond;
  return isFallback && isAmbiguous ? ERR_FALLBACK_HIT : ERR_SUCCESS;
}
