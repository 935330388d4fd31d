// Fills a quad-tree with everything that is drawn as lines in a node tree.
#pragma once

#include "VHLR/quadtree/GQuadTree.h"
#include "basalt/Geometry.h"
#include "pictor/nodes/GInstance.h"
#include "pictor/nodes/GVisitor.h"
#include "pictor/nodes/brep/GFace.h"

class GCurveDisplayOffset;
class GFilter;
class GGroup;
class GPolyMesh;
class GTavLink;

// Each segment carries the representation as its object. Silhouettes are those seen along z of the tree; linked
// models are not entered.
class GQuadTreeLineCreator : public GVisitor {
 public:
  // Nothing is owned.
  GQuadTreeLineCreator(GQuadTree* tree, DBView const* view, GFilterTestData const* filterData, GRep* rep);
  void traverse(GNode const& node) const override;
  void directTraverse(GNode const& node) const override;
  ~GQuadTreeLineCreator() override;

  virtual void visitGBRep(GBRep const& brep);
  virtual void visitGCurve(GCurve const& curve);
  virtual void visitGCurveDisplayOffset(GCurveDisplayOffset const& node);
  virtual void visitGEdge(GEdge const& edge);
  virtual void visitGFace(GFace const& face);
  virtual void visitGFilter(GFilter const& filter);
  virtual void visitGGroup(GGroup const& group);
  virtual void visitGInstance(GInstance const& instance);
  virtual void visitGPolyLine(GPolyLine const& polyline);
  virtual void visitGPolyMesh(GPolyMesh const& mesh);
  virtual void visitGTavLink(GTavLink const& link);

 protected:
  GQuadTreeLineCreator(GQuadTreeLineCreator const& parent, GNode const& node);

 private:
  void appendLines(Arr<double[3]>& pnts);

  GQuadTree* m_tree;
  DBView const* m_view;
  GFilterTestData const* m_filterData;
  GRep* m_rep;
  Trf m_trf;  // from the visited node to the tree
};
