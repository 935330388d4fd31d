// A profile of a blend, with the frame in which it lies.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/geometry/XYZ.h"
#include "curves/loops/CurveLoop.h"
#include "surfaces/analytic/Plane.h"

// A loop of curves or a single point, such as the apex of a cone. The caller's loop or point must outlive the section.
//
// Vertex k is the start of curve k; an open loop has one more, the end of its last curve. A point is the vertex 0.
class BlendSection {
 public:
  // Problems are reported, and leave out what comes after them: a loop that can't be used has no copy here, and only a planar
  // one has a plane. The transform, which may be null, carries the section back to the first one.
  BlendSection(CurveLoop const* loop, Trf const* trf);
  static BlendSection createPoint(double const* point);

  bool isOpen() const { return m_pLoop && m_pLoop->isOpen(); }
  int getNumLoopCurves() const { return m_pLoop ? m_numCurves : 0; }
  int getNumLoopVertices() const { return getNumLoopCurves() + (isOpen() ? 1 : 0); }  // 0 for a point
  int getNumVertices() const { return m_pLoop ? getNumLoopVertices() : 1; }
  // A full circle. Its only vertex can't tell the curve's start from its end.
  bool isSingleClosedCurve() const { return m_pLoop && !isOpen() && m_numCurves == 1; }
  GCurve const* getCurve(int curve) const;  // null: no such curve
  int getCurveTag(int curve) const;         // -1: no such curve
  Err getVertex(int vertex, double* point) const;

  Owner<CurveLoop> m_pLoop;  // a copy with the tags of the curves
  Arr<GCurve const*> m_curves;
  double const* m_pPoint = nullptr;  // null unless the section is a point
  int m_numCurves = 0;
  Owner<Plane> m_pPlane;  // x along the start of the first curve
  XYZ m_origin;           // the centroid
  Owner<Trf> m_pTrf;

 private:
  BlendSection() = default;
  bool initPlane(CurveLoop const& loop);
};

// Turns a closed loop counter-clockwise about the direction. Vertex i becomes vertex n - i when that reverses it, which
// *flipped tells.
Err orientBlendSection(BlendSection* section, double const* direction, bool* flipped);
