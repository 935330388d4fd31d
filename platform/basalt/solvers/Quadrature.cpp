/*
 * Integrates a vector-valued function adaptively: each piece of the range gets a 15-point
 * estimate, and its distance from the embedded 7-point one serves as the error. integrate() keeps
 * the pieces in a heap and halves the one with the largest error until the errors sum to tol or
 * less, or MAX_PIECES is reached. Only then is the result summed up, so a code from the function
 * leaves it unwritten.
 */
#include "basalt/solvers/Quadrature.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "basalt/Codes.h"

namespace {

// Gauss-Kronrod rule of 15 points on [-1, 1] with the 7-point Gauss rule in it; the last node is the middle.
constexpr int NUM_NODES = 8;
constexpr double NODES[NUM_NODES] = {0.991455371120812639206854697526329, 0.949107912342758524526189684047851,
                                     0.864864423359769072789712788640926, 0.741531185599394439863864773280788,
                                     0.586087235467691130294144691258730, 0.405845151377397166906606412076961,
                                     0.207784955007898467600689403773245, 0};
constexpr double KRONROD[NUM_NODES] = {0.022935322010529224963732008058970, 0.063092092629978553290700663189204,
                                       0.104790010322250183839876322541518, 0.140653259715525918745189590510238,
                                       0.169004726639267902826583426598550, 0.190350578064785409913256402421014,
                                       0.204432940075298892414161999234649, 0.209482141084727828012999174891714};
// Lined up with NODES: a 0 marks a node that only the Kronrod rule uses, so both rules share the
// same 15 values.
constexpr double GAUSS[NUM_NODES] = {0, 0.129484966168869693270611432679082, 0, 0.279705391489276667901467771423780,
                                     0, 0.381830050505118944950369775488975, 0, 0.417959183673469387755102040816327};
constexpr int MAX_PIECES = 1000;
// Of the values, in a sum of them. Where that is above the tolerance, it's as close as one comes; a tolerance of 0 asks for
// more all the same.
constexpr double ROUNDING = 1e-13;

struct Piece {
  double t0, t1;
  std::vector<double> integral;
  double error;  // of all components together

  bool operator<(Piece const& o) const { return error < o.error; }
};

// Fills integral and error from t0 and t1, which the caller sets. For t1 < t0 half is negative,
// which gives the integral its sign.
int integratePiece(crs::Closure2<double, double*, int> const& f, int components, double rounding, Piece* piece) {
  double const centre = (piece->t0 + piece->t1) / 2, half = (piece->t1 - piece->t0) / 2;
  std::vector<double> values(components), gauss(components), magnitudes(components);
  piece->integral.assign(components, 0);
  for (int node = 0; node < NUM_NODES; ++node) {
    for (int side : {-1, 1}) {
      if (int code = f(centre + side * half * NODES[node], values.data())) return code;
      for (int i = 0; i < components; ++i) {
        piece->integral[i] += half * KRONROD[node] * values[i];
        gauss[i] += half * GAUSS[node] * values[i];
        magnitudes[i] += std::abs(half * KRONROD[node] * values[i]);
      }
      if (NODES[node] == 0) break;
    }
  }
  piece->error = 0;
  for (int i = 0; i < components; ++i) {
    double const error = std::abs(piece->integral[i] - gauss[i]);
    // An error within rounding counts as none. Negated so that NaN is added; the total is then
    // NaN, which ends the loop in integrate() and fails its last test.
    if (!(error <= rounding * magnitudes[i])) piece->error += error;
  }
  return 0;
}

}

int integrate(crs::Closure2<double, double*, int> const& f, int components, double t0, double t1, double* result,
              double tol) {
  if (components < 1 || !result || !std::isfinite(t0) || !std::isfinite(t1)) return ERR_BAD_ARGUMENTS;
  double const rounding = tol > 0 ? ROUNDING : 0;
  std::vector<Piece> pieces(1);  // a heap, the worst on top
  pieces[0].t0 = t0;
  pieces[0].t1 = t1;
  if (int code = integratePiece(f, components, rounding, &pieces[0])) return code;

  auto const totalError = [&] {
    double sum = 0;
    for (Piece const& piece : pieces) sum += piece.error;
    return sum;
  };
  while (totalError() > tol && pieces.size() < MAX_PIECES) {
    std::pop_heap(pieces.begin(), pieces.end());
    Piece& low = pieces.back();
    // Copied before low.t1 changes, so high keeps the old end: 0 to 1 becomes 0 to 0.5 and 0.5 to
    // 1.
    Piece high = low;
    low.t1 = high.t0 = (low.t0 + low.t1) / 2;
    if (int code = integratePiece(f, components, rounding, &low)) return code;
    if (int code = integratePiece(f, components, rounding, &high)) return code;
    // push_heap takes in just the last element, so each half is pushed by itself. low goes first,
    // as push_back may move the storage and leave the reference dangling.
    std::push_heap(pieces.begin(), pieces.end());
    pieces.push_back(std::move(high));
    std::push_heap(pieces.begin(), pieces.end());
  }
  std::fill_n(result, components, 0.0);
  for (Piece const& piece : pieces)
    for (int i = 0; i < components; ++i) result[i] += piece.integral[i];
  return totalError() <= tol ? 0 : ERR_FAILURE;
}
