// The edges of bodies.
#pragma once

#include "basalt/Containers.h"
#include "pictor/nodes/GEdge.h"

class Face;
class GCurve;

class Edge : public GEdge {
 public:
  Owner<GCurve> convertToCrv(Face const* pFaceForDir, bool simpleCurvesOnly, bool tightFitTol, bool orientAlongEdge,
                             bool noLineOrArcFit, int* pSide = nullptr) const;
};
