// The order of things around a vertex.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class Surface;

// Sorts items that leave a vertex of a surface by the angle at which they do. Where angles agree within the tolerances a
// derived class decides, from what it knows of its items. These go by their numbers, 0, 1, ...
class CyclicSort {
 public:
  virtual ~CyclicSort() = default;

 protected:
  struct IdxVal {
    int m_index = 0;
    double m_angle = 0, m_angleTol = 0;
    double m_curvature = 0;  // for the derived class
  };

  // Counter-clockwise about the surface's normal, flipped or not (mode 0), or clockwise (1), from a gap on. Two items or
  // fewer keep their order.
  Err sortCyclicallyAtVertexOnFace(int numItems, Surface const* surface, bool flip, int mode, Arr<int>* order);

  virtual double const* getVertexUV(int item) const = 0;
  virtual Err evalDir(int item, double* uvDir) const = 0;  // leaving the vertex
  virtual double getAngleTol(int item) const = 0;
  // Orders two or more items whose angles agree.
  virtual Err sortRun(IdxVal* first, IdxVal* last) = 0;

  // From a to b, for periodic angles the nearest way round.
  double getAngleBetween(IdxVal const& a, IdxVal const& b) const;
  bool isSingular() const { return m_isSingular; }
  double const (*getMetric() const)[2] { return m_metric; }  // of the surface at the vertex

 private:
  Err computeAnglesForCyclicSort(Surface const& surface, bool negate);
  Err computeAnglesAtPole(Surface const& surface, double const (*D1)[3]);
  Err computeAnglesInTangentPlane(double const (*D1)[3]);
  Err compareAngles(IdxVal const& a, IdxVal const& b, bool* differ, double* gap) const;
  Err startAtGap();
  Err sortRuns();

  Arr<IdxVal> m_values;
  bool m_isPeriodic = true;
  double m_period = TWO_PI;
  bool m_isSingular = false;  // a pole, where the surface's own parameter takes the place of the angle
  double m_metric[2][2] = {{1, 0}, {0, 1}};
};

// *gap receives the angle from a1 to a2, for periodic angles the nearest way round; *exceeds, whether it reaches tol.
Err angleGapExceedsTol(double a1, double a2, double tol, bool periodic, double period, bool* exceeds, double* gap);
