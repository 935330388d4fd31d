// Where a projected border edge starts and ends: the side edges beside the border edge are followed to the target surface.
#pragma once

#include "basalt/geometry/UV.h"
#include "geomops/sewing/ShellSewer.h"

class SideEdgesOnTarget {
 public:
  SideEdgesOnTarget(ShellSewer& sewer, Edge* edge, Face* sideFace, Face* targetFace, ProjectedEdgeEnds* ends);
  virtual ~SideEdgesOnTarget() = default;

  Err find();

 protected:
  struct SideEdge {
    SideEdge(Edge* edge, Face const* sideFace);

    Edge* m_edge;
    int m_side;                     // of the side face
    bool m_startsAtBorder = false;  // in stored order
    // How to extend it.
    bool m_moveStart = false, m_forbidBeyondEnd = false;
    // Where it meets the target surface.
    bool m_isMissing = false, m_isInverted = false;
    EdgePnt m_pnt;
    UV m_targetUV;
    XYZ m_dir;

    // To the side to which the replaced face looks, whichever of its ends that is. rise: of the edge over the face.
    void setDirection(double rise);
  };

  // A place where the side face's surface crosses the boundary of the target face.
  struct Crossing {
    double m_position;  // along the projected edge
    Edge* m_edge;
    double m_param;
    EdgePnt m_pnt;
    UV m_sideFaceUV;
  };

  virtual Err chooseDirection(SideEdge* sideEdge, XYZ const& normal);
  virtual Err followToTarget(SideEdge* sideEdge);
  // Ends that no side edge gives.
  virtual Err findMissingEnds();

  Err extendToTarget(SideEdge* sideEdge);
  Err findCrossings(Edge* targetEdge, Arr<Crossing>* crossings) const;
  void startAt(Crossing const& crossing);
  void endAt(Crossing const& crossing);  // with an exit

  Edge* const m_edge;
  Face *const m_sideFace, *const m_targetFace;
  int const m_side;         // of the side face on the border edge
  bool const m_isReversed;  // the border edge runs against the loop of the side face
  ProjectedEdgeEnds& m_ends;

 private:
  Err chooseDirections(SideEdge* next, SideEdge* before);
  Err recordInversion(SideEdge const& sideEdge);
  void setEnd(double const* sideFaceUV, double const* targetUV, EdgePnt* end) const;
  void setEndAtCrossing(Crossing const& crossing, EdgePnt* end) const;

  ShellSewer& m_sewer;
};
