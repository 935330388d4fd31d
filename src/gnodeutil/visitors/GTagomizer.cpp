/*
 * Swaps old tags for new ones in a walk over a node tree. For a node, traverse makes a child
 * visitor, which the action map sends to the visit method for the node's type. Curves, points,
 * meshes and edges go through retag, faces and groups through retagByFaceHist; both ask the
 * GeomGenerator for a tag under a history name, and recordTag stores it. The children share the
 * root's two filter maps by pointer, so a tag given in one branch is known in later ones. Setters
 * must be called before the walk, since a child copies the settings when it is made.
 */
#include "gnodeutil/visitors/GTagomizer.h"

#include "basalt/diagnostics/Reports.h"
#include "history/GeomGenerator.h"
#include "history/HistTypes.h"
#include "pictor/curves/GCurve.h"
#include "pictor/nodes/GGroup.h"
#include "pictor/nodes/GPolyMesh.h"
#include "pictor/nodes/brep/LoopEdges.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "GTagomizer";

static void initGTagomizerActionMap(GVisitorActionMap& map) {
  map.set<&GTagomizer::visitGeometry>(GNT_BREP);
  map.set<&GTagomizer::visitGCurve>(GNT_CURVE);
  map.set<&GTagomizer::visitGEdge>(GNT_EDGE);
  map.set<&GTagomizer::visitGFace>(GNT_FACE);
  map.set<&GTagomizer::visitGFilter>(GNT_FILTER);
  map.set<&GTagomizer::visitGGroup>(GNT_GROUP);
  map.set<&GTagomizer::visitGPoint>(GNT_POINT);
  map.set<&GTagomizer::visitGPolyMesh>(GNT_POLYMESH);
  map.set<&GTagomizer::visitGCurveDisplayOffset>(GNT_DISPLAYOFFSET);
}
GVisitorActionMap const GTagomizer::_m_actionMap(initGTagomizerActionMap);

// The root creates the two filter maps and points at them itself, so that all later code can use
// the plain pointers, in the root and in children alike.
GTagomizer::GTagomizer(GeomGenerator* generator, int memberIdx)
    : m_memberIdx(memberIdx),
      m_geomGenerator(generator),
      m_ownedFilterParents(new FilterParents),
      m_ownedTagFilters(new TagFilters),
      m_filterParents(m_ownedFilterParents.get()),
      m_tagFilters(m_ownedTagFilters.get()) {}

// The owned maps stay empty in a child, which borrows those of the root and so must not outlive
// it.
GTagomizer::GTagomizer(GTagomizer const& parent, GNode const& node)
    : GVisitor(parent, node),
      m_hackTag(parent.m_hackTag),
      m_memberIdx(parent.m_memberIdx),
      m_tag2TagMap(parent.m_tag2TagMap),
      m_famInstGeomTag2MaterialId(parent.m_famInstGeomTag2MaterialId),
      m_geomGenerator(parent.m_geomGenerator),
      m_oldToNewTagMap(parent.m_oldToNewTagMap),
      m_newTagToGNodeMap(parent.m_newTagToGNodeMap),
      m_newGeomTag2MaterialId(parent.m_newGeomTag2MaterialId),
      m_filterParents(parent.m_filterParents),
      m_tagFilters(parent.m_tagFilters),
      m_currentFilter(parent.m_currentFilter) {}

GTagomizer::~GTagomizer() = default;

// The child visitor is a temporary for this one node and what lies below it. What a visit method
// changes in its members, such as the current filter, is gone when the walk returns to the
// siblings.
void GTagomizer::visitChildNode(GTagomizer const& parent, GNode const& node) {
  _m_actionMap.run(GTagomizer(parent, node), node);
}

void GTagomizer::traverse(GNode const& node) const {
  if (!isExcluded(node)) visitChildNode(*this, node);
}

// Runs the visit method on this visitor instead of a child, so a change to the current filter
// stays in it afterwards.
void GTagomizer::directTraverse(GNode const& node) const {
  if (!isExcluded(node)) _m_actionMap.run(*this, node);
}

GTagomizer& GTagomizer::setHackTag(int tag) {
  m_hackTag = tag;
  return *this;
}
GTagomizer& GTagomizer::setTag2TagMap(crs::Map<int, TagIdxPair> const* map) {
  m_tag2TagMap = map;
  return *this;
}
GTagomizer& GTagomizer::setFamInstGeomTag2MaterialId(crs::Map<int, ElementId> const* map) {
  m_famInstGeomTag2MaterialId = map;
  return *this;
}
GTagomizer& GTagomizer::setOldToNewTagMap(crs::Map<int, int>* map) {
  m_oldToNewTagMap = map;
  return *this;
}
GTagomizer& GTagomizer::setNewTagToGNodeMap(crs::Map<int, GNode*>* map) {
  m_newTagToGNodeMap = map;
  return *this;
}
GTagomizer& GTagomizer::setNewGeomTag2MaterialId(crs::Map<int, ElementId>* map) {
  m_newGeomTag2MaterialId = map;
  return *this;
}

// --- Names and records

TagIdxPair GTagomizer::getKey(int oldTag) const {
  // An entry replaces the member index as well as the tag. With member index 3, tag 12 gives (12,
  // 3), but (40, 0) if the map leads from 12 to (40, 0).
  if (m_tag2TagMap)
    if (auto const entry = m_tag2TagMap->find(oldTag); entry != m_tag2TagMap->end()) return entry->second;
  return TagIdxPair(oldTag, m_memberIdx);
}

CurveHist GTagomizer::makeCurveHist(int type, int oldTag) const {
  TagIdxPair const key = getKey(oldTag);
  return {type, key.m_tag, key.m_memberIdx, -1, -1};
}

void GTagomizer::recordTag(GNode& node, int tag) {
  // try_emplace leaves an existing entry alone, so the filter of the first use stays the one that
  // isDuplicateTag compares with.
  m_tagFilters->try_emplace(tag, m_currentFilter);
  node.setTag(tag);
}

void GTagomizer::addToMaps(int oldTag, int newTag, GNode& node) const {
  // A negative number is no tag and must not become a key or a value here.
  if (newTag < 0) return;
  if (m_oldToNewTagMap) (*m_oldToNewTagMap)[oldTag] = newTag;
  if (m_newTagToGNodeMap) (*m_newTagToGNodeMap)[newTag] = &node;
}

// A tag may come back outside of all filters, or in filters that have a parent or a grandparent in common.
bool GTagomizer::isDuplicateTag(int tag) const {
  // A tag that recordTag hasn't seen yet in this walk can't be a duplicate.
  auto const entry = m_tagFilters->find(tag);
  if (entry == m_tagFilters->end()) return false;
  GFilter const *first = entry->second, *current = m_currentFilter;
  for (int level = 0; level < 2; ++level) {
    // Null is the level outside of filters. Two nulls agree, but a null against a filter means
    // that the tag is used at different depths, which counts as a duplicate.
    if (!first || !current) return first != current;
    auto const firstParent = m_filterParents->find(first), currentParent = m_filterParents->find(current);
    // visitGFilter enters each filter before anything below it is visited, so both lookups should
    // succeed.
    if (firstParent == m_filterParents->end() || currentParent == m_filterParents->end())
      return A_FAIL(true, 8, "Oops - internal mess up!");
    // Say A lies in P, B in Q, and both P and Q in G. The first round compares P with Q and goes
    // on; the second finds G twice and allows the tag. A filter and another one directly inside it
    // never agree, as they are one level apart.
    first = firstParent->second;
    current = currentParent->second;
    if (first == current) return false;
  }
  return A_FAIL(true, 8, "Looks like illegal duplication of geom tags ");
}

// --- Curves, points, meshes and edges

template <class Node, class Hist>
void GTagomizer::retag(Node& node, Hist const& hist, int (GeomGenerator::*getId)(Hist const&) const,
                       int (GeomGenerator::*update)(Node*, Hist const&), char const* mismatchWarning) {
  int const oldTag = node.getTag(), tag = (m_geomGenerator->*getId)(hist);
  // The old tag goes first, so that the returns for a mismatch or a duplicate leave the node
  // without one.
  node.setTag(-1);
  // The generator has no such name yet: update makes the tag, and the maps get no entry.
  if (tag == -1) return recordTag(node, (m_geomGenerator->*update)(&node, hist));

  GNode const* const known = m_geomGenerator->getGeomFromId(tag);
  if (known && known->getRuntimeClass() != node.getRuntimeClass()) return A_WARN(8, "%s", mismatchWarning);
  addToMaps(oldTag, tag, node);
  // The name has a tag but no geometry behind it, so the node is handed over by update. Otherwise
  // the generator already has a node for the tag, and this one just takes the number.
  if (!known) {
    recordTag(node, (m_geomGenerator->*update)(&node, hist));
  } else if (!isDuplicateTag(tag)) {
    recordTag(node, tag);
  }
}

void GTagomizer::visitGCurve(GCurve& curve) {
  if (curve.getTag() < 0) return;
  retag(curve, makeCurveHist(CopiedCurve, curve.getTag()), &GeomGenerator::getCurveId, &GeomGenerator::updateForCurve,
        "GNode class mismatch (GCurve)");
}

// Points and meshes are looked up by getCurveId, like curves. The type in the history name keeps
// them apart when their old tags are equal.
void GTagomizer::visitGPoint(GPoint& point) {
  if (point.getTag() < 0) return;
  retag(point, makeCurveHist(CopiedPoint, point.getTag()), &GeomGenerator::getCurveId, &GeomGenerator::updateForPoint,
        "GNode class mismatch (GPoint)");
}

void GTagomizer::visitGPolyMesh(GPolyMesh& mesh) {
  if (mesh.getTag() < 0) return;
  retag(mesh, makeCurveHist(CopiedPolyMesh, mesh.getTag()), &GeomGenerator::getCurveId,
        &GeomGenerator::updateForPolyMesh, "GNode class mismatch (GPolyMesh)");
}

void GTagomizer::visitGEdge(GEdge& edge) {
  if (edge.getTag() < 0) return;
  A_REQUIRE(edge.isKindOf(Edge::s_GetARunTimeClass()));
  TagIdxPair const key = getKey(edge.getTag());
  retag(edge, EdgeHist(CopiedEdge, key.m_tag, key.m_memberIdx, -1), &GeomGenerator::getEdgeId,
        &GeomGenerator::updateForEdge, "GNode class mismatch (Edge)");
}

// --- Faces and groups

bool GTagomizer::assignFaceTag(GNode& node, GFace* face, int oldTag, int* newTag) {
  TagIdxPair const key = getKey(oldTag);
  FaceHist const hist(CopiedFace, key.m_tag, key.m_memberIdx);
  *newTag = m_geomGenerator->getFaceId(hist);
  // An unknown name and a known name without geometry both end in updateForFace. A group is also
  // checked against the class Face, not its own, because it goes by a face name.
  GNode const* const known = *newTag == -1 ? nullptr : m_geomGenerator->getGeomFromId(*newTag);
  if (!known) {
    *newTag = m_geomGenerator->updateForFace(face, hist);
  } else if (known->getRuntimeClass() != Face::s_GetARunTimeClass()) {
    return A_FAIL(false, 8, "GNode class mismatch (Face)");
  } else if (isDuplicateTag(*newTag)) {
    return false;
  }
  recordTag(node, *newTag);
  return true;
}

bool GTagomizer::retagByFaceHist(GNode& node, GFace* face) {
  int const oldTag = node.getTag();
  // A node without a tag counts as a success, so that the callers still go on to what lies below
  // it.
  if (oldTag < 0) return true;
  node.setTag(-1);
  int newTag;
  bool const isTagged = assignFaceTag(node, face, oldTag, &newTag);
  // Unlike retag, this also enters tags that updateForFace has just made.
  addToMaps(oldTag, newTag, node);
  return isTagged;
}

void GTagomizer::visitGFace(GFace& face) {
  A_REQUIRE(face.isKindOf(Face::s_GetARunTimeClass()));
  if (!retagByFaceHist(face, &face)) return;
  for (GEdgeLoop const* loop = face.getFirstGLoop(); loop; loop = loop->m_pNextLoop)
    for (GEdge const* edge : LoopEdges(*loop))
      if (edge->isPreferredFace(&face)) traverse(*edge);
  for (GFaceRegionIter it(&face); !it.isDone(); it.increment()) {
    if (it.current()) {
      traverse(*it.current());
    } else {
      A_WARN(8, "NULL pFaceRegion");
    }
  }
}

void GTagomizer::visitGGroup(GGroup& group) {
  // Compares the old tag, so it must come before retagging. With a hack tag of 100, groups 100 and
  // 150 are skipped, while 99 and untagged groups (-1) are visited.
  if (m_hackTag != -1 && group.getTag() >= m_hackTag) return;
  if (retagByFaceHist(group, /*face=*/nullptr)) group.traverseSubnodes(*this);
}

void GTagomizer::visitGFilter(GFilter& filter) {
  (*m_filterParents)[&filter] = m_currentFilter;
  // Set after the parent was stored, or the filter would become its own parent, and before
  // visitGGroup, so that the filter's own tag is recorded as lying inside it.
  m_currentFilter = &filter;
  visitGGroup(filter);
}

// --- Others

void GTagomizer::visitGeometry(Geometry& geometry) {
  int const oldTag = geometry.getGeometryTag();
  if (oldTag >= 0) {
    geometry.setGeometryTag(*m_geomGenerator, makeCurveHist(CopiedGeometryHE, oldTag));
    // The material moves from the old tag to the new one: if old tag 7 has a material and the body
    // now has tag 31, the entry goes under 31. It needs both maps.
    if (m_famInstGeomTag2MaterialId && m_newGeomTag2MaterialId) {
      auto const material = m_famInstGeomTag2MaterialId->find(oldTag);
      if (material != m_famInstGeomTag2MaterialId->end())
        (*m_newGeomTag2MaterialId)[geometry.getGeometryTag()] = material->second;
    }
  }
  // Unlike a face or a group, a body is always walked further, whatever became of its tag.
  geometry.traverseSubnodes(*this);
}

void GTagomizer::visitGCurveDisplayOffset(GCurveDisplayOffset& node) {
  if (node.getTag() != -1) A_WARN(8, "GCurveDisplayOffset should not have meaningful tag, should it?");
  node.traverseSubnodes(*this);
}

void GTagomizer::visitGNode(GNode& node) {
  if (node.getTag() < 0) return;
  A_WARN(8, "%s has tag %d", node.getRuntimeClass()->getName(), node.getTag());
  node.setTag(-1);
}
