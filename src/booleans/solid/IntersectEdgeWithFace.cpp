#include "booleans/solid/IntersectEdgeWithFace.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/TrfUV.h"
#include "booleans/solid/EdgeFaceIntPnt.h"
#include "curves/distance/LineSegments.h"
#include "faceops/queries/FaceCoincidence.h"
#include "intersection/DifferentialGeometry.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/EdgeHeights.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "intersection/edgeCrossings/EdgeSurfaceHit.h"
#include "intersection/edgeCrossings/IntersectEdgeWithSurface.h"
#include "intersection/edgeCrossings/IntersectEdges.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/Plane.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "intersectEdgeWithFace";

namespace {

class EdgeFaceIntersector {
 public:
  EdgeFaceIntersector(Edge const& edge, Face const& face, TessEpsCntrl const& tols, bool keepsRims, bool isFurtherTry,
                      Arr<ConstEdgeFaceIntPnt>& pnts)
      : m_edge(edge),
        m_face(face),
        m_tols(tols),
        m_tol(tols.getVertexEps()),
        m_keepsRims(keepsRims),
        m_isFurtherTry(isFurtherTry),
        m_pnts(pnts) {}

  // Singular parameters were met at an end of an edge in the surface, and may be wrong.
  bool isSingular() const { return m_isSingular; }

  // Where the edge runs along the surface, as that of a wall along a spline on its plaster, rounding makes it cross that again and
  // again. Of such crossings only the first and the last along the edge stay.
  //
  // Where the Boolean is refused then, one between them stays too if findCut wants it. And with joinsTouches, where the edge merely
  // touches, so that they are hairs apart, but too far for one vertex, one in their middle takes their place.
  void thinOutCrossings(bool joinsTouches, Arr<double>* params, Arr<EdgePnt>* edgePnts, Arr<double[2]>* uvs) const {
    std::vector<int> alongEdge(params->size());
    std::iota(alongEdge.begin(), alongEdge.end(), 0);
    std::sort(alongEdge.begin(), alongEdge.end(), [params](int a, int b) { return (*params)[a] < (*params)[b]; });
    auto const moveTo = [&](EdgeSurfaceHit const& hit, int i) {
      (*params)[i] = hit.param;
      (*edgePnts)[i] = hit.pnt;
      (*uvs)[i][0] = hit.surfUV.u;
      (*uvs)[i][1] = hit.surfUV.v;
    };
    std::vector<int> unwanted;
    for (auto start = alongEdge.begin(), end = start; start != alongEdge.end(); start = end) {
      do ++end;
      while (end != alongEdge.end() && staysOnSurface((*params)[end[-1]], (*params)[*end]));
      if (end - start == 1) continue;
      double const first = (*params)[*start], last = (*params)[end[-1]];
      EdgeSurfaceHit hit;
      if (joinsTouches && findTouch(first, last, &hit)) {
        moveTo(hit, *start);
        unwanted.insert(unwanted.end(), start + 1, end);
      } else if (end - start > 2) {
        bool const isCut = m_isFurtherTry && findCut(first, last, &hit);
        if (isCut) moveTo(hit, start[1]);
        unwanted.insert(unwanted.end(), start + (isCut ? 2 : 1), end - 1);
      }
    }
    std::sort(unwanted.rbegin(), unwanted.rend());
    for (int i : unwanted) {  // the others keep their order: vertices follow it
      params->remove(i);
      edgePnts->remove(i);
      uvs->remove(i);
    }
  }

  Err addCrossing(double param, EdgePnt const& edgePnt, UV const& uv) {
    if (touchesWall(param, edgePnt)) return ERR_SUCCESS;
    PntOnConstEdge pnt(&m_edge, param, edgePnt);
    keepDirection(pnt);
    return addPnt(param, pnt.m_edgePnt, uv, /*isCrossing=*/true);
  }

  // The end from which a straight edge stays near a plane up to the crossing; -1: none. Where one of them is curved, the edge
  // may only touch at the corner, and with that vertex alone a whole operand can count as inside or outside.
  int findGrazingCorner(double param) const {
    Plane const* const plane = surfaceCast<Plane>(m_face.getSurface());
    if (!plane || m_edge.numPnts() > 2) return -1;
    EdgeHeights const heights(m_edge, *plane);
    for (int end : {0, 1}) {
      if (std::abs(heights.getStoredStop(end).height) <= m_tol &&
          isEndpointOfEdge(param, &m_edge, m_tol) == NOT_AN_ENDPOINT)
        return end;
    }
    return -1;
  }

  // Moves the crossing of a straight edge with a plane to the nearest corner of the face that the edge passes. With orEdges, where
  // there is none, to the nearest place where it passes a straight edge of the face: that crosses the faces beside it there too.
  void moveToBoundary(bool orEdges, double* param, EdgePnt* edgePnt, double* uv) const {
    if (!m_face.isPlanar() || m_edge.numPnts() > 2) return;
    XYZ crossing;
    m_face.evaluate(uv, crossing);
    double nearest = UNSET_DOUBLE;
    auto const moveIfNearer = [&](UV const& uvAtPlace) {
      XYZ place;
      m_face.evaluate(uvAtPlace, place);
      double const way = vecDist(place, crossing);
      double paramAtPlace, dist;
      EdgePnt pntAtPlace;
      if (way >= nearest || m_edge.projectPnt(place, &paramAtPlace, &pntAtPlace, &dist) || dist > m_tol) return;
      nearest = way;
      *param = paramAtPlace;
      *edgePnt = pntAtPlace;
      uv[0] = uvAtPlace.u;
      uv[1] = uvAtPlace.v;
    };
    UV place;
    for (ConstEdgeLoopIter it(&m_face); !it.isDone(); it.increment()) {
      it.data()->getEndUV(it.data()->getSide(&m_face), /*loopEnd=*/0, place);
      moveIfNearer(place);
    }
    if (!orEdges || nearest < UNSET_DOUBLE) return;
    for (ConstEdgeLoopIter it(&m_face); !it.isDone(); it.increment())
      if (findNearestPlace(*it.data(), &place)) moveIfNearer(place);
  }

  // One that lies in the face's surface.
  Err addEnd(int end) {
    UV uv;
    double dist;
    if (m_edge.evalxyz(end, m_ends[end], nullptr, nullptr)) return ERR_FAILURE;
    if (projectPnt(m_face, m_ends[end], uv, &dist)) return ERR_FAILURE;
    if (dist > m_tol)
      return A_FAIL(ERR_FAILURE, 5, "intersectEdgeWithSurface says edge lies in face, but end point is far from face.");
    return addPnt(end, end == 0 ? m_edge.m_first : m_edge.m_last, uv, /*isCrossing=*/false);
  }

  // Where neither edge separates different surfaces, only their crossing tells where they meet. Add both ends before.
  Err addCrossingsWithSmoothEdges() {
    if (!liesInOneSurface(m_edge)) return ERR_SUCCESS;
    for (ConstEdgeLoopIter it(&m_face); !it.isDone(); it.increment()) {
      Edge const& bndEdge = *it.data();
      if (!liesInOneSurface(bndEdge) || !lieOnOneSurface(bndEdge.getFace(0), m_edge.getFace(0))) continue;
      int const side = bndEdge.getSide(&m_face);
      if (side < 0) return reportInconsistency();
      Arr<ConstEdgeIntPnt> crossings;
      if (intersectEdges(&m_edge, &bndEdge, m_tols, &crossings, /*overlaps=*/nullptr, /*oldRules=*/false))
        return ERR_FAILURE;
      for (ConstEdgeIntPnt const& crossing : crossings) addInnerCrossing(crossing, side);
    }
    return ERR_SUCCESS;
  }

 private:
  static Err reportInconsistency() {
    return A_FAIL(ERR_FAILURE, 5, "Topological inconsistency in intersectEdgeWithFace.");
  }

  Err projectPnt(Face const& face, XYZ const& pnt, double* uv, double* dist) {
    Err const err = face.projectPntToSurf(pnt, uv, dist);
    if (err == ERR_SINGULAR) m_isSingular = true;
    return err == ERR_SINGULAR ? ERR_SUCCESS : err;
  }

  // Between two neighbouring crossings.
  bool staysOnSurface(double start, double end) const {
    int const numSteps = 4 + static_cast<int>((end - start) * m_edge.numPnts());
    EdgeSurfaceHit hit;
    for (int i = 1; i < numSteps; ++i)
      if (!findOnSurface(std::lerp(start, end, static_cast<double>(i) / numSteps), &hit)) return false;
    return true;
  }

  // False where the edge isn't on the surface. Its curve may stray by more than the tolerance, so the point is refined.
  bool findOnSurface(double param, EdgeSurfaceHit* hit) const {
    int const side = m_edge.getFace(0) ? 0 : 1;
    XYZ xyz;
    hit->param = param;
    if (evalRefinedEdgePoint(&m_edge, param, &hit->pnt, /*refinementCurve=*/nullptr, /*refineParam=*/false))
      return false;
    m_edge.getFace(side)->evaluate(hit->pnt[side], xyz);
    return isOnSurface(xyz, &hit->surfUV);
  }

  bool isOnSurface(XYZ const& pnt, UV* foot) const {
    double dist;
    return !m_face.projectPntToSurf(pnt, *foot, &dist) && dist <= m_tol;
  }

  // Where the edge touches the surface, if both crossings come from that. An end of the edge needs a vertex of its own.
  bool findTouch(double first, double last, EdgeSurfaceHit* touch) const {
    double const maxLength = 20 * m_tol, middle = std::midpoint(first, last);
    XYZ ends[2];
    return !m_edge.evalxyz(first, ends[0], nullptr, nullptr) && !m_edge.evalxyz(last, ends[1], nullptr, nullptr) &&
           vecDist(ends[0], ends[1]) <= maxLength && isEndpointOfEdge(middle, &m_edge, maxLength) == NOT_AN_ENDPOINT &&
           findOnSurface(middle, touch);
  }

  // Later the middle of the piece between two crossings tells whether it lies on the face. But between few stored points an edge
  // may stray by more than the tolerance. So it is cut once more, where both parts get an accurate point in their middle: a split
  // divides each into as many equal steps as it has chords, rounded up, and that has to be an even number. Where the crossings lie
  // inside the edge, later splits divide the parts anew, and it holds only mostly.
  bool findCut(double first, double last, EdgeSurfaceHit* cut) const {
    double const chord = 1. / (m_edge.numPnts() - 1), middle = std::midpoint(first, last);
    double const numChordsInHalf = (last - first) / 2 / chord;
    XYZ stored;
    UV foot;
    if (numChordsInHalf <= 1 || m_edge.evalxyz(middle, stored, nullptr, nullptr) || isOnSurface(stored, &foot))
      return false;
    bool const isEven = static_cast<int>(std::ceil(numChordsInHalf)) % 2 == 0;
    return findOnSurface(isEven ? middle : middle - chord, cut);
  }

  // Where the edge comes nearest to a boundary edge, on the face. False if one of them isn't straight.
  bool findNearestPlace(Edge const& bndEdge, UV* uv) const {
    XYZ ends[2], bndEnds[2];
    double fractions[2];
    EdgePnt pnt;
    if (bndEdge.numPnts() > 2 || m_edge.getEndsXyz(ends[0], ends[1]) || bndEdge.getEndsXyz(bndEnds[0], bndEnds[1]))
      return false;
    findNearestOnSegments(ends[0], ends[1], bndEnds[0], bndEnds[1], fractions);
    if (bndEdge.evalUV(fractions[1], &pnt)) return false;
    *uv = UV(pnt[bndEdge.getSide(&m_face)]);
    return true;
  }

  bool lieOnOneSurface(Face const* first, Face const* second) const {
    bool hasMap = false;
    TrfUV map;
    return first && second && facesAreCoincident(first, second, nullptr, &hasMap, &map, &m_tols) && hasMap;
  }
  bool liesInOneSurface(Edge const& edge) const { return lieOnOneSurface(edge.getFace(0), edge.getFace(1)); }

  // Whether a plane only touches a face beside the edge there, between two stored points. The edge stays whole. At a saddle the
  // plane cuts the face, as it does on the inner side of a torus.
  bool touchesWall(double param, EdgePnt const& edgePnt) const {
    Plane const* const plane = surfaceCast<Plane>(m_face.getSurface());
    if (!plane || isEndpointOfEdge(param, &m_edge, m_tol) != NOT_AN_ENDPOINT) return false;
    EdgeHeights const heights(m_edge, *plane);
    int const last = m_edge.numPnts() - 1, before = std::clamp(static_cast<int>(param * last), 0, last - 1);
    if ((heights.getStoredStop(before).height < 0) != (heights.getStoredStop(before + 1).height < 0)) return false;
    for (int side : {0, 1}) {
      Face const* const wall = m_edge.getFace(side);
      XYZ normal;
      if (wall) wall->evaluate(edgePnt[side], nullptr, nullptr, nullptr, normal);
      if (wall && vecsAreParallel(normal, plane->getNorm()) && !isSaddlePoint(*wall->getSurface(), edgePnt[side]))
        return true;
    }
    return false;
  }

  // Whether the boundary reaches out of the face's box there, which holds only the stored points of curved edges. Such a point
  // is found where the boundary edge meets the faces beside the other one, but not always if it lies in the surface of one.
  bool isBeyondBox(UV const& uv, Edge const& bndEdge) const {
    bool isInBox = true, lies = false;
    (void)m_face.isPntWithinEnvelope(uv, m_tol, &isInBox);
    if (isInBox || !m_keepsRims) return !isInBox;
    for (int side = 0; side < 2 && !lies; ++side)
      if (Face const* const face = m_edge.getFace(side))
        (void)edgeLiesInSurface(&bndEdge, face->getSurface(), &m_tols, &lies);
    return !lies;
  }

  // Whether the edge runs along the boundary of a spline face there, as the rim of a pipe along that of a bent one.
  bool followsBoundary(double param, Edge const& bndEdge) const {
    Arr<EdgeOverlap> overlaps;
    if (!m_keepsRims || m_face.surfaceType() != SURF_TYPE_HERMITESURF ||
        findEdgeOverlaps(&m_edge, &bndEdge, m_tol, &overlaps))
      return false;
    return std::any_of(overlaps.begin(), overlaps.end(), [param](EdgeOverlap const& overlap) {
      return overlap.m_edgeParams[0][0] <= param && param <= overlap.m_edgeParams[0][1];
    });
  }

  // Unless the point lies outside the face.
  Err addPnt(double param, EdgePnt const& edgePnt, UV const& uv, bool isCrossing) {
    PntWithinState state;
    Edge const* bndEdge = nullptr;
    double bndParam = 0;
    if (m_face.isPntWithinFace(uv, m_tol, &state, &bndEdge, &bndParam)) return ERR_FAILURE;
    if (state == PNT_OUTSIDE || (state == PNT_ON_BOUNDARY && isBeyondBox(uv, *bndEdge))) return ERR_SUCCESS;
    if (isCrossing && state == PNT_ON_BOUNDARY && followsBoundary(param, *bndEdge)) return ERR_SUCCESS;

    ConstEdgeFaceIntPnt pnt(&m_edge, &m_face);
    m_face.evaluate(uv, pnt.m_xyz);
    pnt.m_pntOnEdge = PntOnConstEdge(&m_edge, param, edgePnt);
    pnt.m_uv = uv;
    if (state == PNT_ON_BOUNDARY) {
      pnt.m_pntOnBndEdge.m_pEdge = bndEdge;
      pnt.m_pntOnBndEdge.m_edgeParam = bndParam;
      if (completeBndPnt(pnt, /*refineAtPoles=*/isCrossing)) return ERR_FAILURE;
      keepDirection(pnt.m_pntOnBndEdge);
    }
    m_pnts.append(pnt);
    return ERR_SUCCESS;
  }

  // Finds the parameters of the point on both faces of the boundary edge.
  Err completeBndPnt(ConstEdgeFaceIntPnt& pnt, bool refineAtPoles) {
    PntOnConstEdge& onBnd = pnt.m_pntOnBndEdge;
    int const side = onBnd.m_pEdge->getSide(&m_face);
    if (side < 0) return reportInconsistency();
    onBnd.m_edgePnt.set(side, pnt.m_uv);
    Face const* const neighbour = onBnd.m_pEdge->getFace(1 - side);
    if (!neighbour) return ERR_SUCCESS;
    if (!refineAtPoles) return projectPnt(*neighbour, pnt.m_xyz, onBnd.m_edgePnt[1 - side], nullptr);

    Err const err = neighbour->projectPntToSurf(pnt.m_xyz, onBnd.m_edgePnt[1 - side]);
    if (err != ERR_SINGULAR) return err;
    // At a pole any value of one parameter fits the point. The edge knows which one is its own.
    if (getOwnPnt(onBnd)) return ERR_FAILURE;
    pnt.m_uv = onBnd.m_edgePnt[side];
    return ERR_SUCCESS;
  }

  // At a pole, a point within tolerance of the edge may lie anywhere around it. The edge goes on in its own direction.
  void keepDirection(PntOnConstEdge& pnt) const {
    constexpr double MAX_TURN = 0.1;  // elsewhere the tolerance is a far smaller angle
    EdgePnt own;
    for (int side : {0, 1}) {
      Face const* const face = pnt.m_pEdge->getFace(side);
      if (!face || !face->isParamCyclic(0) || pnt.m_pEdge->evalUV(pnt.m_edgeParam, &own)) continue;
      if (std::abs(own[side][0] - pnt.m_edgePnt[side][0]) <= MAX_TURN) continue;
      XYZ xyz, ownXyz;
      face->evaluate(pnt.m_edgePnt[side], xyz);
      face->evaluate(own[side], ownXyz);
      if (vecDist(xyz, ownXyz) <= m_tol) pnt.m_edgePnt.set(side, own[side]);
    }
  }

  Err getOwnPnt(PntOnConstEdge& pnt) const {
    Edge const& edge = *pnt.m_pEdge;
    WhichEnd const end = isEndpointOfEdge(pnt.m_edgeParam, &edge, m_tol);
    if (end != NOT_AN_ENDPOINT) {
      pnt.m_edgePnt = end == START_OF_EDGE ? edge.m_first : edge.m_last;
      return ERR_SUCCESS;
    }
    A_WARN(8, "Singular point in interior of edge! Surface parameter may be incorrect.");
    Owner<GCurve> const refinementCurve = getRefinementCurveForEdge(&edge);
    return evalRefinedEdgePoint(&edge, pnt.m_edgeParam, &pnt.m_edgePnt, refinementCurve.get(), /*refineParam=*/true);
  }

  // The ends themselves are known already.
  void addInnerCrossing(ConstEdgeIntPnt const& crossing, int side) {
    ConstEdgeFaceIntPnt pnt(&m_edge, &m_face);
    pnt.m_uv = crossing.m_pnts[1].m_edgePnt[side];
    m_face.evaluate(pnt.m_uv, pnt.m_xyz);
    if (vecDist(pnt.m_xyz, m_ends[0]) <= m_tol || vecDist(pnt.m_xyz, m_ends[1]) <= m_tol) return;
    pnt.m_pntOnEdge = crossing.m_pnts[0];
    pnt.m_pntOnBndEdge = crossing.m_pnts[1];
    m_pnts.append(pnt);
  }

  Edge const& m_edge;
  Face const& m_face;
  TessEpsCntrl const& m_tols;
  double const m_tol;
  bool const m_keepsRims, m_isFurtherTry;
  Arr<ConstEdgeFaceIntPnt>& m_pnts;
  XYZ m_ends[2];
  bool m_isSingular = false;
};

}

Err intersectEdgeWithFace(Edge const* edge, Face const* face, TessEpsCntrl const& tols, CompareSetResult* result,
                          Arr<ConstEdgeFaceIntPnt>* pnts, GrazingCorners* corners) {
  if (result) *result = CSR_DISJOINT;
  if (pnts) pnts->clear();
  if (!edge || !face || !result) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for intersectEdgeWithFace.");
  if (!face->getSurface()) return A_FAIL(ERR_FAILURE, 5, "Null surface.");

  Arr<ConstEdgeFaceIntPnt> unwanted;
  Arr<ConstEdgeFaceIntPnt>& found = pnts ? *pnts : unwanted;
  bool const isFurtherTry = corners && corners->areTaken;
  EdgeFaceIntersector intersector(*edge, *face, tols, /*keepsRims=*/corners && corners->areRimsKept, isFurtherTry,
                                  found);
  Arr<double> params;
  Arr<EdgePnt> edgePnts;
  Arr<double[2]> uvs;
  *result = intersectEdgeWithSurface(edge, face->getSurface(), &tols, &params, &edgePnts, &uvs, /*append=*/false,
                                     /*dropTouching=*/false);
  if (*result == CSR_FAILURE) return ERR_FAILURE;
  if (*result == CSR_POINTS) {
    bool const joinsTouches = isFurtherTry && !corners->areTouchesKept;
    int const minCount = joinsTouches ? 2 : 3;  // two may be one touch
    // Bent pipes aren't ruled: followsBoundary looks after the rims that run along them.
    if (params.size() >= minCount && face->surfaceType() == SURF_TYPE_RULEDSURF)
      intersector.thinOutCrossings(joinsTouches, &params, &edgePnts, &uvs);
    for (int i = 0; i < params.size(); ++i) {
      int const corner = corners ? intersector.findGrazingCorner(params[i]) : -1;
      if (corner >= 0) corners->areFound = true;
      if (isFurtherTry && corner < 0)
        intersector.moveToBoundary(corners->areEdgesTaken, &params[i], &edgePnts[i], uvs[i]);
      if (isFurtherTry && corner >= 0 ? intersector.addEnd(corner)
                                      : intersector.addCrossing(params[i], edgePnts[i], uvs[i]))
        return ERR_FAILURE;
    }
  } else if (*result == CSR_WHOLE_A) {
    if (intersector.addEnd(0) || intersector.addEnd(1) || intersector.addCrossingsWithSmoothEdges()) return ERR_FAILURE;
  }
  if (found.empty()) *result = CSR_DISJOINT;
  return intersector.isSingular() ? ERR_SINGULAR : ERR_SUCCESS;
}
