/*
 * Builds the shadow of the solid as a face with one loop. Edges and silhouettes of the solid's
 * faces are projected into the inner geometry and cut where they cross; then the outline is picked
 * from the pieces and checked against all the others. The result is copied to the outer geometry,
 * and there edges that continue each other are merged. Each stage reads what the one before has
 * left in the members and in the envelopes, so the order is fixed. An error in any stage before
 * the merge ends the computation.
 */
#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "intersection/edgeEditing/MergeEdges.h"
#include "intersection/edgeEditing/SplitEdges.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "solids/analysis/AreShadowEdgesEquivalent.h"
#include "solids/analysis/ExtrusionAnalysis.h"
#include "solids/analysis/ShadowCrossings.h"
#include "solids/analysis/ShadowOutline.h"
#include "surfaces/Surface.h"
#include "topology/copying/GeomCopyData.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "ExtrusionAnalyzer";

static constexpr double MIN_SILHOUETTE_DOTS = 2;

// Everything casts its shadow as edges of one face: these are cut where they cross, and the way around them bounds the face.
Err ExtrusionAnalysis::computeShadow() {
  // Projecting along the direction divides by this product, so it must not vanish.
  if (std::fabs(vecDot(m_plane.getNorm(), m_direction)) <= DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 8, "Extrusion direction is parallel to shadow plane.");
  if (m_pGeometry->getNumActiveFaces() == 0)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Empty input geometry for ExtrusionAnalyzer::computeShadow_().");

  // Filled while the edges are split and read when the outline is sought; cut edges and their
  // pieces both have an entry.
  ShadowEnvelopes envelopes;
  createShadowFace();
  if (collectShadowEdges() || splitShadowEdges(&envelopes) || boundShadowFace(envelopes) ||
      copyInternalShadowGeomToExternalShadowGeom())
    return ERR_FAILURE;
  return mergeOutlineEdges();
}

// Its normal points to the side of the direction.
void ExtrusionAnalysis::createShadowFace() {
  m_oGeomGenerator.reset(new LocalGeomGenerator);
  m_oShadowGeometry.reset(new Geometry(m_pGeometry->getTessEpsCntrl()));
  m_oShadowGeometry->setCurGeomGenerator(m_oGeomGenerator.get());
  // With normal (0, 0, 1) and direction (0, 0, -2) the product is -2, so the face is flipped and
  // looks down.
  bool const isNormalFlipped = vecDot(m_plane.getNorm(), m_direction) < 0;
  m_pShadowFace = new Face(/*hist=*/nullptr, m_plane.copyPlane().release(), m_oShadowGeometry.get(), isNormalFlipped);
}

Err ExtrusionAnalysis::collectShadowEdges() {
  // The set of walls is completed in a pass of its own, so that isWall gives the right answer for
  // any face during the second pass, not just for those already visited.
  for (GFaceIter it(m_pGeometry, /*activeOnly=*/true); !it.isDone(); it.increment())
    if (it.current()->isParallelToVec(m_direction)) m_facesParallelToDirection.insert(asFace(it.current()));
  for (GFaceIter it(m_pGeometry, /*activeOnly=*/true); !it.isDone(); it.increment())
    if (findFaceShadowEdges(asFace(it.current())) || addShadowOfSilhouettes(asFace(it.current()))) return ERR_FAILURE;
  return ERR_SUCCESS;
}

// A curved face can cast an outline where it has no edge, as a cylinder does that lies across the
// direction. Such silhouettes come as polylines, and each becomes one shadow edge.
Err ExtrusionAnalysis::addShadowOfSilhouettes(Face const* face) {
  SilhouetteViewInfo const view(m_direction, ProjectionParallel, /*convexOnly=*/true, /*viewDependentDetail=*/false,
                                /*cachePushedSilhouettes=*/false, MIN_SILHOUETTE_DOTS);
  OwnerArr<GPolyLine> silhouettes;
  face->computeSilhouetteEdges(view, &silhouettes, /*edges=*/nullptr, /*params=*/nullptr, /*uvLoops=*/nullptr,
                               /*pushed=*/nullptr);
  for (int i = 0; i < silhouettes.size(); ++i) {
    if (!silhouettes[i]) {
      A_WARN(8, "Null silhouette in ExtrusionAnalyzer::computeShadow_(); ignoring.");
      continue;
    }
    Arr<double[2]> uvs;
    bool isArc = false;
    if (projectSilhouette(silhouettes[i]->getCoords(), &uvs, &isArc)) return ERR_FAILURE;
    // The counter goes up with each edge, so two silhouettes of the same face still get different
    // keys.
    EdgeHist const hist(ShadowEdgeOfSilhouette, face->getTag(), ++m_shadowEdgeCounter, -1);
    m_silhouetteEdges.insert(addShadowEdge(uvs, isArc, m_pShadowFace, m_oShadowGeometry.get(), hist));
  }
  return ERR_SUCCESS;
}

// As the points of an arc have to be: their numbers stand for angles.
static void spaceEvenly(UV const& centre, double radius, Arr<double[2]>* uvs) {
  int const last = uvs->size() - 1;
  // Sums the signed angle from each point to the next. Unlike the angle between the two ends, the
  // sum keeps the sense of rotation and can exceed half a turn.
  double angle = 0;
  for (int i = 0; i < last; ++i) {
    UV const from = UV((*uvs)[i]) - centre, to = UV((*uvs)[i + 1]) - centre;
    angle += std::atan2(vecCross2d(from, to), vecDot2d(from, to));
  }
  UV const start = UV((*uvs)[0]) - centre;
  double const startAngle = std::atan2(start.v, start.u);
  // The ends stay where they are. Points at 0, 30 and 90 degrees give a sum of 90, so the middle
  // one moves to 0 + 90 * 1 / 2 = 45 degrees.
  for (int i = 1; i < last; ++i) {
    double const place = startAngle + angle * i / last;
    (*uvs)[i][0] = centre.u + radius * std::cos(place);
    (*uvs)[i][1] = centre.v + radius * std::sin(place);
  }
}

Err ExtrusionAnalysis::projectSilhouette(Arr<double[3]> const& pnts, Arr<double[2]>* uvs, bool* isArc) const {
  if (pnts.size() < 2)
    return A_FAIL(ERR_FAILURE, 8, "Silhouette with fewer than two points in ExtrusionAnalyzer::computeShadow_().");
  XYZ const normal = m_plane.getNorm();
  double const rise = vecDot(normal, m_direction);
  for (auto const& pnt : pnts) {
    // Moves the point along the direction until its height over the plane is zero. For the plane z
    // = 0, direction (1, 0, 2) and point (1, 0, 5), the factor is 5 / 2 = 2.5 and the result
    // (-1.5, 0, 0). The length of the direction cancels out.
    XYZ const inPlane = XYZ(pnt) - m_direction * (vecDot(normal, XYZ(pnt) - m_plane.getOrigin()) / rise);
    UV uv;
    if (m_plane.projectPntToSurf(inPlane, uv)) return ERR_FAILURE;
    uvs->append(uv);
  }
  // Two points are a line, and a circle can't be fitted to them; isArc stays as the caller has set
  // it.
  if (uvs->size() == 2) return ERR_SUCCESS;

  double centre[2], radius, deviation = UNSET_DOUBLE;
  Err const err = fitCircleToPoints2d(*uvs, centre, &radius, &deviation);
  if (err == ERR_SINGULAR) {
    // Of five points, those at 1 to 3 go and those at 0 and 4 stay.
    uvs->removeRange(1, uvs->size() - 2);  // straight: the ends suffice
  } else if (err) {
    return A_FAIL(ERR_FAILURE, 8,
                  "fitCircleToPoints2d failed in an unexpected way in ExtrusionAnalyzer::computeShadow_().");
  }
  *isArc = !err && deviation < DOUBLE_EPS;
  // A curve that is neither straight nor circular keeps its projected points as they are.
  if (*isArc) spaceEvenly(centre, radius, uvs);
  return ERR_SUCCESS;
}

static Arr<Edge*> getEdgesByTag(Geometry* geom) {
  Arr<Edge*> edges;
  geom->getEdges(edges, /*activeOnly=*/false);
  std::sort(edges.begin(), edges.end(), CompareGNodesByTags());
  return edges;
}

// The tags of the pieces depend on the order in which the edges are cut.
Err ExtrusionAnalysis::splitShadowEdges(ShadowEnvelopes* envelopes) {
  // A list of its own, so the pieces that splitting adds to the geometry don't disturb the loops
  // below.
  Arr<Edge*> const edges = getEdgesByTag(m_oShadowGeometry.get());
  Arr<Edge const*> constEdges;
  for (Edge* edge : edges) {
    if (edge->calculateEnvelope(SHADOW_SIDE, &(*envelopes)[edge])) return ERR_FAILURE;
    constEdges.append(edge);
  }
  PntsOnConstEdges crossings;
  if (findShadowCrossings(constEdges, m_silhouetteEdges, *envelopes, m_pShadowFace, m_pGeometry->getTessEpsCntrl(),
                          &crossings))
    return ERR_FAILURE;

  for (Edge* edge : edges) {
    auto const found = crossings.find(edge);
    // An edge without crossings stays whole; its envelope is already stored.
    if (found == crossings.end() || found->second.empty()) continue;
    Arr<Edge*> pieces;
    if (splitEdgeManyTimes(edge, found->second, m_oShadowGeometry.get(), &pieces)) return ERR_FAILURE;
    if (pieces.empty()) return A_FAIL(ERR_FAILURE, 5, "No edges after split.");
    auto const generating = m_generatingFaces.find(edge);
    for (Edge* piece : pieces) {
      if (piece->calculateEnvelope(SHADOW_SIDE, &(*envelopes)[piece])) return ERR_FAILURE;
      // Pieces inherit the face that cast the edge, so they can still be traced back to the solid.
      if (generating != m_generatingFaces.end()) m_generatingFaces[piece] = generating->second;
    }
  }
  return ERR_SUCCESS;
}

Err ExtrusionAnalysis::boundShadowFace(ShadowEnvelopes const& envelopes) {
  Arr<Edge*> const edges = getEdgesByTag(m_oShadowGeometry.get());
  if (edges.empty()) return A_FAIL(ERR_FAILURE, 8, "No shadow edges.");
  Arr<Edge*> outline;
  Arr<Edge const*> otherPieces;
  if (findShadowOutline(edges, envelopes, m_pShadowFace, m_pGeometry->getTessEpsCntrl(), &m_coincidentEdges, &outline,
                        &otherPieces))
    return ERR_FAILURE;
  EdgeLoop* const loop = m_pShadowFace->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  for (Edge* edge : outline) loop->append(edge, /*updateEnvelopes=*/false);
  // Neither the loop nor its edges have updated envelopes so far; this does it once for all,
  // before the face is asked about points.
  m_pShadowFace->updateEnvelope(/*updateLoops=*/true);

  // Where edges run very close to each other, the walk may have taken a wrong turn. And there may be more than one shadow.
  bool isOutline = loop->isCCW();
  // Catches a second shadow that lies apart: if the outline spans 0 to 10 and another edge reaches
  // 25, that edge's envelope sticks out of the box.
  Envelope box;
  for (Edge const* edge : outline) box.updateEnvelopeForEnv(getPaddedEnvelope(*edge, envelopes.find(edge)->second));
  double const tol = 2 * m_pGeometry->getVertexTol();
  for (auto const& [edge, envelope] : envelopes)
    isOutline = isOutline && box.pntInside(envelope[0], tol) && box.pntInside(envelope[1], tol);
  // The box can't tell when a piece lies in the notch of an L-shaped outline, so the middle of
  // each piece left over is tested against the face itself. Lying on the boundary is fine.
  for (Edge const* edge : otherPieces) {
    EdgePnt middle;
    PntWithinState state;
    if (edge->evalUV(0.5, &middle) || m_pShadowFace->isPntWithinFace(middle[SHADOW_SIDE], tol, &state))
      return ERR_FAILURE;
    isOutline = isOutline && state != PNT_OUTSIDE;
  }
  return isOutline ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 5, "Inconsistency in ExtrusionAnalyzer::computeShadow_().");
}

Err ExtrusionAnalysis::copyInternalShadowGeomToExternalShadowGeom() {
  // Also called to throw away a copy that a merge has spoiled. The old face goes with its
  // geometry, so the face pointer has to be set anew below.
  m_oExternalShadowGeometry.reset();
  m_oExternalShadowGeometry.reset(m_oShadowGeometry->copy(GeomCopyData(/*generator=*/nullptr)));
  if (!m_oExternalShadowGeometry) return A_FAIL(ERR_FAILURE, 5, "Cannot copy m_oShadowGeometry.");
  m_oExternalShadowGeometry->setCurGeomGenerator(m_oGeomGenerator.get());
  GFaceIter const it(m_oExternalShadowGeometry.get(), /*activeOnly=*/true);
  if (it.isDone()) return A_FAIL(ERR_FAILURE, 5, "m_oExternalShadowGeometry has no face.");
  m_pExternalShadowFace = asFace(it.current());
  return ERR_SUCCESS;
}

// Nothing depends on it: what can't be merged stays in pieces.
Err ExtrusionAnalysis::mergeOutlineEdges() {
  AreShadowEdgesEquivalent const test;
  Arr<std::pair<Edge const*, Edge const*>> chains;
  // Reports the failure but returns success, as the unmerged outline is already a valid result.
  if (findCoincidentEdgeChains(m_pExternalShadowFace, m_pGeometry->getTessEpsCntrl(), &test, &chains))
    return A_FAIL(ERR_SUCCESS, 5,
                  "findCoincidentEdgeChains failed in ExtrusionAnalyzer::computeShadow_(); skipping call to "
                  "mergeTopologicallyEquivalentEdges and hoping for the best.");
  for (auto const& [first, last] : chains) {
    // A full circle, for instance, has no end at which the merged edge could stop.
    if (last->next(m_pExternalShadowFace) == first) continue;
    Owner<Surface> const wall = test.getOtherSurfForEdgeMerge(m_pExternalShadowFace, first, last);
    if (!wall) {
      A_WARN(5,
             "Cannot get other surface for mergeTopologicallyEquivalentEdges; proceeding without merging this chain of "
             "edges.");
      continue;
    }
    Err const err = mergeTopologicallyEquivalentEdges(
        m_oExternalShadowGeometry.get(), m_pExternalShadowFace, const_cast<Edge*>(first), const_cast<Edge*>(last),
        /*removeOldEdges=*/false, wall.get(), /*recomputeOtherSide=*/true);
    // This code means that the geometry is untouched, so the next chain can still be tried.
    if (err == ERR_BAD_ARGUMENTS) {
      A_WARN(5,
             "mergeTopologicallyEquivalentEdges failed in ExtrusionAnalyzer::computeShadow_() without changing the "
             "geometry; proceeding without merge.");
    } else if (err) {
      A_WARN(5, "Failed to merge topologically equivalent edges of shadow face; proceeding without merge.");
      // The copy may be half changed, so a fresh one replaces it and earlier merges are lost too.
      // The remaining chains point into the old copy, hence the return.
      return copyInternalShadowGeomToExternalShadowGeom();
    }
  }
  return ERR_SUCCESS;
}
