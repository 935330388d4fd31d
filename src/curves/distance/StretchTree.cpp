#include "curves/distance/StretchTree.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "curves/CurveJoint.h"
#include "pictor/curves/GCurve.h"

namespace {

// Few pairs of stretches that turn by so little hold more than one critical place.
int countStretches(GCurve const& curve, double const piece[2], double greatestSpeed) {
  constexpr double angle = 0.17453292519943295, chordErrorPerLength = 0.01;  // 10 degrees
  double const chordError = chordErrorPerLength * greatestSpeed * (piece[1] - piece[0]);
  int numPnts = 2;
  (void)curve.getNumTessPnts(TessellationTols(chordError, 0, angle), &numPnts, piece);
  return numPnts - 1;
}

}

CurveStretch::CurveStretch(GCurve const& curve, double start, double end, double const smooth[2])
    : start(start), end(end), smooth{smooth[0], smooth[1]} {
  // Between these places a short stretch may turn a little farther than at them.
  constexpr double reserve = 1.5;
  XYZ pnts[2], derivs[3];
  curve.evaluate(false, start, pnts[0], derivs[0]);
  curve.evaluate(false, (start + end) / 2, nullptr, derivs[1]);
  curve.evaluate(false, end, pnts[1]);
  // Another piece of the curve may start at the end.
  XYZ pntBefore;
  curve.evaluate(false, std::nextafter(end, -UNSET_DOUBLE), pntBefore, derivs[2]);
  // Across a gap the chord's error would never shrink.
  if (!almostEqual(pntBefore, pnts[1])) pnts[1] = pntBefore;

  XYZ const chord = pnts[1] - pnts[0];
  centre = (pnts[0] + pnts[1]) * 0.5;
  tangent = derivs[1];
  bool isSingular = tangent.unit();
  chordError = 0;
  turn = DOUBLE_EPS;
  for (XYZ& deriv : derivs) {
    chordError = std::max(chordError, reserve / 4 * (deriv * (end - start) - chord).length());
    isSingular = deriv.unit() || isSingular;
    turn = std::max(turn, reserve * (deriv - tangent).length());
  }
  radius = chord.length() / 2 + chordError;
  if (!isSingular) return;
  tangent = XYZ(0, 0, 0);
  turn = 1;
}

CurveStretch::CurveStretch(CurveStretch const& a, CurveStretch const& b)
    : start(a.start),
      end(b.end),
      chordError(std::max(a.chordError, b.chordError)),
      smooth{a.smooth[0], b.smooth[1]},
      centre((a.centre + b.centre) * 0.5),
      tangent((a.tangent + b.tangent) * 0.5),
      radius((a.centre - b.centre).length() / 2 + std::max(a.radius, b.radius)),
      turn((a.tangent - b.tangent).length() / 2 + std::max(a.turn, b.turn)) {}

CurveStretch CurveStretch::getHalf(GCurve const& curve, int half) const {
  double const middle = (start + end) / 2;
  return {curve, half ? middle : start, half ? end : middle, smooth};
}

void CurveStretch::getWindow(double window[2]) const {
  double const margin = (end - start) / 2;
  window[0] = std::max(smooth[0], start - margin);
  window[1] = std::min(smooth[1], end + margin);
}

bool mayBePerpendicular(CurveStretch const& a, CurveStretch const& b) {
  XYZ const way = b.centre - a.centre;
  double const dist = way.length(), reach = a.radius + b.radius;
  auto const mayVanishAlong = [&](XYZ const& dir, double spread) {
    return std::abs(vecDot(way, dir)) <= reach * (dir.length() + spread) + dist * spread + DOUBLE_EPS;
  };
  // The last two tell stretches apart that run side by side, nearly parallel.
  return mayVanishAlong(a.tangent, a.turn) && mayVanishAlong(b.tangent, b.turn) &&
         mayVanishAlong(a.tangent - b.tangent, a.turn + b.turn) &&
         mayVanishAlong(a.tangent + b.tangent, a.turn + b.turn);
}

StretchTree::StretchTree(GCurve const& curve) {
  double range[2];
  if (curve.getGeomParamRange(range) || !(range[0] < range[1])) return;
  double const greatestSpeed = curve.getDerivBound(1);
  double smooth[2] = {-UNSET_DOUBLE, UNSET_DOUBLE};
  size_t firstSmooth = 0;
  auto const endSmoothPart = [&](double corner) {
    for (size_t i = firstSmooth; i < m_nodes.size(); ++i) m_nodes[i].smooth[1] = corner;
    firstSmooth = m_nodes.size();
    smooth[0] = corner;
    m_corners.append(corner);
  };
  for (double piece[2] = {range[0], 0}; piece[0] < range[1]; piece[0] = piece[1]) {
    piece[1] = std::min(curve.getNextKnot(piece[0]), range[1]);
    int const numSteps = countStretches(curve, piece, greatestSpeed);
    for (int i = 0; i < numSteps; ++i)
      m_nodes.emplace_back(curve, std::lerp(piece[0], piece[1], double(i) / numSteps),
                           std::lerp(piece[0], piece[1], (i + 1.0) / numSteps), smooth);
    if (piece[1] == range[1]) break;
    CurveJoint const joint(curve, piece[1]);
    if (joint.isCorner() || joint.hasGap()) endSmoothPart(piece[1]);
  }
  buildInnerNodes();
}

StretchTree::StretchTree(GCurve const& line, double const range[2], int numStretches) {
  double const smooth[2] = {-UNSET_DOUBLE, UNSET_DOUBLE};
  for (int i = 0; i < numStretches; ++i)
    m_nodes.emplace_back(line, std::lerp(range[0], range[1], double(i) / numStretches),
                         std::lerp(range[0], range[1], (i + 1.0) / numStretches), smooth);
  buildInnerNodes();
}

void StretchTree::buildInnerNodes() {
  m_numStretches = int(m_nodes.size());
  m_nodes.reserve(2 * m_nodes.size());
  m_children.reserve(m_nodes.size());
  if (!empty()) build(0, m_numStretches);
}

int StretchTree::build(int first, int last) {
  if (last - first == 1) return first;
  int const middle = (first + last) / 2, children[2] = {build(first, middle), build(middle, last)};
  m_nodes.push_back(CurveStretch(m_nodes[children[0]], m_nodes[children[1]]));
  m_children.push_back({children[0], children[1]});
  return int(m_nodes.size()) - 1;
}
