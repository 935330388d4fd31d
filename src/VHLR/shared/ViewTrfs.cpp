#include "VHLR/shared/ViewTrfs.h"

#include <cmath>

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "VhlrUtil";

void scaleTrf(Trf& trf, double factor, bool withOrigin) {
  A_REQUIRE(factor != 0);
  if (std::fabs(factor) <= DOUBLE_EPS) A_WARN(8, "Scale almost zero");
  for (auto& row : trf.m) vecScale(row, factor, row);
  if (withOrigin) vecScale(trf.t, factor, trf.t);
}

// The image of the view's z axis in the model.
static bool getViewDirection(Trf trf, double dir[3]) {
  if (trf.invert()) return false;
  for (int c = 0; c < 3; ++c) dir[c] = trf.m[c][2];
  return true;
}

bool haveSameViewDirection(Trf const& a, Trf const& b) {
  double dirA[3], dirB[3];
  return getViewDirection(a, dirA) && getViewDirection(b, dirB) && vecAlmostEqual(dirA, dirB);
}
