// What was meant to be flush may lean, or be off, by a trace. Some stages then take for one place what to others is two, and the
// Boolean is refused, or loses a body. So where a first try fails, others follow, in this order:
//
// 1. The faces that are nearly flush are moved into one plane. Besides, faces that meet at a flat angle are told apart.
// 2. Faces that all but touch a cylindrical one, lie on its cylinder or lead through its axis are moved so that they do, and then
//    those that are nearly flush.
// 3. Where planar faces all but touch a column, it moves to them instead: they may touch another one already.
// 4. Faces that don't fit into one plane, but are flush where both reach, count as lying in one. So do a bent surface and what it
//    continues. Crossings on the rim of a hole are kept that a round body fills.
// 5. As the first, but with the faces as they are. Any earlier, this would keep crescents that the others make flush. Where new
//    loops cross, their edges get more points: close beside each other, they may only seem to cross between the stored ones.
// 6. The same, but without more points. Instead, straight edges that pass each other within the tolerance cross there.
// 7. As the first, but before that the whole second operand is moved, so that what all but meets does: the axes of two pipes of one
//    radius, or else a corner or an edge and what it passes. Other faces may no longer fit then.
// 8. Nothing moves, but even flatter angles count. Sides of a hundred feet that part by more than the tolerance may still be one to
//    the other tries where they start. Any earlier, this would tell apart what is meant to be flush.
// 9. As the eighth, but with a vertex tolerance that leaves no doubt where walls meet end to end and out of line: a corner of each
//    lies all but on a side of the other, and the sides cross between the two.
//
// In all of them but the last a corner that lies all but on the other operand takes the place of a crossing beside it, the sides
// of a wall along a spline and of its plaster count as lying on one surface, and, except in the fifth, an edge that touches a bent
// side meets it once.
//
// Each is the ordinary Boolean, made on a copy first. The first of them that gives a sound body is made on the operands; the
// others leave no trace in these, in the generator or in the reports.
//
// The first try is made on a copy too where it may fail too late to be undone, or give an invalid body: with such corners, or where
// faces all but touch a cylindrical one. Faces through its axis cross it steeply, which does no harm. Elsewhere edges get more
// points at once, as no other try can follow once the loops are built.
#include <algorithm>
#include <vector>

#include "basalt/diagnostics/DbgReportHold.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "faceops/queries/PointInsideFace.h"
#include "geomops/shells/GeometryServices.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/AngleTol.h"
#include "topology/copying/GeomCopyData.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/validation/IsSound.h"

static char const A_SOURCE[] = "BooleanController";

Err BooleanController::buildResultOfBestTry() {
  DbgReportHold firstReports;
  // Where a plan was rounded to millimetres, faces may miss by too much to be moved, and spoil the body nevertheless.
  bool const allButTouch = hasNearlyTouchingFaces(10 * getMaxTrace(), /*orThroughAxis=*/false);
  Err err = findVertices(/*transverseTest=*/false, /*foundTransverse=*/nullptr);
  // With such corners or faces the loops may turn out wrong only when all is built, which can't be undone.
  if (!err && (m_corners.areFound || allButTouch)) err = rehearseOnCopy(&BooleanController::findVerticesAnew);
  if (!err) err = buildFromVertices();
  if (!err || err == ERR_TOPOLOGY || undoTry()) return err;
  std::vector<Err (BooleanController::*)()> tries = {&BooleanController::joinFlushFaces};
  if (hasNearlyTouchingFaces(getMaxTrace(), /*orThroughAxis=*/true))
    tries.insert(tries.end(), {&BooleanController::joinTouchingFaces, &BooleanController::joinColumns});
  tries.insert(tries.end(), {&BooleanController::takeFlushFacesAsOne, &BooleanController::refineCrossingEdges,
                             &BooleanController::crossPassingEdges, &BooleanController::joinWhatAllButMeets,
                             &BooleanController::lookClosest, &BooleanController::tellVerticesApart});

  for (auto const start : tries) {
    DbgReportHold reports;
    Err const rehearsalErr = rehearseOnCopy(start);
    reports.drop();
    if (rehearsalErr) continue;
    firstReports.drop();
    return (this->*start)() || buildFromVertices() ? ERR_TOPOLOGY : ERR_SUCCESS;
  }
  return err;
}

Err BooleanController::findVerticesAnew() {
  m_vertices.clear();
  m_vertexPlaces.clear();
  return findVertices(/*transverseTest=*/false, /*foundTransverse=*/nullptr);
}

Err BooleanController::joinFlushFaces() { return bringTogether(/*moveFirst=*/nullptr) ? ERR_FAILURE : lookCloser(); }

// At flat angles, a face that touches would count as one that cuts, if this try or the next one looked closer.
Err BooleanController::joinTouchingFaces() {
  return bringTogether(&BooleanController::moveTouchingFaces) ? ERR_FAILURE : takeCorners();
}

Err BooleanController::joinColumns() {
  return bringTogether(&BooleanController::moveColumns) ? ERR_FAILURE : takeCorners();
}

Err BooleanController::bringTogether(Err (BooleanController::*moveFirst)()) {
  if (m_mode == BcoNearbyCopy && bringInAllOfGeom1()) return ERR_FAILURE;
  if (moveFirst && (this->*moveFirst)()) return ERR_FAILURE;
  Err const err = moveFlushFaces();
  if (err && !(moveFirst && err == ERR_NOT_APPLICABLE)) return err;
  m_mode = BcoAbsorb;  // the second operand is no longer as it was given
  return measureAgain();
}

// Corners that were rounded one by one to four decimals of a foot are that far apart. Rounding to millimetres leaves wider gaps,
// which stay.
double BooleanController::getMaxTrace() const { return 5 * m_pTessEpsCntrl->getVertexEps(); }

Err BooleanController::lookCloser() { return takeCornersWith(FINE_ANGLES); }

Err BooleanController::lookClosest() { return takeCornersWith(FINEST_ANGLES); }

Err BooleanController::tellVerticesApart() { return takeCornersWith(FINE_VERTICES); }

Err BooleanController::takeCornersWith(int fineness) {
  int const version = m_pTessEpsCntrl->getVersion();
  m_fineTols = TessEpsCntrl(m_pTessEpsCntrl->getType() | fineness, &version);
  m_pTessEpsCntrl = &m_fineTols;
  return takeCorners();
}

Err BooleanController::takeFlushFacesAsOne() {
  m_joinsFlushFaces = m_corners.areRimsKept = true;
  return takeCorners();
}

Err BooleanController::refineCrossingEdges() {
  m_refinesEdges = m_corners.areTouchesKept = true;
  return lookCloser();
}

Err BooleanController::crossPassingEdges() {
  m_corners.areEdgesTaken = true;
  return lookCloser();
}

Err BooleanController::joinWhatAllButMeets() {
  return bringTogether(&BooleanController::moveGeom1) ? ERR_FAILURE : lookCloser();
}

Err BooleanController::takeCorners() {
  m_corners.areTaken = true;
  return findVerticesAnew();
}

Err BooleanController::buildFromVertices() { return splitEdgesAtVertex() ? ERR_FAILURE : buildResult(); }

// The operands are as they were when the second one had been brought in. The generator still knows the keys of what has gone, as
// after any refusal.
Err BooleanController::undoTry() {
  if (undoClusterClassification()) return ERR_FAILURE;
  removeIntEdges();
  undoSplits();
  m_vertices.clear();
  m_vertexPlaces.clear();
  m_edgeClass.clear();
  m_nonManifoldEdges.clear();
  m_edgeEndVertex.clear();
  m_edgeEndVertexBuilt = false;
  m_numNonManifoldEdges = 0;
  m_specialEdgePnts.clear();
  m_coincidentFacesMet = false;
  m_faceTopologyChanged = false;
  return ERR_SUCCESS;
}

Err BooleanController::rehearseOnCopy(Err (BooleanController::*start)()) {
  LocalGeomGenerator generator;  // the operand's own one would remember what a refused Boolean has made
  GeomCopyData::FaceMap faces;
  GeomCopyData::EdgeMap edges;
  GeomCopyData request(/*generator=*/nullptr);
  Owner<Geometry> const copy(m_pGeom0->copy(request.unsetOnlyActive().setSrc2CopyMaps(&faces, &edges)));
  if (!copy) return ERR_FAILURE;
  int maxTag, maxLoopTag;
  copy->getMaxTag(maxTag, maxLoopTag);
  generator.getGeomTableForWrite()->reserveId(std::max(maxTag, 0) + 1, /*skipUsageCheck=*/true);
  copy->setCurGeomGenerator(&generator);

  BooleanController rehearsal(*this);
  rehearsal.moveToCopy(copy.get(), faces, edges);
  rehearsal.m_refinesEdges = false;  // others may make flush what seems to cross; refineCrossingEdges turns it on again
  DbgReportHold reports;
  if ((rehearsal.*start)() || rehearsal.rehearse()) return ERR_FAILURE;
  // Further tries have been validated as a whole. Faults that the operands had before are no reason to refuse.
  bool const isFirstTry = !rehearsal.m_corners.areTaken;
  if (isFirstTry && !rehearsal.areNewFacesSound() && isSoundShell(*m_pGeom0))
    return A_FAIL(ERR_FAILURE, 5, "The result is invalid.");
  reports.drop();  // they will come again
  return ERR_SUCCESS;
}

// All others are as the operands had them: on a large body, validating these too would take far longer than the Boolean.
bool BooleanController::areNewFacesSound() const {
  for (ActiveFaceIter it(m_pGeom0); !it.isDone(); it.increment())
    if (m_rebuiltFaces.count(it.data()) && !isSoundFace(*it.data(), m_pGeom0->getTessEpsCntrl())) return false;
  return true;
}

Err BooleanController::rehearse() {
  bool isPlausible;
  if (buildFromVertices() || finishResult(/*absorbedTags=*/nullptr) || validateResult(&isPlausible) || !isPlausible)
    return ERR_FAILURE;
  bool const isFirstTry = !m_corners.areTaken;
  if (isFirstTry || geomIsEmpty(m_pGeom0) ||
      ((m_geomOpen[0] ? isSoundShell(*m_pGeom0) : isSoundSolid(*m_pGeom0)) && !hasFacesBackToBack()))
    return ERR_SUCCESS;
  return A_FAIL(ERR_FAILURE, 5, "The result is invalid.");
}

// Where a finer vertex tolerance has told apart what was meant to be flush, a union keeps a wall inside, and a difference a skin.
bool BooleanController::hasFacesBackToBack() const {
  double const tol = m_pGeom0->getTessEpsCntrl().getVertexEps();
  if (m_pTessEpsCntrl->getVertexEps() == tol) return false;
  for (int operand : {0, 1})
    for (Face const* face : operand == 0 ? m_geom0Faces : m_geom1Faces) {
      UV uv;
      if (!face->isActive() || findAPointInsideFace(face, uv, tol)) continue;
      XYZ pnt, normal;
      face->evaluate(uv, pnt, nullptr, nullptr, normal);
      if (isPntNearGeom(pnt, 1 - operand, tol, &normal)) return true;
    }
  return false;
}

// With what is known when the second operand has been brought in.
void BooleanController::moveToCopy(Geometry* copy, crs::Map<Face const*, Face*> const& faces,
                                   crs::Map<GEdgeBase const*, GEdgeBase*> const& edges) {
  m_pGeom0 = copy;
  for (auto* list : {&m_geom0Faces, &m_geom1Faces})
    for (Face*& face : *list) face = faces.at(face);
  crs::Map<Face const*, Outline> faceOutlines;
  for (auto const& [face, outline] : m_faceOutlines) faceOutlines[faces.at(face)] = outline;
  m_faceOutlines.swap(faceOutlines);
  crs::Map<Edge const*, Outline> edgeOutlines;
  for (auto const& [edge, outline] : m_edgeOutlines) {
    auto const copied = edges.find(edge);
    if (copied != edges.end()) edgeOutlines[static_cast<Edge*>(copied->second)] = outline;
  }
  m_edgeOutlines.swap(edgeOutlines);
  std::unordered_set<EdgeLoop const*> farLoops;
  for (EdgeLoop const* loop : m_farLoops) farLoops.insert(static_cast<EdgeLoop*>(edges.at(loop)));
  m_farLoops.swap(farLoops);
}
