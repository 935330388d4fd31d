/*
 * Checks the arguments of Surface's public calls through a PublicCall and then hands them to the
 * methods with a trailing underscore. The two API projections zero their outputs first, so the
 * results are defined before the implementation runs.
 */
#include "surfaces/Surface.h"

#include "gensrc/PublicCall.h"

Err Surface::projectPntToSurf(double const* pnt, double* uv, double* dist) const {
  PublicCall const call;
  call.checkNotNull(pnt, "pnt");
  // The implementation's error code goes straight back to the caller.
  return projectPntToSurf_(pnt, uv, dist);
}

void Surface::projectForAPI(XYZ const& pnt, UV* uv, double* distance) const {
  PublicCall const call;
  call.checkNotNull(uv, "uv");
  call.checkNotNull(distance, "distance");
  *uv = UV();
  *distance = 0;
  call.translate([&] { projectForAPI_(pnt, uv, distance); });
}

void Surface::projectGuessedForAPI(XYZ const& pnt, UV const& guess, UV* uv, double* distance) const {
  PublicCall const call;
  call.checkNotNull(uv, "uv");
  call.checkNotNull(distance, "distance");
  UV const start = guess;  // the caller may pass one object for both
  *uv = UV();
  *distance = 0;
  call.translate([&] { projectGuessedForAPI_(pnt, start, uv, distance); });
}

bool Surface::getOrientationMatchesParametricOrientation() const {
  return PublicCall().translate([&] { return getOrientationMatchesParametricOrientation_(); });
}
