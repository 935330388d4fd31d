// Parameter domains cut into pixels, and regions that are bounded by grid lines.
#pragma once

#include "basalt/Codes.h"
#include "basalt/containers/Arr.h"
#include "basalt/geometry/UV.h"

// Gives each pixel of a grid an integer.
class PixelLabeler {
 public:
  virtual ~PixelLabeler() = default;
  virtual Err getLabel(int const pixel[2], int* label) const = 0;
};

// A rectangle of parameters in numPixels[0] by numPixels[1] equal pixels; empty until `initialize` succeeds.
class PlanarPixelGrid {
 public:
  // The domain is given by its low and its high corner.
  Err initialize(int const numPixels[2], double const domain[2][2]);
  void clear() { *this = PlanarPixelGrid(); }

  Err getPixelDimensions(double d[2]) const;
  Err getPixelDomain(double domain[2][2]) const;
  // *err is ERR_BAD_ARGUMENTS for a pixel outside the grid.
  UV getCenterOfPixelUV(int const pixel[2], Err* err) const;
  // Vertices run from 0 to numPixels, both included; those at the border lie exactly on it.
  UV getGridVertexUV(int const vertex[2]) const;

 private:
  bool isEmpty() const { return m_numPixels[0] == 0; }
  UV locate(double u, double v) const;

  int m_numPixels[2] = {};
  UV m_low, m_high;
};

// Grid vertices, the last joined to the first.
using PixelatedLoop = Arr<int[2]>;
using PixelatedDomain = Arr<PixelatedLoop>;

// Walks around a loop, which must stay as it is, in either direction. A collinear chain is a run of edges on one straight
// line.
class PixelatedLoopTraverser {
 public:
  PixelatedLoopTraverser(PixelatedLoop const& loop, bool reverse) : m_loop(&loop), m_step(reverse ? -1 : 1) {}

  int getVertexIndex() const { return m_index; }
  int getNumVertices() const { return m_loop->size(); }
  bool isAtStartOfCollinearChain() const;
  // To the last vertex of the straight run that starts at the current one.
  void moveToEndOfCollinearChain();
  // From the current vertex in walking direction, 0 to the number of vertices - 1.
  int getNumEdgesToVertex(int vertexIndex) const;

 private:
  int getNeighbour(int index, int step) const;

  PixelatedLoop const* m_loop;
  int m_step;
  int m_index = 0;
};

// The number of pixels below which a loop is too small to draw.
int getPixelSizeOption();
void setPixelSizeOption(int pixels);
