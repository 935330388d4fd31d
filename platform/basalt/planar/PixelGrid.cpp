/*
 * Converts pixels and grid vertices to parameters and walks loops of grid vertices one straight
 * run at a time. Positions come from interpolating between the corners of the domain, and an empty
 * grid is recognized by its pixel count of zero. The pixel size option is one atomic value shared
 * by the whole process.
 */
#include "basalt/planar/PixelGrid.h"

#include <atomic>
#include <cmath>
#include <cstdint>

#include "basalt/diagnostics/Crash.h"

namespace {

char const A_SOURCE[] = "PixelGrid";

std::atomic<int> s_pixelSize{1};

// Whether the way from a over b to c goes straight on.
bool goesStraight(int const* a, int const* b, int const* c) {
  // Widened before subtracting, since differences of two ints may not fit an int. The dot product
  // rules out turning back: from (0, 0) over (2, 0) to (1, 0) the cross product is 0, but the dot
  // product is -2.
  int64_t const du = int64_t(b[0]) - a[0], dv = int64_t(b[1]) - a[1];
  int64_t const eu = int64_t(c[0]) - b[0], ev = int64_t(c[1]) - b[1];
  return du * ev == dv * eu && du * eu + dv * ev > 0;
}

}

Err PlanarPixelGrid::initialize(int const numPixels[2], double const domain[2][2]) {
  // Cleared before the checks, so a failed call leaves the grid empty instead of keeping its
  // former domain.
  clear();
  if (!numPixels || !domain) return ERR_BAD_ARGUMENTS;
  for (int i = 0; i < 2; ++i)
    if (numPixels[i] < 1 || !(domain[0][i] < domain[1][i]) || !std::isfinite(domain[1][i] - domain[0][i]))
      return ERR_BAD_ARGUMENTS;
  m_numPixels[0] = numPixels[0];
  m_numPixels[1] = numPixels[1];
  m_low = domain[0];
  m_high = domain[1];
  return ERR_SUCCESS;
}

Err PlanarPixelGrid::getPixelDimensions(double d[2]) const {
  if (isEmpty()) return ERR_FAILURE;
  for (int i = 0; i < 2; ++i) d[i] = (m_high[i] - m_low[i]) / m_numPixels[i];
  return ERR_SUCCESS;
}

Err PlanarPixelGrid::getPixelDomain(double domain[2][2]) const {
  if (isEmpty()) return ERR_FAILURE;
  for (int i = 0; i < 2; ++i) {
    domain[0][i] = m_low[i];
    domain[1][i] = m_high[i];
  }
  return ERR_SUCCESS;
}

UV PlanarPixelGrid::getCenterOfPixelUV(int const pixel[2], Err* err) const {
  // No pixel is inside an empty grid, so locate isn't reached with a count of zero to divide by.
  bool const isInside = pixel[0] >= 0 && pixel[0] < m_numPixels[0] && pixel[1] >= 0 && pixel[1] < m_numPixels[1];
  if (err) *err = isEmpty() ? ERR_FAILURE : isInside ? ERR_SUCCESS : ERR_BAD_ARGUMENTS;
  return isInside ? locate(pixel[0] + 0.5, pixel[1] + 0.5) : UV();
}

UV PlanarPixelGrid::getGridVertexUV(int const vertex[2]) const {
  A_REQUIRE(!isEmpty(), UV());
  A_REQUIRE(vertex[0] >= 0 && vertex[0] <= m_numPixels[0] && vertex[1] >= 0 && vertex[1] <= m_numPixels[1], UV());
  return locate(vertex[0], vertex[1]);
}

UV PlanarPixelGrid::locate(double u, double v) const {
  // std::lerp returns its end values exactly at 0 and 1, which keeps border vertices free of
  // rounding.
  return {std::lerp(m_low.u, m_high.u, u / m_numPixels[0]), std::lerp(m_low.v, m_high.v, v / m_numPixels[1])};
}

int PixelatedLoopTraverser::getNeighbour(int index, int step) const {
  // Wraps correctly only for steps of 1 or -1.
  int const next = index + step;
  return next < 0 ? getNumVertices() - 1 : next == getNumVertices() ? 0 : next;
}

bool PixelatedLoopTraverser::isAtStartOfCollinearChain() const {
  PixelatedLoop const& loop = *m_loop;
  return !goesStraight(loop[getNeighbour(m_index, -m_step)], loop[m_index], loop[getNeighbour(m_index, m_step)]);
}

void PixelatedLoopTraverser::moveToEndOfCollinearChain() {
  int const start = m_index;
  do {
    // Moves at least one vertex, and the check against start ends the walk on a loop without
    // corners.
    m_index = getNeighbour(m_index, m_step);
  } while (m_index != start && !isAtStartOfCollinearChain());
}

int PixelatedLoopTraverser::getNumEdgesToVertex(int vertexIndex) const {
  // With 5 vertices, going from 4 to 1 gives -3 + 5 = 2 edges forward and 3 in reverse.
  int const ahead = (vertexIndex - m_index) * m_step;
  return ahead < 0 ? ahead + getNumVertices() : ahead;
}

int getPixelSizeOption() { return s_pixelSize; }

void setPixelSizeOption(int pixels) { s_pixelSize = pixels; }
