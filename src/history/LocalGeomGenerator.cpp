/*
 * Fills the geometry table of a stand-alone generator, either from another table or from the faces
 * and edges of bodies. For bodies, a helper first gathers the nodes into a map by tag, body by
 * body: faces, the edges in their loops and, if wanted, the remaining edges. Once all bodies have
 * gone through without an error, the map is written to the table in one step. That path needs an
 * empty table.
 */
#include "history/LocalGeomGenerator.h"

#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/brep/LoopEdges.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "LocalGeomGenerator";

void LocalGeomGenerator::copyGeomTable(GeomTable const& other) {
  if (m_geomTable.getMaxId() >= 0) {
    A_WARN(8, "LocalGeomGenerator::copyGeomTable called on a LocalGeomGenerator with a non-empty GeomTable.");
  }
  IncompleteGeomTableSetters(m_geomTable).copyEntryRecords(other);
}

namespace {

// The nodes of bodies by their tags.
class TaggedNodes {
 public:
  TaggedNodes(bool inactiveFaces, bool allEdges, bool skipUntagged)
      : m_inactiveFaces(inactiveFaces), m_allEdges(allEdges), m_skipUntagged(skipUntagged) {}

  Err add(Geometry const& geometry);
  crs::Map<int, GNode const*> const& get() const { return m_nodes; }

 private:
  // TAGGED nodes go into the map, SKIPPED ones are left out silently, and FORBIDDEN ends the whole
  // collection with an error.
  enum Tagging { TAGGED, SKIPPED, FORBIDDEN };

  Tagging check(GNode const& node) const;
  Err addLoopEdges(GFace const& face);
  Err addAllEdges(Geometry const& geometry);

  bool m_inactiveFaces, m_allEdges, m_skipUntagged;
  // The order of the keys matters: the last one is taken as the highest tag when the table is
  // filled.
  crs::Map<int, GNode const*> m_nodes;
};

Err TaggedNodes::add(Geometry const& geometry) {
  for (GFaceIter it(&geometry, !m_inactiveFaces, true); !it.isDone(); it.increment()) {
    GFace const* const face = it.current();
    if (!face) {
      A_WARN(5, "Null face in appendToTagToGNodeMap; ignoring.");
      continue;
    }
    Tagging const tagging = check(*face);
    if (tagging == FORBIDDEN) return ERR_FAILURE;
    // The loops of a skipped face are not walked either, so its edges get in through a
    // neighbouring face or through allEdges.
    if (tagging == SKIPPED) continue;
    m_nodes[face->getTag()] = face;
    if (Err const err = addLoopEdges(*face)) return err;
  }
  return m_allEdges ? addAllEdges(geometry) : ERR_SUCCESS;
}

TaggedNodes::Tagging TaggedNodes::check(GNode const& node) const {
  // Tag 0 is a valid tag; negative ones count as untagged.
  if (node.getTag() >= 0) return TAGGED;
  if (m_skipUntagged) return SKIPPED;
  return A_FAIL(
      FORBIDDEN, 8,
      "LocalGeomGenerator::addFacesAndEdgesToGeomTable's assumption that face and edge ids are non-negative was "
      "violated.");
}

Err TaggedNodes::addLoopEdges(GFace const& face) {
  for (GEdgeLoop const* loop = face.getFirstGLoop(); loop; loop = loop->m_pNextLoop) {
    for (GEdge const* edge : LoopEdges(*loop)) {
      Tagging const tagging = check(*edge);
      if (tagging == FORBIDDEN) return ERR_FAILURE;
      // An edge between two faces is met from both sides, and the second visit just stores the
      // same pointer again.
      if (tagging == TAGGED) m_nodes[edge->getTag()] = edge;
    }
  }
  return ERR_SUCCESS;
}

Err TaggedNodes::addAllEdges(Geometry const& geometry) {
  Arr<Edge const*> edges;
  geometry.getAllEdges(&edges);
  for (Edge const* edge : edges) {
    if (!edge) continue;
    Tagging const tagging = check(*edge);
    if (tagging == FORBIDDEN) return ERR_FAILURE;
    // try_emplace keeps the node that is already there. For an edge known from a loop that is the
    // same pointer, so there is no warning; a different node under this tag gives one, and the
    // first node stays.
    if (tagging == TAGGED && m_nodes.try_emplace(edge->getTag(), edge).first->second != edge)
      A_WARN(5, "Duplicate edge tags in LocalGeomGenerator::addFacesAndEdgesToGeomTable.");
  }
  return ERR_SUCCESS;
}

}

Err LocalGeomGenerator::addFacesAndEdgesToGeomTable(Geometry const* geometry, bool inactiveFaces, bool allEdges,
                                                    bool skipUntagged) {
  if (!geometry)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for LocalGeomGenerator::addFacesAndEdgesToGeomTable");
  Arr<Geometry const*> geometries;
  geometries.append(geometry);
  return addFacesAndEdgesToGeomTable(geometries, inactiveFaces, allEdges, skipUntagged);
}

Err LocalGeomGenerator::addFacesAndEdgesToGeomTable(Arr<Geometry const*> const& geometries, bool inactiveFaces,
                                                    bool allEdges, bool skipUntagged) {
  if (m_geomTable.getMaxId() >= 0)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "LocalGeomGenerator::addFacesAndEdgesToGeomTable called on a LocalGeomGenerator with a non-empty "
                  "GeomTable.");
  TaggedNodes nodes(inactiveFaces, allEdges, skipUntagged);
  for (Geometry const* geometry : geometries) {
    // A null body in a list is reported and passed over while the others are still added, whereas
    // the overload for a single body treats null as an error.
    if (!geometry) {
      A_WARN(8, "Null geometry in LocalGeomGenerator::addFacesAndEdgesToGeomTable.");
    } else if (nodes.add(*geometry))
      return A_FAIL(ERR_FAILURE, 8, "appendToTagToGNodeMap failed in LocalGeomGenerator::addFacesAndEdgesToGeomTable.");
  }
  // An empty map has no last element, so rbegin() must not be read then. With the tags 3, 8 and
  // 17, the highest tag handed over is 17.
  if (!nodes.get().empty())
    IncompleteGeomTableSetters(m_geomTable).copyEntryRecords(nodes.get().rbegin()->first, nodes.get());
  return ERR_SUCCESS;
}
