// Bends whole trees of graphics nodes.
#pragma once

#include "pictor/nodes/GNode.h"
#include "pictor/nodes/GVisitor.h"

class FillPatternTableInterface;
class GCurve;
class GCurveDisplayOffset;
class GFilter;
class GFilterTestData;
class GGroup;
class GRep;
class GeometryBender;

// Notes whether anything could be bent and whether anything couldn't. One may serve several walks.
class GBendVisitorHelper {
 public:
  void registerResult(GNode const& node, bool success);
  bool someSucceeded() const { return m_someSucceeded; }
  bool someFailed() const { return m_someFailed; }

 private:
  bool m_someSucceeded = false, m_someFailed = false;
};

// Makes a new tree with the bent images of all curves and bodies in the same groups. What can't be bent is left out and
// reported. Serves one walk; what it is given must outlive it.
class GBendVisitor : public GVisitor {
 public:
  GBendVisitor(GeometryBender const& bender, FillPatternTableInterface const* fillPatternTable);
  GBendVisitor(GBendVisitor const&) = delete;

  GBendVisitor& setHelper(GBendVisitorHelper* helper);
  // With the data of a view, filters give way to their sub-nodes, or are left out where the view doesn't suit them.
  GBendVisitor& setGFilterTestData(GFilterTestData const* data);

  // The bent tree, which is the caller's; null: nothing could be bent.
  GNode* exec(GNode const* root);
  GNode* getGNode() const { return *m_ppGNode; }

  void traverse(GNode const& node) const override;
  void directTraverse(GNode const& node) const override;

 private:
  // For a node below that of the parent: it adds to the same tree.
  GBendVisitor(GBendVisitor const& parent, GNode const& node);

  static void fillActionMap(GVisitorActionMap& map);
  static GVisitorActionMap const s_actionMap;
  static void refuse(GVisitor& visitor, GNode& node, GNodeType type);

  void visitGNode(GNode const&) {}
  void visitGCurve(GCurve const& curve);
  void visitBRep(GBRep& brep);
  void visitGCurveDisplayOffset(GCurveDisplayOffset const& node);
  void visitGGroup(GGroup const& group);
  void visitGRep(GRep const& rep);
  void visitGFilter(GFilter const& filter);

  void noteResult(GNode const& source, bool success) const;
  // False: there is no place for the node, which is deleted.
  bool finishGNode(GNode const& source, Owner<GNode> node);
  // Places the group and bends the sub-nodes of the source into it.
  void finishGGroup(GGroup const& source, Owner<GGroup> group);

  GNode* m_pGNode = nullptr;
  GGroup* m_pCurrentParent = nullptr;  // receives new nodes; null at the top
  GNode** m_ppGNode;                   // receives the top node: m_pGNode of the caller's visitor
  GeometryBender const* m_pBender;
  GBendVisitorHelper* m_pHelper = nullptr;
  GFilterTestData const* m_pGFilterTestData = nullptr;
  FillPatternTableInterface const* m_pFillPatternTableInterface;
};
