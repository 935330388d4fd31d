// A program that has a class `Plane` of its own still gets right results from the module.
#include <cmath>

#include "booleans/solid/BooleanSolids.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/geometry/Geometry.h"

double getHeight();  // see Plane.cpp

static Err addCube(Geometry& body, double low, double high) {
  XYZ const corners[] = {{low, low, low}, {high, low, low}, {high, high, low}, {low, high, low}}, up(0, 0, 1);
  CurveLoop outline(/*open=*/false);
  for (int i = 0; i < 4; ++i) outline.append(new GLine(corners[i], corners[(i + 1) % 4], /*tag=*/i + 1));
  return body.extrudeCurveLoop(&outline, up, high - low, /*bottomType=*/-1, /*topType=*/-1, /*capKey=*/1,
                               /*edgeKey=*/1, ElementId(), ElementId());
}

int main() {
  Geometry body{TessEpsCntrl()}, tool{TessEpsCntrl()};
  if (addCube(body, 0, 4) || addCube(tool, 2, 6)) return 1;
  if (booleanSolidsCopySecondOperand(&body, &tool, BtDifference, BooleanOptionsCopy(), /*bGeom0Inverted=*/false,
                                     /*bGeom1Inverted=*/false)) {
    return 1;
  }
  double volume = 0;
  if (body.computeVolume(&volume, /*allowOpen=*/false)) return 1;
  return std::abs(volume - 56) < 1e-9 && getHeight() == 1 ? 0 : 1;
}
