/*
 * Turns an open loop into a closed one made of copied curves and registers these with the
 * generator, which must outlive the object because the destructor clears the entries again.
 */
#include "solids/blends/DegenLoopAndGeomGen.h"

#include "basalt/diagnostics/Reports.h"
#include "history/GeomGenerator.h"
#include "history/HistTypes.h"

static char const A_SOURCE[] = "MultiSectionSweptBlendCreator";

DegenLoopAndGeomGen::~DegenLoopAndGeomGen() { forgetCurves(); }

void DegenLoopAndGeomGen::forgetCurves() {
  if (!m_pGeomGenerator) {
    A_WARN(8, "Invalid DegenLoopAndGeomGen object.");
    return;
  }
  if (!m_pLoop) return;
  for (Owner<GCurve> const& curve : m_pLoop->getCurves()) {
    if (curve->getTag() == -1) {
      A_WARN(5, "Unset curve id in CurveLoop in DegenLoopAndGeomGen destructor; ignoring and proceeding anyway.");
    } else {
      m_pGeomGenerator->clearGeomTableEntry(curve->getTag());
    }
  }
}

Err DegenLoopAndGeomGen::createDegenClosedLoop(CurveLoop const* openLoop) {
  if (!openLoop || !openLoop->isOpen() || openLoop->numCurves() == 0 || !m_pGeomGenerator)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createDegenClosedLoop.");
  // The old entries are found through the old loop, so they must go before it is replaced.
  forgetCurves();
  m_pLoop.reset(new CurveLoop(/*open=*/false));
  int const count = openLoop->numCurves();
  // Curves a, b become a, b, then b and a flipped, which leads back to the start. The pass in the
  // history tells the two copies of a curve apart.
  for (int pass : {0, 1}) {
    for (int i = 0; i < count; ++i) {
      GCurve const& source = *openLoop->getCurves()[pass == 0 ? i : count - 1 - i];
      Owner<GCurve> curve = source.copy();
      if (pass == 1) curve->flip();
      CurveHist const hist(CurveOfDegenLoopForClosedToOpenLoopBlend, source.getTag(), pass, -1, -1);
      curve->setTag(m_pGeomGenerator->updateForCurve(curve.get(), hist));
      m_pLoop->appendOwned(std::move(curve));
    }
  }
  return ERR_SUCCESS;
}
