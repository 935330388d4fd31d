// Roots of a function of one variable between two bounds.
#pragma once

#include "basalt/Codes.h"

// Finds a root between two parameters where the function has different signs.
class BracketedRoot {
 public:
  virtual ~BracketedRoot() = default;

  // The function. A null output is ERR_BAD_ARGUMENTS.
  virtual Err f(double t, double* value) = 0;

  // a and b may come in either order; an end where the function vanishes is a root. ERR_BAD_ARGUMENTS: no change of
  // sign, *root keeps its value. ERR_NONE_FOUND: too many steps, *root is the best so far and usable. An error of the
  // function comes back unchanged.
  Err solve(double a, double b, double* root);
};

// Also answers for ends of one sign: then with the point, maybe outside the bounds, where the line through the two ends
// reaches zero. The caller judges whether that is near enough.
class FindBracketedRoot {
 public:
  virtual ~FindBracketedRoot() = default;

  // The function. A null output is ERR_BAD_ARGUMENTS.
  virtual Err f(double t, double* value) = 0;

  // a is the end with the larger value. ERR_FAILURE: the ends have one value, no line leads to a root.
  Err go(double a, double b, double* root);
};
