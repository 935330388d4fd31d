// Whether a point lies in an operand, by the crossings of rays with its faces.
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/Directions.h"
#include "booleans/solid/BooleanController.h"
#include "booleans/solid/BooleanFaceIter.h"
#include "booleans/solid/FindOutline.h"
#include "booleans/solid/FlushFaces.h"
#include "faceops/queries/PointInsideFace.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/faces/Face.h"
#include "topology/geometry/RayCrossings.h"

static char const A_SOURCE[] = "BooleanController";

namespace {

constexpr double RAY_DIRECTIONS[][3] = {{1, 2.1, 3.2},  {7.39, 0.48, -9.12}, {-3.19, -2.71, 1.57},
                                        {1, 2.1, -3.2}, {1, -2.1, 3.2},      {1, -2.1, -3.2}};
constexpr int MAX_TARGET_FACES = 4;  // of an open operand
constexpr double FURTHER_EDGE_PARAMS[] = {0.1, 0.9};

}

bool BooleanController::isGeomInverted(int operand) const {
  if (operand == 0) return m_bGeom0Inverted;
  if (operand != 1) A_WARN(8, "Bad input to BooleanController::isGeomInverted.");
  return m_bGeom1Inverted;
}

Err BooleanController::discardContainmentCheck(Edge* edge, int operand, bool* discard) {
  if (operand != 0 && operand != 1) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for discardContainmentCheck");
  XYZ pnt;
  if (edge->evalxyz(0.5, pnt, nullptr, nullptr)) return ERR_FAILURE;

  int const other = 1 - operand;
  PntWithinState state = PNT_OUTSIDE;
  if (m_outlines[other].isEmpty() || !m_outlines[other].contains(pnt, m_pTessEpsCntrl->getVertexEps())) {
    state = isGeomInverted(other) ? PNT_INSIDE : PNT_OUTSIDE;
  } else if (!(operand == 1 && m_geomOpen[0]) && isPntWithinGeom(&pnt, other, &state)) {
    return ERR_FAILURE;
  }
  for (double param : FURTHER_EDGE_PARAMS) {
    if (state != PNT_ON_BOUNDARY) break;
    if (edge->evalxyz(param, pnt, nullptr, nullptr) || isPntWithinGeom(&pnt, other, &state)) state = PNT_ON_BOUNDARY;
  }
  if (state == PNT_ON_BOUNDARY) return A_FAIL(ERR_FAILURE, 5, "Containment check performed on a boundary edge.");

  // Of the second operand of a difference the part inside the first one is left, as the wall of the hole.
  bool const keepsInside = m_opType == BtIntersect || (m_opType == BtDifference && operand == 1);
  *discard = (state == PNT_INSIDE) != keepsInside;
  return ERR_SUCCESS;
}

Err BooleanController::isPntWithinGeom(XYZ const* pnt, int operand, PntWithinState* state) {
  *state = PNT_OUTSIDE;
  if (m_faceTopologyChanged) return A_FAIL(ERR_FAILURE, 5, "isPntWithinGeom called after face topology has changed.");
  if (operand != 0 && operand != 1)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BooleanController::isPntWithinGeom");
  if (m_geomOpen[operand]) return isPntBehindOpenGeom(*pnt, operand, state);

  int const sumInside = isGeomInverted(operand) ? -1 : 1;
  for (XYZ const dir : RAY_DIRECTIONS) {
    int sum;
    Err const err = intersectRayWithGeom(pnt, &dir, operand, &sum, /*nearestSign=*/nullptr);
    if (err == ERR_ON_BOUNDARY) {
      *state = PNT_ON_BOUNDARY;
      return ERR_SUCCESS;
    }
    if (!err && (sum == 0 || sum == sumInside)) {
      *state = isGeomInverted(operand) == (sum == 0) ? PNT_INSIDE : PNT_OUTSIDE;
      return ERR_SUCCESS;
    }
  }
  return A_FAIL(ERR_FAILURE, 5, "isPntWithinGeom cannot get a good intersection count.");
}

// The nearest face that the point sees on its way to some face decides.
Err BooleanController::isPntBehindOpenGeom(XYZ const& pnt, int operand, PntWithinState* state) {
  BooleanFaceIter iter;
  if (initBooleanFaceIter(operand, &iter)) return ERR_FAILURE;
  for (int i = 0; i < MAX_TARGET_FACES && !iter.isDone(); ++i) {
    Face const* const face = iter.data();
    if (!face) return A_FAIL(ERR_FAILURE, 5, "Null face.");
    if (iter.increment()) return ERR_FAILURE;
    UV uv;
    if (findAPointInsideFace(face, uv, *m_pTessEpsCntrl)) continue;
    XYZ target;
    face->evaluate(uv, target);
    XYZ dir = target - pnt;
    int nearestSign = 0;
    Err const err = dir.unit() ? ERR_ON_BOUNDARY
                               : intersectRayWithGeom(&pnt, &dir, operand, /*numCrossings=*/nullptr, &nearestSign);
    if (err == ERR_ON_BOUNDARY) {
      *state = PNT_ON_BOUNDARY;
      return ERR_SUCCESS;
    }
    if (err || nearestSign == 0) continue;
    *state = operand == 1 && isGeomInverted(1) == (nearestSign == -1) ? PNT_INSIDE : PNT_OUTSIDE;
    return ERR_SUCCESS;
  }
  return A_FAIL(ERR_FAILURE, 5, "isPntWithinGeom cannot get a transverse intersection.");
}

Err BooleanController::intersectRayWithGeom(XYZ const* origin, XYZ const* dir, int operand, int* numCrossings,
                                            int* nearestSign) {
  if (numCrossings) *numCrossings = 0;
  if (nearestSign) *nearestSign = 0;
  if (!origin || !dir || (operand != 0 && operand != 1) || (!numCrossings && !nearestSign))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for intersectRayWithGeom.");
  if (operand == 0 && m_geomOpen[0])
    return A_FAIL(ERR_FAILURE, 8, "Invalid: intersectRayWithGeom called with Geom0 open.");
  if (operand == 1 && m_geomOpen[1] && numCrossings)
    return A_FAIL(ERR_FAILURE, 8, "Invalid call to intersectRayWithGeom for an open manifold.");
  XYZ unitDir;
  if (vecUnit(*dir, unitDir)) return ERR_BAD_ARGUMENTS;

  GLine const ray(/*bounded=*/false, *origin, unitDir);
  BooleanFaceIter iter;
  if (initBooleanFaceIter(operand, &iter)) return ERR_FAILURE;
  RayCrossings crossings;
  while (!iter.isDone()) {
    if (!iter.data()) return A_FAIL(ERR_FAILURE, 5, "Face iteration failed.");
    Err const err = addRayCrossings(*iter.data(), ray, m_pTessEpsCntrl->getVertexEps(), &crossings);
    if (err == ERR_INVALID_RESULT) return A_FAIL(ERR_FAILURE, 5, "Point-on-boundary missed during containment check.");
    if (err) return err;
    if (iter.increment()) return ERR_FAILURE;
  }
  // The answer is for the operand as the caller gave it, whose faces were turned inside out since.
  if (m_opType == BtDifference && operand == 1 && m_mode == BcoAbsorb) {
    crossings.sum = -crossings.sum;
    crossings.nearestSign = -crossings.nearestSign;
  }
  if (crossings.sum != 0 && crossings.nearestSign == 0)
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency in intersectRayWithGeom.");
  if (numCrossings) *numCrossings = crossings.sum;
  if (nearestSign) *nearestSign = crossings.nearestSign;
  return ERR_SUCCESS;
}

static bool looksAgainst(Face const& face, XYZ const& pnt, XYZ const& normal) {
  UV uv;
  XYZ own;
  if (!face.isActive() || face.projectPntToSurf(pnt, uv)) return false;
  face.evaluate(uv, nullptr, nullptr, nullptr, own);
  return vecsAreParallelApprox(own, normal) == -1;
}

bool BooleanController::isPntNearGeom(XYZ const& pnt, int operand, double maxDist, XYZ const* normal) const {
  for (Face const* face : operand == 0 ? m_geom0Faces : m_geom1Faces) {
    Outline const* const box = findOutline(m_faceOutlines, face);
    if (box && box->contains(pnt, maxDist) && isPntNearFace(pnt, *face, maxDist) &&
        (!normal || looksAgainst(*face, pnt, *normal)))
      return true;
  }
  return false;
}
