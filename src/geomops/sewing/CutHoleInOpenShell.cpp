#include "geomops/sewing/CutHoleInOpenShell.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "faceops/repair/CutFaceDEPRECATED.h"
#include "geomops/sewing/EdgeDirections.h"
#include "geomops/sewing/ShellSewer.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/Plane.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/faces/RemoveLoopFromFace.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "CutHoleInOpenShell";

namespace {

class HoleCutter {
 public:
  // The border is that of the loop, projected onto the shell.
  HoleCutter(Geometry* shell, Arr<BSeg*> const& border, XYZ const& dir, EdgeHist const& firstHist, bool keepOutside)
      : m_shell(shell), m_dir(dir), m_hist(firstHist), m_keepOutside(keepOutside) {
    for (BSeg* bseg : border) m_pieces.append({bseg});
  }

  Err cut() {
    if (splitCrossedEdges()) return ERR_TOPOLOGY;
    if (findNeighbours()) return m_hasSplitEdges ? ERR_TOPOLOGY : ERR_FAILURE;
    for (int i = 0; i < m_pieces.size(); ++i)
      if (!m_pieces[i].m_bseg->m_bOverlap && cutAlong(i)) return ERR_TOPOLOGY;
    for (Face* face : m_cutFaces) unsetChainsOfFace(face);
    if (removeLoops()) return ERR_TOPOLOGY;
    updateEnvelopes();
    return ERR_SUCCESS;
  }

 private:
  struct Piece {
    BSeg* m_bseg;
    // On the boundary of the face: the edge that ends where the piece starts, and the one that ends where it ends.
    Edge *m_edgeAtStart = nullptr, *m_edgeAtEnd = nullptr;
    Edge* m_cutEdge = nullptr;
  };

  Piece& getPiece(int i) { return m_pieces[(i + m_pieces.size()) % m_pieces.size()]; }

  // So that the border crosses edges at vertices only.
  Err splitCrossedEdges() {
    for (Piece const& piece : m_pieces) {
      BSeg& bseg = *piece.m_bseg;
      double const t = bseg.m_targetParam;
      if (!bseg.m_pTargetEdge || t <= DOUBLE_EPS || t >= 1 - DOUBLE_EPS) continue;
      Edge* const edge = bseg.m_pTargetEdge;
      Edge* halves[2];
      if (edge->split(t, bseg.m_targetPnt, m_shell, &halves[0], &halves[1], /*copyTag=*/false,
                      /*reuseThisAsEdge1=*/false, /*hist1=*/nullptr, /*hist2=*/nullptr)) {
        return ERR_FAILURE;
      }
      m_hasSplitEdges = true;
      for (Piece const& other : m_pieces) {
        if (other.m_bseg->m_pTargetEdge != edge) continue;
        double& param = other.m_bseg->m_targetParam;
        bool const isOnFirst = param <= t;
        other.m_bseg->m_pTargetEdge = halves[isOnFirst ? 0 : 1];
        param = isOnFirst ? param / t : (param - t) / (1 - t);
      }
    }
    return ERR_SUCCESS;
  }

  static Edge* findEdgeAt(BSeg const& crossing, Face* face) {
    return getEdgeOnFaceAtVertex(face, crossing.m_pTargetEdge, /*atStart=*/crossing.m_targetParam < 0.5);
  }

  Err findNeighbours() {
    for (Piece& piece : m_pieces) {
      BSeg const &bseg = *piece.m_bseg, &next = *bseg.m_pNext;
      Face* const face = bseg.m_pTargetFace;
      if (bseg.m_pTargetEdge) {
        if (getSideOfFace(bseg.m_pTargetEdge, face) < 0) return ERR_FAILURE;
        piece.m_edgeAtStart = findEdgeAt(bseg, face);
        if (!piece.m_edgeAtStart) return ERR_FAILURE;
      }
      if (next.m_pTargetEdge) {
        piece.m_edgeAtEnd = findEdgeAt(next, face);
        if (!piece.m_edgeAtEnd) return ERR_FAILURE;
      }
    }
    return ERR_SUCCESS;
  }

  // The cut edge has the outside of the loop on its left, the return edge the inside.
  Err cutAlong(int i) {
    Piece& piece = m_pieces[i];
    BSeg const& bseg = *piece.m_bseg;
    Face* const face = bseg.m_pTargetFace;
    m_cutFaces.insert(face);
    Arr<double[2]> uvs;
    for (EdgePnt const& pnt : bseg.m_pnts) uvs.append(UV(pnt[bseg.m_side]));

    // Against the border when this runs counter-clockwise about the normal of the face.
    bool const isReversed = bseg.m_bAlongTargetNormal;
    Edge* const cutBefore = getPiece(i - 1).m_cutEdge;
    Edge* const cutAfter = getPiece(i + 1).m_cutEdge;
    Edge *from, *to;
    if (isReversed) {
      from = piece.m_edgeAtEnd ? piece.m_edgeAtEnd : cutAfter;
      to = piece.m_edgeAtStart ? piece.m_edgeAtStart->next(face) : cutBefore;
    } else {
      from = piece.m_edgeAtStart ? piece.m_edgeAtStart : cutBefore;
      to = piece.m_edgeAtEnd ? piece.m_edgeAtEnd->next(face) : cutAfter;
    }

    // Only the edge that stays gets a tag.
    Edge* returnEdge;
    if (cutFaceDEPRECATED(face, m_shell, from, to, isReversed, isArcOnFace(bseg), &uvs,
                          m_keepOutside ? &m_hist : nullptr, m_keepOutside ? nullptr : &m_hist, &piece.m_cutEdge,
                          &returnEdge)) {
      return ERR_FAILURE;
    }
    ++m_hist.getKeys()[2];
    m_keptEdges.append(m_keepOutside ? piece.m_cutEdge : returnEdge);
    m_removedEdges.append(m_keepOutside ? returnEdge : piece.m_cutEdge);
    return ERR_SUCCESS;
  }

  bool isArcOnFace(BSeg const& bseg) const {
    auto const* const plane = surfaceCast<Plane>(bseg.m_pTargetFace->getSurface());
    return bseg.m_pEdge->is3DArc() && plane && vecsAreParallel(plane->getNorm(), m_dir);
  }

  // Removal

  static crs::Set<EdgeLoop*> getLoops(Arr<Edge*> const& edges) {
    crs::Set<EdgeLoop*> loops;
    for (Edge* edge : edges) loops.insert(edge->getLoop(edge->getFace(0)));
    return loops;
  }

  Err removeLoops() {
    crs::Set<EdgeLoop*> loops = getLoops(m_removedEdges);
    crs::Set<EdgeLoop*> const kept = getLoops(m_keptEdges);
    for (EdgeLoop* loop : kept)
      if (loops.contains(loop)) return ERR_FAILURE;  // the cuts don't part its face
    if (!m_keepOutside) {
      for (Face* face : m_cutFaces)
        for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop())
          if (!kept.contains(loop)) loops.insert(loop);
    }
    for (EdgeLoop* loop : loops)
      if (removeLoopFromFace(loop, m_shell)) return ERR_FAILURE;
    return ERR_SUCCESS;
  }

  void updateEnvelopes() {
    bool const crossesEdges = std::any_of(m_pieces.begin(), m_pieces.end(),
                                          [](Piece const& piece) { return piece.m_bseg->m_pTargetEdge != nullptr; });
    if (!crossesEdges && m_keepOutside) {
      for (EdgeLoop* loop : getLoops(m_keptEdges)) loop->updateEnvelope();
    } else {
      for (Face* face : m_cutFaces) face->updateEnvelope(/*updateLoops=*/true);
    }
  }

  Geometry* m_shell;
  XYZ m_dir;
  EdgeHist m_hist;  // of the next edge
  bool m_keepOutside;
  Arr<Piece> m_pieces;
  bool m_hasSplitEdges = false;
  crs::Set<Face*> m_cutFaces;
  Arr<Edge*> m_keptEdges, m_removedEdges;
};

}

static Face* findCap(Geometry& prism, XYZ const& dir) {
  for (ActiveFaceIter it(&prism); !it.isDone(); it.increment()) {
    auto const* const plane = surfaceCast<Plane>(it.data()->getSurface());
    if (!plane) continue;
    XYZ const normal = it.data()->isNormalFlipped() ? -plane->getNorm() : plane->getNorm();
    if (vecsAreParallel(normal, dir) > 0) return it.data();
  }
  return A_FAIL(nullptr, 5, "pCuttingFace is null.");
}

// For a border that isn't covered by the shell: whether a part of it is.
static bool runsOverShell(ShellSewer& sewer, Face* cap) {
  for (EdgeLoopIter it(cap); !it.isDone(); it.increment()) {
    BSeg* ring;
    (void)sewer.createBSegsForBoundaryEdge(it.data(), it.data()->getOtherFace(cap), ring);
  }
  return sewer.hasPieceInTargetFace();
}

Err cutHoleInOpenShellDeprecated(CurveLoop* pLoop, double dir[3], Geometry* pShell, bool requireSingleFace, int holeId,
                                 bool swapRemovedSide) {
  if (!pLoop->isCCW(dir, pShell->getTessEpsCntrl())) vecScale(dir, -1, dir);
  Geometry prism(pShell->getTessEpsCntrl());
  if (prism.extrudeCurveLoop(pLoop, dir, /*distance=*/1, /*bottomType=*/-1, /*topType=*/-1, /*capKey=*/-1,
                             /*edgeKey=*/-1, ElementId(), ElementId())) {
    return ERR_FAILURE;
  }

  Arr<Face const*> shellFaces;
  for (ActiveFaceIter it(pShell); !it.isDone(); it.increment()) shellFaces.append(it.data());
  Face* cap = nullptr;
  Owner<ShellSewer> sewer;
  Arr<BSeg*> boundaries;
  Err err = ERR_SUCCESS;
  for (XYZ const& towards : {XYZ(dir), -XYZ(dir)}) {
    cap = findCap(prism, towards);
    if (!cap) return ERR_FAILURE;
    crs::Set<Face*> const facesToReplace = {cap};
    sewer.reset(new ShellSewer(&prism, &shellFaces, &facesToReplace, SSD_NONE, /*allowFixingInvalidSideFaces=*/true,
                               /*splitDisjointTopFaces=*/true));
    err = sewer->CreateBoundary(boundaries);
    if (err != ERR_SIDE_FACE) break;  // else a curved shell lies on the other side of the loop
  }
  if (err) {
    if (err != ERR_NO_TARGET) return ERR_FAILURE;
    return requireSingleFace && runsOverShell(*sewer, cap) ? ERR_ON_BOUNDARY : err;
  }
  if (boundaries.size() != 1) return ERR_FAILURE;

  Arr<BSeg*> const border = getRingMembers(boundaries[0]);
  if (requireSingleFace) {
    for (BSeg const* bseg : border)
      if (bseg->m_pTargetEdge) return ERR_ON_BOUNDARY;
  }
  EdgeHist const hist(HoleEdge, pLoop->first()->getTag(), 0, holeId);
  return HoleCutter(pShell, border, XYZ(dir), hist, /*keepOutside=*/swapRemovedSide).cut();
}
