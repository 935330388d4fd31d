#include "curves/loops/CurveChain.h"

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"

static char const A_SOURCE[] = "CurveLoopUtils";

Owner<CurveLoop> makeLoopOfCopies(std::vector<ChainedCurve> const& chain, bool open) {
  Owner<CurveLoop> loop(new CurveLoop(open));
  for (ChainedCurve const& link : chain) {
    Owner<GCurve> curve = link.curve->copy();
    if (!curve) return A_FAIL(nullptr, 5, "Cannot copy curve.");
    if (link.reversed) curve->flip();
    loop->appendOwned(std::move(curve));
  }
  return loop;
}
