#include "intersection/surfaceSurface/AxialSurfaceCoincidence.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/compare/CurveComparison.h"
#include "intersection/surfaceSurface/SurfaceComparison.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/revolved/SurfRev.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

// The angle of the second surface's x axis on the first.
double getTurn(Frame const& frame1, Frame const& frame2) {
  return putInRange(std::atan2(vecDot(frame2.m_x, frame1.m_y), vecDot(frame2.m_x, frame1.m_x)), PI, TWO_PI);
}

// 1 when both angles grow in one sense, else -1.
double getSense(Frame const& frame1, Frame const& frame2) {
  XYZ axes[2];
  vecCross(frame1.m_x, frame1.m_y, axes[0]);
  vecCross(frame2.m_x, frame2.m_y, axes[1]);
  return vecDot(axes[0], axes[1]) < 0 ? -1 : 1;
}

// Along the axis the second surface's parameter is scaled and shifted.
TrfUV makeMap(Frame const& frame1, Frame const& frame2, double turn, TrfParam const& along) {
  TrfUV map;
  map.setVectors(UV(getSense(frame1, frame2), 0), UV(0, along.m_scale), UV(turn, along.m_shift));
  return map;
}

}

bool areCoincident(CylSurf const& cyl1, CylSurf const& cyl2, SurfaceComparison* comparison) {
  double const radiusGap = std::abs(cyl1.getRadius() - cyl2.getRadius());
  bool coincide = comparison->accepts(radiusGap);
  Frame const frame1 = comparison->getFrame1(cyl1), frame2 = comparison->getFrame2(cyl2);
  if (!comparison->compareDirections(frame1.m_z, frame2.m_z)) return false;
  XYZ const shift = frame2.m_origin - frame1.m_origin;
  XYZ aside;
  vecDecompose(shift, frame1.m_z, nullptr, aside);
  if (!(aside.length() <= comparison->getTol())) return false;
  if (!comparison->accepts(aside.length() + radiusGap)) coincide = false;
  if (!coincide && !comparison->wantsMap()) return false;

  comparison->setMap("cylinders", [&] {
    double turn = getTurn(frame1, frame2);
    if (TWO_PI - turn < DOUBLE_EPS) turn = 0;
    double const alongSense = vecDot(frame1.m_z, frame2.m_z) < 0 ? -1 : 1;
    return makeMap(frame1, frame2, turn, TrfParam(alongSense, vecDot(shift, frame1.m_z)));
  });
  return coincide;
}

// The tolerance of the angles is always the same.
bool areCoincident(ConeSurf const& cone1, ConeSurf const& cone2, SurfaceComparison* comparison) {
  double const angleGap = std::abs(cone1.getHalfAngle() - cone2.getHalfAngle());
  if (!(angleGap <= TENTH_DEGREE)) return false;
  comparison->noteExactness(angleGap <= DOUBLE_EPS);
  Frame const frame1 = comparison->getFrame1(cone1), frame2 = comparison->getFrame2(cone2);
  if (!comparison->compareDirections(frame1.m_z, frame2.m_z) ||
      !(vecDist(frame1.m_z, frame2.m_z) <= comparison->getTol()) ||
      !comparison->accepts(vecDist(frame1.m_origin, frame2.m_origin)))
    return false;
  comparison->setMap("cones", [&] { return makeMap(frame1, frame2, getTurn(frame1, frame2), TrfParam()); });
  return true;
}

namespace {

// The first profile in the second surface's frame, turned into the half-plane of the second profile. Empty after a warning.
Owner<GCurve> moveProfile(SurfRev const& surf1, SurfRev const& surf2, Frame const& frame1, Frame const& frame2,
                          Trf const* trf) {
  Trf toFirst, map;
  if (surf1.getTrfToCanonical(&toFirst) || surf2.getTrfToCanonical(&map))
    return A_FAIL(nullptr, 5, "getTrfToCanonical failed in surfacesAreCoincident.");
  if (trf) Trf::concatTrf(map, *trf, &map);
  Owner<GCurve> profile;
  surf1.getProfileCurveInSurfRevXYZ(&profile);
  if (toFirst.invert() || profile->transform(*Trf::concatTrf(map, toFirst, &map)))
    return A_FAIL(nullptr, 5, "Transform failed in surfacesAreCoincident.");

  // In a left-handed frame the turn from x to y runs against z.
  XYZ turnAxis;
  vecCross(frame2.m_x, frame2.m_y, turnAxis);
  Trf rotation;
  if (rotation.setToRotation(vecAngle(frame1.m_x, frame2.m_x, turnAxis), vecGetBasis(2)))
    return A_FAIL(nullptr, 5, "setToRotationAtPoint failed in surfacesAreCoincident.");
  if (profile->transform(rotation)) return A_FAIL(nullptr, 5, "Transform failed in surfacesAreCoincident.");
  return profile;
}

UV getSamplePlace(SurfRev const& surf, GCurve const& profile) {
  UV uv;
  if (!surf.getCenterOfEnvelope(uv)) return uv;
  double ends[2];
  bool startIsOpen = false, endIsOpen = false;
  profile.getEndParams(ends, &startIsOpen, &endIsOpen);
  return UV(0, endIsOpen ? 0.4 : (ends[0] + ends[1]) / 2);
}

// For profiles that run in opposite senses, between which there is no map.
bool normalsAgree(SurfRev const& surf1, SurfRev const& surf2, GCurve const& profile2,
                  SurfaceComparison const& comparison) {
  double pnt[3], normal1[3], normal2[3], dist = 0;
  UV uv1;
  surf2.evaluate(getSamplePlace(surf2, profile2), pnt, nullptr, nullptr, normal2);
  Trf toFirst;
  if (comparison.getTrf()) toFirst = *comparison.getTrf();
  if (toFirst.invert()) return A_FAIL(false, 5, "projectPntToSurf failed; pOrientationsAgree may be incorrect.");
  toFirst.transformPoint(pnt);
  Err const err = surf1.projectPntToSurf(pnt, uv1, &dist);
  if (err && err != ERR_SINGULAR)
    return A_FAIL(false, 5, "projectPntToSurf failed; pOrientationsAgree may be incorrect.");
  if (dist > comparison.getTol())
    return A_FAIL(false, 5, "Non-coincident projection point; pOrientationsAgree may be incorrect.");
  surf1.evaluate(uv1, nullptr, nullptr, nullptr, normal1);
  if (comparison.getTrf()) comparison.getTrf()->transformVector(normal1);
  double const cosine = vecDot(normal1, normal2);
  if (std::abs(cosine) <= DOUBLE_EPS)
    A_WARN(5, "Singularity for coincident SurfRevs; pOrientationsAgree may be incorrect.");
  return cosine > DOUBLE_EPS;
}

}

bool areCoincident(SurfRev const& surf1, SurfRev const& surf2, SurfaceComparison* comparison) {
  Frame const frame1 = comparison->getFrame1(surf1), frame2 = comparison->getFrame2(surf2);
  if (!vecsAreParallelExact(frame1.m_z, frame2.m_z)) return false;
  XYZ aside;
  vecDecompose(frame2.m_origin - frame1.m_origin, frame1.m_z, nullptr, aside);
  if (!comparison->accepts(aside.length())) return false;

  GCurve const* const profile2 = surf2.getProfile();
  if (!surf1.getProfile() || !profile2 || surf1.getProfileCurveType() != surf2.getProfileCurveType()) return false;
  Owner<GCurve> const profile1 = moveProfile(surf1, surf2, frame1, frame2, comparison->getTrf());
  TrfParam profileMap;
  bool mapIsValid = false, isExact = false;
  if (!profile1 || !curvesAreCoincident(profile1.get(), profile2, nullptr, &mapIsValid, &profileMap,
                                        comparison->getTols(), &isExact))
    return false;
  comparison->noteExactness(isExact);
  if (mapIsValid && profileMap.m_scale > 0)
    comparison->setMap("surfaces of revolution",
                       [&] { return makeMap(frame1, frame2, getTurn(frame1, frame2), profileMap); });
  else if (comparison->wantsOrientation())
    comparison->setOrientationsAgree(normalsAgree(surf1, surf2, *profile2, *comparison));
  return true;
}
