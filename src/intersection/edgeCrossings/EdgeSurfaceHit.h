// A place where an edge meets a surface, while the meetings are being sought.
#pragma once

#include "basalt/Containers.h"
#include "basalt/geometry/UV.h"
#include "pictor/nodes/brep/EdgePnt.h"

class Edge;

struct EdgeSurfaceHit {
  double param;
  EdgePnt pnt;
  UV surfUV;

  // The place on the chord from stored point i - 1 to i, at a fraction of it.
  static EdgeSurfaceHit onChord(Edge const& edge, int i, double fraction);
  // Whether the parameter is farther than tol, in space, before the start or after the end.
  bool isBeyondEnds(Edge const& edge, double tol) const;
};

// Each array may be null.
void appendHits(Arr<EdgeSurfaceHit> const& hits, Arr<double>* edgeParams, Arr<EdgePnt>* edgePnts,
                Arr<double[2]>* surfUVs);
