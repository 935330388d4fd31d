#include "pictor/curves/splines/SplineInterpolation.h"

#include "basalt/Vectors.h"

namespace {
// One equation for each node: lower, diagonal and upper coefficient, and the three coordinates of the right side.
struct Row {
  double lower = 0, diagonal = 1, upper = 0;
  double rhs[3] = {0, 0, 0};
};

void setRow(Row* row, double lower, double diagonal, double upper, double const* rhs) {
  *row = {lower, diagonal, upper, {rhs[0], rhs[1], rhs[2]}};
}

struct Chord {
  double length;  // of the parameter range
  double slope[3];
};

Chord getChord(Arr<double> const& params, Arr<double[3]> const& pnts, int i) {
  Chord chord;
  chord.length = params[i + 1] - params[i];
  vecSub(pnts[i + 1], pnts[i], chord.slope);
  vecScale(chord.slope, 1 / chord.length, chord.slope);
  return chord;
}

// Equal second derivatives of two neighbouring spans at their common node.
void setSmoothRow(Row* row, Chord const& before, Chord const& after) {
  double rhs[3];
  vecLinCom(3 * after.length, before.slope, 3 * before.length, after.slope, rhs);
  setRow(row, after.length, 2 * (before.length + after.length), before.length, rhs);
}

// Elimination without pivoting: each row but a free end's is dominated by its diagonal. The solution replaces the right side.
void solveTridiagonal(Arr<Row>* rows) {
  int const n = rows->size();
  for (int i = 1; i < n; ++i) {
    Row const& above = (*rows)[i - 1];
    Row& row = (*rows)[i];
    double const factor = row.lower / above.diagonal;
    row.diagonal -= factor * above.upper;
    vecLinCom(1, row.rhs, -factor, above.rhs, row.rhs);
  }
  for (int i = n - 1; i >= 0; --i) {
    Row& row = (*rows)[i];
    if (i + 1 < n) vecLinCom(1, row.rhs, -row.upper, (*rows)[i + 1].rhs, row.rhs);
    vecScale(row.rhs, 1 / row.diagonal, row.rhs);
  }
}

// The first row's lower and the last row's upper coefficient couple the two ends. The system is the tridiagonal one plus
// the product of the vectors (gamma, 0 ... 0, last.upper) and (1, 0 ... 0, first.lower / gamma).
void solveCyclic(Arr<Row>* rows) {
  int const n = rows->size();
  Row& first = rows->front();
  Row& last = rows->back();
  if (n == 1) {  // the node is its own neighbour
    vecScale(first.rhs, 1 / (first.lower + first.diagonal + first.upper), first.rhs);
    return;
  }
  if (n == 2) {  // both neighbours are the other node
    first.upper += first.lower;
    last.lower += last.upper;
    return solveTridiagonal(rows);
  }
  double const gamma = -first.diagonal;
  double const lastFactor = first.lower / gamma;
  double const column[2] = {gamma, last.upper};
  first.diagonal -= gamma;
  last.diagonal -= last.upper * lastFactor;

  Arr<Row> correction = *rows;
  for (Row& row : correction) vecZero(row.rhs);
  correction.front().rhs[0] = column[0];
  correction.back().rhs[0] = column[1];
  solveTridiagonal(rows);
  solveTridiagonal(&correction);

  double const divisor = 1 + correction.front().rhs[0] + lastFactor * correction.back().rhs[0];
  double factors[3];
  vecLinCom(1 / divisor, first.rhs, lastFactor / divisor, last.rhs, factors);
  for (int i = 0; i < n; ++i) vecLinCom(1, (*rows)[i].rhs, -correction[i].rhs[0], factors, (*rows)[i].rhs);
}
}  // namespace

void interpolateSplineDerivatives(Arr<double> const& params, Arr<double[3]> const& pnts, double const* startDeriv,
                                  double const* endDeriv, bool periodic, Arr<double[3]>* derivs) {
  int const n = params.size();
  Chord const firstChord = getChord(params, pnts, 0);
  Chord const lastChord = getChord(params, pnts, n - 2);
  derivs->resize(n);
  if (n == 2 && !periodic && !startDeriv && !endDeriv) {
    for (int i = 0; i < 2; ++i) vecScale(firstChord.slope, 1, (*derivs)[i]);
    return;
  }

  Arr<Row> rows(periodic ? n - 1 : n);
  Chord before = periodic ? lastChord : firstChord;
  for (int i = periodic ? 0 : 1; i < n - 1; ++i) {
    Chord const after = getChord(params, pnts, i);
    setSmoothRow(&rows[i], before, after);
    before = after;
  }
  if (periodic) {
    solveCyclic(&rows);
  } else {
    double const freeStart[3] = {2 * firstChord.slope[0], 2 * firstChord.slope[1], 2 * firstChord.slope[2]};
    double const freeEnd[3] = {2 * lastChord.slope[0], 2 * lastChord.slope[1], 2 * lastChord.slope[2]};
    setRow(&rows.front(), 0, 1, startDeriv ? 0 : 1, startDeriv ? startDeriv : freeStart);
    setRow(&rows.back(), endDeriv ? 0 : 1, 1, 0, endDeriv ? endDeriv : freeEnd);
    solveTridiagonal(&rows);
  }
  for (int i = 0; i < n; ++i) vecScale(rows[i % rows.size()].rhs, 1, (*derivs)[i]);
}
