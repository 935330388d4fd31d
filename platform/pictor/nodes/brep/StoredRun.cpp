#include "pictor/nodes/brep/StoredRun.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "basalt/planar/VecArithmetic2d.h"
#include "pictor/nodes/brep/GFace.h"

namespace {
constexpr int MAX_COUNT = 5;       // points of a window
constexpr double UNEVEN = 1.02;    // longest to shortest step above which steps are measured
constexpr double VERY_UNEVEN = 4;  // and above which only the neighbouring points are trusted
constexpr double MIN_STEP = 1e-3;  // of the longest one
constexpr double MIN_TURN = 1e-4;  // between the chords of an arc: below it there is no circle to be had,
constexpr double MAX_TURN = 2.1;   // above it the way round is in doubt
constexpr int PLANE_TYPE = 1;      // SurfaceType of planes

// What the offset of each point of a window from one of them contributes to the derivatives there of the polynomial
// through them all.
struct Weights {
  double d1[MAX_COUNT] = {}, d2[MAX_COUNT] = {};
};

constexpr Weights computeWeights(double const* knots, int count, int place) {
  Weights w;
  for (int j = 0; j < count; ++j) {
    if (j == place) continue;
    double slope = 1 / (knots[j] - knots[place]), bend = 0;
    for (int i = 0; i < count; ++i) {
      if (i == j || i == place) continue;
      slope *= (knots[place] - knots[i]) / (knots[j] - knots[i]);
      bend += 1 / (knots[place] - knots[i]);
    }
    w.d1[j] = slope;
    w.d2[j] = 2 * slope * bend;
  }
  return w;
}

constexpr double EVEN_KNOTS[MAX_COUNT] = {0, 1, 2, 3, 4};

constexpr auto EVEN_WEIGHTS = [] {
  std::array<std::array<Weights, MAX_COUNT>, MAX_COUNT + 1> all;
  for (int count = 3; count <= MAX_COUNT; ++count)
    for (int place = 0; place < count; ++place) all[count][place] = computeWeights(EVEN_KNOTS, count, place);
  return all;
}();

// The knots that lie as far apart as the steps are long.
std::array<double, MAX_COUNT> sumSteps(double const* steps, int count) {
  std::array<double, MAX_COUNT> knots = {};
  for (int i = 1; i < count; ++i) knots[i] = knots[i - 1] + steps[i - 1];
  return knots;
}
}

StoredRun::StoredRun(GEdge const& edge, double t) : m_edge(edge), m_numPnts(std::isfinite(t) ? edge.numPnts() : 0) {
  if (m_numPnts < 2) return;
  locate(t);
  if (m_numPnts == 2) return;
  for (int side = 0; side < 2; ++side)
    m_isPlane[side] = edge.m_face[side] && edge.m_face[side]->surfaceType() == PLANE_TYPE;
  for (int end = 0; end < 2; ++end) m_windows[end] = chooseWindow(m_interval + end);
}

void StoredRun::locate(double t) {
  double const inside = std::clamp(t, 0.0, 1.0);
  if (std::fabs(t - inside) > DOUBLE_EPS) m_beyond = t - inside;

  int const last = m_numPnts - 1;
  double x = inside * last;
  // i / last times last may miss i by rounding, but stored points come back as they are.
  if (double const i = std::round(x); std::fabs(x - i) <= 1e-15 * last) x = i;
  m_interval = std::min(int(x), last - 1);
  m_step = x - m_interval;
}

void StoredRun::eval(int side, double out[2], double d1[2], double d2[2]) const {
  if (m_numPnts == 1) {
    std::copy_n(pnt(0)[side], 2, out);
    if (d1) std::fill_n(d1, 2, 0.0);
    if (d2) std::fill_n(d2, 2, 0.0);
    return;
  }
  double const last = m_numPnts - 1;
  double slope[2], bend[2];
  getInterval(side).eval(m_step, out, slope, d2 ? bend : nullptr);
  for (int c = 0; c < 2; ++c) {
    slope[c] *= last;
    out[c] += m_beyond * slope[c];
    if (d1) d1[c] = slope[c];
    if (d2) d2[c] = m_beyond == 0 ? bend[c] * last * last : 0;
  }
}

RunInterval StoredRun::getInterval(int side) const {
  double const *const p0 = pnt(m_interval)[side], *const p1 = pnt(m_interval + 1)[side];
  Derivs start, end;
  if (m_numPnts == 2) {
    for (int c = 0; c < 2; ++c) start.m[c] = end.m[c] = p1[c] - p0[c], start.q[c] = end.q[c] = 0;
  } else {
    start = derivsAt(m_interval, m_windows[0], side);
    end = derivsAt(m_interval + 1, m_windows[1], side);
  }
  RunInterval interval;
  for (int c = 0; c < 2; ++c) {
    double const d = p1[c] - p0[c], m0 = start.m[c], m1 = end.m[c], q0 = start.q[c], q1 = end.q[c];
    double const coeffs[] = {p0[c],
                             m0,
                             q0 / 2,
                             10 * d - 6 * m0 - 4 * m1 - 1.5 * q0 + 0.5 * q1,
                             -15 * d + 8 * m0 + 7 * m1 + 1.5 * q0 - q1,
                             6 * d - 3 * m0 - 3 * m1 - 0.5 * q0 + 0.5 * q1};
    for (int k = 0; k < 6; ++k) interval.m_coeffs[k][c] = coeffs[k];
    interval.m_end[c] = p1[c];
  }
  return interval;
}

void StoredRun::moveToNextInterval() {
  ++m_interval;
  m_windows[0] = m_windows[1];
  m_windows[1] = chooseWindow(m_interval + 1);
}

void RunInterval::eval(double s, double out[2], double* d1, double* d2) const {
  for (int c = 0; c < 2; ++c) {
    double const c0 = m_coeffs[0][c], c1 = m_coeffs[1][c], c2 = m_coeffs[2][c];
    double const c3 = m_coeffs[3][c], c4 = m_coeffs[4][c], c5 = m_coeffs[5][c];
    out[c] = s == 1 ? m_end[c] : c0 + s * (c1 + s * (c2 + s * (c3 + s * (c4 + s * c5))));
    if (d1) d1[c] = c1 + s * (2 * c2 + s * (3 * c3 + s * (4 * c4 + s * 5 * c5)));
    if (d2) d2[c] = 2 * c2 + s * (6 * c3 + s * (12 * c4 + s * 20 * c5));
  }
}

StoredRun::Window StoredRun::windowAround(int node, int count) const {
  count = std::min(m_numPnts, count);
  Window window;
  window.m_start = std::clamp(node - count / 2, 0, m_numPnts - count);
  window.m_count = count;
  return window;
}

// Points are even along an edge by design. Where they are not, equal steps would make the curve swing; the knots then
// follow the chords if that makes the polynomial clearly simpler. Direction and curvature stay continuous there, only
// the speed jumps.
StoredRun::Window StoredRun::chooseWindow(int node) const {
  Window const window = windowAround(node, MAX_COUNT);
  int const side = findMeasuringSide(window), numSteps = window.m_count - 1;
  if (side < 0) return window;

  double steps[MAX_COUNT - 1], longest = 0, shortest = UNSET_DOUBLE;  // squares at first
  for (int i = 0; i < numSteps; ++i) {
    double const *a = pnt(window.m_start + i)[side], *b = pnt(window.m_start + i + 1)[side];
    double const chord[2] = {b[0] - a[0], b[1] - a[1]};
    steps[i] = vecDot2d(chord, chord);
    longest = std::max(longest, steps[i]);
    shortest = std::min(shortest, steps[i]);
  }
  if (longest <= UNEVEN * UNEVEN * shortest) return window;
  for (int i = 0; i < numSteps; ++i) steps[i] = std::max(std::sqrt(steps[i] / longest), MIN_STEP);
  return followsChords(window, side, steps) ? makeUneven(node, window, steps) : window;
}

bool StoredRun::followsChords(Window const& window, int side, double const* steps) const {
  int const numSteps = window.m_count - 1;
  auto const knots = sumSteps(steps, window.m_count);
  double const scale = std::pow(knots[numSteps] / numSteps, numSteps);
  double const chordBend = highestDifference(window, side, knots.data()) * scale;
  return highestDifference(window, side, EVEN_KNOTS) > 2 * chordBend + 1e-12;
}

StoredRun::Window StoredRun::makeUneven(int node, Window const& window, double const* steps) const {
  bool const isWild = VERY_UNEVEN * *std::min_element(steps, steps + window.m_count - 1) < 1;
  Window uneven = isWild ? windowAround(node, 3) : window;
  std::copy_n(steps + uneven.m_start - window.m_start, uneven.m_count - 1, uneven.m_steps);
  uneven.m_isUneven = true;
  return uneven;
}

// Lengths in (u, v) say something about lengths in space on a plane, and along a straight line.
int StoredRun::findMeasuringSide(Window const& window) const {
  for (int side = 0; side < 2; ++side)
    if (m_isPlane[side]) return side;
  for (int side = 0; side < 2; ++side)
    if (isStraight(window, side)) return side;
  return -1;
}

bool StoredRun::isStraight(Window const& window, int side) const {
  double before[2] = {0, 0}, longest = 0;
  for (int i = window.m_start; i < window.m_start + window.m_count - 1; ++i) {
    double const *a = pnt(i)[side], *b = pnt(i + 1)[side];
    double const chord[2] = {b[0] - a[0], b[1] - a[1]};
    double const sine = vecCross2d(before, chord), square = vecDot2d(chord, chord);
    if (sine * sine > 1e-12 * vecDot2d(before, before) * square) return false;
    longest = std::max(longest, square);
    std::copy_n(chord, 2, before);
  }
  return longest > 0;
}

// Length of the highest divided difference: how far the window's points are from a simpler polynomial.
double StoredRun::highestDifference(Window const& window, int side, double const* knots) const {
  double sum[2] = {0, 0};
  for (int j = 0; j < window.m_count; ++j) {
    double weight = 1;
    for (int i = 0; i < window.m_count; ++i)
      if (i != j) weight /= knots[j] - knots[i];
    for (int c = 0; c < 2; ++c) sum[c] += weight * pnt(window.m_start + j)[side][c];
  }
  return std::hypot(sum[0], sum[1]);
}

StoredRun::Derivs StoredRun::derivsAt(int node, Window const& window, int side) const {
  Derivs derivs;
  bool const isArc = (m_edge.m_edgeFlags & EF_ARC) && m_isPlane[side];
  return isArc && getArcDerivs(node, window.m_isUneven, side, &derivs) ? derivs : polynomialDerivs(node, window, side);
}

// Whether one point less in the window makes a difference, as beside a pole. Where the run would leave its end backwards, two
// points less tell a wild one from a tip that it rounds right there.
bool StoredRun::isWild(int node, Window const& window, int side, double const* deriv) const {
  if (window.m_count < 5 || window.m_isUneven) return false;
  int const ahead = node == 0 ? 1 : -1;
  double const* p[4];
  for (int i = 0; i < 4; ++i) p[i] = pnt(node + i * ahead)[side];
  double chord[2], fromFour[2], fromThree[2];
  for (int c = 0; c < 2; ++c) {
    chord[c] = p[1][c] - p[0][c];
    fromFour[c] = ahead * deriv[c] - (-11 * p[0][c] + 18 * p[1][c] - 9 * p[2][c] + 2 * p[3][c]) / 6;
    fromThree[c] = ahead * deriv[c] - (-3 * p[0][c] + 4 * p[1][c] - p[2][c]) / 2;
  }
  bool const turnsBack = vecDot2d(deriv, chord) * ahead <= 0;
  return std::max(vecLength2d(fromFour), turnsBack ? vecLength2d(fromThree) : 0) > 0.25 * vecLength2d(chord);
}

StoredRun::Derivs StoredRun::polynomialDerivs(int node, Window const& window, int side) const {
  int const place = node - window.m_start;
  Weights const* weights = &EVEN_WEIGHTS[window.m_count][place];
  Weights unevenWeights;
  double step = 1;
  if (window.m_isUneven) {
    unevenWeights = computeWeights(sumSteps(window.m_steps, window.m_count).data(), window.m_count, place);
    weights = &unevenWeights;
    step = window.m_steps[m_interval - window.m_start];
  }

  Derivs out = {};
  double const* origin = pnt(node)[side];
  for (int i = 0; i < window.m_count; ++i) {
    double const* p = pnt(window.m_start + i)[side];
    for (int c = 0; c < 2; ++c) {
      double const offset = (p[c] - origin[c]) * step;
      out.m[c] += weights->d1[i] * offset;
      out.q[c] += weights->d2[i] * offset * step;
    }
  }

  // A wild run of a few points must not start backwards: then it leaves its end along the chord.
  if (node == 0 || node == m_numPnts - 1) {
    double const *a = pnt(m_interval)[side], *b = pnt(m_interval + 1)[side];
    double const chord[2] = {b[0] - a[0], b[1] - a[1]};
    auto goesAlong = [&](int c) { return std::fabs(chord[c]) > 1e-12 && out.m[c] / chord[c] > 0.25; };
    if ((!goesAlong(0) && !goesAlong(1)) || isWild(node, window, side, out.m)) out = {{chord[0], chord[1]}, {0, 0}};
  }
  return out;
}

// The derivatives of the circle through the point and its neighbours, the angle as a function of the step.
bool StoredRun::getArcDerivs(int node, bool isUneven, int side, Derivs* out) const {
  int const start = std::clamp(node - 1, 0, m_numPnts - 3), place = node - start;
  double const *p0 = pnt(start)[side], *p1 = pnt(start + 1)[side], *p2 = pnt(start + 2)[side];
  double const a[2] = {p1[0] - p0[0], p1[1] - p0[1]}, b[2] = {p2[0] - p1[0], p2[1] - p1[1]};
  double const c[2] = {a[0] + b[0], a[1] + b[1]};
  double const turn = std::atan2(vecCross2d(a, b), vecDot2d(a, b));
  if (!(std::fabs(turn) >= MIN_TURN && std::fabs(turn) <= MAX_TURN)) return false;

  // Half the angle that a chord spans is the angle between the two others.
  double const halfA = std::atan2(vecCross2d(c, b), vecDot2d(c, b)), halfB = turn - halfA;
  double const angleA = 2 * halfA, angleB = 2 * halfB;

  // The chord before or behind the point, turned into the tangent and made as long as the radius.
  double const* chord = place == 2 ? b : a;
  double const toTangent = place == 0 ? -halfA : place == 1 ? halfA : halfB;
  double const scale = vecLength2d(place == 2 ? a : b) * vecLength2d(c) / (2 * vecCross2d(a, b));
  double const cosine = std::cos(toTangent) * scale, sine = std::sin(toTangent) * scale;
  double const perAngle[2] = {cosine * chord[0] - sine * chord[1], sine * chord[0] + cosine * chord[1]};

  double const ownAngle = m_interval == start ? angleA : angleB;
  double gain = angleB - angleA, speed = (angleA + angleB) / 2 + (place - 1) * gain;
  if (isUneven || speed / ownAngle < 0.25) speed = ownAngle, gain = 0;
  *out = {{speed * perAngle[0], speed * perAngle[1]},
          {gain * perAngle[0] - speed * speed * perAngle[1], gain * perAngle[1] + speed * speed * perAngle[0]}};
  return true;
}

Err GEdge::evalUV(double t, EdgePnt* pnt, EdgePnt* d1, EdgePnt* d2) const {
  StoredRun const run(*this, t);
  if (!run.isValid()) return ERR_FAILURE;
  EdgePnt unused;
  for (int side = 0; side < 2; ++side)
    run.eval(side, (pnt ? *pnt : unused)[side], d1 ? (*d1)[side] : nullptr, d2 ? (*d2)[side] : nullptr);
  return ERR_SUCCESS;
}

Err GEdge::evalUVAlongFaceLoop(double t, int side, double* uv, double* duv, double* d2uv) const {
  if (side != 0 && side != 1) return ERR_BAD_ARGUMENTS;
  bool const forward = runsWithLoop(side);
  StoredRun const run(*this, forward ? t : 1 - t);
  if (!run.isValid()) return ERR_FAILURE;
  double unused[2];
  run.eval(side, uv ? uv : unused, duv, d2uv);
  if (duv && !forward) duv[0] = -duv[0], duv[1] = -duv[1];
  return ERR_SUCCESS;
}
