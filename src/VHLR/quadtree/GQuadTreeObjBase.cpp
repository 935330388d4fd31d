#include "VHLR/quadtree/GQuadTreeObjBase.h"

#include <algorithm>
#include <cmath>

#include "basalt/Planar.h"
#include "basalt/geometry/SignOf.h"

void GQuadTreeObjBase::draw() {}
void GQuadTreeObjBase::cellCounter(int) {}

static double cross(double const* a, double const* b, double const* c, int i, int j) {
  return (b[i] - a[i]) * (c[j] - a[j]) - (c[i] - a[i]) * (b[j] - a[j]);
}

int GQuadTreeObjBase::areaSign(double const* a, double const* b, double const* c, int i, int j) {
  double scale = 1e-9;
  for (double const* p : {a, b, c}) scale = std::max(scale, p[i] * p[i] + p[j] * p[j]);
  return signOf(cross(a, b, c, i, j), 1e-9 * scale);
}

int GQuadTreeObjBase::areaSignExact(double const* a, double const* b, double const* c, int i, int j) {
  return signOf(cross(a, b, c, i, j), 1e-18);
}

bool GQuadTreeObjBase::between(double const* a, double const* b, double const* c) {
  int const i = std::fabs(b[0] - a[0]) >= std::fabs(b[1] - a[1]) ? 0 : 1;
  return (a[i] + DOUBLE_EPS < c[i] && c[i] < b[i] - DOUBLE_EPS) ||
         (b[i] + DOUBLE_EPS < c[i] && c[i] < a[i] - DOUBLE_EPS);
}

int GQuadTreeObjBase::code(double const (*box)[3], double x, double y) {
  int const horizontal = x < box[0][0] ? 1 : x > box[1][0] ? 2 : 0;
  return horizontal + (y < box[0][1] ? 4 : y > box[1][1] ? 8 : 0);
}

int GQuadTreeObjBase::angle(double const (*box)[3], double x, double y) {
  bool const above = y > box[1][1], below = y < box[0][1];
  if (x < box[0][0]) return above ? 3 : below ? 5 : 4;
  if (x > box[1][0]) return above ? 1 : below ? 7 : 0;
  return above ? 2 : below ? 6 : 0;
}

bool GQuadTreeObjBase::clip(double const (*box)[3], double x0, double y0, double x1, double y1) {
  return clip(box, x0, y0, x1, y1, nullptr);
}

static int wrapOctants(int turn) {
  if (std::abs(turn) <= 3) return turn;
  return turn < 0 ? turn + 8 : turn - 8;
}

bool GQuadTreeObjBase::clip(double const (*box)[3], double x0, double y0, double x1, double y1, int* winding) {
  // Four cuts bring both ends into the rectangle or show that it is missed. Only rounding next to a corner asks for more,
  // and there the segment touches.
  constexpr int MAX_CUTS = 16;
  double p[2] = {x0, y0}, q[2] = {x1, y1};
  int codeP = code(box, p[0], p[1]), codeQ = code(box, q[0], q[1]);
  for (int cuts = 0; codeP | codeQ; ++cuts) {
    if (codeP & codeQ) {
      if (!winding) return false;
      // An end that has come into the rectangle shares no bit: until now only the start has moved.
      int const middle = angle(box, p[0], p[1]);
      *winding = wrapOctants(angle(box, x0, y0) - middle) + wrapOctants(middle - angle(box, x1, y1));
      return false;
    }
    if (cuts == MAX_CUTS) return true;
    if (!codeP) {
      std::swap(p[0], q[0]);
      std::swap(p[1], q[1]);
      std::swap(codeP, codeQ);
    }
    // The lowest bit names the side on which the end is brought.
    int const c = codeP & 3 ? 0 : 1;
    double const bound = box[codeP & (c == 0 ? 1 : 4) ? 0 : 1][c];
    p[1 - c] += (q[1 - c] - p[1 - c]) * ((bound - p[c]) / (q[c] - p[c]));
    p[c] = bound;
    codeP = code(box, p[0], p[1]);
  }
  return true;
}
