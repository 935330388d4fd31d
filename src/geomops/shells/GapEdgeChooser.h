// Loops that jump by periods in the parameter plane of a face.
#pragma once

#include "basalt/Codes.h"

class Edge;
class EdgeLoop;
class Face;
class Geometry;

// Lets the caller say at which edge of a loop the parameters may jump.
class GapEdgeChooser {
 public:
  virtual ~GapEdgeChooser() = default;
  virtual Err chooseGapEdgeForEdgeLoop(EdgeLoop const* loop, Edge** gapEdge) const = 0;
};

// Moves edges by whole periods until each loop is closed in (u, v). Where a loop winds around a cone's axis, the face is
// split into two along rulings, if that is allowed; else the face fails. Null chooser: the first edge of each loop.
Err fixAllPeriodicityGaps(Geometry* geom, bool allowSplitting, GapEdgeChooser const* chooser = nullptr);
Err fixSingleFacePeriodicityGaps(Geometry* geom, Face* face, bool allowSplitting,
                                 GapEdgeChooser const* chooser = nullptr);
