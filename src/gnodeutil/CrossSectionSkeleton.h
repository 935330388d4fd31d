// The shape of an isoline of a surface, free of its size, for the question whether sections look alike.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Surface;

// Of a polyline along the isoline. Distances are in units of the mean segment length; entry 0 belongs to its segments,
// entry 1 to the chords over two of them.
struct CrossSectionSkeleton {
  double m_avgSegLength = -1;  // -1: not set, or the line is degenerate
  Arr<double> m_distances[2];
  Arr<double> m_angles[2];  // by which each segment or chord turns from the one before it
};

// Samples the line where the parameter `varyingIndex` runs from start to end and the other one has the given value.
// ERR_SINGULAR: the line has no length.
Err computeCrossSectionSkeleton(CrossSectionSkeleton& skeleton, Surface const* surface, int numPnts, int varyingIndex,
                                double start, double end, double value);

// *result: 0 the shapes differ, 1 shapes and sizes agree, 2 only the shapes agree. The tolerances are relative to the mean
// of what is compared.
Err compareCrossSectionSkeletons(CrossSectionSkeleton const& a, CrossSectionSkeleton const& b, int* result,
                                 double lengthTol, double angleTol);
