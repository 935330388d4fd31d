// Crossings of edges along which a surface parameter is constant.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Solvers.h"
#include "intersection/PntOnEdge.h"
#include "intersection/edgeCrossings/EdgeOverlap.h"

class Edge;
class Face;
class TessEpsCntrl;

// Each edge has its constant parameter (0: u), that one's value, and the values of the other one at its start and end.
// linearParam: the other one grows evenly with the edge parameter. One of the outputs may be null.
Err intersectIsoparametricEdges(Edge const* edge1, int constParamIdx1, double constValue1, double const* range1,
                                bool linearParam1, Edge const* edge2, int constParamIdx2, double constValue2,
                                double const* range2, bool linearParam2, Face const* face, TessEpsCntrl const& tols,
                                Arr<EdgeIntPnt>* crossings, Arr<EdgeOverlap>* overlaps);

// The edge parameter where the varying surface parameter has a value.
Err findIsoEdgeParam(Edge const* edge, int faceSide, int constParamIdx, double value, double* param);

class IsoEdgeParamFromEdgePntSolver : public BracketedRoot {
 public:
  IsoEdgeParamFromEdgePntSolver(Edge const* edge, int faceSide, int constParamIdx, double value);

  Err f(double t, double* value) override;

 private:
  Edge const* m_pEdge;
  int m_faceSide;
  int m_constParamIdx;
  double m_value;
  bool m_valid;
};
