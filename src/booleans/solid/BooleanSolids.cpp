#include "booleans/solid/BooleanSolids.h"

#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/AbsorbedTags.h"
#include "booleans/solid/BooleanController.h"
#include "pictor/nodes/GNode.h"

static char const A_SOURCE[] = "BooleanSolids";

static void clearOutputs(crs::Map<int, AbsorbedTags>* absorbedTags, bool* geom0Changed, bool* resultInverted) {
  if (absorbedTags) absorbedTags->clear();
  if (geom0Changed) *geom0Changed = false;
  if (resultInverted) *resultInverted = false;
}

static bool isBooleanType(BooleanType type) { return type >= BtUnion && type <= BtIntersect; }

Err booleanSolidsCopySecondOperand(Geometry* pGeom0, Geometry const* pGeom1, BooleanType opType,
                                   BooleanOptionsCopy const& options, bool bGeom0Inverted, bool bGeom1Inverted,
                                   crs::Map<int, AbsorbedTags>* pAbsorbedTags, bool* pGeom0Changed,
                                   bool* pResultInverted) {
  clearOutputs(pAbsorbedTags, pGeom0Changed, pResultInverted);
  if (!pGeom0 || !pGeom1)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null Geometry pointer passed to booleanSolidsCopySecondOperand");
  if (!isBooleanType(opType))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid opType input for booleanSolidsCopySecondOperand.");
  BooleanController controller(pGeom0, pGeom1, opType, bGeom0Inverted, bGeom1Inverted, options, /*shrinkBoxTest=*/true);
  if (controller.setFaceKey0(options.m_faceKey0)) return ERR_FAILURE;
  return controller.run(pAbsorbedTags, pGeom0Changed, pResultInverted);
}

Err booleanSolidsAbsorbSecondOperand(Geometry* pGeom0, Geometry* pGeom1, BooleanType opType,
                                     BooleanOptionsAbsorb const& options, bool bGeom0Inverted, bool bGeom1Inverted,
                                     crs::Map<int, AbsorbedTags>* pAbsorbedTags, bool* pGeom0Changed,
                                     bool* pResultInverted) {
  clearOutputs(pAbsorbedTags, pGeom0Changed, pResultInverted);
  auto const callerInfo = GNodeElementContextImplBase::setCallerInfo("booleanSolidsAbsorbSecondOperand");
  if (!pGeom0 || !pGeom1)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null Geometry pointer passed to booleanSolidsAbsorbSecondOperand");
  if (!isBooleanType(opType))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid opType input for booleanSolidsAbsorbSecondOperand.");
  if (pGeom0 == pGeom1)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "A Geometry cannot absorb itself in booleanSolidsAbsorbSecondOperand.");
  BooleanController controller(pGeom0, pGeom1, opType, bGeom0Inverted, bGeom1Inverted, options, /*shrinkBoxTest=*/true);
  return controller.run(pAbsorbedTags, pGeom0Changed, pResultInverted);
}
