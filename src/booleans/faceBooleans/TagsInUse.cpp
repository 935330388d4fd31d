#include "booleans/faceBooleans/TagsInUse.h"

#include "history/FaceHist.h"
#include "history/GeomGenerator.h"
#include "history/GeomTable.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"

void TagsInUse::collect(Geometry* geom) {
  m_geom = geom;
  for (FaceIter it(geom); !it.isDone(); it.increment()) m_nodes[it.data()->getTag()] = it.data();
  Arr<Edge*> edges;
  geom->getEdges(edges, /*activeOnly=*/false);
  for (Edge* edge : edges) m_nodes[edge->getTag()] = edge;
}

template <class Hist, class Update>
void TagsInUse::add(GNode* node, Hist hist, Update update) {
  GeomGenerator* const generator = m_geom->getCurGeomGenerator();
  GeomTable* const table = generator ? generator->getGeomTableForWrite() : nullptr;
  if (!table || node->getTag() < 0) return;
  int& number = hist.getKeys()[Hist::SIZE - 1];
  number = node->getTag();
  for (;; ++number) {
    int const tag = node->getTag();
    GNode* const owner = m_nodes.try_emplace(tag, node).first->second;
    if (owner == node) return;
    node->setTag(update(*generator, hist));
    table->updateGNodeRecord(nullptr, tag, owner);
  }
}

void TagsInUse::add(Face* face, FaceHist const& hist) {
  add(face, hist,
      [face](GeomGenerator& generator, FaceHist const& other) { return generator.updateForFace(face, other); });
}

void TagsInUse::add(Edge* edge, EdgeHist const& hist) {
  add(edge, hist,
      [edge](GeomGenerator& generator, EdgeHist const& other) { return generator.updateForEdge(edge, other); });
}

void TagsInUse::remove(Edge const* edge) {
  auto const entry = m_nodes.find(edge->getTag());
  if (entry != m_nodes.end() && entry->second == edge) m_nodes.erase(entry);
}
