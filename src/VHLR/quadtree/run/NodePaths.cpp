/*
 * Carries results from the nodes of a representation over to its copy, where the same nodes stand
 * at other addresses. collectNodePaths notes the place of each geometry and instance as a row of
 * numbers, and NodeFinder follows such a row down through the copy. Both must count the same kinds
 * of nodes, or the numbers lead elsewhere. On top of this, applyResultsToCopy merges work
 * geometries into the copy of a top-level record, or puts the output instance of a nested record
 * into the copy of its parent.
 */
#include "VHLR/quadtree/run/NodePaths.h"

#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "VHLR/quadtree/run/OutputNodes.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

namespace {

bool isGroup(GNode const& node) { return node.isKindOf(GGroup::s_GetARunTimeClass()); }
bool isInstance(GNode const& node) { return node.isKindOf(GInstance::s_GetARunTimeClass()); }
bool isGeometryOrInstance(GNode const& node) {
  return node.isKindOf(Geometry::s_GetARunTimeClass()) || isInstance(node);
}

// Null without an instance, and also if the symbol isn't a GRep.
GRep* getSymbol(GInstance const* instance, GInstanceVHLR const& record) {
  GNode* const symbol = instance ? instance->getSymbolGRep(record.m_view->getDBView()) : nullptr;
  return symbol && symbol->isKindOf(GRep::s_GetARunTimeClass()) ? static_cast<GRep*>(symbol) : nullptr;
}

void warnOfDisparity() { A_WARN(8, "The disparity between old and copied instances was found"); }

}

void collectNodePaths(GGroup const* group, NodePathMap* paths, NodePath* current) {
  if (!group || !paths || !current) {
    A_WARN(8, "Missing arguments.");
    return;
  }
  // Two separate counts; other nodes and empty places aren't counted. In a group that holds a
  // geometry, a curve, a group and an instance, the geometry gets 1, the instance 2 and the group
  // 1.
  int numGroups = 0, numOthers = 0;
  for (int i = 0; i < group->numSubNodes(); ++i) {
    GNode const* const node = group->getSubNode(i);
    if (!node) continue;
    if (isGeometryOrInstance(*node)) {
      current->append(++numOthers);
      paths->emplace(node, *current);
    } else if (isGroup(*node)) {
      current->append(++numGroups);
      collectNodePaths(static_cast<GGroup const*>(node), paths, current);
    } else {
      continue;
    }
    // Takes off the number added above, so that the caller gets its path back unchanged. The
    // branch for other nodes must skip this, as it has added none.
    current->remove(current->size() - 1);
  }
}

void collectSymbolNodePaths(GInstanceVHLR const& record, NodePathMap& paths) {
  NodePath current;
  collectNodePaths(record.m_rep ? record.m_rep : getSymbol(record.m_instanceNode, record), &paths, &current);
}

NodeFinder::Places const& NodeFinder::getPlaces(GGroup const& group) {
  // Positions are kept, not nodes: once a node has been replaced, its path leads to the one now in
  // its place.
  auto const [entry, isNew] = m_placesIn.try_emplace(&group);
  Places& places = entry->second;
  for (int i = 0; isNew && i < group.numSubNodes(); ++i) {
    GNode const* const node = group.getSubNode(i);
    if (node && isGroup(*node)) places.m_groups.append(i);
    if (node && isGeometryOrInstance(*node)) places.m_others.append(i);
  }
  return places;
}

// The path {2, 1} leads into the second group of the root and to the first geometry or instance
// there. A number out of range or a path that ends before the level gives null.
GNode* NodeFinder::find(GGroup* root, NodePath const& path, int level, GGroup** parent) {
  for (*parent = root; level < path.size(); ++level) {
    bool const isLast = level == path.size() - 1;
    Places const& places = getPlaces(**parent);
    Arr<int> const& ofKind = isLast ? places.m_others : places.m_groups;
    int const number = path[level];
    if (number < 1 || number > ofKind.size()) return nullptr;
    GNode* const node = (*parent)->getSubNode(ofKind[number - 1]);
    if (isLast) return node;
    *parent = static_cast<GGroup*>(node);
  }
  return nullptr;
}

bool replaceInstanceAtPath(GGroup* root, GInstance* newNode, NodePath const& path, int level, bool keepOld,
                           NodeFinder& finder) {
  GGroup* parent;
  GNode* const old = finder.find(root, path, level, &parent);
  // The path may lead to a geometry as well. On failure the new node stays with the caller.
  if (!old || !isInstance(*old)) return false;
  if (newNode && !keepOld) {
    (void)parent->replaceSubNode(old, newNode);
    // Only after the group has let go of it.
    delete old;
    return true;
  }
  old->setVisibleType(VT_HIDDEN);
  if (newNode) attachNodeToGroup(parent, newNode);
  return true;
}

bool mergeGeometryAtPath(GGroup* root, Geometry* geom, NodePath const& path, int level, NodeFinder& finder) {
  GGroup* parent;
  GNode* const found = finder.find(root, path, level, &parent);
  if (!found || isInstance(*found)) return false;
  auto* const target = static_cast<Geometry*>(found);
  // Two moves give the order: the contents at the path first go behind those of geom, then all of
  // them go back together. The node at the path stays the same one.
  geom->transferContent(target);
  target->transferContent(geom);
  return true;
}

void applyWorkGeometriesToCopy(GInstanceVHLR& record, GRep* copy, NodePathMap const& paths) {
  NodeFinder finder;
  for (auto const& [source, work] : record.m_workGeometryOf) {
    auto const path = paths.find(source);
    // A geometry without its place in the copy costs a warning; the others are still merged.
    if (path == paths.end() || !mergeGeometryAtPath(copy, work, path->second, /*level=*/0, finder)) warnOfDisparity();
  }
  if (record.m_outputGroup) attachNodeToGroup(copy, record.m_outputGroup.release());
  record.clearWorkData();
}

// A nested record must come before its parent: once the output instance of the parent has been
// released below, its symbol can't be reached from here, and the function returns without a word.
void applyResultsToCopy(GInstanceVHLR& record, NodePathMap const& paths, NodeFinder& finder) {
  if (record.m_rep) {
    applyWorkGeometriesToCopy(record, record.m_rep, paths);
    return;
  }
  A_REQUIRE(record.m_parent);
  GInstanceVHLR const& parent = *record.m_parent;
  if (parent.m_sharesOutput) return;  // the same instance stands there already
  GRep* copy = parent.m_rep;
  if (!copy) {
    if (parent.m_instanceNode && !parent.m_outputInstance) return;
    copy = getSymbol(parent.m_outputInstance.get(), parent);
    if (!copy || !getSymbol(parent.m_instanceNode, parent)) {
      A_WARN(8, "GIntsnaceVHLR's tree was broken.");
      return;
    }
  }
  auto const path = paths.find(record.m_instanceNode);
  // Released only on success; otherwise the record goes on owning the instance.
  if (path != paths.end() && replaceInstanceAtPath(copy, record.m_outputInstance.get(), path->second, /*level=*/0,
                                                   record.hasFlag(GInstanceVHLR::ARRAY_COPY), finder))
    (void)record.m_outputInstance.release();  // the copy has taken it
  else
    warnOfDisparity();
}
