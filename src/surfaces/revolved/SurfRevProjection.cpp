// Nearest points on surfaces of revolution, sought on the profile.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "curves/CurveCast.h"
#include "pictor/curves/analytic/GArc.h"
#include "surfaces/revolved/SurfRev.h"

namespace {

struct ProfileFoot {
  GCurve const& profile;
  XYZ from;
  double v = 0;
  bool isInside = false;
  Err err = ERR_SUCCESS;  // ERR_SINGULAR: all of the profile is equally far

  ProfileFoot(GCurve const& profile, double x, double z)
      : profile(profile), from(x, 0, z), err(profile.projectPoint(from, nullptr, &v, false, nullptr, &isInside)) {}
  bool hasFailed() const { return err && err != ERR_SINGULAR; }

  // Measured only where it decides: most answers don't need the place.
  XYZ getPnt() const {
    XYZ pnt;
    profile.evaluate(false, v, pnt);
    return pnt;
  }
  double getDist() const { return vecDist(from, getPnt()); }
  double getExcess() const { return std::max({profile.getEndParam(0) - v, v - profile.getEndParam(1), 0.0}); }
};

// Whether the profile on the far side of the axis has the better foot. That happens beyond its ends, where its carrier
// may have crossed the axis. Near a pole both are as good, and the near side holds the answer.
bool isFarSideBetter(ProfileFoot const& ownFoot, ProfileFoot const& farFoot) {
  if (farFoot.err) return false;
  double const ownDist = ownFoot.getDist(), farDist = farFoot.getDist();
  if (std::abs(ownDist - farDist) > TessEpsCntrl().getVertexEps()) return farDist < ownDist;
  if (ownFoot.isInside || farFoot.isInside) return !ownFoot.isInside;
  return farFoot.getExcess() < ownFoot.getExcess() - DOUBLE_EPS;
}

// Seen from the far side of the axis, the whole circle of a ring is farther away, and that of a sphere as far.
bool makesRingOrSphere(GCurve const& profile) {
  auto const* const arc = curveCast<GArc>(&profile);
  return arc && (arc->getCenter()[0] >= arc->getRadius() || std::abs(arc->getCenter()[0]) <= DOUBLE_EPS);
}

}

Err SurfRev::projectPntToSurf_(double const* pnt, double* uv, double* dist) const {
  if (uv) uv[0] = uv[1] = 0;
  if (dist) *dist = UNSET_DOUBLE;
  if (!hasProfile("projectPntToSurf")) return ERR_FAILURE;

  // Turned about the axis, the point lies in the plane of the profile.
  XYZ const local = getFrameCoords(pnt);
  double const radius = std::hypot(local.x, local.y);
  double foot[2] = {0, 0};
  if (radius > DOUBLE_EPS)
    foot[0] = std::atan2(local.y, local.x);
  else if (isEnvelopeSet())
    foot[0] = m_Envelope[0][0];

  ProfileFoot const ownFoot(*m_pProfileCurve, radius, local.z);
  if (ownFoot.hasFailed()) return ownFoot.err;
  foot[1] = ownFoot.v;
  // A spline answers within its bounds: seen from the far side of the axis, all of it is farther away.
  bool const isSpline = m_pProfileCurve->curveType() == GCT_HERMITE || m_pProfileCurve->curveType() == GCT_NURBS;
  bool const isOwnBetter = isSpline ? ownFoot.getPnt().x >= 0 : ownFoot.isInside && makesRingOrSphere(*m_pProfileCurve);
  auto const isOnProfile = [&] { return ownFoot.isInside && ownFoot.getDist() <= TessEpsCntrl().getVertexEps(); };
  if (!ownFoot.err && !isOwnBetter && !isOnProfile()) {
    ProfileFoot const farFoot(*m_pProfileCurve, -radius, local.z);
    if (farFoot.hasFailed()) return farFoot.err;
    if (isFarSideBetter(ownFoot, farFoot)) {
      foot[0] += PI;
      foot[1] = farFoot.v;
    }
  }
  adjustUVForPeriodicities(foot, foot);
  if (isSpline) projectBeyondEnd(pnt, foot);

  writeFoot(pnt, foot, uv, dist);
  return ownFoot.err;
}

// Lines and arcs answer on their whole carrier. So that splines do too, a foot at an end may go on beyond it.
void SurfRev::projectBeyondEnd(double const* pnt, double* uv) const {
  int end = -1;
  if (!m_pProfileCurve->isParamWithin(uv[1], &end) || end < 0) return;
  double P[3], beyond[2], dist = UNSET_DOUBLE;
  evaluate(uv, P);
  double const distAtEnd = vecDist(pnt, P);
  if (distAtEnd <= DOUBLE_EPS || projectPntToSurfByNewton(pnt, uv, beyond, &dist) || dist >= distAtEnd - DOUBLE_EPS)
    return;
  uv[0] = adjustAngleToEnvelope(beyond[0]);
  uv[1] = beyond[1];
}

// Newton's method may run into a pole, and never leaves one, though another place is nearer.
bool SurfRev::hasNearerFoot(double const* pnt, double distToPole) const {
  if (distToPole <= DOUBLE_EPS) return false;
  double uv[2], dist = 0;
  Err const err = projectPntToSurf(pnt, uv, &dist);
  return (!err || err == ERR_SINGULAR) && dist < distToPole - DOUBLE_EPS;
}

Err SurfRev::projectPntToSurfwGuess(double const* pnt, double* uv, double* dist, double const* guessUV) const {
  double found[2] = {0, 0};
  double const guess[2] = {guessUV ? guessUV[0] : 0, guessUV ? guessUV[1] : 0};  // may be the output's own array
  auto const write = [&](Err err) {
    if (uv) std::copy(found, found + 2, uv);
    return err;
  };
  if (!hasProfile("projectPntToSurfwGuess")) return write(ERR_FAILURE);
  int const type = m_pProfileCurve->curveType();
  bool const isSimple = type == GCT_LINE || type == GCT_ARC;
  if (guessUV && !isSimple) {
    double foundDist = UNSET_DOUBLE;
    Err const err = projectPntToSurfByNewton(pnt, guess, found, &foundDist);
    if (dist) *dist = foundDist;
    if (!err || (err == ERR_SINGULAR && !hasNearerFoot(pnt, foundDist))) return write(err);
  }

  Err err = projectPntToSurf(pnt, found, dist);
  if (err && err != ERR_SINGULAR)
    return write(guessUV && isSimple ? projectPntToSurfByNewton(pnt, guess, found, dist) : err);
  for (int i = 0; guessUV && i < 2; ++i) {
    double period = 0;
    if (isParamCyclic(i, &period)) found[i] = putInRange(found[i], guess[i], period);
  }
  return write(err);
}
