// Which edges belong to the result, by the place of their faces between those of the other operand.
//
// The second operand of a difference is inside out by now, so that a difference is an intersection here.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "booleans/solid/EdgeXSec.h"
#include "intersection/SurfaceQueries.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "BooleanController";

namespace {

// [operand][side]: where a face lies, or whether it goes on into the result.
using Positions = RelPosAroundEdge[2][2];
using KeptFaces = bool[2][2];

bool isSheet(EdgeXSec const& xsec) {
  return xsec.m_faces[0][0] == xsec.m_faces[0][1] && vecAlmostEqual2d(xsec.m_dirs[0][0], xsec.m_dirs[0][1]);
}

// Of two faces that coincide only that of the first operand is kept, and only where both bodies lie on one side.
void findKeptFaces(Positions const& positions, BooleanType opType, bool isFirstSheet, KeptFaces& kept) {
  RelPosAroundEdge const wanted = opType == BtUnion ? RelPosOutside : RelPosInside;
  RelPosAroundEdge const onSide[2] = {RelPosOnSide0, RelPosOnSide1};
  for (int side : {0, 1}) {
    RelPosAroundEdge const position = positions[0][side];
    kept[0][side] = position == wanted || position == onSide[side] ||
                    (opType != BtUnion && isFirstSheet && position == onSide[1 - side]);
    kept[1][side] = positions[1][side] == wanted;
  }
}

bool isFaceKept(EdgeXSec const& xsec, KeptFaces const& kept, int operand, Face const* face) {
  for (int side : {0, 1}) {
    if (kept[operand][side] && xsec.m_faces[operand][side] == face) return true;
  }
  return false;
}

}

Err BooleanController::shouldDiscardEdge(Edge* edge, EdgeXSec const* xsec, POEType type, bool* discard, bool* reverse) {
  if (discard) *discard = false;
  if (reverse) *reverse = false;
  if (!edge || !discard || (reverse && type != PoeIntersectionEdge))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BooleanController::shouldDiscardEdge.");

  Positions positions;
  for (int operand : {0, 1})
    for (int side : {0, 1}) {
      RelPosAroundEdge& position = positions[operand][side];
      if (getRelPosAroundEdge(xsec, operand, side, m_pTessEpsCntrl, &position)) return ERR_FAILURE;
      if (position == RelPosOnSide0 || position == RelPosOnSide1) m_coincidentFacesMet = true;
    }
  KeptFaces kept;
  findKeptFaces(positions, m_opType, m_geomOpen[0] && isSheet(*xsec), kept);

  *discard = true;
  if (type == PoeGeom0Edge || type == PoeGeom1Edge) {
    *discard = !(kept[type][0] && kept[type][1]);
    return ERR_SUCCESS;
  }
  if (type != PoeIntersectionEdge) return A_FAIL(ERR_FAILURE, 5, "Unexpected POEType");

  int const numKept = kept[0][0] + kept[0][1] + kept[1][0] + kept[1][1];
  if (numKept % 2 == 1) return A_FAIL(ERR_FAILURE, 5, "numKeptFaces is odd.");
  if (!edge->getFace(0) || !edge->getFace(1)) return A_FAIL(ERR_FAILURE, 5, "Unexpected null face for edge");
  if (numKept == 2 && isFaceKept(*xsec, kept, 0, edge->getFace(0)) && isFaceKept(*xsec, kept, 1, edge->getFace(1))) {
    *discard = false;
    if (reverse) *reverse = kept[0][1];
  }
  return ERR_SUCCESS;
}

// Of an edge that leaves a vertex inside a face of the other operand, away from that face or to its inside.
Err BooleanController::classifyIsolatedEdge(VertexInfo* vertex, int operand, PntOnEdge* pnt, bool* discard,
                                            bool* isClassified) {
  if (discard) *discard = false;
  if (isClassified) *isClassified = false;
  if (!vertex || !pnt || !discard || !isClassified || (operand != 0 && operand != 1))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BooleanController::classifyIsolatedEdge");
  if (operand == 1 && m_geomOpen[0]) {
    *discard = *isClassified = true;
    return ERR_SUCCESS;
  }
  Edge const* const edge = pnt->m_pEdge;
  if (!edge) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BooleanController::classifyIsolatedEdge");

  XYZ dir;
  EdgePntVec pntVec;
  bool isRefined;
  if (edge->evalRefinedDir(pnt->m_edgeParam, &pnt->m_edgePnt, /*side=*/-1, dir, &pntVec, &isRefined))
    return ERR_FAILURE;
  if (!isRefined) return ERR_SUCCESS;
  if (dir.unit()) return ERR_FAILURE;
  if (pnt->m_edgeParam > 0.5) {
    dir = -dir;
    pntVec.reverseDir();
  }
  PntOnConstFace const& interior = vertex->m_interiorFaces[1 - operand];
  // Where an operand has an edge there as well, it touches itself, and the face alone doesn't tell its inside.
  if (!interior.m_pFace || !vertex->m_pntsOnEdges[1 - operand].empty()) return ERR_SUCCESS;
  XYZ unused, normal;
  interior.m_pFace->evaluate(interior.m_uv, unused, nullptr, nullptr, normal);

  double height = vecDot(dir, normal), tol = TENTH_DEGREE;  // positive: outside
  if (std::abs(height) < DOUBLE_EPS) {
    Surface const* const surface = interior.m_pFace->getSurface();
    if (!surface) return A_FAIL(ERR_FAILURE, 5, "Null surface.");
    double edgeCurvature, surfCurvature;
    bool isComputed = false;
    if (computeEdgeSurfNormalCurvatures(edge, pnt->m_edgeParam, pnt->m_edgePnt, surface, interior.m_uv,
                                        *m_pTessEpsCntrl, &edgeCurvature, &surfCurvature, &isComputed, dir, &pntVec))
      return ERR_FAILURE;
    if (!isComputed) return ERR_SUCCESS;
    height = edgeCurvature - surfCurvature;
    if (interior.m_pFace->isNormalFlipped()) height = -height;
    tol = 2 * m_pTessEpsCntrl->getVertexEps();
  }
  if (std::abs(height) <= tol) return ERR_SUCCESS;
  *isClassified = true;
  *discard = (height > 0) == (m_opType != BtUnion);
  return ERR_SUCCESS;
}

Err BooleanController::classifyIntersectionEdges() {
  bool const countsAsGeom1Edge = true;  // a kept one changes the first operand, a discarded one doesn't
  for (VertexInfo& vertex : m_vertices)
    for (PntOnEdge& pnt : vertex.m_pntsOnIntEdges) {
      if (pnt.m_edgeParam > 0.5) continue;  // the vertex where it starts answers for it
      Edge* const edge = pnt.m_pEdge;
      EdgeXSec xsec;
      bool found, discard, reverse;
      if (getEdgeXSec(&vertex, &pnt, PoeIntersectionEdge, &found, &xsec)) return ERR_FAILURE;
      if (!found) return A_FAIL(ERR_FAILURE, 5, "Unexpected negative result from getEdgeXSec");
      if (shouldDiscardEdge(edge, &xsec, PoeIntersectionEdge, &discard, &reverse)) return ERR_FAILURE;
      setEdgeClass(edge, discard ? EdgeClassDiscarded : EdgeClassKept, &countsAsGeom1Edge);
      if (!discard && reverse) {
        edge->notifyWatcherBeforeChange();
        edge->m_edgeFlags ^= EF_FLIPPED;
      }
    }
  return ERR_SUCCESS;
}

Err BooleanController::classifyEdgesAtVertices() {
  if (initializeEdgeEnds(&m_intersectionEdgeEnds)) return ERR_FAILURE;
  for (VertexInfo& vertex : m_vertices)
    for (POEType type : {PoeGeom0Edge, PoeGeom1Edge})
      for (PntOnEdge& pnt : vertex.m_pntsOnEdges[type]) {
        Edge* const edge = pnt.m_pEdge;
        if (getEdgeClass(edge) != EdgeClassUnset) continue;
        if (type == PoeGeom1Edge && m_geomOpen[0]) {
          setEdgeClass(edge, EdgeClassDiscarded);
          continue;
        }
        EdgeXSec xsec;
        bool found, discard, isClassified = true;
        if (getEdgeXSec(&vertex, &pnt, type, &found, &xsec)) return ERR_FAILURE;
        if (found ? shouldDiscardEdge(edge, &xsec, type, &discard)
                  : classifyIsolatedEdge(&vertex, type, &pnt, &discard, &isClassified))
          return ERR_FAILURE;
        if (isClassified && classifyEdgeAndNeighbors(edge, type, discard)) return ERR_FAILURE;
      }
  return classifyEdgesByContainment() ? ERR_FAILURE : ERR_SUCCESS;
}

Err BooleanController::classifyEdgesByContainment() {
  Arr<Edge*> edges;
  for (int operand : {0, 1}) {
    collectGeomEdges(operand, edges, /*skipFarLoops=*/true);
    for (Edge* edge : edges) {
      if (getEdgeClass(edge) != EdgeClassUnset) continue;
      if (operand == 1 && m_geomOpen[0]) {
        setEdgeClass(edge, EdgeClassDiscarded);
        continue;
      }
      bool discard;
      if (discardContainmentCheck(edge, operand, &discard)) return ERR_FAILURE;
      if (classifyEdgeAndNeighbors(edge, operand, discard)) return ERR_FAILURE;
    }
  }
  return ERR_SUCCESS;
}

Err BooleanController::classifyEdgeAndNeighbors(Edge* edge, int operand, bool discard) {
  bool const isGeom1Edge = operand == 1;
  setEdgeClass(edge, discard ? EdgeClassDiscarded : EdgeClassKept, &isGeom1Edge);
  return propagateEdgeClass(edge, discard, &m_intersectionEdgeEnds);
}
