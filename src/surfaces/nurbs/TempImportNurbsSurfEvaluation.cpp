// Points and derivatives of imported NURBS surfaces.
#include <algorithm>
#include <cmath>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/nurbs/TempImportNurbsSurf.h"

// Evaluates points, derivatives up to the second and normals, and estimates how large derivatives
// along an isoline get. A parameter is first assigned to a knot span, then the basis functions of
// that span weight the few control points that matter, and the quotient rule turns the weighted
// sums into derivatives of the surface. Normals come from the tangents, with second derivatives
// standing in where a tangent vanishes. Scratch storage is kept per thread, so basis values last
// only until the next computation on that thread with the same object.
static char const A_SOURCE[] = "TempImportNurbsSurf";

namespace {

// The index of the knot at which the span of a parameter begins. Spans without length are passed over.
int findKnotSpan(Arr<double> const& knots, int degree, double t, bool fromLeft) {
  // These two knots bound the domain; the degree knots before and after them only support the end
  // functions.
  double const* const first = knots.begin() + degree;
  double const* const last = knots.end() - degree - 1;
  // At the ends the surface has one side only, so the requested side is overruled. Only this copy
  // of the parameter is clamped: the basis functions get the original one and continue the end
  // span beyond the knots.
  if (t >= *last) {
    t = *last;
    fromLeft = true;
  } else if (t <= *first) {
    t = *first;
    fromLeft = false;
  }
  // With degree 2 and knots 0 0 0 1 1 2 2 2, t = 1 gives index 2 from the left (span 0 to 1) and
  // index 4 from the right (span 1 to 2).
  double const* const next = fromLeft ? std::lower_bound(first, last, t) : std::upper_bound(first, last, t);
  return int(next - knots.begin()) - 1;
}

double divide(double a, double b) { return b > DOUBLE_EPS ? a / b : 0; }

// The basis functions that don't vanish on a span, and their derivatives: the triangular scheme of Piegl and Tiller. An
// object keeps its storage, so that it allocates only for a higher degree than before.
class BasisFunctions {
 public:
  void compute(double const* knots, int degree, int span, double t, int order) {
    m_count = degree + 1;
    m_table.resize(m_count * m_count);
    m_left.resize(m_count);
    m_right.resize(m_count);
    m_coeffs[0].resize(m_count);
    m_coeffs[1].resize(m_count);
    // Rows above the degree keep these zeros, since differentiate() is asked for no more than the
    // degree.
    m_derivs.assign((order + 1) * m_count, 0);
    fillTable(knots + span, degree, t);
    for (int r = 0; r <= degree; ++r) m_derivs[r] = table(r, degree);
    if (order > 0) differentiate(degree, std::min(order, degree));
  }

  // Derivative k of each function.
  double const* operator[](int k) const { return m_derivs.data() + k * m_count; }

 private:
  double& table(int i, int j) { return m_table[i * m_count + j]; }

  // Function r of degree j stands at (r, j), the knot difference that it is divided by at (j, r).
  void fillTable(double const* knot, int degree, double t) {
    table(0, 0) = 1;
    for (int j = 1; j <= degree; ++j) {
      // Distances from t back to the knots up to the start of the span, and forward to those from
      // its end. At degree 1 on a span from 0 to 1, t = 0.25 gives 0.25 and 0.75, and so the
      // functions 0.75 and 0.25.
      m_left[j] = t - knot[1 - j];
      m_right[j] = knot[j] - t;
      double saved = 0;
      for (int r = 0; r < j; ++r) {
        double const step = table(j, r) = m_right[r + 1] + m_left[j - r];
        double const lower = table(r, j - 1);
        bool const hasLength = step > DOUBLE_EPS;
        // Without a length to divide by, the whole lower function goes to this one and nothing is
        // carried on, so that the functions still add up to 1.
        table(r, j) = saved + (hasLength ? m_right[r + 1] * (lower / step) : lower);
        saved = hasLength ? m_left[j - r] * (lower / step) : 0;
      }
      table(j, j) = saved;
    }
  }

  // Derivative k of a function is a combination of functions of degree - k. Its coefficients
  // follow from those of derivative k - 1, so two rows, swapped after each step, are enough. Needs
  // the table filled for the same parameter.
  void differentiate(int degree, int order) {
    for (int r = 0; r <= degree; ++r) {
      double* previous = m_coeffs[0].data();
      double* next = m_coeffs[1].data();
      previous[0] = 1;
      for (int k = 1; k <= order; ++k) {
        int const rk = r - k, pk = degree - k;
        double sum = 0;
        if (r >= k) {
          next[0] = divide(previous[0], table(pk + 1, rk));
          sum = next[0] * table(rk, pk);
        }
        // Keeps rk + j between 0 and pk, where the table holds lower functions. For degree 3, r =
        // 0, k = 2 this gives 2 to 1, an empty loop, and only the last term below remains.
        int const first = rk >= -1 ? 1 : -rk, last = r - 1 <= pk ? k - 1 : degree - r;
        for (int j = first; j <= last; ++j) {
          next[j] = divide(previous[j] - previous[j - 1], table(pk + 1, rk + j));
          sum += next[j] * table(rk + j, pk);
        }
        if (r <= pk) {
          next[k] = -divide(previous[k - 1], table(pk + 1, r));
          sum += next[k] * table(r, pk);
        }
        m_derivs[k * m_count + r] = sum;
        std::swap(previous, next);
      }
    }
    double factor = 1;
    for (int k = 1; k <= order; ++k) {
      // The factors left out above: for degree 3 they are 3, 6 and 6.
      factor *= degree - k + 1;
      for (int r = 0; r <= degree; ++r) m_derivs[k * m_count + r] *= factor;
    }
  }

  int m_count = 0;
  std::vector<double> m_table, m_left, m_right, m_coeffs[2], m_derivs;
};

// A weight with the point that it was multiplied by, or a derivative of both.
struct Weighted {
  double w = 0;
  XYZ pnt;

  void add(double factor, Weighted const& other) {
    w += factor * other.w;
    vecLinCom(1, pnt, factor, other.pnt, pnt);
  }
  // Control points hold plain coordinates, so their weight is multiplied in here; the other
  // overload takes points that already contain it.
  void add(double factor, WPoint const& other) {
    w += factor * other.w;
    vecLinCom(1, pnt, factor * other.w, &other.x, pnt);
  }
};

}

// derivs[k][l] is the derivative k times by u and l times by v. Only entries with k + l up to
// order are written, and order may be 2 at most. The surface must not be empty.
void TempImportNurbsSurf::evaluateDerivs(double const* uv, bool const* fromLeft, int order, XYZ (*derivs)[3]) const {
  static thread_local BasisFunctions basis[2];
  int first[2];
  for (int i = 0; i < 2; ++i) {
    int const span = findKnotSpan(m_knots[i], m_degrees[i], uv[i], fromLeft[i]);
    basis[i].compute(m_knots[i].data(), m_degrees[i], span, uv[i], order);
    first[i] = span - m_degrees[i];
  }

  Weighted sums[3][3];
  int const numV = getNumControlPoints(1);
  for (int i = 0; i <= m_degrees[0]; ++i) {
    WPoint const* const pnts = m_controlPoints.data() + (first[0] + i) * numV + first[1];
    for (int l = 0; l <= order; ++l) {
      // Summing along v first gives one point per row and v derivative, which then serves all u
      // derivatives.
      Weighted row;
      for (int j = 0; j <= m_degrees[1]; ++j) row.add(basis[1][l][j], pnts[j]);
      for (int k = 0; k + l <= order; ++k) sums[k][l].add(basis[0][k][i], row);
    }
  }

  // The sums are products of weight and surface: their derivatives, solved for those of the surface.
  double const w = sums[0][0].w;
  XYZ const S = derivs[0][0] = sums[0][0].pnt * (1 / w);
  if (order < 1) return;
  XYZ const Su = derivs[1][0] = (sums[1][0].pnt - S * sums[1][0].w) * (1 / w);
  XYZ const Sv = derivs[0][1] = (sums[0][1].pnt - S * sums[0][1].w) * (1 / w);
  if (order < 2) return;
  // From A = wS follows Auu = wuu S + 2 wu Su + w Suu, solved for Suu. This is why the lower
  // derivatives must come first.
  derivs[2][0] = (sums[2][0].pnt - Su * (2 * sums[1][0].w) - S * sums[2][0].w) * (1 / w);
  derivs[1][1] = (sums[1][1].pnt - Sv * sums[1][0].w - Su * sums[0][1].w - S * sums[1][1].w) * (1 / w);
  derivs[0][2] = (sums[0][2].pnt - Sv * (2 * sums[0][1].w) - S * sums[0][2].w) * (1 / w);
}

void TempImportNurbsSurf::evaluate(double const* uv, double* P, double (*D1)[3], double (*D2)[2][3], double* N) const {
  bool const fromLeft[2] = {false, false};
  eval(uv, fromLeft, P, D1, D2, N);
}

void TempImportNurbsSurf::eval(double const* uv, bool const* fromLeft, double* P, double (*D1)[3], double (*D2)[2][3],
                               double* N) const {
  // Computes no more than the outputs need; a normal takes first derivatives even if D1 is null.
  int const order = D2 ? 2 : D1 || N ? 1 : 0;
  XYZ derivs[3][3];
  if (isEmpty())
    A_WARN(8, "Invalid input for TempImportNurbsSurf::eval.");
  else
    evaluateDerivs(uv, fromLeft, order, derivs);

  auto const write = [](XYZ const& vec, double* out) { std::copy_n(&vec.x, 3, out); };
  if (P) write(derivs[0][0], P);
  if (D1) {
    write(derivs[1][0], D1[0]);
    write(derivs[0][1], D1[1]);
  }
  if (D2) {
    write(derivs[2][0], D2[0][0]);
    write(derivs[1][1], D2[0][1]);
    write(derivs[1][1], D2[1][0]);
    write(derivs[0][2], D2[1][1]);
  }
  if (!N) return;
  // N stays null for an empty surface and at points where no normal is found, which callers can
  // test.
  vecZero(N);
  if (!isEmpty()) findNormal(uv, fromLeft, derivs, order, N);
}

void TempImportNurbsSurf::findNormal(double const* uv, bool const* fromLeft, XYZ const (*derivs)[3], int order,
                                     double* N) const {
  XYZ own[3][3], tangents[2];
  // Second derivatives are fetched only if a tangent vanishes and they aren't there yet, so
  // ordinary points are spared a second evaluation.
  if (order < 2 && (derivs[1][0].length() < DOUBLE_EPS || derivs[0][1].length() < DOUBLE_EPS)) {
    evaluateDerivs(uv, fromLeft, 2, own);
    derivs = own;
  }
  XYZ normal;
  bool const hasTangents =
      findTangent(0, uv, fromLeft, derivs, tangents[0]) && findTangent(1, uv, fromLeft, derivs, tangents[1]);
  if (hasTangents) vecCross(tangents[0], tangents[1], normal);
  // Two tangents may exist and still be parallel; their cross product then has no direction
  // either.
  if (!hasTangents || normal.unit()) return A_WARN(5, "Singular point on TempImportNurbsSurf: cannot evaluate normal.");
  vecScale(normal, m_orientFlag ? 1 : -1, N);
}

// Gives the unit tangent by u (i = 0) or v (i = 1), or false if the substitutes vanish too.
bool TempImportNurbsSurf::findTangent(int i, double const* uv, bool const* fromLeft, XYZ const (*derivs)[3],
                                      double* tangent) const {
  if (!vecUnit(i == 0 ? derivs[1][0] : derivs[0][1], tangent)) return true;
  // Inside is where the second derivatives lead, or where they come from at the end of a span. The mixed one counts where
  // a whole side has shrunk to a point.
  for (int const by : {i, 1 - i}) {
    if (vecUnit(by != i ? derivs[1][1] : i == 0 ? derivs[2][0] : derivs[0][2], tangent)) continue;
    int const span = findKnotSpan(m_knots[by], m_degrees[by], uv[by], fromLeft[by]);
    // Just before the end of a span the vanishing tangent is about -h times the second derivative,
    // h being the distance to the end, hence the reversal.
    if (uv[by] >= m_knots[by][span + 1]) vecScale(tangent, -1, tangent);
    return true;
  }
  return false;
}

namespace {

// Derivatives of a rational curve from those of its weighted points.
void computeRationalCurveDerivatives(Weighted const* weighted, int order, XYZ* derivs) {
  double const w = weighted[0].w;
  double const scale = std::abs(w) <= DOUBLE_EPS ? w : 1 / w;
  for (int k = 0; k <= order; ++k) {
    derivs[k] = weighted[k].pnt;
    double binomial = 1;
    for (int i = 1; i <= k; ++i) {
      // Runs through the binomial coefficients, 3, 3, 1 for k = 3; rounding keeps them whole. The
      // loop uses derivs[k - i], so the orders must be computed upwards.
      binomial = std::round(binomial * (k - i + 1) / i);
      vecLinCom(1, derivs[k], -binomial * weighted[i].w, derivs[k - i], derivs[k]);
    }
    vecScale(derivs[k], scale, derivs[k]);
  }
}

}

// Works on the control points of the isoline, not on samples: their differences give control
// points of the derivatives, and the largest rational derivative formed from these is the result.
// fixedIndex names the parameter held at value.
Err TempImportNurbsSurf::getIsoLineDerivBound(int fixedIndex, double value, int order, double* bound) const {
  if (bound) *bound = 0;
  if (order < 0 || !bound || (fixedIndex != 0 && fixedIndex != 1) || isEmpty()) return ERR_BAD_ARGUMENTS;
  int const along = 1 - fixedIndex, degree = m_degrees[along], count = getNumControlPoints(along);
  if (order > degree) return ERR_SUCCESS;

  static thread_local BasisFunctions basis;
  static thread_local std::vector<Weighted> columns;  // at each control point of the isoline its derivatives 0 to order
  static thread_local std::vector<XYZ> derivs;
  int const span = findKnotSpan(m_knots[fixedIndex], m_degrees[fixedIndex], value, false);
  basis.compute(m_knots[fixedIndex].data(), m_degrees[fixedIndex], span, value, 0);
  columns.assign(count * (order + 1), Weighted());
  derivs.resize(order + 1);
  auto const at = [&](int a, int r) -> Weighted& { return columns[a * (order + 1) + r]; };

  int const steps[2] = {getNumControlPoints(1), 1};  // from one control point to the next in u and in v
  int const first = span - m_degrees[fixedIndex];
  for (int a = 0; a < count; ++a)
    for (int i = 0; i <= m_degrees[fixedIndex]; ++i)
      at(a, 0).add(basis[0][i], m_controlPoints[(first + i) * steps[fixedIndex] + a * steps[along]]);

  Arr<double> const& knots = m_knots[along];
  // Each order is built from the one before and has one control point fewer.
  for (int r = 1; r <= order; ++r)
    for (int a = 0; a + r < count; ++a) {
      double const step = knots[a + degree + 1] - knots[a + r];
      if (step <= DOUBLE_EPS) continue;
      // For degree 2 and knots 0 0 0 1 1 1, the first step is knots[3] - knots[1] = 1 and the
      // factor 2. Steps without length were skipped and leave zero.
      double const factor = (degree - r + 1) / step;
      at(a, r).add(factor, at(a + 1, r - 1));
      at(a, r).add(-factor, at(a, r - 1));
    }

  for (int a = 0; a + order < count; ++a) {
    computeRationalCurveDerivatives(&at(a, 0), order, derivs.data());
    *bound = std::max(*bound, derivs[order].length());
  }
  return ERR_SUCCESS;
}
