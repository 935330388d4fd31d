#include "intersection/faceSplitting/FindCutsAlongSurface.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/IntersectEdgeWithSurface.h"
#include "intersection/faceSplitting/RefineCutsAtCorners.h"
#include "intersection/faceSurface/IntersectFaceWithSurface.h"
#include "intersection/faceSurface/XSegIsCoincWithEdges.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceInt";

namespace {

// Where cuts start and end: the edge and the parameter along the loop, sorted.
using CutEnds = Arr<std::pair<Edge const*, double>>;

CutEnds getCutEnds(Arr<FaceSurfXSeg> const& cuts, Face const& face) {
  CutEnds ends;
  for (FaceSurfXSeg const& cut : cuts) {
    for (PntOnEdge const& end : cut.m_pntsOnEdge) {
      Edge const* const edge = end.m_pEdge;
      ends.append({edge, toLoopParam(edge, edge->getSide(&face), std::clamp(end.m_edgeParam, 0.0, 1.0))});
    }
  }
  std::sort(ends.begin(), ends.end());
  return ends;
}

// Follows a loop and finds where it crosses the surface, at its stored points and between the places where an edge meets the
// surface.
class BoundaryWalk {
 public:
  BoundaryWalk(CutEnds const& cutEnds, Face const& face, Surface const& surface, TessEpsCntrl const& tols)
      : m_cutEnds(cutEnds),
        m_face(face),
        m_surface(surface),
        m_tols(tols),
        m_tol(tols.getVertexEps()),
        m_leastWidth(tols.getShortCurveTol()) {
    if (face.getSurface()->findSingularities(&m_hasPole)) m_hasPole = false;
  }

  bool isDivided(EdgeLoop const* loop) {
    Arr<Place> places;
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) appendPlaces(*it.data(), &places);
    for (int i = 0; i < places.size(); ++i) moveTo(places, i);
    // Back to the first point beside the surface.
    for (int i = 0; i < places.size() && !loop->isOpen(); ++i)
      if (moveTo(places, i)) break;
    return m_crossings.empty();
  }

 private:
  struct Place {
    Edge const* edge;
    double param;  // along the loop
    UV uv;
  };

  // In the order along the loop.
  void appendPlaces(Edge const& edge, Arr<Place>* places) const {
    int const side = edge.getSide(&m_face), last = edge.numPnts() - 1, start = places->size();
    for (int i = 0; i <= last; ++i)
      places->append({&edge, static_cast<double>(i) / last, getPntAlongLoop(&edge, side, i)});
    if (m_hasPole) return;
    Arr<double> hits;
    (void)intersectEdgeWithSurface(&edge, &m_surface, &m_tols, &hits, /*edgePnts=*/nullptr, /*surfUVs=*/nullptr,
                                   /*append=*/false, /*dropTouching=*/false);
    std::sort(hits.begin(), hits.end());
    for (int i = 1; i < hits.size(); ++i) {
      double const param = (hits[i - 1] + hits[i]) / 2;
      EdgePnt pnt;
      if (!edge.evalUV(param, &pnt)) places->append({&edge, toLoopParam(&edge, side, param), pnt[side]});
    }
    std::sort(places->begin() + start, places->end(), [](Place const& a, Place const& b) { return a.param < b.param; });
  }

  // Without those at the first parameter, unless the edge begins there.
  int countCutsBetween(Edge const& edge, double from, double to) const {
    std::pair<Edge const*, double> const start(&edge, from), end(&edge, to);
    auto const first = from > 0 ? std::upper_bound(m_cutEnds.begin(), m_cutEnds.end(), start)
                                : std::lower_bound(m_cutEnds.begin(), m_cutEnds.end(), start);
    int const count = static_cast<int>(std::upper_bound(first, m_cutEnds.end(), end) - first);
    // At a seam cuts end on both sides.
    return edge.getFace(0) == edge.getFace(1) ? count / 2 : count;
  }

  // False for a point on the surface, or so close to it that only a sliver can lie between.
  bool moveTo(Arr<Place> const& places, int i) {
    auto const& [edge, param, uv] = places[i];
    if (param > 0) m_numCuts += countCutsBetween(*edge, places[i - 1].param, param);
    Stop stop{uv};
    XYZ pnt;
    double foot[2];
    m_face.evaluate(uv, pnt);
    if (m_surface.projectPntToSurf(pnt, foot, &stop.dist) || stop.dist <= m_leastWidth ||
        (stop.side = findSide(pnt, foot, stop.dist)) == PNT_ON_BOUNDARY) {
      m_onSurface = uv;
      m_isOnSurface = true;
      return false;
    }
    // Each cut leads from one side to the other.
    if (m_last.side != PNT_ON_BOUNDARY && (stop.side != m_last.side) != (m_numCuts % 2 == 1)) {
      double const share = m_last.dist / (m_last.dist + stop.dist);
      addCrossing(m_isOnSurface ? m_onSurface : m_last.uv + (uv - m_last.uv) * share);
    }
    m_last = stop;
    m_numCuts = 0;
    m_isOnSurface = false;
    return true;
  }

  // Few surfaces tell it themselves, but their normals do, except beyond a border or an apex.
  PntWithinState findSide(XYZ const& pnt, double const* foot, double dist) const {
    PntWithinState side;
    if (!m_surface.getPointPositionWithRespectToSurface(pnt, &side)) return side;
    XYZ footPnt, normal;
    m_surface.evaluate(foot, footPnt, nullptr, nullptr, normal);
    double const height = vecDot(pnt - footPnt, normal);
    if (!(std::abs(height) > 0.99 * dist)) return PNT_ON_BOUNDARY;
    return height < 0 ? PNT_INSIDE : PNT_OUTSIDE;
  }

  // Between two crossings at one place a corner reaches through the surface. It is too small to be cut off.
  void addCrossing(UV const& uv) {
    if (!m_crossings.empty() && areAtOnePlace(m_crossings.back(), uv)) {
      m_crossings.resize(m_crossings.size() - 1);
    } else {
      m_crossings.append(uv);
    }
  }

  // Not on the two sides of a seam.
  bool areAtOnePlace(UV const& a, UV const& b) const {
    XYZ start, middle, end;
    m_face.evaluate(a, start);
    m_face.evaluate((a + b) * 0.5, middle);
    m_face.evaluate(b, end);
    return vecDist(start, end) <= m_tol && vecDist(start, middle) <= m_tol;
  }

  struct Stop {
    UV uv;
    PntWithinState side = PNT_ON_BOUNDARY;
    double dist = 0;  // from the surface
  };

  CutEnds const& m_cutEnds;
  Face const& m_face;
  Surface const& m_surface;
  TessEpsCntrl const& m_tols;
  double m_tol, m_leastWidth;
  bool m_hasPole = false;  // beside it edges are known at their stored points only
  Stop m_last;             // the last point beside the surface, and what came since:
  int m_numCuts = 0;
  bool m_isOnSurface = false;
  UV m_onSurface;
  Arr<UV> m_crossings;  // that no cut meets
};

}

// Where the surface meets an edge at a very small angle, the intersection counts as running into the face to both sides. One
// of them may lead past the edge and back to it or to its neighbour.
static bool liesOutside(FaceSurfXSeg const& cut, Face const& face, double tol) {
  Arr<EdgePnt> const& pnts = cut.m_edgePnts;
  int const n = pnts.size();
  UV const middle = n > 2 ? UV(pnts[n / 2][0]) : (UV(pnts.front()[0]) + UV(pnts.back()[0])) * 0.5;
  PntWithinState position = PNT_INSIDE;
  return !face.isPntWithinFace(middle, tol, &position) && position == PNT_OUTSIDE;
}

// Whether the face bends away from the surface to both sides of the cut at a point, leans from it by the largest angle at most
// and doesn't reach through it by more than the tolerance.
static bool touchesAt(UV const& uv, UV const& alongCut, Face const& face, Surface const& surface, double tol,
                      double maxAngle) {
  constexpr double LONGEST_STEP = 0.01;
  XYZ chord, normal, dir;
  UV across;
  if (face.getSurface()->evaluateVec(uv, alongCut, chord)) return false;
  face.evaluate(uv, nullptr, nullptr, nullptr, normal);
  if (vecCrossUnit(normal, chord, dir) || face.getSurface()->projectVec(uv, dir, across)) return false;
  // Short cuts may lie beside an apex, round which the face bends sharply.
  double const step = std::min(LONGEST_STEP, 0.1 * chord.length());
  double heights[3];
  for (int i : {0, 1, 2}) {
    XYZ pnt;
    double foot[2];
    PntWithinState side;
    face.evaluate(uv + across * ((i - 1) * step), pnt);
    if (surface.getPointPositionWithRespectToSurface(pnt, &side) || surface.projectPntToSurf(pnt, foot, &heights[i]))
      return false;
    if (side == PNT_INSIDE) heights[i] = -heights[i];
  }
  // The cut may lie beside the line of contact. How far the face reaches through there tells the parabola of the three heights.
  double const slope = heights[2] - heights[0], bend = heights[0] - 2 * heights[1] + heights[2];
  return std::abs(slope) <= 2 * step * maxAngle && slope * slope <= 8 * std::abs(bend) * tol;
}

// Whether the face touches the surface all along the cut, as the wall of a bore beside a plane.
static bool onlyTouches(FaceSurfXSeg const& cut, Face const& face, Surface const& surface, double tol,
                        double maxAngle) {
  Arr<EdgePnt> const& pnts = cut.m_edgePnts;
  int const last = pnts.size() - 1;
  auto const touches = [&](UV const& uv, int before, int after, double angle) {
    return touchesAt(uv, UV(pnts[after][0]) - UV(pnts[before][0]), face, surface, tol, angle);
  };
  if (last == 1) return touches((UV(pnts.front()[0]) + UV(pnts.back()[0])) * 0.5, 0, 1, maxAngle);
  // Not at the ends, as the cut may begin at an apex. Close to it the cut turns away from the line of contact.
  auto const touchesPnt = [&](int i, double angle) { return touches(pnts[i][0], i - 1, i + 1, angle); };
  return last > 1 && touchesPnt(last / 2, maxAngle) && touchesPnt(1, HALF_PI) && touchesPnt(last - 1, HALF_PI);
}

// Whether cuts meet the boundary wherever it passes from one side of the surface to the other.
static bool areComplete(Arr<FaceSurfXSeg> const& cuts, Face const& face, Surface const& surface,
                        TessEpsCntrl const& tols) {
  // What runs along a side doesn't part the face.
  Arr<FaceSurfXSeg> acrossFace;
  findXSegsNotCoincWithEdges(cuts, &face, tols.getVertexEps(), &acrossFace);
  CutEnds const cutEnds = getCutEnds(acrossFace, face);
  for (EdgeLoop const* loop = face.getFirstLoop(); loop; loop = loop->nextLoop())
    if (!BoundaryWalk(cutEnds, face, surface, tols).isDivided(loop)) return false;
  return true;
}

template <class Condition>
static bool removeCuts(Arr<FaceSurfXSeg>* cuts, Condition const& isSuperfluous) {
  auto const last = std::remove_if(cuts->begin(), cuts->end(), isSuperfluous);
  if (last == cuts->end()) return false;
  cuts->resize(static_cast<int>(last - cuts->begin()));
  return true;
}

Err findCutsAlongSurface(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                         IntersectFaceWithSurfaceOptions const& options, Arr<FaceSurfXSeg>* cuts) {
  bool mayLackCuts = false;
  if (Err const err = intersectFaceWithSurface(face, surface, tols, cuts, &options, &mayLackCuts)) return err;
  refineCutsAtCorners(face, surface, tols, cuts);
  double const tol = tols.getVertexEps();
  // Close to an apex that the surface passes within the tolerance, a cut turns away from the line of contact. The other one,
  // which would part off a sliver with it, is missing then.
  double const maxAngle = mayLackCuts ? UNSET_DOUBLE : TENTH_DEGREE;
  bool const haveSomeGone = removeCuts(cuts, [&](FaceSurfXSeg const& cut) {
    return (cut.m_edgePnts.size() > 2 && liesOutside(cut, face, tol)) || onlyTouches(cut, face, surface, tol, maxAngle);
  });
  if ((!haveSomeGone && !mayLackCuts) || areComplete(*cuts, face, surface, tols)) return ERR_SUCCESS;
  // Straight ones only lie outside where starts and ends don't alternate.
  if (removeCuts(cuts, [&](FaceSurfXSeg const& cut) { return liesOutside(cut, face, tol); }) &&
      areComplete(*cuts, face, surface, tols)) {
    return ERR_SUCCESS;
  }
  return A_FAIL(ERR_FAILURE, 5, "Cannot split a face where a cut along the surface is missing.");
}
