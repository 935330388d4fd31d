// Orientation, order and place of a whole geometry. The topology stays.
#include <algorithm>
#include <vector>

#include "basalt/diagnostics/Reports.h"
#include "surfaces/SharedSurface.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/geometry/NormalizeGeometryPredicate.h"

static char const A_SOURCE[] = "Geometry";

// Orientation

void Geometry::flipFaceAndEdgeLoops(Face* face) {
  if (!face) return A_WARN(8, "Null face passed to Geometry::flipFaceAndEdgeLoops.");
  face->notifyWatcherBeforeChange();
  face->flipNormal();
  for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) loop->flipDir(/*pairwise=*/true);
}

void Geometry::flipOrientation() {
  for (int i = 0; i < m_faces.size(); ++i) {
    flipFaceAndEdgeLoops(dynamic_cast<Face*>(m_faces[i]));
    for (GFaceRegionIter it(m_faces[i]); !it.isDone(); it.increment()) {
      if (auto* const region = dynamic_cast<Face*>(it.current())) {
        flipFaceAndEdgeLoops(region);
      } else {
        A_WARN(5, "Null face region in Geometry::flipOrientation.");
      }
    }
  }
}

// Order

template <class Node>
static void fillSlots(OwnerArr<Node>& list, std::vector<Node*> const& nodes) {
  for (int i = 0; i < list.size(); ++i) list.release(i);
  for (size_t i = 0; i < nodes.size(); ++i) list.set(int(i), nodes[i]);
}

static void sortFaces(OwnerArr<GFace>& faces, NormalizeGeometryPredicate const& predicate) {
  if (faces.size() < 2) return;
  std::vector<GFace*> sorted(faces.size());
  for (int i = 0; i < faces.size(); ++i) sorted[i] = faces[i];
  std::sort(sorted.begin(), sorted.end(), std::cref(predicate));
  fillSlots(faces, sorted);
}

// Edges mostly stand in order, with new ones behind: those from the first descent on are sorted, then merged with the others.
// The merge goes by the bare tags, so that untagged edges from the end come before all that they are merged with.
static void sortEdges(OwnerArr<Edge>& edges, NormalizeGeometryPredicate const& predicate) {
  std::vector<Edge*> head, tail;
  int lastTag = -1;
  for (int i = 0; i < edges.size(); ++i) {
    if (!edges[i]) continue;
    bool const ascends = i == 0 || edges[i]->getTag() > lastTag;
    (tail.empty() && ascends ? head : tail).push_back(edges[i]);
    lastTag = edges[i]->getTag();
  }
  if (tail.empty()) return;

  std::sort(tail.begin(), tail.end(), std::cref(predicate));
  std::vector<Edge*> merged;
  merged.reserve(head.size() + tail.size());
  for (auto h = head.begin(), t = tail.begin(); h != head.end() || t != tail.end();) {
    bool const takesHead = t == tail.end() || (h != head.end() && (*h)->getTag() < (*t)->getTag());
    merged.push_back(takesHead ? *h++ : *t++);
  }
  if (int(merged.size()) < edges.size()) {
    A_WARN(8, "corruption in Geometry::normalize");
    std::sort(merged.begin(), merged.end(), std::cref(predicate));
  }
  fillSlots(edges, merged);
}

void Geometry::normalize(NormalizeGeometryPredicate const& predicate, bool keepFaceOrder) {
  predicate.setSortFacesAndEdges();
  if (!keepFaceOrder && m_faces.size() >= 2) {
    for (int i = 0; i < m_faces.size(); ++i)
      if (m_faces[i]) sortFaces(m_faces[i]->m_regions, predicate);
    sortFaces(m_faces, predicate);
  }
  sortEdges(m_pEdges, predicate);
  for (GFaceIter it(this, /*activeOnly=*/false, /*withRegions=*/true); !it.isDone(); it.increment())
    if (it.current()) static_cast<Face*>(it.current())->normalize(predicate);
}

// Place

Err Geometry::transform(Trf const& trf) {
  bool mirrors = false;
  double scale = 1;
  if (!trf.isConformal(&mirrors, &scale))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for transformGeometry: non-conformal transform.");
  m_info.clearBBoxInControlId();

  for (int i = 0; i < m_sharedSurfInfo.size(); ++i) {
    SharedSurfInfo const* const info = m_sharedSurfInfo[i];
    if (!info || !info->m_oSurf) return A_FAIL(ERR_FAILURE, 5, "Null or invalid SharedSurfInfo.");
    if (info->m_oSurf->transform(trf, nullptr)) return ERR_FAILURE;
  }
  for (int i = 0; i < m_faces.size(); ++i) {
    auto* const face = static_cast<Face*>(m_faces[i]);
    if (!face || face->transform(trf, /*conformal=*/true, mirrors, scale, /*edgesHandledByCaller=*/true))
      return A_FAIL(ERR_FAILURE, 5, "Corrupt geometry, or scaling was requested in an unimplemented case.");
  }

  if (scale <= 1.000000001) return ERR_SUCCESS;
  Arr<Edge*> edges;
  getEdges(edges, /*activeOnly=*/true);
  for (Edge* edge : edges)
    if (edge->refineTessellationForScaling(scale))
      return A_FAIL(ERR_FAILURE, 5, "Edge::refineTessellationForScaling failed.");
  return ERR_SUCCESS;
}
