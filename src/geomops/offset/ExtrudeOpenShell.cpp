#include "geomops/offset/ExtrudeOpenShell.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/construction/ExtrudeEdge.h"
#include "faceops/queries/PointInsideFace.h"
#include "geomops/offset/TangentSideDirection.h"
#include "geomops/shells/EdgeOnFace.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/edgeEditing/SplitEdges.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "topology/copying/GeomCopyData.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "GeometryUtil";

namespace {

class ShellExtruder {
 public:
  ShellExtruder(Geometry* geom, crs::Map<Face const*, Face*>* faceMap, bool adjustTangentSides, int sideFaceHistKey)
      : m_geom(geom),
        m_topFaces(faceMap ? *faceMap : m_ownTopFaces),
        m_adjustTangentSides(adjustTangentSides),
        m_sideFaceHistKey(sideFaceHistKey) {}

  Err extrude(double const* extrusionDir, double distance) {
    if (Err const err = setDirection(extrusionDir, distance)) return err;
    if (Err const err = prepareShell()) return err;
    if (addTop()) return ERR_FAILURE;
    for (Arr<EdgeOnFace> const& chain : m_boundary) {
      if (addSides(chain)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

 private:
  Err setDirection(double const* extrusionDir, double distance) {
    if (vecUnit(extrusionDir, m_dir)) {
      return A_FAIL(ERR_FAILURE, 5, "Zero extrusion vector passed to extrudeOpenShell.");
    }
    if (!(std::fabs(distance) > DOUBLE_EPS)) {
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Zero extrusion distance for extrudeOpenShell.");
    }
    if (distance < 0) m_dir = -m_dir;
    m_offset = m_dir * std::fabs(distance);
    return ERR_SUCCESS;
  }

  // --- The bottom

  Err prepareShell() {
    Face* firstFace = nullptr;
    if (Err const err = checkFaces(&firstFace)) return err;
    XYZ pnt, normal;
    (void)firstFace->evaluateAtCenterOfEnvelope(pnt, nullptr, nullptr, normal);  // a null normal is refused
    double const alongNormal = vecDot(m_dir, normal);
    if (!(std::fabs(alongNormal) > TENTH_DEGREE)) return refuseTangentDirection();
    bool const looksForward = alongNormal > 0;  // as the bottom of a solid must not
    if (looksForward) m_geom->flipOrientation();
    Err const err = findBoundary();
    if (err && looksForward) m_geom->flipOrientation();
    return err;
  }

  static Err refuseTangentDirection() {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Extrusion direction is tangent to interior point of face.");
  }

  // A single face may be two-sided, but not in a solid.
  Err checkFaces(Face** firstFace) const {
    int count = 0;
    bool hasTwoSided = false;
    for (ActiveFaceIter it(m_geom); !it.isDone(); it.increment()) {
      if (count++ == 0) *firstFace = it.data();
      hasTwoSided = hasTwoSided || it.data()->isFlagSet(GF_TWO_SIDED);
    }
    if (count == 0) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Empty geometry passed to extrudeOpenShell.");
    if (hasTwoSided && count > 1) {
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input geometry contains several faces, at least one of which is two-sided.");
    }
    if (hasTwoSided) (*firstFace)->setFlag(GF_TWO_SIDED, false);
    return ERR_SUCCESS;
  }

  Err findBoundary() {
    bool failed = getShellBoundary(m_geom, &m_boundary, /*backwards=*/true) != ERR_SUCCESS;
    if (!failed && m_boundary.empty()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Cannot extrude a solid.");
    if (!failed && !isSeenWhole()) return refuseTangentDirection();
    failed = failed || halveClosedEdges();
    return failed ? A_FAIL(ERR_FAILURE, 5, "Failed to determine boundary of open shell.") : ERR_SUCCESS;
  }

  // Where the shell turned back, the solid would overlap itself.
  bool isSeenWhole() const {
    for (ConstActiveFaceIter it(m_geom); !it.isDone(); it.increment()) {
      UV inside;
      bool const isKnown = !findAPointInsideFace(it.data(), inside, m_geom->getTessEpsCntrl());
      if (isKnown && !(getAgreement(it.data(), inside) < -TENTH_DEGREE)) return false;
      if (turnsBackAtBorder(it.data()) || hasSilhouetteInside(it.data())) return false;
    }
    return true;
  }

  double getAgreement(Face const* face, double const* uv) const {
    XYZ normal;
    face->evaluate(uv, /*pnt=*/nullptr, /*d1=*/nullptr, /*d2=*/nullptr, normal);
    return vecDot(m_dir, normal);
  }

  // It may run along the direction there.
  bool turnsBackAtBorder(Face const* face) const {
    for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
      Edge const* const edge = it.data();
      for (int i = 0; i < edge->numPnts(); ++i)
        if (getAgreement(face, edge->getPnt(i)[edge->getSide(face)]) > TENTH_DEGREE) return true;
    }
    return false;
  }

  // Around a part that turns back although the border doesn't.
  bool hasSilhouetteInside(Face const* face) const {
    SilhouetteViewInfo const view(m_dir, ProjectionParallel, /*convexOnly=*/false, /*viewDependentDetail=*/false,
                                  /*cachePushedSilhouettes=*/false, /*minDisplayDistance=*/m_geom->getVertexTol());
    OwnerArr<GPolyLine> silhouettes;
    face->computeSilhouetteEdges(view, &silhouettes, /*edges=*/nullptr, /*params=*/nullptr, /*uvLoops=*/nullptr,
                                 /*pushed=*/nullptr);
    for (int i = 0; i < silhouettes.size(); ++i) {
      PntWithinState state = PNT_OUTSIDE;
      if (!face->pntxyzWithinFace(silhouettes[i]->getCoords()[0], m_geom->getTessEpsCntrl(), &state) &&
          state == PNT_INSIDE) {
        return true;
      }
    }
    return false;
  }

  // A side face can't meet itself, so a border of one closed edge gets two of them.
  Err halveClosedEdges() {
    bool hasClosedEdge = false;
    for (Arr<EdgeOnFace> const& chain : m_boundary) {
      if (chain.size() > 1) continue;
      Edge* secondHalf = nullptr;
      if (splitEdgeInHalves(chain[0].m_pEdge, m_geom, &secondHalf)) return ERR_FAILURE;
      hasClosedEdge = true;
    }
    return hasClosedEdge ? getShellBoundary(m_geom, &m_boundary, /*backwards=*/true) : ERR_SUCCESS;
  }

  // --- The top

  Err addTop() {
    GeomCopyData request(m_geom->getCurGeomGenerator());
    request.setSrc2CopyMaps(&m_topFaces, &m_topEdges);
    Owner<Geometry> const top(m_geom->copy(request));
    if (!top) return A_FAIL(ERR_FAILURE, 5, "Error copying Geometry.");
    top->flipOrientation();
    Trf translation;
    translation.setToTranslation(m_offset);
    if (top->transform(translation)) {
      top->removeAll();  // so that the table of tags forgets it too
      m_topFaces.clear();
      return ERR_FAILURE;
    }
    m_geom->transferContent(top.get());
    return ERR_SUCCESS;
  }

  // --- The sides

  Err addSides(Arr<EdgeOnFace> const& chain) {
    EdgeOnFace const* prev = &chain.back();
    Face* prevSide = nullptr;
    Edge* firstUpright = nullptr;
    for (EdgeOnFace const& place : chain) {
      Face* const sideFace = addSideFace(place);
      if (!sideFace) return ERR_FAILURE;
      Edge* const upright = addUpright(place, *prev, prevSide, sideFace);
      if (!upright || linkTopEdge(place, upright, sideFace)) return ERR_FAILURE;
      if (!firstUpright) firstUpright = upright;
      prev = &place;
      prevSide = sideFace;
    }
    firstUpright->setFace(0, prevSide);
    if (firstUpright->recomputePntsForFace(0, /*reverseParam=*/false, /*curve=*/nullptr)) return ERR_FAILURE;
    firstUpright->insertAfter(chain.back().m_pEdge, prevSide, /*updateEnvelopes=*/true);
    return ERR_SUCCESS;
  }

  // With the edge of the shell in its loop.
  Face* addSideFace(EdgeOnFace const& place) {
    Edge* const edge = place.m_pEdge;
    XYZ sideVec = m_offset;
    bool const isAdjusted = m_adjustTangentSides &&
                            findTangentSideDirection(edge, place.m_pFace, m_offset, m_geom->getVertexTol(), &sideVec);
    FaceHist const hist(ExtrusionOfCurve, edge->getTag(), m_sideFaceHistKey);
    Face* const sideFace = extrudeEdge(edge, sideVec, &hist, m_geom, /*fromEnd=*/true);
    if (!sideFace) return A_FAIL(nullptr, 5, "pSideFace is null.");
    EdgeLoop* const loop = sideFace->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
    int const emptySide = edge->getFace(0) == place.m_pFace ? 1 : 0;
    edge->setFace(emptySide, sideFace);
    if (edge->recomputePntsForFace(emptySide, /*reverseParam=*/false, /*curve=*/nullptr)) return nullptr;
    if (isAdjusted) orientTangentSide(edge, place.m_pFace, sideFace);
    loop->append(edge, /*updateEnvelopes=*/true);
    return sideFace;
  }

  // The edge that rises where this edge of the shell meets the one before it, between their side faces.
  Edge* addUpright(EdgeOnFace const& place, EdgeOnFace const& prev, Face* prevSide, Face* sideFace) {
    EdgeHist const hist(CurveProjConnection, prev.m_pEdge->getTag(), place.m_pEdge->getTag(), -1);
    auto* const upright = new Edge(m_geom, &hist, prevSide, sideFace, /*flip=*/false, /*is3DArc=*/false);
    XYZ foot;
    if (place.m_pEdge->evalxyz(1, place.m_pFace, foot, nullptr, nullptr)) return nullptr;
    UV footUV, topUV;
    if (isFailure(sideFace->projectPntToSurf(foot, footUV)) ||
        isFailure(sideFace->projectPntToSurf(foot + m_offset, topUV)) ||
        upright->add2EdgePnts(1, footUV, topUV, /*updateEnvelopes=*/false)) {
      return nullptr;
    }
    upright->insertBefore(place.m_pEdge, sideFace, /*updateEnvelopes=*/true);
    if (prevSide) upright->insertAfter(prev.m_pEdge, prevSide, /*updateEnvelopes=*/true);
    hideTangentSideEdge(place, prev, upright);
    return upright;
  }

  static bool isFailure(Err err) { return err && err != ERR_SINGULAR; }

  // Where the two side faces are tangent.
  void hideTangentSideEdge(EdgeOnFace const& place, EdgeOnFace const& prev, Edge* upright) const {
    XYZ arriving, leaving;
    if (place.m_pEdge->evalxyz(1, place.m_pFace, nullptr, arriving, nullptr) || arriving.unit()) return;
    if (prev.m_pEdge->evalxyz(0, prev.m_pFace, nullptr, leaving, nullptr) || leaving.unit()) return;
    if (std::fabs(vecVolume(arriving, leaving, m_dir)) <= TENTH_DEGREE) upright->setVisibleType(VT_HIDDEN);
  }

  Err linkTopEdge(EdgeOnFace const& place, Edge* upright, Face* sideFace) const {
    auto const copiedEdge = m_topEdges.find(place.m_pEdge);
    auto const copiedFace = m_topFaces.find(place.m_pFace);
    auto* const topEdge = copiedEdge == m_topEdges.end() ? nullptr : dynamic_cast<Edge*>(copiedEdge->second);
    if (!topEdge || copiedFace == m_topFaces.end()) {
      return A_FAIL(ERR_FAILURE, 5, "Inconsistency in extrudeOpenShell.");
    }
    int const emptySide = topEdge->getFace(0) == copiedFace->second ? 1 : 0;
    topEdge->setFace(emptySide, sideFace);
    if (topEdge->recomputePntsForFace(emptySide, /*reverseParam=*/false, /*curve=*/nullptr)) return ERR_FAILURE;
    topEdge->insertBefore(upright, sideFace, /*updateEnvelopes=*/true);
    return ERR_SUCCESS;
  }

  Geometry* m_geom;
  crs::Map<Face const*, Face*> m_ownTopFaces;  // unless the caller wants them
  crs::Map<Face const*, Face*>& m_topFaces;
  crs::Map<GEdgeBase const*, GEdgeBase*> m_topEdges;
  bool m_adjustTangentSides;
  int m_sideFaceHistKey;
  XYZ m_dir, m_offset;
  Arr<Arr<EdgeOnFace>> m_boundary;
};

}

Err extrudeOpenShell(double const* extrusionDir, double distance, Geometry* geom, crs::Map<Face const*, Face*>* faceMap,
                     bool adjustTangentSides, int sideFaceHistKey) {
  if (!geom || !extrusionDir) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for extrudeOpenShell.");
  return ShellExtruder(geom, faceMap, adjustTangentSides, sideFaceHistKey).extrude(extrusionDir, distance);
}
