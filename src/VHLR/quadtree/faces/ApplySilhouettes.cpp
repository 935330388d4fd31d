// Curved faces end, for the viewer, at their silhouettes.

#include <algorithm>
#include <optional>

#include "VHLR/quadtree/faces/FaceFillings.h"
#include "VHLR/quadtree/faces/RebuiltFaces.h"
#include "VHLR/quadtree/faces/RelinkWire.h"
#include "VHLR/quadtree/lines/LinesOfEdges.h"
#include "VHLR/quadtree/lines/SplitLines.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "VHLR/quadtree/objects/ViewOfObject.h"
#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "VHLR/quadtree/run/OutputNodes.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceEdges.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

namespace {

// An edge has one entry, however many silhouettes meet it.
struct EdgeCuts {
  GEdge* m_edge;
  Arr<double> m_params;  // in rising order
};

// What a face shows to the viewer where it turns away.
struct FaceSilhouettes {
  OwnerArr<GPolyLine> m_polylines;
  std::vector<EdgeCuts> m_cuts;  // where they meet the edges

  FaceSilhouettes(Face const& face, SilhouetteViewInfo const& view) {
    Arr<GEdge*> edges;
    Arr<double> params;
    // The two arrays run in parallel: edges[i] is met at params[i]. Edges A, B, A with 0.7, 0.2,
    // 0.3 become A with 0.3 and 0.7, and B with 0.2.
    face.computeSilhouetteEdges(view, &m_polylines, &edges, &params, /*uvLoops=*/nullptr, /*pushed=*/nullptr);
    for (int i = 0; i < edges.size(); ++i) {
      auto cuts = std::find_if(m_cuts.begin(), m_cuts.end(), [&](EdgeCuts const& c) { return c.m_edge == edges[i]; });
      // The iterator is taken from insert, as the old one is no longer valid once the vector has
      // grown.
      if (cuts == m_cuts.end()) cuts = m_cuts.insert(cuts, {edges[i], {}});
      cuts->m_params.append(params[i]);
    }
    for (EdgeCuts& cuts : m_cuts) std::sort(cuts.m_params.begin(), cuts.m_params.end());
  }
};

}

// Lines of the face

static void splitLinesOfEdge(EdgeCuts const& cuts, OwnerArr<LineVHLR> const& lines, LinesOfEdges& linesOfEdges,
                             bool perspective) {
  Arr<int> const places = linesOfEdges.getPlaces(cuts.m_edge);
  for (int i = places.size() - 1; i >= 0; --i) {
    LineVHLR* const line = lines[places[i]];
    if (!line) continue;  // other silhouettes have replaced it
    Arr<double> params;
    // A line may cover only part of its edge, and a cut at one of its ends would leave a piece
    // without length. For a line from 0.2 to 0.6, the cuts 0.2, 0.4 and 0.9 come down to 0.4.
    for (double const t : cuts.m_params)
      if (t >= line->m_start + DOUBLE_EPS && t <= line->m_end - DOUBLE_EPS) params.append(t);
    if (params.empty()) continue;

    OwnerArr<LineVHLR> pieces;
    makePieces(*line, params, pieces, perspective, /*forceParametric=*/false, /*paramsArePieceLocal=*/false);
    for (int k = 0; k < pieces.size(); ++k) {
      // From here on a piece is a line of its own: it has two real ends, and its exact range is
      // its own instead of that of the uncut line.
      pieces[k]->setFlag(LineVHLR::STARTS_LINE | LineVHLR::ENDS_LINE);
      pieces[k]->m_exactStart = pieces[k]->m_start;
      pieces[k]->m_exactEnd = pieces[k]->m_end;
    }
    // The pieces take the place of the line, so it must not be used after this.
    linesOfEdges.replace(places[i], pieces);
  }
}

static Owner<LineVHLR> makeSilhouetteLine(FaceFaceVHLR& face, GPolyLine* polyline) {
  GInstanceVHLR& instance = *face.m_instance;
  // The caller has released the polyline, so it is handed to the output nodes before a line is
  // built on it.
  addOutputNode(instance, polyline);
  Owner<LineVHLR> line = createGPolyLineVHLR(&instance, &instance, &face, polyline, instance.m_outputGroup.get());
  line->m_sequence = face.m_sequence;
  line->setFlag(LineVHLR::MARKED, face.hasFlag(FaceVHLR::MARKED));
  if (face.hasFlag(FaceVHLR::IN_OWN_STYLE)) {
    line->setFlag(LineVHLR::EXCLUDED);
    // Here the style id carries the index of the face, not the graphics style that the other
    // branch copies from it.
    polyline->setGStyleId(ElementId(face.getIndex()));
  } else {
    bool const hasStyle = face.getViewRecord()->getLocalSilhouetteManager().m_styleId != -1;
    // The view's silhouette style applies only if there is one, the face isn't in the current
    // style and the instance doesn't forbid it.
    if (hasStyle && !face.hasFlag(FaceVHLR::IN_CURRENT_STYLE) && !instance.hasFlag(GInstanceVHLR::NO_LOCAL_SILHOUETTES))
      line->setFlag(LineVHLR::IN_SILHOUETTE_STYLE);
    polyline->setGStyleId(face.m_face->getGStyleId());
  }
  line->setFlag(LineVHLR::ENGINE_MADE | LineVHLR::OUTLINE);
  return line;
}

// Cuts the lines of the edges where silhouettes meet them, appends the silhouettes as lines and,
// for a filled face, replaces the filling by regions. True comes back only for a filled curved
// face that has no silhouettes and is turned away as a whole.
bool FaceFaceVHLR::applySilhouettes(OwnerArr<LineVHLR>& lines, OwnerArr<FaceVHLR>& newFaces, bool perspective,
                                    LinesOfEdges* linesOfEdges) {
  if (isPlanar()) return false;
  A_REQUIRE(m_instance, false);
  // A filled face needs all silhouettes, as each of them can bound a region; otherwise the convex
  // ones are enough.
  FaceSilhouettes found(*m_face, getSilhouetteViewInfo(*this, perspective, /*convexOnly=*/!hasFlag(FILLED)));
  std::optional<LinesOfEdges> ownLinesOfEdges;
  // The index is built here only if the caller has none to share. It lives in the optional, so it
  // lasts as long as the pointer to it.
  if (!linesOfEdges) linesOfEdges = &ownLinesOfEdges.emplace(lines);
  for (EdgeCuts const& cuts : found.m_cuts) splitLinesOfEdge(cuts, lines, *linesOfEdges, perspective);

  Arr<LineVHLR*> silhouettes;
  for (int i = found.m_polylines.size() - 1; i >= 0; --i) {
    lines.append(makeSilhouetteLine(*this, found.m_polylines.release(i)));
    // The list owns the lines; these pointers stay good while it grows, because the lines
    // themselves don't move.
    silhouettes.append(lines[lines.size() - 1]);
  }
  if (!hasFlag(FILLED)) return false;
  // Without a silhouette the face doesn't turn away anywhere in between, so one answer holds for
  // all of it.
  if (silhouettes.empty()) return isBackFacing(perspective, /*planarOnly=*/false, /*ignoreNodeFlags=*/false);

  OwnerArr<FaceVHLR> regions;
  applySilhouettes(silhouettes, perspective, regions);
  if (regions.empty()) return false;  // it couldn't be cut: its filling stays whole
  for (int i = regions.size() - 1; i >= 0; --i) {
    FaceVHLR& region = *regions[i];
    if (region.isBackFacing(perspective, /*planarOnly=*/false, /*ignoreNodeFlags=*/false)) {
      // Dropping the region object alone would leave its face in the work geometry; discard takes
      // it out.
      region.discard();
      continue;
    }
    region.setBaseFace(this);
    newFaces.append(std::move(regions.slot(i)));
  }
  // Set even if no region was kept: the filling has been dealt with, and nothing of it faces the
  // viewer.
  setFlag(DONE);
  return false;
}

// The regions between the silhouettes

namespace {

// Cuts a copy of the face in its (u, v) plane. The calls must come in order: addBoundary once,
// addSilhouette for each line, then linkLoops, which builds new loops from everything added.
class SilhouetteRegions {
 public:
  SilhouetteRegions(FaceFaceVHLR const& source, Face* face, Geometry* geom)
      : m_source(source), m_face(face), m_geom(geom), m_wire(geom, face) {}

  // Takes the edges of the face out of their loops.
  void addBoundary() {
    Arr<Edge*> edges;
    // The edges are collected first, since the face no longer leads to them once its loops are
    // gone.
    getFaceEdges(m_face, &edges);
    for (EdgeLoop* loop = m_face->getFirstLoop(); loop; loop = loop->nextLoop()) loop->removeFromLoop();
    m_face->removeAllLoops();
    for (Edge* edge : edges) {
      edge->setVisibleType(VT_HIDDEN);
      edge->setNext(nullptr, m_face);
      edge->setPrev(nullptr, m_face);
      // A boundary edge has the face on one side only, so it gets no twin.
      addEdge(edge, nullptr);
    }
  }

  void addSilhouette(LineVHLR const& line) {
    Arr<double[3]> places;
    // The points are asked for without the perspective divide, as the transform back to the model
    // can't undo one.
    line.getViewPoints(places, /*perspective=*/false);
    m_source.transformPointsToModel(places);
    Arr<EdgePnt> pnts;
    for (double const* place : places) {
      EdgePnt pnt;
      // A point that can't be projected is skipped, and the edge runs straight on to the next one.
      // With fewer than two points left there is no edge.
      if (!m_face->projectPntToSurf(place, pnt[0])) pnts.append(pnt);
    }
    if (pnts.size() < 2) return;
    Edge* const edge = new Edge(m_geom, /*hist=*/nullptr, m_face, /*face1=*/nullptr, /*flip=*/false, /*is3DArc=*/false);
    edge->setVisibleType(VT_HIDDEN);
    edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
    // Regions lie on both sides of a silhouette, and each needs an edge of its own. The twin has
    // the same points but is flipped, so it runs the other way.
    Edge* const twin = edge->copy(m_geom, /*hist=*/nullptr, /*copyLinks=*/true, /*keepTag=*/false);
    twin->notifyWatcherBeforeChange();
    twin->m_edgeFlags ^= EF_FLIPPED;
    addEdge(edge, twin);
  }

  void linkLoops(Outline const& box) {
    constexpr double MERGE_TOL = 1e-6;
    // The order matters: merging lets silhouettes meet the boundary, which can create duplicates;
    // chains that still dangle can't close a loop and go next. Angles are computed for the links
    // that remain, and the loops are made last. The tolerance is in units of (u, v).
    m_wire.mergeCloseVertices(box, MERGE_TOL);
    m_wire.removeDuplicateLinks();
    m_wire.pruneAllDanglingChains();
    m_wire.computeLinkAngles();
    m_wire.createLoops(m_source, m_face, /*backFacing=*/false, /*perspective=*/false);
    for (Edge* edge : m_edges)
      if (!edge->isActive()) m_geom->removeEdge(edge);
  }

 private:
  // In three links, so that two edges between the same ends are no duplicates, and an edge that ends at its start is no
  // point.
  void addEdge(Edge* edge, Edge* twin) {
    // Three links take four places, at 0, 1/3, 2/3 and 1 along the edge.
    constexpr int NUM_LINKS = 3;
    // The edge is noted before it is evaluated, so linkLoops can still remove it from the geometry
    // if it never gets into the wire.
    m_edges.append(edge);
    if (twin) m_edges.append(twin);
    Arr<double[3]> places(NUM_LINKS + 1);
    for (int i = 0; i <= NUM_LINKS; ++i) {
      if (edge->evalUVAlongFaceLoop(double(i) / NUM_LINKS, edge->getSide(m_face), places[i]))
        return A_WARN(8, "Could not evaluate begin and end points of a edge.");
    }
    m_wire.addPointChainToWire(places, addSequence(edge), twin ? addSequence(twin) : nullptr);
  }

  RelinkSequence* addSequence(Edge* edge) {
    m_sequences.append(new RelinkEdgeSequence(edge));
    return m_sequences[m_sequences.size() - 1];
  }

  FaceFaceVHLR const& m_source;
  Face* const m_face;
  Geometry* const m_geom;
  Arr<Edge*> m_edges;
  // The wire is given bare pointers to these. It is declared after them and so is destroyed first.
  OwnerArr<RelinkSequence> m_sequences;
  RelinkWireParametric m_wire;
};

}

void FaceFaceVHLR::applySilhouettes(Arr<LineVHLR*> const& silhouettes, bool perspective,
                                    OwnerArr<FaceVHLR>& newFaces) const {
  A_REQUIRE(!silhouettes.empty() && m_instance);
  double corners[2][2];
  if (m_face->getEnvelopeCorners(corners)) return A_WARN(8, "Face with invalid envelope was found.");
  Outline box;
  for (double const* corner : corners) box.addPoint(XYZ(corner[0], corner[1], 0));

  // The cutting is done on a copy in the work geometry, so the loops of the face itself stay as
  // they are.
  Geometry* const geom = getWorkGeometry(*m_instance, *this, m_geom);
  Face* const copy = m_face->standAloneCopy(
      geom, /*hist=*/nullptr, /*oldToNew=*/nullptr, /*edgesWithoutHistory=*/false, /*markEdgesByNeighbor=*/false,
      /*hideEdges=*/true, /*clearHatch=*/false, /*edgeKeyValue=*/-1, /*edgeKeyLastValue=*/-1, /*faceKeyLastValue=*/-1);
  if (!copy) return;
  copy->setTag(m_face->getTag());
  geom->acquireFace(copy);
  // The silhouettes are computed again because the cuts must name edges of the copy. Splitting
  // these edges before addBoundary puts vertices where the silhouettes end, so that the merge can
  // join them.
  FaceSilhouettes const found(*copy, getSilhouetteViewInfo(*this, perspective, /*convexOnly=*/false));
  for (EdgeCuts const& cuts : found.m_cuts) {
    Arr<Edge*> pieces;
    splitEdgeAtParams(static_cast<Edge*>(cuts.m_edge), geom, cuts.m_params, pieces);
  }

  SilhouetteRegions regions(*this, copy, geom);
  regions.addBoundary();
  for (int i = silhouettes.size() - 1; i >= 0; --i) regions.addSilhouette(*silhouettes[i]);
  regions.linkLoops(box);
  // No loop could be closed: the copy is removed and newFaces stays empty, which tells the caller
  // to keep the filling whole.
  if (!copy->getFirstLoop()) return geom->removeFace(copy, /*makeInactive=*/false);
  copy->updateEnvelope(/*updateLoops=*/true);

  Arr<Face*> pieces;
  (void)splitDisjointContoursVHLR(geom, copy, /*keepFirst=*/true, &pieces, /*wholeLoops=*/true);
  // A region keeps the tag and sequence of its source. REGION lets collectHatchedFaces find it;
  // ENGINE_MADE lets discard remove its face and getWorkGeometry reuse its geometry.
  auto const appendRegion = [&](Face* face) {
    face->setTag(m_face->getTag());
    Owner<FaceFaceVHLR> region = createFaceFaceVHLR(m_instance, m_instance, face, geom);
    region->m_sequence = m_sequence;
    region->setFlag(REGION | ENGINE_MADE);
    (void)updateFaceViewBox(*region);
    newFaces.append(std::move(region));
  };
  for (int i = pieces.size() - 1; i >= 0; --i) appendRegion(pieces[i]);
  appendRegion(copy);
}
