#include "geomops/offset/ThickenFace.h"

#include "basalt/diagnostics/Reports.h"
#include "geomops/offset/ResetGraphics.h"
#include "geomops/offset/SlabSides.h"
#include "history/FaceHist.h"
#include "history/GeomGeneratorUtil.h"
#include "intersection/edgeEditing/SplitEdges.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/validation/IsSound.h"

static char const A_SOURCE[] = "GeometryUtil";

namespace {

using EdgeMap = crs::Map<GEdgeBase const*, GEdgeBase*>;

// An offset copy of the face with edges of its own; the geometry owns it, also after a failure.
Err makeCap(Face const& face, Geometry* geom, FaceHist const& hist, int edgeKey, int lastEdgeKey, double distance,
            SurfaceOffsetOptions const* options, char const* offsetWarning, EdgeMap* copies, Face** cap) {
  *cap = face.standAloneCopy(geom, &hist, copies, /*edgesWithoutHistory=*/false, /*markEdgesByNeighbor=*/false,
                             /*hideEdges=*/false, /*clearHatch=*/false, edgeKey, lastEdgeKey,
                             /*faceKeyLastValue=*/-1);
  if (!*cap) return A_FAIL(ERR_FAILURE, 5, "Could not copy orig face");
  geom->acquireFace(*cap);
  if (std::fabs(distance) > DOUBLE_EPS && (*cap)->offsetIsolatedFace(distance, options)) {
    return A_FAIL(ERR_FAILURE, 5, "%s", offsetWarning);
  }
  return ERR_SUCCESS;
}

// Makes side faces, each on a surface along an edge.
class SideFaceMaker {
 public:
  SideFaceMaker(Face const& face, Slab const& slab, SurfaceMakerType type, double bottomDist, double topDist,
                int faceKey)
      : m_face(face),
        m_slab(slab),
        m_options(type, bottomDist, topDist),
        m_fallback(SM_Normal, bottomDist, topDist),
        m_faceKey(faceKey) {
    // Where the face is flatter than 45 degrees, its sides don't run horizontally.
    m_options.setPlaneNormal({0, 0, 1}).setProjNormalTolerance(0.707);
  }

  Err makeSideFace(SlabEdge& edge) const {
    UV corners[2][2];
    Owner<Surface> surface = makeSurfaceAlongEdge(*edge.m_pSource, m_face, m_options, corners);
    if (!surface && m_options.m_type != SM_Normal) {
      surface = makeSurfaceAlongEdge(*edge.m_pSource, m_face, m_fallback, corners);
    }
    if (!surface) return A_FAIL(ERR_FAILURE, 5, "Failed to construct side surface along edge");
    FaceHist const hist(ExtrusionOfCurve, edge.m_pCopies[0]->getTag(), m_faceKey);
    m_slab.attachSideFace(edge, new Face(&hist, surface.release(), m_slab.m_pGeom, /*normalFlipped=*/false), corners);
    return ERR_SUCCESS;
  }

 private:
  Face const& m_face;
  Slab const& m_slab;
  SurfaceMakerAlongEdgeOptions m_options, m_fallback;
  int m_faceKey;
};

// The edges of a loop with their copies.
Err findCopies(EdgeLoop const* loop, EdgeMap const* copies, Arr<SlabEdge>* edges) {
  edges->clear();
  for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
    SlabEdge& edge = edges->extend();
    edge.m_pSource = it.data();
    for (int row : {0, 1}) {
      auto const found = copies[row].find(it.data());
      edge.m_pCopies[row] = found == copies[row].end() ? nullptr : dynamic_cast<Edge*>(found->second);
      if (!edge.m_pCopies[row]) return A_FAIL(ERR_FAILURE, 5, "Corrupt bottomEdgeMap");
    }
  }
  return ERR_SUCCESS;
}

}

// A side face can't meet itself, so a border of one closed edge needs two of them.
static bool hasClosedEdge(Face const& face) {
  for (EdgeLoop const* loop = face.getFirstLoop(); loop; loop = loop->nextLoop())
    if (loop->first() && loop->first() == loop->last()) return true;
  return false;
}

// A copy with the same tags in which closed edges are in halves; each edge leads to its copy, or to the first half of that.
static Face* copyWithHalvedEdges(Face const& face, GeomGenerator& generator, Geometry* geom, EdgeMap* copies) {
  Face* const copy = face.standAloneCopy(geom, /*hist=*/nullptr, copies, /*edgesWithoutHistory=*/true,
                                         /*markEdgesByNeighbor=*/false, /*hideEdges=*/false, /*clearHatch=*/false,
                                         /*edgeKeyValue=*/-1, /*edgeKeyLastValue=*/-1, /*faceKeyLastValue=*/-1);
  if (!copy) return A_FAIL(nullptr, 5, "Could not copy orig face");
  geom->acquireFace(copy);
  copy->setTag(face.getTag());
  for (EdgeLoop* loop = copy->getFirstLoop(); loop; loop = loop->nextLoop()) {
    Edge* const edge = loop->first();
    if (!edge || edge != loop->last()) continue;
    Edge* secondHalf = nullptr;
    if (splitEdgeInHalves(edge, geom, &secondHalf)) return nullptr;
    secondHalf->setTag(reserveTag(generator, EdgeHist(SplitEdge, edge->getTag(), 1, -1)));
  }
  return copy;
}

// Beside a pole the sides may run off the offset face, so that edges no longer meet. A face that isn't valid itself has no
// better slab.
static bool isSpoilt(Geometry const& slab, Face const& face) {
  return !isSoundSolid(slab) && isSoundFace(face, slab.getTessEpsCntrl());
}

Err thickenFace(Face const& face, Geometry& geom, double bottomDist, double topDist, Face** outFaces,
                SurfaceOffsetOptions const* offsetOptions, SurfaceMakerType surfaceMakerType,
                FaceHistType bottomHistType, FaceHistType topHistType, EdgeMap* edgeMap, bool useFaceTagInHistories) {
  if (!(topDist - bottomDist >= DOUBLE_EPS) || bottomHistType == topHistType) return ERR_BAD_ARGUMENTS;
  if (outFaces) outFaces[0] = outFaces[1] = nullptr;
  if (!face.getFirstLoop()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Cannot thicken face.");

  GeomGenerator* const generator = geom.getCurGeomGenerator();  // without one no face can be copied
  if (generator && hasClosedEdge(face)) {
    Geometry halvedGeom(geom);
    EdgeMap halves, topEdges;
    Face const* const halved = copyWithHalvedEdges(face, *generator, &halvedGeom, &halves);
    if (!halved) return ERR_FAILURE;
    if (Err const err = thickenFace(*halved, geom, bottomDist, topDist, outFaces, offsetOptions, surfaceMakerType,
                                    bottomHistType, topHistType, &topEdges, useFaceTagInHistories)) {
      return err;
    }
    for (auto const& [source, half] : halves) {
      if (edgeMap && !source->isLoop()) (*edgeMap)[source] = topEdges[half];
    }
    return ERR_SUCCESS;
  }

  // The owners delete what a failure leaves behind.
  GeometryOwner const slabGeom(new Geometry(geom), generator);
  GeometryOwner const topGeom(new Geometry(geom), generator);
  int const faceKey = useFaceTagInHistories ? face.getTag() : -1;
  Slab slab{slabGeom, {nullptr, nullptr}};
  EdgeMap copies[2];
  if (Err const err = makeCap(face, slabGeom, FaceHist(bottomHistType, face.getTag(), -1), faceKey, -1, bottomDist,
                              offsetOptions, "Bottom offset failed.", &copies[0], &slab.m_pCaps[0])) {
    return err;
  }
  if (Err const err = makeCap(face, topGeom, FaceHist(topHistType, slab.m_pCaps[0]->getTag(), -1), 0, faceKey, topDist,
                              offsetOptions, "Top offset failed.", &copies[1], &slab.m_pCaps[1])) {
    return err;
  }
  slabGeom->flipOrientation();  // the bottom face alone
  slabGeom->transferContent(topGeom);

  SideFaceMaker const sides(face, slab, surfaceMakerType, bottomDist, topDist, faceKey);
  Arr<SlabEdge> edges;
  for (EdgeLoop const* loop = face.getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (Err const err = findCopies(loop, copies, &edges)) return err;
    if (edges.empty()) continue;
    for (SlabEdge& edge : edges) {
      if (Err const err = sides.makeSideFace(edge)) return err;
    }
    if (Err const err = slab.joinSideFaces(edges, geom.getTessEpsCntrl())) return err;
  }
  for (int row : {1, 0}) slab.m_pCaps[row]->updateEnvelope(/*updateLoops=*/true);
  if (isSpoilt(*slabGeom, face)) return A_FAIL(ERR_FAILURE, 5, "Cannot thicken face.");

  if (outFaces) std::copy_n(slab.m_pCaps, 2, outFaces);
  if (edgeMap) {
    for (auto const& [source, copy] : copies[1]) {
      if (!source->isLoop()) (*edgeMap)[source] = copy;
    }
  }
  resetGraphicsAndHideTangentEdges(slabGeom, TENTH_DEGREE);
  geom.transferContent(slabGeom);
  return ERR_SUCCESS;
}
