// The border edges of the second way to sew, projected onto the target faces.

#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "geomops/sewing/EdgeOntoTargetProjection.h"
#include "geomops/sewing/ProjectedEdge.h"
#include "geomops/sewing/ShellSewer20.h"
#include "geomops/sewing/SideEdgesOnTarget.h"
#include "intersection/edgeCrossings/EdgeEntersFace.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"
#include "pictor/curves/Tolerances.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "SewShell_2_0";

static bool isPlane(Face const* face) { return face->getSurface()->surfaceType() == SURF_TYPE_PLANE; }

namespace SewShell20 {

namespace {

class BorderEdgeProjection : public EdgeOntoTargetProjection {
 public:
  using EdgeOntoTargetProjection::EdgeOntoTargetProjection;

 private:
  Err findCrossings(Edge const* targetEdge, Arr<Crossing>* crossings, bool* /*isApart*/) const override {
    Arr<Crossing> found;
    bool isApart;  // the pieces are compared again all the same
    if (EdgeOntoTargetProjection::findCrossings(targetEdge, &found, &isApart)) return ERR_FAILURE;
    for (Crossing& crossing : found) {
      if (isAtCorner(*targetEdge, crossing, /*atStart=*/false)) continue;
      if (isAtCorner(*targetEdge, crossing, /*atStart=*/true)) {
        crossing.m_param = 0;
        crossing.m_pnt = m_projected->m_first;
      }
      if (findPlaceOnBorderEdge(&crossing)) return ERR_FAILURE;
      crossings->append(crossing);
    }
    return ERR_SUCCESS;
  }

  Err findDirection(Edge const* targetEdge, Crossing const& crossing, int* result) const override {
    return edgeEntersFace_2_0(m_projected.get(), m_targetFace, targetEdge, crossing.m_param, crossing.m_targetParam,
                              crossing.m_isOverlap, result);
  }

  // Whether the projected edge keeps to the target edge from the crossing to its own end, and the side edge there meets the
  // faces on both sides of the target edge in one place. Both faces then agree that the border changes over at that corner.
  bool isAtCorner(Edge const& targetEdge, Crossing const& crossing, bool atStart) const {
    int const sideBeyond = 1 - getSideOfFace(&targetEdge, m_targetFace);
    Face const* const beyond = targetEdge.getFace(sideBeyond);
    double const end = atStart ? 0 : 1;
    if (crossing.m_isOverlap || !beyond || !liesOn(targetEdge, end) ||
        !liesOn(targetEdge, (crossing.m_param + end) / 2)) {
      return false;
    }
    XYZ corner, pnt, normal;
    if (m_projected->evalxyz(end, corner, nullptr, nullptr)) return false;
    beyond->evaluate(crossing.m_targetPnt[sideBeyond], pnt, nullptr, nullptr, normal);
    double const rise = vecDot(normal, atStart ? m_ends.m_startDir : m_ends.m_endDir);
    return std::abs(vecDot(normal, corner - pnt)) <= m_tols.getVertexEps() * std::abs(rise);
  }

  bool liesOn(Edge const& targetEdge, double param) const {
    XYZ pnt;
    double t, dist;
    EdgePnt onEdge;
    return !m_projected->evalxyz(param, pnt, nullptr, nullptr) && !targetEdge.projectPnt(pnt, &t, &onEdge, &dist) &&
           dist <= m_tols.getVertexEps();
  }

  Err findPlaceOnBorderEdge(Crossing* crossing) const {
    XYZ pnt;
    double t, dist;
    EdgePnt onEdge;
    if (m_projected->evalxyz(crossing->m_param, pnt, nullptr, nullptr) || m_edge->projectPnt(pnt, &t, &onEdge, &dist)) {
      return ERR_FAILURE;
    }
    crossing->m_edgeParam = m_isReversed ? t : 1 - t;
    return ERR_SUCCESS;
  }
};

class SideEdgesOnTargetSurf : public SideEdgesOnTarget {
 public:
  using SideEdgesOnTarget::SideEdgesOnTarget;

 private:
  Err chooseDirection(SideEdge* sideEdge, XYZ const& normal) override {
    XYZ pnt, dir;
    if (sideEdge->m_edge->evalxyz(sideEdge->m_startsAtBorder ? 0 : 1, pnt, dir, nullptr)) return ERR_FAILURE;
    double const rise = vecDot(dir, normal);
    if (std::abs(rise) <= DOUBLE_EPS) A_WARN(5, "Side edge is tangent to replaced face.");
    sideEdge->setDirection(rise);
    return ERR_SUCCESS;
  }

  Err followToTarget(SideEdge* sideEdge) override {
    sideEdge->m_isMissing = extendToTarget(sideEdge) != ERR_SUCCESS;
    sideEdge->m_isInverted = false;  // is of no account
    return ERR_SUCCESS;
  }

  Err findMissingEnds() override {
    Arr<Crossing> crossings;
    for (ConstEdgeLoopIter it(m_targetFace); !it.isDone(); it.increment())
      if (findCrossings(const_cast<Edge*>(it.data()), &crossings)) return ERR_FAILURE;
    if (crossings.empty()) {
      m_ends.m_missesFace = true;
      return ERR_SUCCESS;
    }
    Crossing const *first = &crossings[0], *last = first;
    for (Crossing const& crossing : crossings) {
      if (crossing.m_position < first->m_position) first = &crossing;
      if (crossing.m_position > last->m_position) last = &crossing;
    }
    // A face that is only touched has no part of the border.
    m_ends.m_missesFace =
        m_ends.m_startMissing && m_ends.m_endMissing && last->m_position - first->m_position <= DOUBLE_EPS;
    if (m_ends.m_missesFace) return ERR_SUCCESS;
    if (m_ends.m_startMissing) startAt(*first);
    if (m_ends.m_endMissing) endAt(*last);
    return ERR_SUCCESS;
  }
};

}

Err ShellSewer::getStartAndEndOnTargetSurf(Edge* edge, Face* sideFace, Face* targetFace, ProjectedEdgeEnds* ends) {
  return SideEdgesOnTargetSurf(*this, edge, sideFace, targetFace, ends).find();
}

// The start direction of the projected edge

// Whether the surfaces meet at right angles to the border there, so that this doesn't tell in which sense to go.
static bool startsSquareToBorder(Surface const* const (&surfaces)[2], EdgePnt const& start, XYZ const& borderDir) {
  Arr<EdgePntVec> candidates;
  XYZ dir;
  return !findSurfIntDirs(surfaces[0], start[0], surfaces[1], start[1], &candidates) && candidates.size() == 2 &&
         !surfaces[0]->evaluateVec(start[0], candidates[1].m_dir[0], dir) && !dir.unit() &&
         std::abs(vecDot(dir, borderDir)) <= DOUBLE_EPS;
}

// Against the border edge.
Err ShellSewer::getProjectedEdgeStartDir(Edge const* edge, Face const* sideFace, Face const* targetFace,
                                         ProjectedEdgeEnds const& ends, UV (&dirs)[2], bool* found) const {
  *found = false;
  if (isPlane(sideFace) && isPlane(targetFace)) return ERR_SUCCESS;
  int const side = getSideOfFace(edge, sideFace);
  Surface const* surfaces[2];
  surfaces[side] = sideFace->getSurface();
  surfaces[1 - side] = targetFace->getSurface();
  XYZ pnt, borderDir;
  if (edge->evalxyz(1, sideFace, pnt, borderDir, nullptr) || borderDir.unit()) return ERR_FAILURE;
  if (startsSquareToBorder(surfaces, ends.m_start, borderDir)) {
    return findProjectedEdgeStartDir(edge, sideFace, targetFace, ends, dirs, found);
  }
  for (int i : {0, 1}) {
    double uvDir[2];
    if (surfaces[i]->projectVec(ends.m_start[i], -borderDir, uvDir) || vecLength2d(uvDir) <= DOUBLE_EPS) {
      return ERR_SUCCESS;
    }
    dirs[i] = UV(uvDir);
  }
  *found = true;
  return ERR_SUCCESS;
}

// Pieces put together

bool ShellSewer::addBSegsToRing(Face* targetFace, BSeg*& newRing, BSeg*& ring) const {
  appendRing(ring, newRing);
  newRing = nullptr;
  sortBSegRing(ring, &BSeg::m_edgeParam);
  return removeDuplicateBSegs(ring, targetFace) != ERR_SUCCESS;
}

// The pieces in another target face take the places of those that lie outside of all faces so far. Both are in order.
// tol: in the parameter of the border edge.
static Err mergeIntoPieces(Arr<BSeg*> const& list, double tol, Arr<BSeg*>& pieces) {
  if (pieces.empty()) {
    pieces = list;
    return ERR_SUCCESS;
  }
  int place = 0;
  for (int i = 0; i < list.size(); ++i) {
    BSeg* const bseg = list[i];
    if (!bseg->m_pTargetFace) continue;
    if (i > 0) {
      while (place + 1 < pieces.size() && bseg->m_edgeParam + tol >= pieces[place + 1]->m_edgeParam) ++place;
      if (pieces[place]->m_edgeParam < bseg->m_edgeParam - tol) {
        if (++place == pieces.size()) {
          for (int j = i; j < list.size(); ++j) pieces.append(list[j]);
          return ERR_SUCCESS;
        }
        pieces.insert(place, bseg);
        continue;
      }
    }
    if (pieces[place]->m_pTargetFace) return ERR_FAILURE;  // two faces claim one stretch
    pieces[place] = bseg;
  }
  return ERR_SUCCESS;
}

Err ShellSewer::createBSegsForBoundaryEdge(Edge* edge, Face* sideFace, BSeg*& out) {
  out = nullptr;
  double const tol = getVertexEps() / getGEdgeAproxLengthByMidPoint(edge);
  Arr<BSeg*> pieces;
  for (Face const* targetFace : m_targetFaces) {
    // Target faces aren't changed, but their edges are walked as those of any face.
    BSeg* ring = nullptr;
    if (Err const err = BorderEdgeProjection(*this, edge, sideFace, const_cast<Face*>(targetFace)).project(ring)) {
      return err == ERR_AMBIGUOUS ? err : ERR_FAILURE;
    }
    if (mergeIntoPieces(getRingMembers(ring), tol, pieces)) return ERR_FAILURE;
  }
  if (pieces.empty()) {  // the edge only touches target faces
    int const side = getSideOfFace(edge, sideFace);
    pieces.append(createInitialOutSideBSeg(edge, !edgeRunsWithLoop(edge, side), side));
  }
  closeOrRecordGaps(pieces);
  for (BSeg* bseg : pieces) appendBSegToRing(out, bseg);
  return ERR_SUCCESS;
}

// Straight pieces on one plane are drawn together.
static bool canCloseGap(BSeg const& bseg, BSeg const& next) {
  Face const* const sideFace = bseg.getSideFace();
  return bseg.m_pTargetFace == next.m_pTargetFace && sideFace && sideFace == next.getSideFace() &&
         isPlane(bseg.m_pTargetFace) && isPlane(sideFace) && bseg.m_pnts.size() == 2 && next.m_pnts.size() == 2;
}

void ShellSewer::closeOrRecordGaps(Arr<BSeg*> const& pieces) {
  for (int i = 0; i + 1 < pieces.size(); ++i) {
    BSeg &bseg = *pieces[i], &next = *pieces[i + 1];
    if (!bseg.m_pTargetFace || !next.m_pTargetFace || bseg.m_pnts.empty() || next.m_pnts.empty()) continue;
    XYZ end, start;
    bseg.m_pTargetFace->evaluate(bseg.m_pnts.back()[bseg.m_side], end);
    next.m_pTargetFace->evaluate(next.m_pnts[0][next.m_side], start);
    if (vecDist(end, start) <= getVertexEps()) continue;
    if (!canCloseGap(bseg, next)) {
      m_boundaryHasGap = true;
      return;
    }
    bseg.m_pnts[1] = next.m_pnts[0];
    m_gapClosed = true;
  }
}

}
