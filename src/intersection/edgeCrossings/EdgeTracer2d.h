// A grid over the parameter plane of a surface that knows which edges pass where.
#pragma once

#include <vector>

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/geometry/Envelope.h"
#include "basalt/geometry/UV.h"
#include "pictor/curves/Tolerances.h"

class Edge;
class Face;
class Surface;

// Traced edges have to stay alive.
class EdgeTracer2d {
 public:
  EdgeTracer2d(Surface const* surface, Envelope const* envelope, TessEpsCntrl const& tols);

  bool isConstructedOK() const { return m_constructedOK; }
  void traceOneFaceEdge(Edge const* edge, int faceIdx);
  void traceFaceEdges(Face const* face);
  // Each edge once.
  void getTracedEdgesNearEdge(Edge const* edge, int faceIdx, Arr<Edge const*>* edges) const;
  bool doFaceEdgesIntersect(Face const* face) const;

 private:
  int getPixelIndex(int column, int row) const { return column * m_numPixels[1] + row; }
  void computePixelCoordinates(UV const& uv, int* column, int* row) const;
  template <class Visit>
  void visitPixelsOnLine(UV const& start, UV const& end, Visit visit) const;
  void traceLine(UV const& start, UV const& end, Edge const* edge);
  void appendTracedEdgesSurroundingPixel(int column, int row, int columnRadius, int rowRadius,
                                         Arr<Edge const*>* edges) const;
  void appendTracedEdgesSurroundingLine(UV const& start, UV const& end, Arr<Edge const*>* edges) const;

  Surface const* m_pSurf;
  double m_uvMin[2] = {0, 0};
  double m_uvMax[2] = {1, 1};
  int m_numPixels[2] = {1, 1};
  double m_pixelSize[2] = {1, 1};
  // The edges of each pixel are a chain, in the order in which they were traced. Place 0 ends a chain.
  struct TracedEdge {
    Edge const* m_edge;
    int m_next;
  };
  std::vector<TracedEdge> m_tracedEdges{1};
  std::vector<int> m_pixels;  // where the chain of each starts, column by column
  TessEpsCntrl m_tessEpsCntrl;
  bool m_constructedOK = false;
};

// The vertex tolerance as a distance in the parameter plane at a point.
Err computeUVTolerance(Surface const* surface, double const* uv, TessEpsCntrl const& tols, double* uvTol);
