// The offset of surfaces of revolution, their convexity, and the forms whose integrals are area and volume.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/crossings/IntersectCurves.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/SurfaceOffsetOptions.h"
#include "surfaces/revolved/SurfRev.h"

static char const A_SOURCE[] = "SurfRev";

namespace {

// 1: a profile on the side of positive X, -1: of negative, 0: neither.
int findSideOfAxis(GCurve const& profile) {
  XYZ ends[2], middle;
  profile.getEnds(ends[0], ends[1]);
  for (XYZ const& end : ends)
    if (std::abs(end.x) >= DOUBLE_EPS) return end.x > 0 ? 1 : -1;
  profile.evaluate(true, 0.5, middle);
  return std::abs(middle.x) <= DOUBLE_EPS ? 0 : middle.x > 0 ? 1 : -1;
}

// The part of an offset profile on one side of the axis, between two of its crossings. There must be one such part: none,
// or two, make no surface.
Err findStretchOnSide(GCurve const& offset, int side, Arr<double> crossings, double* kept) {
  crossings.append(0);
  crossings.append(1);
  std::sort(crossings.begin(), crossings.end());
  int numOnSide = 0;
  bool isElsewhere = false;
  for (int i = 0; i + 1 < crossings.size(); ++i) {
    if (crossings[i + 1] - crossings[i] <= DOUBLE_EPS) continue;
    XYZ middle;
    offset.evaluate(offset.isBound(), (crossings[i] + crossings[i + 1]) / 2, middle);
    if (side * middle.x > DOUBLE_EPS) {
      ++numOnSide;
      std::copy(&crossings[i], &crossings[i] + 2, kept);
    } else {
      isElsewhere = true;
    }
  }
  if (!isElsewhere) {  // it merely touches the axis
    kept[0] = 0;
    kept[1] = 1;
    return ERR_SUCCESS;
  }
  return numOnSide == 1 ? ERR_SUCCESS : ERR_FAILURE;
}

// Keeps the part of an offset profile that lies on the profile's own side of the axis, lest the surface pass through
// itself.
Err adjustOffsetSurfRevData(GCurve const& profile, SurfaceOffsetOptions const& options, GCurve* offset) {
  int const side = findSideOfAxis(profile);
  if (!side) return A_FAIL(ERR_FAILURE, 8, "adjustOffsetSurfRevData: invalid SurfRev.");
  GLine const axis(false, vecGetZero(), vecGetBasis(2));
  Arr<double> crossings;
  if (intersectCurves(offset, &axis, /*withinBounds1=*/true, /*withinBounds2=*/false, /*normalized1=*/true,
                      /*normalized2=*/false, &crossings, nullptr, nullptr) == CSR_FAILURE)
    A_WARN(8,
           "intersectCurves returned CS_ERROR in adjustOffsetSurfRevData but the person who wrote this function didn't "
           "bother to check the return value.");
  double kept[2] = {0, 1};
  if (findStretchOnSide(*offset, side, crossings, kept))
    return A_FAIL(ERR_FAILURE, 8, "adjustOffsetSurfRevData: invalid offset curve for offset SurfRev.");
  if (!crossings.empty()) {
    A_WARN(5, "adjustOffsetSurfRevData is trimming the offset curve at intersections with the axis of revolution.");
    if (Err const err = offset->trim(true, kept)) return err;
  }
  int const type = offset->curveType();
  if (options.getExtendNonAnalyticalCurve() && type != GCT_ARC && type != GCT_LINE && type != GCT_ELLIPSE)
    A_WARN(5,
           "A branch of adjustOffsetSurfRevData was called that was deleted because it looked hacky and it was not "
           "invoked by any regression test as of November 10, 2016.");
  return ERR_SUCCESS;
}

void checkOffsetBounds(GCurve const& profile, GCurve const& offset) {
  if (!profile.isBound() || !offset.isBound()) {
    A_WARN(8, "SurfRev::offset: unbounded profile curve for original and/or offset surface.");
    return;
  }
  double ranges[2][2];
  profile.getEndParams(ranges[0]);
  offset.getEndParams(ranges[1]);
  if (!almostEqual(ranges[0][0], ranges[1][0]) || !almostEqual(ranges[0][1], ranges[1][1]))
    A_WARN(
        8,
        "SurfRev::offset: assumption (technical debt) violated - offset profile curve has different parameter bounds "
        "than the original profile curve.");
}

}

Owner<Surface> SurfRev::offset(double distance, SurfaceOffsetOptions const* options, Err* err, bool* hasMap,
                               TrfUV* trf) const {
  if (err) *err = ERR_SUCCESS;
  if (hasMap) *hasMap = false;
  if (trf) trf->identity();
  auto const fail = [&](Err code) {
    if (err) *err = code;
    return nullptr;
  };
  if ((hasMap != nullptr) != (trf != nullptr)) {
    A_WARN(8, "Invalid input for SurfRev::offset.");
    return fail(ERR_BAD_ARGUMENTS);
  }
  if (!hasProfile("offset")) return fail(ERR_FAILURE);
  SurfaceOffsetOptions const usual;
  if (!options) options = &usual;
  Owner<SurfRev> result = copy(options->getSetEnvelope());
  if (std::abs(distance) <= DOUBLE_EPS) return result;

  // Curves move towards tangent x normal; this is the surface's own normal at u = 0.
  double const normal[3] = {0, isRightHanded() == m_orientFlag ? -1.0 : 1.0, 0};
  Err profileErr = ERR_SUCCESS;
  Owner<GCurve> profile = m_pProfileCurve->offset(distance, normal, &profileErr);
  if (!profile || profileErr) return fail(ERR_FAILURE);
  checkOffsetBounds(*m_pProfileCurve, *profile);
  if (adjustOffsetSurfRevData(*m_pProfileCurve, *options, profile.get())) return fail(ERR_FAILURE);
  result->m_pProfileCurve = std::move(profile);
  if (hasMap) *hasMap = true;
  return result;
}

Err SurfRev::mayHaveConvexities(bool* may) const {
  if (!may) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SurfRev::mayHaveConvexities.");
  SurfRevGeomType const type = getGeomType();
  *may = type == SurfRevTorus || type == SurfRevSphere || type == SurfRevGeneral;
  return ERR_SUCCESS;
}

Err SurfRev::mayHaveConcavities(bool flip, bool* may) const {
  if (!may) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SurfRev::mayHaveConcavities.");
  SurfRevGeomType const type = getGeomType();
  *may = type == SurfRevDegen || type == SurfRevGeneral;
  if (*may || type == SurfRevPlane) return ERR_SUCCESS;

  // One point tells for all, but for a torus: that bends to both sides.
  double samples[3][2];
  if (Err const err = getCenterOfEnvelope(samples[0])) return err;
  if (Err const err = getEnvelopeCorners(samples + 1)) return err;
  int const count = type == SurfRevTorus ? 3 : 1;
  for (int i = 0; i < count && !*may; ++i)
    if (Err const err = isConcavePoint(flip, samples[i], may)) return err;
  return ERR_SUCCESS;
}

namespace {

// Its exterior derivative is the area element X |c'| du dv.
class Area1FormSurfRev : public ParamOneForm {
 public:
  explicit Area1FormSurfRev(Owner<GCurve> profile) : m_profile(std::move(profile)) {}
  int operator()(double const* uv, double* out) const override {
    double pnt[3], deriv[3];
    m_profile->evaluate(false, uv[1], pnt, deriv);
    out[0] = 0;
    out[1] = uv[0] * pnt[0] * std::hypot(deriv[0], deriv[2]);
    return 0;
  }

 private:
  Owner<GCurve> m_profile;
};

// Its exterior derivative is a third of (S - reference) . (Su x Sv) du dv.
class Volume1FormSurfRev : public ParamOneForm {
 public:
  Volume1FormSurfRev(XYZ const& reference, Owner<GCurve> profile, bool rightHanded)
      : m_reference(reference), m_profile(std::move(profile)), m_factor((rightHanded ? 1.0 : -1.0) / 3) {}
  int operator()(double const* uv, double* out) const override {
    double pnt[3], deriv[3];
    m_profile->evaluate(false, uv[1], pnt, deriv);
    double const u = uv[0], X = pnt[0], Z = pnt[2], dX = deriv[0], dZ = deriv[2];
    double const across = m_reference.y * std::cos(u) - m_reference.x * std::sin(u);
    out[0] = 0;
    out[1] = m_factor * X * (across * dZ + u * (m_reference.z * dX + X * dZ - dX * Z));
    return 0;
  }

 private:
  XYZ m_reference;
  Owner<GCurve> m_profile;
  double m_factor;
};

}

Err SurfRev::getArea1Form(Owner<ParamOneForm>* form) const {
  if (!form) return ERR_BAD_ARGUMENTS;
  form->reset();
  if (!hasProfile("getArea1Form")) return ERR_FAILURE;
  form->reset(new Area1FormSurfRev(getProfileCurve_()));
  return ERR_SUCCESS;
}

Err SurfRev::getVolume1Form(double const* pnt, Owner<ParamOneForm>* form) const {
  if (!form) return ERR_BAD_ARGUMENTS;
  form->reset();
  if (!hasProfile("getVolume1Form")) return ERR_FAILURE;
  form->reset(new Volume1FormSurfRev(getFrameCoords(pnt), getProfileCurve_(), isRightHanded()));
  return ERR_SUCCESS;
}
