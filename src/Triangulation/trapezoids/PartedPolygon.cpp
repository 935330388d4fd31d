#include "Triangulation/trapezoids/PartedPolygon.h"

#include <cmath>

bool PartedPolygon::init(Arr<int> const& givenSizes, Arr<double[2]> const& givenPoints, double minSide,
                         double distance) {
  points.append(UV());
  numbers.append(0);
  int first = 1;
  for (int const size : givenSizes) {
    int const end = first + size, firstAdded = points.size();
    if (size < 3 || end > givenPoints.size() || !addLoop(givenPoints, first, end, minSide)) return false;
    loopSizes.append(points.size() - firstAdded);
    if (distance != 0) widenLoop(firstAdded, points.size(), distance);
    first = end;
  }
  return !loopSizes.empty();
}

bool PartedPolygon::addLoop(Arr<double[2]> const& givenPoints, int first, int end, double minSide) {
  auto const coincide = [&](UV const& a, UV const& b) { return vecDist2d(a, b) <= minSide; };
  auto const addTriangle = [this](int a, int b, int c) {
    int const triangle[3] = {a, b, c};
    cutOff.append(triangle);
  };
  int const firstAdded = points.size();
  for (int i = first; i < end; ++i) {
    UV const point = givenPoints[i];
    if (!std::isfinite(point.u) || !std::isfinite(point.v)) return false;
    if (i > first && coincide(point, points.back())) {
      addTriangle(numbers.back(), i, i + 1 < end ? i + 1 : first);
    } else {
      points.append(point);
      numbers.append(i);
    }
  }
  while (points.size() > firstAdded + 1 && coincide(points.back(), points[firstAdded])) {
    int const number = numbers.back();
    points.resize(points.size() - 1);
    numbers.resize(numbers.size() - 1);
    addTriangle(numbers.back(), number, first);
  }
  return points.size() >= firstAdded + 3;
}

void PartedPolygon::widenLoop(int first, int end, double distance) {
  UV const start = points[first];
  UV before = points[end - 1];
  for (int i = first; i < end; ++i) {
    UV const point = points[i];
    UV arrival = point - before, departure = (i + 1 < end ? UV(points[i + 1]) : start) - point;
    (void)arrival.makeUnit();
    (void)departure.makeUnit();
    UV const along = arrival + departure;
    UV outwards(along.v, -along.u);
    if (!outwards.makeUnit()) vecLinCom2d(1, point, distance, outwards, points[i]);
    before = point;
  }
}
