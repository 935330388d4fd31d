#include "basalt/Reports.h"
#include "curves/CurveLoop.h"
#include "curves/TrimCurvesOptions.h"
#include "gensrc/ImplementationId.h"

static char const A_SOURCE[] = "CurveLoop";

// Curves that shrink to nothing drop out, and their neighbours are extended to meet.
Owner<CurveLoop> CurveLoop::createViaOffset_(CurveLoop const& other, double offsetDist, XYZ const& normal) {
  Owner<CurveLoop> loop(new CurveLoop(other.m_open));
  bool failed = false;
  for (Owner<GCurve> const& curve : other.m_curves) {
    Err err = ERR_FAILURE;
    Owner<GCurve> side = curve ? curve->offset(offsetDist, normal, &err) : nullptr;
    failed |= !side && err != ERR_SINGULAR;
    if (side) loop->appendOwned(std::move(side));
  }
  failed |= loop->m_curves.empty() && !other.m_curves.empty();
  if (failed || loop->trimCurvesToNbrs(TrimCurvesOptions(TessEpsCntrl()), nullptr, true))
    throw InvalidOperationException(getImplementationId(A_SOURCE), "Curve loop couldn't be properly trimmed.");
  loop->updateOpenStatus(TessEpsCntrl());
  return loop;
}
