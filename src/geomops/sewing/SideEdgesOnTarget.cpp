/*
 * Finds where the projection of a border edge onto a target surface starts and ends, by following
 * the two neighbouring side edges to that surface. The normal of the replaced face first tells
 * which end of each side edge moves; then both are followed, and after that inversions are
 * recorded. An end that no side edge gives is sought where the boundary of the target face crosses
 * the surface of the side face. The ends go to the caller, while inversions and substitute
 * directions stay in the sewer for the later extension of the side edges.
 */
#include "geomops/sewing/SideEdgesOnTarget.h"

#include "basalt/diagnostics/Reports.h"
#include "geomops/sewing/EdgeDirections.h"
#include "intersection/edgeCrossings/IntersectEdgeWithSurface.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "SewShell";

static constexpr double MIN_PARAM = 1e-9, MAX_PARAM = 0.999999999;  // crossings at the ends don't count

// m_isReversed means that the border edge runs against the loop of the side face, and so the same
// way as the projected edge.
SideEdgesOnTarget::SideEdgesOnTarget(ShellSewer& sewer, Edge* edge, Face* sideFace, Face* targetFace,
                                     ProjectedEdgeEnds* ends)
    : m_edge(edge),
      m_sideFace(sideFace),
      m_targetFace(targetFace),
      m_side(getSideOfFace(edge, sideFace)),
      m_isReversed(!edgeRunsWithLoop(edge, m_side)),
      m_ends(*ends),
      m_sewer(sewer) {}

// Without an edge the side is -1, and find() gives up before using it.
SideEdgesOnTarget::SideEdge::SideEdge(Edge* edge, Face const* sideFace)
    : m_edge(edge), m_side(edge ? getSideOfFace(edge, sideFace) : -1) {}

// A side edge that falls against the normal is moved at its start, one that rises at its end, so
// the moved end is the one further along the normal. m_forbidBeyondEnd is set exactly when that
// isn't the end on the border. For an edge that starts at the border, a rise of 0.9 gives false
// and true, and a rise of -0.9 gives true and false.
void SideEdgesOnTarget::SideEdge::setDirection(double rise) {
  m_moveStart = rise < 0;
  m_forbidBeyondEnd = (rise < 0) != m_startsAtBorder;
}

Err SideEdgesOnTarget::find() {
  SideEdge next(m_edge->next(m_sideFace), m_sideFace), before(m_edge->prev(m_sideFace), m_sideFace);
  if (!next.m_edge || !before.m_edge) return ERR_FAILURE;
  // The loop leaves the border edge by the next edge and arrives by the one before, so the two
  // tests are opposite.
  next.m_startsAtBorder = edgeRunsWithLoop(next.m_edge, next.m_side);
  before.m_startsAtBorder = !edgeRunsWithLoop(before.m_edge, before.m_side);
  if (chooseDirections(&next, &before)) return ERR_FAILURE;

  if (Err const err = followToTarget(&next)) return err;
  if (Err const err = followToTarget(&before)) return err;
  // This waits until both edges have been followed, so that giving up on either of them leaves no
  // inversion in the sewer.
  if (recordInversion(next) || recordInversion(before)) return ERR_FAILURE;

  m_ends.m_startMissing = next.m_isMissing;
  m_ends.m_endMissing = before.m_isMissing;
  m_ends.m_startDir = next.m_dir;
  m_ends.m_endDir = before.m_dir;
  if (!next.m_isMissing) {
    setEnd(next.m_pnt[next.m_side], next.m_targetUV, &m_ends.m_start);
    // A side edge may have no face beyond it, and then m_startOnNeighbour keeps its initial value.
    if (next.m_edge->getFace(1 - next.m_side)) m_ends.m_startOnNeighbour = next.m_pnt[1 - next.m_side];
  }
  if (!before.m_isMissing) setEnd(before.m_pnt[before.m_side], before.m_targetUV, &m_ends.m_end);
  return next.m_isMissing || before.m_isMissing ? findMissingEnds() : ERR_SUCCESS;
}

void SideEdgesOnTarget::setEnd(double const* sideFaceUV, double const* targetUV, EdgePnt* end) const {
  end->set(m_side, sideFaceUV);
  end->set(1 - m_side, targetUV);
}

Err SideEdgesOnTarget::chooseDirections(SideEdge* next, SideEdge* before) {
  Face const* const replaced = m_edge->getFace(1 - m_side);
  if (!replaced) {
    // Over a hole there is no normal to go by, so the end on the border is the one to move.
    next->m_moveStart = next->m_startsAtBorder;
    before->m_moveStart = before->m_startsAtBorder;
    return ERR_SUCCESS;
  }
  XYZ normals[2];
  for (int i : {0, 1}) {
    UV uv;
    XYZ pnt;
    if (m_edge->evalUVAlongFaceLoop(i, 1 - m_side, uv)) return ERR_FAILURE;
    replaced->evaluate(uv, pnt, nullptr, nullptr, normals[i]);
    if (normals[i].unit()) return A_FAIL(ERR_FAILURE, 5, "Singular face being sewn");
  }
  // The loop of the replaced face starts where the next edge does.
  return chooseDirection(next, normals[0]) || chooseDirection(before, normals[1]) ? ERR_FAILURE : ERR_SUCCESS;
}

Err SideEdgesOnTarget::chooseDirection(SideEdge* sideEdge, XYZ const& normal) {
  Edge* const edge = sideEdge->m_edge;
  // The direction is taken at the end on the border, where the normal belongs.
  double const t = sideEdge->m_startsAtBorder ? 0 : 1;
  EdgePnt const& pnt = edge->getPnt(sideEdge->m_startsAtBorder ? 0 : edge->numPnts() - 1);
  EdgePntVec dirs;
  if (edge->evalRefinedUVDirs(t, pnt, &dirs, /*keepChordDir=*/true) == ERR_BAD_ARGUMENTS) return ERR_FAILURE;
  Surface const* const surface = m_sideFace->getSurface();
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Missing surface.");
  XYZ dir;
  if (surface->evaluateVec(dirs.m_pnt[sideEdge->m_side], dirs.m_dir[sideEdge->m_side], dir)) return ERR_FAILURE;
  // If the side edge gives no usable direction, the normal stands in for it, which makes the rise
  // 1. The sewer keeps it, as getSideEdgeUVDirs needs a direction for the same edge later.
  if (dir.length() <= m_sewer.getVertexEps() || dir.unit()) {
    dir = normal;
    m_sewer.m_degenSideEdgeProjDirs[edge] = normal;
  }
  double const rise = vecDot(dir, normal);
  // A side edge at right angles to the normal doesn't tell which of its ends should move.
  if (std::abs(rise) <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Side edge is tangent to replaced face.");
  sideEdge->setDirection(rise);
  return ERR_SUCCESS;
}

Err SideEdgesOnTarget::extendToTarget(SideEdge* sideEdge) {
  return extendOrTrimEdgeToSurface(m_sewer.m_pGeom, sideEdge->m_edge, m_targetFace->getSurface(), sideEdge->m_moveStart,
                                   sideEdge->m_forbidBeyondEnd, m_sewer.getTargetSurfEnterExitFlag(m_targetFace),
                                   /*useEnvelope=*/true, &sideEdge->m_pnt, sideEdge->m_targetUV, sideEdge->m_dir,
                                   &sideEdge->m_isInverted, /*tightFitTol=*/true,
                                   /*nearestToEnd=*/false);
}

Err SideEdgesOnTarget::followToTarget(SideEdge* sideEdge) {
  Err const err = extendToTarget(sideEdge);
  // A fallback hit is accepted if it lies outside the target face. Otherwise ERR_SIDE_FACE goes up
  // through find() to its caller.
  if (err == ERR_FALLBACK_HIT) {
    PntWithinState state;
    if (m_targetFace->isPntWithinFace(sideEdge->m_targetUV, TessEpsCntrl().getVertexEps(), &state)) {
      return ERR_FAILURE;
    }
    return state == PNT_OUTSIDE ? ERR_SUCCESS : ERR_SIDE_FACE;
  }
  // Other errors aren't passed on. They mark the end as missing, and findMissingEnds looks for it
  // on the boundary of the target face.
  sideEdge->m_isMissing = err != ERR_SUCCESS;
  if (sideEdge->m_isMissing && sideEdge->m_isInverted) {
    return A_FAIL(ERR_FAILURE, 5, "extendOrTrimEdgeToSurface set pInvertedEdge incorrectly.");
  }
  return ERR_SUCCESS;
}

Err SideEdgesOnTarget::recordInversion(SideEdge const& sideEdge) {
  if (!sideEdge.m_isInverted) return ERR_SUCCESS;
  // A target face without loops has no boundary to test against, so the inversion is recorded at
  // once. With loops, a hit outside the face doesn't count.
  if (m_targetFace->getFirstLoop()) {
    PntWithinState state;
    if (m_targetFace->isPntWithinFace(sideEdge.m_targetUV, m_sewer.getVertexEps(), &state)) return ERR_FAILURE;
    if (state == PNT_OUTSIDE) return ERR_SUCCESS;
  }
  m_sewer.setSideEdgeIsInverted(sideEdge.m_edge);
  return ERR_SUCCESS;
}

// Ends that no side edge gives

Err SideEdgesOnTarget::findMissingEnds() {
  // If one end is known, the first or the last crossing settles the other. If both are missing, a
  // crossing could be either, and it takes the direction flag to tell them apart.
  bool const bothMissing = m_ends.m_startMissing && m_ends.m_endMissing;
  bool isConcave = false;
  if (bothMissing) {
    if (m_sewer.m_dirFlag == SSD_NONE) return ERR_AMBIGUOUS;
    if (edgeIsConcave(m_edge, m_sideFace, &isConcave)) return ERR_FAILURE;
  }

  Crossing first, last;
  // Positions lie between 0 and 1, so the first crossing that qualifies replaces either of these
  // values.
  first.m_position = UNSET_DOUBLE;
  last.m_position = -UNSET_DOUBLE;
  bool foundAny = false;
  for (ConstEdgeLoopIter it(m_targetFace); !it.isDone(); it.increment()) {
    Arr<Crossing> crossings;
    if (findCrossings(const_cast<Edge*>(it.data()), &crossings)) return ERR_FAILURE;
    for (Crossing const& crossing : crossings) {
      foundAny = true;
      bool canStart = true, canEnd = true;
      if (bothMissing) {
        // Both are possible where the directions don't tell.
        (void)sideEdgeDirVsTargetNormal(crossing.m_edge, crossing.m_param, m_targetFace,
                                        /*reverse=*/m_sewer.m_dirFlag == SSD_ALONG_NORMAL, m_sideFace,
                                        crossing.m_sideFaceUV, /*negateNormal=*/isConcave, &canStart, &canEnd);
      }
      // If crossings at 0.3 and 0.7 both qualify as either end, the projected edge starts at 0.3
      // and ends at 0.7.
      if (canStart && crossing.m_position < first.m_position) first = crossing;
      if (canEnd && crossing.m_position > last.m_position) last = crossing;
    }
  }
  // This isn't an error, so the caller has to look at m_missesFace before it reads a missing end.
  if (!foundAny) {
    m_ends.m_missesFace = true;
    return ERR_SUCCESS;
  }
  bool const hasFirst = first.m_position != UNSET_DOUBLE, hasLast = last.m_position != -UNSET_DOUBLE;
  // There are crossings, but the directions rule out each of them for an end that is needed.
  if ((m_ends.m_startMissing && !hasFirst) || (m_ends.m_endMissing && !hasLast)) return ERR_FAILURE;
  if (m_ends.m_startMissing) startAt(first);
  if (m_ends.m_endMissing) endAt(last);
  return ERR_SUCCESS;
}

Err SideEdgesOnTarget::findCrossings(Edge* targetEdge, Arr<Crossing>* crossings) const {
  if (getSideOfFace(targetEdge, m_targetFace) < 0) {
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency in getStartAndEndOnTargetSurf.");
  }
  Arr<double> params;
  Arr<EdgePnt> pnts;
  Arr<double[2]> uvs;
  // The surface is crossed without regard to the bounds of the side face; the projection onto the
  // border edge below decides which crossings count. Any result other than CSR_POINTS is taken as
  // no crossing.
  if (intersectEdgeWithSurface(targetEdge, m_sideFace->getSurface(), &m_sewer.getTessEpsCntrl(), &params, &pnts, &uvs,
                               /*append=*/false, /*dropTouching=*/true) != CSR_POINTS) {
    return ERR_SUCCESS;
  }
  if (params.empty()) return A_FAIL(ERR_FAILURE, 5, "Inconsistent output from intersectEdgeWithSurface.");
  for (int i = 0; i < params.size(); ++i) {
    XYZ xyz;
    m_sideFace->getSurface()->evaluate(uvs[i], xyz);
    double t, dist;
    EdgePnt onEdge;
    if (m_edge->projectPnt(xyz, &t, &onEdge, &dist)) return ERR_FAILURE;
    if (t < MIN_PARAM || t > MAX_PARAM) continue;
    // Positions follow the projected edge, from the next side edge to the one before. If the
    // border edge runs with the loop, t = 0.25 becomes 0.75.
    crossings->append({m_isReversed ? t : 1 - t, targetEdge, params[i], pnts[i], UV(uvs[i])});
  }
  return ERR_SUCCESS;
}

void SideEdgesOnTarget::setEndAtCrossing(Crossing const& crossing, EdgePnt* end) const {
  // The point on the target edge has parameters for both of its faces, and those of the target
  // face are the ones wanted.
  setEnd(crossing.m_sideFaceUV, crossing.m_pnt[getSideOfFace(crossing.m_edge, m_targetFace)], end);
}

void SideEdgesOnTarget::startAt(Crossing const& crossing) { setEndAtCrossing(crossing, &m_ends.m_start); }

// Besides the end itself, this leaves a piece that records which target edge is crossed and where.
// A missing start gets no such piece.
void SideEdgesOnTarget::endAt(Crossing const& crossing) {
  setEndAtCrossing(crossing, &m_ends.m_end);
  BSeg* const exit = m_sewer.createInitialOutSideBSeg(m_edge, m_isReversed, m_side);
  exit->m_edgeParam = crossing.m_position;
  exit->m_param = 1;
  exit->m_pTargetEdge = crossing.m_edge;
  exit->m_targetParam = crossing.m_param;
  exit->m_targetPnt = crossing.m_pnt;
  m_ends.m_exit = exit;
}

Err ShellSewer::getStartAndEndOnTargetSurf(Edge* edge, Face* sideFace, Face* targetFace, ProjectedEdgeEnds* ends) {
  if (!edge || !sideFace || !targetFace || !ends) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for ShellSewer::getStartAndEndOnTargetSurf.");
  }
  *ends = {};
  // The reset above clears what an earlier target face left. After an error ends may be half
  // filled, for instance with both ends marked missing and no points.
  return SideEdgesOnTarget(*this, edge, sideFace, targetFace, ends).find();
}
