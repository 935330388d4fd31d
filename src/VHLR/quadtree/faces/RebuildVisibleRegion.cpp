// Filled faces cut along the lines that cross them in the view.

#include <algorithm>

#include "VHLR/quadtree/faces/FaceFillings.h"
#include "VHLR/quadtree/faces/FacetFaceVHLR.h"
#include "VHLR/quadtree/faces/RebuiltFaces.h"
#include "VHLR/quadtree/faces/RelinkWire.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "VHLR/quadtree/run/NearPlaneSections.h"
#include "VHLR/shared/CurvePoints.h"
#include "VHLR/shared/PerspectiveDivide.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/SimplifyPath.h"
#include "faceops/regions/SplitDisjointContours.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

void FacetFaceVHLR::rebuildVisibleRegion(OwnerArr<LineVHLR> const&, bool, OwnerArr<FaceVHLR>&) {
  A_WARN(8, "We should not be here.");
}

static void appendRegion(FaceFaceVHLR const& source, Face* face, Geometry* geom, OwnerArr<FaceVHLR>& newFaces) {
  face->setTag(source.m_face->getTag());
  Owner<FaceFaceVHLR> region = createFaceFaceVHLR(source.m_instance, source.m_instance, face, geom);
  region->m_sequence = source.m_sequence;
  region->setFlag(FaceVHLR::MARKED, source.hasFlag(FaceVHLR::MARKED));
  region->setFlag(FaceVHLR::REGION | FaceVHLR::ENGINE_MADE);
  (void)updateFaceViewBox(*region);
  newFaces.append(std::move(region));
}

static void separateContours(FaceFaceVHLR const& source, Geometry* geom, OwnerArr<FaceVHLR>& newFaces) {
  Face* const copy = source.m_face->standAloneCopy(
      geom, /*hist=*/nullptr, /*oldToNew=*/nullptr, /*edgesWithoutHistory=*/false, /*markEdgesByNeighbor=*/false,
      /*hideEdges=*/true, /*clearHatch=*/false, /*edgeKeyValue=*/-1, /*edgeKeyLastValue=*/-1, /*faceKeyLastValue=*/-1);
  if (!copy) return;
  geom->acquireFace(copy);
  Arr<Face*> pieces;
  if (splitDisjointContoursIntoSeparateFaces(copy, geom, /*keepFirstOnFace=*/true, /*addToGeometry=*/true,
                                             /*split=*/nullptr, &pieces)) {
    A_WARN(8, "Could not split the face into separate loops.");
    for (Face* piece : pieces) geom->removeFace(piece, /*makeInactive=*/false);
    geom->removeFace(copy, /*makeInactive=*/false);
    return;
  }
  appendRegion(source, copy, geom, newFaces);
  for (Face* piece : pieces) appendRegion(source, piece, geom, newFaces);
}

// Perspective enlarges what is near, and the gaps in it.
static double getViewTol(FaceVHLR const& face, bool perspective) {
  // A floor under the viewer or a wall beside him comes as near as can be. The farther it goes, the less tolerance it gets: else
  // that would swallow what is far away on it.
  constexpr double MIN_DIST = 0.5, MAX_RATIO = 50;
  double const minDist = std::max(MIN_DIST, -face.m_viewBox.m_min[2] / MAX_RATIO);
  double const tol = getDefaultVertexEps();
  XYZ nearest(tol, 0, std::min(face.m_viewBox.m_max[2], -minDist));
  if (perspective) perspectiveDivide(nearest);
  return std::max(tol, nearest.x);
}

// A round face that all but touches another one crosses it in a needle of thousands of points.
static void thinOut(Arr<double[3]>& pnts, double tol) {
  if (pnts.size() < 3 || vecDist(pnts[0], pnts.back()) <= tol) return;  // a closed line has no chord to measure from
  Arr<XYZ> path;
  for (double const* pnt : pnts) path.append(XYZ(pnt));
  pnts.clear();
  for (int const i : simplifyPath3D(path, tol)) pnts.append(path[i]);
}

namespace {

// Puts the boundary of a face and the lines that cut it together, and takes the regions out.
class RegionBuilder {
 public:
  RegionBuilder(FaceFaceVHLR const& source, Geometry* geom, bool perspective)
      : m_source(source),
        m_face(source.m_face),
        m_geom(geom),
        m_perspective(perspective),
        m_wire(geom, m_face),
        m_viewTol(getViewTol(source, perspective)),
        m_box(source.m_viewBox) {
    m_box.addMargin(2 * m_viewTol);
    m_backFacing = m_face->isFlagSet(GF_TWO_SIDED | GF_TWO_SIDED_IN_GRAPHICS) &&
                   source.isBackFacing(perspective, /*planarOnly=*/false, /*ignoreNodeFlags=*/true);
    (void)source.getViewTrf().isConformal(&m_mirrored);
  }

  void addBoundary() {
    Arr<EdgeLoop*> loops[2];
    m_face->getOuterLoops(&loops[0], &loops[1]);
    for (bool const isOuter : {true, false}) {
      Arr<EdgeLoop*> const& list = loops[isOuter ? 0 : 1];
      for (int i = list.size() - 1; i >= 0; --i) addLoop(*list[i], isOuter);
    }
  }

  void addCutLines(OwnerArr<LineVHLR> const& lines) {
    Arr<double[3]> pnts;
    for (int i = lines.size() - 1; i >= 0; --i) {
      RelinkSequence* const forward = addSequence(new RelinkLineSequence(lines[i], /*reversed=*/false));
      RelinkSequence* const backward = addSequence(new RelinkLineSequence(lines[i], /*reversed=*/true));
      lines[i]->getViewPoints(pnts, m_perspective);
      thinOut(pnts, m_viewTol / 10);
      for (double const* pnt : pnts) m_box.addPoint(pnt);
      bool const isBoundary = isNearPlaneSection(*lines[i], m_source);  // like an edge, of a region on one side
      m_wire.addPointChainToWire(pnts, isBoundary && isReversed() ? nullptr : forward,
                                 isBoundary && !isReversed() ? nullptr : backward);
    }
  }

  void build(OwnerArr<FaceVHLR>& newFaces) {
    m_wire.mergeCloseVertices(m_box, DOUBLE_EPS);
    joinLinksAtCrossings();
    // The outline of a round piece ends on the edge along which it stands on the face, and the boundary runs along the chords of
    // that edge.
    double const chordTol = m_viewTol * getDefaultTessTol() / getDefaultVertexEps();
    if (m_face->isPlanar() && m_wire.moveLooseEndsToBoundary(m_box, chordTol)) joinLinksAtCrossings();
    m_wire.pruneAllDanglingChains();
    m_wire.computeLinkAngles();

    Face* const region = m_face->copy(/*hist=*/nullptr, m_geom, /*copyEnvelope=*/true, /*geomTakesFace=*/true);
    if (!region) return;
    region->setTag(m_face->getTag());
    m_wire.createLoops(m_source, region, m_backFacing, m_perspective);
    if (!region->getFirstLoop()) return m_geom->removeFace(region, /*makeInactive=*/false);
    if (isReversed()) {
      region->notifyWatcherBeforeChange();
      region->flipNormal();
    }
    region->updateEnvelope(/*updateLoops=*/true);

    Arr<Face*> pieces;
    (void)splitDisjointContoursVHLR(m_geom, region, /*keepFirst=*/true, &pieces, /*wholeLoops=*/true);
    for (int i = pieces.size() - 1; i >= 0; --i) finish(pieces[i], newFaces);
    finish(region, newFaces);
  }

 private:
  // Loops are built as they are seen, counter-clockwise around a region.
  bool isReversed() const { return m_backFacing != m_mirrored; }

  RelinkSequence* addSequence(RelinkSequence* sequence) {
    m_sequences.append(sequence);
    return sequence;
  }

  void joinLinksAtCrossings() {
    for (int round = 0; round < 4; ++round) {  // nearly all wires need one
      m_wire.splitLinksAtCrossings(m_box, m_viewTol);
      bool const mayCross = m_wire.mergeCloseVertices(m_box, m_viewTol);
      m_wire.removeDuplicateLinks();
      if (!mayCross) break;
    }
  }

  void addLoop(EdgeLoop const& loop, bool isOuter) {
    bool const runsBack = isReversed() != (loop.isCCW() != isOuter);
    for (ConstEdgeLoopIter it(&loop); !it.isDone(); it.increment()) {
      Edge const* const edge = it.data();
      int const side = edge->getSide(m_face);
      Arr<double[3]> pnts(edge->numPnts());
      for (int i = 0; i < pnts.size(); ++i) (void)edge->getEdgePntXyz(i, side, pnts[i]);
      addChain(*edge, pnts, edge->runsWithLoop(side) == runsBack);

      Edge const* const next = edge->next(m_face);
      Arr<double[3]> gap(2);
      if (!next || edge->evalxyz(1, m_face, gap[0], nullptr, nullptr) ||
          next->evalxyz(0, m_face, gap[1], nullptr, nullptr)) {
        A_WARN(8, "Could not evaluate begin and end points of a edge.");
      } else if (vecDist(gap[0], gap[1]) > getDefaultVertexEps()) {
        addChain(*edge, gap, runsBack);
      }
    }
  }

  void addChain(Edge const& edge, Arr<double[3]>& pnts, bool isReversed) {
    RelinkSequence* const sequence = addSequence(new RelinkEdgeSequence(const_cast<Edge*>(&edge)));
    m_source.transformPointsToView(pnts);
    if (isReversed)
      for (int i = 0, k = pnts.size() - 1; i < k; ++i, --k) std::swap(pnts[i], pnts[k]);
    if (m_perspective)
      m_wire.addClippedPointChainToWire(*m_source.getViewRecord(), pnts, sequence, nullptr);
    else
      m_wire.addPointChainToWire(pnts, sequence, nullptr);
  }

  void finish(Face* face, OwnerArr<FaceVHLR>& newFaces) const {
    uniformizeFaceEdgePoints(face);
    if (m_mirrored) Geometry::flipFaceAndEdgeLoops(face);
    appendRegion(m_source, face, m_geom, newFaces);
  }

  FaceFaceVHLR const& m_source;
  Face* const m_face;
  Geometry* const m_geom;
  bool const m_perspective;
  bool m_backFacing, m_mirrored = false;
  OwnerArr<RelinkSequence> m_sequences;
  RelinkWire m_wire;
  double const m_viewTol;
  Outline m_box;
};

}

void FaceFaceVHLR::rebuildVisibleRegion(OwnerArr<LineVHLR> const& cutLines, bool perspective,
                                        OwnerArr<FaceVHLR>& newFaces) {
  A_REQUIRE(m_instance);
  Geometry* const geom = getWorkGeometry(*m_instance, *this, m_geom);
  if (cutLines.empty()) return separateContours(*this, geom, newFaces);
  RegionBuilder builder(*this, geom, perspective);
  builder.addBoundary();
  builder.addCutLines(cutLines);
  builder.build(newFaces);
}
