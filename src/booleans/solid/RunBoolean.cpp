// The stages of a Boolean, one after the other. docs/how-it-works.md has a table of them.
#include "basalt/diagnostics/Reports.h"
#include "booleans/faceBooleans/FaceBooleanSwitches.h"
#include "booleans/faceBooleans/FaceBooleanTestHarness.h"
#include "booleans/solid/AbsorbedTags.h"
#include "booleans/solid/BooleanController.h"
#include "booleans/solid/BooleanSwitches.h"
#include "geomops/shells/GeometryServices.h"
#include "topology/SortByTag.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/validation/GeomValidationOptions.h"

static char const A_SOURCE[] = "BooleanController";

static bool validatesOperands() {
  return DebugModes::ValidateBooleansStrictly.isSet() || DebugModes::ValidateBooleans.isSet();
}

static void validateIfFilled(Geometry const& geom, bool isOpen, bool isInverted, char const* warning) {
  if (geomIsEmpty(&geom)) return;
  DebugGeomValidationOptions options;
  options.setGeomValidationType(isOpen ? GVT_OPEN_SHELL : isInverted ? GVT_VOID : GVT_SOLID);
  options.setAllowBorderlineIntersections(!DebugModes::ValidateBooleansStrictly.isSet());
  if (!geom.debugValidate(options)) A_WARN(5, "%s", warning);
}

Err BooleanController::run(crs::Map<int, AbsorbedTags>* absorbedTags, bool* geom0Changed, bool* resultInverted) {
  if (absorbedTags) absorbedTags->clear();
  if (geom0Changed) *geom0Changed = false;
  if (resultInverted) *resultInverted = false;

  if (DebugModes::FaceBooleanTestHarness.isSet()) FaceBooleanTestHarness(m_pGeom0, m_pConstGeom1);

  if (m_opType == BtUnion && (m_geomOpen[0] || m_geomOpen[1]))
    return A_FAIL(ERR_FAILURE, 8, "Boolean union with an open geometry is prohibited.");
  if (m_geomOpen[0] && m_bGeom0Inverted) return A_FAIL(ERR_FAILURE, 8, "Disallowed combination: open, inverted Geom0.");

  bool const validates = validatesOperands();
  if (validates) {
    validateIfFilled(*m_pGeom0, m_geomOpen[0], m_bGeom0Inverted,
                     "First input operand for Boolean operation has invalid geometry/topology.");
    if (!getGeom1()) return A_FAIL(ERR_FAILURE, 5, "pGeom1 is null");
    validateIfFilled(*getGeom1(), m_geomOpen[1], m_bGeom1Inverted,
                     "Second input operand for Boolean operation has invalid geometry/topology.");
  }
  if (dbgAssent() && DebugModes::DoBooleanInputAccuracyCheck.isSet()) {
    bool isInaccurate;
    (void)checkInputAccuracy(&isInaccurate);
  }

  if (bringInGeom1()) return undo(/*removeIntersectionEdges=*/false);
  sortByTag(m_geom1Faces.begin(), m_geom1Faces.end());  // new tags follow the order of the work
  if (areOperandsApart()) {
    if (isFirstOperandWithoutSecond()) return removeGeom1(/*removeIntersectionEdges=*/false);
    if (isEmptyWithoutSecond()) {
      m_pGeom0->removeAll();
      m_geom0Changed = !m_geomEmpty[0];
      if (geom0Changed) *geom0Changed = m_geom0Changed;
      return ERR_SUCCESS;
    }
  }

  if (Err const err = buildResultOfBestTry()) return err == ERR_TOPOLOGY ? err : undo(/*removeIntersectionEdges=*/true);
  if (finishResult(absorbedTags)) return ERR_TOPOLOGY;

  if (resultInverted) *resultInverted = isResultInverted();
  if (geom0Changed) *geom0Changed = m_geom0Changed;
  bool isPlausible;
  if (validateResult(&isPlausible) || !isPlausible) return ERR_TOPOLOGY;
  if (validates)
    validateIfFilled(*m_pGeom0, m_geomOpen[0], isResultInverted(),
                     "Result of Boolean operation has invalid geometry/topology.");
  return ERR_SUCCESS;
}

Err BooleanController::buildResult() {
  if (createIntEdges() || addAndSplitIntEdgesAtTangencyVertices() || classifyEdges() ||
      splitEdgesWhereResultTouchesItself() || checkOperandsAreLeft())
    return ERR_FAILURE;
  return rebuildFaceLoops();
}

Err BooleanController::finishResult(crs::Map<int, AbsorbedTags>* absorbedTags) {
  if (removeDiscardedEdgesAndEmptyFaces() || updateFaceEnvelopes()) return ERR_FAILURE;
  return m_mergeCoincidentFaces ? mergeCoincidentFacesAndEdges(absorbedTags) : checkNewLoops();
}

Err BooleanController::undo(bool removeIntersectionEdges) {
  return removeGeom1(removeIntersectionEdges) ? ERR_TOPOLOGY : ERR_FAILURE;
}

bool BooleanController::areOperandsApart() const {
  if (m_geomOpen[0] || m_geomOpen[1]) return false;
  double const tol = m_pTessEpsCntrl->getVertexEps();
  return !Outline::intersects(m_outlines[0], m_outlines[1], m_shrinkBoxTest ? -tol : tol);
}

// What is left of a solid when the other operand, or its complement, is elsewhere.
bool BooleanController::isFirstOperandWithoutSecond() const {
  return !m_bGeom0Inverted && m_opType == (m_bGeom1Inverted ? BtIntersect : BtDifference);
}

bool BooleanController::isEmptyWithoutSecond() const {
  return !m_bGeom0Inverted && m_opType == (m_bGeom1Inverted ? BtDifference : BtIntersect);
}

Err BooleanController::validateResult(bool* isPlausible) {
  if (!isPlausible) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BooleanController::validateResult");
  *isPlausible = true;
  if (!geomIsEmpty(m_pGeom0)) return ERR_SUCCESS;
  double const tol = m_pTessEpsCntrl->getTessTol() + 1e-9;
  bool const secondContainsFirst = m_outlines[1].containsOtherOutline(m_outlines[0], tol);
  bool const firstContainsSecond = m_outlines[0].containsOtherOutline(m_outlines[1], tol);
  if (m_opType == BtUnion) {
    *isPlausible = m_outlines[0].isEmpty() && m_outlines[1].isEmpty();
  } else {
    // A difference is the intersection with the complement.
    bool const isGeom1Inverted = m_bGeom1Inverted != (m_opType == BtDifference);
    *isPlausible = m_bGeom0Inverted ? !isGeom1Inverted && firstContainsSecond : !isGeom1Inverted || secondContainsFirst;
  }
  return ERR_SUCCESS;
}
