// Neighbours on one surface become one face.
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/MergeCheckOptions.h"
#include "geomops/sewing/MergeFaces.h"
#include "intersection/edgeEditing/MergeEdges.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/geometry/MergeFacesOptions.h"
#include "topology/validation/GeomValidationInfo.h"

static char const A_SOURCE[] = "Geometry";

namespace {

class CoincidentFaceMerger {
 public:
  CoincidentFaceMerger(TessEpsCntrl const& tols, crs::Set<Face*> const* candidates, crs::Set<Face*>* targets,
                       MergeFacesOptions const& options)
      : m_tols(tols), m_candidates(candidates), m_targets(targets) {
    m_check.m_checkBoundaryPoints = options.m_checkForGeometricInaccuraciesBeforeMergingFaces;
    m_check.m_mode = options.m_mode;
  }

  Err merge(Arr<Edge*> const& edges) {
    for (int i = 0; i < edges.size(); ++i) {
      Face *kept, *absorbed;
      if (!chooseFaces(*edges[i], kept, absorbed) || !shouldMergeFaces(kept, absorbed, &m_tols, &m_check)) continue;
      if (mergeFaces(kept, absorbed, /*mergeWithoutSharedEdges=*/false, /*pRemovedEdgeTags=*/nullptr,
                     /*skipCoincidenceTest=*/true, &m_tols)) {
        return ERR_FAILURE;
      }
      record(kept);
      if (absorbed->isActive()) {
        A_WARN(5, "mergeFaces did not merge faces as expected.");
        record(absorbed);
      } else if (m_targets && m_targets->erase(absorbed) > 0) {
        i = -1;  // edges that were passed over may belong to a target now
      }
    }
    return ERR_SUCCESS;
  }

  // In the order of their merging.
  Arr<Face*> const& getMergedFaces() const { return m_merged; }

 private:
  // False when the edge joins no two faces that may be merged.
  bool chooseFaces(Edge const& edge, Face*& kept, Face*& absorbed) const {
    kept = edge.getFace(0);
    absorbed = edge.getFace(1);
    if (!edge.isActive() || !kept || !absorbed) return false;
    if (m_candidates && (!m_candidates->count(kept) || !m_candidates->count(absorbed))) return false;
    if (!m_targets || m_targets->count(kept)) return true;
    std::swap(kept, absorbed);
    return m_targets->count(kept) > 0;
  }

  void record(Face* face) {
    if (m_known.insert(face).second) m_merged.append(face);
  }

  TessEpsCntrl const& m_tols;
  crs::Set<Face*> const* m_candidates;
  crs::Set<Face*>* m_targets;
  MergeCheckOptions m_check;
  Arr<Face*> m_merged;
  crs::Set<Face*> m_known;
};

}

Err Geometry::mergeCoincFaces(bool mergeEdges, crs::Set<Face*> const* candidates, crs::Set<Face*>* targets,
                              MergeFacesOptions const* options) {
  if ((candidates && candidates->size() < 2) || (targets && targets->empty())) return ERR_SUCCESS;
  Arr<Edge*> edges;
  getEdges(edges, /*activeOnly=*/true);
  std::stable_sort(edges.begin(), edges.end(), [](Edge const* a, Edge const* b) { return a->getTag() < b->getTag(); });

  MergeFacesOptions const chosen = options ? *options : MergeFacesOptions();
  CoincidentFaceMerger merger(m_tessEpsCntrl, candidates, targets, chosen);
  if (Err const err = merger.merge(edges)) return err;
  Arr<Face*> merged;
  for (Face* face : merger.getMergedFaces())
    if (face->isActive()) merged.append(face);
  if (chosen.m_validateMergedFaces) {
    for (Face const* face : merged) {
      GeomValidationInfo info;
      if (!face->validate(m_tessEpsCntrl, &info)) return ERR_INVALID_RESULT;
    }
  }
  return mergeEdges && mergeTopologicallyEquivalentEdgesOfFaces(this, merged) ? ERR_FAILURE : ERR_SUCCESS;
}
