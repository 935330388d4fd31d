/*
 * Clips the regions of a face by turning them into ordinary faces of the geometry for a while.
 * Each region is broken up into separate contours, each contour is split by the splitter, and what
 * is to stay goes back to the face as a new region. The tag is the thread through all this: pieces
 * carry the tag of their region, hand it on to the new region, and are merged by it at the end.
 */
#include "intersection/faceSplitting/SplitFaceRegionsWithGeom.h"

#include <algorithm>
#include <vector>

#include "basalt/diagnostics/Reports.h"
#include "faceops/regions/SplitDisjointContours.h"
#include "intersection/edgeEditing/SplitEdges.h"
#include "intersection/faceSplitting/SplitFacesWithGeom.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "splitFaceRegionsWithGeom";

bool BoundedSpaceAuxClassifier::faceIsInside(Face const* pFace) const {
  XYZ centre;
  // A face whose centre can't be evaluated counts as outside.
  return !pFace->evaluateAtCenterOfEnvelope(centre) && m_boundedSpace.pointInsideBoundedSpace(centre);
}

namespace {

class RegionClipper {
 public:
  RegionClipper(Face* face, Geometry* geom, Geometry const* splitter, AuxClassifier const* classifier)
      : m_face(face),
        m_geom(geom),
        m_splitter(splitter),
        m_classifier(classifier),
        m_numOldFaces(geom->m_faces.size()) {}

  // The first piece that fails ends the whole clipping, and giveUp then takes back the regions
  // made from earlier pieces too.
  Err clip() {
    takeRegions();
    separateContours();
    for (Face* piece : m_pieces) {
      if (clipPiece(piece)) {
        A_WARN(5, "Failed to split face regions with section box");
        giveUp(piece);
        return ERR_FAILURE;
      }
    }
    return joinPieces();
  }

 private:
  // The geometry owns them from now on.
  void takeRegions() {
    OwnerArr<GFace> regions;
    m_face->relinquishFaceRegions(&regions);
    for (int i = 0; i < regions.size(); ++i) {
      auto* const region = dynamic_cast<Face*>(regions[i]);
      // Whatever is not a Face stays in the local array and is destroyed with it.
      if (!region) continue;
      regions.release(i);
      m_geom->acquireFace(region);
      m_pieces.push_back(region);
    }
    // New tags follow the order in which the regions are split.
    std::stable_sort(m_pieces.begin(), m_pieces.end(),
                     [](Face const* a, Face const* b) { return a->getTag() < b->getTag(); });
  }

  // The pieces have the tag of their region, by which they are joined again.
  void separateContours() {
    std::vector<Face*> const regions = std::move(m_pieces);
    m_pieces.clear();
    for (Face* region : regions) {
      Arr<Face*> pieces;
      (void)splitDisjointContoursIntoSeparateFaces(region, m_geom, /*keepFirstOnFace=*/true, /*addToGeometry=*/true,
                                                   /*split=*/nullptr, &pieces);
      m_pieces.push_back(region);
      for (Face* piece : pieces) {
        takeOverTag(*m_geom, piece, region->getTag());
        m_pieces.push_back(piece);
      }
    }
  }

  // The set holds just this piece, so otherParts can only be asked for what was cut off from it.
  // Success doesn't mean that a region was made: a piece that is dropped also returns ERR_SUCCESS.
  Err clipPiece(Face* piece) {
    crs::Set<Face*> const faceToSplit = {piece};
    crs::Set<Face*> facesInFront;
    crs::Map<Face*, Face*> otherParts;
    Err const err = splitFacesWithGeom(m_geom, m_splitter, &faceToSplit, &otherParts, /*copyTagOnEdgeSplit=*/true,
                                       /*mergeBySide=*/true, /*splitSelfTouchingLoops=*/false, &facesInFront);
    if (err == ERR_NOT_APPLICABLE) {
      if (m_classifier && m_classifier->faceIsInside(piece)) return moveToRegions(piece);
      m_geom->removeFace(piece, /*makeInactive=*/true);
      return ERR_SUCCESS;
    }
    if (err) return err;
    auto const otherPart = otherParts.find(piece);
    if (otherPart == otherParts.end()) return ERR_SUCCESS;
    // The part to keep has to be in the piece itself. If the piece came out as the part in front,
    // the two exchange their loops first, so that the face removed next is the front part in
    // either case.
    if (facesInFront.count(piece) && piece->swapEdgeLoops(otherPart->second)) return ERR_FAILURE;
    m_geom->removeFace(otherPart->second, /*makeInactive=*/false);
    return piece->getFirstLoop() ? moveToRegions(piece) : ERR_SUCCESS;
  }

  // A copy becomes the region; the face itself stays with the geometry.
  Err moveToRegions(Face* piece) {
    Owner<Face> region(
        piece->copy(/*hist=*/nullptr, /*geom=*/nullptr, /*copyEnvelope=*/false, /*geomTakesFace=*/false));
    if (!region) return ERR_FAILURE;
    if (Err const err = piece->remapAllLoops(region.get(), /*updateEnvelopes=*/true, /*keepEdgePnts=*/true)) return err;
    // Its loops are now in the copy, so the old face is only an empty shell. It gives up the tag
    // as well, which leaves the new region as the one that carries it.
    piece->setInactive();
    region->setTag(piece->getTag());
    piece->setTag(-1);
    m_newRegions.push_back(region.get());
    m_face->acquireOneFaceRegion(region.release());
    return ERR_SUCCESS;
  }

  // Relies on m_numOldFaces: the faces from that index on were added to the geometry by this
  // clipper. They are removed from the back, so that a removal can't shift those still to be
  // visited.
  void giveUp(Face* failedPiece) {
    m_geom->removeFace(failedPiece, /*makeInactive=*/false);
    for (Face* region : m_newRegions)
      m_geom->removeFace(region, /*makeInactive=*/false, /*swappedEdges=*/nullptr, m_face);
    for (int i = m_geom->m_faces.size() - 1; i >= m_numOldFaces; --i)
      m_geom->removeFace(static_cast<Face*>(m_geom->m_faces[i]), /*makeInactive=*/true);
  }

  // What was one region becomes one again.
  Err joinPieces() {
    // With regions tagged 4, 7 and 4, the first takes the loops of the third, whose tag becomes
    // -1. The test for -1 then keeps regions that were merged already from being matched with each
    // other.
    for (size_t i = 0; i < m_newRegions.size(); ++i) {
      Face* const region = m_newRegions[i];
      for (size_t k = i + 1; k < m_newRegions.size(); ++k) {
        Face* const other = m_newRegions[k];
        if (region->getTag() == -1 || !region->isActive() || !other->isActive() || other->getTag() != region->getTag())
          continue;
        if (Err const err = other->remapAllLoops(region, /*updateEnvelopes=*/true, /*keepEdgePnts=*/true)) return err;
        if (!other->getFirstLoop()) other->setInactive();
        other->setTag(-1);
      }
    }
    return ERR_SUCCESS;
  }

  Face* const m_face;
  Geometry* const m_geom;
  Geometry const* const m_splitter;
  AuxClassifier const* const m_classifier;
  // Counted in the constructor, before takeRegions adds anything.
  int const m_numOldFaces;
  std::vector<Face*> m_pieces, m_newRegions;
};

}

Err splitFaceRegionsWithGeom(Face* pFace, Geometry* pGeom, Geometry const* pGeomSplitter,
                             AuxClassifier const* pClassifier) {
  if (!pFace || !pGeom || !pGeomSplitter) return ERR_BAD_ARGUMENTS;
  return RegionClipper(pFace, pGeom, pGeomSplitter, pClassifier).clip();
}
