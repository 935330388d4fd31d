/*
 * Collects the roots of a function along the closed loops of a face. findRootsOnLoop searches the
 * edges one by one as paths, including the artificial ones, and appends what it finds to a common
 * list. A root at a vertex can be reported by the edges on both sides, so removeRepeatedRoots goes
 * over the list once all loops are done. The separate lists of interior roots need no such
 * cleaning, because roots at the ends of edges don't enter them.
 */
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/roots/FindRootsOnFace.h"
#include "pictor/curves/Tolerances.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/VirtualEdgeLoopIter.h"

static char const A_SOURCE[] = "FindRootsOnFace";

namespace {

constexpr double STEP_OFF_VERTEX = 0.1;  // of the vertex tolerance

// What the search tells beside the roots.
struct RootReports {
  Arr<GEdge*>* interiorRootEdges;
  Arr<double>* interiorRootParams;
  Arr<Edge*>* zeroEdges;

  void addInteriorRoot(Edge* edge, double param) const {
    // Both lists must be given, so that an edge and its parameter stand at the same index.
    if (!interiorRootEdges || !interiorRootParams || param <= DOUBLE_EPS || param >= 1 - DOUBLE_EPS) return;
    interiorRootEdges->append(edge);
    interiorRootParams->append(param);
  }
};

Err findRootsOnLoop(FunctionOnFace const* f, Face const* face, EdgeLoop const* loop, int numSamples,
                    Arr<RootOnEdge>* roots, RootReports const& reports) {
  VirtualEdgeLoopIter it;
  Edge* edge = nullptr;  // the present one, or the one before an artificial one
  Arr<RootOnPath> rootsOnPath;
  for (it.init(loop); !it.isDone(); it.increment()) {
    // Reset for each path because findRootsOnPath also reads it: a true left from the edge before
    // would ask for offset points from the outset.
    bool vanishes = false;
    EdgePathOnFace const path(it.data(), face, numSamples);
    if (findRootsOnPath(f, &path, &rootsOnPath, &vanishes)) return ERR_FAILURE;
    if (!it.isArtificial()) edge = it.nonConstData();
    if (vanishes && reports.zeroEdges && !it.isArtificial()) reports.zeroEdges->append(edge);
    for (RootOnPath const& onPath : rootsOnPath) {
      if (!edge) return A_FAIL(ERR_FAILURE, 5, "findRootsOnFaceBndy: First edge is artificial edge");
      RootOnEdge& root = roots->extend();
      root.m_pEdge = edge;
      root.m_onArtificialEdge = it.isArtificial();
      // A root on an artificial edge is recorded at the loop end of the real edge before it, while
      // m_uv keeps the point on the artificial edge itself.
      root.m_param = it.isArtificial() ? toLoopParam(edge, edge->getSide(face), 1) : onPath.m_param;
      std::copy_n(onPath.m_uv, 2, root.m_uv);
      root.m_valueBefore = onPath.m_valueBefore;
      root.m_valueAfter = onPath.m_valueAfter;
      if (!it.isArtificial()) reports.addInteriorRoot(edge, onPath.m_param);
    }
  }
  return ERR_SUCCESS;
}

// --- Vertices, where the edges on both sides have the root

double evalOffVertex(FunctionOnFace const* f, Edge const* edge, Face const* face, bool atLoopEnd) {
  XYZ pnt, deriv;
  UV uv;
  (void)edge->evalxyz(atLoopEnd ? 1 : 0, face, pnt, deriv, /*d2=*/nullptr);
  // Dividing by the speed of the curve turns a distance in space into a parameter step. With a
  // tolerance of 0.01 and a derivative of length 2 it is about 0.001 / 2 = 0.0005. DOUBLE_EPS
  // prevents a division by zero where the derivative vanishes.
  double const step = STEP_OFF_VERTEX * TessEpsCntrl().getVertexEps() / (deriv.length() + DOUBLE_EPS);
  (void)edge->evalUVAlongFaceLoop(atLoopEnd ? 1 - step : step, edge->getSide(face), uv);
  return (*f)(uv);
}

// The function keeps its sign from one edge to the next.
bool isSpuriousVertexRoot(FunctionOnFace const* f, Edge const* laterEdge, Edge const* earlierEdge, Face const* face) {
  double const after = evalOffVertex(f, laterEdge, face, /*atLoopEnd=*/false);
  double const before = evalOffVertex(f, earlierEdge, face, /*atLoopEnd=*/true);
  // A value within DOUBLE_EPS of zero on either side proves no common sign, so the root is then
  // kept.
  return (after < -DOUBLE_EPS && before < -DOUBLE_EPS) || (after > DOUBLE_EPS && before > DOUBLE_EPS);
}

// Whether the roots stand at the vertex between the edge of the first and that of the second, which follows it.
bool meetAtVertex(RootOnEdge const& first, RootOnEdge const& second, Face const* face) {
  if (first.m_pEdge->next(face) != second.m_pEdge) return false;
  // Two edges follow each other at both vertices.
  bool const isLoopOfTwo = second.m_pEdge->next(face) == first.m_pEdge;
  // In a loop of two, the position of the root decides: near the loop end of the first edge it
  // lies at the vertex where the second begins, near the start at the other one.
  return !isLoopOfTwo || toLoopParam(first.m_pEdge, first.m_pEdge->getSide(face), first.m_param) > 0.5;
}

void removeRepeatedRoots(FunctionOnFace const* f, Face const* face, Arr<RootOnEdge>* roots) {
  for (int i = 0; i < roots->size(); ++i) {
    for (int j = i + 1; j < roots->size(); ++j) {
      RootOnEdge const &a = (*roots)[i], &b = (*roots)[j];
      if (std::abs(a.m_uv[0] - b.m_uv[0]) > DOUBLE_EPS || std::abs(a.m_uv[1] - b.m_uv[1]) > DOUBLE_EPS) continue;
      bool const bIsLater = meetAtVertex(a, b, face);
      if (!bIsLater && !meetAtVertex(b, a, face)) continue;
      // Evaluated before anything is removed, because a and b refer to entries of the array.
      bool const isSpurious = isSpuriousVertexRoot(f, (bIsLater ? b : a).m_pEdge, (bIsLater ? a : b).m_pEdge, face);
      // The next entry moves into the gap, so the index steps back to meet it. If the first root
      // goes too, i may become -1 for a moment, and the outer loop raises it to 0 again.
      roots->remove(j--);
      if (!isSpurious) continue;
      roots->remove(i--);
      break;
    }
  }
}

}

Err findRootsOnFaceBndy(FunctionOnFace const* f, Face const* face, Arr<RootOnEdge>* roots,
                        Arr<GEdge*>* interiorRootEdges, Arr<double>* interiorRootParams, int numSamples,
                        Arr<Edge*>* zeroEdges) {
  if (!face || !roots) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to findRootsOnFaceBndy.");
  roots->clear();
  if (interiorRootEdges) interiorRootEdges->clear();
  if (interiorRootParams) interiorRootParams->clear();
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (loop->isOpen()) continue;
    if (Err const err =
            findRootsOnLoop(f, face, loop, numSamples, roots, {interiorRootEdges, interiorRootParams, zeroEdges})) {
      return err;
    }
  }
  removeRepeatedRoots(f, face, roots);
  return ERR_SUCCESS;
}
