/*
 * Builds the map that carries sections of a straight guide line to a bending curve, and evaluates
 * it. The constructor copies and checks the inputs, records both parameter ranges and makes the
 * transport; the queries rest on these. A query for a point projects it onto the guide line, turns
 * the line's parameter into one of the curve and joins the three transforms of that section. The
 * derivative also takes in how the section moves as the point goes along the line. The extended
 * range and the affine span of the curve are found on demand and kept.
 */
#include "solids/bending/GeometryBender.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "solids/transports/TransportFactory.h"

static char const A_SOURCE[] = "GeometryBending";

A_CLASS(GeometryBender,
        ADDTable{8,
                 1,
                 {A_FIELD(GeometryBender, m_guideLineBounds), A_FIELD(GeometryBender, m_bendingCurveBounds),
                  A_FIELD(GeometryBender, m_trfAtStart), A_FIELD(GeometryBender, m_tessEpsCntrl),
                  A_FIELD(GeometryBender, m_constructedOk), A_FIELD(GeometryBender, m_guideLine),
                  A_FIELD(GeometryBender, m_oBendingCurve), A_FIELD(GeometryBender, m_oTransporter)}})

// Construction

GeometryBender::GeometryBender(GLine const& guideLine, GCurve const& bendingCurve, Trf const& trfAtStart,
                               TessEpsCntrl const& tols, Err* err)
    : m_trfAtStart(trfAtStart), m_tessEpsCntrl(tols), m_guideLine(guideLine), m_oBendingCurve(bendingCurve.copy()) {
  // Starts as a failure, so a curve that couldn't be copied leaves the bender unusable. The
  // transport is made only once the inputs have passed.
  Err result = ERR_FAILURE;
  if (!m_oBendingCurve) {
    A_WARN(8, "GeometryBender constructor could not copy input bending curve.");
  } else {
    result = checkInputs(tols.getVertexEps());
  }
  if (!result && getTransport(TRANSPORT_FRENET, tols, m_oTransporter))
    result = A_FAIL(ERR_FAILURE, 5, "Cannot construct Transport object for GeometryBender.");
  m_constructedOk = !result;
  if (err) *err = result;
}

Err GeometryBender::checkInputs(double eps) {
  GCurve const& curve = *m_oBendingCurve;
  if (!m_guideLine.isBound() || !curve.isBound())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for GeometryBender constructor.");
  // This also keeps the line's parameter range from vanishing, by which
  // lineParamToBendingCurveParam divides.
  if (m_guideLine.isDegenerate(eps) || curve.isDegenerate(eps))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for GeometryBender constructor (degenerate curve).");
  m_guideLine.getEndParams(m_guideLineBounds);
  curve.getEndParams(m_bendingCurveBounds);

  bool mirrors = false;
  double scale = 0;
  // Sections must stay rigid: a mirroring or a scale of 2 would go on into every bent point.
  if (!m_trfAtStart.isConformal(&mirrors, &scale) || mirrors || !almostEqual(scale, 1.0))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid trfAtStart input for GeometryBender constructor.");

  XYZ lineStart, lineDir, curveStart, curveDir, curveEnd;
  m_guideLine.evaluate(/*normalized=*/true, 0, lineStart, nullptr, nullptr, lineDir);
  curve.evaluate(/*normalized=*/true, 0, curveStart, nullptr, nullptr, curveDir);
  curve.evaluate(/*normalized=*/true, 1, curveEnd);
  if (vecDist(curveStart, curveEnd) < eps)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for GeometryBender constructor (closed bending curve).");

  m_trfAtStart.transformPoint(lineStart);
  m_trfAtStart.transformVector(lineDir);
  // The result must be 1, not just nonzero: the line has to set out along the curve, not against
  // it.
  if (vecDist(lineStart, curveStart) > eps || vecsAreParallel(lineDir, curveDir) != 1)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input trfAtStart is inaccurate.");
  return ERR_SUCCESS;
}

Transport const* GeometryBender::getTransporter() const {
  if (!constructedOk()) return A_FAIL(nullptr, 5, "Invalid GeometryBender.");
  return m_oTransporter.get();
}

// Sections

Err GeometryBender::lineParamToBendingCurveParam(double lineParam, double* curveParam, double* dCurveParam) const {
  // Cleared before the checks, so that a failed call leaves zeros and not old values.
  if (curveParam) *curveParam = 0;
  if (dCurveParam) *dCurveParam = 0;
  if (!constructedOk() || !curveParam)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for GeometryBender::lineParamToBendingCurveParam.");
  *curveParam = m_oBendingCurve->rawParam(m_guideLine.normalizeParam(lineParam));
  if (!dCurveParam) return ERR_SUCCESS;
  // Both ranges are matched linearly. With a line range of 0 to 10 and a curve range of 2 to 7,
  // the line's 4 is a share of 0.4 and gives 4 on the curve, and the ratio is 5 / 10 = 0.5.
  double const scale =
      (m_bendingCurveBounds[1] - m_bendingCurveBounds[0]) / (m_guideLineBounds[1] - m_guideLineBounds[0]);
  if (scale < 0) return A_FAIL(ERR_FAILURE, 5, "Inverted curve domain?");
  *dCurveParam = scale;
  return ERR_SUCCESS;
}

Err GeometryBender::getSectionTrfComponents(double lineParam, double* curveParam, Trf* lineTrf, Trf* transportTrf,
                                            double* paramScale, Trf* lineTrfDeriv, Trf* transportTrfDeriv) const {
  if (lineTrf) lineTrf->identity();
  if (transportTrf) transportTrf->identity();
  if (lineTrfDeriv) lineTrfDeriv->setToZero();
  if (transportTrfDeriv) transportTrfDeriv->setToZero();
  if (!constructedOk())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for GeometryBender::getSectionTrfComponents.");

  double t = 0;
  if (lineParamToBendingCurveParam(lineParam, &t, paramScale)) return ERR_FAILURE;
  if (curveParam) *curveParam = t;
  // Brings the section back to the line's start: on a line along x that begins at 0, the parameter
  // 4 gives a shift by -4 in x.
  if (lineTrf) {
    XYZ start, here;
    m_guideLine.evaluate(/*normalized=*/false, m_guideLineBounds[0], start);
    m_guideLine.evaluate(/*normalized=*/false, lineParam, here);
    lineTrf->setToTranslation(start - here);
  }
  // The shift goes back by the line's vector for each unit of the parameter. The linear part stays
  // zero, since this step turns nothing.
  if (lineTrfDeriv) vecScale(m_guideLine.getVec(), -1, lineTrfDeriv->t);
  if ((transportTrf || transportTrfDeriv) &&
      m_oTransporter->getCurveTransportTrf(m_oBendingCurve.get(), m_bendingCurveBounds[0], t, transportTrf,
                                           transportTrfDeriv))
    return ERR_FAILURE;
  return ERR_SUCCESS;
}

Trf GeometryBender::getSectionTrfFromComponents(Trf const& lineTrf, Trf const& transportTrf) const {
  Trf section;
  // The right-hand transform acts first, so a point goes through lineTrf, m_trfAtStart and
  // transportTrf in this order. Swapping the factors would turn the section about the wrong place.
  Trf::concatTrf(m_trfAtStart, lineTrf, &section);
  Trf::concatTrf(transportTrf, section, &section);
  return section;
}

Err GeometryBender::getSectionTrfAtLineParam(double lineParam, Trf* sectionTrf) const {
  if (sectionTrf) sectionTrf->identity();
  if (!constructedOk() || !sectionTrf)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for GeometryBender::getSectionTrfAtLineParam.");
  Trf lineTrf, transportTrf;
  if (getSectionTrfComponents(lineParam, /*curveParam=*/nullptr, &lineTrf, &transportTrf)) return ERR_FAILURE;
  *sectionTrf = getSectionTrfFromComponents(lineTrf, transportTrf);
  return ERR_SUCCESS;
}

Err GeometryBender::getSectionTrfAtPnt(double const* pnt, Trf* sectionTrf) const {
  if (sectionTrf) sectionTrf->identity();
  if (!constructedOk() || !pnt || !sectionTrf)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for GeometryBender::getSectionTrfAtPnt.");
  double lineParam = 0;
  if (m_guideLine.projectPoint(pnt, /*foot=*/nullptr, &lineParam) || getSectionTrfAtLineParam(lineParam, sectionTrf))
    return ERR_FAILURE;
  return ERR_SUCCESS;
}

// Points

Err GeometryBender::mapPoint(double const* pnt, double* bentPnt) const {
  // When both are the same array, clearing it would wipe the input. After a failure it then still
  // holds the old point instead of zeros.
  if (bentPnt && bentPnt != pnt) vecZero(bentPnt);
  if (!constructedOk() || !pnt || !bentPnt)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for GeometryBender::mapPoint.");
  Trf section;
  if (getSectionTrfAtPnt(pnt, &section)) return ERR_FAILURE;
  section.transformPoint(pnt, bentPnt);
  return ERR_SUCCESS;
}

// A point p goes to S(s) p, where S is the section's transform and s the line's parameter at the
// foot of p. By the product rule the derivative is the linear part of S plus the velocity of the
// carried point by s, multiplied by the gradient of s, which is the line's vector.
Err GeometryBender::getBendingMapDeriv(double const* pnt, Trf* deriv, double* bentPnt) const {
  if (deriv) deriv->setToZero();
  if (bentPnt && bentPnt != pnt) vecZero(bentPnt);
  if (!constructedOk() || !pnt || !deriv)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for GeometryBender::getBendingMapDeriv.");

  double lineParam = 0, paramScale = 0;
  Trf lineTrf, transportTrf, lineTrfDeriv, transportTrfDeriv;
  if (m_guideLine.projectPoint(pnt, /*foot=*/nullptr, &lineParam) ||
      getSectionTrfComponents(lineParam, /*curveParam=*/nullptr, &lineTrf, &transportTrf, &paramScale, &lineTrfDeriv,
                              &transportTrfDeriv))
    return ERR_FAILURE;

  // The derivative of the section's place by the line's parameter, for this point of it.
  XYZ atStart, alongCurve, alongLine;
  lineTrf.transformPoint(pnt, atStart);
  m_trfAtStart.transformPoint(atStart);
  transportTrfDeriv.transformPoint(atStart, alongCurve);
  m_trfAtStart.transformVector(lineTrfDeriv.t, alongLine);
  transportTrf.transformVector(alongLine);
  XYZ const velocity = paramScale * alongCurve + alongLine;

  // That parameter grows along the line's direction, by 1 for each unit.
  Trf const section = getSectionTrfFromComponents(lineTrf, transportTrf);
  // Take a line along x and a straight curve along x that is twice as long, both with length as
  // parameter. alongCurve is 1 in x, paramScale 2 and alongLine -1, so the velocity is 2 - 1 = 1.
  // With the section's own 1, m[0][0] becomes 2: the map stretches by two along the line and
  // leaves y and z alone.
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < 3; ++j) deriv->m[i][j] = section.m[i][j] + velocity[i] * m_guideLine.getVec()[j];
  }
  // Comes last because bentPnt may be the array pnt, which the steps above still read.
  if (bentPnt) section.transformPoint(pnt, bentPnt);
  return ERR_SUCCESS;
}

Err GeometryBender::mapPointAndVector(double const* pnt, double const* vec, double* bentPnt, double* bentVec) const {
  if (!bentVec) return mapPoint(pnt, bentPnt);
  Trf map;
  if (Err const err = getBendingMapDeriv(pnt, &map, bentPnt)) return err;
  // The bent vector keeps the stretch of the map and isn't made a unit one. On this path bentPnt
  // may be null, while mapPoint refuses that.
  map.transformVector(vec, bentVec);
  return ERR_SUCCESS;
}

// What is known of the bending curve

Err GeometryBender::getExtendedBendingCurveParams(bool const extend[2], double params[2]) const {
  std::copy_n(m_bendingCurveBounds, 2, params);
  if (!extend[0] && !extend[1]) return ERR_SUCCESS;
  // The bounds start out in reverse order, which marks them as not yet found. A computed range has
  // its lower end first.
  if (m_extendedBendingCurveBounds[0] > m_extendedBendingCurveBounds[1]) {
    double range[2];
    // Goes through a local array because a failed call leaves 0 and 0 behind, which would pass for
    // a range already found.
    if (computeExtendedCurveBounds(m_oBendingCurve.get(), /*fraction=*/0.1, range)) return ERR_FAILURE;
    std::copy_n(range, 2, m_extendedBendingCurveBounds);
  }
  for (int end : {0, 1}) {
    if (extend[end]) params[end] = m_extendedBendingCurveBounds[end];
  }
  if (params[1] < params[0]) return A_FAIL(ERR_FAILURE, 5, "Computed invalid curve bounds.");
  return ERR_SUCCESS;
}

Err GeometryBender::setAffineSpanOfBendingCurve() const {
  if (!m_affineSpanSet) {
    // Set before the search, so that a failed search isn't repeated: later calls answer from the
    // dimension of the stored span.
    m_affineSpanSet = true;
    if (m_oBendingCurve->findAffineSpan(&m_bendingCurveAffineSpan)) {
      m_bendingCurveAffineSpan.clear();
    } else if (m_bendingCurveAffineSpan.dimension() < 0) {
      A_WARN(5, "findAffineSpan returned an invalid affine span.");
    }
  }
  return m_bendingCurveAffineSpan.dimension() < 0 ? ERR_FAILURE : ERR_SUCCESS;
}

Err computeExtendedCurveBounds(GCurve const* curve, double fraction, double* range) {
  if (range) range[0] = range[1] = 0;
  // Written as a negated comparison so that a NaN fraction is refused too.
  if (!curve || !curve->isBound() || !(fraction >= 0) || !range)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for computeExtendedCurveBounds.");
  double ends[2], period = 0;
  curve->getEndParams(ends);
  double const length = ends[1] - ends[0];
  if (!(length > DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 5, "Degenerate curve domain.");
  if (curve->isParamCyclic(&period)) {
    if (period < length) return A_FAIL(ERR_FAILURE, 5, "Curve's parameter range exceeds its period.");
    // At most a quarter of the free part of the period is added at each end, so half of it stays
    // free and the ends can't meet. For a length of 6 in a period of 8, a fraction of 0.1 is cut
    // to 2 * 0.25 / 6, which adds 0.5 at each end and gives 7. A curve over its full period isn't
    // extended at all.
    fraction = std::min(fraction, (period - length) * 0.25 / length);
  }
  range[0] = ends[0] - length * fraction;
  range[1] = ends[1] + length * fraction;
  return ERR_SUCCESS;
}
