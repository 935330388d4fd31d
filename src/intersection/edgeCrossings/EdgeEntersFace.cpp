#include "intersection/edgeCrossings/EdgeEntersFace.h"

#include <cmath>

#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "pictor/curves/Tolerances.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "EdgeUtils";

namespace {

enum : int { INTO_FACE = 0, OUT_OF_FACE = 1, ALONG_LOOP = 2, AGAINST_LOOP = 3 };

// An edge of a face at a parameter, in the face's parameter plane.
struct PlaceOnEdge {
  Edge const* edge;
  double t;
  int side;

  bool runsWithLoop() const { return edge->runsWithLoop(side); }
};

// The edge that ends where the face's boundary turns, and the one that starts there. In between they are one.
struct Corner {
  PlaceOnEdge incoming, outgoing;
};

Err getUnitDerivative(PlaceOnEdge const& place, UV* dir) {
  EdgePnt pnt, d1;
  if (place.edge->evalUV(place.t, &pnt, &d1) || vecUnit2d(d1[place.side], *dir))
    return A_FAIL(ERR_FAILURE, 5, "Singular edge(s) encountered.");
  return ERR_SUCCESS;
}

Err findCorner(PlaceOnEdge const& place, Face const* face, WhichEnd end, Corner* corner) {
  *corner = {place, place};
  if (end == NOT_AN_ENDPOINT) return ERR_SUCCESS;
  bool const startsHere = (end == START_OF_EDGE) == place.runsWithLoop();
  Edge const* const neighbour = startsHere ? place.edge->prev(face) : place.edge->next(face);
  int const side = neighbour ? neighbour->getSide(face) : -1;
  if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Corrupt topology.");
  bool const runsWithLoop = neighbour->runsWithLoop(side);
  if (startsHere)
    corner->incoming = {neighbour, runsWithLoop ? 1.0 : 0.0, side};
  else
    corner->outgoing = {neighbour, runsWithLoop ? 0.0 : 1.0, side};
  return ERR_SUCCESS;
}

// How fast the edge turns towards n.
Err getCurvatureTowards(UV const& n, PlaceOnEdge const& place, double* curvature) {
  EdgePnt pnt, d1, d2;
  if (place.edge->evalUV(place.t, &pnt, &d1, &d2)) return ERR_FAILURE;
  *curvature = vecDot2d(d2[place.side], n) / vecLength2dSqr(d1[place.side]);
  return ERR_SUCCESS;
}

// For an edge that leaves in the direction of a boundary edge: the one that turns more to the inside is inside.
Err compareCurvatures(PlaceOnEdge const& place, PlaceOnEdge const& boundary, bool interiorIsRight, bool* isDecided,
                      int* result) {
  UV tangent;
  if (Err err = getUnitDerivative(boundary, &tangent)) return err;
  UV inward(-tangent.v, tangent.u);
  if (interiorIsRight == boundary.runsWithLoop()) inward = inward * -1;
  double curvature = 0, boundaryCurvature = 0;
  if (getCurvatureTowards(inward, place, &curvature) || getCurvatureTowards(inward, boundary, &boundaryCurvature))
    return ERR_FAILURE;
  double const excess = curvature - boundaryCurvature;
  *isDecided = excess >= TENTH_DEGREE || excess <= -TENTH_DEGREE;
  if (*isDecided) *result = excess > 0 ? INTO_FACE : OUT_OF_FACE;
  return ERR_SUCCESS;
}

// endOfB: which vertex of the boundary edge the place is, if any.
Err findDirection(PlaceOnEdge const& placeA, PlaceOnEdge const& placeB, Face const* face, bool useBsDirection,
                  WhichEnd endOfB, int* result) {
  UV dirA;
  if (Err err = getUnitDerivative(placeA, &dirA)) return err;

  PlaceOnEdge boundary = placeB;
  if (!useBsDirection) {
    Corner corner;
    if (Err err = findCorner(placeB, face, endOfB, &corner)) return err;
    UV back, ahead;  // both away from the corner
    if (getUnitDerivative(corner.incoming, &back) || getUnitDerivative(corner.outgoing, &ahead)) return ERR_FAILURE;
    if (corner.incoming.runsWithLoop()) back = back * -1;
    if (!corner.outgoing.runsWithLoop()) ahead = ahead * -1;

    // Left of the loop in the parameter plane, unless the face looks against its parameters.
    bool const interiorIsRight = isFaceAgainstParameters(face);
    VecBetweenType const where = vecBetween2d(ahead, back, dirA, TENTH_DEGREE);
    if (where == VBT_INSIDE || where == VBT_OUTSIDE) {
      *result = (where == VBT_INSIDE) != interiorIsRight ? INTO_FACE : OUT_OF_FACE;
      return ERR_SUCCESS;
    }
    boundary = where == VBT_ALONG_FIRST ? corner.outgoing : corner.incoming;
    bool isDecided = false;
    if (Err err = compareCurvatures(placeA, boundary, interiorIsRight, &isDecided, result)) return err;
    if (isDecided) return ERR_SUCCESS;
  }

  UV tangent;
  if (Err err = getUnitDerivative(boundary, &tangent)) return err;
  double const cosine = vecDot2d(tangent, dirA);
  *result = (boundary.runsWithLoop() ? cosine : -cosine) > 0 ? ALONG_LOOP : AGAINST_LOOP;
  return ERR_SUCCESS;
}

}

Err edgeEntersFace(Edge const* edgeA, Face const* face, Edge const* edgeB, double tA, double tB, bool useBsDirection,
                   TessEpsCntrl const* tols, int* result) {
  *result = OUT_OF_FACE;
  if (!edgeA || !face || !edgeB || edgeA->getSide(face) < 0 || edgeB->getSide(face) < 0)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to edgeEntersFace.");
  WhichEnd const end = useBsDirection ? NOT_AN_ENDPOINT : isEndpointOfEdge(tB, edgeB, tols->getVertexEps());
  return findDirection({edgeA, tA, edgeA->getSide(face)}, {edgeB, tB, edgeB->getSide(face)}, face, useBsDirection, end,
                       result);
}

Err edgeEntersFace_2_0(Edge const* pEdge, Face const* pFace, Edge const* pFaceEdge, double edgeParam,
                       double faceEdgeParam, bool overlap, int* pAnswer) {
  int const side = pEdge->getSide(pFace), sideOfFaceEdge = pFaceEdge->getSide(pFace);
  if (side < 0 || sideOfFaceEdge < 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in edgeEntersFace_2_0.");
  WhichEnd end = NOT_AN_ENDPOINT;
  if (std::abs(faceEdgeParam) <= DOUBLE_EPS) end = START_OF_EDGE;
  if (std::abs(faceEdgeParam - 1) <= DOUBLE_EPS) end = END_OF_EDGE;
  return findDirection({pEdge, edgeParam, side}, {pFaceEdge, faceEdgeParam, sideOfFaceEdge}, pFace, overlap, end,
                       pAnswer);
}
