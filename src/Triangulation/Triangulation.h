// What all triangulations of a domain in the parameter plane share.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class FaceFacetingTriangleTester;

// Shows the points, edges and triangles of a triangulation while it is made.
class DebugTriangulationDrawer {
 public:
  virtual Err debugDrawTriPoint(double const point[2]) const = 0;
  virtual Err debugDrawTriEdge(double const first[2], double const second[2]) const = 0;
  virtual Err debugDrawTriangle(double const a[2], double const b[2], double const c[2]) const = 0;

 protected:
  ~DebugTriangulationDrawer() = default;
};

// A triangulation of the points of its caller, who keeps the array alive as long as this object.
class Triangulation {
 public:
  explicit Triangulation(Arr<double[2]>& points, Envelope const* envForPerturbation = nullptr);
  virtual ~Triangulation() = 0;

  // Each row of `triangles` holds three point numbers counted from 1, counter-clockwise. Each row of `pNeighbors` holds
  // three triangle indices counted from 0, entry j across from corner j, -1 where there is none. All pointers may be
  // null.
  virtual Err makeTriangulation(Arr<int[3]>& triangles, bool applyPerturbation, bool* duplicatePointsFound,
                                DebugTriangulationDrawer const* drawer, Arr<int[3]>* pNeighbors,
                                FaceFacetingTriangleTester const* tester, bool* refinementIncomplete) = 0;

  // Whether the questions about single points below have an answer for each point of the last run.
  virtual bool providesVertexInfo() const { return false; }
  virtual bool isAddedBoundaryPoint(int index) const = 0;
  virtual bool isOriginalBoundaryPoint(int index) const = 0;
  virtual bool isBoundaryPoint(int index) const = 0;
  // The given points between which a boundary point lies, and its fraction of the way.
  virtual Err queryInterpolationData(int index, int* prev, int* next, double* param) const = 0;

  int getNumberOfPoints() const { return m_pPoints->size(); }
  Arr<double[2]> const& getVertices() const { return *m_pPoints; }
  Envelope const& getEnvForPerturbation() const { return m_envForPerturbation; }

  // The indices of all points that coincide with another one. Triangles may use any of them.
  Err findDuplicateVertexIndices(crs::Set<int>& duplicates) const;

 protected:
  Triangulation(Triangulation const&) = default;
  Triangulation& operator=(Triangulation const&) = delete;

  // The box that centres the perturbation: the given one, else that of the points. Fails when there are none.
  Err findPerturbationCorners(double corners[2][2]) const;

  // Fills the next row of an array that already has its size.
  void setTriangle(Arr<int[3]>& triangles, int a, int b, int c);

  Arr<double[2]>* m_pPoints;
  int m_numTriangles = 0;
  Envelope m_envForPerturbation;
};
