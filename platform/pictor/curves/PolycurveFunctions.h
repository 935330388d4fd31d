// Functions on chains of curves.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class GCurve;

// A place on a chain: a curve and a parameter on it. Ordered along the chain.
struct PolycurveParam {
  int curve = -1;
  double param = 0;

  PolycurveParam() = default;
  PolycurveParam(int curve, double param) : curve(curve), param(param) {}
  bool operator==(PolycurveParam const& other) const = default;
  bool operator<(PolycurveParam const& other) const {
    return curve != other.curve ? curve < other.curve : param < other.param;
  }
};

// Borrowed pointers in the same order. ERR_FAILURE when one is null.
Err makePolycurve(OwnerArr<GCurve> const& curves, Arr<GCurve const*>& polycurve);

// The place nearest to a point, with a raw parameter; ERR_FAR_POINT when that is farther away than the vertex tolerance.
// Where two curves meet it is the start of the later one.
Err invertPointOnPolycurve(Arr<GCurve const*> const& curves, double const* pnt, PolycurveParam& raw);

// Checks an interval of a chain and takes pieces of no length off its ends, so that it never covers more curves than
// before. On a closed chain an end before the start wraps around. An interval whose ends are one place has collapsed, and
// stays as it is; the whole loop, from the start of the first curve to the end of the last, has not.
// ERR_BAD_ARGUMENTS for places that aren't on the chain or, on an open one, in the wrong order.
Err tightenPolycurveInterval(OwnerArr<GCurve> const& curves, bool open, bool normalized, PolycurveParam& start,
                             PolycurveParam& end, bool* collapsed, bool* moved = 0);
