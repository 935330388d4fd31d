#include "geomops/sewing/EdgeDirections.h"

#include "topology/Orientation.h"
#include "topology/faces/Face.h"

Err edgeIsConcave(Edge const* edge, Face const* face, bool* isConcave) {
  if (isConcave) *isConcave = false;
  int const side = edge && face ? getSideOfFace(edge, face) : -1;
  if (side < 0 || !isConcave) return ERR_BAD_ARGUMENTS;
  Face const* const other = edge->getFace(1 - side);
  if (!other) return ERR_FAILURE;

  EdgePnt pnt, d1;
  XYZ tangent, xyz, normal, otherNormal;
  if (edge->evalUV(0.5, &pnt, &d1) || face->getSurface()->evaluateVec(pnt[side], d1[side], tangent)) return ERR_FAILURE;
  if (!edgeRunsWithLoop(edge, side)) tangent = -tangent;
  if (tangent.unit()) return ERR_FAILURE;
  face->evaluate(pnt[side], xyz, nullptr, nullptr, normal);
  other->evaluate(pnt[1 - side], xyz, nullptr, nullptr, otherNormal);
  double const turn = vecVolume(normal, otherNormal, tangent);
  *isConcave = turn < -DOUBLE_EPS;
  return std::abs(turn) > DOUBLE_EPS ? ERR_SUCCESS : ERR_SINGULAR;
}

Err sideEdgeDirVsTargetNormal(Edge const* edge, double param, Face const* loopFace, bool reverse,
                              Face const* normalFace, double const* uv, bool negateNormal, bool* agrees,
                              bool* isOpposed) {
  if (agrees) *agrees = true;
  if (isOpposed) *isOpposed = true;
  int const side = edge && loopFace ? getSideOfFace(edge, loopFace) : -1;
  if (side < 0 || !normalFace || !uv || !agrees || !isOpposed) return ERR_BAD_ARGUMENTS;

  XYZ xyz, normal, tangent;
  normalFace->evaluate(uv, xyz, nullptr, nullptr, normal);
  if (edge->evalxyz(param, xyz, tangent, nullptr)) return ERR_FAILURE;
  if (tangent.unit()) return ERR_SINGULAR;
  bool const isNegated = (edgeRunsWithLoop(edge, side) != reverse) != negateNormal;
  double const agreement = vecDot(normal, tangent) * (isNegated ? -1 : 1);
  if (std::abs(agreement) <= DOUBLE_EPS) return ERR_SINGULAR;
  (agreement > 0 ? *isOpposed : *agrees) = false;
  return ERR_SUCCESS;
}

// Turns around the vertex, from face to face, starting with an edge of the first face that meets it. Forwards that edge ends
// there in the loop of the face, backwards it starts there. Returns the edge across which the wanted face is reached.
static Edge* walkToFace(Face const* wanted, Edge* edge, Face* face, bool forwards) {
  Edge* const firstEdge = edge;
  Face* const firstFace = face;
  do {
    edge = forwards ? edge->next(face) : edge->prev(face);
    if (!edge) return nullptr;
    face = edge->getOtherFace(face);
    if (!face) return nullptr;
    if (face == wanted) return edge;
  } while (edge != firstEdge || face != firstFace);
  return nullptr;
}

Edge* getEdgeOnFaceAtVertex(Face* face, Edge* edge, bool atStart) {
  if (!face || !edge) return nullptr;
  int const side = getSideOfFace(edge, face);
  if (side >= 0) return edgeRunsWithLoop(edge, side) == atStart ? edge->prev(face) : edge;

  Face* const firstFace = edge->getFace(0);
  if (!firstFace) return nullptr;
  bool const startsThere = edgeRunsWithLoop(edge, 0) == atStart;
  Edge* const incoming = startsThere ? edge->prev(firstFace) : edge;
  if (Edge* const found = incoming ? walkToFace(face, incoming, firstFace, /*forwards=*/true) : nullptr) return found;
  Edge* const outgoing = startsThere ? edge : edge->next(firstFace);
  Edge* const found = outgoing ? walkToFace(face, outgoing, firstFace, /*forwards=*/false) : nullptr;
  return found ? found->prev(face) : nullptr;
}
