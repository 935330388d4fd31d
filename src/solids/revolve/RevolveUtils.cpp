/*
 * Picks and builds the surface that a profile curve sweeps about a frame's z axis. The profile is
 * classified where the caller has it, then a copy is turned about the axis to the frame's x side,
 * and RevolvedSurfaceMaker makes a plane, a cylinder or a SurfRev from that copy. The turn keeps
 * heights and distances from the axis, so the kind found before it still holds.
 * computeFrameForSurfRev gives a frame whose x already points to the profile's middle, which
 * leaves nothing to turn.
 */
#include "solids/revolve/RevolveUtils.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/sweeps/CreateSweptSolidOptions.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "RevolveUtils";

namespace {

GLine getChord(GCurve const& profile) {
  double ends[2][3];
  profile.getEnds(ends[0], ends[1]);
  return GLine(ends[0], ends[1]);
}

// Where the profile's middle lies, seen from the axis.
XYZ getMiddleFromAxis(GCurve const& profile, XYZ const& origin, XYZ const& axis) {
  XYZ middle, foot;
  profile.evaluate(true, 0.5, middle);
  projectOnLine(middle, origin, axis, foot);
  return middle - foot;
}

// Compares the heights of the two ends along the axis, and their offsets square to it. About the z
// axis, (1,0,0) to (3,0,0) has equal heights and gives a plane, (2,0,0) to (2,0,5) has equal
// offsets and gives a cylinder, and (1,0,0) to (3,0,5) has neither and gives a cone. The axis must
// have unit length, or the dot products are not heights.
SurfRev::SurfRevGeomType classifyStraightProfile(GCurve const& profile, double const* origin, double const* axis,
                                                 double tol) {
  GLine const chord = getChord(profile);
  double ends[2][3], middle[3];
  chord.getEnds(ends[0], ends[1]);
  if (vecDist(ends[0], ends[1]) <= tol) return SurfRev::SurfRevDegen;
  profile.evaluate(true, 0.5, middle);
  // This bound comes from a default TessEpsCntrl, not from tol, so the caller's tolerance does not
  // change what counts as straight.
  if (chord.pntLineDist(middle) > 0.1 * TessEpsCntrl().getVertexEps()) return SurfRev::SurfRevGeneral;

  double fromAxis[2][3], heights[2];
  for (int i = 0; i < 2; ++i) {
    double fromOrigin[3];
    vecSub(ends[i], origin, fromOrigin);
    heights[i] = vecDot(fromOrigin, axis);
    // Taking the axial part away leaves the offset: (3,4,7) from the origin of a z axis has height
    // 7 and offset (3,4,0).
    vecLinCom(1, fromOrigin, -heights[i], axis, fromAxis[i]);
  }
  if (std::max(vecLength(fromAxis[0]), vecLength(fromAxis[1])) <= tol / 2) return SurfRev::SurfRevDegen;
  if (std::abs(heights[1] - heights[0]) <= tol) return SurfRev::SurfRevPlane;
  // Offsets are compared as vectors, because equal distances are not enough. The line from (1,0,0)
  // to (0,1,5) has both ends at distance 1 from the z axis but is skew to it, so it must not
  // become a cylinder.
  if (vecDist(fromAxis[0], fromAxis[1]) > tol || !vecsAreParallel(chord.getVec(), axis)) return SurfRev::SurfRevCone;
  return std::min(vecLength(fromAxis[0]), vecLength(fromAxis[1])) <= tol ? SurfRev::SurfRevDegen
                                                                         : SurfRev::SurfRevCylinder;
}

}

SurfRev::SurfRevGeomType getRevolvedSurfaceType(double const* origin, double const* axis, GCurve const* profile,
                                                TessEpsCntrl const& tols) {
  AffineSpan span;
  if (!origin || !axis || !profile || !profile->isBound())
    return A_FAIL(SurfRev::SurfRevGeneral, 5, "Invalid input for getRevolvedSurfaceType.");
  if (profile->findAffineSpan(&span)) return SurfRev::SurfRevGeneral;
  if (span.dimension() == 0) return SurfRev::SurfRevDegen;

  int const type = profile->curveType();
  // A spline whose points span only one dimension is a line in shape, and so can give a plane or a
  // cylinder too.
  if (type == GCT_LINE || ((type == GCT_HERMITE || type == GCT_NURBS) && span.dimension() == 1))
    return classifyStraightProfile(*profile, origin, axis, tols.getVertexEps());
  if (type != GCT_ARC || !profile->isKindOf(GArc::s_GetARunTimeClass())) return SurfRev::SurfRevGeneral;
  // Sphere and torus are told apart only for callers that read the kind; make builds a SurfRev for
  // both.
  bool const isCentred = linePntDist(static_cast<GArc const*>(profile)->getCenter(), origin, axis) <= DOUBLE_EPS;
  return isCentred ? SurfRev::SurfRevSphere : SurfRev::SurfRevTorus;
}

namespace {

// Keeps a reference to the frame and the bare pointer to the angles, so both must outlive it.
class RevolvedSurfaceMaker {
 public:
  // Without angles the surface stays unbounded.
  RevolvedSurfaceMaker(Frame const& frame, double const* angles) : m_frame(frame), m_angles(angles) {}

  Owner<Surface> make(GCurve const& profile, SurfRev::SurfRevGeomType kind) const {
    if (kind == SurfRev::SurfRevPlane) return makePlane(getChord(profile));
    if (kind == SurfRev::SurfRevCylinder) return makeCylinder(getChord(profile));
    // Here v is the profile's own parameter, so the envelope goes from one end parameter to the
    // other, where a cylinder takes heights.
    Owner<SurfRev> surface(new SurfRev(m_frame.m_x, m_frame.m_y, m_frame.m_z, m_frame.m_origin, &profile));
    bound(*surface, surface->getProfileEndParam(0), surface->getProfileEndParam(1));
    return surface;
  }

 private:
  double getHeight(GLine const& line, int end) const {
    XYZ pnt;
    line.getEnd(end, pnt);
    return vecDot(pnt - m_frame.m_origin, m_frame.m_z);
  }

  // Both ends have the same height within the tolerance, so the first one places the plane. It is
  // not bounded, since its parameters are lengths along x and y and not an angle.
  Owner<Surface> makePlane(GLine const& line) const {
    XYZ const origin = m_frame.m_origin + m_frame.m_z * getHeight(line, 0);
    return Owner<Surface>(new Plane(m_frame.m_x, m_frame.m_y, m_frame.m_z, origin));
  }

  Owner<Surface> makeCylinder(GLine const& line) const {
    // The line is parallel to the axis, so its distance from any point of the axis, here the
    // origin, is the radius.
    double const radius = line.pntLineDist(m_frame.m_origin);
    Owner<Surface> surface(new CylSurf(m_frame.m_x, m_frame.m_y, m_frame.m_z, m_frame.m_origin, radius));
    bound(*surface, getHeight(line, 0), getHeight(line, 1));
    return surface;
  }

  void bound(Surface& surface, double v0, double v1) const {
    if (m_angles) surface.updateEnvelopeForEnv(Envelope(UV(m_angles[0], v0), UV(m_angles[1], v1)));
  }

  Frame const& m_frame;
  double const* m_angles;
};

// Turns the profile about the axis until its middle lies on the frame's x side.
Err turnProfileToFrame(Frame const& frame, Owner<GCurve>& profile) {
  XYZ const middle = getMiddleFromAxis(*profile, frame.m_origin, frame.m_z);
  // A middle on the axis, as for a line from (-1,0,0) to (1,0,0) about z, gives no direction to
  // turn from.
  if (vecIsNull(middle)) return ERR_SINGULAR;
  double const angle = vecAngle(middle, frame.m_x, frame.m_z);
  // An angle next to zero or to a full turn means that the profile is in place already, and the
  // copy is spared the rounding of a transform.
  if (angle <= DOUBLE_EPS || angle >= TWO_PI - DOUBLE_EPS) return ERR_SUCCESS;
  Trf turn;
  return turn.setToRotationAtPoint(angle, frame.m_z, frame.m_origin) || profile->transform(turn) ? ERR_FAILURE
                                                                                                 : ERR_SUCCESS;
}

Err makeRevolvedSurface(Frame const& frame, GCurve const* profile, TessEpsCntrl const& tols, bool setEnvelope,
                        double const* angles, CreateRevolvedSolidOptions const* options, SurfRev::SurfRevGeomType* kind,
                        Owner<Surface>* out) {
  if (!frame.isOrthonormal() || !profile || !profile->isBound() || (setEnvelope && !angles))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createRevolvedSurface.");
  double bounds[2] = {0, 0};
  if (angles) {
    // A full turn at full precision is a little more than the period.
    double const span = angles[1] - angles[0];
    // Written as a negation so that NaN angles are refused too, since each comparison with NaN is
    // false. A span of zero passes.
    if (!(span >= 0 && span <= TWO_PI + DOUBLE_EPS))
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input (rotationBoundsForEnv) for createRevolvedSurface.");
    bounds[0] = angles[0];
    bounds[1] = angles[0] + std::min(span, TWO_PI);
  }

  *kind = getRevolvedSurfaceType(frame.m_origin, frame.m_z, profile, tols);
  // The turn works on a copy, so the caller's curve stays where it is.
  Owner<GCurve> turned = profile->copy();
  if (!options || options->getAdjustProfileForSurfRev())
    if (Err const err = turnProfileToFrame(frame, turned)) return err;
  // The kind is already stored, so the caller can read SurfRevDegen next to the error. With the
  // adjustment on, a profile along the axis has already left with the same error, as its middle
  // has no direction.
  if (*kind == SurfRev::SurfRevDegen) return ERR_SINGULAR;
  *out = RevolvedSurfaceMaker(frame, setEnvelope ? bounds : nullptr).make(*turned, *kind);
  return ERR_SUCCESS;
}

}

// The caller owns the returned surface. The kind is written even on failure, and is SurfRevGeneral
// when the input was refused.
Surface* createRevolvedSurface(Frame const& frame, GCurve const* profile, TessEpsCntrl const& tols, bool setEnvelope,
                               double const* angles, SurfRev::SurfRevGeomType* kind,
                               CreateRevolvedSolidOptions const* options, Err* err) {
  Owner<Surface> surface;
  SurfRev::SurfRevGeomType found = SurfRev::SurfRevGeneral;
  Err const result = makeRevolvedSurface(frame, profile, tols, setEnvelope, angles, options, &found, &surface);
  if (kind) *kind = found;
  if (err) *err = result;
  return surface.release();
}

// For origin 0, axis (0,0,2) and a profile middle at (0,3,5), z becomes (0,0,1), x (0,1,0) and y
// (-1,0,0), a right-handed frame. A middle on the axis leaves x without length and gives
// ERR_BAD_ARGUMENTS.
Err computeFrameForSurfRev(XYZ const& origin, XYZ const& axisDir, GCurve const& profile, Frame* frame) {
  if (!frame) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for computeFrameForTavroSurfRev.");
  XYZ z = axisDir, y;
  if (z.unit()) return ERR_FAILURE;
  XYZ x = getMiddleFromAxis(profile, origin, z);
  if (x.unit() || !vecsAreOrthogonal(x, z)) return ERR_BAD_ARGUMENTS;
  vecCross(z, x, y);
  return frame->set_(origin, x, y, z) ? ERR_FAILURE : ERR_SUCCESS;
}

CreateRevolvedSolidOptions makeCreateRevolvedSolidOptions(CreateSweptSolidOptions const* options) {
  // Without options the adjustment is on.
  return CreateRevolvedSolidOptions().setAdjustProfileForSurfRev(!options || options->getAdjustProfileForSurfRev());
}
