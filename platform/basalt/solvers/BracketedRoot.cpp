#include "basalt/solvers/BracketedRoot.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr double VANISHES = 1e-14;        // a function value that counts as zero at the ends
constexpr double PARAM_ACCURACY = 1e-14;  // absolute up to a parameter of 1, relative beyond
constexpr int MAX_STEPS = 100;

struct Sample {
  double t = 0;
  double value = 0;
};

template <class Function>
Err evaluate(Function& function, double t, Sample* sample) {
  sample->t = t;
  if (Err err = function.f(t, &sample->value)) return err;
  return std::isfinite(sample->value) ? ERR_SUCCESS : ERR_FAILURE;
}

bool vanishes(Sample const& s) { return std::abs(s.value) <= VANISHES; }

bool haveOneSign(Sample const& a, Sample const& b) { return (a.value > 0) == (b.value > 0); }

// Where in the bracket, as a share of the way from `latest` to `opposite`, the parabola through the three samples crosses
// zero; the middle when their values are too uneven for a parabola to be trusted.
double chooseShare(Sample const& latest, Sample const& opposite, Sample const& older) {
  double const xi = (latest.t - opposite.t) / (older.t - opposite.t);
  double const phi = (latest.value - opposite.value) / (older.value - opposite.value);
  if (phi * phi >= xi || (1 - phi) * (1 - phi) >= 1 - xi) return 0.5;
  double const l = latest.value, o = opposite.value, e = older.value;
  return l / (o - l) * e / (o - e) + (older.t - latest.t) / (opposite.t - latest.t) * l / (e - l) * o / (e - o);
}

// Chandrupatla's method, from two ends of different signs. It keeps to the pace of halving where the function is flat or
// jumps, and needs about as many calls as Brent's where it is smooth.
template <class Function>
Err refine(Function& function, Sample latest, Sample opposite, double* root) {
  double share = 0.5;
  for (int numSteps = 1;; ++numSteps) {
    Sample next;
    if (Err err = evaluate(function, latest.t + share * (opposite.t - latest.t), &next)) return err;
    Sample older = latest;
    if (!haveOneSign(next, latest)) std::swap(older, opposite);
    latest = next;

    Sample const& best = std::abs(latest.value) < std::abs(opposite.value) ? latest : opposite;
    double const accuracy = PARAM_ACCURACY / 2 * std::max(1.0, std::abs(best.t));
    double const width = std::abs(opposite.t - latest.t);
    bool const found = width <= 2 * accuracy || best.value == 0;
    if (found || numSteps == MAX_STEPS) {
      *root = best.t;
      return found ? ERR_SUCCESS : ERR_NONE_FOUND;
    }
    share = std::clamp(chooseShare(latest, opposite, older), accuracy / width, 1 - accuracy / width);
  }
}

}

Err BracketedRoot::solve(double a, double b, double* root) {
  if (!root) return ERR_BAD_ARGUMENTS;
  Sample first, last;
  if (Err err = evaluate(*this, a, &first)) return err;
  if (Err err = evaluate(*this, b, &last)) return err;
  if (vanishes(first) || vanishes(last)) {
    *root = vanishes(first) ? a : b;
    return ERR_SUCCESS;
  }
  if (haveOneSign(first, last)) return ERR_BAD_ARGUMENTS;
  return refine(*this, first, last, root);
}

Err FindBracketedRoot::go(double a, double b, double* root) {
  if (!root) return ERR_BAD_ARGUMENTS;
  Sample first, last;
  if (Err err = evaluate(*this, a, &first)) return err;
  if (Err err = evaluate(*this, b, &last)) return err;
  if (!haveOneSign(first, last)) return refine(*this, first, last, root);
  double const crossing = b - last.value * ((b - a) / (last.value - first.value));
  if (!std::isfinite(crossing)) return ERR_FAILURE;
  *root = crossing;
  return ERR_SUCCESS;
}
