// The simplest surface through two profiles.
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "RuledSurf";

namespace {

using GeomType = RuledSurf::RuledSurfGeomType;

struct Outputs {
  Err* err;
  GeomType* type;
  bool* flip;
  bool* isRuled;
  TrfUV* trf;

  void reset(Err initial) const {
    setErr(initial);
    setType(RuledSurf::RuledSurfBad);
    if (flip) *flip = false;
    if (isRuled) *isRuled = false;
    if (trf) trf->identity();
  }
  void setErr(Err value) const {
    if (err) *err = value;
  }
  void setType(GeomType value) const {
    if (type) *type = value;
  }
  Owner<Surface> failAsSingular() const {
    setErr(ERR_SINGULAR);
    setType(RuledSurf::RuledSurfSingular);
    return nullptr;
  }
};

bool isUsableProfile(GCurve const* curve, double const* point) { return point || (curve && curve->isBound()); }

void setUnitEnvelope(Surface* surface) { surface->updateEnvelopeForEnv(Envelope(UV(0, 0), UV(1, 1))); }

}

Owner<Surface> createRuledSurf(GCurve const* curve1, GCurve const* curve2, double const* point1, double const* point2,
                               bool envelope, Err* err, RuledSurf::RuledSurfGeomType* type, bool* flip, bool* isRuled,
                               TrfUV* trf) {
  Outputs const outputs{err, type, flip, isRuled, trf};
  outputs.reset(ERR_BAD_ARGUMENTS);
  if ((!curve1 && !curve2) || !isUsableProfile(curve1, point1) || !isUsableProfile(curve2, point2) || (trf && !isRuled))
    return A_FAIL(nullptr, 8, "Invalid input for createRuledSurf.");
  outputs.setErr(ERR_FAILURE);
  Owner<RuledSurf> ruled(new RuledSurf(curve1, point1, curve2, point2));
  if (envelope) setUnitEnvelope(ruled.get());
  Owner<Surface> result;
  GeomType const found = ruled->getSimplifiedSurface(&result, envelope);
  if (!result) {
    // A simple kind without its surface has no area either.
    if (found != RuledSurf::RuledSurfOther) {
      A_WARN(8, "Invalid RuledSurfGeomType.");
      return found == RuledSurf::RuledSurfBad ? nullptr : outputs.failAsSingular();
    }
    if (isRuled) *isRuled = true;
    result = std::move(ruled);
  }
  outputs.setErr(ERR_SUCCESS);
  outputs.setType(found);
  return result;
}

Owner<Surface> createExtrudedRuledSurf(GCurve const* curve, double const* dir, double startDist, double endDist) {
  if (!curve || !dir || !(std::abs(endDist - startDist) > DOUBLE_EPS))
    return A_FAIL(nullptr, 5, "Invalid input for createExtrudedRuledSurf.");
  double unitDir[3];
  if (vecUnit(dir, unitDir))
    return A_FAIL(nullptr, 5, "Invalid input for createExtrudedRuledSurf:vecShift is zero length.");
  Owner<GCurve> profiles[2];
  for (int i = 0; i < 2; ++i) {
    double shift[3];
    vecScale(unitDir, i == 0 ? startDist : endDist, shift);
    profiles[i] = curve->copy();
    if (profiles[i] && !profiles[i]->move(shift)) continue;
    A_WARN(5, "Cannot create profile curve(s) from the input curve.");
    return nullptr;
  }
  return createRuledSurf(profiles[0].get(), profiles[1].get(), nullptr, nullptr, /*envelope=*/false);
}

Owner<Surface> RuledSurf::create_(GCurve const* curve1, GCurve const* curve2) {
  Err err = ERR_SUCCESS;
  Owner<Surface> result = createRuledSurf_DEPRECATED(curve1, curve2, nullptr, nullptr, /*envelope=*/false, &err);
  if (err) return nullptr;
  return result;
}

Owner<Surface> RuledSurf::create_(GCurve const* curve, XYZ const& point) {
  Err err = ERR_SUCCESS;
  Owner<Surface> result = createRuledSurf_DEPRECATED(curve, nullptr, nullptr, point, /*envelope=*/false, &err);
  if (err) return nullptr;
  return result;
}

namespace {

// A profile as the older constructions see it: by its start, and for an arc also by centre and radius.
struct Profile {
  GArc const* arc = nullptr;
  XYZ start, tangent, centre;
  double radius = 0;

  Profile(RuledSurf const& surface, int index) {
    GCurve const* const curve = surface.getProfileCurve(index);
    if (curve && curve->isKindOf(GArc::s_GetARunTimeClass())) {
      arc = static_cast<GArc const*>(curve);
      arc->evaluate(true, 0, start, nullptr, nullptr, tangent);
      centre = XYZ(arc->getCenter());
      radius = arc->getRadius();
    } else if (!curve) {
      (void)surface.getProfilePoint(index, start);
      centre = start;
    }
  }
};

Owner<Surface> makePlane(RuledSurf const& surface, Outputs const& outputs) {
  XYZ middles[2], tangent, normal, yVec;
  for (int i = 0; i < 2; ++i) {
    if (GCurve const* curve = surface.getProfileCurve(i))
      curve->evaluate(true, 0.5, middles[i], nullptr, nullptr, tangent);
    else
      (void)surface.getProfilePoint(i, middles[i]);
  }
  XYZ ruling = middles[1] - middles[0];
  if (ruling.unit() || tangent.unit() || vecCrossUnit(tangent, ruling, normal)) return outputs.failAsSingular();
  vecCross(normal, tangent, yVec);
  return Owner<Surface>(new Plane(tangent, yVec, normal, middles[0]));
}

// The first arc begins a quarter turn before or behind the frame's x.
Owner<Surface> makeCylinder(Profile const& first, Profile const& second, bool envelope, Outputs const& outputs) {
  XYZ axis = second.centre - first.centre, yVec;
  double const length = axis.length();
  if (axis.unit()) return outputs.failAsSingular();
  vecCross(axis, first.tangent, yVec);
  bool const isFlipped = vecDot(first.centre - first.start, yVec) < 0;
  if (outputs.flip) *outputs.flip = isFlipped;
  Owner<Surface> result(new CylSurf(first.tangent, yVec, axis, first.centre, first.radius));
  if (envelope) {
    double const sign = isFlipped ? -1 : 1, sweep = first.arc->getEndParam(1) - first.arc->getEndParam(0);
    result->updateEnvelopeForPnt(UV(-HALF_PI * sign, 0));
    result->updateEnvelopeForPnt(UV((sweep - HALF_PI) * sign, length));
  }
  return result;
}

Owner<Surface> makeCone(Profile const& first, Profile const& second, bool envelope, Outputs const& outputs) {
  bool const firstIsSmaller = first.radius < second.radius;
  Profile const &small = firstIsSmaller ? first : second, &large = firstIsSmaller ? second : first;
  XYZ axis = large.centre - small.centre;
  if (axis.unit()) {
    A_WARN(5, "Degenerate cone.");
    return outputs.failAsSingular();
  }
  GLine generator(small.start, large.start);
  if (small.arc) {
    GLine const axisLine(false, small.centre, axis);
    double param = 0;
    XYZ apex;
    if (lineXline(&generator, &axisLine, &param, nullptr)) return A_FAIL(nullptr, 5, "Cannot create cone.");
    generator.evaluate(false, param, apex);
    generator.setOrigin(apex);
  }
  Owner<ConeSurf> cone(new ConeSurf(&generator, axis));

  Profile const& round = first.arc ? first : second;
  XYZ D1[2], normal, outward;
  UV uv;
  if (cone->projectPntToSurf(round.start, uv)) return nullptr;
  cone->evaluate(uv, nullptr, reinterpret_cast<double(*)[3]>(D1), nullptr, normal);
  vecCross(round.tangent, second.start - first.start, outward);
  if (outputs.flip) *outputs.flip = vecDot(normal, outward) < 0;
  if (envelope) {
    // From the end at which the arc enters the cone's own sense of turning.
    XYZ x, y, apex, begin;
    cone->getVecs(x, y, nullptr, apex);
    round.arc->getEnd(vecDot(D1[0], round.tangent) < 0 ? 1 : 0, begin);
    XYZ const radial = begin - round.centre;
    double const u = std::atan2(vecDot(radial, y), vecDot(radial, x));
    double const sweep = round.arc->getEndParam(1) - round.arc->getEndParam(0);
    cone->updateEnvelopeForEnv(Envelope(UV(u, vecDist(apex, small.start)), UV(u + sweep, vecDist(apex, large.start))));
  }
  return cone;
}

}

Owner<Surface> createRuledSurf_DEPRECATED(GCurve const* curve1, GCurve const* curve2, double const* point1,
                                          double const* point2, bool envelope, Err* err,
                                          RuledSurf::RuledSurfGeomType* type, bool* flip, bool* isRuled, TrfUV* trf) {
  Outputs const outputs{err, type, flip, isRuled, trf};
  outputs.reset(ERR_FAILURE);
  if (!curve1 && !curve2) return nullptr;
  if (!isUsableProfile(curve1, point1) || !isUsableProfile(curve2, point2) || (trf && !isRuled))
    return A_FAIL(nullptr, 5, "Invalid input for createRuledSurf.");
  Owner<RuledSurf> ruled(new RuledSurf(curve1, point1, curve2, point2));
  GeomType const found = ruled->getGeomType();
  Profile const first(*ruled, 0), second(*ruled, 1);
  Owner<Surface> result;
  switch (found) {
    case RuledSurf::RuledSurfSingular:
      return outputs.failAsSingular();
    case RuledSurf::RuledSurfPlane:
      result = makePlane(*ruled, outputs);
      break;
    case RuledSurf::RuledSurfCylinder:
      result = makeCylinder(first, second, envelope, outputs);
      break;
    case RuledSurf::RuledSurfCone:
      result = makeCone(first, second, envelope, outputs);
      break;
    case RuledSurf::RuledSurfOther:
      if (envelope) setUnitEnvelope(ruled.get());
      if (isRuled) *isRuled = true;
      result = std::move(ruled);
      break;
    case RuledSurf::RuledSurfBad:
      break;
  }
  if (!result) return nullptr;
  outputs.setErr(ERR_SUCCESS);
  outputs.setType(found);
  return result;
}
