// The mesh generator: triangulates points, contains given segments, leaves holes out and refines the triangles.
#pragma once

#include "basalt/Containers.h"

class FaceFacetingTriangleTester;

struct MeshGenSwitches {
  bool usePslg = false;  // the segments bound the domain: what lies outside or around a hole point is removed
  bool wantNeighbours = false;

  // Any of these starts the refinement.
  bool hasMaxArea = false;
  double maxArea = 0;       // above 0 only
  bool conforming = false;  // with the smallest angle
  double minAngle = 0;      // degrees
  bool hasMaxDeltaU = false, hasMaxDeltaV = false;
  double maxDeltaU = 0, maxDeltaV = 0;  // the largest extent of a triangle along each axis

  int maxSteinerPoints = -1;   // how many vertices may be added; -1: any number below half a million
  double minTriangleSize = 0;  // triangles with a shorter side stay as they are
};

struct MeshGenInput {
  Arr<double[2]> points;
  Arr<int[2]> segments;  // pairs of point indices
  Arr<double[2]> holePoints;
};

struct MeshGenOutput {
  Arr<double[2]> points;       // the given ones first, each with its index
  Arr<int> segmentOfPoint;     // the first segment that a point lies on, or one of the values below
  Arr<int[3]> triangles;       // point indices, counter-clockwise
  Arr<int[3]> neighbours;      // the triangle across from each corner, -1 for none
  bool hasDuplicates = false;  // equal or nearly equal points were given
  bool isIncomplete = false;   // the refinement ended before all triangles were good

  static constexpr int INSIDE = -1, ON_HULL = -2;
};

// Throws `VoraltException` when it can't triangulate the input. May run on several threads at once.
void runVoraltTriangle(MeshGenSwitches const& switches, MeshGenInput const& input, MeshGenOutput& output,
                       FaceFacetingTriangleTester const* tester);

// Gives back the memory that is kept between runs.
void finishPoolsVoraltTriangle();
