#include "booleans/solid/FaceXSecForCyclicSort.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "BooleanController";

static XYZ getDirInSpace(FaceXSecForCyclicSort const& xsec) {
  return xsec.m_xDir * xsec.m_dir.u + xsec.m_yDir * xsec.m_dir.v;
}

Err FaceXSecForCyclicSort::init(Face* face, int geomIdx, bool isOtherSide, UV const& uv, XYZ const& normal,
                                XYZ const& xDir, XYZ const& yDir, UV const& dir, BooleanType opType) {
  if (!face || geomIdx < 0 || geomIdx > 1)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for FaceXSecForCyclicSort constructor.");
  if (!face->getSurface())
    return A_FAIL(ERR_FAILURE, 5, "Invalid input for FaceXSecForCyclicSort constructor: input face has no surface.");
  m_pFace = face;
  m_pSurf = face->getSurface();
  m_geomIdx = geomIdx;
  m_isOtherSide = isOtherSide;
  m_uv = uv;
  m_xDir = xDir;
  m_yDir = yDir;
  vecCross(xDir, yDir, m_planeNormal);
  m_dir = dir;
  m_opType = opType;

  // Positive when the face's normal points to where smaller angles are: there the outside lies.
  double const towardsSmaller = vecVolume(m_planeNormal, normal, getDirInSpace(*this)) * (isOtherSide ? -1 : 1);
  if (std::abs(towardsSmaller) <= DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 5, "Invalid input for FaceXSecForCyclicSort constructor.");
  m_isEntrance = towardsSmaller > 0;
  m_curvatureSet = false;
  m_curvature = 0;
  m_valid = true;
  return ERR_SUCCESS;
}

Err FaceXSecForCyclicSort::evalGeodesicCurvature(double* curvature) {
  if (curvature) *curvature = 0;
  if (!curvature || !m_valid)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for FaceXSecForCyclicSort::evalGeodesicCurvature.");
  if (!m_curvatureSet) {
    UV uvDir;
    if (m_pFace->projectVec(m_uv, getDirInSpace(*this), uvDir))
      return A_FAIL(ERR_FAILURE, 8, "Face::projectVec failed in FaceXSecForCyclicSort::evalGeodesicCurvature.");
    double towardsNormal;
    if (computeNormalCurvature(m_pSurf, m_uv, uvDir, &towardsNormal)) return ERR_FAILURE;
    // The normal of an entrance points to smaller angles.
    m_curvature = m_pFace->isNormalFlipped() != m_isEntrance ? -towardsNormal : towardsNormal;
    m_curvatureSet = true;
  }
  *curvature = m_curvature;
  return ERR_SUCCESS;
}

// Between the operands the order keeps gaps out of a union and slivers out of the other results, and where both faces look
// the same way it is the first operand's that bounds the result.
bool FaceXSecForCyclicSort::compareCoincidentFaces(FaceXSecForCyclicSort const& other, bool* isAmbiguous) const {
  if (isAmbiguous) *isAmbiguous = false;
  bool const isUnion = m_opType == BtUnion;
  if (m_geomIdx != other.m_geomIdx) return m_geomIdx == 0 ? m_isEntrance == isUnion : other.m_isEntrance != isUnion;
  if (m_isEntrance != other.m_isEntrance) return m_isEntrance;
  if (isAmbiguous) *isAmbiguous = true;
  return A_FAIL(
      m_pFace->getTag() < other.m_pFace->getTag(), 5,
      "One of the two solids has faces that coincide to 2nd order, and both faces have the same type (entrance "
      "or exit).");
}
