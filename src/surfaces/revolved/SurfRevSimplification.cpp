// Which plane, cylinder, cone, torus or sphere a surface of revolution is.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/revolve/RevolveUtils.h"
#include "surfaces/SimplifySurface.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/parameters/SurfParamTrf.h"
#include "surfaces/revolved/SurfRev.h"

static char const A_SOURCE[] = "SurfRev";

SurfRev::SurfRevGeomType SurfRev::getGeomType() const {
  if (!hasProfile("getGeomType")) return SurfRevGeneral;
  return getRevolvedSurfaceType(vecGetZero(), vecGetBasis(2), m_pProfileCurve.get(), TessEpsCntrl());
}

namespace {

// A cylinder or cone in the place of a surface of revolution. Its u is the same, or half a turn more when the profile
// stands on the far side of the axis; its v runs evenly along the profile.
struct Twin {
  Owner<Surface> surface;
  double turn = 0;
  double endVs[2] = {0, 0};  // at the profile's ends
};

Err makeCylinder(SurfRev const& surface, double const (*ends)[3], Twin* twin) {
  twin->endVs[0] = ends[0][2];
  twin->endVs[1] = ends[1][2];
  double x[3], y[3], z[3], centre[3];
  surface.getVecs(x, y, z, centre);
  twin->surface.reset(new CylSurf(x, y, z, centre, std::abs(ends[0][0])));
  return ERR_SUCCESS;
}

// The apex is where the line through the profile's ends meets the axis. The cone's axis points to the profile's side.
Err makeCone(SurfRev const& surface, double const (*ends)[3], Twin* twin) {
  double dir[3], x[3], y[3], z[3], apex[3];
  vecSub(ends[1], ends[0], dir);
  if (vecUnit(dir) || std::abs(dir[0]) <= DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 8,
                  "This SurfRev is probably very close to being cylindrical, but with some geometric inaccuracy.");
  if (std::abs(dir[2]) <= DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 8, "SurfRev has type SurfRevCone but it is (nearly) planar.");
  if (std::min(ends[0][0], ends[1][0]) < -DOUBLE_EPS && std::max(ends[0][0], ends[1][0]) > DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 8,
                  "Profile curve for a conical surface of revolution crosses through the cone's vertex.");

  double const height = ends[0][2] - ends[0][0] * dir[2] / dir[0];
  for (int i = 0; i < 2; ++i) twin->endVs[i] = std::hypot(ends[i][0], ends[i][2] - height);
  surface.getVecs(x, y, z, apex);
  vecLinCom(1, apex, height, z, apex);
  vecScale(z, ends[0][2] + ends[1][2] < 2 * height ? -1 : 1, z);
  twin->surface.reset(new ConeSurf(x, y, z, apex, guardedAcos(std::abs(dir[2]))));
  return ERR_SUCCESS;
}

// The normal doesn't turn over along a straight profile: one place tells for all.
void alignNormal(SurfRev const& surface, TrfUV const& map, Surface* twin) {
  UV const uv(0, (surface.getProfileEndParam(0) + surface.getProfileEndParam(1)) / 2);
  UV mapped = uv;
  double normal[3], twinNormal[3];
  (void)map.transformPoint(mapped);
  surface.evaluate(uv, nullptr, nullptr, nullptr, normal);
  twin->evaluate(mapped, nullptr, nullptr, nullptr, twinNormal);
  if (vecDot(normal, twinNormal) < 0) twin->reverseOrientation();
}

// A straight spline may run unevenly: then no affine map takes its parameter to the twin's.
bool haveSamePoints(SurfRev const& surface, TrfUV const& map, Surface const& twin) {
  constexpr int STEPS = 8;
  for (int i = 0; i <= STEPS; ++i) {
    double const s = static_cast<double>(i) / STEPS;
    UV const uv(0, std::lerp(surface.getProfileEndParam(0), surface.getProfileEndParam(1), s));
    UV mapped = uv;
    double P[3], Q[3];
    (void)map.transformPoint(mapped);
    surface.evaluate(uv, P);
    twin.evaluate(mapped, Q);
    if (vecDist(P, Q) > TessEpsCntrl().getVertexEps()) return false;
  }
  return true;
}

}

SurfRev::SurfRevGeomType SurfRev::getSimplifiedSurface(Owner<Surface>* simplified, bool setEnvelope,
                                                       Owner<SurfParamTrf>* trf) const {
  if (trf) trf->reset();
  SurfRevGeomType const type = getGeomType();
  if (!simplified) return A_FAIL(type, 8, "Invalid input for SurfRev::getSimplifiedSurface.");
  if (!m_pProfileCurve || !m_pProfileCurve->isBound())
    return A_FAIL(type, 8, "SurfRev::getSimplifiedSurface: expected SurfRev's profile curve to be bounded.");
  simplified->reset();
  double params[2], ends[2][3];
  m_pProfileCurve->getEndParams(params);
  m_pProfileCurve->getEnds(ends[0], ends[1]);
  if (type == SurfRevPlane) {
    double origin[3], normal[3];
    evaluate(UV(0, params[0]), origin, nullptr, nullptr, normal);
    simplified->reset(new Plane(normal, origin));
  }
  if (type != SurfRevCylinder && type != SurfRevCone) return type;

  Twin twin;
  if (type == SurfRevCylinder ? makeCylinder(*this, ends, &twin) : makeCone(*this, ends, &twin)) return type;
  if (ends[0][0] + ends[1][0] < 0) twin.turn = PI;
  TrfParam vMap;
  TrfUV map;
  (void)vMap.setFromSpanningPoints(params, twin.endVs);
  (void)map.setFromTrfParams(TrfParam(1, twin.turn), vMap);
  alignNormal(*this, map, twin.surface.get());
  if (setEnvelope && isEnvelopeSet())
    twin.surface->updateEnvelopeForEnv(
        Envelope(UV(m_Envelope[0][0] + twin.turn, twin.endVs[0]), UV(m_Envelope[1][0] + twin.turn, twin.endVs[1])));
  if (trf && !areCoEdgeCurvesDisabled()) {
    if (haveSamePoints(*this, map, *twin.surface))
      *trf = SurfParamTrf::create(map);
    else
      A_WARN(8,
             "In SurfRev::getSimplifiedSurface, the sample point was not on both surfaces; proceeding without setting "
             "the simplified surface's envelope or the parameter space transform.");
  }
  *simplified = std::move(twin.surface);
  return type;
}

Err SurfRev::getConeVertex(double* vertex, double* vertexParam) const {
  if (getGeomType() != SurfRevCone) return ERR_BAD_ARGUMENTS;
  if (!m_pProfileCurve->isKindOf(GLine::s_GetARunTimeClass()))
    return A_FAIL(ERR_FAILURE, 5, "getConeVertex: expected profile curve to be a line.");
  auto const& line = static_cast<GLine const&>(*m_pProfileCurve);
  if (std::abs(line.getVec()[0]) <= DOUBLE_EPS) return ERR_FAILURE;
  double const v = -line.getOrigin()[0] / line.getVec()[0];
  if (vertexParam) *vertexParam = v;
  if (vertex) evaluate(UV(0, v), vertex);
  return ERR_SUCCESS;
}

Err SurfRev::getTorusAttributes(double* centreX, double* radius, double* centreZ) const {
  for (double* out : {centreX, radius, centreZ})
    if (out) *out = 0;
  if (!m_pProfileCurve || !m_pProfileCurve->isKindOf(GArc::s_GetARunTimeClass())) return ERR_NOT_APPLICABLE;
  auto const& arc = static_cast<GArc const&>(*m_pProfileCurve);
  if (centreX) *centreX = arc.getCenter()[0];
  if (radius) *radius = arc.getRadius();
  if (centreZ) *centreZ = arc.getCenter()[2];
  return ERR_SUCCESS;
}

Err SurfRev::getTorusRadii(double* major, double* minor) const {
  double centreX = 0;
  Err const err = getTorusAttributes(&centreX, minor, nullptr);
  if (major) *major = std::abs(centreX);
  return err ? ERR_BAD_ARGUMENTS : ERR_SUCCESS;
}
