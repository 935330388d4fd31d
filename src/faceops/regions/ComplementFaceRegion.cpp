#include "faceops/regions/ComplementFaceRegion.h"

#include <algorithm>
#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "faceops/regions/FaceRegionsCreationHelper.h"
#include "history/HistTypes.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceRegionUtil";

namespace {

class ComplementFaceRegionCreationHelper : public FaceRegionsCreationHelper {
 public:
  ComplementFaceRegionCreationHelper(Geometry* geometry, Face* face)
      : FaceRegionsCreationHelper(/*curves=*/nullptr, geometry, face, /*boundingFace=*/nullptr) {
    m_asFaceRegions = true;
    m_isValid = geometry && face && face->getSurface();
    if (!m_isValid) A_WARN(5, "Invalid input");
  }

  Err addExistingFaceRegionEdges();
  Err createComplementFace(Owner<Face>& complement);

 private:
  Err addComplementLoops(Face* newFace);
  Err isComplementLoop(Arr<FaceRegionNode*> const& loopNodes, bool* isComplement) const;
  bool isComplementSection(Arr<FaceRegionNode*> const& loopNodes, FaceRegionSection const& section) const;
  Err createEdge(Arr<FaceRegionNode*> const& loopNodes, int startIdx, int endIdx, Edge const* sourceEdge, Face* newFace,
                 Edge** out) override;
  Edge* findRegionEdgeToShare(Edge const* sourceEdge, double const (&params)[2]) const;
  void discard(Owner<Face>& newFace) const;
};

}

Err createComplementFaceRegion(Geometry* geometry, Face* face, Owner<Face>& complement) {
  complement.reset();
  ComplementFaceRegionCreationHelper helper(geometry, face);
  if (!helper.isValid()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid Input to createComplementFaceRegion");
  if (Err const err = helper.prepareEdges()) return err;
  if (Err const err = helper.addExistingFaceRegionEdges()) return err;
  if (Err const err = helper.intersectRegionEdges()) return err;
  if (Err const err = helper.identifyFaceRegions(/*segmentRegionsOnly=*/false)) return err;
  return helper.createComplementFace(complement);
}

// The edges themselves, so that the complement can share them. One between two regions counts once.
Err ComplementFaceRegionCreationHelper::addExistingFaceRegionEdges() {
  for (GFaceRegionIter region(m_face); !region.isDone(); region.increment()) {
    if (!region.current()) return A_FAIL(ERR_FAILURE, 8, "Invalid face region");
    for (EdgeLoopIter it(region.current()); !it.isDone(); it.increment())
      if (!findRegionEdge(it.data())) addRegionEdge(it.data(), /*curveId=*/it.data()->getTag(), /*pieceIndex=*/-1);
  }
  return ERR_SUCCESS;
}

Err ComplementFaceRegionCreationHelper::createComplementFace(Owner<Face>& complement) {
  if (getRegions().empty()) return A_FAIL(ERR_SUCCESS, 5, "Empty complement region");
  Owner<Surface> surface = m_face->getSurface()->copy(/*copyEnvelope=*/false);
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Invalid copy surface");
  Owner<Face> newFace(new Face(/*hist=*/nullptr, surface.release(), /*geom=*/nullptr, /*normalFlipped=*/false));
  if (addComplementLoops(newFace.get())) {
    discard(newFace);
    return ERR_FAILURE;
  }
  if (!newFace->getFirstLoop()) return ERR_SUCCESS;
  orientLikeFace(newFace.get());
  if (GeomGenerator* const generator = m_geometry->getCurGeomGenerator())
    newFace->setTag(generator->updateForFace(newFace.get(), FaceHist(ComplementFaceRegion, m_face->getTag(), -1)));
  complement = std::move(newFace);
  return ERR_SUCCESS;
}

Err ComplementFaceRegionCreationHelper::addComplementLoops(Face* newFace) {
  for (FaceRegionFace const& region : getRegions()) {
    for (Arr<FaceRegionNode*> const& loop : region.m_loops) {
      bool isComplement = false;
      if (isComplementLoop(loop, &isComplement) || (isComplement && createRegionLoop(loop, newFace)))
        return ERR_FAILURE;
    }
  }
  return ERR_SUCCESS;
}

// Leaves no edge with a face that is gone.
void ComplementFaceRegionCreationHelper::discard(Owner<Face>& newFace) const {
  Arr<Edge*> edges;
  for (EdgeLoopIter it(newFace.get()); !it.isDone(); it.increment()) edges.append(it.data());
  for (Edge* edge : edges) {
    edge->removeFromLoop(newFace.get(), /*updateFaceEnvelope=*/false);
    edge->setFace(edge->getSide(newFace.get()), nullptr);
    if (!edge->getFace(0) && !edge->getFace(1)) m_geometry->removeEdge(edge);
  }
  newFace.reset();
}

// Which loops border on the complement

Err ComplementFaceRegionCreationHelper::isComplementLoop(Arr<FaceRegionNode*> const& loopNodes,
                                                         bool* isComplement) const {
  Arr<FaceRegionSection> sections;
  if (Err const err = findSections(loopNodes, &sections)) return err;
  *isComplement = !sections.empty() && std::all_of(sections.begin(), sections.end(), [&](FaceRegionSection const& s) {
    return isComplementSection(loopNodes, s);
  });
  return ERR_SUCCESS;
}

bool ComplementFaceRegionCreationHelper::isComplementSection(Arr<FaceRegionNode*> const& loopNodes,
                                                             FaceRegionSection const& section) const {
  Face* region = nullptr;
  Edge const* const edge = section.m_sourceEdge;
  if (!edge->isSingleSided(&region)) return false;
  double const start = loopNodes[section.m_start]->getParamOnEdge(edge);
  double const end = loopNodes[section.m_end]->getParamOnEdge(edge);
  FaceRegionEdge const& regionEdge = *findRegionEdge(edge);
  if (regionEdge.m_isBoundary) {
    // Where a region reaches the boundary, it lies inside.
    double const middle = (start + end) / 2;
    return std::none_of(regionEdge.m_coveredRanges.begin(), regionEdge.m_coveredRanges.end(),
                        [&](Interval const& range) { return range.m_lo < middle && middle < range.m_hi; });
  }
  // The loop, counter-clockwise in the parameters, has to run against the region's own one.
  bool const regionRunsWithEdge = edgeRunsWithLoop(edge, edge->getSide(region)) != isFaceAgainstParameters(m_face);
  return regionRunsWithEdge == (start > end);
}

// Edges

Edge* ComplementFaceRegionCreationHelper::findRegionEdgeToShare(Edge const* sourceEdge,
                                                                double const (&params)[2]) const {
  if (std::abs(params[1] - params[0]) <= 0.999999999)
    return A_FAIL(nullptr, 5, "Complement face region has a partial non-boundary face region edge");
  GeomGenerator* const generator = m_geometry->getCurGeomGenerator();
  Edge* const edge = generator ? dynamic_cast<Edge*>(generator->getGeomFromIdForWrite(sourceEdge->getTag())) : nullptr;
  if (!edge) A_WARN(8, "Unexpected Error in getting the Edge pointer of pCommonEdge");
  return edge;
}

Err ComplementFaceRegionCreationHelper::createEdge(Arr<FaceRegionNode*> const& loopNodes, int startIdx, int endIdx,
                                                   Edge const* sourceEdge, Face* newFace, Edge** out) {
  *out = nullptr;
  double params[2];
  Arr<UV> uvs;
  if (Err const err = computeSectionPoints(loopNodes, startIdx, endIdx, sourceEdge, params, &uvs)) return err;
  bool isBoundary = false;
  int id1 = -1, id2 = -1;
  if (Err const err = computeEdgeHistIds(sourceEdge, loopNodes[startIdx], loopNodes[endIdx], &isBoundary, &id1, &id2))
    return err;

  if (Edge* const edge = isBoundary ? nullptr : findRegionEdgeToShare(sourceEdge, params)) {
    if (edge->isSingleSided(nullptr) && edge->numPnts() == uvs.size()) {
      Arr<UV> inStoredOrder = uvs;
      if (params[1] < params[0]) std::reverse(inStoredOrder.begin(), inStoredOrder.end());
      if (attachToEdge(edge, newFace, inStoredOrder, sourceEdge->is3DArc())) {
        *out = edge;
        return ERR_SUCCESS;
      }
      A_WARN(8, "Existing face regions overlap or have a partly common edge");
    }
  }
  EdgeHist const hist(ComplementFaceRegionEdge, m_face->getTag(), id1, id2);
  *out = createNewEdge(&hist, newFace, uvs, /*isFlipped=*/false, sourceEdge->is3DArc());
  return ERR_SUCCESS;
}
