#include "geomops/offset/RecomputeOffsetEdge.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "geomops/offset/OffsetVertices.h"
#include "geomops/offset/RefineOffsetVertex.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/Surface.h"
#include "topology/edges/Edge.h"

static char const A_SOURCE[] = "GeometryUtil";

static EdgePnt getEdgePnt(Edge const* edge, double t) {
  EdgePnt pnt;
  (void)edge->evalUV(t, &pnt);
  return pnt;
}

// The end as its vertex has it now.
static Err findNewEnd(OffsetVertices const& vertices, OffsetEdgeRec const& rec, int end, EdgePnt* pnt) {
  Edge* const edge = rec.m_pEdge;
  *pnt = getEdgePnt(edge, end);
  if (rec.m_vertices[end] < 0) return ERR_SUCCESS;
  OffsetVertexRec const& vertex = vertices.m_vertices[rec.m_vertices[end]];
  int const place = vertex.m_edges.find(edge);
  if (place < 0) return ERR_FAILURE;
  int const before = vertex.wrap(place - 1);
  bool const isSide0 = vertex.m_faces[place] == edge->getFace(0);
  int const faces[2] = {isSide0 ? place : before, isSide0 ? before : place};
  for (int side : {0, 1}) {
    UV const& uv = vertex.m_refinedUVs[faces[side]];
    if (!edge->getFace(side)->getSurface()->isSingularPoint(uv)) pnt->set(side, uv);
  }
  return ERR_SUCCESS;
}

// The points between the ends follow in proportion.
static void moveEnds(Edge* edge, EdgePnt const& start, EdgePnt const& end) {
  int const last = edge->numPnts() - 1;
  EdgePnt const startMove = EdgePnt::linCom(start, 1, getEdgePnt(edge, 0), -1);
  EdgePnt const endMove = EdgePnt::linCom(end, 1, getEdgePnt(edge, 1), -1);
  Arr<EdgePnt> pnts(last + 1);
  for (int i = 0; i <= last && last > 1; ++i) {
    double const t = double(i) / last;
    pnts[i] = EdgePnt::linCom(getEdgePnt(edge, t), 1, EdgePnt::linCom(endMove, t, startMove, 1 - t), 1);
  }
  if (last == 1) {
    pnts[0] = start;
    pnts[1] = end;
  }
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/true);
}

static Err traceBetweenFaces(Edge* edge, EdgePnt const& start, EdgePnt const& end,
                             std::unordered_set<Face*>* outdated) {
  EdgePnt const first = getEdgePnt(edge, 0);
  EdgePntVec dirs;
  if (edge->computeRefinedUVDirs(0, first, &dirs, /*keepChordDir=*/false, /*requireAlignment=*/false)) {
    if (Err const err =
            edge->computeRefinedUVDirs(0, first, &dirs, /*keepChordDir=*/true, /*requireAlignment=*/false)) {
      return err;
    }
  }
  UV hints[2] = {dirs.m_dir[0], dirs.m_dir[1]};
  if (Err const err =
          edge->setEdgePntsByIntersectingFaces(TessEpsCntrl(), start, end, hints, /*updateEnvelopes=*/true)) {
    return err;
  }
  for (int side : {0, 1}) {
    Face* const face = edge->getFace(side);
    if (face->isPlanar()) {
      outdated->insert(face);
    } else {
      face->updateEnvelope(/*updateLoops=*/true);  // places the next edge's parameters in their period
    }
  }
  return ERR_SUCCESS;
}

// A point of the edge on both of its faces. At an end that is a pole many parameters would do; the edge has the right ones.
static bool placeOnFaces(Edge const* edge, double t, EdgePnt* pnt) {
  XYZ xyz;
  if (edge->evalxyz(t, xyz, nullptr, nullptr)) return false;
  bool const isEnd = t == 0 || t == 1;
  for (int side : {0, 1}) {
    Face const* const face = edge->getFace(side);
    UV const uv = getEdgePnt(edge, t)[side];
    if (isEnd && isPoleAt(*face, uv, xyz)) {
      pnt->set(side, uv);
      continue;
    }
    double dist = -1;
    Err const err = face->projectPntToSurf(xyz, (*pnt)[side], &dist);
    if ((err && !(isEnd && err == ERR_SINGULAR)) || dist > getOffsetVertexTol()) return false;
    if (isEnd && (err || face->getSurface()->isSingularPoint((*pnt)[side]))) pnt->set(side, uv);
  }
  return true;
}

// As many as the edge's curve needs. 0: it has none.
static int countPntsOfCurve(Edge const* edge) {
  Owner<GCurve> const curve = edge->convertToCrv(/*faceForDir=*/nullptr, /*simpleCurvesOnly=*/false,
                                                 /*tightFitTol=*/true, /*orientAlongEdge=*/false,
                                                 /*noLineOrArcFit=*/false);
  int count = 0;
  return !curve || curve->getNumTessPnts(TessellationTols(), &count) ? 0 : count;
}

// The surfaces don't say where the edge runs. It keeps its curve, projected onto both. False: that isn't on both, and the edge
// stays as it is.
static bool projectOntoFaces(Edge* edge, int count) {
  Arr<EdgePnt> pnts(count);
  for (int i = 0; i < count; ++i) {
    if (!placeOnFaces(edge, i == 0 ? 0 : double(i) / (count - 1), &pnts[i])) return false;
  }
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/true);
  return true;
}

static bool pntsAreOnFaces(Edge const* edge) {
  for (int i = 0; i < edge->numPnts(); ++i) {
    XYZ pnts[2];
    for (int side : {0, 1}) edge->getFace(side)->evaluate(edge->getPnt(i)[side], pnts[side]);
    if (vecDist(pnts[0], pnts[1]) > getOffsetVertexTol()) return false;
  }
  return true;
}

Err recomputeOffsetEdge(OffsetVertices const& vertices, OffsetEdgeRec const& rec, bool* isDegenerate,
                        std::unordered_set<Face*>* outdated) {
  *isDegenerate = false;
  Edge* const edge = rec.m_pEdge;
  EdgePnt start, end;
  if (findNewEnd(vertices, rec, 0, &start) || findNewEnd(vertices, rec, 1, &end)) return ERR_FAILURE;
  bool const isTangent = edgeFacesAreTangent(edge, TENTH_DEGREE, /*ignoreOrientation=*/false) ||
                         surfacesAreCoincident(edge->getFace(0)->getSurface(), edge->getFace(1)->getSurface());
  moveEnds(edge, start, end);
  bool isOnFaces = false;
  if (isTangent) {
    int const count = countPntsOfCurve(edge);
    if (count == 0) return ERR_SUCCESS;
    isOnFaces = projectOntoFaces(edge, count);
    if (isOnFaces) outdated->insert({edge->getFace(0), edge->getFace(1)});
  }
  if (!isOnFaces) {
    if (Err const err = traceBetweenFaces(edge, start, end, outdated)) return err;
    // Where smooth neighbours have come apart, the trace runs beside one of them.
    if (isTangent && !pntsAreOnFaces(edge)) return ERR_FAILURE;
  }
  *isDegenerate = edgeIsDegenerate(edge, getOffsetVertexTol());
  if (!*isDegenerate && edge->getVisibleType() != VT_VISIBLE &&
      !edgeFacesAreTangent(edge, TENTH_DEGREE, /*ignoreOrientation=*/false)) {
    edge->setVisibleType(VT_VISIBLE);
  }
  return ERR_SUCCESS;
}

bool edgeIsDegenerate(Edge const* pEdge, double tol) {
  if (!pEdge || tol < 0) return A_FAIL(false, 5, "Invalid input for edgeIsDegenerate.");
  int const side = pEdge->getFace(0) ? 0 : 1;
  Face const* const face = pEdge->getFace(side);
  if (!face) return A_FAIL(false, 5, "Edge has no faces.");
  int const count = pEdge->numPnts();
  if (count < 2) return true;
  XYZ first, pnt;
  face->evaluate(pEdge->getPnt(0)[side], first);
  for (int i = count - 1; i > 0; --i) {
    face->evaluate(pEdge->getPnt(i)[side], pnt);
    if (vecDist(first, pnt) > tol) return false;
  }
  return true;
}
