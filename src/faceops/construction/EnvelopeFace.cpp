/*
 * Builds a face that fills a box in a surface's parameter space, and answers questions about
 * isolines, the curves along which one parameter is fixed. makeFaceForEnvelope checks the box
 * against the surface, prepares four Sides with the isoline queries, and only then creates the
 * face, its loop and an edge for each side that has length. The queries take d, the index of the
 * fixed parameter, so the curve runs along parameter 1 - d. getReparamSurfaceForPlane stands
 * apart: it replaces a plane by a ruled surface with turned parameter directions.
 */
#include "faceops/construction/EnvelopeFace.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/revolved/SurfRev.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

namespace {

char const A_SOURCE[] = "FaceUtil";

// One side of the box: where parameter `fixed` has the value.
struct Side {
  int fixed = 0;
  double value = 0;
  double range[2] = {0, 0};
  bool isDegenerate = false, isArc = false;
  int numPnts = 0;

  Err init(Surface const* surface, double const (*box)[2], int index, TessEpsCntrl const& tols) {
    // Even sides fix u and odd ones v; the first two lie at the lower corner, the last two at the
    // upper. For a box from (0, 0) to (4, 2) the sides are u = 0, v = 0, u = 4 and v = 2.
    fixed = index % 2;
    value = box[index / 2][fixed];
    range[0] = box[0][1 - fixed];
    range[1] = box[1][1 - fixed];
    if (Err const err = isSurfIsoparametricCurveDegenerate(surface, fixed, value, range, tols, &isDegenerate))
      return err;
    // A side without length gets no edge, so its points are never asked for and numPnts may stay
    // 0.
    if (isDegenerate) return ERR_SUCCESS;
    if (Err const err = isSurfIsoparametricCurveAnArc(surface, fixed, value, &isArc)) return err;
    if (Err const err = surface->getNumTessPntsForIsoline(tols, fixed, value, range, &numPnts)) return err;
    // getPnts divides by numPnts - 1, so a single point would divide by zero.
    numPnts = std::max(numPnts, 2);
    return ERR_SUCCESS;
  }

  Arr<EdgePnt> getPnts() const {
    Arr<EdgePnt> pnts;
    for (int i = 0; i < numPnts; ++i) {
      UV uv;
      uv[fixed] = value;
      uv[1 - fixed] = range[0] + double(i) / (numPnts - 1) * (range[1] - range[0]);
      // The second UV stays empty because these edges have no second face.
      pnts.append(EdgePnt(uv, UV()));
    }
    return pnts;
  }
};

Err checkRange(Surface const* surface, double const (*box)[2], bool allowRuledBeyondRange) {
  // A ruled surface may be exceeded if the caller allows it, but an error from the check itself
  // still counts.
  bool const mayExceed = allowRuledBeyondRange && surfaceCast<RuledSurf>(surface);
  for (int i : {0, 1}) {
    bool fits = false;
    if (Err const err = surface->checkIsoparametricRange(i, box[0][i], box[1][i], &fits)) return err;
    if (!fits && !mayExceed) return ERR_OUT_OF_EXTENT;
  }
  return ERR_SUCCESS;
}

}

Face* makeFaceForEnvelope(Owner<Surface>& surface, Geometry* geom, Envelope const* envelope, FaceHist const* faceHist,
                          Arr<EdgeHist const*> const* edgeHists, bool flipOrientation, bool allowRuledBeyondRange) {
  if (!surface || !geom || (!envelope && !surface->isEnvelopeSet()))
    return A_FAIL(nullptr, 5, "Invalid input for makeFaceForEnvelope");
  if (edgeHists && edgeHists->size() != 4)
    return A_FAIL(nullptr, 5, "Invalid number of edge histories for makeFaceForEnvelope");
  double box[2][2];
  if (envelope ? envelope->getCorners(box) : surface->getEnvelopeCorners(box))
    return A_FAIL(nullptr, 5, "Cannot get envelope from the surface");
  if (checkRange(surface.get(), box, allowRuledBeyondRange)) return nullptr;

  // All that may fail comes first: the geometry keeps no face that the caller doesn't get.
  Side sides[4];
  for (int i = 0; i < 4; ++i) {
    if (sides[i].init(surface.get(), box, i, geom->getTessEpsCntrl())) return nullptr;
  }

  // The surface changes hands here. Each null return lies above this line, so after a failure the
  // caller's Owner still holds the surface.
  auto* const face = new Face(faceHist, surface.release(), geom, flipOrientation);
  EdgeLoop* const loop = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  for (int i = 0; i < 4; ++i) {
    // The loop simply closes over the point: a cone face that reaches the apex has three edges.
    // Histories go by side, so the skipped side's entry stays unused.
    if (sides[i].isDegenerate) continue;
    // getPnts runs towards rising parameters. Reversing sides 0 and 3 makes the loop go round in
    // one sense: for the box above, (0, 2), (0, 0), (4, 0), (4, 2) and back.
    bool const isReversed = i == 0 || i == 3;
    auto* const edge =
        new Edge(geom, edgeHists ? (*edgeHists)[i] : nullptr, face, /*face1=*/nullptr, isReversed, sides[i].isArc);
    edge->setEdgePnts(sides[i].getPnts(), /*updateEnvelopes=*/false);
    edge->set3DArc(sides[i].isArc);
    loop->append(edge, /*updateEnvelopes=*/false);
  }
  // The edges were added without envelope updates, so this one call has to make up for them all.
  face->updateEnvelope(/*updateLoops=*/true);
  if (isFaceAgainstParameters(face)) loop->flipDir(/*pairwise=*/true);
  return face;
}

// Isolines

namespace {

// For an isoline that ends where it starts: it may still go round. Success without an answer: the derivative decides.
Err isClosedIsolineDegenerate(Surface const* surface, int d, double value, bool* isKnown, bool* degenerate) {
  *isKnown = true;
  // Zero also stands for straight isolines: one whose ends coincide has no length. Only a circle
  // round an axis gets a positive radius.
  double radius = 0;
  switch (surface->surfaceType()) {
    case SURF_TYPE_PLANE:
      break;
    case SURF_TYPE_CYLSURF: {
      auto const* const cylinder = surfaceCast<CylSurf>(surface);
      if (!cylinder) return A_FAIL(ERR_FAILURE, 5, "downcast failure");
      if (d == 1) radius = cylinder->getRadius();
      break;
    }
    case SURF_TYPE_CONESURF: {
      auto const* const cone = surfaceCast<ConeSurf>(surface);
      if (!cone) return A_FAIL(ERR_FAILURE, 5, "downcast failure");
      // The radius grows with the distance from the apex: a value of 4 at a half angle of 30
      // degrees gives 2, and a value of 0 gives the apex itself.
      if (d == 1) radius = std::abs(value * std::sin(cone->getHalfAngle()));
      break;
    }
    case SURF_TYPE_SURFREV: {
      auto const* const revolved = surfaceCast<SurfRev>(surface);
      if (!revolved) return A_FAIL(ERR_FAILURE, 5, "downcast failure");
      *isKnown = d == 1;
      if (d == 1) radius = revolved->evaluateRadius(value);
      break;
    }
    case SURF_TYPE_RULEDSURF:
      *isKnown = d == 0;
      break;
    default:
      *isKnown = false;
  }
  *degenerate = *isKnown && radius < DOUBLE_EPS;
  return ERR_SUCCESS;
}

// Expects isArc to be false on entry, since the branches below may leave it untouched.
Err isRuledIsolineAnArc(RuledSurf const& surface, double value, bool* isArc) {
  GArc const* arcs[2] = {nullptr, nullptr};
  for (int i : {0, 1}) {
    GCurve const* const profile = surface.getProfileCurve(i);
    if (!profile || profile->curveType() != GCT_ARC) continue;
    // The type code alone doesn't vouch for the class, and the static_cast below needs a real
    // GArc.
    if (!profile->isKindOf(GArc::s_GetARunTimeClass()))
      return A_FAIL(ERR_FAILURE, 5, "Inconsistency between curveType() and downcast()");
    arcs[i] = static_cast<GArc const*>(profile);
  }
  // Between two arcs, isolines at other values count as arcs only on a cylinder or cone with
  // parallel arc normals.
  if (arcs[0] && arcs[1]) {
    XYZ normals[2];
    for (int i : {0, 1}) arcs[i]->getVecs(nullptr, nullptr, normals[i], nullptr);
    RuledSurf::RuledSurfGeomType const type = surface.getGeomType();
    *isArc = vecsAreParallel(normals[0], normals[1]) &&
             (type == RuledSurf::RuledSurfCylinder || type == RuledSurf::RuledSurfCone);
  }
  // At value 0 or 1 the isoline is the profile curve itself, so an arc there is enough. Without an
  // opposite profile curve the arc decides for each value.
  for (int i : {0, 1}) {
    if (arcs[i] && (almostEqual(value, i) || !surface.getProfileCurve(1 - i))) *isArc = true;
  }
  return ERR_SUCCESS;
}

}

Err isSurfIsoparametricCurveDegenerate(Surface const* surface, int d, double value, double const range[2],
                                       TessEpsCntrl const& tolerances, bool* degenerate) {
  if (degenerate) *degenerate = false;
  if (!surface || !degenerate) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "NULL pointer");
  // Too short a parameter range settles it without evaluating the surface.
  if (std::abs(range[1] - range[0]) < DOUBLE_EPS) {
    *degenerate = true;
    return ERR_SUCCESS;
  }
  UV uvs[2];
  XYZ ends[2];
  for (int i : {0, 1}) {
    uvs[i][d] = value;
    uvs[i][1 - d] = range[i];
    surface->evaluate(uvs[i], ends[i]);
  }
  // Ends that lie apart prove that the isoline has length. Coinciding ends prove nothing: round a
  // full cylinder of radius 3 they meet as well, and there the radius decides.
  if (vecDist(ends[0], ends[1]) >= tolerances.getVertexEps()) return ERR_SUCCESS;

  bool isKnown = false;
  if (Err const err = isClosedIsolineDegenerate(surface, d, value, &isKnown, degenerate)) return err;
  if (isKnown) return ERR_SUCCESS;
  double d1[2][3];
  // The derivative along the running parameter is taken at the start of the range only; if it is
  // null there, the whole isoline counts as a point.
  surface->evaluate(uvs[0], /*P=*/nullptr, d1);
  *degenerate = vecIsNull(d1[1 - d]);
  return ERR_SUCCESS;
}

Err isSurfIsoparametricCurveAnArc(Surface const* surface, int d, double value, bool* isArc) {
  if (isArc) *isArc = false;
  if (!surface || !isArc) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "NULL pointer");
  switch (surface->surfaceType()) {
    case SURF_TYPE_CYLSURF:
    case SURF_TYPE_CONESURF:
      *isArc = d == 1;
      break;
    case SURF_TYPE_SURFREV: {
      auto const* const revolved = surfaceCast<SurfRev>(surface);
      *isArc = d == 1 || (revolved && revolved->getProfileCurveType() == GCT_ARC);
      break;
    }
    case SURF_TYPE_RULEDSURF: {
      auto const* const ruled = surfaceCast<RuledSurf>(surface);
      // With d = 0 the isoline is a straight ruling, so isArc stays false and the call succeeds.
      return d == 1 && ruled ? isRuledIsolineAnArc(*ruled, value, isArc) : ERR_SUCCESS;
    }
    case SURF_TYPE_OFFSETSURF:
      A_WARN(5, "isSurfIsoparametricCurveAnArc() Not Yet implemented for OffsetSurf - it will always say not an arc");
      break;
    default:
      break;
  }
  return ERR_SUCCESS;
}

// Planes

Err getReparamSurfaceForPlane(Plane const* plane, double angleU, double angleV, Owner<Surface>& result) {
  result.reset();
  // Success with an empty result means that there is nothing to turn, or no plane; callers must
  // check result before using it.
  if (!plane || (std::abs(angleU) < DOUBLE_EPS && std::abs(angleV) < DOUBLE_EPS)) return ERR_SUCCESS;
  XYZ const origin = plane->getOrigin();
  XYZ ends[2];
  // A unit step in each parameter shows its direction and its scale. The lengths are kept because
  // x and y are normalised for the rotation.
  plane->evaluate(UV(1, 0), ends[0]);
  plane->evaluate(UV(0, 1), ends[1]);
  XYZ x = ends[0] - origin, y = ends[1] - origin;
  double const lengthX = x.length(), lengthY = y.length();
  (void)x.unit();
  (void)y.unit();
  // angleU turns u towards y, and angleV turns v towards x. With a lengthX of 2 and an angleU of
  // 30 degrees, u is about 1.73 along x and 1 along y.
  XYZ const u = (x * std::cos(angleU) + y * std::sin(angleU)) * lengthX;
  XYZ const v = (y * std::cos(angleV) + x * std::sin(angleV)) * lengthY;

  GLine const line(origin, origin + u);
  if (line.isDegenerate(DOUBLE_EPS)) return A_FAIL(ERR_SINGULAR, 5, "Degenerate line.");
  // The second rail is the first one shifted by v, so the ruled surface spans the parallelogram of
  // u and v at the plane's origin.
  Owner<GLine> const moved = line.copy();
  if (moved->move(v)) return A_FAIL(ERR_FAILURE, 8, "getReparamSurfaceForPlane() cannot build a new surface");
  result.reset(new RuledSurf(&line, nullptr, moved.get(), nullptr));
  return ERR_SUCCESS;
}
