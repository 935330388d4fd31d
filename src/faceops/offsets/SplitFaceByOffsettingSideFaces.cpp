#include "faceops/offsets/SplitFaceByOffsettingSideFaces.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/offsets/DistributeOffsetLoops.h"
#include "faceops/offsets/OffsetBoundaryBySideFaceHelper.h"
#include "faceops/offsets/OffsetPolygons.h"
#include "faceops/queries/PointInsideFace.h"
#include "geomops/sewing/MergeFaces.h"
#include "intersection/faceSplitting/SplitFaceWithEdgeChains.h"
#include "intersection/faceSplitting/SplitFaceWithInsideLoop.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceOffset";

// Sides of the pieces

namespace {

enum Side { SIDE_NONE, SIDE_STRIP, SIDE_INNER };
using SideMap = crs::Map<Face const*, Side>;

}

// The direction of the offset curve on which the point of a cut lies. Where little is left others are near, too.
static bool findDirOfOffsetCurve(OwnerArr<CurveLoop> const& offsetLoops, XYZ const& pnt, double tol, XYZ* dir) {
  double leastDist = tol;
  for (int i = 0; i < offsetLoops.size(); ++i) {
    for (Owner<GCurve> const& curve : offsetLoops[i]->getCurves()) {
      double t, dist;
      bool isInside = false;
      if (curve->projectPoint(pnt, /*foot=*/nullptr, &t, /*normalized=*/false, &dist, &isInside, /*extended=*/true) ||
          !isInside || dist >= leastDist) {
        continue;
      }
      curve->evaluate(/*normalized=*/false, t, /*P=*/nullptr, *dir);
      leastDist = dist;
    }
  }
  return leastDist < tol;
}

// Offset curves run as the boundary of what lies inside them does, or against it where the face's normal is flipped.
static void findSides(Face const* piece, OwnerArr<CurveLoop> const& offsetLoops, SideMap* sides) {
  // On round faces the middle of a cut lies beside its curve, the farther the larger the face.
  double const tol = piece->isPlanar() ? TessDefaults::VertexEps : UNSET_DOUBLE;
  for (ConstEdgeLoopIter it(piece); !it.isDone(); it.increment()) {
    auto const other = sides->find(it.data()->getOtherFace(piece));
    if (other == sides->end()) continue;
    XYZ middle, dir, curveDir;
    if (it.data()->evalxyz(0.5, piece, middle, dir, /*d2=*/nullptr) ||
        !findDirOfOffsetCurve(offsetLoops, middle, tol, &curveDir)) {
      continue;
    }
    bool const isStrip = (vecDot(dir, curveDir) > DOUBLE_EPS) == piece->isNormalFlipped();
    (*sides)[piece] = isStrip ? SIDE_STRIP : SIDE_INNER;
    other->second = isStrip ? SIDE_INNER : SIDE_STRIP;
  }
}

static Err mergePiecesBySide(Arr<Face*> const& pieces, SideMap const& sides, Geometry* geom, Face** strip,
                             Face** inner) {
  for (int i = pieces.size() - 1; i >= 0; --i) {
    Face*& target = *(sides.at(pieces[i]) == SIDE_INNER ? inner : strip);
    if (!target) {
      target = pieces[i];
      continue;
    }
    Err const err = mergeFaces(target, pieces[i], /*mergeWithoutSharedEdges=*/true);
    geom->acquireFace(pieces[i]);  // without loops; old edges and the table of tags may still name it
    if (!err) continue;
    while (--i >= 0) geom->acquireFace(pieces[i]);
    return A_FAIL(ERR_FAILURE, 8, "mergeFaces failed.");
  }
  return ERR_SUCCESS;
}

// Cuts

namespace {

class ContourSplitter {
 public:
  // movedBeyond: its sides have, so that no loop reaches into the contour, though something may be left of it.
  ContourSplitter(FacePieceOffsetLoops const& group, bool movedBeyond, OffsetBoundaryBySideFaceHelper const& offsetter)
      : m_face(group.m_face),
        m_loops(group.m_loops),
        m_hasOpenLoop(group.m_hasOpenLoop),
        m_movedBeyond(movedBeyond),
        m_offsetter(offsetter),
        m_geom(offsetter.getGeometry()) {}

  // An error means that there are no pieces. A contour that can't be cut is a piece of its own. Without open loops only the
  // first closed one cuts.
  Err split() {
    if (m_hasOpenLoop) {
      if (cutAlongOpenLoops()) return ERR_FAILURE;
      for (int i = 0; i < m_loops.size(); ++i)
        if (!m_isUncut && !m_loops[i]->isOpen()) m_isUncut = cutAlong(*m_loops[i]);
    } else if (!m_loops.empty()) {
      CurveLoop const* const cut = findFirstCut(m_loops);
      m_isUncut = !cut || cutAlong(*cut);
    }
    if (m_pieces.empty() && keepWhole()) return ERR_FAILURE;
    findSidesOfPieces();
    return ERR_SUCCESS;
  }

  Arr<Face*> const& getPieces() const { return m_pieces; }
  SideMap const& getSides() const { return m_sides; }
  bool isUncut() const { return m_isUncut; }

 private:
  Err cutAlongOpenLoops() {
    OwnerArr<CurveLoop> trimmed;
    if (trimOpenLoopsToFaceBoundary(m_loops, m_face, &trimmed)) return ERR_FAILURE;
    for (int i = trimmed.size() - 1; i >= 0; --i)
      if (!trimmed[i]->isOpen()) trimmed.remove(i);
    // The first one has to reach into the face. Others may be millimetres of a side that stays: where it runs smoothly into
    // a round one, their curves don't always meet at the same place.
    CurveLoop const* const cut = findFirstCut(trimmed);
    while (cut && trimmed[0] != cut) trimmed.append(trimmed.take(0));
    Err const err = splitFaceWithCurves(m_face, trimmed, m_geom, &m_pieces, /*keepInputFace=*/false,
                                        /*addToGeometry=*/false, /*requireAllInside=*/false, /*useNewTagRule=*/false,
                                        /*negateTag=*/false, /*freeEndEdges=*/nullptr, /*swapInputFaceLoops=*/false);
    if (!err) return ERR_SUCCESS;
    for (Face* piece : m_pieces) drop(piece);
    m_pieces.clear();
    m_isUncut = err != ERR_NOT_APPLICABLE || cut;  // else there was nothing to cut
    return ERR_SUCCESS;
  }

  // Loops of sides that stay run along the boundary.
  CurveLoop const* findFirstCut(OwnerArr<CurveLoop> const& loops) const {
    for (int i = 0; i < loops.size(); ++i)
      for (Owner<GCurve> const& curve : loops[i]->getCurves())
        if (!curvePointOnFaceBoundary(*curve, 0.5, m_face)) return loops[i];
    return nullptr;
  }

  Err cutAlong(CurveLoop const& loop) {
    Face* const whole = findPieceAround(loop);
    if (!whole) return ERR_FAILURE;
    Face* pieces[2] = {nullptr, nullptr};
    Err const err = splitFaceWithInsideLoop(whole, &loop, m_geom, pieces, /*keepInputFace=*/whole != m_face,
                                            /*addToGeometry=*/false, /*checkOuterAndInnerApart=*/false,
                                            /*checkOption=*/false);
    for (Face* piece : pieces) {
      if (!piece || piece == whole) continue;
      if (!err) {
        m_pieces.append(piece);
      } else {
        (void)piece->remapAllLoops(whole, /*updateEnvelopes=*/false, /*keepEdgePnts=*/true);
        drop(piece);
      }
    }
    return err;
  }

  // The piece that the loop has a point in.
  Face* findPieceAround(CurveLoop const& loop) const {
    if (m_pieces.empty()) return m_face;
    XYZ pnt;
    loop.first()->evaluate(/*normalized=*/true, 0.5, pnt);
    for (Face* piece : m_pieces) {
      PntWithinState state;
      if (!piece->pntxyzWithinFace(pnt, TessEpsCntrl(), &state) && state != PNT_OUTSIDE) return piece;
    }
    return nullptr;
  }

  // What a failed split has made. The table of tags may name it, so that it can't just go.
  void drop(Face* piece) {
    m_geom->removeFace(piece, /*makeInactive=*/true);
    m_geom->acquireFace(piece);
  }

  // Moves the loops to a copy, which belongs to the caller as other pieces do.
  Err keepWhole() {
    Face* const copy = m_face->copy(/*hist=*/nullptr, /*geom=*/nullptr, /*copyEnvelope=*/true, /*geomTakesFace=*/false);
    if (!copy) return ERR_FAILURE;
    m_pieces.append(copy);
    if (m_face->remapAllLoops(copy, /*updateEnvelopes=*/false, /*keepEdgePnts=*/true)) return ERR_FAILURE;
    m_geom->removeFace(m_face, /*makeInactive=*/false);
    return ERR_SUCCESS;
  }

  void findSidesOfPieces() {
    for (Face const* piece : m_pieces) m_sides[piece] = m_isUncut && m_hasOpenLoop ? SIDE_INNER : SIDE_NONE;
    if (m_isUncut) return;
    for (Face const* piece : m_pieces)
      if (m_sides[piece] == SIDE_NONE) findSides(piece, m_loops, &m_sides);
    if (m_offsetter.getFace()->isPlanar() && (m_offsetter.getFace()->numLoops() > 1 || m_pieces.size() == 1))
      for (auto& [piece, side] : m_sides) correctSide(*piece, &side);
  }

  // A whole face has no cut that tells. In a plate the cut beside a piece doesn't either: the offset loops of holes and outlines
  // run on beyond each other. Those of holes don't count where only one closed loop cuts. A piece in which no place is found
  // keeps its side.
  void correctSide(Face const& piece, Side* side) const {
    UV uv;
    if (findAPointInsideFace(&piece, uv, TessEpsCntrl())) return;
    auto const& plane = static_cast<Plane const&>(*piece.getSurface());
    bool isInOutline = false, isInHole = false;
    int i = 0;
    for (EdgeLoop const* loop = m_offsetter.getFace()->getFirstLoop(); loop; loop = loop->nextLoop()) {
      if (loop->isOpen() || !loop->first()) continue;
      if (countTurns(makePolygon(*m_offsetter.getLastLoops()[i++], plane), uv) != 0)
        (loop->isCCW() ? isInOutline : isInHole) = true;
    }
    if (!isInOutline) {
      *side = SIDE_STRIP;
    } else if (m_hasOpenLoop || m_movedBeyond) {
      *side = isInHole ? SIDE_STRIP : SIDE_INNER;
    }
  }

  Face* const m_face;
  OwnerArr<CurveLoop> const& m_loops;
  bool const m_hasOpenLoop, m_movedBeyond;
  OffsetBoundaryBySideFaceHelper const& m_offsetter;
  Geometry* const m_geom;
  Arr<Face*> m_pieces;
  SideMap m_sides;
  bool m_isUncut = false;  // some cuts can't be made
};

}

Err splitFaceByOffsettingSideFaces(Face* face, OffsetBoundaryBySideFaceHelper& offsetter, Face** strip, Face** inner) {
  *strip = nullptr;
  if (!face) {
    *inner = nullptr;
    return ERR_SUCCESS;
  }
  if (!offsetter.initialized()) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Uninitialized OffsetBoundaryBySideFaceHelper.");
  }
  bool const hasMoved = offsetter.hasMoved();
  OwnerArr<CurveLoop> newCuts;
  if (Err const err = offsetter.recomputeOffsetLoops(newCuts)) return err;

  Geometry* const geom = offsetter.getGeometry();
  Arr<FacePieceOffsetLoops> groups;
  Err const err = distributeOffsetLoops(face, geom, newCuts, &groups);
  // Loops that can't be cut back to a contour leave it whole.
  bool isAnyUncut = err != ERR_SUCCESS;
  bool const movedBeyond = !err && groups.size() == 1 && groups[0].m_loops.empty() && hasMoved;
  Face* newInner = nullptr;
  for (int i = groups.size() - 1; i >= 0; --i) {
    ContourSplitter splitter(groups[i], movedBeyond, offsetter);
    if (splitter.split() || mergePiecesBySide(splitter.getPieces(), splitter.getSides(), geom, strip, &newInner)) {
      if (newInner) *inner = newInner;  // nobody else knows what earlier contours have left
      return ERR_FAILURE;
    }
    isAnyUncut |= splitter.isUncut();
  }
  *inner = newInner;
  return isAnyUncut ? ERR_FAILURE : ERR_SUCCESS;
}
