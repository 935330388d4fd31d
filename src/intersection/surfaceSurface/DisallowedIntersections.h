// Faces and surfaces that cut into themselves or each other.
#pragma once

#include "basalt/Codes.h"

class Face;
class Surface;
class TessEpsCntrl;

// A cell of a grid of points on a surface, bounded by a sphere.
class FOSISGridCell {
 public:
  // Cells are counted row by row, as the points are. ERR_SINGULAR: the corners lie on one spot.
  Err set(int numPointsPerRow, double const (*uvs)[2], double const (*xyzs)[3], int cellIdx);

  double m_cornerUVs[4][2];  // of two rows, from the lower parameters to the higher ones
  double m_centerUV[2];
  double m_center[3];
  double m_radius;
};

// For each side a face or a surface is given, the other is null; the same on both sides asks whether it cuts itself. Contacts
// along the borders are allowed. It is a coarse search, which may miss small cuts.
//
// skipAnalyticPair, which may be null: two planes, cylinders, cones or surfaces of revolution aren't examined.
Err facesOrSurfsHaveDisallowedIntersection(Face const* face1, Surface const* surface1, Face const* face2,
                                           Surface const* surface2, TessEpsCntrl const* tol, bool* hasDisallowedInt,
                                           bool const* skipAnalyticPair);

// For the debugger.
void dbgDrawGridCellCorners(int numPointsPerRow, double const (*xyzs)[3], int cellIdx);
