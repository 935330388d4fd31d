// Offset loops matched with the parts of the face that they cut.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "curves/loops/CurveLoop.h"

class Face;
class Geometry;

// A face with a single outer loop, and the offset loops that reach into it.
struct FacePieceOffsetLoops {
  Face* m_face = nullptr;  // not owned
  OwnerArr<CurveLoop> m_loops;
  bool m_hasOpenLoop = false;
};

// Makes each contour of the face a face of its own, with copies of the loops that reach into it. Open ones are cut back to
// its boundary. Every contour gets its record, without loops where they can't be cut back; that is a failure at the end.
Err distributeOffsetLoops(Face* face, Geometry* geom, OwnerArr<CurveLoop> const& offsetLoops,
                          Arr<FacePieceOffsetLoops>* groups);

// Copies the loops, with their tags, and cuts off what open ones have beyond the face. One with a free end that meets no
// boundary is a failure; skipOutside passes over it if all of it lies outside.
Err trimOpenLoopsToFaceBoundary(OwnerArr<CurveLoop> const& loops, Face const* face, OwnerArr<CurveLoop>* trimmed,
                                bool skipOutside = false);

// Adds one for each edge, loop by loop. ERR_FAILURE: an edge has no curve.
Err getFaceBoundaryCurves(Face const* face, OwnerArr<GCurve>* curves);
// t is normalized.
bool curvePointOnFaceBoundary(GCurve const& curve, double t, Face const* face);
