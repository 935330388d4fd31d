// Simple polygons of many shapes, with and without holes.
#pragma once

#include <cmath>
#include <numbers>
#include <random>

#include "basalt/containers/Arr.h"
#include "basalt/geometry/UV.h"

// The outer loop comes first and runs counter-clockwise, holes run clockwise. Loops stand one after another.
struct TestPolygon {
  Arr<double[2]> points;
  Arr<int> loopSizes;
  Arr<double[2]> holePoints;  // one inside each hole

  // The outer loop is counted in loopSizes too, so a polygon without holes gives 1 - 1 = 0.
  int holeCount() const { return loopSizes.size() - 1; }
};

class RandomPolygons {
 public:
  explicit RandomPolygons(unsigned seed) : m_random(seed) {}

  // The outer loop must be finished before the holes are made, so that it comes first. Moving
  // comes last because it has to take the holes and their inner points along. m_loop needs no
  // reset, as finishLoop() empties it.
  TestPolygon next() {
    m_polygon = {};
    m_rooms.clear();
    switch (pick(0, 2)) {
      case 0:
        makeStar();
        break;
      case 1:
        makeSkyline();
        break;
      default:
        makeSpiral();
    }
    finishLoop();
    if (pick(0, 1)) makeHoles();
    if (pick(0, 1)) moveAll();
    return m_polygon;
  }

 private:
  struct Room {
    double x, y, radius;  // a disc inside the outer loop, apart from the other ones
  };

  double pick(double low, double high) { return std::uniform_real_distribution<>(low, high)(m_random); }
  // Both ends are included: pick(0, 1) gives 0 or 1, while pick(0.0, 1.0) calls the overload
  // above.
  int pick(int low, int high) { return std::uniform_int_distribution<>(low, high)(m_random); }
  void add(double x, double y) { m_loop.append(UV(x, y)); }
  void addPolar(Room const& centre, double angle, double radius) {
    add(centre.x + radius * std::cos(angle), centre.y + radius * std::sin(angle));
  }

  void addStar(Room const& room, double minRadius, double direction) {
    int const count = pick(5, 30);
    for (int i = 0; i < count; ++i) {
      // Each corner stays within its own sector, so the angles keep their order and the loop can't
      // cross itself. With 5 corners the widest gap is 1.8 * 72 = 129.6 degrees; being below 180,
      // it leaves the centre inside.
      double const angle = direction * 2 * std::numbers::pi * (i + pick(0.1, 0.9)) / count;
      addPolar(room, angle, pick(minRadius, room.radius));
    }
  }
  void makeStar() {
    addStar({0, 0, 10}, 1, 1);
    for (double const x : {-0.12, 0.12}) {
      for (double const y : {-0.12, 0.12}) m_rooms.append({x, y, 0.1});
    }
  }

  // Steps along the axes; columns of one height leave points on a straight side.
  void makeSkyline() {
    int const count = pick(2, 15);
    auto const addSide = [&](int first, int step, int low, int high) {
      int last = 0;
      for (int i = 0; i < count; ++i) {
        int const height = pick(low, high), x = first + i * step;
        // The corner would repeat the end of the column before if the heights are equal. Zero lies
        // outside both height ranges, so the first column gets its corner in any case.
        if (height != last) add(x, height);
        add(x + step, height);
        last = height;
      }
    };
    addSide(0, 1, -3, -1);
    addSide(count, -1, 2, 5);
    // The lower side ends at -1 or below and the upper one begins at 2, so discs from 0.05 to 0.95
    // fit between them.
    for (int i = 0; i < count; ++i) m_rooms.append({i + 0.5, 0.5, 0.45});
  }

  void makeSpiral() {
    int const count = pick(4, 60);
    // A full turn takes about 21 steps and widens the radius by about 1.05. That is more than the
    // band's width of 0.6, so the windings stay apart.
    auto const radiusAt = [](int i) { return 1 + 0.05 * i; };
    for (int i = 0; i < count; ++i) addPolar({}, 0.3 * i, radiusAt(i) + 0.3);
    for (int i = count; i-- > 0;) addPolar({}, 0.3 * i, radiusAt(i) - 0.3);
    for (int i = 1; i + 1 < count; ++i) {
      m_rooms.append({radiusAt(i) * std::cos(0.3 * i), radiusAt(i) * std::sin(0.3 * i), 0.1});
    }
  }

  void makeHoles() {
    for (Room const& room : m_rooms) {
      // About one room in three gets a hole.
      if (pick(0, 2)) continue;
      addStar(room, 0.3 * room.radius, -1);
      finishLoop();
      m_polygon.holePoints.append(UV(room.x, room.y));
    }
  }

  // Some sides get a point in their middle, some one next to their start.
  void finishLoop() {
    int const before = m_polygon.points.size();
    bool const addsPoints = pick(0, 1);
    for (int i = 0; i < m_loop.size(); ++i) {
      double const* const p = m_loop[i];
      double const* const q = m_loop[(i + 1) % m_loop.size()];
      m_polygon.points.append(p);
      if (!addsPoints || pick(0, 3)) continue;
      // The tiny value makes a point that almost coincides with the start of the side.
      double const t = pick(0, 1) ? 0.5 : 1e-11;
      m_polygon.points.append(UV(p[0] + t * (q[0] - p[0]), p[1] + t * (q[1] - p[1])));
    }
    m_polygon.loopSizes.append(m_polygon.points.size() - before);
    m_loop.clear();
  }

  // Turned sides are straight only up to rounding.
  void moveAll() {
    double const angle = pick(0.0, 6.0), scale = std::exp2(pick(-5.0, 5.0));
    double const c = scale * std::cos(angle), s = scale * std::sin(angle), dx = pick(-9.0, 9.0), dy = pick(-9.0, 9.0);
    for (Arr<double[2]>* const points : {&m_polygon.points, &m_polygon.holePoints}) {
      for (double(&p)[2] : *points) {
        double const x = p[0], y = p[1];
        p[0] = c * x - s * y + dx;
        p[1] = s * x + c * y + dy;
      }
    }
  }

  std::mt19937 m_random;
  TestPolygon m_polygon;
  Arr<double[2]> m_loop;
  Arr<Room> m_rooms;
};
