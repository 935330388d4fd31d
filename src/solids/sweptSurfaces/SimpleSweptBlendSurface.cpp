// Swept blend surfaces that are ruled surfaces, surfaces of revolution or planes.
#include <algorithm>
#include <cmath>
#include <span>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/compare/CurveComparison.h"
#include "intersection/projection/CurveOnSurface.h"
#include "pictor/curves/CurveValidation.h"
#include "pictor/curves/analytic/GArc.h"
#include "solids/revolve/RevolveUtils.h"
#include "solids/sweeps/CreateSweptSolidOptions.h"
#include "solids/sweptSurfaces/MultiSectionSweptBlendSurfApproximator.h"
#include "solids/sweptSurfaces/SimpleSweptBlends.h"
#include "solids/sweptSurfaces/SweptBlendSurfApproximator.h"
#include "solids/transports/Transport.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SweepUtils";

using GNodeInputValidation::isBoundCurve;

namespace {

struct SimpleSurface {
  Owner<Surface> m_surface;
  bool m_flipOrient = false;
  bool m_paramsAreKnown = false;
  TrfUV m_paramMap;  // valid when they are

  // Outputs may be null, except for the surface.
  void handOver(Owner<Surface>* surface, bool* flipOrient, bool* paramsAreKnown, TrfUV* paramMap) {
    *surface = std::move(m_surface);
    if (flipOrient) *flipOrient = m_flipOrient;
    if (paramsAreKnown) *paramsAreKnown = m_paramsAreKnown;
    if (paramMap && m_paramsAreKnown) *paramMap = m_paramMap;
  }
};

void resetOutputs(Owner<Surface>* surface, bool* flipOrient, bool* paramsAreKnown, TrfUV* paramMap) {
  if (surface) surface->reset();
  if (flipOrient) *flipOrient = false;
  if (paramsAreKnown) *paramsAreKnown = false;
  if (paramMap) paramMap->identity();
}

// The map is that from the unit square, if the result has parameters of its own. Profiles without length count as points.
Err makeRuledSurface(GCurve const& first, GCurve const& last, bool setEnvelope, SimpleSurface* out) {
  GCurve const* curves[2] = {&first, &last};
  XYZ starts[2];
  for (int i = 0; i < 2; ++i) {
    curves[i]->getEnd(0, starts[i]);
    if (curves[i]->isDegenerate(DOUBLE_EPS)) curves[i] = nullptr;
  }
  Err err = ERR_SUCCESS;
  out->m_surface =
      createRuledSurf_DEPRECATED(curves[0], curves[1], starts[0], starts[1], setEnvelope, &err,
                                 /*type=*/nullptr, &out->m_flipOrient, &out->m_paramsAreKnown, &out->m_paramMap);
  return err || out->m_surface ? err : ERR_FAILURE;
}

// The blend's v is the path's parameter, which the ruled surface has from 0 to 1.
void mapFromPathParams(double start, double end, TrfUV* map) {
  double const length = end - start;
  TrfUV toUnitRange;
  toUnitRange.setVectors(UV(1, 0), UV(0, 1 / length), UV(0, -start / length));
  TrfUV::concatTrfUV(*map, toUnitRange, map);
}

// Whether the surface's normal runs against that of the blend, told at the middle of the first profile.
Err findOrientation(Surface const& surface, GArc const& path, double startAngle, GCurve const& profile, double eps,
                    bool* flipOrient) {
  double range[2];
  profile.getEndParams(range);
  XYZ pnt, along, pathDeriv, blendNormal, normal;
  profile.evaluate(false, (range[0] + range[1]) / 2, pnt, along);
  path.evaluate(false, startAngle, nullptr, pathDeriv);
  vecCross(along, pathDeriv, blendNormal);
  UV uv;
  double dist = 0;
  if (Err const err = surface.projectPntToSurf(pnt, uv, &dist)) return err;
  if (dist >= eps) return A_FAIL(ERR_FAILURE, 5, "Expected point to lie on surface.");
  surface.evaluate(uv, nullptr, nullptr, nullptr, normal);
  int const sense = vecsAreParallel(normal, blendNormal);
  if (sense == 0) return A_FAIL(ERR_FAILURE, 5, "Surface normal is not parallel to conventional normal.");
  *flipOrient = sense < 0;
  return ERR_SUCCESS;
}

// The angles are the path's parameters at the first and the last profile.
Err makeRevolvedSurface(GArc const& path, GCurve const& profile, double const* angles, TessEpsCntrl const& tols,
                        bool setEnvelope, bool wantsFlip, SimpleSurface* out) {
  Frame frame;
  path.getVecs(frame.m_x, frame.m_y, frame.m_z, frame.m_origin);
  auto type = SurfRev::SurfRevGeneral;
  Err err = ERR_SUCCESS;
  out->m_surface.reset(
      createRevolvedSurface(frame, &profile, tols, setEnvelope, angles, &type, /*options=*/nullptr, &err));
  if (err == ERR_SINGULAR || type == SurfRev::SurfRevDegen) return ERR_SINGULAR;
  if (err || !out->m_surface) return ERR_FAILURE;
  return wantsFlip ? findOrientation(*out->m_surface, path, angles[0], profile, tols.getVertexEps(), &out->m_flipOrient)
                   : ERR_SUCCESS;
}

Err combineSpans(std::span<GCurve const* const> profiles, double eps, AffineSpan* combined) {
  for (GCurve const* profile : profiles) {
    AffineSpan span;
    if (profile->findAffineSpan(&span)) return ERR_FAILURE;
    if (span.dimension() > 2) return ERR_NOT_APPLICABLE;
    if (combineAffineSpans(eps, combined, span)) return ERR_FAILURE;
  }
  return combined->dimension() > 2 ? ERR_NOT_APPLICABLE : ERR_SUCCESS;
}

Err findPathSpan(GCurve const& path, AffineSpan* span) {
  if (path.findAffineSpan(span)) return ERR_FAILURE;
  if (span->dimension() < 1) return A_FAIL(ERR_SINGULAR, 5, "Singular path curve.");
  return span->dimension() > 2 ? ERR_NOT_APPLICABLE : ERR_SUCCESS;
}

// Whether a span runs across the normal. One that merely contains it says nothing: a path that turns back has its first and
// its last profile in one plane, too.
Err checkIsAcross(AffineSpan const& span, XYZ const& normal) {
  bool isAcross = false;
  if (span.isVecOrthogonalOrTangentToSpan(normal, &isAcross)) return ERR_FAILURE;
  return isAcross ? ERR_SUCCESS : ERR_NOT_APPLICABLE;
}

// vParams: where the blend shows which way it is oriented.
template <class Approximator>
Err makePlane(Approximator const& blend, std::span<double const> vParams, XYZ const& origin, XYZ const& normal,
              char const* caller, SimpleSurface* out) {
  double const u = 0.6 * blend.m_InitUParamSet.front() + 0.4 * blend.m_InitUParamSet.back();
  XYZ orientation;
  for (double const v : vParams) {
    double D1[2][3];
    XYZ blendNormal;
    if (blend.evaluateFcn(UV(u, v), nullptr, D1, nullptr)) return ERR_FAILURE;
    vecCross(D1[0], D1[1], blendNormal);
    if (blendNormal.unit()) return A_FAIL(ERR_FAILURE, 5, "Possibly singular swept blend surface.");
    if (orientation.isZero()) orientation = blendNormal;
    if (vecsAreParallel(orientation, blendNormal) != 1)
      return A_FAIL(ERR_SINGULAR, 5, "Swept blend surface is singular: no well-defined orientation.");
  }
  double const sense = vecDot(orientation, normal);
  if (!(std::abs(sense) > DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in %s.", caller);
  out->m_surface.reset(new Plane(normal, origin));
  out->m_flipOrient = sense < 0;
  return ERR_SUCCESS;
}

class MultiSectionBlend {
 public:
  GCurve const& m_path;
  Arr<double> const& m_params;
  Arr<GCurve const*> const& m_profiles;
  MultiSectionSweptBlendSurfApproximator const& m_approximator;
  Transport const& m_transport;
  TessEpsCntrl const& m_tols;
  bool m_setEnvelope;
  bool m_wantsFlip;
  CreateSweptSolidOptions const* m_options;

  // Each answers ERR_NOT_APPLICABLE where the next kind may still do.
  Err makeRuled(bool wantsParams, SimpleSurface* out) const;
  Err makeRevolved(SimpleSurface* out) const;
  Err makePlanar(SimpleSurface* out) const;

 private:
  bool innerProfilesLieOn(Surface const& surface) const;
  Err checkProfilesAreCopies() const;
  Err findPlaneNormal(AffineSpan const& pathSpan, AffineSpan const& profileSpan, XYZ* normal) const;
};

Err MultiSectionBlend::makeRuled(bool wantsParams, SimpleSurface* out) const {
  int const numProfiles = m_profiles.size();
  Err const err = makeRuledSurface(*m_profiles.front(), *m_profiles.back(), m_setEnvelope, out);
  if (err == ERR_SINGULAR && numProfiles == 2)
    return A_FAIL(ERR_SINGULAR, 5, "Cannot create a ruled surface: a singular surface would result.");
  if (err) return A_FAIL(ERR_FAILURE, 5, "Cannot create a ruled surface.");
  if (!innerProfilesLieOn(*out->m_surface)) return ERR_NOT_APPLICABLE;
  if (!wantsParams || !out->m_paramsAreKnown) return ERR_SUCCESS;

  // Through more profiles the blend doesn't keep to the even pace of a ruled surface.
  double const length = m_params[1] - m_params[0];
  if (length <= -DOUBLE_EPS || numProfiles != 2) return A_FAIL(ERR_FAILURE, 8, "Unexpected Error");
  out->m_paramsAreKnown = length >= DOUBLE_EPS;
  if (!out->m_paramsAreKnown) return ERR_SUCCESS;
  if (std::abs(m_path.getEndParam(1) - m_path.getEndParam(0)) < DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 8, "Unexpected Error");
  mapFromPathParams(m_params[0], m_params[1], &out->m_paramMap);
  return ERR_SUCCESS;
}

bool MultiSectionBlend::innerProfilesLieOn(Surface const& surface) const {
  for (int i = 1; i + 1 < m_profiles.size(); ++i) {
    bool liesOn = false;
    if (curveLiesOnSurface(m_profiles[i], &surface, m_tols, &liesOn) || !liesOn) return false;
  }
  return true;
}

Err MultiSectionBlend::makeRevolved(SimpleSurface* out) const {
  if (!m_path.isKindOf(GArc::s_GetARunTimeClass()))
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency between curveType() and downcast().");
  if (Err const err = checkProfilesAreCopies()) return err;
  double const angles[2] = {m_params.front(), m_params.back()};
  return makeRevolvedSurface(static_cast<GArc const&>(m_path), *m_profiles[0], angles, m_tols, m_setEnvelope,
                             m_wantsFlip, out);
}

// ERR_NOT_APPLICABLE unless each profile is the first one, carried along.
Err MultiSectionBlend::checkProfilesAreCopies() const {
  GCurve const& first = *m_profiles[0];
  if (!first.isBound()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Unbounded profile curve.");
  for (int i = 1; i < m_profiles.size(); ++i) {
    Trf trf;
    if (Err const err = m_transport.getCurveTransportTrf(&m_path, m_params[0], m_params[i], &trf, nullptr)) return err;
    bool mapIsValid = false;
    TrfParam toFirst;
    if (!curvesAreCoincident(&first, m_profiles[i], &trf, &mapIsValid, &toFirst, &m_tols) || !mapIsValid)
      return ERR_NOT_APPLICABLE;
    if (!m_profiles[i]->isBound()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Unbounded profile curve.");
    for (int end = 0; end < 2; ++end)
      if (!almostEqual(toFirst.transformPoint(m_profiles[i]->getEndParam(end)), first.getEndParam(end)))
        return ERR_NOT_APPLICABLE;
  }
  return ERR_SUCCESS;
}

Err MultiSectionBlend::makePlanar(SimpleSurface* out) const {
  AffineSpan pathSpan, profileSpan;
  if (Err const err = findPathSpan(m_path, &pathSpan)) return err;
  if (Err const err = combineSpans(m_profiles, m_tols.getVertexEps(), &profileSpan)) return err;
  XYZ normal;
  if (Err const err = findPlaneNormal(pathSpan, profileSpan, &normal)) return err;
  return makePlane(m_approximator, m_params, profileSpan.origin(), normal, "createMultiSectionSimpleSweptBlendSurface",
                   out);
}

Err MultiSectionBlend::findPlaneNormal(AffineSpan const& pathSpan, AffineSpan const& profileSpan, XYZ* normal) const {
  if (profileSpan.dimension() == 0)
    return A_FAIL(ERR_SINGULAR, 5, "Profile curves are \"copunctual\" in createMultiSectionSimpleSweptBlendSurface.");
  if (profileSpan.dimension() == 2) {
    *normal = profileSpan[2];
    return checkIsAcross(pathSpan, *normal);
  }
  if (m_options && !m_options->getAllowColinearProfilesInCreateMultiSectionSimpleSweptBlendSurface())
    return A_FAIL(ERR_SINGULAR, 5, "Profile curves are colinear in createMultiSectionSimpleSweptBlendSurface.");
  if (pathSpan.dimension() == 1)
    return A_FAIL(ERR_SINGULAR, 5,
                  "Profile curves are colinear and the path curve is linear; the swept blend surface would be "
                  "singular.");
  *normal = pathSpan[2];
  return checkIsAcross(profileSpan, *normal);
}

}

Err createMultiSectionSimpleSweptBlendSurface(GCurve const* path, double const*, Arr<double> const& sectionParams,
                                              Arr<GCurve const*> const& profiles,
                                              MultiSectionSweptBlendSurfApproximator const* approximator,
                                              Transport const* transport, TessEpsCntrl const* tols, bool setEnvelope,
                                              CreateSweptSolidOptions const* options, Owner<Surface>* result,
                                              bool* flipOrient, bool* paramsAreKnown, TrfUV* paramMap) {
  resetOutputs(result, flipOrient, paramsAreKnown, paramMap);
  if (!path || !path->isBound() || !approximator || !approximator->isConstructed() || !transport || !tols || !result ||
      (paramMap && !paramsAreKnown) || profiles.size() < 2 || sectionParams.size() != profiles.size() ||
      std::find(profiles.begin(), profiles.end(), nullptr) != profiles.end())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createMultiSectionSimpleSweptBlendSurface.");
  bool isParallel = false;
  if (transport->isParallel(path, &isParallel)) return ERR_FAILURE;
  if (!isParallel) return ERR_NOT_APPLICABLE;

  int const pathType = path->curveType();
  if (pathType == GCT_LINE && profiles.front()->isDegenerate(DOUBLE_EPS) && profiles.back()->isDegenerate(DOUBLE_EPS))
    return ERR_NOT_APPLICABLE;
  MultiSectionBlend const blend{*path,       sectionParams,         profiles, *approximator, *transport, *tols,
                                setEnvelope, flipOrient != nullptr, options};
  SimpleSurface surface;
  Err err = ERR_NOT_APPLICABLE;
  if (pathType == GCT_LINE) err = blend.makeRuled(/*wantsParams=*/paramsAreKnown != nullptr, &surface);
  if (pathType == GCT_ARC) err = blend.makeRevolved(&surface);
  if (err == ERR_NOT_APPLICABLE) {
    surface = SimpleSurface();
    err = blend.makePlanar(&surface);
  }
  if (!err) surface.handOver(result, flipOrient, paramsAreKnown, paramMap);
  return err;
}

namespace {

class TwoProfileBlend {
 public:
  GCurve const& m_path;
  GCurve const& m_start;
  GCurve const& m_end;
  SweptBlendSurfApproximator const& m_approximator;
  Transport const& m_transport;
  TessEpsCntrl const& m_tols;
  bool m_setEnvelope;
  bool m_wantsFlip;

  Err makeRuled(SimpleSurface* out) const;
  Err makeRevolved(SimpleSurface* out) const;  // ERR_NOT_APPLICABLE: it may still be a plane
  Err makePlanar(SimpleSurface* out) const;
};

Err TwoProfileBlend::makeRuled(SimpleSurface* out) const {
  Err const err = makeRuledSurface(m_start, m_end, m_setEnvelope, out);
  if (err == ERR_SINGULAR)
    return A_FAIL(ERR_SINGULAR, 5, "Cannot create a ruled surface: a singular surface would result.");
  if (err) return A_FAIL(ERR_FAILURE, 5, "Cannot create a ruled surface.");
  double range[2];
  m_path.getEndParams(range);
  out->m_paramsAreKnown &= std::abs(range[1] - range[0]) > DOUBLE_EPS;
  if (out->m_paramsAreKnown) mapFromPathParams(range[0], range[1], &out->m_paramMap);
  return ERR_SUCCESS;
}

Err TwoProfileBlend::makeRevolved(SimpleSurface* out) const {
  if (!m_path.isKindOf(GArc::s_GetARunTimeClass()))
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency between curveType() and downcast().");
  double range[2];
  m_path.getEndParams(range);
  Trf trf;
  if (Err const err = m_transport.getCurveTransportTrf(&m_path, range[0], range[1], &trf, nullptr)) return err;
  bool mapIsValid = false;
  TrfParam toStart;
  if (!curvesAreCoincident(&m_start, &m_end, &trf, &mapIsValid, &toStart, &m_tols) || !mapIsValid)
    return ERR_NOT_APPLICABLE;
  if (!(toStart.m_scale > DOUBLE_EPS))
    return A_FAIL(ERR_SINGULAR, 5, "Singular profile curve or oppositely oriented profile curves.");
  return makeRevolvedSurface(static_cast<GArc const&>(m_path), m_start, range, m_tols, m_setEnvelope, m_wantsFlip, out);
}

Err TwoProfileBlend::makePlanar(SimpleSurface* out) const {
  AffineSpan pathSpan, profileSpan;
  if (Err const err = findPathSpan(m_path, &pathSpan)) return err;
  GCurve const* const profiles[2] = {&m_start, &m_end};
  if (Err const err = combineSpans(profiles, m_tols.getVertexEps(), &profileSpan)) return err;
  if (profileSpan.dimension() < 2)
    return A_FAIL(ERR_SINGULAR, 5, "Profile curves are colinear or \"copunctual\" in createSimpleSweptBlendSurface.");
  XYZ const normal = profileSpan[2];
  if (Err const err = checkIsAcross(pathSpan, normal)) return err;
  double const start = m_approximator.m_InitVParamSet.front(), end = m_approximator.m_InitVParamSet.back();
  double const samples[3] = {start, (start + end) / 2, end};
  return makePlane(m_approximator, samples, profileSpan.origin(), normal, "createSimpleSweptBlendSurface", out);
}

}

Err createSimpleSweptBlendSurface(GCurve const* path, double const*, GCurve const* startProfile,
                                  GCurve const* endProfile, SweptBlendSurfApproximator const* approximator,
                                  Transport const* transport, TessEpsCntrl const* tols, bool setEnvelope,
                                  Owner<Surface>* result, bool* flipOrient, bool* paramsAreKnown, TrfUV* paramMap) {
  resetOutputs(result, flipOrient, paramsAreKnown, paramMap);
  if (!isBoundCurve(path) || !isBoundCurve(startProfile) || !isBoundCurve(endProfile) || !approximator ||
      !approximator->isConstructed() || !transport || !tols || !result || (paramMap && !paramsAreKnown))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createSimpleSweptBlendSurface.");
  bool isParallel = false;
  if (transport->isParallel(path, &isParallel)) return ERR_FAILURE;
  if (!isParallel) return ERR_NOT_APPLICABLE;

  TwoProfileBlend const blend{*path,      *startProfile, *endProfile, *approximator,
                              *transport, *tols,         setEnvelope, flipOrient != nullptr};
  int const pathType = path->curveType();
  SimpleSurface surface;
  Err err = ERR_NOT_APPLICABLE;
  if (pathType == GCT_LINE) err = blend.makeRuled(&surface);
  if (pathType == GCT_ARC) err = blend.makeRevolved(&surface);
  if (err == ERR_NOT_APPLICABLE) err = blend.makePlanar(&surface);
  if (!err) surface.handOver(result, flipOrient, paramsAreKnown, paramMap);
  return err;
}
