#include "VHLR/clipping/BoundedSpaces.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "BoundedSpaceUtils";

void boundedSpaceFromOutline(Outline const& box, double scale, BoundedSpace& out) {
  out.setOrig((box.getMinimumPoint() + box.getMaximumPoint()) * 0.5);
  for (int axis = 0; axis < 3; ++axis) {
    out.setBasis(axis, vecGetBasis(axis));
    double const half = std::abs(box.m_max[axis] - box.m_min[axis]) * (scale * 0.5);
    for (int const side : {0, 1}) {
      out.setBoundOffset(axis, side, side == 0 ? half : -half);
      out.setBoundActive(axis, side, true);
    }
  }
}

// Overlap

namespace {

struct SpaceCorners {
  XYZ pnts[8];  // by their sides: 4 of axis 0, 2 of axis 1, 1 of axis 2

  explicit SpaceCorners(BoundedSpace const& space) {
    Trf const toModel = space.getInvertedTrf();
    for (int i = 0; i < 8; ++i) {
      for (int axis = 0; axis < 3; ++axis) pnts[i][axis] = space.getBoundOffset(axis, i >> (2 - axis) & 1);
      toModel.transformPoint(pnts[i]);
    }
  }
  int countInside(BoundedSpace const& space) const {
    return static_cast<int>(
        std::count_if(pnts, pnts + 8, [&](XYZ const& pnt) { return space.pointInsideBoundedSpace(pnt); }));
  }
};

BoundedSpace limitInactiveBounds(BoundedSpace space, int numAxes) {
  constexpr double FAR_AWAY = 1e6;
  for (int axis = 0; axis < numAxes; ++axis)
    for (int const side : {0, 1})
      if (!space.getBoundActive(axis, side)) space.setBoundOffset(axis, side, side == 0 ? FAR_AWAY : -FAR_AWAY);
  return space;
}

double getRadius(BoundedSpace const& space, int numAxes) {
  double sum = 0;
  for (int axis = 0; axis < numAxes; ++axis) {
    double const half = (space.getBoundOffset(axis, 0) - space.getBoundOffset(axis, 1)) / 2;
    sum += half * half;
  }
  return std::sqrt(sum);
}

bool edgesEnterThroughPlanes(SpaceCorners const& corners, BoundedSpace const& space, int numAxes) {
  constexpr int EDGES[12][2] = {{0, 1}, {0, 2}, {0, 4}, {1, 3}, {1, 5}, {2, 3},
                                {2, 6}, {3, 7}, {4, 5}, {4, 6}, {5, 7}, {6, 7}};
  for (int axis = 0; axis < numAxes; ++axis) {
    for (int const side : {0, 1}) {
      XYZ pnt, normal;
      space.getPlane(axis, side, pnt, normal);
      Plane const plane(normal, pnt);
      for (auto const& [a, b] : EDGES) {
        GLine const edge(corners.pnts[a], corners.pnts[b]);
        Arr<double[3]> crossings;
        (void)intersectSurfWithCurve(&plane, &edge, /*bounded=*/true, /*normalized=*/false, /*uvs=*/nullptr,
                                     /*params=*/nullptr, &crossings);
        for (auto const& crossing : crossings)
          if (space.pointInsideBoundedSpace(crossing)) return true;
      }
    }
  }
  return false;
}

}

bool boundedSpacesIntersect(BoundedSpace const& a, BoundedSpace const& b, bool anyCornerInside, int numAxes) {
  BoundedSpace const spaces[2] = {limitInactiveBounds(a, numAxes), limitInactiveBounds(b, numAxes)};
  XYZ centres[2];
  for (int const i : {0, 1}) spaces[i].getCenterPoint(centres[i]);
  if (vecDist(centres[0], centres[1]) > getRadius(spaces[0], numAxes) + getRadius(spaces[1], numAxes) + DOUBLE_EPS)
    return false;

  SpaceCorners const corners[2] = {SpaceCorners(spaces[0]), SpaceCorners(spaces[1])};
  for (int const i : {0, 1}) {
    int const numInside = corners[i].countInside(spaces[1 - i]);
    if (numInside > 0 && (anyCornerInside || numInside < 8)) return true;
  }
  return edgesEnterThroughPlanes(corners[1], spaces[0], numAxes) ||
         edgesEnterThroughPlanes(corners[0], spaces[1], numAxes);
}

// Axes

int findParallelBasisVector(BoundedSpace const& space, XYZ const& dir) {
  for (int axis = 0; axis < 3; ++axis)
    if (vecsAreParallelExact(space.basis(axis), dir)) return axis;
  return -1;
}

// Against the sense of the old axis the two sides change places.
static void copyBounds(BoundedSpace const& from, int fromAxis, int sense, BoundedSpace& to, int toAxis) {
  for (int const side : {0, 1}) {
    int const fromSide = sense > 0 ? side : 1 - side;
    to.setBoundOffset(toAxis, side, sense * from.getBoundOffset(fromAxis, fromSide));
    to.setBoundActive(toAxis, side, from.getBoundActive(fromAxis, fromSide));
  }
}

void createNormalizedCopyOfBoundedSpace(BoundedSpace const& in, BoundedSpace& out) {
  BoundedSpace const original = in;  // may be the output
  out = original;
  XYZ const z = vecGetBasis(2);
  int upright = 0;
  while (upright < 3 && !vecsAreParallel(original.basis(upright), z)) ++upright;
  if (upright == 3) return A_WARN(8, "BoundedSpace had bad basis vectors");

  int const first = (upright + 1) % 3, second = (upright + 2) % 3;
  XYZ const x = original.basis(first);
  XYZ y;
  vecCross(z, x, y);
  int const sense = vecsAreParallel(y, original.basis(second));
  if (sense == 0) return A_WARN(8, "BoundedSpace had bad basis vectors");

  out.setBasis(0, x);
  out.setBasis(1, y);
  out.setBasis(2, z);
  copyBounds(original, first, /*sense=*/1, out, 0);
  copyBounds(original, second, sense, out, 1);
  copyBounds(original, upright, vecsAreParallel(original.basis(upright), z), out, 2);
}

// Boxes

bool intersectOutlineWithBoundedSpaceOutline(BoundedSpace const& space, Outline& box) {
  Outline outline;
  return space.getOutline(/*unlimited=*/true, &outline, false) && box.setToIntersection(outline, 3, DOUBLE_EPS);
}

void moveInactiveClipPlanesOutsideTheOutline(Outline const& box, BoundedSpace& space) {
  double const margin = 10 * TessEpsCntrl().getVertexEps();
  for (int axis = 0; axis < 3; ++axis) {
    for (int const side : {0, 1}) {
      XYZ pnt, normal;
      space.getPlane(axis, side, pnt, normal);
      if (!space.getBoundActive(axis, side)) {
        double farthest = -UNSET_DOUBLE;  // behind the plane
        for (int i = 0; i < 8; ++i) farthest = std::max(farthest, -vecDot(box.getCorner(i) - pnt, normal));
        space.moveBound(axis, side, normal * -farthest);
        space.setBoundActive(axis, side, true);
      }
      space.moveBound(axis, side, normal * -margin);
    }
    double const offsets[2] = {space.getBoundOffset(axis, 0), space.getBoundOffset(axis, 1)};
    if (offsets[1] <= offsets[0]) continue;
    space.setBoundOffset(axis, 0, offsets[1]);
    space.setBoundOffset(axis, 1, offsets[0]);
  }
}
