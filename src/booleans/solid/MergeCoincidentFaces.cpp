// Faces of the two operands that lie on one surface and touch become one face.
#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/AbsorbedTags.h"
#include "booleans/solid/BooleanController.h"
#include "booleans/solid/FlushFaces.h"
#include "faceops/queries/FaceCoincidence.h"
#include "faceops/queries/MergeCheckOptions.h"
#include "geomops/sewing/MergeFaces.h"
#include "intersection/edgeEditing/MergeEdges.h"
#include "topology/SortByTag.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "BooleanController";

namespace {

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

// Who takes in whom. A face of operand 1 goes into the first face of operand 0 that it touches. Where it touches others too,
// they belong together, and the first of them all stays.
class Absorbers {
 public:
  Absorbers(Arr<Face*> const& geom0Faces) {
    for (int i = 0; i < geom0Faces.size(); ++i) m_places[geom0Faces[i]] = i;
  }

  void addContact(Face* first, Face* second) {
    auto const [absorber, isNew] = m_absorbers.emplace(second, first);
    if (isNew) return;
    Face *stays = findLast(first), *goes = findLast(absorber->second);
    if (m_places[goes] < m_places[stays]) std::swap(stays, goes);
    if (goes != stays) m_absorbers[goes] = stays;
  }

  // Null for a face that stays. An absorber may have gone itself by now: then it is the one that took it in.
  Face* findLiving(Face* face) const {
    auto absorber = m_absorbers.find(face);
    while (absorber != m_absorbers.end() && !absorber->second->isActive())
      absorber = m_absorbers.find(absorber->second);
    return absorber == m_absorbers.end() ? nullptr : absorber->second;
  }

 private:
  Face* findLast(Face* face) const {
    for (auto absorber = m_absorbers.find(face); absorber != m_absorbers.end(); absorber = m_absorbers.find(face))
      face = absorber->second;
    return face;
  }

  crs::Map<Face*, Face*> m_absorbers;
  crs::Map<Face const*, int> m_places;  // in the list of the first operand's faces
};

bool canBeMergedAsFlush(Face const* first, Face const* second, double tol) {
  bool lookTheSameWay;
  return areFacesNearlyFlush(first, second, tol, &lookTheSameWay) && lookTheSameWay &&
         fitsIntoPlaneOf(second, first, tol);
}

Absorbers findAbsorbers(Arr<Face*> const& geom0Faces, Arr<Face*> const& geom1Faces, TessEpsCntrl const* tols,
                        MergeCheckOptions const& options, bool joinsFlushFaces) {
  crs::Map<Face const*, int> places;
  crs::Set<Face const*> neighbours;
  for (int i = 0; i < geom1Faces.size(); ++i) {
    places[geom1Faces[i]] = i;
    if (!geom1Faces[i]->isActive()) continue;
    for (ConstEdgeLoopIter it(geom1Faces[i]); !it.isDone(); it.increment())
      neighbours.insert(it.data()->getOtherFace(geom1Faces[i]));
  }
  Arr<Face*> candidates;
  for (Face* face : geom0Faces)
    if (face->isActive() && neighbours.count(face)) candidates.append(face);

  Absorbers absorbers(candidates);
  for (Face* first : candidates) {
    for (int place : findNeighbours(first, places)) {
      Face* const second = geom1Faces[place];
      if (shouldMergeFaces(first, second, tols, &options) ||
          (joinsFlushFaces && canBeMergedAsFlush(first, second, tols->getVertexEps())))
        absorbers.addContact(first, second);
    }
  }
  return absorbers;
}

struct Chord {
  Edge const* edge;
  XYZ ends[2], middle;
};

Err findChords(Face const* face, Arr<Chord>* chords) {
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Chord chord;
    chord.edge = it.data();
    for (int end : {0, 1})
      if (chord.edge->evalxyz(end, chord.ends[end], nullptr, nullptr)) return ERR_FAILURE;
    chord.middle = (chord.ends[0] + chord.ends[1]) * 0.5;
    chords->append(chord);
  }
  std::sort(chords->begin(), chords->end(), [](Chord const& a, Chord const& b) { return a.middle[0] < b.middle[0]; });
  return ERR_SUCCESS;
}

}

// Faces on both sides of a line along which the result touches itself would become one face with two edges there.
Err BooleanController::refuseSlitsInMergedFace(Face const* face) {
  double const tol = m_pTessEpsCntrl->getVertexEps();
  Arr<Chord> chords;
  if (findChords(face, &chords)) return ERR_FAILURE;
  for (int i = 0; i < chords.size(); ++i)
    for (int j = i - 1; j >= 0 && chords[i].middle[0] - chords[j].middle[0] <= tol; --j) {
      Chord const &a = chords[i], &b = chords[j];
      bool const haveSameEnds = vecDist(a.middle, b.middle) <= tol &&
                                std::min(vecDist(a.ends[0], b.ends[0]), vecDist(a.ends[0], b.ends[1])) <= tol;
      if (a.edge == b.edge || !haveSameEnds) continue;
      bool runTogether = a.edge->numPnts() == 2 && b.edge->numPnts() == 2;
      if (!runTogether && checkEdgeCoincidence(a.edge, b.edge, &runTogether)) return ERR_FAILURE;
      if (runTogether) return A_FAIL(ERR_FAILURE, 5, "The result would touch itself along an edge inside a face.");
    }
  return ERR_SUCCESS;
}

Err BooleanController::mergeCoincidentFacesAndEdges(crs::Map<int, AbsorbedTags>* absorbedTags) {
  MergeCheckOptions options;
  options.m_mode = m_mergeNonPlanarFaces ? 1 : 0;
  Absorbers const absorbers = findAbsorbers(m_geom0Faces, m_geom1Faces, m_pTessEpsCntrl, options, m_joinsFlushFaces);

  // The second operand's faces go first, and the edges of what they went into are merged first. Some faces of the first
  // operand only touch when others between them have gone.
  Arr<Face*> grown;
  for (auto const* faces : {&m_geom1Faces, &m_geom0Faces}) {
    int const firstGrown = grown.size();
    for (bool isChanging = true; isChanging;) {
      isChanging = false;
      for (Face* face : *faces) {
        Face* const absorber = face->isActive() ? absorbers.findLiving(face) : nullptr;
        if (!absorber) continue;
        // The absorber may have another plane than the face for which this one was listed.
        bool const isOnOtherSurface = !facesAreCoincident(absorber, face, nullptr, nullptr, nullptr, m_pTessEpsCntrl);
        if (isOnOtherSurface && !fitsIntoPlaneOf(face, absorber, m_pTessEpsCntrl->getVertexEps())) continue;
        for (Face const* merging : {absorber, face})  // they lose their loops and get new ones
          for (EdgeLoop const* loop = merging->getFirstLoop(); loop; loop = loop->nextLoop()) m_farLoops.erase(loop);
        if (mergeFaces(absorber, face, /*mergeWithoutSharedEdges=*/false, /*pRemovedEdgeTags=*/nullptr,
                       /*skipCoincidenceTest=*/isOnOtherSurface, m_pTessEpsCntrl))
          return ERR_TOPOLOGY;
        if (face->isActive()) continue;
        isChanging = true;
        if (std::find(grown.begin() + firstGrown, grown.end(), absorber) == grown.end()) grown.append(absorber);
        if (absorbedTags) (*absorbedTags)[absorber->getTag()].getTags().append(face->getTag());
      }
    }
    sortByTag(grown.begin() + firstGrown, grown.end());
  }
  Arr<Face*> merged;
  for (Face* face : grown)
    if (face->isActive()) merged.append(face);
  if (checkNewLoops()) return ERR_TOPOLOGY;
  for (Face* face : merged)
    if (refuseSlitsInMergedFace(face)) return ERR_TOPOLOGY;
  return mergeTopologicallyEquivalentEdgesOfFaces(m_pGeom0, merged) ? ERR_TOPOLOGY : ERR_SUCCESS;
}
