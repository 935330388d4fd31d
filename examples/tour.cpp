// A short tour: curves, a surface, where they meet, a triangulated region, and a wall with an opening.
#include <cstdio>

#include "Triangulation/delaunay/DelaunayTriangulation.h"
#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "curves/crossings/IntersectCurves.h"
#include "curves/loops/CurveLoop.h"
#include "history/LocalGeomGenerator.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/CylSurf.h"
#include "topology/geometry/Geometry.h"
#include "topology/validation/GeomValidationInfo.h"
#include "topology/validation/GeomValidationOptions.h"

static void showCurves() {
  GArc circle;
  circle.setRadius(1.4142135623730951);
  double const centre[3] = {0, 0, 0}, x[3] = {1, 0, 0}, y[3] = {0, 1, 0};
  GEllipse const ellipse(centre, 2, 1, x, y);
  Arr<double[3]> pnts;
  intersectCurves(&circle, &ellipse, /*withinBounds1=*/false, /*withinBounds2=*/false, /*normalized1=*/false,
                  /*normalized2=*/false, nullptr, nullptr, &pnts);
  std::printf("A circle and an ellipse meet in %d points:\n", pnts.size());
  for (int i = 0; i < pnts.size(); ++i) std::printf("  (%.7f, %.7f)\n", pnts[i][0], pnts[i][1]);
}

static void showSurface() {
  // A pipe of radius 2 feet that rises along z, and a beam that runs through it.
  Owner<CylSurf> const pipe = CylSurf::create(Frame(), 2);
  GLine const beam(XYZ(-5, 1, 0), XYZ(5, 1, 4));
  Arr<double[2]> uvs;
  Arr<double[3]> pnts;
  intersectSurfWithCurve(pipe.get(), &beam, /*bounded=*/true, /*normalized=*/false, &uvs, nullptr, &pnts);
  std::printf("A beam passes the wall of a pipe at:\n");
  for (int i = 0; i < pnts.size(); ++i)
    std::printf("  (%.4f, %.4f, %.4f), which is u = %.4f, v = %.4f on the pipe\n", pnts[i][0], pnts[i][1], pnts[i][2],
                uvs[i][0], uvs[i][1]);

  double uv[2], dist;
  if (!pipe->projectPntToSurf(XYZ(3, 4, 5), uv, &dist))
    std::printf("The point (3, 4, 5) is %g feet from the wall.\n", dist);
}

static void showTriangulation() {
  // A slab of 10 by 10 feet with a shaft of 4 by 4.
  double const corners[][2] = {{0, 0}, {10, 0}, {10, 10}, {0, 10}, {3, 3}, {3, 7}, {7, 7}, {7, 3}};
  Arr<double[2]> points;
  for (auto const& corner : corners) points.append(corner);
  Arr<Arr<int>> loops(2);
  for (int i = 0; i < 8; ++i) loops[i / 4].append(i);
  Arr<int[3]> triangles;
  if (DelaunayTriangulation::triangulatePlanarRegion(points, loops, triangles, nullptr)) return;
  double area = 0;
  for (int i = 0; i < triangles.size(); ++i) {
    double a[2], b[2];
    vecSub2d(points[triangles[i][1] - 1], points[triangles[i][0] - 1], a);
    vecSub2d(points[triangles[i][2] - 1], points[triangles[i][0] - 1], b);
    area += vecCross2d(a, b) / 2;
  }
  std::printf("A slab with a shaft becomes %d triangles of %g square feet together.\n", triangles.size(), area);
}

// An upright rectangle in the plane y = 0. Each of its lines has an id, from which the faces of a solid get their tags.
static Owner<CurveLoop> makeOutline(XYZ const& low, XYZ const& high, bool isHole, int firstId) {
  XYZ const corners[] = {low, XYZ(low.x, 0, high.z), high, XYZ(high.x, 0, low.z)};
  Owner<CurveLoop> outline(new CurveLoop(/*open=*/false));
  for (int i = 0; i < 4; ++i) {
    int const from = isHole ? (4 - i) % 4 : i, to = isHole ? 3 - i : (i + 1) % 4;
    outline->append(new GLine(corners[from], corners[to], firstId + i));
  }
  return outline;
}

static void showWall() {
  // 20 feet long, 10 high and 1 thick, with a window of 4 by 4.
  OwnerArr<CurveLoop> outlines;
  outlines.append(makeOutline(XYZ(0, 0, 0), XYZ(20, 0, 10), /*isHole=*/false, 1));
  outlines.append(makeOutline(XYZ(8, 0, 3), XYZ(12, 0, 7), /*isHole=*/true, 5));

  LocalGeomGenerator tags;
  Geometry wall{TessEpsCntrl()};
  wall.setCurGeomGenerator(&tags);
  double const acrossTheWall[3] = {0, 1, 0};
  Err const err = wall.extrudeCurveLoops(outlines, acrossTheWall, /*distance=*/1, /*bottomType=*/-1, /*topType=*/-1,
                                         /*capKey=*/-1, /*edgeKey=*/-1, ElementId(), ElementId());
  GeomValidationInfo problem;
  double volume = 0;
  if (err || !wall.validate(GVT_SOLID, &problem) || wall.computeVolume(&volume, /*allowOpen=*/false)) {
    std::printf("The wall is no solid.\n");
    return;
  }
  std::printf("A wall with a window is a valid solid of %d faces and %g cubic feet.\n", wall.getNumActiveFaces(),
              volume);
}

int main() {
  showCurves();
  showSurface();
  showTriangulation();
  showWall();
}
