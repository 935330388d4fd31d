#include "VHLR/quadtree/faces/PointClassification.h"

#include "VHLR/quadtree/GQuadTree.h"
#include "VHLR/quadtree/GQuadTreeRectangle.h"
#include "VHLR/quadtree/objects/GInstanceVHLR.h"
#include "VHLR/quadtree/run/RetouchLookups.h"
#include "VHLR/shared/FacingViewer.h"
#include "VHLR/shared/PerspectiveDivide.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/SignOf.h"
#include "basalt/planar/Lines2d.h"
#include "faceops/queries/FaceEdges.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

static bool isWithinEnvelope(GEdgeLoop const& loop, double const uv[2], double tol) {
  if (Envelope const* const envelope = loop.getEnvelope()) return envelope->pntInside(uv, tol);
  return A_FAIL(true, 8, "Edgeloop envelope not set.  Performance issue.");
}

static PntWithinState classifyPointInClosedLoop(GEdgeLoop const& loop, double const uv[2], double tol) {
  if (!isWithinEnvelope(loop, uv, tol)) return PNT_OUTSIDE;
  if (loop.pntOnPolygon(uv, tol)) return PNT_ON_BOUNDARY;
  return loop.pntInsidePolygon(uv) ? PNT_INSIDE : PNT_OUTSIDE;
}

static bool isEmptyLoop(GEdgeLoop const& loop) { return !loop.m_pNext || loop.m_pNext == &loop; }

PntWithinState classifyPointInLoop(GEdgeLoop const* loop, double const uv[2], double tol) {
  if (loop->m_isOpen) return A_FAIL(PNT_OUTSIDE, 8, "Checking if point is inside open loop.");
  if (isEmptyLoop(*loop)) return A_FAIL(PNT_OUTSIDE, 8, "Checking if point is inside empty loop.");
  return classifyPointInClosedLoop(*loop, uv, tol);
}

PntWithinState classifyPointInFace(FaceFaceVHLR const& face, double const uv[2], double tol) {
  bool isInside = true;
  if (!face.m_face->isPntWithinEnvelope(uv, tol, &isInside) && !isInside) return PNT_OUTSIDE;
  // Holes count like outer loops: inside an odd number of loops is inside the face.
  bool isOdd = false;
  auto const touches = [&](GEdgeLoop const& loop) {
    if (loop.m_isOpen || isEmptyLoop(loop)) return false;
    PntWithinState const state = classifyPointInClosedLoop(loop, uv, tol);
    isOdd ^= state == PNT_INSIDE;
    return state == PNT_ON_BOUNDARY;
  };
  if (face.m_loopTree) {
    UV const pnt(uv), margin(tol, tol);
    GFastArray found(/*capacity=*/16, /*growthStep=*/16);
    face.m_loopTree->find(GQuadTreeRectangle(pnt - margin, pnt + margin, /*object=*/nullptr), found);
    for (int i = 0; i < found.size(); ++i) {
      void const* const loop = static_cast<GQuadTreeRectangle const*>(found[i])->getObject();
      if (touches(*static_cast<GEdgeLoop const*>(loop))) return PNT_ON_BOUNDARY;
    }
  } else {
    for (GEdgeLoop const* loop = face.m_face->getFirstGLoop(); loop; loop = loop->m_pNextLoop)
      if (touches(*loop)) return PNT_ON_BOUNDARY;
  }
  return isOdd ? PNT_INSIDE : PNT_OUTSIDE;
}

bool locatePointOnEdge(Edge const* edge, Face const* face, double const uv[2], double* t, double tol) {
  int const numPnts = edge->numPnts(), side = edge->getSide(face);
  if (numPnts < 2 || side < 0) return A_FAIL(false, 8, "Invalid edge.");
  for (int i = 0; i + 1 < numPnts; ++i) {
    UV const start(edge->getPnt(i)[side]), end(edge->getPnt(i + 1)[side]);
    double s, dist;
    projectPointToLine2d(uv, start, end - start, &s, &dist);
    if (!(dist <= tol && s >= -tol && s <= 1 + tol)) continue;
    if (std::fabs(s) < tol)
      s = 0;
    else if (std::fabs(s - 1) < tol)
      s = 1;
    *t = (i + s) / (numPnts - 1);
    return true;
  }
  return false;
}

bool PntWithinFaceTest::contains(double const uv[2], double tol, bool, bool* touchesOutline) const {
  UV pnt(uv);
  putUvIntoSurfacePeriod(m_face.m_face, pnt);
  PntWithinState const state = classifyPointInFace(m_face, pnt, tol);
  *touchesOutline = state == PNT_ON_BOUNDARY;
  return state != PNT_OUTSIDE;
}

// Of several edges that meet at the point, the last one.
static Edge const* findEdgeAt(Face* face, double const uv[2], double tol, double* t) {
  Arr<Edge*> edges;
  getFaceEdges(face, &edges);
  for (int i = edges.size() - 1; i >= 0; --i)
    if (locatePointOnEdge(edges[i], face, uv, t, tol)) return edges[i];
  return nullptr;
}

// Unlike locatePointOnEdge it also finds an edge that ends just before the point.
static bool isPointNearEdge(Edge const& edge, int side, UV const& pnt, double tol, double* t) {
  for (int i = 0; i + 1 < edge.numPnts(); ++i) {
    UV const start(edge.getPnt(i)[side]), chord = UV(edge.getPnt(i + 1)[side]) - start;
    double s;
    projectPointToLine2d(pnt, start, chord, &s);
    s = std::clamp(s, 0.0, 1.0);
    if (vecDist2d(start + chord * s, pnt) > tol) continue;
    *t = (i + s) / (edge.numPnts() - 1);
    return true;
  }
  return false;
}

bool passesThroughEdge(Face const* face, double const uv[2], double const segment[3], double tol, bool* runsAlongNext) {
  auto const getDirection = [&](Face const* passed, double const place[2]) {
    XYZ normal;
    passed->evaluate(place, nullptr, nullptr, nullptr, normal);
    return signOf(vecDot(segment, normal), tol);
  };
  int const direction = getDirection(face, uv);
  if (direction == 0) return false;
  bool isOnEdge = false;
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (!isWithinEnvelope(*loop, uv, tol)) continue;
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
      Edge const& edge = *it.data();
      int const side = edge.getSide(face), otherSide = 1 - side;
      double t;
      if (!isPointNearEdge(edge, side, uv, tol, &t)) continue;
      Face const* const neighbour = edge.getFace(otherSide);
      EdgePnt place;
      if (!neighbour || edge.evalUV(t, &place)) return false;
      int const nextDirection = getDirection(neighbour, place[otherSide]);
      if (nextDirection == 0 && face->isPlanar() && neighbour->isPlanar())
        *runsAlongNext = true;
      else if (nextDirection != direction)
        return false;
      isOnEdge = true;
    }
  }
  return isOnEdge;
}

static bool isRetouched(ObjectBaseVHLR const& object, Edge const* edge, double t) {
  GInstanceVHLR const* const instance = object.m_instance;
  return instance && instance->hasFlag(GInstanceVHLR::RETOUCHED) &&
         isEdgeRetouched(edge, t, *instance->m_view, /*enabled=*/true, instance->m_pick);
}

// Between two faces that are turned the same way nothing is seen of what lies behind.
static bool isOutlineAt(FaceFaceVHLR const& face, Edge const* edge, double t, bool isPerspective) {
  return countFacesNotFacingViewerAtEdgeParam(edge, face.getViewTrf(), face.getInverseViewTrf(), t, isPerspective) == 1;
}

// A silhouette that ends on an edge cuts it there. Its outline is drawn through that place, not along the chord.
static bool isCutWithinChord(FaceFaceVHLR const& face, Edge const* edge, double t, bool isPerspective) {
  int const numChords = edge->numPnts() - 1;
  double const start = std::floor(t * numChords);
  return isOutlineAt(face, edge, start / numChords, isPerspective) !=
         isOutlineAt(face, edge, std::min((start + 1) / numChords, 1.0), isPerspective);
}

static bool isBeyondChord(Edge const& edge, Face const* face, UV const& pnt, double* t) {
  int const numPnts = edge.numPnts(), side = edge.getSide(face);
  Face const* const neighbour = edge.getFace(1 - side);
  if (numPnts < 3 || !neighbour || neighbour->isPlanar()) return false;
  for (int i = 0; i + 1 < numPnts; ++i) {
    UV const start(edge.getPnt(i)[side]), chord = UV(edge.getPnt(i + 1)[side]) - start;
    double s, dist;
    projectPointToLine2d(pnt, start, chord, &s, &dist);
    if (!(s >= 0 && s <= 1 && dist * 2 <= vecLength2d(chord))) continue;
    *t = (i + s) / (numPnts - 1);
    EdgePnt place;
    XYZ onEdge;
    UV end;
    if (edge.evalUV(*t, &place)) continue;
    neighbour->evaluate(place[1 - side], onEdge);
    if (face->projectPntToSurf(onEdge, end)) continue;
    UV const foot = start + chord * s, rise = end - foot, offset = pnt - foot;
    double const along = rise.u * offset.u + rise.v * offset.v;
    if (along > 0 && along <= rise.u * rise.u + rise.v * rise.v) return true;
  }
  return false;
}

// No gap is deeper than half of its chord is long.
static bool mayHaveGapAt(EdgeLoop const& loop, double const uv[2]) {
  Envelope const* const box = loop.getEnvelope();
  double size[2];
  return !box || box->getDimensions(size) || box->pntInside(uv, (size[0] + size[1]) / 2);
}

Edge const* findGapAtEdge(Face const* face, double const uv[2], double* t) {
  if (!face->isPlanar()) return nullptr;
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (!mayHaveGapAt(*loop, uv)) continue;
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment())
      if (isBeyondChord(*it.data(), face, uv, t)) return it.data();
  }
  return nullptr;
}

static bool isDrawnOutlineAt(FaceFaceVHLR const& face, Edge const* edge, double t, bool isPerspective) {
  return isOutlineAt(face, edge, t, isPerspective) && edge->getVisibleType() != VT_HIDDEN &&
         !isRetouched(face, edge, t);
}

// Outlines are drawn along the chords of their edges. What a curved face covers between the two is seen.
static bool isBeyondDrawnOutline(FaceFaceVHLR const& face, UV const& pnt, bool isPerspective) {
  Trf const toView = face.getViewTrf();
  auto const see = [&](UV const& uv) {
    XYZ place;
    face.m_face->evaluate(uv, place, nullptr, nullptr, nullptr);
    toView.transformPoint(place);
    if (isPerspective) perspectiveDivide(place);
    return place;
  };
  Trf const toModel = face.getInverseViewTrf();
  // Negative where the face is turned away. Beyond a place where it turns, it lies in front of its outline, not beside it.
  auto const getTurn = [&](UV const& uv) {
    XYZ place, normal, toViewer(0, 0, 1);
    face.m_face->evaluate(uv, place, nullptr, nullptr, normal);
    if (isPerspective) {
      toView.transformPoint(place);
      toViewer = -place;
    }
    toModel.transformVector(toViewer);
    (void)toViewer.unit();
    return vecDot(normal, toViewer);
  };
  for (EdgeLoop const* loop = face.m_face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
      Edge const& edge = *it.data();
      int const numPnts = edge.numPnts(), side = edge.getSide(face.m_face);
      for (int i = 0; numPnts > 2 && i + 1 < numPnts; ++i) {
        UV const start(edge.getPnt(i)[side]), span = UV(edge.getPnt(i + 1)[side]) - start;
        double s;
        projectPointToLine2d(pnt, start, span, &s);
        if (!(s >= 0 && s <= 1)) continue;
        XYZ const from = see(start), chord = see(start + span) - from;
        double const rise = vecCross2d(chord, see(start + span * s) - from),
                     height = vecCross2d(chord, see(pnt) - from);
        if (rise * height > 0 && std::fabs(height) <= std::fabs(rise) &&
            getTurn(pnt) * getTurn(start + span * s) >= -DOUBLE_EPS &&
            isDrawnOutlineAt(face, &edge, (i + s) / (numPnts - 1), isPerspective))
          return true;
      }
    }
  }
  return false;
}

bool PntWithinFaceTest2::contains(double const uv[2], double tol, bool wantOutlineFlag, bool* touchesOutline) const {
  *touchesOutline = false;
  UV pnt(uv);
  putUvIntoSurfacePeriod(m_face.m_face, pnt);
  PntWithinState const state = classifyPointInFace(m_face, pnt, tol);
  double t;
  if (state == PNT_INSIDE) {
    if (!m_face.isPlanar()) return !isBeyondDrawnOutline(m_face, pnt, m_isPerspective);
    Edge const* const edge = findGapAtEdge(m_face.m_face, pnt, &t);
    return !edge || !isCutWithinChord(m_face, edge, t, m_isPerspective);
  }
  if (state == PNT_OUTSIDE) {
    Edge const* const edge = findGapAtEdge(m_face.m_face, pnt, &t);
    return edge && !isOutlineAt(m_face, edge, t, m_isPerspective);
  }
  Edge const* const edge = findEdgeAt(m_face.m_face, pnt, tol, &t);
  if (!edge) return false;
  if (!isOutlineAt(m_face, edge, t, m_isPerspective)) return true;
  if (wantOutlineFlag) {
    *touchesOutline = true;
    return true;
  }
  return edge->getVisibleType() == VT_HIDDEN || isRetouched(m_face, edge, t);
}
