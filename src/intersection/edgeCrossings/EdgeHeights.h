// How high an edge lies above a surface, and where it crosses it between two of its places.
#pragma once

#include "intersection/surfaceSurface/SurfaceGap.h"
#include "pictor/nodes/brep/EdgePnt.h"

class Edge;
struct EdgeSurfaceHit;

class EdgeHeights {
 public:
  EdgeHeights(Edge const& edge, Surface const& surface) : m_edge(edge), m_surface(surface), m_gauge(surface) {}

  // A place of the edge.
  struct Stop {
    double param = 0;
    EdgePnt pnt;
    XYZ xyz;
    double height = 0;  // below 0 on one side of the surface
    bool isStored = false;
  };
  Stop getStoredStop(int i) const;

  // Where the edge turns back from the surface or towards it. False: nowhere between the two, or too far away to matter.
  bool findTurn(Stop const& start, Stop const& end, Stop* turn) const;

  // Between two stops without a turn. False: they don't lie on different sides, or the surface ends between them.
  bool findCrossing(Stop const& start, Stop const& end, EdgeSurfaceHit* hit) const;

  // The same from an approximate parameter and point, which stay when it fails. False also where that leads out of the
  // stretch, as it may close to another crossing.
  bool refineCrossing(Stop const& start, Stop const& end, EdgeSurfaceHit* hit) const;

 private:
  Stop makeStop(double param, EdgePnt const& pnt) const;
  Err evalStop(double param, Stop* stop) const;

  Edge const& m_edge;
  Surface const& m_surface;
  SurfaceGap m_gauge;
};
