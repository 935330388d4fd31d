/*
 * Finds the triangle of a quadtree that holds a point of the plane, and uses the weights of its
 * corners to interpolate a point on it. The tree supplies candidates, and the first one whose
 * weights are all non-negative, within a small slack, is taken.
 */
#include "VHLR/quadtree/GQuadTree.h"
#include "VHLR/quadtree/GQuadTreePoints.h"
#include "VHLR/quadtree/GQuadTreeTriangle.h"
#include "basalt/Planar.h"
#include "gnodeutil/meshes/GPolyMeshUtil.h"

// Of a triangle in the plane, positive when anticlockwise.
static double getArea(double const* a, double const* b, double const* c) {
  double ab[2], ac[2];
  vecSub2d(b, a, ab);
  vecSub2d(c, a, ac);
  return 0.5 * vecCross2d(ab, ac);
}

bool GPolyMeshUtil::getBarycentricCoords(double const* const pnt, GQuadTree const* tree, GQuadTreeTriangle** triangle,
                                         double* coords) {
  constexpr double SMALLEST_AREA = 1.0000000000000002e-14, SLACK = 1.0000000000000001e-07;
  GFastArray found;
  (void)tree->find(GQuadTreePoint(pnt), found);
  for (int i = 0; i < found.size(); ++i) {
    auto* candidate = static_cast<GQuadTreeTriangle*>(found[i]);
    double const *p0 = candidate->getVert(0), *p1 = candidate->getVert(1), *p2 = candidate->getVert(2);
    double const area = getArea(p0, p1, p2);
    // Leaves out clockwise triangles, whose area is negative, and flat ones, which would make the
    // divisions below meaningless.
    if (area < SMALLEST_AREA) continue;
    // Each weight is the share of the area opposite its corner. For (0, 0), (4, 0), (0, 4) and the
    // point (1, 1) they are 4/8, 2/8 and the remaining 0.25.
    coords[0] = getArea(pnt, p1, p2) / area;
    coords[1] = getArea(p0, pnt, p2) / area;
    coords[2] = 1 - coords[0] - coords[1];
    // The slack keeps points on a shared edge from falling between two triangles. Rejected
    // candidates have overwritten coords too, so these count only when the result is true.
    if (coords[0] < -SLACK || coords[1] < -SLACK || coords[2] < -SLACK) continue;
    *triangle = candidate;
    return true;
  }
  return false;
}

bool GPolyMeshUtil::evaluateWithProjectiveInterpolant(double const* const pnt, GQuadTree const* tree,
                                                      double* const out) {
  GQuadTreeTriangle* triangle = nullptr;
  double coords[3];
  if (!getBarycentricCoords(pnt, tree, &triangle, coords)) return false;
  XYZ sum;
  for (int i = 0; i < 3; ++i) sum = sum + XYZ(triangle->getVert(i)) * coords[i];
  // Reads x, y and z as three consecutive numbers; out needs room for three.
  std::copy_n(&sum.x, 3, out);
  return true;
}
