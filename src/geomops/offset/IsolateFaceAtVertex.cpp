#include "geomops/offset/IsolateFaceAtVertex.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "geomops/offset/OffsetTrace.h"
#include "geomops/offset/OffsetVertices.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "topology/edges/Edge.h"

namespace {

constexpr double UNSET_DISTANCE = -1;
// Where the new edge starts and ends for now, along the edges beside it: a tenth from the vertex.
constexpr double BEFORE_VERTEX = 0.9, AFTER_VERTEX = 0.09999999999999998;

// What a face takes up of its surface at the vertex.
struct Wedge {
  XYZ tip, normal;
  XYZ toPrev, toNext;  // along its sides, away from the vertex
  bool isInside;       // between the two, else it is all the rest
};

class FaceIsolationChooser {
 public:
  explicit FaceIsolationChooser(OffsetVertexRec const& vertex) : m_vertex(vertex) {}

  int choose() const {
    traceOffset("=== whichFaceToIsolate ===\nFaces: ");
    for (Face const* face : m_vertex.m_faces) traceOffset("%d, ", face->getTag());
    traceOffset("\n");
    if (m_vertex.size() < 4) return -1;
    if (int const face = findFaceWithOpposite(); face >= 0) return face;

    int found = -1;
    double best = UNSET_DISTANCE;
    for (int face = 0; face < m_vertex.size(); ++face) {
      traceOffset("--- iFace: %d ----\n", face);
      Wedge wedge;
      double distance = UNSET_DISTANCE;
      if (!findWedge(face, &wedge) || !findDistanceOfOthers(face, wedge, &distance)) continue;
      if (distance < -DOUBLE_EPS || !(distance > best + DOUBLE_EPS || best < -DOUBLE_EPS)) continue;
      found = face;
      best = distance;
      traceOffset("\nupdated nFound to %d, howGoodIsFound = %f\n", found, best);
    }
    traceOffset("\nnFound = %d, howGoodIsFound = %f\n\n", found, best);
    return found;
  }

 private:
  // Of four faces, the first that looks exactly away from the face on the far side.
  int findFaceWithOpposite() const {
    if (m_vertex.size() != 4) return -1;
    for (int face : {0, 1}) {
      if (!m_vertex.m_faces[face]->isPlanar()) continue;
      XYZ const normal = getNormal(face, m_vertex.m_uvs[face]), other = getNormal(face + 2, m_vertex.m_uvs[face + 2]);
      double const length = normal.length(), otherLength = other.length();
      if (length < TENTH_DEGREE || otherLength < TENTH_DEGREE) continue;
      if (std::fabs(-1 - vecDot(normal, other) / (length * otherLength)) >= TENTH_DEGREE) continue;
      traceOffset("Found face %d\n", face);
      return face;
    }
    return -1;
  }

  bool findWedge(int face, Wedge* wedge) const {
    int const prev = m_vertex.wrap(face - 1), next = m_vertex.wrap(face + 1);
    if (m_vertex.areCoincident(prev, face) || m_vertex.areCoincident(face, next) ||
        m_vertex.areCoincident(prev, next)) {
      traceOffset("At least 2 out of 3 faces (iPrev, iFace, iNext) are coincident\n");
      return false;
    }
    EdgePnt tip;
    UV nextUV;
    if (m_vertex.intersectEdgeWithFace(face, next, &tip, &nextUV)) {
      traceOffset("Unable to 'refineEdgeSurfaceIntersection' between edge iFace and face iNext\n");
      return false;
    }
    int const side = m_vertex.m_edges[face]->getSide(m_vertex.m_faces[face]);
    m_vertex.m_faces[face]->evaluate(tip[side], wedge->tip, nullptr, nullptr, wedge->normal);
    traceOffset("xyzIsolate: [%f, %f, %f], normIsolate: [%f, %f, %f]\n", wedge->tip.x, wedge->tip.y, wedge->tip.z,
                wedge->normal.x, wedge->normal.y, wedge->normal.z);
    if (!findWedgeSide("vecEdgeP", face, wedge->normal, getNormal(prev, tip[1 - side]), &wedge->toPrev) ||
        !findWedgeSide("vecEdgeN", next, wedge->normal, getNormal(next, nextUV), &wedge->toNext)) {
      return false;
    }
    wedge->isInside = vecVolume(wedge->normal, wedge->toPrev, wedge->toNext) < 0;
    traceOffset(wedge->isInside ? "area is INSIDE vectors\n" : "area is OUTSIDE vectors\n");
    return true;
  }

  // Along the edge as the surfaces make it now. The edge as it was tells which way leads away from the vertex.
  bool findWedgeSide(char const* name, int edge, XYZ const& normal, XYZ const& otherNormal, XYZ* dir) const {
    vecCross(normal, otherNormal, *dir);
    if (dir->length() < TENTH_DEGREE || dir->unit()) return false;
    XYZ leaving, arriving;
    if (!findEdgeDir(edge, 0, m_vertex.wrap(edge - 1), &leaving) || !findEdgeDir(edge, 1, edge, &arriving))
      return false;
    double const alongLeaving = vecDot(leaving, *dir), alongArriving = vecDot(arriving, *dir);
    double const leavingSize = std::fabs(alongLeaving), arrivingSize = std::fabs(alongArriving);
    if (leavingSize < TENTH_DEGREE && arrivingSize < TENTH_DEGREE) return false;
    if (leavingSize > arrivingSize ? alongLeaving < 0 : alongArriving > 0) *dir = -*dir;
    traceOffset("%s:   [%f, %f, %f],   edge0Dir[%f, %f, %f], edge1Dir[%f, %f, %f]\n", name, dir->x, dir->y, dir->z,
                leaving.x, leaving.y, leaving.z, arriving.x, arriving.y, arriving.z);
    return true;
  }

  bool findEdgeDir(int edge, double t, int face, XYZ* dir) const {
    return !m_vertex.m_edges[edge]->evalxyz(t, m_vertex.m_faces[face], nullptr, *dir, nullptr) && !dir->unit();
  }

  // How far outside the wedge the nearest of the other edges crosses the surface of the face. False: one crosses inside.
  bool findDistanceOfOthers(int face, Wedge const& wedge, double* nearest) const {
    for (int edge = m_vertex.wrap(face + 2); edge != face; edge = m_vertex.wrap(edge + 1)) {
      traceOffset("iCheck = %d, ", edge);
      XYZ crossing;
      double distance = UNSET_DISTANCE;
      if (!findCrossing(edge, face, &crossing) || !findDistanceOutside(wedge, crossing, &distance)) return false;
      if (distance < -DOUBLE_EPS) {
        traceOffset("intersects inside, reject this face\n");
        return false;
      }
      if (distance < DOUBLE_EPS && !isIntercepted(edge, face, crossing)) return false;
      if (*nearest < -DOUBLE_EPS || *nearest > distance + DOUBLE_EPS) *nearest = distance;
      traceOffset("howGoodIsThis = %f\n", *nearest);
    }
    return true;
  }

  bool findCrossing(int edge, int face, XYZ* crossing) const {
    if (m_vertex.areCoincident(m_vertex.wrap(edge - 1), face) || m_vertex.areCoincident(edge, face)) {
      traceOffset("iCheck or iCheck P coincident with iFace");
      return false;
    }
    EdgePnt pnt;
    UV uv;
    if (m_vertex.intersectEdgeWithFace(edge, face, &pnt, &uv)) {
      traceOffset("refineEdgeSurfaceIntersection -- FAILED");
      return false;
    }
    m_vertex.m_faces[face]->evaluate(uv, *crossing);
    return true;
  }

  // Negative inside the wedge.
  static bool findDistanceOutside(Wedge const& wedge, XYZ const& crossing, double* distance) {
    XYZ const fromTip = crossing - wedge.tip, inPlane = fromTip - wedge.normal * vecDot(fromTip, wedge.normal);
    double alongPrev = 0, alongNext = 0;
    if (findVecComponents2(inPlane, wedge.toPrev, wedge.toNext, &alongPrev, &alongNext)) {
      traceOffset("findVecComponents2 -- FAILED");
      return false;
    }
    traceOffset("coeffP = %f, coeffN = %f, ", alongPrev, alongNext);
    double const least = std::min(alongPrev, alongNext);
    if (wedge.isInside) {
      *distance = least < DOUBLE_EPS ? -least : UNSET_DISTANCE;
    } else {
      *distance = least > -DOUBLE_EPS ? least : UNSET_DISTANCE;
    }
    traceOffset("distanceOutside = %f, ", *distance);
    return true;
  }

  // For an edge that crosses on the border of the wedge: whether another face ends it before. Only the edges next to those
  // of the wedge may do so.
  bool isIntercepted(int edge, int face, XYZ const& crossing) const {
    int const prev = m_vertex.wrap(face - 1), next = m_vertex.wrap(face + 1);
    int interceptor = 0;
    if (edge == prev) {
      traceOffset("On the border; intercepted by iPrev - 1? ");
      interceptor = m_vertex.wrap(prev - 1);
    } else if (edge == m_vertex.wrap(next + 1)) {
      traceOffset("On the border; intercepted by iNext + 2? ");
      interceptor = m_vertex.wrap(next + 2);
    } else {
      traceOffset("On the border --> reject this face\n");
      return false;
    }
    EdgePnt pnt;
    UV uv;
    XYZ arriving;
    if (m_vertex.intersectEdgeWithFace(edge, interceptor, &pnt, &uv) ||
        m_vertex.m_edges[edge]->evalxyz(1, m_vertex.m_faces[edge], nullptr, arriving, nullptr)) {
      traceOffset("refineEdgeSurfaceIntersection -- FAILED\n");
      return false;
    }
    XYZ end;
    m_vertex.m_faces[interceptor]->evaluate(uv, end);
    bool const isIntercepted = !(vecDot(arriving, end - crossing) > DOUBLE_EPS);
    traceOffset(isIntercepted ? "Intercepted --> do not reject face\n" : "Not intercepted --> reject this face\n");
    return isIntercepted;
  }

  XYZ getNormal(int face, double const* uv) const {
    XYZ normal;
    m_vertex.m_faces[face]->evaluate(uv, nullptr, nullptr, nullptr, normal);
    return normal;
  }

  OffsetVertexRec const& m_vertex;
};

}

int whichFaceToIsolate(OffsetVertexRec const& vertex) { return FaceIsolationChooser(vertex).choose(); }

// Splitting

static UV evalAlongLoop(Edge const* edge, double t, Face const* face) {
  UV uv;
  (void)edge->evalUVAlongFaceLoop(t, edge->getSide(face), uv);
  return uv;
}

// From the old vertex to the new one, in the loops of both neighbours.
static Edge* addGapEdge(OffsetVertexRec const& vertex, int face, Geometry* geom) {
  int const prev = vertex.wrap(face - 1), next = vertex.wrap(face + 1);
  Face *const prevFace = vertex.m_faces[prev], *const nextFace = vertex.m_faces[next];
  Edge *const beforeOnPrev = vertex.m_edges[prev], *const beforeOnNext = vertex.m_edges[next];
  EdgeHist const hist(GapOffsetEdge, vertex.m_faces[face]->getTag(), vertex.m_edges[face]->getTag(), -1);
  auto* const gap = new Edge(geom, &hist, prevFace, nextFace, /*flip=*/false, /*is3DArc=*/false);
  Arr<EdgePnt> pnts;
  pnts.append({evalAlongLoop(beforeOnPrev, BEFORE_VERTEX, prevFace),
               evalAlongLoop(beforeOnNext->next(nextFace), AFTER_VERTEX, nextFace)});
  pnts.append({evalAlongLoop(beforeOnPrev->next(prevFace), AFTER_VERTEX, prevFace),
               evalAlongLoop(beforeOnNext, BEFORE_VERTEX, nextFace)});
  gap->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  gap->insertAfter(beforeOnPrev, prevFace, /*updateEnvelopes=*/false);
  gap->insertAfter(beforeOnNext, nextFace, /*updateEnvelopes=*/false);
  return gap;
}

static OffsetVertexRec makeVertexOfFace(OffsetVertexRec const& vertex, int face, Edge* gap) {
  OffsetVertexRec made;
  for (int i : {vertex.wrap(face - 1), face, vertex.wrap(face + 1)}) {
    made.m_edges.append(vertex.m_edges[i]);
    made.m_ends.append(vertex.m_ends[i]);
    made.m_faces.append(vertex.m_faces[i]);
    made.m_uvs.append(vertex.m_uvs[i]);
  }
  made.m_edges[0] = gap;
  made.m_ends[0] = 1;
  return made;
}

static void removeFaceOfVertex(OffsetVertexRec* vertex, int face, Edge* gap) {
  int const next = vertex->wrap(face + 1);
  vertex->m_edges[next] = gap;
  vertex->m_ends[next] = 0;
  vertex->m_edges.remove(face);
  vertex->m_ends.remove(face);
  vertex->m_faces.remove(face);
  vertex->m_uvs.remove(face);
}

// The two edges that were there before the gap edge. False when they weren't known to end at the old vertex.
static bool moveEnds(OffsetVertices* vertices, OffsetVertexRec const& made, int oldVertex, int newVertex) {
  for (int i : {2, 1}) {
    auto const known = vertices->m_edgeIdxs.find(made.m_edges[i]);
    if (known == vertices->m_edgeIdxs.end()) return false;
    int& vertexAtEnd = vertices->m_edges[known->second].m_vertices[made.m_ends[i]];
    if (vertexAtEnd != oldVertex) return false;
    vertexAtEnd = newVertex;
  }
  return true;
}

Err isolateFaceAtVertex(OffsetVertices* vertices, int vertex, int face, Geometry* geom) {
  OffsetVertexRec& old = vertices->m_vertices[vertex];
  if (face < 0 || face >= old.size() || !old.m_poleFaces.empty() ||
      old.m_faces[old.wrap(face - 1)] == old.m_faces[old.wrap(face + 1)]) {
    return ERR_FAILURE;
  }
  Edge* const gap = addGapEdge(old, face, geom);
  OffsetVertexRec made = makeVertexOfFace(old, face, gap);
  removeFaceOfVertex(&old, face, gap);

  int const newVertex = vertices->m_vertices.size();
  vertices->m_edges[vertices->addEdge(gap)].m_vertices[0] = vertex;
  vertices->m_edges[vertices->addEdge(gap)].m_vertices[1] = newVertex;
  bool const endsMoved = moveEnds(vertices, made, vertex, newVertex);
  vertices->m_vertices.append(std::move(made));
  return endsMoved ? ERR_SUCCESS : ERR_FAILURE;
}
