#include "intersection/faceSurface/BoundaryContacts.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/EntersFaceType.h"
#include "intersection/edgeCrossings/EdgeSides.h"
#include "intersection/faceSurface/IntersectFaceBoundaryWithSurface.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceInt";

namespace {

// One edge of the loop. Parameters, starts and ends are those along the loop.
struct Stretch {
  Edge* edge;
  bool isReversed;
  EdgeSides sides;

  double toLoop(double param) const { return isReversed ? 1 - param : param; }
  bool meetsSurfaceAt(double end) const {
    return !sides.liesInSurface && (toLoop(end) == 0 ? sides.atStart : sides.atEnd) == 0;
  }
  SurfaceSide getSide(double param, bool isAhead) const {
    if (sides.liesInSurface) return 0;
    bool const isAfter = isAhead != isReversed;
    for (SurfaceContact const& contact : sides.contacts)
      if (toLoop(contact.param) == param) return isAfter ? contact.after : contact.before;
    return isAfter ? sides.atStart : sides.atEnd;
  }
};

// One of the two ways on which the boundary leaves a place.
struct WayOut {
  Edge const* edge = nullptr;
  SurfaceSide side = 0;  // 0: in the surface
  XYZ dir;
  bool isClear = false;  // it leaves the surface by more than the tolerance
};

class LoopFollower {
 public:
  LoopFollower(EdgeLoop* loop, Face const& face, Surface const& surface, TessEpsCntrl const& tols)
      : m_face(face), m_surface(surface), m_tols(tols), m_isOpen(loop->isOpen()) {
    for (EdgeLoopIter it(loop); !it.isDone(); it.increment()) {
      Edge* const edge = it.data();
      m_stretches.append({edge, !edge->runsWithLoop(edge->getSide(&face)), findSides(*edge, {false, false})});
    }
    // Where one edge at a vertex lies in the surface, the other one has to come to that vertex.
    for (int i = 0; i < m_stretches.size(); ++i) {
      Stretch& stretch = m_stretches[i];
      int const neighbours[2] = {getPrev(i), getNext(i)};
      bool const usesVertex[2] = {m_stretches[neighbours[stretch.isReversed]].sides.liesInSurface,
                                  m_stretches[neighbours[!stretch.isReversed]].sides.liesInSurface};
      if (usesVertex[0] || usesVertex[1]) stretch.sides = findSides(*stretch.edge, usesVertex);
    }
  }

  Err appendContacts(Arr<BoundaryContact>* contacts, crs::Set<Edge const*>* coincEdges) const {
    for (int i = 0; i < m_stretches.size(); ++i) {
      if (m_stretches[i].sides.hasFailed)
        return A_FAIL(ERR_FAILURE, 5, "Error or unexpected result from intersectEdgeWithSurface.");
      if (m_stretches[i].sides.liesInSurface) {
        coincEdges->insert(m_stretches[i].edge);
        if (appendTangency(i, contacts)) return ERR_FAILURE;
      }
      Arr<SurfaceContact> asFound = m_stretches[i].sides.contacts;
      std::sort(asFound.begin(), asFound.end(), [](auto const& a, auto const& b) { return a.hit < b.hit; });
      for (SurfaceContact const& contact : asFound)
        if (!isListed(i, contact.param) && appendContact(i, contact.param, contact.pnt, contacts)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

 private:
  EdgeSides findSides(Edge const& edge, bool const (&usesVertex)[2]) const {
    return findEdgeSides(edge, m_surface, m_tols, m_tols.getVertexEps(), usesVertex, /*keepsBelow=*/false);
  }

  // Inside an edge in the surface, where the intersection turns round.
  Err appendTangency(int i, Arr<BoundaryContact>* contacts) const {
    Arr<double> params;
    Arr<EdgePnt> pnts;
    Arr<double[2]> surfUVs;
    if (findIsolatedTangenciesInsideCoincEdge(m_stretches[i].edge, &m_face, &m_surface, m_tols, &params, &pnts,
                                              &surfUVs, /*append=*/false)) {
      return ERR_FAILURE;
    }
    return params.empty() ? ERR_SUCCESS : appendContact(i, params[0], pnts[0], contacts);
  }

  static bool isSeam(Edge const& edge) { return edge.getFace(0) == edge.getFace(1); }
  int getNext(int i) const { return (i + 1) % m_stretches.size(); }
  int getPrev(int i) const { return (i + m_stretches.size() - 1) % m_stretches.size(); }

  // A vertex counts once, on the edge that comes first, and so does a seam.
  bool isListed(int i, double param) const {
    for (int j = 0; isSeam(*m_stretches[i].edge) && j < i; ++j)
      if (m_stretches[j].edge == m_stretches[i].edge) return true;
    double const loopParam = m_stretches[i].toLoop(param);
    if (loopParam > 0 && loopParam < 1) return false;
    int const neighbour = loopParam == 0 ? getPrev(i) : getNext(i);
    return neighbour == i ? param == 1 : neighbour < i && m_stretches[neighbour].meetsSurfaceAt(1 - loopParam);
  }

  Err appendContact(int i, double param, EdgePnt const& pnt, Arr<BoundaryContact>* contacts) const {
    BoundaryContact& contact = contacts->extend();
    contact.place = PntOnEdge(m_stretches[i].edge, param, pnt);
    m_face.evaluate(pnt[m_stretches[i].edge->getSide(&m_face)], contact.pnt);
    Err const err = m_surface.projectPntToSurf(contact.pnt, contact.surfUV);
    if (err && err != ERR_SINGULAR) return ERR_FAILURE;
    findSection(i, &contact);
    return ERR_SUCCESS;
  }

  void findSection(int i, BoundaryContact* contact) const {
    Stretch const& stretch = m_stretches[i];
    UV const uv(contact->place.m_edgePnt[stretch.edge->getSide(&m_face)]);
    XYZ faceNormal, surfaceNormal;
    m_face.evaluate(uv, nullptr, nullptr, nullptr, faceNormal);
    m_surface.evaluate(contact->surfUV, nullptr, nullptr, nullptr, surfaceNormal);
    if (m_isOpen || isSeam(*stretch.edge) || m_face.getSurface()->isSingularPoint(uv) ||
        vecsAreParallel(faceNormal, surfaceNormal) || vecCrossUnit(faceNormal, surfaceNormal, contact->ahead)) {
      return;
    }
    WayOut on, back;
    double const param = stretch.toLoop(contact->place.m_edgeParam);
    if (findWayOut(i, param, /*isAhead=*/true, &on) || findWayOut(i, param, /*isAhead=*/false, &back)) return;

    // The face lies between the way on and the way back, counter-clockwise.
    Sector const first = getSector(on, contact->ahead), last = getSector(back, contact->ahead);
    int const width = first == last && reachesThrough(on, back, faceNormal, surfaceNormal) ? 4 : (last - first + 4) % 4;
    auto const isInFace = [&](Sector sector) { return (sector - first + 4) % 4 <= width; };
    contact->isKnown = true;
    contact->runsAhead = isInFace(AHEAD);
    contact->runsBehind = isInFace(BEHIND);
    contact->isClear = on.isClear && back.isClear;
  }

  Err findWayOut(int i, double param, bool isAhead, WayOut* way) const {
    if (param == (isAhead ? 1 : 0)) {
      i = isAhead ? getNext(i) : getPrev(i);
      param = 1 - param;
    }
    way->edge = m_stretches[i].edge;
    way->side = m_stretches[i].getSide(param, isAhead);
    way->isClear = leavesSurface(m_stretches[i], param, isAhead);
    if (m_stretches[i].edge->evalxyz(param, &m_face, nullptr, way->dir, nullptr)) return ERR_FAILURE;
    if (!isAhead) way->dir = -way->dir;
    return way->dir.unit();
  }

  // Halfway to the next contact or to the end of the edge, and before that, as halfway the edge may touch the surface. Twice the
  // tolerance, as tips that are too thin for an edge reach so far.
  bool leavesSurface(Stretch const& stretch, double param, bool isAhead) const {
    double end = isAhead ? 1 : 0;
    for (SurfaceContact const& contact : stretch.sides.contacts) {
      double const other = stretch.toLoop(contact.param);
      if (isAhead ? other > param && other < end : other < param && other > end) end = other;
    }
    for (double const share : {0.5, 0.25}) {
      XYZ pnt;
      double foot[2], dist = 0;
      if (!stretch.edge->evalxyz(param + share * (end - param), &m_face, pnt, nullptr, nullptr) &&
          !m_surface.projectPntToSurf(pnt, foot, &dist) && dist >= 2 * m_tols.getVertexEps()) {
        return true;
      }
    }
    return false;
  }

  // Round a place, counter-clockwise as seen against the face's normal.
  enum Sector { AHEAD, BELOW_SURFACE, BEHIND, ABOVE_SURFACE };
  static Sector getSector(WayOut const& way, XYZ const& ahead) {
    if (way.side == 0) return vecDot(way.dir, ahead) > 0 ? AHEAD : BEHIND;
    return way.side > 0 ? ABOVE_SURFACE : BELOW_SURFACE;
  }

  // Where the boundary comes to the surface and goes back to the same side: whether the face reaches through the surface, as at
  // the tip of a notch. At a tip between arcs that touch only their bends tell, as the directions differ by rounding. Elsewhere
  // than at corners the face lies to the left of its boundary.
  bool reachesThrough(WayOut const& on, WayOut const& back, XYZ const& faceNormal, XYZ const& surfaceNormal) const {
    double const turn = vecVolume(on.dir, back.dir, faceNormal);
    if (std::abs(turn) > TENTH_DEGREE) return turn < 0;
    bool isThin;
    if (on.edge->is3DArc() && back.edge->is3DArc() && vecDot(on.dir, back.dir) > 0 &&
        !cuspIsThin(&m_face, back.edge, m_tols, &isThin))
      return !isThin;
    XYZ left;
    vecCross(faceNormal, on.dir, left);
    return vecDot(left, surfaceNormal) * on.side < 0;
  }

  Face const& m_face;
  Surface const& m_surface;
  TessEpsCntrl const& m_tols;
  bool m_isOpen;
  Arr<Stretch> m_stretches;
};

}

Err findBoundaryContacts(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                         Arr<BoundaryContact>* contacts, crs::Set<Edge const*>* coincEdges) {
  for (EdgeLoop* loop = const_cast<Face&>(face).getFirstLoop(); loop; loop = loop->nextLoop())
    if (LoopFollower(loop, face, surface, tols).appendContacts(contacts, coincEdges)) return ERR_FAILURE;
  return ERR_SUCCESS;
}
