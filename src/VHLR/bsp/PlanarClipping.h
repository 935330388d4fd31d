// Lines and polygons cut in the plane of the page. Depths and surface parameters are interpolated along.
#pragma once

#include "VHLR/bsp/GBspTreeObj.h"

enum ClipResult : int {
  CLIP_NOTHING = 0,  // nothing lies on the side that is kept
  CLIP_CUT = 3,
  CLIP_ALL = 8,
  CLIP_BESIDE = 16  // cut, but only beyond the ends of the segment
};

// On the edges too. False everywhere for a triangle that is too thin to tell.
bool isPointInTriangle2d(double const p[3], double const a[3], double const b[3], double const c[3]);

// CELL_REACHED when a part of the segment lies in the cell, borders included, else CELL_MISSED.
int segmentReachesCell(GBspTreeCell const& cell, double const e0[3], double const e1[3]);

// The part of the line in the cell, in the direction of the line. A cut that leaves next to nothing leaves nothing.
int clipLineToCell(GLineVhlr const& line, GBspTreeCell const& cell, double q0[3], double q1[3]);

// Keeps what lies on one side of a line along an axis, and on it. The outputs are empty on entry.
int clipPolygonAtAxis(Arr<double[3]> const& points, int axis, bool keepGreater, double value, Arr<double[3]>* out);
int clipPolygonAtAxisUV(Arr<double[3]> const& points, Arr<double[2]> const& uvs, int axis, bool keepGreater,
                        double value, Arr<double[3]>* out, Arr<double[2]>* outUVs);

// Splits along the line through a segment into what lies right and left of the way from a to b. The right side is the
// one that is kept: unless the polygon is cut, the outputs, empty on entry, stay so.
int splitPolygonAtLine(Arr<double[3]> const& points, double const a[3], double const b[3], Arr<double[3]>* right,
                       Arr<double[3]>* left);
int splitPolygonAtLineUV(Arr<double[3]> const& points, Arr<double[2]> const& uvs, double const a[3], double const b[3],
                         Arr<double[3]>* right, Arr<double[2]>* rightUVs, Arr<double[3]>* left,
                         Arr<double[2]>* leftUVs);
// The same by the signed distances of the corners from a line or a plane that crosses the polygon. No uvs: null.
void splitPolygonByDistances(Arr<double[3]> const& points, Arr<double[2]> const* uvs, Arr<double> const& distances,
                             Arr<double[3]>* positive, Arr<double[2]>* positiveUVs, Arr<double[3]>* negative,
                             Arr<double[2]>* negativeUVs);
