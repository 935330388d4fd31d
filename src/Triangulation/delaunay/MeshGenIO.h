// What goes into the mesh generator and what comes out.
#pragma once

struct MeshGenSwitches {
  // Any of these starts the refinement, and so does a triangle tester.
  bool hasMaxArea = false;
  double maxArea = 0;       // above 0 only
  bool conforming = false;  // also asks for the neighbours
  double minAngle = 0;      // degrees
  bool hasMaxDeltaU = false, hasMaxDeltaV = false;
  double maxDeltaU = 0, maxDeltaV = 0;  // the largest extent of a triangle along each axis

  int maxSteinerPoints = -1;   // how many vertices may be added; any number when negative
  double minTriangleSize = 0;  // triangles with a shorter side stay as they are
  int wantNeighbours = 0;
  int usePslg = 0;  // the segments bound the domain: what lies outside or around a hole point is removed
  bool hasTester = false;
};

// The arrays come from the C runtime. The generator reads those of its input and leaves them alone. It fills those of
// its output: the ones that are there, or else new ones, which the caller frees. Points count from 0.
struct MeshGenIO {
  double* pointCoords = nullptr;      // two for each point
  double* pointAttributes = nullptr;  // further numbers, which added points get in proportion
  int* pointMarkers = nullptr;        // null for 0
  int pointCount = 0;
  int pointAttributeCount = 0;

  int* triangleCorners = nullptr;  // counter-clockwise
  double* triangleAttributes = nullptr;
  double* triangleAreas = nullptr;
  int* triangleNeighbours = nullptr;  // across from each corner, -1 for none
  int triangleCount = 0;
  int cornersPerTriangle = 0;
  int triangleAttributeCount = 0;

  int* segmentEnds = nullptr;  // two for each segment
  int* segmentMarkers = nullptr;
  int segmentCount = 0;

  double* holePoints = nullptr;  // one inside each hole; the output refers to the input's, and to its regions
  int holeCount = 0;
  double* regionRecords = nullptr;
  int regionCount = 0;

  int* edgeEnds = nullptr;
  int* edgeMarkers = nullptr;
  double* edgeNormals = nullptr;
  int edgeCount = 0;
};
