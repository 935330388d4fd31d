#include "geomops/sewing/SewShell20.h"

#include "faceops/regions/SplitDisjointContours.h"
#include "faceops/repair/RelinkEdgesOnFace.h"
#include "geomops/sewing/SewWithMergedEdges.h"
#include "geomops/sewing/ShellSewer20.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "intersection/surfaceSurface/IntersectSurfacesBetweenPoints.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"

static constexpr Err ERR_OPEN_GAP = Err(26);  // in the projected border; stays inside

Err SewShell_2_0(Geometry* pGeom, Arr<Face const*> const* pTargetFaces, crs::Set<Face*> const* pFacesToReplace,
                 SewShellDirFlag_2_0 dirFlag) {
  auto const callerInfo = GNodeElementContextImplBase::setCallerInfo("SewShell_2_0");
  if (Err const err = checkSewShellInput(pGeom, pTargetFaces, pFacesToReplace)) return err;
  auto const sew = [&](Geometry* geom, crs::Set<Face*> const& facesToReplace, Arr<Face*>* /*newFaces*/) {
    return SewShell20::ShellSewer(geom, pTargetFaces, &facesToReplace, dirFlag).Sew();
  };
  return sewWithMergedEdgesIfNeeded(pGeom, *pFacesToReplace, /*newFaces=*/nullptr, sew);
}

namespace SewShell20 {

ShellSewer::ShellSewer(Geometry* geom, Arr<Face const*> const* targetFaces, crs::Set<Face*> const* facesToReplace,
                       SewShellDirFlag_2_0 dirFlag)
    : ::ShellSewer(geom, targetFaces, facesToReplace, static_cast<SewShellDirFlag>(dirFlag),
                   /*allowFixingInvalidSideFaces=*/false, /*splitDisjointTopFaces=*/true) {}

Err ShellSewer::Sew() {
  Arr<BSeg*> boundaries;
  if (Err const err = CreateBoundary(boundaries)) return err == ERR_AMBIGUOUS ? err : ERR_FAILURE;
  Err const err = PerformSewing(boundaries);
  if (err == ERR_OPEN_GAP) return ERR_SUCCESS;
  return !err || err == ERR_NO_TARGET || err == ERR_SIDE_FACE ? err : ERR_FAILURE;
}

Err ShellSewer::CreateBoundary(Arr<BSeg*>& boundaries) { return CreateBoundaryInternal(boundaries); }

Err ShellSewer::PerformSewing(Arr<BSeg*>& boundaries) {
  if (Err const err = checkBoundaries(boundaries)) return err;
  return m_boundaryHasGap ? ERR_OPEN_GAP : sewBoundaries(boundaries);
}

// Traced edges

// The pieces that follow the edge move to its halves, whatever the place at which the border was cut.
static Err splitTracedEdge(BSeg const& bseg, Arr<BSeg*> const& members, Geometry* geom) {
  Edge* const edge = bseg.m_pEdge;
  double const position = bseg.m_edgeParam;
  EdgePnt middle;
  Edge* halves[2];
  if (1 - position <= DOUBLE_EPS || edge->evalUV(0.5, &middle) ||
      edge->split(0.5, middle, geom, &halves[0], &halves[1], /*copyTag=*/false, /*reuseThisAsEdge1=*/false,
                  /*hist1=*/nullptr, /*hist2=*/nullptr)) {
    return ERR_FAILURE;
  }
  for (BSeg* other : members) {
    if (other->m_pEdge != edge) continue;
    // The border runs with an edge that runs against the loop of its side face.
    bool const isBehind = other->m_edgeParam >= position;
    other->m_edgeParam = isBehind ? (other->m_edgeParam - position) / (1 - position) : other->m_edgeParam / position;
    other->m_pEdge = halves[isBehind == other->m_bEdgeReversed ? 1 : 0];
  }
  return ERR_SUCCESS;
}

Err ShellSewer::splitTracedEdges(Arr<BSeg*>& boundaries) {
  for (BSeg* ring : boundaries) {
    Arr<BSeg*> const members = getRingMembers(ring);
    for (int i = 1; i < members.size(); ++i) {
      BSeg const& bseg = *members[i];
      if (!bseg.m_pTargetEdge || members[i - 1]->m_pEdge != bseg.m_pEdge || bseg.m_edgeParam <= DOUBLE_EPS) continue;
      if (splitTracedEdge(bseg, members, m_pGeom)) return ERR_FAILURE;
    }
  }
  return ERR_SUCCESS;
}

// Top faces

// Of edges that coincide and run the same way, the first stays.
static void dropDuplicateEdges(Arr<Edge*>& edges, double tol) {
  for (int i = 0; i < edges.size(); ++i) {
    for (int j = edges.size() - 1; j > i; --j) {
      bool sameDirection;
      if (areEdgesCoincident(edges[i], edges[j], tol, &sameDirection) && sameDirection) edges.remove(j);
    }
  }
}

static Err validateTopFace(Face* face, Geometry const& geom) {
  EdgeIntersectionCheckOptions options;
  options.checkSelfIntersection = true;
  options.useOldModel = geom.useOldIntersectors();
  options.degenTestNoScale = true;
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (!loop->isLoopOk(geom.getTessEpsCntrl(), options, /*checkOrientation=*/false, /*face=*/nullptr) ||
        !loop->loopsWithinOrientOk(/*face=*/nullptr)) {
      return ERR_FAILURE;
    }
  }
  return ERR_SUCCESS;
}

Err ShellSewer::createTopFaces(Arr<BSeg*>& boundaries) {
  EdgesByTag edgesByTag;
  if (attachToTopFaces(boundaries, /*areStretchesExact=*/true, edgesByTag)) return ERR_FAILURE;
  // Pieces that are split off get their tags in this order.
  crs::Set<Face*, CompareGNodesByTags> const newFaces(m_newFaces.begin(), m_newFaces.end());
  for (Face* face : newFaces) {
    Arr<Edge*>& edges = edgesByTag[face->getTag()];
    dropDuplicateEdges(edges, getVertexEps());
    Arr<Face*> pieces;
    if (relinkEdgesOnFaceGeometrically(face, edges, getTessEpsCntrl(), /*allowUnlinked=*/false) ||
        splitDisjointContoursIntoSeparateFaces(face, m_pGeom, /*keepFirstOnFace=*/true, /*addToGeometry=*/true,
                                               /*split=*/nullptr, &pieces)) {
      return ERR_FAILURE;
    }
    if (!m_gapClosed) continue;
    pieces.append(face);
    for (Face* piece : pieces)
      if (validateTopFace(piece, *m_pGeom)) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

// Side edges

Err ShellSewer::extendSideEdge(BSeg const& bseg, Edge* sideEdge) {
  EdgePnt ends[2], start, startDir;
  int borderEnd;
  if (findSideEdgeEnds(bseg, sideEdge, ends, &borderEnd)) return ERR_FAILURE;
  Surface const *const surf0 = sideEdge->getFace(0)->getSurface(), *const surf1 = sideEdge->getFace(1)->getSurface();
  bool const arePlanes = surf0->surfaceType() == SURF_TYPE_PLANE && surf1->surfaceType() == SURF_TYPE_PLANE;
  bool const hasDir = !arePlanes && !sideEdge->evalUV(0, &start, &startDir);
  double const dirs[2][2] = {{startDir[0][0], startDir[0][1]}, {startDir[1][0], startDir[1][1]}};

  thread_local Arr<EdgePnt> pnts;  // so that no side edge allocates
  if (intersectSurfacesBetweenPoints(surf0, surf1, ends[0], hasDir ? dirs : nullptr, ends[1], getTessEpsCntrl(),
                                     &pnts)) {
    return ERR_FAILURE;
  }
  bool const isArc = sideEdge->is3DArc();
  sideEdge->setEdgePnts(pnts, /*updateEnvelopes=*/true);
  sideEdge->set3DArc(isArc);
  return ERR_SUCCESS;
}

}
