// Loop ends that are cut back to where they cross something on a face.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "topology/edges/Edge.h"

class Face;
class GCurve;
struct EdgeOnFace;
struct OpenLoop;

// Curves carried over to faces, as edges that belong to no geometry. A curve that changes has to be forgotten.
class CurveEdges {
 public:
  explicit CurveEdges(double vertexTol) : m_vertexTol(vertexTol) {}

  // Whether there is an edge of the curve on the face. One is made only where an end of the curve, with that derivative,
  // lies on the face's surface and runs along it; with mustBeOutside, beyond the boundary of the face.
  bool findOrMakeCurveEdgeOnFace(Face* face, double const* end, double const* tangent, bool mustBeOutside,
                                 GCurve const* curve);
  Edge const* find(GCurve const* curve, Face const* face) const;  // null: none
  void forget(GCurve const* curve) { m_edges.erase(curve); }

 private:
  bool isRunningAlongFace(Face const* face, double const* end, double const* tangent, bool mustBeOutside) const;

  double m_vertexTol;
  crs::Map<GCurve const*, crs::Map<Face const*, Owner<Edge>>> m_edges;  // only looked up, never walked
};

// Free ends that overshoot the boundary of the face set are cut back to it.
Err tieEndsToBoundaryFaces(Arr<OpenLoop>& loops, Arr<Arr<EdgeOnFace>> const& boundary, CurveEdges& curveEdges);
// Free ends that cross each other on a face are cut back to the crossing.
Err tieCrossingEnds(Arr<OpenLoop>& loops, Arr<Face*> const& faces, CurveEdges& curveEdges);
