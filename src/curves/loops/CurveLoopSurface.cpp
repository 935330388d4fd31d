// A surface that a loop can bound.
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "CurveLoop";

namespace {

// What a ruled surface lies between: a rail and either a second one, which runs the other way round the loop, or a point.
struct Rails {
  int first = -1, second = -1;  // -1: there is no such rail
  int apexAtEndOf = -1;
};

// The straight curves of the loop become rulings.
Rails chooseRails(Arr<Owner<GCurve>> const& curves) {
  int const count = curves.size();
  auto const isLine = [&](int i) { return curves[i % count]->curveType() == GCT_LINE; };
  if (count == 2) return {0, 1};
  if (count == 3) {
    for (int i = 0; i < 3; ++i) {
      if (isLine(i) && isLine(i + 1)) return {(i + 2) % 3, -1, i};
    }
    for (int i = 0; i < 3; ++i) {
      if (isLine(i)) return {(i + 1) % 3, (i + 2) % 3};
    }
  }
  if (count == 4) {
    for (int i : {0, 1}) {
      if (isLine(i) && isLine(i + 2)) return {i + 1, (i + 3) % 4};
    }
  }
  return {};
}

}

Err CurveLoop::makeSurface(Owner<Surface>* surface, TessEpsCntrl const* tols, bool useStrata) const {
  if (!surface) return A_FAIL(ERR_FAILURE, 8, "Invalid argument");
  if (isOpen()) return ERR_FAILURE;
  Owner<Plane> plane(new Plane);
  bool isDegenerate = true;
  if (!getPlane(plane.get(), tols, &isDegenerate, useStrata) && !isDegenerate) {
    surface->reset(plane.release());
    return ERR_SUCCESS;
  }

  Rails const rails = chooseRails(m_curves);
  if (rails.first < 0) return ERR_FAILURE;
  GCurve const* const rail = m_curves[rails.first].get();
  if (rails.second < 0) {
    XYZ apex;
    m_curves[rails.apexAtEndOf]->evaluate(/*normalized=*/true, 1, apex);
    *surface = createRuledSurf_DEPRECATED(rail, nullptr, nullptr, apex, /*envelope=*/false);
  } else {
    Owner<GCurve> const otherRail = m_curves[rails.second]->copy();
    otherRail->flip();
    *surface = createRuledSurf_DEPRECATED(rail, otherRail.get(), nullptr, nullptr, /*envelope=*/false);
  }
  return *surface ? ERR_SUCCESS : ERR_FAILURE;
}
