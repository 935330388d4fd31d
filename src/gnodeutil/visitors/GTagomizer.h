// Gives the nodes of a copied tree the tags that a geometry step has for them.
#pragma once

#include "basalt/Containers.h"
#include "basalt/system/ElementId.h"
#include "pictor/nodes/GVisitor.h"
#include "topology/copying/TagIdxPair.h"

class CurveHist;
class GCurveDisplayOffset;
class GFilter;
class GGroup;
class GPoint;
class GPolyMesh;
class GeomGenerator;
class Geometry;

// Each tagged node is named to the generator as a copy of its old tag and the member index. Its new tag is the one that the
// generator has for that name, or a fresh one. A node loses its tag when the name belongs to a node of another kind, or when
// its new tag is in use in an unrelated branch of filters; then nothing below a face or a group is visited.
class GTagomizer : public GVisitor {
 public:
  GTagomizer(GeomGenerator* generator, int memberIdx);
  GTagomizer(GTagomizer const& parent, GNode const& node);
  GTagomizer(GTagomizer const&) = delete;
  void traverse(GNode const& node) const override;
  void directTraverse(GNode const& node) const override;
  ~GTagomizer() override;

  // The maps must outlive the walk. Each setter returns the visitor, so that calls chain.
  GTagomizer& setHackTag(int tag);  // groups whose old tag isn't below it are left alone, with all that they hold
  GTagomizer& setTag2TagMap(crs::Map<int, TagIdxPair> const* map);  // other names for some of the old tags
  GTagomizer& setFamInstGeomTag2MaterialId(crs::Map<int, ElementId> const* map);  // by the old tag of a body
  // These are added to. Of curves, edges, points and meshes they get only those that the generator knew by name.
  GTagomizer& setOldToNewTagMap(crs::Map<int, int>* map);
  GTagomizer& setNewTagToGNodeMap(crs::Map<int, GNode*>* map);
  GTagomizer& setNewGeomTag2MaterialId(crs::Map<int, ElementId>* map);

  void visitGeometry(Geometry& geometry);
  void visitGCurve(GCurve& curve);
  void visitGEdge(GEdge& edge);
  void visitGFace(GFace& face);
  void visitGFilter(GFilter& filter);
  void visitGGroup(GGroup& group);
  void visitGPoint(GPoint& point);
  void visitGPolyMesh(GPolyMesh& mesh);
  void visitGCurveDisplayOffset(GCurveDisplayOffset& node);
  void visitGNode(GNode& node);  // takes the tag of a node that should have none

 private:
  using FilterParents = crs::Map<GFilter const*, GFilter const*>;  // null: outside of filters, here and below
  using TagFilters = crs::Map<int, GFilter const*>;                // where a tag was given first

  static void visitChildNode(GTagomizer const& parent, GNode const& node);
  static GVisitorActionMap const _m_actionMap;

  TagIdxPair getKey(int oldTag) const;
  CurveHist makeCurveHist(int type, int oldTag) const;
  void recordTag(GNode& node, int tag);
  void addToMaps(int oldTag, int newTag, GNode& node) const;
  bool isDuplicateTag(int tag) const;
  template <class Node, class Hist>
  void retag(Node& node, Hist const& hist, int (GeomGenerator::*getId)(Hist const&) const,
             int (GeomGenerator::*update)(Node*, Hist const&), char const* mismatchWarning);
  // The node is a face, or a group, which the generator knows by its tag alone. False: the node has no tag any more.
  bool retagByFaceHist(GNode& node, GFace* face);
  bool assignFaceTag(GNode& node, GFace* face, int oldTag, int* newTag);

  int m_hackTag = -1;
  int m_memberIdx;
  crs::Map<int, TagIdxPair> const* m_tag2TagMap = nullptr;
  crs::Map<int, ElementId> const* m_famInstGeomTag2MaterialId = nullptr;
  GeomGenerator* m_geomGenerator;
  crs::Map<int, int>* m_oldToNewTagMap = nullptr;
  crs::Map<int, GNode*>* m_newTagToGNodeMap = nullptr;
  crs::Map<int, ElementId>* m_newGeomTag2MaterialId = nullptr;
  Owner<FilterParents> m_ownedFilterParents;  // both are those of the root alone
  Owner<TagFilters> m_ownedTagFilters;
  FilterParents* m_filterParents;
  TagFilters* m_tagFilters;
  GFilter const* m_currentFilter = nullptr;
};
