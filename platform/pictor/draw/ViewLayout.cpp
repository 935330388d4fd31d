#include "pictor/draw/ViewLayout.h"

#include <algorithm>

// Of the rectangle from lo to hi, moved by `move` times the part's shift.
static double distSqr(ViewLayout::Part const& part, double const p[3], double move) {
  double sum = 0;
  for (int c = 0; c < 2; ++c) {
    double const at = p[c] - move * part.shift[c];
    double const gap = std::max({part.lo[c] - at, at - part.hi[c], 0.0});
    sum += gap * gap;
  }
  return sum;
}

// The first part that holds the point has distance 0, and no later one is nearer.
static ViewLayout::Part const* findPart(Arr<ViewLayout::Part> const& parts, double const p[3], double move) {
  auto const nearer = [&](auto const& a, auto const& b) { return distSqr(a, p, move) < distSqr(b, p, move); };
  return parts.empty() ? nullptr : std::min_element(parts.begin(), parts.end(), nearer);
}

void ViewLayout::wholeToBroken(double p[3], double, Trf4 const&, BoundedSpace const&) const {
  if (Part const* part = findPart(m_parts, p, 0)) p[0] += part->shift[0], p[1] += part->shift[1];
}

void ViewLayout::brokenToWhole(double p[3], double, Trf4 const&, BoundedSpace const&) const {
  if (Part const* part = findPart(m_parts, p, 1)) p[0] -= part->shift[0], p[1] -= part->shift[1];
}
