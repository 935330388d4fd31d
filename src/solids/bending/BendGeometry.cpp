// The images of bodies under a bending map.
#include <optional>

#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "history/GeomHistComputer.h"
#include "history/HistTypes.h"
#include "pictor/nodes/GNodeAttributeCopier.h"
#include "solids/bending/BentEdgePnts.h"
#include "solids/bending/GeometryBender.h"
#include "surfaces/Surface.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "GeometryBending";

namespace {

// One bending of one body into an empty geometry. First all faces are made, then loop by loop their edges, each of them once.
class BentGeometryMaker {
 public:
  BentGeometryMaker(GeometryBender const& bender, Geometry* bentGeom, GeomHistComputer const* histComputer,
                    GNodeAttributeSetter const* attrSetter)
      : m_bender(bender),
        m_bentGeom(bentGeom),
        m_histComputer(histComputer),
        m_attrSetter(attrSetter),
        m_duplicateTags(histComputer && histComputer->getDuplicateTags()) {}

  // Two passes are needed because an edge is made with both its bent faces, and one of them may
  // come later in the iteration than the face whose loop is being followed. The first error stops
  // the work and leaves the target partly filled; bendGeometry then empties it.
  Err bend(Geometry const& source) {
    for (ConstActiveFaceIter it(&source); !it.isDone(); it.increment()) {
      if (Err const err = bendFace(it.data())) return err;
    }
    for (ConstActiveFaceIter it(&source); !it.isDone(); it.increment()) {
      if (Err const err = bendLoops(it.data())) return err;
    }
    return ERR_SUCCESS;
  }

 private:
  Err bendFace(Face const* face) {
    if (!face) return A_FAIL(ERR_FAILURE, 5, "Null face.");
    if (!face->getSurface()) return A_FAIL(ERR_FAILURE, 5, "Null surface.");
    Owner<Surface> bentSurf;
    bool isFlipped = false;
    if (Err const err = m_bender.bendSurface(face->getSurface(), bentSurf, /*keepPlanesIfPossible=*/false, &isFlipped))
      return err;
    std::optional<FaceHist> const hist =
        makeHist(GHT_FACE, face->getTag(), FaceHist(BentFace, face->getTag(), -1),
                 "BentFaceHistGenerator::generateHistory failed; resorting to default history.");
    // The face gets the surface by release(), so bentSurf is empty afterwards. The two flips
    // cancel each other: a flipped source normal on a surface that bending flipped as well gives
    // true != true, an unflipped face.
    Face* const bentFace =
        new Face(hist ? &*hist : nullptr, bentSurf.release(), m_bentGeom, face->isNormalFlipped() != isFlipped);
    if (m_duplicateTags) bentFace->setTag(face->getTag());
    // From here on bendLoops and bendEdge can find the bent face by its source.
    m_origToBentFaceMap[face] = bentFace;
    return ERR_SUCCESS;
  }

  Err bendLoops(Face const* face) {
    Face* const bentFace = findBentFace(face);
    if (!bentFace) return ERR_FAILURE;
    EdgeLoop* bentLoop = nullptr;
    for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
      bentLoop = bentFace->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false, /*nearEnd=*/bentLoop);
      ConstEdgeLoopIter it;
      for (loop->initIter(&it); !it.isDone(); it.increment()) {
        Edge* bentEdge = nullptr;
        if (Err const err = bendEdge(it.data(), &bentEdge)) return err;
        bentLoop->append(bentEdge, /*updateEnvelopes=*/false);
      }
    }
    // Loops and edges were added without updating envelopes, so they are brought up to date here
    // in one go, after the last edge is in place.
    bentFace->updateEnvelope(/*updateLoops=*/true);
    if (m_attrSetter && m_attrSetter->setFaceAttributes(bentFace, face)) warnOfAttributes();
    return ERR_SUCCESS;
  }

  // An edge between two faces is met twice and made once.
  Err bendEdge(Edge const* edge, Edge** bentEdge) {
    // The loop on the other side finds the edge here and appends the same Edge object, which keeps
    // the two bent faces joined. A second edge would leave them apart.
    if (auto const known = m_origToBentEdgeMap.find(edge); known != m_origToBentEdgeMap.end()) {
      *bentEdge = known->second;
      return ERR_SUCCESS;
    }
    Face* bentFaces[2] = {nullptr, nullptr};
    for (int side : {0, 1}) {
      Face const* const face = edge->getFace(side);
      // A side without an active face stays null: the first pass made no bent face for it. An
      // active face that is missing from the map is an error instead.
      if (!face || !face->isActive()) continue;
      bentFaces[side] = findBentFace(face);
      if (!bentFaces[side]) return ERR_FAILURE;
    }
    std::optional<EdgeHist> const hist =
        makeHist(GHT_EDGE, edge->getTag(), EdgeHist(BentEdge, edge->getTag(), -1, -1),
                 "BentEdgeHistGenerator::generateHistory failed; resorting to default history.");
    *bentEdge = new Edge(m_bentGeom, hist ? &*hist : nullptr, bentFaces[0], bentFaces[1], edge->isFlipped(),
                         /*is3DArc=*/false);
    if (m_attrSetter && m_attrSetter->setEdgeAttributes(*bentEdge, edge)) warnOfAttributes();
    if (m_duplicateTags) (*bentEdge)->setTag(edge->getTag());
    m_origToBentEdgeMap[edge] = *bentEdge;
    // The points come last, when the edge already has its faces. An error of any kind becomes
    // ERR_FAILURE here, whereas bendFace hands on the error of bendSurface unchanged.
    return setBentEdgePnts(&m_bender, edge, *bentEdge) ? ERR_FAILURE : ERR_SUCCESS;
  }

  Face* findBentFace(Face const* face) const {
    auto const found = m_origToBentFaceMap.find(face);
    if (found == m_origToBentFaceMap.end()) return A_FAIL(nullptr, 5, "Face not found in origToBentFaceMap.");
    return found->second;
  }

  // Empty: the new element shall have no history.
  template <class Hist>
  std::optional<Hist> makeHist(GeomHistType type, int sourceTag, Hist const& defaultHist, char const* failure) const {
    // The order decides. Duplicated tags already tie the new element to its source, so no history
    // is made. Without a computer the default serves. With one, its keys are used, unless it
    // reports ERR_NOT_APPLICABLE, which means no history rather than a failure.
    if (m_duplicateTags) return std::nullopt;
    if (!m_histComputer) return defaultHist;
    Arr<int> keys;
    Err const err = m_histComputer->computeKeys(type, sourceTag, &keys);
    if (err == ERR_NOT_APPLICABLE) return std::nullopt;
    // Other errors are reported but don't stop the bending; the element gets the default history.
    if (err) return A_FAIL(defaultHist, 5, "%s", failure);
    Hist hist;
    hist.assign(keys);
    return hist;
  }

  static void warnOfAttributes() {
    A_WARN(8, "setFaceAttributes failed in GeometryBender; proceeding with geometry creation.");
  }

  // The maker owns none of the objects it points or refers to. They must outlive it, which is
  // easily met, as it lives for a single call of bendGeometryInternal.
  GeometryBender const& m_bender;
  Geometry* m_bentGeom;
  GeomHistComputer const* m_histComputer;
  GNodeAttributeSetter const* m_attrSetter;
  // Needs a history computer that asks for it. New faces and edges then take the tags of their
  // sources.
  bool m_duplicateTags;
  // Filled by the first pass and only read in the second.
  crs::Map<Face const*, Face*> m_origToBentFaceMap;
  crs::Map<Edge const*, Edge*> m_origToBentEdgeMap;
};

}

// The holder must come with a geometry, since this fills it and creates none; a null holder is
// refused as a bad argument. After an error the target is empty, not half built.
Err GeometryBender::bendGeometry(Geometry const* geom, Owner<Geometry>& bentGeom, GeomHistComputer const* histComputer,
                                 GNodeAttributeSetter const* attrSetter) const {
  Err const err = bendGeometryInternal(geom, bentGeom, histComputer, attrSetter);
  // A holder that has the source itself was refused, and the source must not suffer.
  if (err && bentGeom && bentGeom.get() != geom) bentGeom->removeAll();
  return err;
}

Err GeometryBender::bendGeometryInternal(Geometry const* srcGeom, Owner<Geometry>& bentGeom,
                                         GeomHistComputer const* histComputer,
                                         GNodeAttributeSetter const* attrSetter) const {
  // Old content goes before the arguments are checked, so even a refused call leaves the target
  // empty. The comparison with the source has to be made already here, or removeAll() would wipe
  // the body that is to be bent.
  if (bentGeom && bentGeom.get() != srcGeom) bentGeom->removeAll();
  if (!constructedOk() || !srcGeom || !bentGeom || bentGeom.get() == srcGeom)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for GeometryBender::bendGeometryInternal.");
  return BentGeometryMaker(*this, bentGeom.get(), histComputer, attrSetter).bend(*srcGeom);
}
