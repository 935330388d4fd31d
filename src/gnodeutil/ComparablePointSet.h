// Points that are one within the vertex tolerance, and the comparison of two collections of them.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

// An order by x, y and z for keys, where coordinates in one cell of a grid of the vertex tolerance are equal.
struct XyzLt {
  bool operator()(XYZ const& p, XYZ const& q) const;
};

// Each point has a list of values that belong to the caller and are never looked at.
class ComparablePointSet {
 public:
  using PointMap = crs::Map<XYZ, Arr<void const*>, XyzLt>;
  using Iterator = PointMap::const_iterator;

  // A value for a point that is there within the tolerance joins that point's list. Points that aren't finite are refused.
  void addPoint(XYZ pnt, void const* value);
  // A point that isn't there yet is entered, with an empty list.
  Arr<void const*> const& getAssociatedValues(XYZ& pnt);
  int size() const { return static_cast<int>(m_points.size()); }

  Iterator beginIterator() const { return m_points.begin(); }
  void incrementIterator(Iterator& it) const { ++it; }
  bool iteratorAtEnd(Iterator const& it) const { return it == m_points.end(); }

  // True when each set has all points of the other. The lists may be null, and are added to.
  static bool compare(ComparablePointSet& a, ComparablePointSet& b, Arr<XYZ>* missingFromB, Arr<XYZ>* missingFromA,
                      Arr<XYZ>* common);
  // How far the centres of the boxes lie apart, and by which part of their size the boxes differ; both 0 for a match.
  static void doBoundingBoxesMatch(ComparablePointSet& a, ComparablePointSet& b, double* distance, double* mismatch);

 private:
  static double getTolerance();
  static bool areClose(XYZ const& p, XYZ const& q);
  Iterator lowerBoundIterator(XYZ const& pnt) const;
  bool findWithTol(XYZ const& pnt, Iterator* found = nullptr) const;
  bool previousPointWithinTol(XYZ const& pnt) const;
  bool comparePointsToOther(ComparablePointSet const& other, Arr<XYZ>* missing, Arr<XYZ>* found) const;
  void listPoints(Arr<XYZ>* out) const;

  Outline m_box;  // of the points that were added
  PointMap m_points;
};
