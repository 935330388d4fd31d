/*
 * Guards the public side of a surface made by revolving a profile curve about an axis, given by a
 * frame or by a base point and a direction. The create functions send their arguments through one
 * of the two checkProfile overloads, which rely on isValidProfileCurve, then check the angles if
 * there are any, and run create_ inside translate. The constructors make checks of their own and
 * call constructor_ without translation.
 */
#include "surfaces/revolved/SurfRev.h"

#include "gensrc/PublicCall.h"
#include "pictor/curves/GCurve.h"

SurfRev::SurfRev() = default;
SurfRev::SurfRev(SurfRev const& other) : AxialSurface(other), m_pProfileCurve(other.getProfileCurve_()) {}
SurfRev::~SurfRev() = default;

// Tests the four arrays for null and leaves the rest to constructor_; the checks of lengths, basis
// and degeneracy belong to the XYZ overload.
SurfRev::SurfRev(double const* xVec, double const* yVec, double const* zVec, double const* origin,
                 GCurve const* profileCurve) {
  PublicCall const call;
  call.checkNotNull(xVec, "xVec");
  call.checkNotNull(yVec, "yVec");
  call.checkNotNull(zVec, "zVec");
  call.checkNotNull(origin, "origin");
  constructor_(xVec, yVec, zVec, origin, profileCurve);
}

SurfRev::SurfRev(XYZ const& xVec, XYZ const& yVec, XYZ const& zVec, XYZ const& origin, GCurve const* profileCurve) {
  PublicCall const call;
  call.checkNotNull(profileCurve, "profileCurve");
  call.checkWithinLengthLimits(origin, "origin");
  call.checkBasis(xVec, yVec, zVec);
  call.checkNotDegenerate(profileCurve, "profileCurve", true);
  constructor_(xVec, yVec, zVec, origin, profileCurve);
}

// The order matters: isValidProfileCurve tests the curve for null too, but under its own
// signature, so the test here makes the exception name the create function. The frame is checked
// before the curve is judged in it, because isValidProfileCurve does not check the frame itself.
static void checkProfile(PublicCall const& call, Frame const& frame, GCurve const* profileCurve) {
  call.checkNotNull(profileCurve, "profileCurve");
  call.checkFrame(frame);
  call.checkArgument(SurfRev::isValidProfileCurve(frame, profileCurve), "profileCurve",
                     "The input profile curve is not valid to create a surface revolution in the given frame.");
}

static void checkProfile(PublicCall const& call, XYZ const& axisBasePoint, XYZ const& axisDirection,
                         GCurve const* profileCurve) {
  call.checkNotNull(profileCurve, "profileCurve");
  call.checkWithinLengthLimits(axisBasePoint, "axisBasePoint");
  // A zero vector gives no axis to revolve about, and isValidProfileCurve makes no such check, so
  // it has to be refused before the call below.
  call.checkNotZero(axisDirection, "axisDirection");
  call.checkArgument(SurfRev::isValidProfileCurve(axisBasePoint, axisDirection, profileCurve), "profileCurve",
                     "The input profile curve is not valid to create a surface revolution around the given axis.");
}

Owner<Surface> SurfRev::create(Frame const& frameOfReference, GCurve const* profileCurve) {
  PublicCall const call;
  checkProfile(call, frameOfReference, profileCurve);
  return call.translate([&] { return create_(frameOfReference, profileCurve); });
}

Owner<Surface> SurfRev::create(Frame const& frameOfReference, GCurve const* profileCurve, double startAngle,
                               double endAngle) {
  PublicCall const call;
  checkProfile(call, frameOfReference, profileCurve);
  // Comes after the profile checks, so when both the curve and the angles are bad, the curve is
  // reported.
  call.checkArcAngles(startAngle, endAngle);
  return call.translate([&] { return create_(frameOfReference, profileCurve, startAngle, endAngle); });
}

Owner<Surface> SurfRev::create(XYZ const& axisBasePoint, XYZ const& axisDirection, GCurve const* profileCurve) {
  PublicCall const call;
  checkProfile(call, axisBasePoint, axisDirection, profileCurve);
  return call.translate([&] { return create_(axisBasePoint, axisDirection, profileCurve); });
}

Owner<Surface> SurfRev::create(XYZ const& axisBasePoint, XYZ const& axisDirection, GCurve const* profileCurve,
                               double startAngle, double endAngle) {
  PublicCall const call;
  checkProfile(call, axisBasePoint, axisDirection, profileCurve);
  call.checkArcAngles(startAngle, endAngle);
  return call.translate([&] { return create_(axisBasePoint, axisDirection, profileCurve, startAngle, endAngle); });
}

// Answers false for an unsuitable curve but throws for a null one, so callers can't use it as a
// null test.
bool SurfRev::isValidProfileCurve(Frame const& frameOfReference, GCurve const* profileCurve) {
  PublicCall const call;
  call.checkNotNull(profileCurve, "profileCurve");
  return call.translate([&] { return isValidProfileCurve_(frameOfReference, profileCurve); });
}

bool SurfRev::isValidProfileCurve(XYZ const& axisBasePoint, XYZ const& axisDirection, GCurve const* profileCurve) {
  PublicCall const call;
  call.checkNotNull(profileCurve, "profileCurve");
  return call.translate([&] { return isValidProfileCurve_(axisBasePoint, axisDirection, profileCurve); });
}

Owner<GCurve> SurfRev::getProfileCurve() const {
  return PublicCall().translate([&] { return getProfileCurve_(); });
}

// Runs without translate, so exceptions of the implementation arrive as they were thrown. The
// ForAPI variant below calls a different implementation and does translate, turning foreign
// argument exceptions into internal ones.
Owner<GCurve> SurfRev::getProfileCurveInWorldCoordinates() const { return getProfileCurveInWorldCoordinates_(); }

Owner<GCurve> SurfRev::getProfileCurveInWorldCoordinatesForAPI() const {
  return PublicCall().translate([&] { return getProfileCurveInWorldCoordinatesForAPI_(); });
}
