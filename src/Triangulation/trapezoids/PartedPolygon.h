// A polygon whose corners coincide or whose loops touch, with its corners moved just so far apart that the
// trapezoidation tells them apart.
#pragma once

#include "basalt/containers/Arr.h"
#include "basalt/geometry/UV.h"

struct PartedPolygon {
  Arr<int> loopSizes;
  Arr<double[2]> points;  // behind a placeholder
  Arr<int> numbers;       // of the points in the given polygon, likewise
  Arr<int[3]> cutOff;     // triangles without width at corners that coincide with the one before them

  // Moves the corners away from the inside, or into it when the distance is negative. Of the corners within
  // `minSide` of the one before them only the triangles are left. The given points stand behind a placeholder, too.
  // False when a loop is no polygon.
  bool init(Arr<int> const& givenSizes, Arr<double[2]> const& givenPoints, double minSide, double distance);

 private:
  bool addLoop(Arr<double[2]> const& givenPoints, int first, int end, double minSide);
  void widenLoop(int first, int end, double distance);
};
