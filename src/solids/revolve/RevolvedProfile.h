// What all makers of revolved faces ask of a profile curve and its way round the axis.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "pictor/curves/GCurve.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "solids/revolve/RevolvedParameters.h"

class CreateRevolvedSolidOptions;
class Edge;
class Geometry;

// The frame's z is the axis, and x points to the profile. The curve is the caller's and must stay.
class RevolvedProfile {
 public:
  RevolvedProfile() = default;
  RevolvedProfile(Frame const& frame, GCurve const* curve) : m_frame(frame), m_curve(curve) {}

  // Null: the profile lies on the axis or is too short. Without this call all parameters are those of a SurfRev.
  Owner<Surface> createSurface(TessEpsCntrl const& tols, CreateRevolvedSolidOptions const* options);
  bool flipsNormal() const { return flipRevolveNorm(m_frame.m_z, m_frame.m_x, m_kind, m_curve); }

  GCurve const* getCurve() const { return m_curve; }
  SurfRev::SurfRevGeomType getKind() const { return m_kind; }
  bool isArc() const { return m_curve->curveType() == GCT_ARC; }
  double getRadius(int end) const;  // how far that end is from the axis

  // The parameters at which edges along the profile have their points, as many as on planar faces. ERR_FAILURE: none.
  Err findParams(TessEpsCntrl const& tols, Arr<double>* params) const;
  // The point of the profile at that parameter, turned by the angle, on the surface.
  UV getUV(double angle, double param) const;
  // On that side, the places of an end of the profile on its way from one angle through another one.
  void sweepEnd(int end, double startAngle, double angle, int side, Arr<EdgePnt>& pnts) const;

 private:
  Frame m_frame;
  GCurve const* m_curve = nullptr;
  SurfRev::SurfRevGeomType m_kind = SurfRev::SurfRevGeneral;
};

// The frame turned about its z axis.
Err turnFrame(Frame const& frame, double angle, Frame* turned, Trf* turn);

// Makes room for the points of an arc about the axis.
Err resizeForArc(Geometry const& geometry, double radius, double angle, Arr<EdgePnt>* pnts);
// Goes on from the first point in equal turns through the angle.
void turnAlongArc(SurfRev::SurfRevGeomType kind, UV const& first, double angle, int side, Arr<EdgePnt>& pnts);

// New points for an edge that is an arc, or none, as before.
void replaceEdgePnts(Edge& edge, Arr<EdgePnt> const& pnts);
