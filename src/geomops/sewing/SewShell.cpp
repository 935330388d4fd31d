#include "geomops/sewing/SewShell.h"

#include "basalt/diagnostics/Reports.h"
#include "geomops/sewing/SewWithMergedEdges.h"
#include "geomops/sewing/ShellSewer.h"
#include "geomops/shells/EdgeOnFace.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "SewShell";

// The answers that tell the caller what to change.
static bool isSpecificFailure(Err err) { return err == ERR_NO_TARGET || err == ERR_SIDE_FACE || err == ERR_AMBIGUOUS; }

static Err generalize(Err err) { return !err || isSpecificFailure(err) ? err : ERR_FAILURE; }

Err checkSewShellInput(Geometry const* geom, Arr<Face const*> const* targetFaces,
                       crs::Set<Face*> const* facesToReplace) {
  if (!geom || !targetFaces || !facesToReplace || targetFaces->empty() || facesToReplace->empty() ||
      targetFaces->find(nullptr) >= 0) {
    return ERR_BAD_ARGUMENTS;
  }
  for (Face const* face : *facesToReplace) {
    if (!face || !face->isActive() || !face->getFirstLoop()) {
      return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                    "Null, inactive, or loopless face found in pFacesToReplace argument to SewShell.");
    }
  }
  return ERR_SUCCESS;
}

Err SewShell(Geometry* pGeom, Arr<Face const*> const* pTargetFaces, crs::Set<Face*> const* pFacesToReplace,
             SewShellDirFlag dirFlag, Arr<Face*>* pNewFaces, bool allowFixingInvalidSideFaces,
             bool splitDisjointTopFaces) {
  auto const callerInfo = GNodeElementContextImplBase::setCallerInfo("SewShell");
  if (pNewFaces) pNewFaces->clear();
  if (Err const err = checkSewShellInput(pGeom, pTargetFaces, pFacesToReplace)) return err;
  auto const sew = [&](Geometry* geom, crs::Set<Face*> const& facesToReplace, Arr<Face*>* newFaces) {
    ShellSewer sewer(geom, pTargetFaces, &facesToReplace, dirFlag, allowFixingInvalidSideFaces, splitDisjointTopFaces);
    return generalize(sewer.PerformSewing(newFaces));
  };
  return sewWithMergedEdgesIfNeeded(pGeom, *pFacesToReplace, pNewFaces, sew);
}

ShellSewer::ShellSewer(Geometry* geom, Arr<Face const*> const* targetFaces, crs::Set<Face*> const* facesToReplace,
                       SewShellDirFlag dirFlag, bool allowFixingInvalidSideFaces, bool splitDisjointTopFaces)
    : m_pGeom(geom),
      m_targetFaces(*targetFaces),
      m_dirFlag(dirFlag),
      m_allowFixingInvalidSideFaces(allowFixingInvalidSideFaces),
      m_splitDisjointTopFaces(splitDisjointTopFaces) {
  if (facesToReplace) m_facesToReplace = *facesToReplace;
}

TessEpsCntrl const& ShellSewer::getTessEpsCntrl() const { return m_pGeom->getTessEpsCntrl(); }

double ShellSewer::getVertexEps() const { return m_pGeom->getVertexTol(); }

// An object with two owners must not pass for a sewing that failed.
template <class Work>
static Err runSafely(Work work) {
  try {
    return work();
  } catch (DualOwnership const&) {
    throw;
  } catch (...) {
    return ERR_FAILURE;
  }
}

Err ShellSewer::PerformSewing(Arr<Face*>* newFaces) {
  if (newFaces) newFaces->clear();
  Arr<BSeg*> boundaries;
  if (Err const err = CreateBoundary(boundaries)) return generalize(err);
  Err const err = PerformSewingSafely(boundaries);
  if (err && err != ERR_NO_TARGET && err != ERR_SIDE_FACE) return ERR_FAILURE;
  if (newFaces) *newFaces = m_newFaces;
  return err;
}

Err ShellSewer::PerformSewingSafely(Arr<BSeg*>& boundaries) {
  return runSafely([&] { return PerformSewingInternal(boundaries); });
}

Err ShellSewer::PerformSewingInternal(Arr<BSeg*>& boundaries) {
  if (Err const err = checkBoundaries(boundaries)) return err;
  return sewBoundaries(boundaries);
}

Err ShellSewer::checkBoundaries(Arr<BSeg*> const& boundaries) const {
  if (!m_pGeom) return A_FAIL(ERR_FAILURE, 5, "ShellSewer stored a null Geometry.");
  if (boundaries.empty()) return ERR_BAD_ARGUMENTS;
  for (BSeg* ring : boundaries)
    for (BSeg const* bseg : getRingMembers(ring))
      if (!bseg->m_pTargetFace) return ERR_NO_TARGET;
  return ERR_SUCCESS;
}

Err ShellSewer::sewBoundaries(Arr<BSeg*>& boundaries) {
  if (cloneTracedEdges(boundaries) || removeFacesToReplace(boundaries) || splitTracedEdges(boundaries) ||
      createTopFaces(boundaries) || extendSideEdges(boundaries)) {
    return ERR_FAILURE;
  }
  return checkAndFixSideFaces(boundaries);
}

// The border

Err ShellSewer::CreateBoundary(Arr<BSeg*>& boundaries) {
  return runSafely([&] { return CreateBoundaryInternal(boundaries); });
}

static Err moveToSideFace(EdgeOnFace* place) {
  int const side = getSideOfFace(place->m_pEdge, place->m_pFace);
  if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in ShellSewer::CreateBoundaryInternal.");
  place->m_pFace = place->m_pEdge->getFace(1 - side);
  if (!place->m_pFace) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Sewing cannot replace a face with a one-sided edge.");
  return ERR_SUCCESS;
}

Err ShellSewer::CreateBoundaryInternal(Arr<BSeg*>& boundaries) {
  boundaries.clear();
  Arr<Arr<EdgeOnFace>> loops;
  if (m_facesToReplace.empty()) {
    if (getShellBoundary(m_pGeom, &loops, /*backwards=*/true)) return ERR_FAILURE;
  } else {
    if (getFaceSetBoundary(&m_facesToReplace, &loops, /*backwards=*/false)) return ERR_FAILURE;
    for (Arr<EdgeOnFace>& loop : loops)
      for (EdgeOnFace& place : loop)
        if (Err const err = moveToSideFace(&place)) return err;
  }
  if (loops.empty()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Empty boundary in SewShell.");

  boundaries.resize(loops.size());
  for (int i = 0; i < loops.size(); ++i) {
    for (EdgeOnFace const& place : loops[i]) {
      BSeg* ring = nullptr;
      if (Err const err = createBSegsForBoundaryEdge(place.m_pEdge, place.m_pFace, ring)) {
        boundaries.clear();
        return generalize(err);
      }
      appendRing(boundaries[i], ring);
    }
  }
  return ERR_SUCCESS;
}

BSeg* ShellSewer::createBSeg() {
  m_bsegs.append(new BSeg);
  return m_bsegs[m_bsegs.size() - 1];
}

BSeg* ShellSewer::createInitialOutSideBSeg(Edge* edge, bool edgeReversed, int sideFaceSide) {
  BSeg* const bseg = createBSeg();
  bseg->m_pEdge = edge;
  bseg->m_bEdgeReversed = edgeReversed;
  bseg->m_edgeParam = bseg->m_param = 0;
  bseg->m_side = 1 - sideFaceSide;
  return bseg;
}

bool ShellSewer::hasPieceInTargetFace() const {
  for (int i = 0; i < m_bsegs.size(); ++i)
    if (m_bsegs[i]->m_pTargetFace) return true;
  return false;
}
