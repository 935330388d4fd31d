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

// Keeps the part of an offset profile that lies on the profile's own side of the axis, lest the surface pass through
// itself. There must be one such part: none, or two, make no surface.
Err SurfRev::trimProfileAtAxis(double side) {
  double range[2], radii[2];
  if (m_pProfileCurve->getGeomParamRange(range) || getRadiusRange(range[0], range[1], radii)) return ERR_FAILURE;
  if (std::max(side * radii[0], side * radii[1]) <= DOUBLE_EPS) return ERR_SINGULAR;
  if (std::min(side * radii[0], side * radii[1]) >= -DOUBLE_EPS) return ERR_SUCCESS;

  GLine const axis(false, vecGetZero(), vecGetBasis(2));
  Arr<double> cuts;
  CompareSetResult const result =
      intersectCurves(m_pProfileCurve.get(), &axis, /*withinBounds1=*/true, /*withinBounds2=*/false,
                      /*normalized1=*/true, /*normalized2=*/false, &cuts, nullptr, nullptr);
  if (result == CSR_FAILURE)
    return A_FAIL(ERR_FAILURE, 8, "intersectCurves returned CS_ERROR in adjustOffsetSurfRevData");
  if (result != CSR_POINTS) cuts.clear();
  cuts.append(0);
  cuts.append(1);
  std::sort(cuts.begin(), cuts.end());

  double kept[2] = {0, 0};
  for (int i = 0; i + 1 < cuts.size(); ++i) {
    double middle[3];
    m_pProfileCurve->evaluate(true, (cuts[i] + cuts[i + 1]) / 2, middle);
    if (cuts[i + 1] - cuts[i] <= DOUBLE_EPS || side * middle[0] <= DOUBLE_EPS) continue;
    if (kept[1] > kept[0]) return ERR_FAILURE;
    std::copy(&cuts[i], &cuts[i] + 2, kept);
  }
  if (kept[1] <= kept[0]) return ERR_SINGULAR;
  A_WARN(5, "adjustOffsetSurfRevData is trimming the offset curve at intersections with the axis of revolution.");
  return m_pProfileCurve->trim(true, kept);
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
  double range[2], radii[2];
  if (!hasProfile("offset") || m_pProfileCurve->getGeomParamRange(range) || getRadiusRange(range[0], range[1], radii))
    return fail(ERR_FAILURE);
  Owner<SurfRev> result = copy(options ? options->getSetEnvelope() : SurfaceOffsetOptions().getSetEnvelope());
  if (std::abs(distance) <= DOUBLE_EPS) return result;

  // Curves move towards tangent x normal; this is the surface's own normal at u = 0.
  double const normal[3] = {0, isRightHanded() == m_orientFlag ? -1.0 : 1.0, 0};
  Err profileErr = ERR_SUCCESS;
  Owner<GCurve> profile = m_pProfileCurve->offset(distance, normal, &profileErr);
  if (!profile || profileErr) return fail(ERR_FAILURE);
  result->m_pProfileCurve = std::move(profile);
  if (result->trimProfileAtAxis(radii[1] >= -radii[0] ? 1 : -1)) return fail(ERR_FAILURE);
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
