// Faces of the two operands that lie on one surface and touch become one face.
#include <algorithm>

#include "booleans/solid/AbsorbedTags.h"
#include "booleans/solid/BooleanController.h"
#include "faceops/queries/MergeCheckOptions.h"
#include "geomops/sewing/MergeFaces.h"
#include "intersection/edgeEditing/MergeEdges.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// Each face that is to go, with the one that takes it in. That one may go itself later.
using Absorbers = crs::Map<Face*, Face*>;

// The places, in the list of the second operand's faces, of those that share an edge with the face. Ascending.
Arr<int> findNeighbours(Face const* face, crs::Map<Face const*, int> const& places) {
  crs::Set<int> found;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    auto const place = places.find(it.data()->getOtherFace(face));
    if (place != places.end()) found.insert(place->second);
  }
  Arr<int> neighbours;
  for (int place : found) neighbours.append(place);
  return neighbours;
}

// The first face of operand 0 that a face of operand 1 touches takes it in. A later one goes, by way of that face, into the
// first one too.
Absorbers findAbsorbers(Arr<Face*> const& geom0Faces, Arr<Face*> const& geom1Faces, TessEpsCntrl const* tols,
                        MergeCheckOptions const& options) {
  crs::Map<Face const*, int> places;
  for (int i = 0; i < geom1Faces.size(); ++i) places[geom1Faces[i]] = i;
  Absorbers absorbers;
  for (Face* first : geom0Faces) {
    if (!first->isActive()) continue;
    for (int place : findNeighbours(first, places)) {
      Face* const second = geom1Faces[place];
      if (!shouldMergeFaces(first, second, tols, &options)) continue;
      auto const [absorber, isNew] = absorbers.emplace(second, first);
      if (isNew) continue;
      absorbers[first] = absorber->second;
      break;
    }
  }
  return absorbers;
}

// Chains end: a face of operand 0 only goes into one that stands before it.
Face* findLivingAbsorber(Absorbers const& absorbers, Face* face) {
  Face* absorber = absorbers.at(face);
  while (!absorber->isActive()) absorber = absorbers.at(absorber);
  return absorber;
}

}

Err BooleanController::mergeCoincidentFacesAndEdges(crs::Map<int, AbsorbedTags>* absorbedTags) {
  MergeCheckOptions options;
  options.m_mode = m_mergeNonPlanarFaces ? 1 : 0;
  Absorbers const absorbers = findAbsorbers(m_geom0Faces, m_geom1Faces, m_pTessEpsCntrl, options);

  // The second operand's faces go first, and the edges of what they went into are merged first.
  Arr<Face*> grown;
  for (auto const* faces : {&m_geom1Faces, &m_geom0Faces}) {
    int const firstGrown = grown.size();
    for (Face* face : *faces) {
      if (!face->isActive() || !absorbers.count(face)) continue;
      Face* const absorber = findLivingAbsorber(absorbers, face);
      if (mergeFaces(absorber, face, /*mergeWithoutSharedEdges=*/false, /*pRemovedEdgeTags=*/nullptr,
                     /*skipCoincidenceTest=*/false, m_pTessEpsCntrl))
        return ERR_TOPOLOGY;
      if (face->isActive()) continue;
      if (std::find(grown.begin() + firstGrown, grown.end(), absorber) == grown.end()) grown.append(absorber);
      if (absorbedTags) (*absorbedTags)[absorber->getTag()].getTags().append(face->getTag());
    }
    std::stable_sort(grown.begin() + firstGrown, grown.end(),
                     [](Face* a, Face* b) { return a->getTag() < b->getTag(); });
  }
  for (Face* face : grown)
    if (face->isActive() && mergeTopologicallyEquivalentEdgesOfFace(m_pGeom0, face)) return ERR_TOPOLOGY;
  return ERR_SUCCESS;
}
