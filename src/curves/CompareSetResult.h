// What an intersection of two curves, or of a curve and a surface, came to.
#pragma once

enum CompareSetResult : int {
  CSR_DISJOINT = 4,  // no common point
  CSR_POINTS = 8,    // isolated points
  CSR_WHOLE_A = 16,  // one lies wholly on the other; for a surface: the curve lies on it
  CSR_WHOLE_B = 32,
  CSR_OVERLAP = 64,  // common stretches
  CSR_FAILURE = 128  // bad input or a failed computation
};
