// The planar ends of a revolved solid, and the edges between which its side faces go.
#pragma once

#include "curves/loops/CurveLoop.h"
#include "solids/revolve/RevolvedProfile.h"

class Face;

// What belongs to one curve of the profile.
struct RevolvedSide {
  RevolvedProfile profile;  // at the start
  Edge* startEdge = nullptr;
  Edge* endEdge = nullptr;
};

// Both caps hold all loops of the profile. Their edges have side 0 on the cap, the side faces come on side 1.
class RevolvedCaps {
 public:
  RevolvedCaps(Geometry* geometry, Frame const& frame, double startAngle, double endAngle)
      : m_geom(geometry), m_frame(frame), m_startAngle(startAngle), m_angle(endAngle - startAngle) {}

  // Makes both caps in the plane of the start. A key is the second number of a cap's history. After a failure the start
  // cap may be there.
  Err add(OwnerArr<CurveLoop> const& loops, int startCapKey, int endCapKey, int edgeKey);
  // Finds the edges that each curve has. False: the caps differ.
  bool pairEdges();
  // Turns the end cap to its place, and makes both look outwards.
  Err moveApart();

  Face* getCap(int end) const { return m_caps[end]; }
  Frame const& getFrame() const { return m_frame; }  // after `add` at the start
  double getAngle() const { return m_angle; }
  // For each loop its curves, in the order in which the start cap runs through their edges.
  Arr<Arr<RevolvedSide>> const& getSides() const { return m_sides; }
  Arr<Arr<RevolvedSide>>& getSides() { return m_sides; }

 private:
  Geometry* m_geom;
  Frame m_frame;
  double m_startAngle, m_angle;
  OwnerArr<CurveLoop> m_loops;
  Face* m_caps[2] = {nullptr, nullptr};
  Arr<Arr<RevolvedSide>> m_sides;
};
