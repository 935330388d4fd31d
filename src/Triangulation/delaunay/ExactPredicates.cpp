#include "Triangulation/delaunay/ExactPredicates.h"

#include <utility>

namespace {

using ExactPredicates::ROUNDING;

// Bounds of the further stages, relative to the sum of the absolute products.
constexpr double RESULT_BOUND = (3 + 8 * ROUNDING) * ROUNDING;
constexpr double ORIENTATION_BOUND_2 = (2 + 12 * ROUNDING) * ROUNDING;
constexpr double ORIENTATION_BOUND_3 = (9 + 64 * ROUNDING) * ROUNDING * ROUNDING;
constexpr double IN_CIRCLE_BOUND_2 = 0x1p-96;

// A rounded result and what rounding took from it.
struct Rounded {
  double value, tail;
};

inline Rounded sumOf(double a, double b) {
  double const sum = a + b;
  double const bPart = sum - a;
  return {sum, (a - (sum - bPart)) + (b - bPart)};
}

Rounded sumOfOrdered(double large, double small) {
  double const sum = large + small;
  return {sum, small - (sum - large)};
}

Rounded differenceOf(double a, double b) { return sumOf(a, -b); }

// Two halves of at most 26 bits each, whose products are exact.
std::pair<double, double> split(double a) {
  constexpr double SPLITTER = 0x1p27 + 1;
  double const scaled = SPLITTER * a;
  double const high = scaled - (scaled - a);
  return {high, a - high};
}

inline Rounded productOf(double a, double b) {
  double const product = a * b;
  auto const [aHigh, aLow] = split(a);
  auto const [bHigh, bLow] = split(b);
  return {product, aLow * bLow - (((product - aHigh * bHigh) - aLow * bHigh) - aHigh * bLow)};
}

// Arithmetic with twice the digits. Errors stay below 2^-102 of the operands.
Rounded operator+(Rounded const& a, Rounded const& b) {
  Rounded const sum = sumOf(a.value, b.value);
  return sumOfOrdered(sum.value, sum.tail + (a.tail + b.tail));
}

Rounded operator-(Rounded const& a, Rounded const& b) { return a + Rounded{-b.value, -b.tail}; }

Rounded operator*(Rounded const& a, Rounded const& b) {
  Rounded const product = productOf(a.value, b.value);
  return sumOfOrdered(product.value, product.tail + (a.value * b.tail + a.tail * b.value));
}

// An exact number: the sum of terms that don't overlap, smallest first, none of them 0.
template <int CAPACITY>
class Expansion {
 public:
  Expansion() {}
  explicit Expansion(Rounded const& number) {
    append(number.tail);
    append(number.value);
  }
  template <int N, int M>
  Expansion(Expansion<N> const& a, Expansion<M> const& b) {
    setToSum(a, b);
  }

  void append(double term) {
    if (term != 0) m_terms[m_size++] = term;
  }

  template <int N, int M>
  void setToSum(Expansion<N> const& a, Expansion<M> const& b) {
    static_assert(CAPACITY >= N + M || CAPACITY == N);
    int i = 0, j = 0;
    auto const takeSmallest = [&] {
      bool const fromA = j == b.size() || (i < a.size() && std::abs(a[i]) < std::abs(b[j]));
      return fromA ? a[i++] : b[j++];
    };
    m_size = 0;
    if (a.size() + b.size() == 0) return;
    double sum = takeSmallest();
    while (i < a.size() || j < b.size()) {
      Rounded const next = sumOf(sum, takeSmallest());
      append(next.tail);
      sum = next.value;
    }
    append(sum);
  }

  int size() const { return m_size; }
  double operator[](int i) const { return m_terms[i]; }
  double sign() const { return m_size == 0 ? 0 : m_terms[m_size - 1]; }
  double estimate() const {
    double sum = 0;
    for (int i = 0; i < m_size; ++i) sum += m_terms[i];
    return sum;
  }

 private:
  int m_size = 0;
  double m_terms[CAPACITY];
};

template <int N, int M>
Expansion<N + M> operator+(Expansion<N> const& a, Expansion<M> const& b) {
  return {a, b};
}

template <int N>
Expansion<N> operator-(Expansion<N> const& a) {
  Expansion<N> result;
  for (int i = 0; i < a.size(); ++i) result.append(-a[i]);
  return result;
}

template <int N>
Expansion<2 * N> operator*(Expansion<N> const& a, double factor) {
  Expansion<2 * N> result;
  if (a.size() == 0) return result;
  Rounded sum = productOf(a[0], factor);
  result.append(sum.tail);
  for (int i = 1; i < a.size(); ++i) {
    Rounded const product = productOf(a[i], factor);
    Rounded const low = sumOf(sum.value, product.tail);
    result.append(low.tail);
    sum = sumOfOrdered(product.value, low.value);
    result.append(sum.tail);
  }
  result.append(sum.value);
  return result;
}

template <int N, int M>
Expansion<2 * N * M> operator*(Expansion<N> const& a, Expansion<M> const& b) {
  Expansion<2 * N * M> result;
  for (int i = 0; i < b.size(); ++i) {
    auto const before = result;
    result.setToSum(before, a * b[i]);
  }
  return result;
}

// x1 y2 - x2 y1
template <int N>
Expansion<4 * N * N> cross(Expansion<N> const& x1, Expansion<N> const& y1, Expansion<N> const& x2,
                           Expansion<N> const& y2) {
  return x1 * y2 + -(x2 * y1);
}

// Of the three, the one without an equal. The corners of a rectangle along the axes have it in common with the fourth.
double findSingle(double a, double b, double c) { return a == b ? c : a == c ? b : b == c ? a : NAN; }

// Decides nearly all of the tests for points that were computed to lie on one circle.
double estimateInCircle(Rounded const (&p)[3][2]) {
  auto const part = [&p](int i, int j, int k) {
    return (p[i][0] * p[i][0] + p[i][1] * p[i][1]) * (p[j][0] * p[k][1] - p[k][0] * p[j][1]);
  };
  return (part(0, 1, 2) + part(1, 2, 0) + part(2, 0, 1)).value;
}

template <int N>
double inCircleDeterminant(Rounded const (&differences)[3][2]) {
  Expansion<N> p[3][2];
  for (int i = 0; i < 3; ++i) {
    for (int k = 0; k < 2; ++k) p[i][k] = Expansion<N>(differences[i][k]);
  }
  auto const part = [&p](int i, int j, int k) {
    auto const lift = p[i][0] * p[i][0] + p[i][1] * p[i][1];
    return lift * cross(p[j][0], p[j][1], p[k][0], p[k][1]);
  };
  return (part(0, 1, 2) + part(1, 2, 0) + part(2, 0, 1)).sign();
}

}

namespace ExactPredicates {

double orientationOfCloseCall(double const* a, double const* b, double const* c, double magnitude) {
  Rounded const ax = differenceOf(a[0], c[0]), ay = differenceOf(a[1], c[1]);
  Rounded const bx = differenceOf(b[0], c[0]), by = differenceOf(b[1], c[1]);
  double result =
      (Expansion<2>(productOf(ax.value, by.value)) + -Expansion<2>(productOf(ay.value, bx.value))).estimate();
  bool const isExact = ax.tail == 0 && ay.tail == 0 && bx.tail == 0 && by.tail == 0;
  if (isExact || std::abs(result) > ORIENTATION_BOUND_2 * magnitude) return result;

  double const bound = ORIENTATION_BOUND_3 * magnitude + RESULT_BOUND * std::abs(result);
  result += (ax.value * by.tail + by.value * ax.tail) - (ay.value * bx.tail + bx.value * ay.tail);
  if (std::abs(result) > bound) return result;

  return cross(Expansion<2>(ax), Expansion<2>(ay), Expansion<2>(bx), Expansion<2>(by)).sign();
}

double inCircleOfCloseCall(double const* a, double const* b, double const* c, double const* d, double magnitude) {
  bool const isRectangle = findSingle(a[0], b[0], c[0]) == d[0] && findSingle(a[1], b[1], c[1]) == d[1];
  if (isRectangle) return 0;
  double const* const corners[3] = {a, b, c};
  Rounded p[3][2];
  bool isExact = true;
  for (int i = 0; i < 3; ++i) {
    for (int k = 0; k < 2; ++k) {
      p[i][k] = differenceOf(corners[i][k], d[k]);
      isExact = isExact && p[i][k].tail == 0;
    }
  }
  double const result = estimateInCircle(p);
  if (std::abs(result) > IN_CIRCLE_BOUND_2 * magnitude) return result;
  return isExact ? inCircleDeterminant<1>(p) : inCircleDeterminant<2>(p);
}

}
