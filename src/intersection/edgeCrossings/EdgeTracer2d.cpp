/*
 * Draws the stored chords of edges into a grid over a surface's parameter envelope and finds which
 * of them pass near another edge. The constructor sizes the pixels by the tolerance, tracing adds
 * an edge to the chain of each pixel that its segments visit, and a query walks pixels in the same
 * way and gathers the chains around them. The edges found are only candidates;
 * doFaceEdgesIntersect leaves the decision to intersectEdges. Edges must be traced before a query
 * can find them, and after a failed construction the public methods just warn and find nothing.
 */
#include "intersection/edgeCrossings/EdgeTracer2d.h"

#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "intersection/edgeCrossings/IntersectEdges.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "EdgeUtils";

static constexpr int MAX_PIXELS = 1000;  // in each direction

// The tolerance

Err computeUVTolerance(Surface const* surface, double const* uv, TessEpsCntrl const& tols, double* uvTol) {
  double firstForm[2][2];
  if (computeFundamentalForms(surface, uv, firstForm, nullptr)) return ERR_FAILURE;
  // The smallest scale gives the largest distance in the parameter plane, so the tolerance errs on
  // the wide side: 2 * 0.01 + 0.001 at scale 2 gives 0.0105. Where the surface collapses to a
  // point the scale goes to zero, and dividing by it would blow up, hence the unit scale.
  double scale = 0;
  if (getMinMaxSurfScaleAtPoint(firstForm, &scale, nullptr) || scale < DOUBLE_EPS) {
    A_WARN(5, "Cannot obtain minimum scale factor; using a unit scale factor.");
    scale = 1;
  }
  *uvTol = (2 * tols.getTessTol() + tols.getVertexEps()) / scale + DOUBLE_EPS;
  return ERR_SUCCESS;
}

// Never gives less than DOUBLE_EPS, so the constructor can divide by the result.
static double getUVTolerance(Surface const* surface, UV const& uv, TessEpsCntrl const& tols) {
  double uvTol = 0;
  if (!computeUVTolerance(surface, uv, tols, &uvTol) && uvTol >= DOUBLE_EPS) return uvTol;
  return A_FAIL(DOUBLE_EPS, 8, "Unexpected Error - Unable to compute uv tolerance: Proceeding with DOUBLE_EPS");
}

// The grid

EdgeTracer2d::EdgeTracer2d(Surface const* surface, Envelope const* envelope, TessEpsCntrl const& tols)
    : m_pSurf(surface), m_tessEpsCntrl(tols) {
  UV low, high, centre;
  if (!surface || !envelope) {
    A_WARN(5, "Invalid surface or envelope");
    return;
  }
  // An envelope without extent in u or in v is refused, as placing a point in a pixel divides by
  // both extents.
  if (envelope->getCorners(low, high) || high.u - DOUBLE_EPS <= low.u || high.v - DOUBLE_EPS <= low.v) {
    A_WARN(5, "Invalid envelope corners");
    return;
  }
  if (envelope->getCenter(centre)) {
    A_WARN(5, "Invalid envelope");
    return;
  }
  double const uvTol = getUVTolerance(surface, centre, tols);
  for (int i : {0, 1}) {
    m_uvMin[i] = low[i];
    m_uvMax[i] = high[i];
    double const extent = high[i] - low[i];
    // Pixels are no wider than the tolerance unless the limit cuts in: extent 1 gives 3 pixels at
    // tolerance 0.4, but 1000 at 0.00001. The limit is applied before the cast because the
    // quotient may not fit into an integer.
    m_numPixels[i] = static_cast<int>(std::min(std::trunc(extent / uvTol) + 1, double{MAX_PIXELS}));
    m_pixelSize[i] = extent / m_numPixels[i];
  }
  m_pixels.resize(m_numPixels[0] * m_numPixels[1]);
  m_constructedOK = true;
}

// Points outside the envelope land in the border pixels. So does the upper bound itself, whose
// place would be one past the last pixel.
void EdgeTracer2d::computePixelCoordinates(UV const& uv, int* column, int* row) const {
  int* const out[2] = {column, row};
  for (int i : {0, 1}) {
    // Far points don't fit into an integer.
    double const place = (uv[i] - m_uvMin[i]) / (m_uvMax[i] - m_uvMin[i]) * m_numPixels[i];
    *out[i] = static_cast<int>(std::min(std::max(0.0, place), m_numPixels[i] - 1.0));
  }
}

// The pixels at both ends, then one for each step between them in the direction in which they are farther apart.
template <class Visit>
void EdgeTracer2d::visitPixelsOnLine(UV const& start, UV const& end, Visit visit) const {
  int from[2], to[2];
  computePixelCoordinates(start, &from[0], &from[1]);
  computePixelCoordinates(end, &to[0], &to[1]);
  visit(from[0], from[1]);
  // If both ends share a pixel it is visited twice, so visitors have to bear repeats.
  visit(to[0], to[1]);
  int const distances[2] = {std::abs(to[0] - from[0]), std::abs(to[1] - from[1])};
  int const main = distances[0] < distances[1] ? 1 : 0, numSteps = distances[main];
  if (numSteps == 0) return;
  // From (0, 0) to (4, 2) the growth is 0.5, and the pixels between the ends are (1, 0), (2, 1)
  // and (3, 1).
  double const growth = double(to[1 - main] - from[1 - main]) / numSteps;
  double side = from[1 - main];
  for (int k = 1; k < numSteps; ++k) {
    side += growth;
    int pixel[2];
    pixel[main] = from[main] + (to[main] > from[main] ? k : -k);
    pixel[1 - main] = static_cast<int>(side);
    visit(pixel[0], pixel[1]);
  }
}

static void appendOnce(Arr<Edge const*>& edges, Edge const* edge) {
  if (edges.find(edge) < 0) edges.append(edge);
}

template <class Visit>
static void visitSegments(Edge const& edge, int side, Visit visit) {
  for (int i = 1; i < edge.numPnts(); ++i) visit(UV(edge.getPnt(i - 1)[side]), UV(edge.getPnt(i)[side]));
}

// Tracing

void EdgeTracer2d::traceLine(UV const& start, UV const& end, Edge const* edge) {
  visitPixelsOnLine(start, end, [&](int column, int row) {
    // The walk stops if the edge is in the chain already, so neighbouring segments in one pixel
    // add it once. Otherwise link ends at the zero that closes the chain, either in m_pixels or in
    // the chain's last entry. It must be written before push_back, which may move the entries and
    // leave link dangling.
    int* link = &m_pixels[getPixelIndex(column, row)];
    for (; *link; link = &m_tracedEdges[*link].m_next)
      if (m_tracedEdges[*link].m_edge == edge) return;
    *link = static_cast<int>(m_tracedEdges.size());
    m_tracedEdges.push_back({edge, 0});
  });
}

void EdgeTracer2d::traceOneFaceEdge(Edge const* edge, int faceIdx) {
  if (!m_constructedOK) return A_WARN(5, "Invalid EdgeTracer2d");
  if (!edge || (faceIdx != 0 && faceIdx != 1)) return A_WARN(5, "Invalid edge or faceIdx");
  visitSegments(*edge, faceIdx, [&](UV const& start, UV const& end) { traceLine(start, end, edge); });
}

void EdgeTracer2d::traceFaceEdges(Face const* face) {
  if (!m_constructedOK) return A_WARN(5, "Invalid EdgeTracer2d");
  if (!face) return A_WARN(5, "Invalid face");
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) traceOneFaceEdge(it.data(), it.data()->getSide(face));
}

// Queries

void EdgeTracer2d::appendTracedEdgesSurroundingPixel(int column, int row, int columnRadius, int rowRadius,
                                                     Arr<Edge const*>* edges) const {
  int const lastColumn = std::min(column + columnRadius, m_numPixels[0] - 1);
  int const lastRow = std::min(row + rowRadius, m_numPixels[1] - 1);
  for (int i = std::max(column - columnRadius, 0); i <= lastColumn; ++i)
    for (int j = std::max(row - rowRadius, 0); j <= lastRow; ++j)
      for (int k = m_pixels[getPixelIndex(i, j)]; k; k = m_tracedEdges[k].m_next)
        appendOnce(*edges, m_tracedEdges[k].m_edge);
}

void EdgeTracer2d::appendTracedEdgesSurroundingLine(UV const& start, UV const& end, Arr<Edge const*>* edges) const {
  // The tolerance is taken anew at the middle of each segment, since the surface's scale may
  // differ from that at the centre, which set the pixel size.
  double const uvTol = getUVTolerance(m_pSurf, (start + end) * 0.5, m_tessEpsCntrl);
  int radii[2];
  // The radius is at least one pixel, which allows for the rounding of lines to whole pixels. A
  // tolerance of 2.5 pixels gives 3.
  for (int i : {0, 1}) radii[i] = static_cast<int>(std::min(uvTol / m_pixelSize[i], double{MAX_PIXELS})) + 1;
  visitPixelsOnLine(start, end, [&](int column, int row) {
    appendTracedEdgesSurroundingPixel(column, row, radii[0], radii[1], edges);
  });
}

void EdgeTracer2d::getTracedEdgesNearEdge(Edge const* edge, int faceIdx, Arr<Edge const*>* edges) const {
  // Clearing comes before the checks, so that a refused call doesn't leave the edges of an earlier
  // one in an array that is used again, as in doFaceEdgesIntersect.
  edges->clear();
  if (!m_constructedOK) return A_WARN(5, "Invalid EdgeTracer2d");
  if (!edge || (faceIdx != 0 && faceIdx != 1)) return A_WARN(5, "Invalid edge or faceIdx");
  visitSegments(*edge, faceIdx,
                [&](UV const& start, UV const& end) { appendTracedEdgesSurroundingLine(start, end, edges); });
}

bool EdgeTracer2d::doFaceEdgesIntersect(Face const* face) const {
  if (!m_constructedOK) return A_FAIL(false, 5, "Invalid EdgeTracer2d");
  if (!face) return A_FAIL(false, 5, "Invalid face");
  Arr<Edge const*> nearEdges;
  Arr<ConstEdgeIntPnt> crossings;
  Arr<EdgeOverlap> overlaps;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    getTracedEdgesNearEdge(it.data(), it.data()->getSide(face), &nearEdges);
    for (Edge const* other : nearEdges) {
      // An error counts as an intersection, so false means that no candidate pair failed or met.
      if (intersectEdges(it.data(), other, m_tessEpsCntrl, &crossings, &overlaps, /*oldRules=*/false)) return true;
      if (!crossings.empty() || !overlaps.empty()) return true;
    }
  }
  return false;
}
