#include "booleans/solid/BooleanFaceIter.h"

#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "BooleanController";

Err BooleanFaceIter::increment() {
  if (isDone()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "BooleanFaceIter has terminated.");
  if (m_useFaceIter) {
    m_faceIter.increment();
  } else {
    ++m_cur;
  }
  return ERR_SUCCESS;
}

// A second operand that was moved into the first is found among the controller's faces, a copied one still stands untouched.
Err BooleanController::initBooleanFaceIter(int operand, BooleanFaceIter* iter) {
  if (iter) iter->m_valid = false;
  if (!iter || (operand != 0 && operand != 1))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BooleanController::initBooleanFaceIter.");

  iter->m_useFaceIter = operand == 1 && m_mode != BcoAbsorb;
  if (iter->m_useFaceIter) {
    iter->m_faceIter = ConstActiveFaceIter(m_pConstGeom1);
  } else {
    Arr<Face*> const& faces = operand == 0 ? m_geom0Faces : m_geom1Faces;
    iter->m_cur = iter->m_begin = faces.begin();
    iter->m_end = faces.end();
  }
  iter->m_valid = true;
  return ERR_SUCCESS;
}
