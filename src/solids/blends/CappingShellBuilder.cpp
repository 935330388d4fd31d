/*
 * Covers the end of a shell with several faces that meet along creases. The constructor turns the
 * start of each curve into an input vertex with a reserved id. buildFaces then moves these into a
 * local frame, has the creasing code divide the area into regions, makes a face for each region,
 * and at last replaces side edges by the pieces that the new faces brought. A vertex number for
 * which isAdded is false indexes m_inputs; others mean points in m_added. Steps find each other's
 * edges by reserving a tag from the same history key again. buildFaces needs isValid to be true.
 */
#include "solids/blends/CappingShellBuilder.h"

#include <algorithm>

#include "Triangulation/creasing/ComputeAutoCreasing.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "history/GeomGeneratorUtil.h"
#include "history/HistTypes.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/blends/CapFace.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CappingShell";

static bool isLine(GCurve const& curve) { return curve.curveType() == GCT_LINE; }

CappingShellBuilder::CappingShellBuilder(Arr<CurveLoop const*> const& loops, double const (*normal)[3],
                                         Geometry* geometry, CappingHistInfo const& histInfo, bool reversedLoops,
                                         AutoCreasingVersion const* version)
    : m_geom(geometry), m_histInfo(histInfo), m_reversedLoops(reversedLoops) {
  // An error from init returns before m_isValid is set, so a half-filled builder isn't used.
  if (init(loops, normal)) return;
  if (version) m_version = *version;
  m_isValid = true;
}

Err CappingShellBuilder::init(Arr<CurveLoop const*> const& loops, double const (*normal)[3]) {
  if (loops.empty() || !m_geom) return A_FAIL(ERR_FAILURE, 5, "Invalid input");
  m_generator = m_geom->getCurGeomGenerator();
  if (!m_generator) return A_FAIL(ERR_FAILURE, 5, "Invalid Geom Generator");
  m_tols = m_geom->getTessEpsCntrl();
  if (!normal) return A_FAIL(ERR_FAILURE, 5, "Computation of curve loops plane normal not yet implemented");
  XYZ unitNormal(*normal);
  if (unitNormal.unit()) return A_FAIL(ERR_FAILURE, 5, "Invalid plane normal");
  GCurve const* const firstCurve = loops[0]->first();
  if (!firstCurve) return A_FAIL(ERR_FAILURE, 5, "Curve loop is empty");
  if (Err const err = findLocalFrame(*firstCurve, unitNormal)) return err;
  for (CurveLoop const* loop : loops) addLoop(*loop);
  return ERR_SUCCESS;
}

Err CappingShellBuilder::findLocalFrame(GCurve const& firstCurve, XYZ const& normal) {
  XYZ origin, tangent;
  firstCurve.evaluate(/*normalized=*/true, 0, origin, nullptr, nullptr, tangent);
  // Takes the part of the tangent that lies across the normal. With the normal (0, 0, 1) and the
  // tangent (3, 0, 4) this leaves (3, 0, 0), which becomes (1, 0, 0). A tangent parallel to the
  // normal leaves nothing, and the frame can't be formed.
  XYZ along = tangent - normal * vecDot(tangent, normal);
  if (along.unit()) return A_FAIL(ERR_FAILURE, 5, "Invalid tangent vector");
  // Maps the start of the first curve to the origin, the projected tangent to x and the normal to
  // z. Local x and y are then positions in the plane, and z is the height above it.
  if (!Trf::findRigidBodyTrf(origin, along, normal, XYZ(), XYZ(1, 0, 0), XYZ(0, 0, 1), &m_toLocal))
    return A_FAIL(ERR_FAILURE, 5, "Invalid transformation");
  return ERR_SUCCESS;
}

void CappingShellBuilder::addLoop(CurveLoop const& loop) {
  int const first = m_inputs.size(), count = loop.numCurves();
  int previousTag = loop.isOpen() || count == 0 ? -1 : loop.last()->getTag();
  for (int i = 0; i < count; ++i) {
    InputCurve& input = m_inputs.extend();
    input.curve = loop.getCurves()[i].get();
    input.curve->evaluate(/*normalized=*/true, 0, input.start);
    int const tag = input.curve->getTag();
    // The key holds the tags of the curve that ends at the vertex and of the one that starts
    // there, so the id doesn't depend on the vertex's index.
    input.startId = reserveTag(*m_generator, CurveHist(MSSBGivenVertex, m_histInfo.m_capIndex, previousTag, tag, -1));
    // Wraps within the loop: for 3 curves whose first index is 4, the next ones are 5, 6 and 4.
    input.next = first + (i + 1) % count;
    previousTag = tag;
  }
}

// The order matters: regions refer to vertices whose ids must exist before faces are made, and
// stitching looks up edges that only the finished faces have put into the geometry. Faces made
// before an error stay there.
Err CappingShellBuilder::buildFaces() {
  Arr<Arr<Arr<int>>> subRegions;
  if (Err const err = computeSubRegions(&subRegions)) return err;
  for (Arr<Arr<int>> const& region : subRegions)
    if (Err const err = makeRegionFace(region)) return err;
  return stitchShellEdges();
}

// --- Sub-regions

Err CappingShellBuilder::computeSubRegions(Arr<Arr<Arr<int>>>* subRegions) {
  Arr<double[2]> uvs;
  Arr<double> heights;
  Arr<Arr<int>> contours;
  OwnerArr<GCurve> curves;
  bool hasCurves = false;
  for (int i = 0; i < m_inputs.size(); ++i) {
    InputCurve const& input = m_inputs[i];
    // The last curve of a loop points back to its first, which is where a new contour begins. With
    // loops of 4 and 3 curves, input 3 has next 0 and not 4, so input 4 opens the second contour.
    if (i == 0 || m_inputs[i - 1].next != i) contours.extend();
    contours.back().append(i);
    XYZ local;
    m_toLocal.transformPoint(input.start, local);
    uvs.append(local);
    heights.append(local.z);
    Owner<GCurve> curve;
    if (!isLine(*input.curve)) {
      curve = input.curve->copy();
      if (curve->transform(m_toLocal)) return ERR_FAILURE;
      hasCurves = true;
    }
    // Lines add a null entry, which keeps this array in step with m_inputs, uvs and heights.
    curves.append(std::move(curve));
  }
  // Four lines are left divided where they aren't flat: they can only be here because one face won't do.
  Arr<int[2]> const noSegments;
  Arr<int[2]> creases;
  // Fills m_added with the points it sets on curves, and the regions with vertex numbers that may
  // mean inputs or such points.
  if (Err const err = computeAutoCreasingCurvedEdges(uvs, heights, curves, contours, noSegments, m_added, *subRegions,
                                                     creases, m_tols, /*mergeFixedQuads=*/hasCurves, ACDiagonalSwapNone,
                                                     /*useExactArithmetic=*/false, &m_version))
    return err;
  return assignAutoVertexIds();
}

Err CappingShellBuilder::assignAutoVertexIds() {
  Arr<ACCurvedEdgeVertex*> corners;
  for (int i = 0; i < m_added.size(); ++i) {
    ACCurvedEdgeVertex* const vertex = m_added[i];
    if (!vertex->m_isCorner) continue;
    if (vertex->m_curveIndex >= m_inputs.size()) return ERR_FAILURE;
    // Compares with the last corner alone, so the numbering relies on the corners of a curve
    // standing together in m_added. They are counted from 1 on each curve.
    bool const isOnSameCurve = !corners.empty() && corners.back()->m_curveIndex == vertex->m_curveIndex;
    vertex->m_ordinal = isOnSameCurve ? corners.back()->m_ordinal + 1 : 1;
    m_inputs[vertex->m_curveIndex].addedVertices.append(vertex);
    corners.append(vertex);
  }
  // A second pass, because counting from the far end needs the final number of corners on the
  // curve. With 3 corners and reversed loops, the ordinals 1, 2, 3 give the keys 3, 2, 1, so that
  // a corner keeps its key when the loop is run the other way.
  for (ACCurvedEdgeVertex* vertex : corners) {
    InputCurve const& input = m_inputs[vertex->m_curveIndex];
    int const k = m_reversedLoops ? input.addedVertices.size() - vertex->m_ordinal + 1 : vertex->m_ordinal;
    vertex->m_tag =
        reserveTag(*m_generator, CurveHist(MSSBAutoVertex, m_histInfo.m_capIndex, input.curve->getTag(), k, -1));
  }
  return ERR_SUCCESS;
}

// --- Faces

Err CappingShellBuilder::makeRegionFace(Arr<Arr<int>> const& region) {
  if (region.empty()) return A_FAIL(ERR_FAILURE, 8, "Sub-region should have loops");
  OwnerArr<CurveLoop> loops;
  for (Arr<int> const& regionLoop : region) {
    if (regionLoop.size() < 2) return A_FAIL(ERR_FAILURE, 8, "loops should have at least two edges");
    Arr<Side> sides;
    Owner<CurveLoop> loop;
    if (findSides(regionLoop, &sides)) return A_FAIL(ERR_FAILURE, 5, "Failure in forming curve loop");
    if (Err const err = makeRegionLoop(sides, &loop)) return err;
    // Only the first loop is shifted, since its first curve gives the face its sub-key below. The
    // test must come before the append.
    if (loops.empty() && shiftToStartCurve(sides, *loop)) return ERR_FAILURE;
    loops.append(std::move(loop));
  }
  return makeCapFace(loops, m_histInfo, loops[0]->first()->getTag(), m_geom, /*capFace=*/nullptr);
}

Err CappingShellBuilder::makeRegionLoop(Arr<Side> const& sides, Owner<CurveLoop>* loop) {
  loop->reset(new CurveLoop);
  for (Side const& side : sides) {
    Owner<GCurve> curve;
    if (makeCurve(side, &curve)) return A_FAIL(ERR_FAILURE, 5, "Failure in forming curve loop");
    (*loop)->appendOwned(std::move(curve));
  }
  // Copied curves keep the direction of their inputs, so they are turned to run end to end once
  // all of them are in the loop. The open flag is settled after that, with the tolerances of the
  // geometry.
  if (Err const err = (*loop)->flipCurvesToMakeContinuous(/*updateOpenFlag=*/false)) return err;
  (*loop)->updateOpenStatus(m_tols);
  return ERR_SUCCESS;
}

// The face is named after the curve at its oldest vertex, wherever the region's loop happens to begin.
Err CappingShellBuilder::shiftToStartCurve(Arr<Side> const& sides, CurveLoop& loop) const {
  auto const isOlder = [this](Side const& a, Side const& b) { return getVertexId(a.start) < getVertexId(b.start); };
  int const oldest = static_cast<int>(std::min_element(sides.begin(), sides.end(), isOlder) - sides.begin());
  // If the oldest vertex starts side 2, the shift is -2 and side 2 comes first. With reversed
  // loops it is -1, for side 1, which ends at that vertex.
  return loop.shiftCurves(m_reversedLoops ? 1 - oldest : -oldest, /*allowOpenLoop=*/true);
}

// Between two vertices there may be added points that only tell which curve the side follows.
Err CappingShellBuilder::findSides(Arr<int> const& regionLoop, Arr<Side>* sides) const {
  // For corner A, a marker on curve 2, then corners B and C, the sides are A to B along curve 2,
  // and B to C and C to A with no curve yet. These two are left to findCurveOfSide.
  int followed = -1, followedBeforeFirst = -1;
  for (int vertex : regionLoop) {
    if (isAdded(vertex) && !getAdded(vertex).m_isCorner) {
      followed = getAdded(vertex).m_curveIndex;
      continue;
    }
    if (sides->empty()) {
      // Markers ahead of the first corner belong to the side that closes the loop, whose other
      // markers, if there are any, stand at the end of the list.
      followedBeforeFirst = followed;
    } else {
      sides->back().end = vertex;
      sides->back().curve = followed;
    }
    sides->append(Side{.start = vertex});
    followed = -1;
  }
  if (sides->size() < 2) return A_FAIL(ERR_FAILURE, 5, "Number of segments of a loop is less than 2");
  sides->back().end = sides->front().start;
  sides->back().curve = followed == -1 ? followedBeforeFirst : followed;
  for (Side& side : *sides)
    if (side.curve == -1) side.curve = findCurveOfSide(side);
  return ERR_SUCCESS;
}

// Decides for a side without markers, where -1 means a crease. An added end knows its neighbours
// along the curve, and the side follows the curve only if its other end is that neighbour. Between
// two inputs only a line counts: neighbours on a curve of another type get a crease, as there is
// no marker to say that the side follows it.
int CappingShellBuilder::findCurveOfSide(Side const& side) const {
  if (isAdded(side.start)) {
    ACCurvedEdgeVertex const& start = getAdded(side.start);
    return start.m_nextVertex == side.end ? start.m_curveIndex : -1;
  }
  if (isAdded(side.end)) {
    ACCurvedEdgeVertex const& end = getAdded(side.end);
    return end.m_prevVertex == side.start ? end.m_curveIndex : -1;
  }
  InputCurve const& input = m_inputs[side.start];
  return input.next == side.end && isLine(*input.curve) ? side.start : -1;
}

Err CappingShellBuilder::makeCurve(Side const& side, Owner<GCurve>* curve) {
  int const startId = getVertexId(side.start), endId = getVertexId(side.end);
  if (side.curve == -1) {
    // The ids are sorted because the faces on both sides of a crease may run through it in
    // opposite directions. Ids 12 and 7 give the key 7, 12 either way, so both faces ask for the
    // same edge.
    EdgeHist const hist(MSSBAutoCreaseEdge, std::min(startId, endId), std::max(startId, endId), -1);
    curve->reset(new GLine(getVertexPnt(side.start), getVertexPnt(side.end), reserveTag(*m_generator, hist)));
    return ERR_SUCCESS;
  }
  GCurve const& followed = *m_inputs[side.curve].curve;
  *curve = followed.copy();
  // With inputs at both ends the side is the whole curve. It gets the tag of the side face's edge,
  // by which makeCapFace can share that edge.
  if (!isAdded(side.start) && !isAdded(side.end)) {
    (*curve)->setTag(reserveCapEdgeTag(*m_generator, m_histInfo, followed.getTag()));
    return ERR_SUCCESS;
  }
  if (Err const err = trimToSide(side, **curve)) return err;
  (*curve)->setTag(getPartEdgeTag(startId, endId, followed));
  return ERR_SUCCESS;
}

Err CappingShellBuilder::trimToSide(Side const& side, GCurve& curve) const {
  if (!curve.isBound()) return A_FAIL(ERR_FAILURE, 5, "ERROR - Unbounded edge curve");
  double range[2];
  curve.getEndParams(range);
  // An end that is an input keeps the curve's own parameter. On a curve from 0 to 10, a side that
  // starts at an added point at 4 is trimmed to 4 and 10.
  if (isAdded(side.start)) range[0] = getAdded(side.start).m_param;
  if (isAdded(side.end)) range[1] = getAdded(side.end).m_param;
  return curve.trim(/*normalized=*/false, range);
}

XYZ CappingShellBuilder::getVertexPnt(int vertex) const {
  if (!isAdded(vertex)) return m_inputs[vertex].start;
  ACCurvedEdgeVertex const& added = getAdded(vertex);
  XYZ point;
  // The parameter was found on the copy in the local frame but is used on the original curve,
  // which relies on a rigid motion leaving parameters alone. The point is thus in the coordinates
  // of the geometry.
  m_inputs[added.m_curveIndex].curve->evaluate(/*normalized=*/false, added.m_param, point);
  return point;
}

int CappingShellBuilder::getPartEdgeTag(int vertexId1, int vertexId2, GCurve const& curve) {
  // Sorted ids let findPieces, which walks along the curve, arrive at the tag that makeCurve
  // reserved in the direction of the region. The curve's tag tells apart two curves between the
  // same vertices.
  return reserveTag(*m_generator, EdgeHist(MSSBPartCurveEdge, std::min(vertexId1, vertexId2),
                                           std::max(vertexId1, vertexId2), curve.getTag()));
}

// --- Side faces

// Where a crease ends on a curve, the side face has one edge and the cap has several.
Err CappingShellBuilder::stitchShellEdges() {
  for (InputCurve const& input : m_inputs) {
    // Without added vertices the curve wasn't divided, so there are no pieces to put in.
    if (input.addedVertices.empty()) continue;
    if (Err const err = replaceSideEdge(input)) return err;
  }
  return ERR_SUCCESS;
}

Err CappingShellBuilder::replaceSideEdge(InputCurve const& input) {
  Edge* const sideEdge = findCapEdge(reserveCapEdgeTag(*m_generator, m_histInfo, input.curve->getTag()), *m_geom);
  // No side face has an edge here, so there is nothing to replace. That isn't an error.
  if (!sideEdge) return ERR_SUCCESS;
  Face* sideFace = nullptr;
  if (!sideEdge->isSingleSided(&sideFace)) return A_FAIL(ERR_FAILURE, 5, "Invalid side face");
  // Must be read while the edge is still in the loop, as it marks where the pieces go.
  Edge* before = sideEdge->prev(sideFace);
  if (!before) return A_FAIL(ERR_FAILURE, 5, "Invalid previous edge");
  Arr<Edge*> pieces;
  // Comes before the removal, so that an error in finding or ordering the pieces leaves the side
  // face's loop as it was.
  if (Err const err = findPieces(input, *sideEdge, sideFace, &pieces)) return err;

  sideEdge->removeFromLoop(sideFace, /*updateFaceEnvelope=*/false);
  for (Edge* piece : pieces) {
    if (!piece || !piece->isSingleSided(/*face=*/nullptr)) return A_FAIL(ERR_FAILURE, 10, "Invalid new edge or face");
    // A piece bounds just its cap so far, and the side face takes whichever of the two places is
    // free.
    int const side = piece->getFace(0) ? 1 : 0;
    piece->setFace(side, sideFace);
    if (Err const err = piece->recomputePntsForFace(side, /*reverseParam=*/false, /*curve=*/nullptr)) return err;
    piece->insertAfter(before, sideFace, /*updateEnvelopes=*/false);
    // Moving on to the piece just inserted keeps the pieces in the order of the list.
    before = piece;
  }
  // The removal and the insertions skipped the envelopes, which are brought up to date once here.
  sideFace->updateEnvelope(/*updateLoops=*/true);
  return ERR_SUCCESS;
}

// In the order in which the side face runs through them.
Err CappingShellBuilder::findPieces(InputCurve const& input, Edge const& sideEdge, Face* sideFace, Arr<Edge*>* pieces) {
  // Goes along the curve from its start. Added vertices P and Q between the corners S and E give
  // the pieces S to P, P to Q and Q to E, which relies on addedVertices being in that order.
  int startId = input.startId;
  for (ACCurvedEdgeVertex const* vertex : input.addedVertices) {
    pieces->append(findCapEdge(getPartEdgeTag(startId, vertex->m_tag, *input.curve), *m_geom));
    startId = vertex->m_tag;
  }
  pieces->append(findCapEdge(getPartEdgeTag(startId, m_inputs[input.next].startId, *input.curve), *m_geom));

  XYZ sideEnds[2], capEnds[2];
  for (int end : {0, 1}) {
    Edge const* const piece = end == 0 ? pieces->front() : pieces->back();
    Face* cap = nullptr;
    if (!piece || !piece->isSingleSided(&cap)) return A_FAIL(ERR_FAILURE, 10, "Invalid new edge or face");
    if (piece->evalxyz(end, cap, capEnds[end], nullptr, nullptr) ||
        sideEdge.evalxyz(end, sideFace, sideEnds[end], nullptr, nullptr))
      return ERR_FAILURE;
  }
  // Compares the outer ends of the row with those of the edge to be replaced. Equal ends keep the
  // order and swapped ones reverse it. If neither fits, the pieces don't cover the same stretch,
  // and the side face is left alone.
  if (almostEqual(sideEnds[0], capEnds[0]) && almostEqual(sideEnds[1], capEnds[1])) return ERR_SUCCESS;
  if (!almostEqual(sideEnds[1], capEnds[0]) || !almostEqual(sideEnds[0], capEnds[1]))
    return A_FAIL(ERR_FAILURE, 10, "Problem in orientation");
  std::reverse(pieces->begin(), pieces->end());
  return ERR_SUCCESS;
}
