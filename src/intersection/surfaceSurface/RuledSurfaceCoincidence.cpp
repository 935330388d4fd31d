/*
 * Decides whether two ruled surfaces coincide in space: first by comparing their profiles in
 * pairs, then by sliding the profiles along a common ruling direction, and last by projecting
 * sample points. Each test clears the caller's flags through Outputs, passes deviations to a
 * SurfaceComparison, which also keeps track of exactness, and writes its results at the end.
 * ERR_SUCCESS is a final answer, whether yes or no, while ERR_NOT_APPLICABLE leaves the question
 * to another test. Maps lead from the second surface's parameters to the first's, and along the
 * profiles these are normalised parameters.
 */
#include "intersection/surfaceSurface/RuledSurfaceCoincidence.h"

#include <cmath>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveSpans.h"
#include "curves/compare/CurveComparison.h"
#include "intersection/DifferentialGeometry.h"
#include "intersection/surfaceSurface/SurfaceComparison.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SurfaceUtil";

// With t1 = scale * t2 + shift and t = start + extent * n on each curve, solving for n1 gives the
// new scale and shift. For ranges 0 to 2 and 0 to 4, scale -0.5 and shift 2, the scale becomes
// -0.5 * 4 / 2 = -1 and the shift (2 - 0) / 2 = 1, so that n1 = 1 - n2.
Err normalizeTrfParam(GCurve const* pCurve1, GCurve const* pCurve2, TrfParam const& trfParam, TrfParam* pNormalized) {
  TrfParam const given = trfParam;
  // A separate output is reset even when the arguments are then refused; one that is also the
  // input keeps its value on failure.
  if (pNormalized && pNormalized != &trfParam) *pNormalized = TrfParam();
  if (!pCurve1 || !pCurve2 || !pNormalized || !pCurve1->isBound() || !pCurve2->isBound())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for normalizeTrfParam.");
  double range1[2], range2[2];
  pCurve1->getEndParams(range1);
  pCurve2->getEndParams(range2);
  double const extent1 = range1[1] - range1[0], extent2 = range2[1] - range2[0];
  // Written as a negation so that an extent that is not a number is refused too, along with empty
  // and reversed ranges.
  if (!(extent1 > DOUBLE_EPS && extent2 > DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Degenerate curve passed to normalizeTrfParam.");
  pNormalized->setVectors(given.m_scale * extent2 / extent1, (given.transformPoint(range2[0]) - range1[0]) / extent1);
  return ERR_SUCCESS;
}

namespace {

// The caller's output pointers, of which only coincident is required. The first two tests call
// reset, then setCoincident once the surfaces match, and setMap only if wantMap says that the map
// or the orientation is needed.
struct Outputs {
  bool* foundMap;
  TrfUV* map;
  bool* orientationsAgree;
  bool* coincident;
  bool* exactlyCoincident;

  // False for unusable arguments.
  bool reset(RuledSurf const* ruled1, RuledSurf const* ruled2) const {
    // The flags are cleared before the arguments are judged, so a refusal leaves no old value
    // behind.
    for (bool* flag : {foundMap, orientationsAgree, coincident, exactlyCoincident})
      if (flag) *flag = false;
    // A map is accepted only together with foundMap, for without it the caller couldn't tell
    // whether the map was written.
    return ruled1 && ruled2 && coincident && (!map || foundMap);
  }

  void setCoincident(bool isExact) const {
    *coincident = true;
    if (foundMap) *foundMap = true;
    if (exactlyCoincident) *exactlyCoincident = isExact;
  }

  bool wantMap() const { return map || orientationsAgree; }
  Err setMap(TrfUV const& found, SurfaceComparison const& comparison) const {
    if (map) *map = found;
    if (!orientationsAgree) return ERR_SUCCESS;
    // The sign tells whether the map keeps or reverses the sense of the parameter axes, and so of
    // the normal; differing orientation flags turn the answer round once more. Near 0 the sign
    // means nothing, hence the failure.
    double const determinant = found.determinant();
    if (std::abs(determinant) <= DOUBLE_EPS)
      return A_FAIL(ERR_FAILURE, 5, "Singular parameter transformation for ruled surfaces.");
    *orientationsAgree = (determinant > 0) != comparison.flagsDiffer();
    return ERR_SUCCESS;
  }
};

SurfaceComparison makeComparison(RuledSurf const& ruled1, RuledSurf const& ruled2, Trf const* trf,
                                 TessEpsCntrl const* tols) {
  // No output pointers are handed over, since Outputs writes the results. The comparison serves
  // for tolerance, exactness and orientation flags.
  return SurfaceComparison(ruled1, ruled2, trf, tols, nullptr, nullptr, nullptr);
}

// Curves may run in opposite senses: the map tells. It is one of normalised parameters.
Err compareProfiles(GCurve const& curve1, GCurve const& curve2, SurfaceComparison* comparison, bool* coincide,
                    TrfParam* map) {
  // Coincidence without a valid map counts as none, because the callers have to check the maps of
  // both profiles against each other.
  bool mapIsValid = false, isExact = false;
  *coincide =
      curvesAreCoincident(&curve1, &curve2, nullptr, &mapIsValid, map, comparison->getTols(), &isExact) && mapIsValid;
  if (!*coincide) return ERR_SUCCESS;
  comparison->noteExactness(isExact);
  return normalizeTrfParam(&curve1, &curve2, *map, map) ? ERR_FAILURE : ERR_SUCCESS;
}

int getProfileKind(RuledSurf const& ruled, int index) {
  GCurve const* const curve = ruled.getProfileCurve(index);
  return curve ? curve->curveType() : 0;
}

// Compares both profiles of the first surface with those of the second, in their order or exchanged. The map is that of
// the parameters along the profiles.
Err comparePairs(RuledSurf const& ruled1, RuledSurf const& ruled2, bool exchanged, SurfaceComparison* comparison,
                 bool* coincide, TrfParam* map) {
  // A point leaves its map at the default, so the result is taken from the other profile. Two
  // curves must give the same map, since a ruling joins equal normalised parameters: with n1 = n2
  // on one profile and n1 = 1 - n2 on the other, the profiles coincide but the rulings between
  // them don't.
  TrfParam maps[2];
  for (int i = 0; i < 2; ++i) {
    int const partner = exchanged ? 1 - i : i;
    GCurve const *curve1 = ruled1.getProfileCurve(i), *const curve2 = ruled2.getProfileCurve(partner);
    *coincide = !curve1 == !curve2;
    if (!*coincide) return ERR_SUCCESS;
    if (curve1) {
      Owner<GCurve> moved;
      if (comparison->getTrf()) {
        // The profile belongs to a constant surface, so a copy is transformed; its owner has to
        // outlive the comparison below.
        moved = curve1->copy();
        if (moved->transform(*comparison->getTrf())) return ERR_FAILURE;
        curve1 = moved.get();
      }
      if (Err const err = compareProfiles(*curve1, *curve2, comparison, coincide, &maps[i])) return err;
    } else {
      double pnt1[3], pnt2[3];
      if (ruled1.getProfilePoint(i, pnt1) || ruled2.getProfilePoint(partner, pnt2))
        return A_FAIL(ERR_FAILURE, 5, "RuledSurf::getProfilePoint failed in ruledSurfsAreCoincWithCoincEnds.");
      if (comparison->getTrf()) comparison->getTrf()->transformPoint(pnt1);
      *coincide = comparison->accepts(vecDist(pnt1, pnt2));
    }
    if (!*coincide) return ERR_SUCCESS;
  }
  *map = maps[ruled1.isPoint(0) ? 1 : 0];
  *coincide = ruled1.isPoint(0) || ruled1.isPoint(1) || trfParamsAreAlmostEqual(maps[0], maps[1]);
  return ERR_SUCCESS;
}

}

Err ruledSurfsAreCoincWithCoincEnds(RuledSurf const* pRuled1, RuledSurf const* pRuled2, Trf const* pTrf,
                                    bool* pFoundTransform, TrfUV* pTrfUV2ToUV1, bool* pOrientationsAgree,
                                    TessEpsCntrl const* pTessEps, bool* pCoincident, bool* pExactlyCoincident) {
  Outputs const outputs{pFoundTransform, pTrfUV2ToUV1, pOrientationsAgree, pCoincident, pExactlyCoincident};
  if (!outputs.reset(pRuled1, pRuled2))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for ruledSurfsAreCoincWithCoincEnds.");

  for (bool const exchanged : {false, true}) {
    // Differing kinds of curve rule a pairing out before any profile is copied or compared.
    if (getProfileKind(*pRuled1, 0) != getProfileKind(*pRuled2, exchanged ? 1 : 0) ||
        getProfileKind(*pRuled1, 1) != getProfileKind(*pRuled2, exchanged ? 0 : 1))
      continue;
    // Each pairing gets a fresh comparison, so that deviations noted in a failed first pairing
    // don't spoil the exactness of the second.
    SurfaceComparison comparison = makeComparison(*pRuled1, *pRuled2, pTrf, pTessEps);
    bool coincide = false;
    TrfParam along;
    if (Err const err = comparePairs(*pRuled1, *pRuled2, exchanged, &comparison, &coincide, &along)) return err;
    if (!coincide) continue;
    outputs.setCoincident(comparison.isExact());
    if (!outputs.wantMap()) return ERR_SUCCESS;
    TrfUV map;
    // Across the profiles the parameter stays as it is, or becomes 1 - v when they are exchanged.
    // With scale -1, shift 1 and an exchange, (0.25, 0) goes to (0.75, 1), and the determinant is
    // (-1) * (-1) = 1: two reversals keep the orientation.
    map.setVectors(UV(along.m_scale, 0), UV(0, exchanged ? -1 : 1), UV(along.m_shift, exchanged ? 1 : 0));
    return outputs.setMap(map, comparison);
  }
  // Not a no: the surfaces may still coincide with profiles that lie elsewhere on them.
  return ERR_NOT_APPLICABLE;
}

namespace {

// The first surface as it lies when moved; the owner keeps it. Null: it can't be moved.
RuledSurf const* moveSurface(RuledSurf const* ruled, Trf const* trf, Owner<RuledSurf>* moved) {
  if (!trf) return ruled;
  *moved = ruled->copy(true);
  return (*moved)->transform(*trf) ? nullptr : moved->get();
}

// Gives a point by which to measure a profile's height. Any point of the curve would do, because
// the height is the same all over a profile that lies flat across the rulings.
void getStart(GCurve const& curve, double* pnt) {
  if (curve.isBound())
    curve.getEnd(0, pnt);
  else
    curve.evaluate(false, 0, pnt);
}

}

Err ruledSurfsAreCoincWithParallelRulings(RuledSurf const* pRuled1, RuledSurf const* pRuled2, Trf const* pTrf,
                                          bool* pFoundTransform, TrfUV* pTrfUV2ToUV1, bool* pOrientationsAgree,
                                          TessEpsCntrl const* pTessEps, bool* pCoincident, bool* pExactlyCoincident) {
  Outputs const outputs{pFoundTransform, pTrfUV2ToUV1, pOrientationsAgree, pCoincident, pExactlyCoincident};
  if (!outputs.reset(pRuled1, pRuled2))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for ruledSurfsAreCoincWithParallelRulings.");
  // The comparison gets the original surface and pTrf, so that a mirror counts in the orientation
  // flags. The geometry below uses the moved copy, and compareProfiles doesn't apply pTrf again.
  SurfaceComparison comparison = makeComparison(*pRuled1, *pRuled2, pTrf, pTessEps);
  Owner<RuledSurf> moved;
  RuledSurf const* const surfaces[2] = {moveSurface(pRuled1, pTrf, &moved), pRuled2};
  if (!surfaces[0]) return ERR_FAILURE;

  bool areParallel[2];
  double dirs[2][3];
  for (int i = 0; i < 2; ++i)
    if (surfaces[i]->rulingsAreParallel(&areParallel[i], dirs[i]))
      return A_FAIL(ERR_FAILURE, 5, "rulingsAreParallel failed in ruledSurfsAreCoincWithParallelRulings.");
  int const sense = areParallel[0] && areParallel[1] ? comparison.compareDirections(dirs[0], dirs[1]) : 0;
  if (!sense) return ERR_NOT_APPLICABLE;

  // Each profile lies in a plane across the rulings, at some height above the first one.
  GCurve const* profiles[2][2];
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k < 2; ++k) {
      profiles[i][k] = surfaces[i]->getProfileCurve(k);
      if (!profiles[i][k])
        return A_FAIL(ERR_FAILURE, 5, "Null generating curve in ruledSurfsAreCoincWithParallelRulings.");
    }
  XYZ bottom;
  getStart(*profiles[0][0], bottom);
  double heights[2][2];
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k < 2; ++k) {
      XYZ start;
      getStart(*profiles[i][k], start);
      // Heights are signed and count from the start of the first surface's first profile, so
      // heights[0][0] is 0. Sliding by direction times height in getSection relies on dirs[0]
      // having unit length.
      heights[i][k] = vecDot(start - bottom, dirs[0]);
      bool isFlat = false;
      if (curveLiesInPlane(profiles[i][k], Plane(dirs[0], start), &isFlat))
        return A_FAIL(ERR_FAILURE, 5, "curveLiesInPlane failed in ruledSurfsAreCoincWithParallelRulings.");
      // ERR_SUCCESS with the flag still false is a final no, here and in the returns below.
      if (!isFlat) return ERR_SUCCESS;
    }

  auto const getSection = [&](int i, int k) {
    Owner<GCurve> section = profiles[i][k]->copy();
    (void)section->move(XYZ(dirs[0]) * -heights[i][k]);
    return section;
  };
  TrfParam maps[2];
  for (int k = 0; k < 2; ++k) {
    bool coincide = false;
    // When the rulings run in opposite directions, the second surface's profiles are taken in
    // reverse order.
    Owner<GCurve> const section1 = getSection(0, k), section2 = getSection(1, sense > 0 ? k : 1 - k);
    if (Err const err = compareProfiles(*section1, *section2, &comparison, &coincide, &maps[k])) return err;
    if (!coincide) return ERR_SUCCESS;
  }
  if (!trfParamsAreAlmostEqual(maps[0], maps[1])) return ERR_SUCCESS;

  outputs.setCoincident(comparison.isExact());
  if (!outputs.wantMap()) return ERR_SUCCESS;
  // The profiles may lie at different heights on the two surfaces; the map accounts for it. If the
  // first surface reaches from 0 to 2 and the second from 1 to 5, the scale is (5 - 1) / 2 = 2 and
  // the shift (1 - 0) / 2 = 0.5, so v = 0 goes to 0.5 and v = 1 to 2.5. The height may be negative
  // but not 0, as it is the divisor.
  double const height = heights[0][1] - heights[0][0];
  if (std::abs(height) <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Degenerate ruled surface?");
  TrfUV map;
  map.setVectors(UV(maps[0].m_scale, 0), UV(0, (heights[1][1] - heights[1][0]) / height),
                 UV(maps[0].m_shift, (heights[1][0] - heights[0][0]) / height));
  return outputs.setMap(map, comparison);
}

namespace {

bool hasOnlyStraightProfiles(RuledSurf const& ruled) {
  for (int i = 0; i < 2; ++i)
    if (int const kind = getProfileKind(ruled, i); kind != 0 && kind != GCT_LINE) return false;
  return true;
}

// Places on the second surface with their feet on the first.
struct Sample {
  UV on2, on1;
};

// The affine map through three corners, if the other samples follow it. Gaps are lengths in space.
Err findMap(RuledSurf const& ruled2, Sample const (&samples)[6], SurfaceComparison* comparison, bool* found,
            TrfUV* map) {
  UV centre(0.5, 0.5);
  // If no centre can be had, the middle of the unit square takes its place.
  if (ruled2.getCenterOfEnvelope(centre)) centre = UV(0.5, 0.5);
  double metric[2][2];
  if (computeFundamentalForms(&ruled2, centre, metric, nullptr))
    return A_FAIL(ERR_FAILURE, 5, "computeFundamentalForms failed in ruledSurfsAreCoincGeometrically.");
  // Comparing for equality works because the corners asked for are written with the same constants
  // as in the sample table. A corner missing from that table would silently yield a default UV.
  auto const getFoot = [&](UV const& on2) {
    for (Sample const& sample : samples)
      if (sample.on2 == on2) return sample.on1;
    return UV();
  };
  UV const origin = getFoot(UV(0, 0));
  map->setVectors(getFoot(UV(1, 0)) - origin, getFoot(UV(0, 1)) - origin, origin);
  *found = true;
  // Three corners define the map, so it is (1, 1), (0, 0.5) and (1, 0.5) that show whether it is
  // affine. With feet (0, 0), (2, 0) and (0, 1), the corner (1, 1) has to have its foot near (2,
  // 1).
  for (Sample const& sample : samples) {
    UV image = sample.on2;
    *found = *found && !map->transformPoint(image) && comparison->accepts(vecDist2d(image, sample.on1, metric));
  }
  return ERR_SUCCESS;
}

}

Err ruledSurfsAreCoincGeometrically(RuledSurf const* pRuled1, RuledSurf const* pRuled2, Trf const* pTrf,
                                    bool* pFoundTransform, TrfUV* pTrfUV2ToUV1, bool* pOrientationsAgree,
                                    TessEpsCntrl const* pTessEps, bool* pCoincident, bool* pExactlyCoincident) {
  Outputs const outputs{pFoundTransform, pTrfUV2ToUV1, pOrientationsAgree, pCoincident, pExactlyCoincident};
  if (!outputs.reset(pRuled1, pRuled2))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for ruledSurfsAreCoincGeometrically.");
  // Without given tolerances this test takes the default ones, where the others fall back on
  // DOUBLE_EPS. The comparison keeps the pointer, so the object must live as long.
  TessEpsCntrl const defaults;
  SurfaceComparison comparison = makeComparison(*pRuled1, *pRuled2, pTrf, pTessEps ? pTessEps : &defaults);
  Owner<RuledSurf> moved;
  RuledSurf const* const ruled1 = moveSurface(pRuled1, pTrf, &moved);
  if (!ruled1) return ERR_FAILURE;
  if (!hasOnlyStraightProfiles(*ruled1) || !hasOnlyStraightProfiles(*pRuled2)) return ERR_SUCCESS;

  // Orientation is read from the normals at the samples instead of from a map, since the surfaces
  // can coincide without an affine map. A sample whose normals give no clear sign counts for
  // neither side.
  bool someAgree = false, someOppose = false;
  Sample samples[6] = {{{0, 0.5}, {}}, {{1, 0.5}, {}}, {{0, 1}, {}}, {{1, 1}, {}}, {{0, 0}, {}}, {{1, 0}, {}}};
  for (Sample& sample : samples) {
    double pnt[3], normal1[3], normal2[3], dist = 0;
    pRuled2->evaluate(sample.on2, pnt, nullptr, nullptr, pOrientationsAgree ? normal2 : nullptr);
    Err const err = ruled1->projectPntToSurf(pnt, sample.on1, &dist);
    // A singular projection is still usable as long as its distance is within tolerance.
    if ((err && err != ERR_SINGULAR) || !comparison.accepts(dist)) return ERR_SUCCESS;
    if (!pOrientationsAgree) continue;
    ruled1->evaluate(sample.on1, nullptr, nullptr, nullptr, normal1);
    double const cosine = vecDot(normal1, normal2);
    someAgree = someAgree || cosine > DOUBLE_EPS;
    someOppose = someOppose || cosine < -DOUBLE_EPS;
  }
  *pCoincident = true;
  if (pOrientationsAgree) {
    if (someAgree && someOppose) return A_FAIL(ERR_FAILURE, 5, "Coincident ruled surfaces have varying orientations.");
    if (!someAgree && !someOppose)
      return A_FAIL(ERR_FAILURE, 5,
                    "Geometric coincident check for ruled surfaces encounted nothing but singular points.");
    *pOrientationsAgree = someAgree;
  }
  if (pFoundTransform) {
    TrfUV map;
    if (Err const err = findMap(*pRuled2, samples, &comparison, pFoundTransform, &map)) return err;
    if (*pFoundTransform && pTrfUV2ToUV1) *pTrfUV2ToUV1 = map;
  }
  // Read last, because findMap adds its own deviations to the exactness.
  if (pExactlyCoincident) *pExactlyCoincident = comparison.isExact();
  return ERR_SUCCESS;
}
