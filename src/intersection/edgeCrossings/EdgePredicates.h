// Small questions about one edge: its shape on its faces, and what it lies in.
#pragma once

#include "basalt/Codes.h"
#include "basalt/containers/VecAccessor.h"
#include "basalt/geometry/UV.h"
#include "pictor/nodes/NodeTypes.h"

class Edge;
class Face;
class GEdge;
class GFace;
class Surface;
class TessEpsCntrl;
struct PntOnEdge;

// The stored points of an edge on one side. Empty for a missing edge or a side other than 0 or 1.
class UVPointAccessorFromEdge : public VecAccessorByValue<UV> {
 public:
  UVPointAccessorFromEdge(GEdge const* edge, int side);

  bool isValid() const { return m_valid; }
  int size() const override;
  UV operator[](int i) const override;

 private:
  int m_side;
  GEdge const* m_edge;
  bool m_valid;
};

// Whether the normals of the two faces differ by no more than the angle at every stored point.
bool edgeFacesAreTangent(GEdge const* edge, double angleTol, bool ignoreOrientation);
bool edgeIsClosed(Edge const* edge, TessEpsCntrl const* tols);
// Whether one surface parameter is constant along the edge: 0 for u, 1 for v, with its value.
bool edgeIsIsoparametric(Edge const* edge, int side, int* isoIdx, double* isoValue, double tol);

// These compare three samples of the edge. The output is false after any failure.
Err edgeLiesInFace(Edge const* edge, Face const* face, TessEpsCntrl const* tols, bool* lies);
Err edgeLiesInSurface(Edge const* edge, Surface const* surface, TessEpsCntrl const* tols, bool* lies);
// faceSurf is the surface of one of the edge's faces; the edge has to lie where the two surfaces meet.
Err edgeLiesAtIntCurve(Edge const* edge, Surface const* surface, Surface const* faceSurf, TessEpsCntrl const* tols,
                       bool* lies);
Err edgeLiesInFaceOrSurface(Edge const* edge, Face const* face, Surface const* surface, Surface const* faceSurf,
                            TessEpsCntrl const* tols, bool checkContainment, bool* lies);

VisibleType guessEdgeVisibleTypeFromFaces(GFace const* face0, GFace const* face1);
// The length of the path over the middle stored point.
double getGEdgeAproxLengthByMidPoint(GEdge const* edge);

// Whether the edge, as it runs in the loop of one of its faces, starts at the end that is nearer to the parameter.
bool coEdgeStartsAtEdgeEnd(Edge const* edge, double param, Face const* face);
bool coEdgeStartsAtPntOnEdge(PntOnEdge const& pnt, Face const* face);

// The edge parameter at a place on one chord of an edge with numPnts stored points. Unless exact, places inside the chord
// count as its start.
double convertSegParamToEdgeParam(double segParam, int segment, int numPnts, bool reverse, bool exact);
