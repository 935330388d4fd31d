// The boundary of a loop as the triangulation of its face takes it.

#include <algorithm>
#include <optional>

#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/GLod.h"
#include "pictor/nodes/brep/EdgePntsAtLod.h"
#include "surfaces/revolved/SurfRev.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/faceting/FacetingInfo.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/loops/LoopBoundaryPoints.h"
#include "topology/loops/VirtualEdgeLoopIter.h"

static char const A_SOURCE[] = "Edge";

namespace {

constexpr double MAX_TURN = 0.13089969389957457;  // of an edge between two points that are left: 7.5 degrees
constexpr double SHORT_EDGE_FACTOR = 6.0;         // times the tessellation tolerance

bool hasPole(SurfRev const& surface) {
  if (surface.getGeomType() == SurfRev::SurfRevCone) return true;
  bool atStart = false, atEnd = false;
  double startV, endV;
  return !surface.getPoles(&atStart, &atEnd, &startV, &endV, /*withinEnvelope=*/false) && (atStart || atEnd);
}

// Whether a line of the parameter plane may be a single point in space, so that a loop through it jumps in (u, v).
bool mayHavePole(Surface const* surface) {
  switch (surface ? surface->surfaceType() : SURF_TYPE_BASE) {
    case SURF_TYPE_CONESURF:
      return true;
    case SURF_TYPE_SURFREV:
      return hasPole(static_cast<SurfRev const&>(*surface));
    case SURF_TYPE_RULEDSURF: {
      auto const& ruled = static_cast<RuledSurf const&>(*surface);
      return ruled.getGeomType() == RuledSurf::RuledSurfCone || ruled.isPoint(0) || ruled.isPoint(1);
    }
    case SURF_TYPE_HERMITESURF: {
      bool isFound = false;
      return !surface->findSingularities(&isFound) && isFound;
    }
    default:
      return false;
  }
}

struct Thinning {
  bool m_skipLastPnt;
  int m_bndPntIncr;
  bool m_useMinNumUVsForShortEdges;
  std::optional<int> m_lod = {};  // as drawings show the edges at that level
};

// Appends the points of edges, as they follow each other in a loop, and a record for each if there is a place for it.
class BoundaryCollector {
 public:
  BoundaryCollector(Face const* face, Thinning const& thinning, Arr<double[2]>* uvs, TriInputBndInfo* info)
      : m_face(face), m_thinning(thinning), m_uvs(*uvs), m_info(info) {
    if (!info || info->m_triInputEdgeSegsOnFace.size() == m_base) return;
    A_WARN(8, "pTriInputBndInfo and pPnts have different sizes in EdgeLoop::appendPntsWithVirtualEdge().");
    m_info = nullptr;
  }

  Err append(Edge const* edge) {
    int const side = edge->getSide(m_face), numPnts = edge->numPnts();
    if (side < 0) return A_FAIL(ERR_FAILURE, 8, "Topological inconsistency.");
    A_REQUIRE(numPnts > 0 || !m_thinning.m_skipLastPnt, ERR_FAILURE);
    m_seg = {};
    m_seg.m_faceIdx = side;
    m_seg.m_pEdge = edge;
    if (m_thinning.m_useMinNumUVsForShortEdges && numPnts > 2 && edge->approxLength() < SHORT_EDGE_FACTOR * m_tessTol) {
      return appendEndsAndMiddle(edge, side);
    }
    if (m_thinning.m_lod) {
      appendPntsAtLod(edge, side);
      return ERR_SUCCESS;
    }
    int incr = 1;
    if (adjustBndPntIncrForEdge(edge, numPnts, MAX_TURN, m_thinning.m_bndPntIncr, &incr)) {
      A_WARN(5, "adjustBndPntIncrForEdge failed.");
      incr = 1;
    }
    appendEveryNth(edge, side, incr);
    return ERR_SUCCESS;
  }

  void appendArtificial(VirtualEdgeLoopIter const& it) {
    if (it.isConstant(0) && it.isConstant(1)) return;  // no jump
    if (!it.isConstant(0) && !it.isConstant(1)) {
      A_WARN(8, "Non-isoparametric singular edge.");
      dropRecords();
    }
    m_seg = {};
    m_seg.m_bIsSingularEdge = true;
    m_seg.m_isoDir = it.isConstant(0) ? 0 : 1;
    m_seg.m_isoValue = it.getConstant(m_seg.m_isoDir);
    // Facets reach around an apex. A free-form face only ends in its tip, where more points than two make thin triangles.
    bool const isTip = m_face->surfaceType() == SURF_TYPE_HERMITESURF;
    if (m_info) (isTip ? m_info->m_hasTips : m_info->m_hasArtificialEdgeSegs) = true;
    appendEveryNth(it.data(), /*side=*/0, isTip ? it.data()->numPnts() : m_thinning.m_bndPntIncr);
  }

  int finish(bool reverse) {
    if (reverse) {
      std::reverse(m_uvs.begin() + m_base, m_uvs.end());
      if (m_info)
        std::reverse(m_info->m_triInputEdgeSegsOnFace.begin() + m_base, m_info->m_triInputEdgeSegsOnFace.end());
    }
    return m_uvs.size() - m_base;
  }
  int rollBack() {
    m_uvs.resize(m_base);
    dropRecords();
    return 0;
  }

 private:
  void appendEveryNth(Edge const* edge, int side, int incr) {
    int const numPnts = edge->numPnts();
    for (int i = 0; i < numPnts; ++i) {
      if (useEdgePnt(i, numPnts, m_thinning.m_skipLastPnt, incr)) appendPnt(getPntAlongLoop(edge, side, i));
    }
  }

  void appendPntsAtLod(Edge const* edge, int side) {
    int const count = countPntsAtLod(*edge, *m_thinning.m_lod);
    for (int i = 0; i < count - m_thinning.m_skipLastPnt; ++i) {
      int const stored = getPntAtLod(*edge, edge->runsWithLoop(side) ? i : count - 1 - i, count);
      appendPnt(edge->getPnt(stored)[side]);
    }
  }

  Err appendEndsAndMiddle(Edge const* edge, int side) {
    int const numPnts = edge->numPnts();
    EdgePnt middle;
    if (numPnts % 2 == 1) {
      middle = edge->getPnt(numPnts / 2);
    } else if (evalRefinedEdgePoint(edge, 0.5, &middle, /*refinementCurve=*/nullptr, /*refineParam=*/true)) {
      return A_FAIL(ERR_FAILURE, 8, "evalRefinedEdgePoint failed in GEdgeLoop::appendPnts.");
    }
    appendPnt(getPntAlongLoop(edge, side, 0));
    appendPnt(middle[side]);
    if (!m_thinning.m_skipLastPnt) appendPnt(getPntAlongLoop(edge, side, numPnts - 1));
    return ERR_SUCCESS;
  }

  void appendPnt(double const* uv) {
    m_uvs.append(uv);
    if (!m_info) return;
    ++m_seg.m_edgeSegIdx;
    m_info->m_triInputEdgeSegsOnFace.append(m_seg);
  }

  void dropRecords() {
    if (m_info) m_info->m_triInputEdgeSegsOnFace.resize(m_base);
    m_info = nullptr;
  }

  Face const* m_face;
  Thinning const m_thinning;
  Arr<double[2]>& m_uvs;
  TriInputBndInfo* m_info;
  int const m_base = m_uvs.size();
  double const m_tessTol = TessEpsCntrl().getTessTol();
  TriInputEdgeSegOnFace m_seg;  // of the latest point
};

}

static int appendThinnedPnts(EdgeLoop const& loop, Thinning const& thinning, bool reverse, bool useVirtualEdges,
                             Arr<double[2]>* uvs, TriInputBndInfo* info) {
  A_REQUIRE(uvs && thinning.m_bndPntIncr >= 1, 0);
  if (!loop.first()) return 0;
  Face const* const face = loop.getFace();
  BoundaryCollector collector(face, thinning, uvs, info);
  A_REQUIRE(face, 0);

  if (useVirtualEdges && mayHavePole(face->getSurface())) {
    VirtualEdgeLoopIter it;
    for (it.init(&loop); !it.isDone(); it.increment()) {
      if (it.isArtificial()) {
        collector.appendArtificial(it);
      } else if (collector.append(it.data())) {
        return collector.rollBack();
      }
    }
  } else {
    for (ConstEdgeLoopIter it(&loop); !it.isDone(); it.increment()) {
      if (collector.append(it.data())) return collector.rollBack();
    }
  }
  return collector.finish(reverse);
}

int EdgeLoop::appendPntsWithVirtualEdge(Arr<double[2]>* uvs, bool reverse, bool skipLastPnt, int bndPntIncr,
                                        bool useMinNumUVsForShortEdges, bool useVirtualEdges,
                                        TriInputBndInfo* info) const {
  return appendThinnedPnts(*this, {skipLastPnt, bndPntIncr, useMinNumUVsForShortEdges}, reverse, useVirtualEdges, uvs,
                           info);
}

int EdgeLoop::appendPnts(Arr<double[2]>* uvs, bool reverse, bool skipLastPnt, int bndPntIncr,
                         bool useMinNumUVsForShortEdges) const {
  return appendPntsWithVirtualEdge(uvs, reverse, skipLastPnt, bndPntIncr, useMinNumUVsForShortEdges,
                                   /*useVirtualEdges=*/false, /*info=*/nullptr);
}

// Stands here, for it needs the loops and boundary records of the module.
int GEdgeLoop::appendPnts2(Arr<double[2]>* uvs, int lod, bool useMinNumUVsForShortEdges, TriInputBndInfo* info) const {
  Thinning thinning{/*m_skipLastPnt=*/true, /*m_bndPntIncr=*/1, useMinNumUVsForShortEdges};
  if (lod < LODManager::getMaxLod()) thinning.m_lod = lod;
  return appendThinnedPnts(static_cast<EdgeLoop const&>(*this), thinning, /*reverse=*/false, /*useVirtualEdges=*/true,
                           uvs, info);
}
