/*
 * Samples a surface along parallel isolines, reduces each to a skeleton and compares it with the
 * skeleton of the first line. The first line lies at the low end of the other parameter, and the
 * rest are taken from the high end downwards. The search stops at the first line that is unlike or
 * has no skeleton.
 */
#include "gnodeutil/SimilarCrossSections.h"

#include "basalt/Geometry.h"
#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/CrossSectionSkeleton.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "MockUtils";

static double const MAX_LENGTH_TOL = 0.5;
static double const MAX_ANGLE_TOL = 0.5235987755982984;  // 30 degrees

Err surfaceHasSimilarCrossections(Surface const* surface, Envelope const* rectangle, int numSections, int numPnts,
                                  int varyingIndex, int* result, double lengthTol, double angleTol) {
  bool const areTolsGood =
      lengthTol >= DOUBLE_EPS && lengthTol <= MAX_LENGTH_TOL && angleTol >= TENTH_DEGREE && angleTol <= MAX_ANGLE_TOL;
  if (!surface || numSections < 2 || numPnts < 3 || varyingIndex < 0 || varyingIndex > 1 || !result || !areTolsGood)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  *result = 0;
  Envelope ofSurface;
  // The envelope is declared outside this block because the pointer keeps referring to it.
  if (!rectangle) {
    if (surface->getEnvelope(&ofSurface)) return A_FAIL(ERR_FAILURE, 8, "Cannot obtain envelope to check");
    rectangle = &ofSurface;
  }
  double lo[2], hi[2];
  if (rectangle->getCorners(lo, hi)) return A_FAIL(ERR_FAILURE, 8, "Cannot obtain envelope to check");

  int const other = 1 - varyingIndex;
  auto const compute = [&](CrossSectionSkeleton& skeleton, double value) {
    return computeCrossSectionSkeleton(skeleton, surface, numPnts, varyingIndex, lo[varyingIndex], hi[varyingIndex],
                                       value);
  };
  CrossSectionSkeleton first, current;
  if (compute(first, lo[other])) return ERR_SUCCESS;  // a line without length is like no other

  // With 3 sections over 0 to 10 the step is 5: the first line is at 0 and the loop visits 10,
  // then 5.
  double const step = (hi[other] - lo[other]) / (numSections - 1);
  double value = hi[other];
  int found = 1;
  for (int i = 1; i < numSections; ++i, value -= step) {
    if (compute(current, value)) return ERR_SUCCESS;
    int likeness;
    if (compareCrossSectionSkeletons(first, current, &likeness, lengthTol, angleTol))
      return A_FAIL(ERR_FAILURE, 8, "Skeleton comparison failed. Interesting.");
    if (likeness == 0) return ERR_SUCCESS;
    // One line of another size is enough to make the final answer 2, even if later ones match in
    // size.
    if (likeness == 2) found = 2;
  }
  *result = found;
  return ERR_SUCCESS;
}
