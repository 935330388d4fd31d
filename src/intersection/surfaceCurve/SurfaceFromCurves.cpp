/*
 * Picks a surface by the types of the two curves: a plane for two lines, otherwise a cylinder or a
 * ruled surface, with the arc's plane as a last resort on request. A builder for an arc, ellipse
 * or helix that returns empty hands over to the general sweep. The order of the curves travels
 * with them as a flag, because it decides which way the axis, the profile or v runs. The variant
 * with matching parameters asks for the same surface without an envelope and then shifts its
 * origin.
 */
#include "intersection/surfaceCurve/SurfaceFromCurves.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceCurve/SweepFolds.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

// With the other curve first, the normal turns over.
struct LineAndCurve {
  GLine const& line;
  GCurve const& curve;
  bool lineSecond;

  bool areBounded() const { return line.isBound() && curve.isBound(); }
};

std::nullptr_t refuseUnbounded() { return A_FAIL(nullptr, 5, "Cannot set surface envelope: curves not bounded."); }

Owner<Surface> createFromLines(GLine const& line1, GLine const& line2, bool setEnvelope) {
  XYZ const x = line1.getVec(), dir2 = line2.getVec();
  XYZ normal, y, start, start2;
  if (vecCrossUnit(x, dir2, normal)) return A_FAIL(nullptr, 5, "Invalid input for createSurfaceFromLines.");
  // y is perpendicular to x on the side to which line2 runs, so v grows with line2.
  vecCross(normal, x, y);
  line1.getEnd(0, start);
  Owner<Surface> plane(new Plane(x, y, normal, start));
  if (!setEnvelope) return plane;
  if (!line1.isBound() || !line2.isBound()) return refuseUnbounded();
  line2.getEnd(0, start2);
  double const lengths[2] = {line1.getEndParam(1) - line1.getEndParam(0), line2.getEndParam(1) - line2.getEndParam(0)};
  // Height of line2's start above line1. With perpendicular lines, a start 3 above and a length of
  // 5 give v from 3 to 8.
  double const height = vecDot(start2 - start, y);
  plane->updateEnvelopeForEnv(Envelope(UV(0, height), UV(lengths[0], height + lengths[1])));
  return plane;
}

// The axis runs along the line that comes second, and against one that comes first.
bool findAxis(LineAndCurve const& pair, XYZ* axis) {
  int const sense = vecsAreParallel(pair.line.getVec(), *axis);
  if ((sense > 0) != pair.lineSecond) *axis = -*axis;
  return sense != 0;
}

Owner<Surface> createFromLineAndArc(LineAndCurve const& pair, bool setEnvelope) {
  auto const& arc = static_cast<GArc const&>(pair.curve);
  XYZ x, y, axis, centre;
  arc.getVecs(x, y, axis, centre);
  if (!findAxis(pair, &axis)) return nullptr;
  // x and y stay as they are even if the axis was turned, so u still follows the arc's parameter
  // and the envelope can take the arc's end parameters.
  Owner<Surface> cylinder(new CylSurf(x, y, axis, centre, arc.getRadius()));
  if (!setEnvelope) return cylinder;
  if (!pair.areBounded()) return refuseUnbounded();
  XYZ ends[2];
  pair.line.getEnds(ends[0], ends[1]);
  // The axis runs against a line that comes first, so its ends may fall in reverse: 0 and 5 along
  // such a line, measured from the centre, become 0 and -5, and low is -5.
  auto const [low, high] = std::minmax({vecDot(ends[0] - centre, axis), vecDot(ends[1] - centre, axis)});
  cylinder->updateEnvelopeForEnv(Envelope(UV(arc.getEndParam(0), low), UV(arc.getEndParam(1), high)));
  return cylinder;
}

Owner<Surface> createFromLineAndHelix(LineAndCurve const& pair, bool setEnvelope) {
  auto const& helix = static_cast<GCylindricalHelix const&>(pair.curve);
  XYZ x, y, helixAxis, base;
  helix.getVecs(x, y, helixAxis, base);
  XYZ axis = helixAxis;
  if (!findAxis(pair, &axis)) return nullptr;
  Owner<Surface> cylinder(new CylSurf(x, y, axis, base, helix.getRadius()));
  if (!setEnvelope) return cylinder;
  if (!pair.areBounded()) return refuseUnbounded();
  double range[2];
  helix.getEndParams(range);
  if (range[1] - range[0] >= TWO_PI - DOUBLE_EPS)
    return A_FAIL(nullptr, 5, "Cannot set surface envelope: helix parameter range is 2PI or more.");
  double const rise = helix.getRise() * vecDot(helixAxis, axis);
  double const way = pair.line.exactLengthSlowlyComputed() * vecDot(pair.line.getVec(), axis);
  // Heights of the corners of the swept patch: both ends of the helix, before and after the way of
  // the line. With parameters 0 to 2, a rise of 3 and a way of 5 they are 0, 6, 5 and 11, so v
  // runs from 0 to 11.
  auto const [low, high] =
      std::minmax({range[0] * rise, range[1] * rise, range[0] * rise + way, range[1] * rise + way});
  cylinder->updateEnvelopeForEnv(Envelope(UV(range[0], low), UV(range[1], high)));
  return cylinder;
}

// What the curve sweeps along a unit vector, v being the length of the way. Backwards: v = 1 is where the curve is.
Owner<Surface> sweep(GCurve const& curve, XYZ const& dir, bool flip, bool backwards) {
  // Flipping and moving act on copies and leave the caller's curve alone.
  Owner<GCurve> const start = curve.copy();
  if (flip) start->flip();
  Owner<GCurve> const moved = start->copy();
  (void)moved->move(dir);
  GCurve const* const profiles[2] = {start.get(), moved.get()};
  return Owner<Surface>(new RuledSurf(profiles[backwards], nullptr, profiles[!backwards], nullptr));
}

Err findWayOfLine(GLine const& line, XYZ* dir, double* length) {
  *dir = line.getVec();
  *length = line.isBound() ? line.getEndParam(1) - line.getEndParam(0) : 1;
  // An unbounded line counts as 1 long; a line without length has no way to sweep along.
  return *length > DOUBLE_EPS ? ERR_SUCCESS : ERR_SINGULAR;
}

Owner<Surface> createFromLineAndEllipse(LineAndCurve const& pair, bool setEnvelope) {
  XYZ normal, dir;
  double length = 0;
  static_cast<GEllipse const&>(pair.curve).getNorm(normal);
  // A line in the plane of the ellipse would sweep it flat over itself.
  if (std::abs(vecDot(pair.line.getVec(), normal)) <= DOUBLE_EPS)
    return A_FAIL(nullptr, 5, "Singular case for createSurfaceFromLineAndEllipse.");
  if (findWayOfLine(pair.line, &dir, &length))
    return A_FAIL(nullptr, 5, "Degenerate line for createSurfaceFromLineAndEllipse.");
  if (setEnvelope && !pair.line.isBound()) return refuseUnbounded();
  Owner<Surface> surface = sweep(pair.curve, dir, /*flip=*/false, /*backwards=*/!pair.lineSecond);
  // Backwards, the curve is at v = 1 and the way leads down from there: a length of 3 gives v from
  // -2 to 1.
  double const low = pair.lineSecond ? 0 : 1 - length;
  if (setEnvelope) surface->updateEnvelopeForEnv(Envelope(UV(0, low), UV(1, low + length)));
  return surface;
}

Owner<Surface> createFromLineAndCurve(LineAndCurve const& pair, bool setEnvelope) {
  int count = 0;
  XYZ dir;
  double length = 0;
  // The point count of a tessellation serves as the number of samples for the fold search, which
  // needs at least two.
  if (pair.curve.getNumTessPnts(TessellationTols(1.0), &count)) return nullptr;
  if (findWayOfLine(pair.line, &dir, &length))
    return A_FAIL(nullptr, 5, "Degenerate line passed to createSurfaceFromLineAndCurve.");
  if (count < 2 || foldsWhenSwept(pair.curve, dir, count)) return nullptr;
  if (setEnvelope && !pair.curve.isBound()) return refuseUnbounded();
  // Here the curve is flipped to turn the normal, not the way, so v runs from 0 to the length in
  // either order.
  Owner<Surface> surface = sweep(pair.curve, dir, /*flip=*/!pair.lineSecond, /*backwards=*/false);
  if (setEnvelope) surface->updateEnvelopeForEnv(Envelope(UV(0, 0), UV(1, length)));
  return surface;
}

// A line that runs along the plane of the arc. Its normal depends on where the arc starts.
Owner<Surface> createPlaneOfLineAndArc(LineAndCurve const& pair) {
  auto const& arc = static_cast<GArc const&>(pair.curve);
  XYZ arcNormal, start, dir = pair.line.getVec();
  arc.getVecs(nullptr, nullptr, arcNormal, nullptr);
  if (std::abs(vecDot(arcNormal, dir)) >= TENTH_DEGREE) return nullptr;
  arc.getEnd(0, start);
  // A radius along the line spans no plane with it. On a half circle whose diameter runs along the
  // line both ends fail, and the middle serves.
  for (double const t : {0.0, 1.0, 0.5}) {
    XYZ pnt, normal;
    arc.evaluate(true, t, pnt);
    XYZ const radial = pnt - XYZ(arc.getCenter());
    if (vecsAreParallel(radial, dir) || vecCrossUnit(radial, dir, normal)) continue;
    return Owner<Surface>(new Plane(normal, start));
  }
  return nullptr;
}

}

Owner<Surface> createSurfaceFromCurves(GCurve const* c1, GCurve const* c2, bool setEnvelope,
                                       bool allowPlaneOfLineAndArc) {
  if (!c1 || !c2) return A_FAIL(nullptr, 5, "Bad input to createSurfaceFromCurves.");
  int const type1 = c1->curveType(), type2 = c2->curveType();
  if (type1 == GCT_ARC && type2 == GCT_ARC)
    return A_FAIL(nullptr, 5, "Creation of a surface from two circles is not supported.");
  if (type1 != GCT_LINE && type2 != GCT_LINE)
    return A_FAIL(nullptr, 8, "Bad input to createSurfaceFromCurves - one of the curves should be a line.");
  if (type1 == GCT_LINE && type2 == GCT_LINE)
    return createFromLines(static_cast<GLine const&>(*c1), static_cast<GLine const&>(*c2), setEnvelope);

  bool const lineSecond = type2 == GCT_LINE;
  LineAndCurve const pair = {static_cast<GLine const&>(lineSecond ? *c2 : *c1), lineSecond ? *c1 : *c2, lineSecond};
  int const type = pair.curve.curveType();
  Owner<Surface> surface;
  if (type == GCT_ARC) surface = createFromLineAndArc(pair, setEnvelope);
  if (type == GCT_ELLIPSE) surface = createFromLineAndEllipse(pair, setEnvelope);
  if (type == GCT_HELIX) surface = createFromLineAndHelix(pair, setEnvelope);
  // Also reached by an arc or helix whose axis is not parallel to the line.
  if (!surface) surface = createFromLineAndCurve(pair, setEnvelope);
  // The sweep comes first, so an arc that does not turn over the line's direction may already have
  // a flat ruled surface.
  if (!surface && allowPlaneOfLineAndArc && type == GCT_ARC) surface = createPlaneOfLineAndArc(pair);
  return surface ? std::move(surface) : A_FAIL(nullptr, 8, "Unknown curve type in createSurfaceFromCurves()");
}

namespace {

struct CurveStart {
  XYZ pnt, dir;

  explicit CurveStart(GCurve const& curve) { curve.evaluate(false, 0, pnt, nullptr, nullptr, dir); }
};

// Moves the origin to where both curves have the parameter 0.
Owner<Surface> alignPlane(Plane const& plane, CurveStart const (&starts)[2]) {
  XYZ const origin = plane.getOrigin();
  XYZ axes[2] = {plane.getXDir(), plane.getYDir()}, moved = origin;
  for (int i = 0; i < 2; ++i) {
    int const sense = vecsAreParallel(starts[i].dir, axes[i]);
    // Lines that are not perpendicular end here, as y is not parallel to the second.
    if (!sense) return A_FAIL(nullptr, 5, "Plane created doesn't correspont to curves.");
    axes[i] = axes[i] * sense;
    // Each step shifts along one axis by that curve's offset from the old origin: parameter 0 at x
    // = 2 and at y = -3 moves (0, 0) to (2, -3).
    moved = moved + axes[i] * vecDot(starts[i].pnt - origin, axes[i]);
  }
  return Owner<Surface>(new Plane(axes[0], axes[1], moved));
}

}

Owner<Surface> createSurfaceFromCurvesWithSameParams(GCurve const* c1, GCurve const* c2) {
  Owner<Surface> const surface =
      createSurfaceFromCurves(c1, c2, /*setEnvelope=*/false, /*allowPlaneOfLineAndArc=*/false);
  // Null curves end here too, before they are dereferenced.
  if (!surface) return nullptr;
  CurveStart const starts[2] = {CurveStart(*c1), CurveStart(*c2)};
  if (surface->surfaceType() == SURF_TYPE_PLANE) return alignPlane(static_cast<Plane const&>(*surface), starts);
  if (surface->surfaceType() != SURF_TYPE_CYLSURF || c1->curveType() != GCT_ARC)
    return A_FAIL(nullptr, 5, "Cannot maintain parameters with curves and cylinder.");

  // The circle has given u its place already, and the axis runs along the line.
  auto const& cylinder = static_cast<CylSurf const&>(*surface);
  XYZ x, y, axis, centre;
  cylinder.getVecs(x, y, axis, centre);
  // Puts v = 0 level with the line's parameter 0: if that point lies 4 up the axis from the
  // centre, the centre moves up by 4.
  centre = centre + axis * vecDot(starts[1].pnt - centre, axis);
  return Owner<Surface>(new CylSurf(x, y, axis, centre, cylinder.getRadius()));
}
