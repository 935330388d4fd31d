// The edges of bodies.
#pragma once

#include "basalt/Containers.h"
#include "pictor/nodes/brep/GEdge.h"

class EdgeHist;
class Face;
class GCurve;
class Geometry;

class Edge : public GEdge {
 public:
  Edge() = default;
  // Without a geometry it belongs to its caller.
  Edge(Geometry* geom, EdgeHist const* hist, Face* face0, Face* face1, bool flip, bool is3DArc);

  void setEdgePnts(Arr<EdgePnt> const& pnts, bool updateEnvelopes);
  Owner<GCurve> convertToCrv(Face const* pFaceForDir, bool simpleCurvesOnly, bool tightFitTol, bool orientAlongEdge,
                             bool noLineOrArcFit, int* pSide = nullptr) const;
};
