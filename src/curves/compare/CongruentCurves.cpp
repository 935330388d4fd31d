// Rigid motions, and reflections if allowed, that take one curve onto another.
#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/compare/CurveComparison.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

int getNumPieces(GCurve const& curve) {
  if (auto const* hermite = dynamic_cast<GHermiteSpline const*>(&curve)) return hermite->getNumParams() - 1;
  if (auto const* nurbs = dynamic_cast<GNurbSpline const*>(&curve))
    return nurbs->getKnots().size() - 2 * nurbs->getDegree() - 1;
  return 1;
}

// The place farthest from the line through the curve's ends tells how the curve is turned about that line.
double findPlaceBesideChord(GCurve const& curve, XYZ const ends[2], double* dist) {
  // The samples of a helix must not all lie whole turns away from its ends.
  constexpr double goldenSection = 0.618;
  int const numSamples = std::max(8, getNumPieces(curve));
  double normalizedParam = 0.5;
  *dist = 0;
  for (int i = 0; i < numSamples; ++i) {
    double const t = (i + goldenSection) / numSamples;
    double pnt[3];
    curve.evaluate(true, t, pnt);
    double const pntDist = linePntDist(pnt, ends[0], ends[1] - ends[0]);
    if (pntDist <= *dist) continue;
    *dist = pntDist;
    normalizedParam = t;
  }
  return normalizedParam;
}

// The one motion that takes the ends onto the other curve's and turns the curve as that is turned. A straight curve may be
// turned about itself at will. False: the other curve is straight where this one isn't.
bool findMotion(GCurve const& curve1, XYZ const ends1[2], GCurve const& curve2, XYZ const ends2[2], bool reversed,
                Trf* motion, XYZ* normal) {
  XYZ const along1 = ends1[1] - ends1[0], along2 = ends2[1] - ends2[0];
  double dist;
  double const place = findPlaceBesideChord(curve1, ends1, &dist);
  if (dist <= DOUBLE_EPS) {
    (void)motion->setToMinimalTransform(along1, along2, ends1[0], ends2[0]);
    return true;
  }
  XYZ beside1, beside2;
  curve1.evaluate(true, place, beside1);
  curve2.evaluate(true, reversed ? 1 - place : place, beside2);
  vecCross(along2, beside2 - ends2[0], *normal);
  return Trf::findRigidBodyTrf(ends1[0], along1, beside1 - ends1[0], ends2[0], along2, beside2 - ends2[0], motion);
}

}

Err curvesAreCongruent(GCurve const* curve1, GCurve const* curve2, bool allowReflection, TessEpsCntrl const& tolerances,
                       bool* congruent, Arr<CurveCongruenceInfo>* infos) {
  if (congruent) *congruent = false;
  if (infos) infos->clear();
  if (!curve1 || !curve2 || !congruent || !curve1->isBound() || !curve2->isBound())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for curvesAreCongruent");
  if (curve1->curveType() != curve2->curveType()) return ERR_SUCCESS;
  XYZ ends1[2], ends2[2];
  curve1->getEnds(ends1[0], ends1[1]);
  curve2->getEnds(ends2[0], ends2[1]);
  double const chord = vecDist(ends1[0], ends1[1]), eps = tolerances.getVertexEps();
  if (std::abs(vecDist(ends2[0], ends2[1]) - chord) > eps) return ERR_SUCCESS;
  if (chord <= eps) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Closed curve in curvesAreCongruent.");
  AffineSpan span;
  if (curve1->findAffineSpan(&span)) return ERR_FAILURE;

  auto const tryMotion = [&](Trf const& motion) {
    CurveCongruenceInfo info;
    info.m_trf = motion;
    if (!curvesAreCoincident(curve1, curve2, &motion, &info.m_mapValid, &info.m_paramMap, &tolerances)) return false;
    *congruent = true;
    if (infos) infos->append(info);
    return true;
  };
  for (bool const reversed : {false, true}) {
    Trf motion;
    XYZ normal;
    if (reversed) std::swap(ends2[0], ends2[1]);
    if (!findMotion(*curve1, ends1, *curve2, ends2, reversed, &motion, &normal)) continue;
    // The mirror image of a planar curve is a motion of it.
    if (tryMotion(motion) || !allowReflection || span.dimension() < 3) continue;
    Trf mirror;
    mirror.setMirrorTrf(ends2[0], normal);
    tryMotion(*Trf::concatTrf(mirror, motion, &motion));
  }
  return ERR_SUCCESS;
}
