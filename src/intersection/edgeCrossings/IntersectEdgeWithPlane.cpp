#include <algorithm>
#include <cmath>
#include <utility>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/solvers/BracketedRoot.h"
#include "intersection/DifferentialGeometry.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/EdgeSurfaceHit.h"
#include "intersection/edgeCrossings/IntersectEdgeWithSurface.h"
#include "intersection/edgeCrossings/NeighbourAtEnd.h"
#include "intersection/edgeCrossings/RefineEdgeSurfaceIntersection.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "EdgeUtils";

namespace {

// An edge rises an eighth of what its heights turn above a chord, more where its stored points lie unevenly.
constexpr double MAX_BULGE = 0.25;
constexpr double MAX_TOUCH = 0.01;  // as a part of a chord: how far apart one place of contact may be found twice

// Whether the edge is known to be the chord between its stored points: where two planes meet, or a plane and a cylinder
// along its axis.
Err testStraightness(Edge const& edge, double vertexEps, bool* isStraight) {
  *isStraight = false;
  Face const *const face0 = edge.getFace(0), *const face1 = edge.getFace(1);
  if (!face0 || !face1) return ERR_SUCCESS;
  Surface const *const surf0 = face0->getSurface(), *const surf1 = face1->getSurface();
  if (face0->isPlanar() && face1->isPlanar()) {
    if (!surf0 || !surf1) return A_FAIL(ERR_FAILURE, 5, "Missing surface.");
    *isStraight = !surfacesAreCoincident(surf0, surf1);
    return ERR_SUCCESS;
  }
  CylSurf const* const cylinder = surfaceCast<CylSurf>(surfaceCast<CylSurf>(surf0) ? surf0 : surf1);
  Plane const* const plane = surfaceCast<Plane>(surfaceCast<Plane>(surf0) ? surf0 : surf1);
  if (!cylinder || !plane || !plane->isParallelToVec(cylinder->getAxis()) || edge.numPnts() < 1) return ERR_SUCCESS;
  for (int const i : {0, edge.numPnts() - 1}) {
    XYZ pnt0, pnt1;
    face0->evaluate(edge.getPnt(i)[0], pnt0);
    face1->evaluate(edge.getPnt(i)[1], pnt1);
    if (!(vecDist(pnt0, pnt1) < 0.1 * vertexEps)) return ERR_SUCCESS;
  }
  *isStraight = true;
  return ERR_SUCCESS;
}

class HeightOfEdge : public BracketedRoot {
 public:
  HeightOfEdge(Edge const& edge, XYZ const& origin, XYZ const& normal)
      : m_edge(edge), m_origin(origin), m_normal(normal) {}
  Err f(double t, double* value) override {
    XYZ xyz;
    Err const err = m_edge.evalxyz(t, xyz, nullptr, nullptr);
    *value = vecDot(xyz - m_origin, m_normal);
    return err;
  }

 private:
  Edge const& m_edge;
  XYZ m_origin, m_normal;
};

// Looks for changes of side along the stored points of an edge.
class EdgePlaneScanner {
 public:
  EdgePlaneScanner(Edge const& edge, Plane const& plane, double vertexEps, double coplanarTol, bool isStraight,
                   bool needsUVs, Arr<EdgeSurfaceHit>* hits)
      : m_edge(edge),
        m_plane(plane),
        m_origin(plane.getOrigin()),
        m_normal(plane.getNorm()),
        m_numPnts(edge.numPnts()),
        m_vertexEps(vertexEps),
        m_coplanarTol(coplanarTol),
        m_isStraight(isStraight),
        m_needsUVs(needsUVs),
        m_hits(hits) {}

  CompareSetResult scan() {
    StoredPnt before = getStoredPnt(0), after = getStoredPnt(1);
    double bendBefore = 0, bendAfter = 0;  // how much the heights turn at the ends of the chord
    bool areAllZero = true, areAllWithin = true;
    for (int i = 1; i < m_numPnts; ++i) {
      StoredPnt const next = getStoredPnt(i + 1);
      bendAfter = i + 1 < m_numPnts ? std::abs(before.dist - 2 * after.dist + next.dist) : 0;
      for (double const dist : {std::abs(before.dist), std::abs(after.dist)}) {
        areAllZero = areAllZero && dist <= DOUBLE_EPS;
        areAllWithin = areAllWithin && dist < m_coplanarTol;
      }
      Chord const chord{i, before, after};
      bool const isBulge = mayBulge(chord, std::max(bendBefore, bendAfter)) && scanBulge(chord);
      if (!isBulge && mayCross(chord)) scanChord(chord);
      before = after;
      after = next;
      bendBefore = bendAfter;
    }
    if (!m_isStraight) removeGrazes();
    return areAllZero || areAllWithin ? CSR_WHOLE_A : m_hits->empty() ? CSR_DISJOINT : CSR_POINTS;
  }

 private:
  struct StoredPnt {
    XYZ xyz;
    double dist = 0;  // signed, from the plane
  };

  struct Chord {
    int i;  // from stored point i - 1 to i
    StoredPnt before, after;

    bool changesSide() const { return (before.dist < 0 && after.dist >= 0) || (after.dist < 0 && before.dist >= 0); }
    double getGap() const { return std::min(std::abs(before.dist), std::abs(after.dist)); }
  };

  StoredPnt getStoredPnt(int i) const {
    StoredPnt pnt;
    if (i < m_numPnts) (void)m_edge.getEdgePntXyz(i, 0, pnt.xyz);
    pnt.dist = vecDot(pnt.xyz - m_origin, m_normal);
    return pnt;
  }

  bool isEndOnPlane(Chord const& chord) const {
    return (chord.i == 1 && std::abs(chord.before.dist) <= m_vertexEps) ||
           (chord.i == m_numPnts - 1 && std::abs(chord.after.dist) <= m_vertexEps);
  }

  // An end of the edge on the plane counts without a change of side.
  bool mayCross(Chord const& chord) const { return chord.changesSide() || isEndOnPlane(chord); }

  // From a point on the plane the edge may also come back through it before the other end of a chord that crosses.
  bool mayBulge(Chord const& chord, double bend) const {
    if (m_isStraight || m_numPnts < 3) return false;
    return mayCross(chord) ? chord.getGap() <= DOUBLE_EPS || isEndOnPlane(chord) : chord.getGap() < MAX_BULGE * bend;
  }

  void scanChord(Chord const& chord) {
    double const fall = chord.before.dist - chord.after.dist;
    if (std::abs(fall) <= DOUBLE_EPS && !(m_isStraight && chord.changesSide())) return;
    double const fraction = std::clamp(chord.before.dist / fall, 0.0, 1.0);
    // A straight edge whose end is close to the plane only meets it beyond the chord, if at all.
    bool const leadsOn = (chord.i > 1 && fraction <= 0) || (chord.i < m_numPnts - 1 && fraction >= 1);
    if (m_isStraight && !chord.changesSide() && leadsOn) return;

    EdgeSurfaceHit hit = EdgeSurfaceHit::onChord(m_edge, chord.i, fraction);
    if (!m_isStraight || m_needsUVs)
      projectToPlane((1 - fraction) * chord.before.xyz + fraction * chord.after.xyz, &hit);
    if (m_isStraight) {
      m_hits->append(hit);
      return;
    }
    bool const isRefined = !refine(&hit);
    // Near another crossing the refinement may end there.
    if (isRefined && chord.changesSide() && !isOnChord(hit, chord))
      (void)refineFromEdge(getParam(chord.i - 1), getParam(chord.i), &hit);
    EdgeSurfaceHit second;
    bool const hasSecond =
        isRefined && findSecondHit(chord, fraction, &second) && (isBeyondEnds(hit) || !areOne(hit, second));
    if (hasSecond && second.param < hit.param) std::swap(hit, second);
    addHit(hit);
    if (hasSecond) addHit(second);
  }

  // An edge that leaves the plane at its end may come back before the next stored point, also where it seems to have no bulge.
  // Searches again from there.
  bool findSecondHit(Chord const& chord, double fraction, EdgeSurfaceHit* second) const {
    bool const isEnd = !chord.changesSide() || (chord.i == 1 && std::abs(chord.before.dist) < DOUBLE_EPS) ||
                       (chord.i == m_numPnts - 1 && std::abs(chord.after.dist) < DOUBLE_EPS);
    if (m_numPnts < 3 || !isEnd || (fraction >= DOUBLE_EPS && fraction <= 1 - DOUBLE_EPS)) return false;
    *second = getStoredHit(chord, /*isAfter=*/fraction < DOUBLE_EPS);
    return !refine(second) && isOnChord(*second, chord);
  }

  // The edge may bulge across the plane and come back between two stored points on one side of it, or from one on it. False:
  // only the chord tells whether it crosses.
  bool scanBulge(Chord const& chord) {
    double top, height;
    EdgeSurfaceHit touch;
    if (refineEdgeTanDirPoint(&m_edge, getParam(chord.i - 1), getParam(chord.i), m_normal, &top) ||
        getRefinedHeight(top, &height) || m_edge.evalUV(top, &touch.pnt))
      return false;
    bool const isClose = std::abs(height) <= m_vertexEps, isChordCrossing = mayCross(chord);
    StoredPnt const& farther = std::abs(chord.before.dist) > std::abs(chord.after.dist) ? chord.before : chord.after;
    EdgeSurfaceHit out, back;
    bool const isFlat = std::abs(farther.dist) <= DOUBLE_EPS;  // the chord lies in the plane
    bool const isAcross = isFlat || (height < 0) != (farther.dist < 0);
    if (isAcross && std::abs(height) > DOUBLE_EPS) {
      if (findEndOfBulge(chord, /*isBehind=*/false, top, isClose, &out) ||
          findEndOfBulge(chord, /*isBehind=*/true, top, isClose, &back))
        return false;
      if (!areOne(out, back)) {
        addHit(out);
        addHit(back);
        return true;
      }
    }
    bool const isNearest = isAcross || std::abs(height) <= chord.getGap() + DOUBLE_EPS;
    XYZ xyz;
    if (!isClose || !isNearest || isChordCrossing || findFaceContact(top, touch.pnt) == FaceContact::Outside ||
        m_edge.evalxyz(top, xyz, nullptr, nullptr)) {
      return false;
    }
    touch.param = top;
    projectToPlane(xyz, &touch);
    addHit(touch);
    return true;
  }

  // Where the edge reaches across the plane within the tolerance and the plane all but touches a face as well, it cuts off
  // nothing there, wherever the stored points lie.
  void removeGrazes() {
    for (int i = 0; i + 1 < m_hits->size();) {
      EdgeSurfaceHit top;
      FaceContact const contact = findGraze((*m_hits)[i].param, (*m_hits)[i + 1].param, &top);
      if (contact == FaceContact::None || isBesideSection(i)) {
        ++i;
        continue;
      }
      m_hits->remove(i + 1);
      if (contact == FaceContact::Inside)
        (*m_hits)[i++] = top;
      else
        m_hits->remove(i);
    }
  }

  // Whether a pair of hits is next to an end of the edge from which a section has to start: at a pole, and where another edge
  // lies in the plane.
  bool isBesideSection(int i) const {
    return (i == 0 && isSectionBoundTo(START_OF_EDGE)) || (i == m_hits->size() - 2 && isSectionBoundTo(END_OF_EDGE));
  }

  bool isSectionBoundTo(WhichEnd end) const {
    int const pnt = end == START_OF_EDGE ? 0 : m_numPnts - 1;
    if (std::abs(getStoredPnt(pnt).dist) > m_vertexEps) return false;
    for (int const side : {0, 1}) {
      Face const* const face = m_edge.getFace(side);
      if (!face) continue;
      if (face->getSurface()->isSingularPoint(m_edge.getPnt(pnt)[side])) return true;
      Edge const* const neighbour = getNeighbourAtEnd(&m_edge, end, face).m_pEdge;
      if (neighbour && neighbour != &m_edge && liesInPlane(*neighbour)) return true;
    }
    return false;
  }

  bool liesInPlane(Edge const& edge) const {
    for (int i = 0; i < edge.numPnts(); ++i) {
      XYZ xyz;
      (void)edge.getEdgePntXyz(i, edge.getFace(0) ? 0 : 1, xyz);
      if (std::abs(vecDot(xyz - m_origin, m_normal)) > m_vertexEps) return false;
    }
    return true;
  }

  // From which side of the body the plane touches a face. From inside, as the wall of a hole, it goes on through the body and
  // cuts the faces around it: there the edge meets it once.
  enum class FaceContact { None, Outside, Inside };

  FaceContact findGraze(double start, double end, EdgeSurfaceHit* top) const {
    double height;
    XYZ xyz;
    if (getRefinedHeight((start + end) / 2, &height) || std::abs(height) > m_vertexEps ||
        refineEdgeTanDirPoint(&m_edge, start, end, m_normal, &top->param) || getRefinedHeight(top->param, &height) ||
        std::abs(height) > m_vertexEps || m_edge.evalUV(top->param, &top->pnt) ||
        m_edge.evalxyz(top->param, xyz, nullptr, nullptr))
      return FaceContact::None;
    projectToPlane(xyz, top);
    return findFaceContact(top->param, top->pnt);
  }

  FaceContact findFaceContact(double param, EdgePnt const& pnt) const {
    XYZ bend;
    if (m_edge.evalxyz(param, nullptr, nullptr, bend)) return FaceContact::None;
    FaceContact contact = FaceContact::None;
    for (int const side : {0, 1}) {
      Face const* const face = m_edge.getFace(side);
      XYZ normal;
      if (face) face->evaluate(pnt[side], nullptr, nullptr, nullptr, normal);
      if (!face || !vecsAreParallel(normal, m_normal) || isSaddlePoint(*face->getSurface(), pnt[side])) continue;
      if (vecDot(bend, normal) <= 0) return FaceContact::Outside;
      contact = FaceContact::Inside;
    }
    return contact;
  }

  // An end of the edge within the tolerance counts as on the plane, unless the whole bulge does or the edge, led on, would
  // meet the plane farther away.
  Err findEndOfBulge(Chord const& chord, bool isBehind, double top, bool isClose, EdgeSurfaceHit* hit) const {
    double const dist = std::abs((isBehind ? chord.after : chord.before).dist);
    double const param = getParam(isBehind ? chord.i : chord.i - 1);
    if (dist > DOUBLE_EPS && !refineFromEdge(std::min(param, top), std::max(param, top), hit)) return ERR_SUCCESS;
    bool const isEnd = chord.i == (isBehind ? m_numPnts - 1 : 1);
    if (dist > (isEnd && !isClose ? m_vertexEps : DOUBLE_EPS)) return ERR_FAILURE;
    *hit = getStoredHit(chord, isBehind);
    EdgeSurfaceHit refined = *hit;
    if (isEnd && !refine(&refined) && isBeyondEnds(refined)) *hit = refined;
    return ERR_SUCCESS;
  }

  EdgeSurfaceHit getStoredHit(Chord const& chord, bool isAfter) const {
    EdgeSurfaceHit hit = EdgeSurfaceHit::onChord(m_edge, chord.i, isAfter ? 1 : 0);
    projectToPlane(isAfter ? chord.after.xyz : chord.before.xyz, &hit);
    return hit;
  }

  void projectToPlane(XYZ const& xyz, EdgeSurfaceHit* hit) const { (void)m_plane.projectPntToSurf(xyz, hit->surfUV); }

  Err refine(EdgeSurfaceHit* hit) const {
    return refineEdgeSurfaceIntersection(&m_edge, &m_plane, &hit->pnt, hit->surfUV, &hit->param);
  }

  double getParam(int i) const { return i / (m_numPnts - 1.0); }

  static bool isBetween(EdgeSurfaceHit const& hit, double start, double end) {
    return hit.param >= start - DOUBLE_EPS && hit.param <= end + DOUBLE_EPS;
  }
  bool isOnChord(EdgeSurfaceHit const& hit, Chord const& chord) const {
    return isBetween(hit, getParam(chord.i - 1), getParam(chord.i));
  }

  // The same from where the edge itself, not its chord, changes side between two parameters.
  Err refineFromEdge(double start, double end, EdgeSurfaceHit* hit) const {
    EdgeSurfaceHit crossing = *hit;
    HeightOfEdge height(m_edge, m_origin, m_normal);
    if (Err const err = height.solve(start, end, &crossing.param)) return err;
    XYZ xyz;
    if (m_edge.evalUV(crossing.param, &crossing.pnt) || m_edge.evalxyz(crossing.param, xyz, nullptr, nullptr))
      return ERR_FAILURE;
    projectToPlane(xyz, &crossing);
    *hit = crossing;
    if (refine(hit) || !isBetween(*hit, start, end)) *hit = crossing;
    return ERR_SUCCESS;
  }

  // A hit doesn't count again where the last one was.
  void addHit(EdgeSurfaceHit const& hit) {
    if (isBeyondEnds(hit)) return;
    if (m_hits->empty() || !areOne(m_lastHit, hit)) m_hits->append(hit);
    m_lastHit = hit;
  }

  bool isBeyondEnds(EdgeSurfaceHit const& hit) const { return hit.isBeyondEnds(m_edge, TessEpsCntrl().getVertexEps()); }

  // Where the edge only touches the plane, the refinement may end some way off the place of contact: on a large circle that
  // is more than the vertex tolerance. But the edge doesn't leave the plane in between.
  bool areOne(EdgeSurfaceHit const& a, EdgeSurfaceHit const& b) const {
    XYZ pntA, pntB;
    m_plane.evaluate(a.surfUV, pntA);
    m_plane.evaluate(b.surfUV, pntB);
    if (vecDistSqr(pntA, pntB) <= m_vertexEps * m_vertexEps) return true;
    if (std::abs(a.param - b.param) * (m_numPnts - 1) > MAX_TOUCH) return false;
    double height, heightA, heightB;
    if (getRefinedHeight((a.param + b.param) / 2, &height)) return false;
    if (std::abs(height) <= DOUBLE_EPS) return true;
    // The end of a divided edge may lie beside the refined edge by a little more.
    return !getRefinedHeight(a.param, &heightA) && !getRefinedHeight(b.param, &heightB) &&
           std::abs(height) <= std::max(std::abs(heightA), std::abs(heightB));
  }

  Err getRefinedHeight(double param, double* height) const {
    EdgePnt pnt;
    if (Err const err =
            evalRefinedEdgePoint(&m_edge, param, &pnt, /*refinementCurve=*/nullptr, /*refineParam=*/false)) {
      return err;
    }
    int const side = m_edge.getFace(0) ? 0 : 1;
    XYZ xyz;
    m_edge.getFace(side)->evaluate(pnt[side], xyz);
    *height = vecDot(xyz - m_origin, m_normal);
    return ERR_SUCCESS;
  }

  Edge const& m_edge;
  Plane const& m_plane;
  XYZ const m_origin, m_normal;
  int const m_numPnts;
  double const m_vertexEps, m_coplanarTol;
  bool const m_isStraight, m_needsUVs;
  Arr<EdgeSurfaceHit>* m_hits;

  EdgeSurfaceHit m_lastHit;
};

// Whether the edge only touches the plane with its end.
Err testTouchingEnd(Edge const& edge, WhichEnd end, Plane const& plane, bool* isTouching) {
  *isTouching = false;
  EdgePntVec pntVec;
  EdgePnt const& pnt = edge.getPnt(end == START_OF_EDGE ? 0 : edge.numPnts() - 1);
  if (edge.evalRefinedUVDirs(end, pnt, &pntVec, /*keepChordDir=*/true)) return ERR_SUCCESS;
  int const side = edge.getFace(0) ? 0 : 1;
  Surface const* const surface = edge.getFace(side) ? edge.getFace(side)->getSurface() : nullptr;
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Edge has no faces, or null surface.");
  XYZ tangent;
  if (surface->evaluateVec(pnt[side], pntVec.m_dir[side], tangent)) return ERR_FAILURE;
  *isTouching = vecsAreOrthogonal(tangent, plane.getNorm());
  return ERR_SUCCESS;
}

Err removeTouchingEnds(Edge const& edge, Plane const& plane, double vertexEps, Arr<EdgeSurfaceHit>* hits) {
  for (int i = 0; i < hits->size();) {
    WhichEnd const end = isEndpointOfEdge((*hits)[i].param, &edge, vertexEps);
    bool isTouching = false;
    if (end != NOT_AN_ENDPOINT && testTouchingEnd(edge, end, plane, &isTouching)) return ERR_FAILURE;
    if (isTouching)
      hits->remove(i);
    else
      ++i;
  }
  return ERR_SUCCESS;
}

}

CompareSetResult intersectEdgeWithPlane(Edge const* edge, Plane const* plane, TessEpsCntrl const* tols,
                                        bool dropTouching, Arr<double>* edgeParams, Arr<EdgePnt>* edgePnts,
                                        Arr<double[2]>* surfUVs, double coplanarTol) {
  if (!edge->getFace(0) && !edge->getFace(1))
    return A_FAIL(CSR_FAILURE, 5, "intersectEdgeWithPlane expects a 2-sided edge");
  double const vertexEps = tols->getVertexEps();
  bool isStraight = false;
  if (testStraightness(*edge, vertexEps, &isStraight)) return CSR_FAILURE;

  Arr<EdgeSurfaceHit> hits;
  CompareSetResult result =
      EdgePlaneScanner(*edge, *plane, vertexEps, coplanarTol, isStraight, surfUVs != nullptr, &hits).scan();
  if (result != CSR_WHOLE_A && dropTouching) {
    if (removeTouchingEnds(*edge, *plane, vertexEps, &hits))
      result = CSR_FAILURE;
    else
      result = hits.empty() ? CSR_DISJOINT : CSR_POINTS;
  }
  appendHits(hits, edgeParams, edgePnts, surfUVs);
  return result;
}
