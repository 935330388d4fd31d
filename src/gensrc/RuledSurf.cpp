/*
 * Guards the public side of a surface given by two profiles, each a curve or a point. The
 * constructors that take references or two curves check their arguments and pass them to
 * constructor_, with null in the place of the form a profile does not have. The create functions
 * check more, then run create_ inside translate. The curve getters only translate, while the point
 * getters first check that the profile is a point.
 */
#include "surfaces/ruled/RuledSurf.h"

#include "gensrc/PublicCall.h"
#include "pictor/curves/GCurve.h"

RuledSurf::RuledSurf() = default;
RuledSurf::~RuledSurf() = default;

// Calls the implementation getters rather than the public ones, so an exception from them reaches
// the caller untranslated.
RuledSurf::RuledSurf(RuledSurf const& other)
    : Surface(other),
      m_pProfileCurve1(other.getFirstProfileCurve_()),
      m_pProfileCurve2(other.getSecondProfileCurve_()),
      m_Point1{other.m_Point1[0], other.m_Point1[1], other.m_Point1[2]},
      m_Point2{other.m_Point2[0], other.m_Point2[1], other.m_Point2[2]} {}

RuledSurf::RuledSurf(GCurve const* profileCurve1, GCurve const* profileCurve2) {
  PublicCall const call;
  call.checkNotNull(profileCurve1, "profileCurve1");
  call.checkNotNull(profileCurve2, "profileCurve2");
  // The true puts the argument's name into the message, which tells the caller which of the two
  // curves was rejected.
  call.checkNotDegenerate(profileCurve1, "profileCurve1", true);
  call.checkNotDegenerate(profileCurve2, "profileCurve2", true);
  constructor_(profileCurve1, nullptr, profileCurve2, nullptr);
}

RuledSurf::RuledSurf(GCurve const* profileCurve1, XYZ const& point) {
  PublicCall const call;
  call.checkNotNull(profileCurve1, "profileCurve1");
  call.checkNotDegenerate(profileCurve1, "profileCurve1", true);
  constructor_(profileCurve1, nullptr, nullptr, point);
}

RuledSurf::RuledSurf(XYZ const& point, GCurve const* profileCurve2) {
  PublicCall const call;
  call.checkNotNull(profileCurve2, "profileCurve2");
  call.checkNotDegenerate(profileCurve2, "profileCurve2", true);
  constructor_(nullptr, point, profileCurve2, nullptr);
}

// Takes the four places of constructor_ directly and passes them on as they came, without the
// checks of the constructors above.
RuledSurf::RuledSurf(GCurve const* curve1, double const* point1, GCurve const* curve2, double const* point2) {
  constructor_(curve1, point1, curve2, point2);
}

// Takes the caller's PublicCall because that object holds the signature of the function that made
// it; one made here would name checkProfile instead.
static void checkProfile(PublicCall const& call, GCurve const* curve, char const* name) {
  call.checkBoundCurve(curve, name, true);
  call.checkNotDegenerate(curve, name, true);
}

Owner<Surface> RuledSurf::create(GCurve const* profileCurve1, GCurve const* profileCurve2) {
  PublicCall const call;
  call.checkNotNull(profileCurve1, "profileCurve1");
  call.checkNotNull(profileCurve2, "profileCurve2");
  // Both null tests have run by now, so a null second curve is reported before an unbound or
  // degenerate first one.
  checkProfile(call, profileCurve1, "profileCurve1");
  checkProfile(call, profileCurve2, "profileCurve2");
  return call.translate([&] { return create_(profileCurve1, profileCurve2); });
}

Owner<Surface> RuledSurf::create(GCurve const* profileCurve, XYZ const& point) {
  PublicCall const call;
  call.checkNotNull(profileCurve, "profileCurve");
  checkProfile(call, profileCurve, "profileCurve");
  call.checkWithinLengthLimits(point, "point");
  return call.translate([&] { return create_(profileCurve, point); });
}

Owner<GCurve> RuledSurf::getFirstProfileCurve() const {
  return PublicCall().translate([&] { return getFirstProfileCurve_(); });
}

Owner<GCurve> RuledSurf::getSecondProfileCurve() const {
  return PublicCall().translate([&] { return getSecondProfileCurve_(); });
}

bool RuledSurf::hasFirstProfilePoint() const { return isPoint(0); }
bool RuledSurf::hasSecondProfilePoint() const { return isPoint(1); }

XYZ RuledSurf::getFirstProfilePoint() const {
  PublicCall const call;
  // Throws when the first profile is a curve, so m_Point1 is read only if it defines the profile.
  call.checkState(hasFirstProfilePoint(), "This surface element does not use a point to define the first profile.");
  return XYZ(m_Point1);
}

XYZ RuledSurf::getSecondProfilePoint() const {
  PublicCall const call;
  call.checkState(hasSecondProfilePoint(), "This surface element does not use a point to define the second profile.");
  return XYZ(m_Point2);
}
