// One face of revolution in the making.
#pragma once

#include "history/FaceHist.h"
#include "solids/revolve/RevolvedProfile.h"

class Edge;
class EdgeLoop;
class Face;

// The loop runs along the profile, then with the arc of its end to where it stands after the turn, back along it there,
// and back with the arc of its start. Everything has the style of the profile.
class RevolvedFaceBuilder {
 public:
  RevolvedFaceBuilder(Geometry* geometry, Frame const& frame, GCurve const* profile, double angle)
      : m_geom(geometry), m_profile(frame, profile), m_axis(frame.m_z), m_origin(frame.m_origin), m_angle(angle) {}

  // ERR_SINGULAR: the profile sweeps no surface.
  Err addFace(FaceHist const* hist, CreateRevolvedSolidOptions const* options);
  // Along the profile before and after the turn. The second runs backwards, or with swapEnds the first.
  Err addProfileEdges(EdgeHist const& startHist, EdgeHist const& endHist, bool swapEnds);

  // How far that end of the profile is from the axis; 0 when it lies there and sweeps no arc.
  double getArcRadius(int end) const;
  Err resizeForArc(double radius, Arr<EdgePnt>* pnts) const { return ::resizeForArc(*m_geom, radius, m_angle, pnts); }
  void placeArc(int end, int side, Arr<EdgePnt>& pnts) const;
  // On side 0 of the new edge, which is in no loop yet.
  Edge* addArc(EdgeHist const& hist, bool isFlipped, Arr<EdgePnt> const& pnts) const;

  Face* getFace() const { return m_face; }
  EdgeLoop* getLoop() const { return m_loop; }
  Edge* getProfileEdge(int end) const { return m_profileEdges[end]; }

 private:
  UV getStoredEnd(int end) const;
  void applyStyle(GNode& node) const { node.setGStyleId(m_profile.getCurve()->getGStyleId()); }

  Geometry* m_geom;
  RevolvedProfile m_profile;
  XYZ m_axis, m_origin;
  double m_angle;
  Face* m_face = nullptr;
  EdgeLoop* m_loop = nullptr;
  Edge* m_profileEdges[2] = {nullptr, nullptr};
};
