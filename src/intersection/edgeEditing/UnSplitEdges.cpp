/*
 * Undoes earlier cuts by putting the uncut edge back into its loops and removing the pieces. The
 * edge table tells for each piece the tag of the edge it came from, and chains of such cuts are
 * shortened to the first edge before any loop is touched. Then the pieces are handled in the order
 * of their tags. In strict mode an unexpected case stops the work; otherwise the entry or piece is
 * usually passed over.
 */
#include "intersection/edgeEditing/UnSplitEdges.h"

#include <algorithm>
#include <set>
#include <unordered_map>
#include <utility>

#include "basalt/diagnostics/Reports.h"
#include "history/GeomTable.h"
#include "history/HistTableIters.h"
#include "history/HistTypes.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "EdgeUtils";

namespace {

// Every function answers ERR_FAILURE when the work has to stop: after an unexpected case in strict mode.
class EdgeUnSplitter {
 public:
  EdgeUnSplitter(GeomGenerator& generator, Arr<GBRep*> const& breps, bool isStrict)
      : m_generator(generator),
        m_isStrict(isStrict),
        m_maxId(generator.getGeomTable().getMaxId()),
        m_sources(m_maxId + 1) {
    for (GBRep* brep : breps) {
      auto* const geom = dynamic_cast<Geometry*>(brep);
      if (!geom) continue;
      Arr<Edge*> edges;
      geom->getAllEdges(&edges);
      for (Edge* edge : edges) {
        m_geomOfEdge.emplace(edge, geom);
        if (edge->isActive() && generator.getGeomFromId(edge->getTag()) != edge)
          m_borrowers.insert(getTagAndFace(edge));
      }
    }
    std::fill(m_sources.begin(), m_sources.end(), -1);
  }

  Err run() {
    // Strict mode reads the whole table, so an entry of another kind counts as an error. Otherwise
    // the iterator is asked only for SplitEdge entries.
    if (m_isStrict ? readSources(EdgeTableIter(m_generator))
                   : readSources(MatchingEdgeTableIter(m_generator, EdgeHist(SplitEdge, -1, -1, -1), false))) {
      return ERR_FAILURE;
    }
    // A ring of tags is found before anything changes.
    for (int id = 0; id <= m_maxId; ++id)
      if (traceSource(id)) return ERR_FAILURE;
    for (int id = 0; id <= m_maxId; ++id)
      if (m_sources[id] >= 0 && restoreSourceOf(id)) return ERR_FAILURE;
    return ERR_SUCCESS;
  }

 private:
  static std::pair<int, GFace const*> getTagAndFace(Edge const* edge) { return {edge->getTag(), edge->m_face[0]}; }

  Err afterUnexpectedCase() const { return m_isStrict ? ERR_FAILURE : ERR_SUCCESS; }

  Err readSources(EdgeTableIterBase entries) {
    for (; !entries.isDone(); ++entries)
      if (!readSource(entries.getId(), entries.getHist()) && m_isStrict) return ERR_FAILURE;
    return ERR_SUCCESS;
  }

  bool readSource(int tag, EdgeHist const& hist) {
    if (hist.getKeys()[0] != SplitEdge) return A_FAIL(false, 5, "Not splitedge?");
    int const sourceTag = hist.getKeys()[1];
    if (sourceTag < 0) return true;
    if (sourceTag >= m_maxId) return A_FAIL(false, 8, "Unexpected: Too big origEdgeId");
    if (tag < 0 || tag > m_maxId) return A_FAIL(false, 8, "Unexpected: Invalid splitEdgeId");
    if (sourceTag == tag) return A_FAIL(false, 8, "Unexpected: Edge was split from itself?");
    m_sources[tag] = sourceTag;
    return true;
  }

  // Makes a piece refer to the edge that was cut first.
  Err traceSource(int id) {
    // If 7 was cut from 5 and 5 from 3, both get 3 as their source, so 7 no longer depends on 5,
    // which is a piece itself and can be removed. A walk with more steps than there are tags must
    // have gone round in a ring, and that fails in either mode.
    int root = id;
    for (int numSteps = 0; m_sources[root] >= 0; ++numSteps) {
      if (numSteps > m_maxId) return ERR_FAILURE;
      root = m_sources[root];
    }
    while (m_sources[id] >= 0) id = std::exchange(m_sources[id], root);
    return ERR_SUCCESS;
  }

  Err restoreSourceOf(int id) {
    auto* const piece = dynamic_cast<Edge*>(m_generator.getGeomFromIdForWrite(id));
    auto* const source = dynamic_cast<Edge*>(m_generator.getGeomFromIdForWrite(m_sources[id]));
    if (!piece || !source) return ERR_SUCCESS;
    // An inactive piece is removed if it stands in no loop and is left alone otherwise.
    if (!piece->isActive()) return piece->m_next[0] || piece->m_next[1] ? ERR_SUCCESS : removePiece(piece);
    // The pieces that took over the tag of the source can't be found. It would lie upon them.
    if (m_borrowers.contains(getTagAndFace(source))) return afterUnexpectedCase();

    Face *const face0 = piece->getFace(0), *const face1 = piece->getFace(1);
    // Both faces are checked before either loop changes, so a mismatch leaves the edges as they
    // are.
    if (source->getSide(face0) < 0 || source->getSide(face1) < 0) {
      A_WARN(8, "inconsistency due to copy??");
      return afterUnexpectedCase();
    }
    if (replaceInRing(piece, source, face0)) return ERR_FAILURE;
    bool const isSeam = face0 == face1;  // which stands in its ring once
    if (!isSeam && replaceInRing(piece, source, face1)) return ERR_FAILURE;
    return removePiece(piece);
  }

  // The source comes back beside the first of its pieces.
  Err replaceInRing(Edge* piece, Edge* source, Face* face) {
    int const side = source->getSide(face);
    if (!source->m_next[side]) {
      if (source->m_prev[side]) {
        A_WARN(5, "Edge has a previous edge in a loop, but no next one.");
        if (m_isStrict) return ERR_FAILURE;
      }
      // With x, a, b, y in the loop, piece a brings in the source before itself and then leaves,
      // which gives x, source, b, y. For b the source already has a next edge, so b only leaves.
      // The insertion comes before the removal because the piece marks the place.
      source->insertBefore(piece, face, /*updateEnvelopes=*/false);
    }
    piece->removeFromLoop(face, /*updateFaceEnvelope=*/false);
    return ERR_SUCCESS;
  }

  Err removePiece(Edge* piece) {
    auto const found = m_geomOfEdge.find(piece);
    if (found == m_geomOfEdge.end()) {
      A_WARN(8, "Inconsistent edgeMap?");
      return afterUnexpectedCase();
    }
    // Read before the erase, which makes the iterator invalid.
    Geometry* const geom = found->second;
    m_geomOfEdge.erase(found);
    geom->removeEdge(piece, &m_generator);
    return ERR_SUCCESS;
  }

  GeomGenerator& m_generator;
  bool m_isStrict;
  int m_maxId;
  Arr<int> m_sources;  // for the tag of each piece that of the edge it was cut from, -1: none
  std::unordered_map<Edge const*, Geometry*> m_geomOfEdge;
  std::set<std::pair<int, GFace const*>> m_borrowers;  // active edges whose tag leads to another edge
};

}

Err unSplitAllEdgesPreviouslySplitWithSplitToTopologicallyEquivalentEdges(
    GeomGenerator* generator, Arr<GBRep*> const& breps,
    unSplitAllEdgesPreviouslySplitWithSplitToTopologicallyEquivalentEdgesOptions const* options) {
  if (generator->getEdgeTableSize() == 0) return ERR_SUCCESS;
  // Strict mode applies when no options are given.
  return EdgeUnSplitter(*generator, breps, !options || options->getReturnErrorForUnexpectedCases()).run();
}
