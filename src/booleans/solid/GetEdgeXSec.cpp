// The cross-section of both operands around an edge that leaves a vertex.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "booleans/solid/EdgeXSec.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "BooleanController";

namespace {

// Where the operands are cut.
struct Cut {
  bool isAtMiddle = false;  // of the edge, else at the vertex
  XYZ place;
  EdgePnt edgePnt;
  XYZ tangent;
  XYZ vertexTangent;  // tells which way other edges at the vertex run
};

Err evalTangent(Edge const& edge, double t, XYZ& tangent) {
  return edge.evalxyz(t, /*xyz=*/nullptr, tangent, /*d2=*/nullptr) || tangent.unit() ? ERR_FAILURE : ERR_SUCCESS;
}

Err moveToMiddle(Edge const& edge, Cut* cut) {
  EdgePnt middle;
  if (evalRefinedEdgePoint(&edge, 0.5, &middle, /*refinementCurve=*/nullptr, /*refineParam=*/true))
    return A_FAIL(ERR_SUCCESS, 5, "evalRefinedEdgePoint failed.");
  int const side = edge.getFace(0) ? 0 : 1;
  if (!edge.getFace(side)) return A_FAIL(ERR_FAILURE, 5, "Edge has no faces.");
  edge.getFace(side)->evaluate(middle[side], cut->place);
  cut->edgePnt = middle;
  cut->isAtMiddle = true;
  return ERR_SUCCESS;
}

Err chooseCut(VertexInfo const& vertex, PntOnEdge const& pnt, POEType type, Cut* cut) {
  Edge const& edge = *pnt.m_pEdge;
  cut->place = vertex.m_xyz;
  cut->edgePnt = pnt.m_edgePnt;
  bool avoidsVertex = vertex.m_isTangencyVertex;
  if (type == PoeIntersectionEdge) {
    if (!edge.getFace(0) || !edge.getFace(1)) return A_FAIL(ERR_FAILURE, 5, "One-sided intersection edge?");
    if (!avoidsVertex && areFacesTangentAtVertex(pnt, &avoidsVertex)) return ERR_FAILURE;
  }
  if (avoidsVertex && moveToMiddle(edge, cut)) return ERR_FAILURE;
  if (evalTangent(edge, pnt.m_edgeParam, cut->vertexTangent)) return ERR_FAILURE;
  cut->tangent = cut->vertexTangent;
  return cut->isAtMiddle ? evalTangent(edge, 0.5, cut->tangent) : ERR_SUCCESS;
}

// The face leaves the edge square to its normal: counter-clockwise from it on side 0, clockwise on side 1.
void setTrace(EdgeXSec* xsec, int operand, int side, Face* face, UV const& uv) {
  XYZ unused, normal;
  face->evaluate(uv, unused, nullptr, nullptr, normal);
  double const a = vecDot(normal, xsec->m_planeVec1), b = vecDot(normal, xsec->m_planeVec2);
  xsec->m_faces[operand][side] = face;
  xsec->m_uvs[operand][side] = uv;
  xsec->m_dirs[operand][side] = side == 0 ? UV(-b, a) : UV(b, -a);
}

// Of a face that passes straight through the edge.
void setBothTraces(EdgeXSec* xsec, int operand, Face* face, UV const& uv) {
  for (int side : {0, 1}) setTrace(xsec, operand, side, face, uv);
}

Err findCoincidentEdge(Edge const& edge, Arr<PntOnEdge> const& candidates, double tol, PntOnEdge const** found) {
  static thread_local Arr<EdgeOverlap> overlaps;
  *found = nullptr;
  for (PntOnEdge const& candidate : candidates) {
    if (findEdgeOverlaps(&edge, candidate.m_pEdge, tol, &overlaps)) return ERR_FAILURE;
    if (overlaps.empty()) continue;
    *found = &candidate;
    break;
  }
  return ERR_SUCCESS;
}

// The faces of an operand's edge that runs along the edge in question, for which the cut was made.
Err setTracesOfCoincidentEdge(EdgeXSec* xsec, int operand, PntOnEdge const& pnt, Cut const& cut, bool mayLackFace) {
  Edge const& edge = *pnt.m_pEdge;
  XYZ tangent;
  if (evalTangent(edge, pnt.m_edgeParam, tangent)) return ERR_FAILURE;
  double const cosine = vecDot(tangent, cut.vertexTangent);
  if (std::abs(cosine) <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Dot product should be +1 or -1");
  bool const swapsSides = edge.isFlipped() != (cosine < 0);
  if (edge.getFace(0) && edge.getFace(0) == edge.getFace(1))
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency in edge direction.");

  for (int i : {0, 1}) {
    Face* const face = edge.getFace(i);
    if (!face) {
      if (mayLackFace) continue;
      return A_FAIL(ERR_FAILURE, 5, "Unexpected null face for edge.");
    }
    UV uv(pnt.m_edgePnt[i]);
    if (cut.isAtMiddle && face->projectPntToSurf(cut.place, uv))
      return A_FAIL(ERR_FAILURE, 5, "projectPntToSurf failed while evaluating EdgeXSec at edge midpoint.");
    setTrace(xsec, operand, swapsSides ? 1 - i : i, face, uv);
  }
  return ERR_SUCCESS;
}

Err setTracesOfOwnFaces(EdgeXSec* xsec, int operand, Edge const& edge, EdgePnt const& pnt, bool mayLackFace) {
  for (int side : {0, 1}) {
    int const i = edge.isFlipped() ? 1 - side : side;
    if (Face* const face = edge.getFace(i)) {
      setTrace(xsec, operand, side, face, pnt[i]);
    } else if (!mayLackFace) {
      return A_FAIL(ERR_FAILURE, 5, "Unexpected null face for edge. ");
    }
  }
  return ERR_SUCCESS;
}

// At its border an open first operand shows as a sheet.
Err completeFirstOperand(EdgeXSec* xsec) {
  Face* const* const faces = xsec->m_faces[0];
  if (faces[0] && faces[1]) return ERR_SUCCESS;
  if (!faces[0] && !faces[1]) return A_FAIL(ERR_FAILURE, 5, "Unset EdgeXSec entry in getEdgeXSec.");
  return setEdgeXSecElmtByReflection(0, faces[0] ? 1 : 0, &xsec->m_planeVec1, &xsec->m_planeVec2, xsec) ? ERR_FAILURE
                                                                                                        : ERR_SUCCESS;
}

}

Err BooleanController::getEdgeXSec(VertexInfo* vertex, PntOnEdge* pnt, POEType type, bool* found, EdgeXSec* xsec) {
  *found = true;
  if (!xsec) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for getEdgeXSec.");
  *xsec = EdgeXSec();
  if (type != PoeGeom0Edge && type != PoeGeom1Edge && type != PoeIntersectionEdge) return ERR_BAD_ARGUMENTS;

  Edge* const edge = pnt->m_pEdge;
  Cut cut;
  if (chooseCut(*vertex, *pnt, type, &cut)) return ERR_FAILURE;
  XYZ const vec1 = getOrientedOrthoVecFrom(cut.tangent);
  XYZ vec2;
  vecCross(vec1, cut.tangent, vec2);
  if (xsec->setPlaneVecs(vec1, vec2)) return ERR_FAILURE;

  for (int operand : {0, 1}) {
    if (operand == type) continue;
    PntOnEdge const* coincident;
    if (findCoincidentEdge(*edge, vertex->m_pntsOnEdges[operand], m_pTessEpsCntrl->getVertexEps(), &coincident))
      return ERR_FAILURE;
    if (coincident) {
      if (setTracesOfCoincidentEdge(xsec, operand, *coincident, cut, /*mayLackFace=*/operand == 0 && m_geomOpen[0]))
        return ERR_FAILURE;
    } else if (type == PoeIntersectionEdge) {
      setBothTraces(xsec, operand, edge->getFace(operand), cut.edgePnt[operand]);
    } else {
      PntOnFace face;
      if (edgeLieInsideFaceOfOtherGeom(vertex, edge, &cut.place, cut.isAtMiddle, operand, found, &face))
        return ERR_FAILURE;
      if (!*found) return ERR_SUCCESS;
      setBothTraces(xsec, operand, face.m_pFace, face.m_uv);
    }
  }
  if (type != PoeIntersectionEdge &&
      setTracesOfOwnFaces(xsec, type, *edge, cut.edgePnt, /*mayLackFace=*/type == PoeGeom0Edge && m_geomOpen[0]))
    return ERR_FAILURE;
  return completeFirstOperand(xsec);
}

namespace {

// Whether the edge lies in the face, then at which parameters there.
Err locateInFace(Edge const& edge, Face* face, double const* uvAtVertex, XYZ const* projected, TessEpsCntrl const* tols,
                 bool* found, PntOnFace* result) {
  bool lies;
  if (edgeLiesInFace(&edge, face, tols, &lies)) return ERR_FAILURE;
  if (!lies) return ERR_SUCCESS;
  UV uv(uvAtVertex);
  if (projected && face->projectPntToSurf(*projected, uv))
    return A_FAIL(ERR_FAILURE, 5, "projectPntOnSurf failed while evaluating EdgeXSec at edge midpoint.");
  *found = true;
  *result = {face, uv};
  return ERR_SUCCESS;
}

}

Err BooleanController::edgeLieInsideFaceOfOtherGeom(VertexInfo* vertex, Edge* edge, XYZ const* pnt, bool project,
                                                    int operand, bool* found, PntOnFace* face) {
  if (found) *found = false;
  if (face) *face = PntOnFace();
  if (!vertex || !edge || !pnt || !found || !face || (operand != 0 && operand != 1))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BooleanController::edgeLieInsideFaceOfOtherGeom.");

  XYZ const* const projected = project ? pnt : nullptr;
  if (PntOnConstFace const& interior = vertex->m_interiorFaces[operand]; interior.m_pFace) {
    if (locateInFace(*edge, const_cast<Face*>(interior.m_pFace), interior.m_uv, projected, m_pTessEpsCntrl, found,
                     face))
      return ERR_FAILURE;
    if (*found) return ERR_SUCCESS;
  }
  crs::Set<Face*> tested;
  for (PntOnEdge const& other : vertex->m_pntsOnEdges[operand])
    for (int side : {0, 1}) {
      Face* const candidate = other.m_pEdge->getFace(side);
      if (!candidate) {
        if (operand == 0 && m_geomOpen[0]) continue;
        return A_FAIL(ERR_FAILURE, 5, "Unexpected null face for edge.");
      }
      if (!tested.insert(candidate).second) continue;
      if (locateInFace(*edge, candidate, other.m_edgePnt[side], projected, m_pTessEpsCntrl, found, face))
        return ERR_FAILURE;
      if (*found) return ERR_SUCCESS;
    }
  return ERR_SUCCESS;
}
