/*
 * Looks at the surface of an active face and warns about cases that the division into patches
 * doesn't cover or has seldom seen. The entry function at the end fetches the corners of the
 * parameter range and chooses a check by the type of surface. Some types are reported by name
 * alone, Hermite surfaces are searched for collapsed sides, and ruled surfaces for a range beyond
 * 0 to 1. Nothing is returned to the caller, so the findings appear just as warnings.
 */
#include "gnodeutil/faces/DividedSurfaceFaceCheck.h"

#include "basalt/Geometry.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "OtherUtils";

static void warnOfUnhandledKind(char const* kind) {
  A_WARN(8,
         "A form element uses %s, which the divided surface code does not handle. Please tell its maintainer, and save "
         "the "
         "journal together with the project or family file",
         kind);
}

// The side's ends coincide. Whether it is a loop with a length all the same.
static bool isLoopWithLength(Surface const& surface, int varying, double const lo[2], double const hi[2],
                             double fixedValue) {
  Owner<GCurve> side;
  Err const err = surface.createIsoparametricCurve(varying, lo[varying], hi[varying], fixedValue, &side);
  // A singularity is the expected answer for a side that shrinks to a point, so it passes without
  // a warning.
  if (err == ERR_SINGULAR) return false;
  // The failures from here on are reported and then answered with false, so the caller treats such
  // a side as a point.
  if (err)
    return A_FAIL(
        false, 8,
        "Not critical but still interesting - creation of an isoparmetric curve should always go through (or a "
        "singularity should be reported). Please save the journal and .tav/.qpl and file an SPR");
  if (!side)
    return A_FAIL(
        false, 8,
        "Not critical but still interesting - isoparmetric curve has been supposedly created successfully but "
        "it is not there. Please save the journal and .tav/.qpl and file an SPR");
  if (side->approxLength() >= DOUBLE_EPS) return true;
  return A_FAIL(
      false, 8,
      "Not critical but still interesting - such short isoparmetric curves should be reported as singularities. "
      "Please save the journal and .tav/.qpl and file an SPR");
}

static void warnOfHermiteSides(char const* whichSides, char const* howHandled) {
  A_WARN(8,
         "Aha! A face based on a hermite surface such that %s was created for a form element. Such faces should be "
         "used for "
         "testing of divided face functionality - %s. Please save the journal and .qpl/.tav and file an SPR",
         whichSides, howHandled);
}

static void checkHermiteSides(Surface const& surface, double const lo[2], double const hi[2]) {
  XYZ corners[2][2];  // by u, then v
  // The first index picks low or high u and the second low or high v, so corners[1][0] is the
  // point at high u and low v.
  for (int i = 0; i < 2; ++i)
    for (int j = 0; j < 2; ++j) surface.evaluate(UV((i ? hi : lo)[0], (j ? hi : lo)[1]), corners[i][j]);

  int numDegenerate[2] = {0, 0};  // by the parameter that is fixed along the side
  bool hasLoop = false;
  for (int fixed = 0; fixed < 2; ++fixed) {
    for (int const end : {1, 0}) {
      // With u fixed the side runs between the two v corners, and with v fixed between the two u
      // corners. For fixed 1 and end 1 that is corners[0][1] to corners[1][1], the side at high v.
      XYZ const& from = fixed == 0 ? corners[end][0] : corners[0][end];
      XYZ const& to = fixed == 0 ? corners[end][1] : corners[1][end];
      // A side whose ends lie apart is neither a point nor a closed loop.
      if (vecDist(from, to) >= DOUBLE_EPS) continue;
      // Loops are counted here too, so the counts mean point-like sides only as long as hasLoop is
      // false.
      ++numDegenerate[fixed];
      if (isLoopWithLength(surface, 1 - fixed, lo, hi, (end ? hi : lo)[fixed])) hasLoop = true;
    }
  }

  int const total = numDegenerate[0] + numDegenerate[1];
  char const* const notMetYet =
      "they can be handled in principle but currently they are not supported as I have not encountered a single one "
      "before";
  // The order matters. Loops go first because they also raise the counts, and three or more sides
  // go before the pairs, which would otherwise match as well. Of two sides, one with fixed u and
  // one with fixed v share a corner and are adjacent, while two with fixed u are opposite.
  if (hasLoop) {
    warnOfHermiteSides("at least one side of its envelope corresponds to a non-zero iso-curve with coinciding ends",
                       notMetYet);
  } else if (total >= 3) {
    warnOfHermiteSides("at least three sides of its envelope correspond to point-like singularities", notMetYet);
  } else if (numDegenerate[0] == 1 && numDegenerate[1] == 1) {
    warnOfHermiteSides("two (and only two) adjacent sides of its envelope correspond to point-like singularities",
                       notMetYet);
  } else if (numDegenerate[0] == 2) {
    warnOfHermiteSides("two opposite sides of its envelope correspond to point-like singularities",
                       "they are supported bu reg coverage is still insufficient");
  }
}

static void checkRuledRange(RuledSurf const& surface, double const lo[2], double const hi[2]) {
  GCurve const* const profiles[2] = {surface.getProfileCurve(0), surface.getProfileCurve(1)};
  // Stays 0 when a profile is missing, which is how the loop below recognises a surface between a
  // point and a curve.
  int numMergedEnds = 0;
  if (profiles[0] && profiles[1]) {
    XYZ ends[2][2];
    for (int i = 0; i < 2; ++i) profiles[i]->getEnds(ends[i][0], ends[i][1]);
    // Compares start with start and end with end; each pair that coincides adds 1.
    for (int end = 0; end < 2; ++end) numMergedEnds += vecDist(ends[0][end], ends[1][end]) < DOUBLE_EPS;
    if (numMergedEnds == 0) return;
  }
  for (int i = 0; i < 2; ++i) {
    // Each axis is judged by itself and may give its own warning. A range of 0 to 1.2 is reported,
    // while an excess within the tolerance is not.
    if (lo[i] >= -DOUBLE_EPS && hi[i] <= 1 + DOUBLE_EPS) continue;
    char const axis = i == 0 ? 'U' : 'V';
    if (numMergedEnds == 0) {
      A_WARN(8,
             "Aha! A face based on a point-rule ruled surface and protruding along %c-axis out of the 'natural' range "
             "<0, 1> "
             "is created for a FormElement. Please save the model & the hournal - such faces has not been encountered "
             "before "
             "and this FormElement should be used to test some new coded and to construct a new regression test for "
             "Divided "
             "Surface",
             axis);
    } else {
      A_WARN(
          8,
          "Aha! A face based on a 'rule-rule with %s' surface and protruding along %c-axis out of the 'natural' range "
          "<0, "
          "1> is created for a FormElement. Please save the model & the journal - such faces has not been encountered "
          "before and this FormElement should be used to test some new code and to construct a new regression test for "
          "Divided Surface",
          numMergedEnds == 2 ? "two merged rule ends" : "single merged rule end", axis);
    }
  }
}

void checkWhetherFaceBeHandledByDividedSurfaceCode(Face const* face) {
  // A shared surface counts as such here, whatever kind it stands for.
  if (!face || !face->isActive() || !face->getOwnSurface()) return;
  Surface const& surface = *face->getOwnSurface();
  double envelope[2][2], working[2][2];
  if (surface.getEnvelopeCorners(envelope)) {
    A_WARN(8, "Surface of an active face of the form element does not ahve its enevlope set. Should not be the case");
    return;
  }
  Err const err = surface.getWorkingCorners(working);
  // Not applicable is no failure here: the surface has no working corners of its own to offer, and
  // the envelope takes their place.
  if (err && err != ERR_NOT_APPLICABLE) {
    A_WARN(8,
           "Surface of an active face of the form element cannot report its working corners. Should not be the case");
    return;
  }
  // Row 0 holds the low corner and row 1 the high one, each as u, then v.
  double const(*const corners)[2] = err ? envelope : working;

  switch (surface.surfaceType()) {
    case SURF_TYPE_SHAREDSURFACE:
      return warnOfUnhandledKind("shared surfaces");
    case SURF_TYPE_TEMPIMPORTNURBSSURF:
      return warnOfUnhandledKind("imported NURBS surfaces");
    case SURF_TYPE_OFFSETSURF:
      return warnOfUnhandledKind("offset surfaces");
    case SURF_TYPE_HERMITESURF:
      return checkHermiteSides(surface, corners[0], corners[1]);
    case SURF_TYPE_RULEDSURF:
      // The type tested by the switch is what permits the cast. This check gets the envelope
      // itself, not the working corners.
      return checkRuledRange(static_cast<RuledSurf const&>(surface), envelope[0], envelope[1]);
    default:
      return;
  }
}
