// Faces of the two operands that lie on one surface and touch become one face.
#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/PointSets.h"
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
    for (Face const* face : {first, second})
      if (m_known.insert(face).second) m_members.append(face);
    auto const [absorber, isNew] = m_absorbers.emplace(second, first);
    if (isNew) return;
    Face *stays = findLast(first), *goes = findLast(absorber->second);
    if (m_places[goes] < m_places[stays]) std::swap(stays, goes);
    if (goes != stays) m_absorbers[goes] = stays;
  }

  Arr<Face const*> const& getMembers() const { return m_members; }
  bool belongTogether(Face* first, Face* second) const { return findLast(first) == findLast(second); }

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
  Arr<Face const*> m_members;  // those that take in others or go themselves
  crs::Set<Face const*> m_known;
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

using EdgePair = std::pair<Edge const*, Edge const*>;

struct Chord {
  Edge const* edge;
  XYZ ends[2], middle;
};

Err addChords(Face const* face, Arr<Chord>* chords) {
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Chord chord;
    chord.edge = it.data();
    for (int end : {0, 1})
      if (chord.edge->evalxyz(end, chord.ends[end], nullptr, nullptr)) return ERR_FAILURE;
    chord.middle = (chord.ends[0] + chord.ends[1]) * 0.5;
    chords->append(chord);
  }
  return ERR_SUCCESS;
}

template <class Bounds>
bool hasPair(Arr<EdgePair> const& pairs, Bounds bounds) {
  return std::any_of(pairs.begin(), pairs.end(),
                     [&](EdgePair const& pair) { return bounds(pair.first) && bounds(pair.second); });
}

// Whether one face in place of the two would have both edges of a pair. An edge between faces that belong together goes.
bool wouldBeSlit(Face const* first, Face const* second, Absorbers const& absorbers, Arr<EdgePair> const& pairs) {
  return hasPair(pairs, [&](Edge const* edge) {
    return (edge->getSide(first) >= 0 || edge->getSide(second) >= 0) &&
           !absorbers.belongTogether(edge->getFace(0), edge->getFace(1));
  });
}

// Whether the merged face has both edges of a pair.
bool isSlit(Face const* face, Arr<EdgePair> const& pairs) {
  return hasPair(pairs, [&](Edge const* edge) { return edge->isActive() && edge->getSide(face) >= 0; });
}

}

Err BooleanController::findEdgesThatRunTogether(Arr<Face const*> const& faces, Arr<EdgePair>* pairs) {
  double const tol = m_pTessEpsCntrl->getVertexEps();
  Arr<Chord> chords;
  for (Face const* face : faces)
    if (addChords(face, &chords)) return ERR_FAILURE;
  // Of two that part by a trace at one end, the order tells which is asked for its start.
  std::sort(chords.begin(), chords.end(), [](Chord const& a, Chord const& b) { return a.middle[0] < b.middle[0]; });
  Arr<XYZ> middles;
  for (Chord const& chord : chords) middles.append(chord.middle);
  Arr<Arr<int>> groups;
  if (findDuplicate3DPoints(middles, &groups, tol)) return ERR_FAILURE;
  for (Arr<int> const& group : groups)
    for (int i = 0; i < group.size(); ++i)
      for (int j = 0; j < i; ++j) {
        Chord const &a = chords[group[i]], &b = chords[group[j]];
        bool const haveSameEnds = vecDist(a.middle, b.middle) <= tol &&
                                  std::min(vecDist(a.ends[0], b.ends[0]), vecDist(a.ends[0], b.ends[1])) <= tol;
        if (a.edge == b.edge || !haveSameEnds) continue;
        bool runTogether = a.edge->numPnts() == 2 && b.edge->numPnts() == 2;
        if (!runTogether && checkEdgeCoincidence(a.edge, b.edge, &runTogether)) return ERR_FAILURE;
        if (runTogether) pairs->append({a.edge, b.edge});
      }
  return ERR_SUCCESS;
}

Err BooleanController::mergeCoincidentFacesAndEdges(crs::Map<int, AbsorbedTags>* absorbedTags) {
  MergeCheckOptions options;
  options.m_mode = m_mergeNonPlanarFaces ? 1 : 0;
  Absorbers const absorbers = findAbsorbers(m_geom0Faces, m_geom1Faces, m_pTessEpsCntrl, options, m_joinsFlushFaces);
  Arr<EdgePair> pairs;
  if (findEdgesThatRunTogether(absorbers.getMembers(), &pairs)) return ERR_TOPOLOGY;
  // The first of several tries is refused instead: another may do with one face.
  bool const mayStayTwo = !m_corners.areFound || m_corners.areTaken;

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
        if (mayStayTwo && wouldBeSlit(absorber, face, absorbers, pairs)) continue;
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
  for (Face const* face : merged)
    if (isSlit(face, pairs))
      return A_FAIL(ERR_TOPOLOGY, 5, "The result would touch itself along an edge inside a face.");
  return mergeTopologicallyEquivalentEdgesOfFaces(m_pGeom0, merged) ? ERR_TOPOLOGY : ERR_SUCCESS;
}
