#include "geomops/offset/RefineGeometry.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/PointInsideFace.h"
#include "geomops/offset/OffsetTrace.h"
#include "geomops/offset/OffsetVertices.h"
#include "geomops/offset/RecomputeOffsetEdge.h"
#include "geomops/offset/RefineOffsetVertex.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/geometry/RayCrossings.h"
#include "topology/validation/GeomValidationOptions.h"

static char const A_SOURCE[] = "GeometryUtil";

static Err chooseFaces(Geometry* geom, Arr<Face*> const* facesToRefine, Arr<Face*> const* movedFaces,
                       Arr<Face*>* chosen) {
  if (facesToRefine && movedFaces) {
    std::unordered_set<Face const*> const refined(facesToRefine->begin(), facesToRefine->end());
    for (Face const* face : *movedFaces) {
      if (!face) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null face!");
      if (refined.count(face)) continue;
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "A face is in the array pFacesBeOffset, but not in array pFacesToRefine.");
    }
  }
  if (Arr<Face*> const* const given = facesToRefine ? facesToRefine : movedFaces) *chosen = *given;
  if (chosen->find(nullptr) >= 0) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null face!");
  if (!chosen->empty()) return ERR_SUCCESS;
  for (ActiveFaceIter it(geom); !it.isDone(); it.increment()) chosen->append(it.data());
  return chosen->empty() ? ERR_NOT_APPLICABLE : ERR_SUCCESS;
}

static Err recomputeEdges(OffsetVertices const& vertices) {
  Arr<Edge*> degenerateEdges;
  std::unordered_set<Face*> outdated;
  Err err = ERR_SUCCESS;
  for (int i = 0; i < vertices.m_edges.size() && !err; ++i) {
    bool isDegenerate = false;
    err = recomputeOffsetEdge(vertices, vertices.m_edges[i], &isDegenerate, &outdated);
    if (isDegenerate) degenerateEdges.append(vertices.m_edges[i].m_pEdge);
  }
  for (Face* face : outdated) face->updateEnvelope(/*updateLoops=*/true);
  if (err) return err;
  for (int i = degenerateEdges.size() - 1; i >= 0; --i) {
    for (int side : {0, 1}) {
      Face* const face = degenerateEdges[i]->getFace(side);
      if (face) degenerateEdges[i]->removeFromLoop(face, /*updateFaceEnvelope=*/false);
    }
  }
  return ERR_SUCCESS;
}

// At a pole many parameters name one point, so that edges may end apart although their parameters were refined.
static bool edgesMeet(OffsetVertexRec const& vertex) {
  double const tol = getOffsetVertexTol();
  bool hasFirst = false;
  XYZ first;
  for (int i = 0; i < vertex.size(); ++i) {
    Edge const* const edge = vertex.m_edges[i];
    EdgePnt end;
    (void)edge->evalUV(vertex.m_ends[i], &end);
    for (int side : {0, 1}) {
      if (!edge->getFace(side)) continue;
      XYZ pnt;
      edge->getFace(side)->evaluate(end[side], pnt);
      if (!hasFirst) first = pnt;
      hasFirst = true;
      if (vecDist(first, pnt) > tol) return false;
    }
  }
  return true;
}

// A face that has moved through the body stands behind its far side, though all faces by themselves are sound. Those too thin to
// hold a point, or without a clear answer, pass.
static bool haveMaterialBehind(Arr<Face*> const& faces, Geometry const& geom) {
  crs::Map<Face const*, Outline> boxes;
  if (geom.computeBBoxes(/*total=*/nullptr, &boxes)) return true;
  BoxedFaces const shell(boxes.begin(), boxes.end());
  double const tol = geom.getVertexTol();
  return std::none_of(faces.begin(), faces.end(), [&](Face const* face) {
    UV uv;
    if (findAPointInsideFace(face, uv, tol)) return false;
    XYZ pnt, normal;
    face->evaluate(uv, pnt, nullptr, nullptr, normal);
    XYZ const behind = pnt - normal * (2 * tol);
    int sum;
    // Straight out it soon leaves most bodies, and sees at once how thin a plate is.
    Err err = sumRayCrossings(shell, behind, normal, tol, &sum);
    if (err && err != ERR_ON_BOUNDARY) err = sumRayCrossings(shell, behind, tol, &sum);
    return !err && sum < 1;
  });
}

Err refineGeometry(Geometry* geom, Arr<Face*> const* facesToRefine, Arr<Face*> const* movedFaces, bool validate) {
  traceOffset("=== refineGeometry ===\n");
  if (!geom) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for refineGeometry.");
  Arr<Face*> faces;
  if (Err const err = chooseFaces(geom, facesToRefine, movedFaces, &faces)) return err;

  traceOffset("Gathering data\n");
  OffsetVertices vertices;
  for (Face* face : faces) {
    if (Err const err = vertices.addFace(face)) return err;
  }

  traceOffset("Refining vertices\n");
  std::unordered_set<Face const*> moved;
  if (movedFaces) moved.insert(movedFaces->begin(), movedFaces->end());
  bool wasSplit = false;
  for (int i = 0; i < vertices.m_vertices.size(); ++i) {
    if (Err const err = refineOffsetVertex(&vertices, i, moved, geom, &wasSplit)) return exitWithError(err);
  }

  traceOffset("Recomputing edges\n");
  if (Err const err = recomputeEdges(vertices)) return exitWithError(err);
  for (OffsetVertexRec const& vertex : vertices.m_vertices) {
    if (!vertex.m_poleFaces.empty() && !edgesMeet(vertex)) return exitWithError(ERR_FAILURE);
  }
  if (!wasSplit && !validate) return ERR_SUCCESS;
  GeomValidationOptions options;
  options.setGeomValidationType(GVT_SOLID).setAllowBorderlineIntersections(true).setCheckSolidOrVoidOrientation(true);
  if (!geom->validate(options)) return exitWithError(ERR_FAILURE);
  return !validate || !movedFaces || haveMaterialBehind(*movedFaces, *geom) ? ERR_SUCCESS : exitWithError(ERR_FAILURE);
}
