/*
 * Measures part of a surface by building a temporary face over it and taking that face's box. If
 * the face can't be made or measured, a net of isolines is measured instead, each wrapped in a
 * curve loop of its own. Both ways gather their result in one Outline, which is copied to the
 * caller's box at the end.
 */
#include "gnodeutil/faces/SurfaceBBox.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/CurveLoopMeasures.h"
#include "faceops/construction/EnvelopeFace.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "MockUtils";

static Err addFace(Surface const& surface, TessEpsCntrl const& tolerances, Envelope const* part, Outline& outline) {
  // The geometry and the surface copy are local, so the face is measured before they go and only
  // the numbers in the outline leave.
  Geometry geom(tolerances);
  Owner<Surface> copy = surface.copy(/*copyEnvelope=*/true);
  Face const* const face = makeFaceForEnvelope(copy, &geom, part);
  if (!face)
    return A_FAIL(ERR_FAILURE, 8, "computeSurfaceBBox() could not make a face covering the requested envelope");
  if (face->computeBBox(tolerances, &outline))
    return A_FAIL(ERR_FAILURE, 8,
                  "computeSurfaceBBox() could not compute a bbox for a face covering the requested envelope");
  return ERR_SUCCESS;
}

static void addIsoline(Surface const& surface, int varying, double const lo[2], double const hi[2], double fixedValue,
                       Outline& outline) {
  Owner<GCurve> isoline;
  // A curve that can't be made or measured gives a warning and is left out; the box then rests on
  // the others.
  if (surface.createIsoparametricCurve(varying, lo[varying], hi[varying], fixedValue, &isoline) || !isoline) {
    A_WARN(8, "computeSurfaceBBox() did not manage to create an isoparametric curve. Interesting");
    return;
  }
  CurveLoop loop(/*open=*/true);
  loop.appendOwned(std::move(isoline));
  double box[2][3];
  // True means success here, unlike the Err functions, where a non-zero value is a failure.
  if (computeCurveLoopBBox(&loop, box)) {
    outline.add(Outline(box[0], box[1]));
  } else {
    A_WARN(8, "computeSurfaceBBox() - could not compute a bbox for a curve. Interesting");
  }
}

static void addIsolines(Surface const& surface, double const lo[2], double const hi[2], int numIsolines,
                        Outline& outline) {
  for (int fixed = 0; fixed < 2; ++fixed) {
    // Both ends get an isoline, hence one step fewer than lines: from 0 to 10 with five lines the
    // step is 2.5. Fewer than two lines would spoil the division, which the caller rules out.
    double const step = (hi[fixed] - lo[fixed]) / (numIsolines - 1);
    double value = lo[fixed];
    for (int i = 0; i < numIsolines; ++i, value += step) addIsoline(surface, 1 - fixed, lo, hi, value, outline);
  }
}

Err computeSurfaceBBox(Surface const* surface, double (*box)[3], TessEpsCntrl const& tolerances,
                       double const (*uvBox)[2], int numIsolines) {
  // A given part must be at least DOUBLE_EPS wide in both parameters. Without one, the surface
  // needs an envelope of its own.
  bool const isPartGood = !uvBox ? surface && surface->isEnvelopeSet()
                                 : uvBox[0][0] + DOUBLE_EPS <= uvBox[1][0] && uvBox[0][1] + DOUBLE_EPS <= uvBox[1][1];
  if (!surface || !box || !isPartGood || numIsolines < 2)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "computeSurfaceBBox() is being abused by bad arguments");

  Envelope part;
  if (uvBox) part.set(uvBox);
  Outline outline;
  if (addFace(*surface, tolerances, uvBox ? &part : nullptr, outline)) {
    // The failed attempt may have left something in the outline, which would otherwise enlarge the
    // box of the isolines.
    outline.makeEmpty();
    double corners[2][2];
    if (uvBox ? part.getCorners(corners) : surface->getEnvelopeCorners(corners)) return ERR_FAILURE;
    addIsolines(*surface, corners[0], corners[1], numIsolines, outline);
    // Still empty: not one isoline could be measured.
    if (outline.isEmpty()) return ERR_FAILURE;
  }
  std::copy_n(outline.m_min, 3, box[0]);
  std::copy_n(outline.m_max, 3, box[1]);
  return ERR_SUCCESS;
}
