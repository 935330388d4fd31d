#include "booleans/solid/EdgeXSec.h"

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "intersection/PntOnEdge.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "pictor/curves/AngleTol.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "BooleanController";

static bool isIndex(int i) { return i == 0 || i == 1; }

Err EdgeXSec::setPlaneVecs(XYZ const& vec1, XYZ const& vec2) {
  if (!vec1.isUnit() || !vec2.isUnit()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to EdgeXSec::setPlaneVecs.");
  m_planeVec1 = vec1;
  m_planeVec2 = vec2;
  return ERR_SUCCESS;
}

Err areFacesTangentAtVertex(PntOnEdge const& pnt, bool* areTangent) {
  if (!pnt.m_pEdge) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
  EdgePnt edgePnt;
  if (pnt.m_pEdge->evalUV(pnt.m_edgeParam, &edgePnt)) return A_FAIL(ERR_FAILURE, 5, "GEdge::evalUV failed!");
  XYZ normals[2];
  for (int side : {0, 1}) {
    Face const* const face = pnt.m_pEdge->getFace(side);
    if (!face) return A_FAIL(ERR_FAILURE, 5, "One-sided intersection edge?");
    face->evaluate(edgePnt[side], /*pnt=*/nullptr, /*d1=*/nullptr, /*d2=*/nullptr, normals[side]);
  }
  *areTangent = vecsAreParallel(normals[0], normals[1]) != 0;
  return ERR_SUCCESS;
}

Err setEdgeXSecElmtByReflection(int operand, int side, XYZ const* planeVec1, XYZ const* planeVec2, EdgeXSec* xsec) {
  if (!isIndex(operand) || !isIndex(side) || !planeVec1 || !planeVec2 || !xsec || xsec->m_faces[operand][side] ||
      !xsec->m_faces[operand][1 - side])
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for setEdgeXSecElmtByReflection.");
  xsec->m_faces[operand][side] = xsec->m_faces[operand][1 - side];
  xsec->m_uvs[operand][side] = xsec->m_uvs[operand][1 - side];
  xsec->m_dirs[operand][side] = xsec->m_dirs[operand][1 - side];
  xsec->m_setByReflection[operand][side] = true;
  return ERR_SUCCESS;
}

namespace {

Err keepFirstOrder() { return A_FAIL(ERR_SUCCESS, 5, "getRelPosAroundEdge failed."); }

// Against two faces that leave the edge in one direction: there is a cusp of material between them, or all but a cusp.
Err placeAgainstCusp(EdgeXSec const* xsec, int operand, int side, TessEpsCntrl const* tols, RelPosAroundEdge* relPos) {
  int const other = 1 - operand;
  if (xsec->m_faces[other][0] == xsec->m_faces[other][1]) {
    if (operand == 0) return A_FAIL(ERR_FAILURE, 5, "Invalid EdgeXSec.");
    *relPos = RelPosOutside;
    return ERR_SUCCESS;
  }
  double opening;
  if (compareCurvatures(xsec, other, 0, other, 1, /*negateFirst=*/false, tols, nullptr, nullptr, &opening))
    return keepFirstOrder();
  if (std::abs(opening) <= TENTH_DEGREE) return A_FAIL(ERR_SUCCESS, 5, "Cross-section is singular to second order.");
  bool const isCusp = opening > 0;
  if (*relPos == RelPosInside || *relPos == RelPosOutside) {
    *relPos = isCusp ? RelPosOutside : RelPosInside;
    return ERR_SUCCESS;
  }

  double place;  // from the side-0 face towards that of side 1
  if (compareCurvatures(xsec, other, 0, operand, side, /*negateFirst=*/false, tols, nullptr, nullptr, &place))
    return keepFirstOrder();
  if (std::abs(place) <= TENTH_DEGREE) {
    *relPos = RelPosOnSide0;
  } else if (std::abs(place - opening) <= TENTH_DEGREE) {
    *relPos = RelPosOnSide1;
  } else if (isCusp) {
    *relPos = 0 < place && place < opening ? RelPosInside : RelPosOutside;
  } else {
    *relPos = opening < place && place < 0 ? RelPosOutside : RelPosInside;
  }
  return ERR_SUCCESS;
}

}

Err getRelPosAroundEdge(EdgeXSec const* xsec, int operand, int side, TessEpsCntrl const* tols,
                        RelPosAroundEdge* relPos) {
  if (!relPos) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for getRelPosAroundEdge.");
  int const other = 1 - operand;
  UV const &from = xsec->m_dirs[other][0], &to = xsec->m_dirs[other][1];
  switch (vecBetween2d(from, to, xsec->m_dirs[operand][side], getAngleTol(*tols))) {
    case VBT_INSIDE:
      *relPos = RelPosInside;
      break;
    case VBT_OUTSIDE:
      *relPos = RelPosOutside;
      break;
    case VBT_ALONG_FIRST:
      *relPos = RelPosOnSide0;
      break;
    case VBT_ALONG_SECOND:
      *relPos = RelPosOnSide1;
      break;
  }
  if (vecsAreParallel2d(from, to) == 1) return placeAgainstCusp(xsec, operand, side, tols, relPos);
  if (*relPos == RelPosInside || *relPos == RelPosOutside) return ERR_SUCCESS;

  double difference;  // positive: this face bends away from the other body's material
  if (compareCurvatures(xsec, operand, side, other, *relPos == RelPosOnSide0 ? 0 : 1, /*negateFirst=*/true, tols,
                        nullptr, nullptr, &difference))
    return keepFirstOrder();
  if (difference > TENTH_DEGREE) *relPos = RelPosOutside;
  if (difference < -TENTH_DEGREE) *relPos = RelPosInside;
  return ERR_SUCCESS;
}

// Of the trace, along the normal of the face. At a smooth pole a surface bends alike in all directions.
static Err evalCurvature(EdgeXSec const& xsec, int operand, int side, XYZ const& trace, double* curvature) {
  Face const& face = *xsec.m_faces[operand][side];
  Surface const* const surface = face.getSurface();
  UV const& uv = xsec.m_uvs[operand][side];
  if (surface->surfaceType() == SURF_TYPE_SURFREV && surface->isSingularPoint(uv)) {
    double curvatures[2], unused[2][3];
    if (computePrincipalCurvaturesAtSingularPoint(surface, uv, curvatures, unused)) return ERR_FAILURE;
    *curvature = curvatures[0];
  } else {
    UV uvDir;
    if (surface->projectVec(uv, trace, uvDir) || computeNormalCurvature(surface, uv, uvDir, curvature))
      return ERR_FAILURE;
  }
  if (face.isNormalFlipped()) *curvature = -*curvature;
  return ERR_SUCCESS;
}

Err compareCurvatures(EdgeXSec const* xsec, int operand1, int side1, int operand2, int side2, bool negateFirst,
                      TessEpsCntrl const* tols, double* curvature1, double* curvature2, double* difference) {
  for (double* result : {curvature1, curvature2, difference}) {
    if (result) *result = 0;
  }
  if ((!curvature1 && !curvature2 && !difference) || !isIndex(operand1) || !isIndex(side1) || !isIndex(operand2) ||
      !isIndex(side2))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for compareCurvatures.");
  Face const *const face1 = xsec->m_faces[operand1][side1], *const face2 = xsec->m_faces[operand2][side2];
  if (!face1 || !face2) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null face.");
  if (!face1->getSurface() || !face2->getSurface()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null surface.");
  UV const& dir = xsec->m_dirs[operand1][side1];
  if (std::abs(vecCross2d(dir, xsec->m_dirs[operand2][side2])) > TENTH_DEGREE)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Non-tangent faces.");
  if (!curvature1 && !curvature2 &&
      surfacesAreCoincident(face1->getSurface(), face2->getSurface(), /*pTrf=*/nullptr, /*pFoundTransform=*/nullptr,
                            /*pTrfUV2ToUV1=*/nullptr, /*pOrientationsAgree=*/nullptr, tols))
    return ERR_SUCCESS;

  XYZ const trace = xsec->m_planeVec1 * dir.u + xsec->m_planeVec2 * dir.v;
  double first, second;
  if (evalCurvature(*xsec, operand1, side1, trace, &first) || evalCurvature(*xsec, operand2, side2, trace, &second))
    return ERR_FAILURE;
  if (side1 != side2) (negateFirst ? first : second) *= -1;
  if (curvature1) *curvature1 = first;
  if (curvature2) *curvature2 = second;
  if (difference) *difference = first - second;
  return ERR_SUCCESS;
}
