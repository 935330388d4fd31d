// Segments of polylines in a quad-tree, and where they cross.
#pragma once

#include "VHLR/quadtree/GQuadTreeObjBase.h"
#include "basalt/containers/Arr.h"
#include "basalt/geometry/XYZ.h"

enum FindIntersectionResult : int {
  FIR_NONE = '0',
  FIR_CROSSING = '1',
  FIR_VERTEX = 'V',   // one touches the other
  FIR_OVERLAP = 'E',  // along one line
};

// Segment `pos`, counted from 1, of a polyline of posMax points. Parameters are those of the polyline, from 0 to 1.
class GQuadTreeLine : public GQuadTreeObjBase {
 public:
  GQuadTreeLine(GQuadTreeObjBase* owner, double const start[3], double const end[3], void* object, int pos, int posMax)
      : GQuadTreeObjBase(owner), m_start(start), m_end(end), m_object(object), m_pos(pos), m_posMax(posMax) {}

  double const* getStart() const { return m_start; }
  double const* getEnd() const { return m_end; }
  void* getObject() const { return m_object; }  // the caller's, not owned
  int getPos() const { return m_pos; }
  int getPosMax() const { return m_posMax; }
  void getMinMax(int axis, double* lo, double* hi) const;
  bool intersect(int dim, double const (*box)[3], bool* covers) const override;

  // Append the parameters at which the other segment meets this one; crossings at this one's ends are none.
  FindIntersectionResult findIntersections(GQuadTreeLine const& other, Arr<double>& params) const;
  FindIntersectionResult findParallelIntersections(GQuadTreeLine const& other, Arr<double>& params) const;
  // What lies within tol of this segment touches it. The ends of the polyline are never recorded, those of a segment are.
  FindIntersectionResult findIntersections(GQuadTreeLine const& other, Arr<double>& params, double tol) const;

  void appendParam(double t, Arr<double>& params) const;  // t on this segment; unless at an end of the polyline
  void appendParam(double const* pnt, Arr<double>& params) const;  // of a point on this segment

 private:
  double toPolylineParam(double t) const { return (m_pos - 1 + t) / (m_posMax - 1); }
  void appendChecked(double param, Arr<double>& params) const;
  FindIntersectionResult findCrossing(GQuadTreeLine const& other, Arr<double>& params, double tol) const;

  XYZ m_start, m_end;
  void* m_object;
  int32_t m_pos, m_posMax;
};
